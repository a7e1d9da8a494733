#pragma once

#include <memory>

#include "engine/core/Assets.h"

// The wheels that can be fitted, an asset of this name.
class ZELK_ChangableWheels {
public:
    static std::shared_ptr<ZELK_ChangableWheels> Instance() { return engine::Assets::Load<ZELK_ChangableWheels>("ZELK_ChangableWheels"); }
};
