#pragma once

#include "engine/core/Component.h"

namespace QuorvanGames::Wendmoor::TimedStage {

// An opening about its object's place, crossed along its forward.
class TimedStageGate : public engine::Component {
public:
    float width = 8, height = 6;  // m
};

}
