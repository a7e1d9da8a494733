#pragma once

#include <memory>
#include <vector>

#include "challenges/drag_racing/DragRaceChallenge.h"

namespace engine {
class Material;
class Visual;
}

namespace QuorvanGames::Wendmoor::DragRacing {

// The light tree of one lane.
class DragRaceLights : public engine::Component {
public:
    engine::Ref<DragRaceChallenge> challenge;
    int laneIndex = 0;                                     // 0: A, 1: B
    std::vector<engine::Ref<engine::Visual>> amberLights;  // in the order in which they light
    engine::Ref<engine::Visual> greenLight, redLight;
    std::shared_ptr<engine::Material> off, amber, green, red;

    void OnStart() override;
    void OnFrame() override;
};

}
