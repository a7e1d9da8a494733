#pragma once

#include "vehicle/base/ZELK_Component.h"

// Flattens tyres where they touch the ground.
class ZELK_TireDeformation : public ZELK_Component {
public:
    void PrepareDetachedWheel(engine::SceneObject*) {}
};
