/*
 * Switches a body's interpolation off at one physics step and on at the next.
 */
#include "camera/ZELK_WheelCamera.h"

#include "engine/physics/RigidBody.h"

void ZELK_WheelCamera::FixShake() { StartRoutine(RestartInterpolation()); }

engine::Routine ZELK_WheelCamera::RestartInterpolation() {
    const engine::Ref<engine::RigidBody> body = Host().Get<engine::RigidBody>();
    if (!body) co_return;
    for (const bool interpolated : {false, true}) {
        co_await engine::NextPhysicsStep();
        // The body may have been destroyed during the wait.
        if (body) body->interpolated = interpolated;
    }
}
