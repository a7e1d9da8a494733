#pragma once

#include <vector>

#include "engine/core/Component.h"

namespace QuorvanGames::Wendmoor::VehicleInspection {

// Puts its object, the camera, at one of some poses.
class VehicleInspectionCamera : public engine::Component {
public:
    std::vector<engine::Ref<engine::SceneObject>> views;

    void ShowView(int index);
};

}
