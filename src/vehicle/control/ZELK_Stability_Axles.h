#pragma once

// How the sources of ZELK_Stability walk over axles and wheels.

#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "wheels/ZELK_WheelCollider.h"

// action(axle)
template <class Action>
void ZELK_Stability::EachAxle(Action action) {
    if (!AxleManager) return;
    for (const engine::Ref<ZELK_Axle>& axle : AxleManager->Axles())
        if (axle) action(*axle);
}

// action(wheel, is the left one)
template <class Action>
void EachWheel(const ZELK_Axle& axle, Action action) {
    if (ZELK_WheelCollider* wheel = axle.leftWheelCollider.get()) action(*wheel, true);
    if (ZELK_WheelCollider* wheel = axle.rightWheelCollider.get()) action(*wheel, false);
}
