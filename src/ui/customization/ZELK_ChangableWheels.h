#pragma once

#include <memory>
#include <vector>

#include "engine/core/Assets.h"
#include "engine/core/Ref.h"

namespace engine {
class SceneObject;
}

// The wheels that can be fitted, an asset of this name. Loadouts name them by their place in the list.
class ZELK_ChangableWheels {
public:
    struct ChangableWheels {
        engine::Ref<engine::SceneObject> wheel;  // a template: a left wheel, with its hub at the origin and its axle along x
    };
    std::vector<ChangableWheels> wheels;

    static std::shared_ptr<ZELK_ChangableWheels> Instance() { return engine::Assets::Load<ZELK_ChangableWheels>("ZELK_ChangableWheels"); }
};
