#pragma once

#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"

class ZELK_Engine;

// Shakes a visible part of the exhaust up and down with the engine.
class ZELK_ExhaustVibration : public ZELK_Component {
public:
    float amplitude = 0.0025f;  // m, at the engine's strongest vibration

    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    engine::Vector3 restPosition;    // m, in the parent's frame
    engine::Vector3 localDirection;  // the car's up, in the parent's frame
    engine::Ref<ZELK_Engine> engine;
};
