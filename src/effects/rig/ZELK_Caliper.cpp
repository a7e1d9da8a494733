/*
 * Hangs its host on a new pivot below the wheel collider, then moves that pivot after the wheel
 * model in each late frame. Without a wheel collider it logs an error and disables itself.
 */
#include "effects/rig/ZELK_Caliper.h"

#include "effects/rig/ZELK_MechanicalVisualRig.h"
#include "engine/core/Log.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

void ZELK_Caliper::OnCreate() {
    if (!wheelCollider) {
        Log::Error("WheelCollider is not selected for this caliper named " + Host().name);
        SetEnabled(false);
        return;
    }
    newPivot = &wheelCollider->Host().AddChild("Pivot_" + Host().name);
    if (wheelCollider->wheelModel) newPivot->SetPosition(ZELK_GetBounds::GetBoundsCenter(*wheelCollider->wheelModel));
    Host().SetParent(newPivot.get());
}

void ZELK_Caliper::OnLateFrame() {
    const ZELK_WheelCollider* const wheel = wheelCollider.get();
    if (!wheel || !wheel->wheelModel || !newPivot) return;
    newPivot->SetPosition(wheel->wheelModel->Position());
    // Copying the wheel model's own rotation would bring the spin along.
    newPivot->SetRotation(ZELK_MechanicalVisualRig::Alignment(*wheel));
}
