#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_WheelCollider;

// Keeps the model of a brake caliper on its wheel: it follows suspension, steering, camber and caster, but not the spin.
class ZELK_Caliper : public ZELK_GenericComponent {
public:
    engine::Ref<ZELK_WheelCollider> wheelCollider;

    void OnCreate() override;  // moves the model below a pivot at the wheel's centre
    void OnLateFrame() override;

private:
    engine::Ref<engine::SceneObject> newPivot;
};
