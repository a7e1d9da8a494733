/*
 * Ties the body of the hood view to the vehicle: at the start its joint is connected or, with
 * nothing to hang on, removed together with the body, and FixShake switches the body's
 * interpolation off after the next physics step.
 */
#include "camera/ZELK_HoodCamera.h"

#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "engine/physics/Joint.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"

using engine::Joint;
using engine::RigidBody;

void ZELK_HoodCamera::OnStart() {
    Joint* const joint = Host().Get<Joint>();
    if (!joint) return;

    if (RigidBody* const connected = joint->Connected()) {
        if (joint->autoAnchor) joint->Connect(connected);  // where it hangs now is where it belongs
    } else if (ZELK_CarController* const car = CarController()) {
        joint->Connect(car->Rigid());
    } else {
        engine::Log::Error("Hood camera on " + Host().Root().name +
                           " has a ConfigurableJoint with no connected body. Removing joint and rigidbody.");
        engine::World::Destroy(joint);
        engine::World::Destroy(Host().Get<RigidBody>());
    }
}

void ZELK_HoodCamera::FixShake() { StartRoutine(StopInterpolation()); }

engine::Routine ZELK_HoodCamera::StopInterpolation() {
    // Kept as a reference because the body may be destroyed during the wait, hence the second
    // check.
    const engine::Ref<RigidBody> body = Host().Get<RigidBody>();
    if (!body) co_return;
    co_await engine::NextPhysicsStep();
    if (body) body->interpolated = false;
}
