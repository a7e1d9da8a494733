/*
 * Pushes the vehicle's body down and back according to its forward speed in each physics step, and
 * sets its mass properties from a marker object and the settings. OnStart places the centre of
 * mass first and then the inertia; OnPhysicsStep retries an inertia that had to wait, adjusts the
 * damping and then adds the forces. The body comes from the car controller, and without one
 * OnPhysicsStep does nothing. The marker from COM() is also the point where air resistance acts.
 */
#include "vehicle/car/ZELK_AeroDynamics.h"

#include <algorithm>

#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "wheels/ZELK_WheelCollider.h"

using engine::RigidBody;
using engine::Vector3;

namespace {

constexpr float kDownforceUnit = 0.15f, kAirResistanceUnit = 0.025f;  // N s2/m2
constexpr float kLyingSpeed = 8;                                      // km/h, faster it is still tumbling
constexpr float kLift = 3;                                            // m, so that it does not turn into the ground
constexpr float kMinInertia = 0.0001f;                                // kg m2
constexpr float kMinInertiaScale = 0.05f;

// Colliders below the host that belong to another body do not count, nor do triggers and disabled
// ones.
bool HasSolidCollider(const RigidBody& body) {
    bool found = false;
    body.Host().Each<engine::Collider>(
        [&](const engine::Collider& collider) { found |= collider.Enabled() && !collider.trigger && collider.Body() == &body; });
    return found;
}

}

RigidBody* ZELK_AeroDynamics::Body() { return CarController() ? CarController()->Rigid() : nullptr; }

// Centre of mass and inertia

engine::SceneObject* ZELK_AeroDynamics::COM() {
    if (com) return com.get();
    com = Host().FindChild("COM");
    if (!com) {
        com = &Host().AddChild("COM");
        // com is already set here, so the COM() call inside RecalculateCOM returns at once instead
        // of recursing.
        RecalculateCOM();
    }
    return com.get();
}

void ZELK_AeroDynamics::TakeCenterOfMass(RigidBody& body) { body.SetCenterOfMass(Host().PointToLocal(COM()->Position())); }

void ZELK_AeroDynamics::SetCOMOffset(Vector3 localOffset) {
    COM()->SetLocalPosition(localOffset);
    if (RigidBody* const body = Body()) TakeCenterOfMass(*body);
}

void ZELK_AeroDynamics::RecalculateCOM() {
    constexpr float kUsualHeight = -0.25f;  // m, when nothing is shown
    float height = kUsualHeight;
    if (const ZELK_CarController* const car = CarController()) {
        const engine::Bounds bounds = ZELK_GetBounds::GetBounds(car->Host());
        const float half = bounds.Half().y;
        // For bounds from 0 to 1.5 m, the centre is at 0.75 and half is 0.75, which gives 0.75 -
        // 0.3 = 0.45 m. Empty bounds keep the usual height.
        if (half > 0) height = Host().PointToLocal(bounds.Center()).y - 0.4f * half;
    }
    COM()->SetLocalPosition({0, height, 0});
}

void ZELK_AeroDynamics::RecomputeInertia() {
    RigidBody* const body = Body();
    if (!body) return;
    // An override needs something solid to start from. Until there is, the body keeps its inertia
    // and OnPhysicsStep calls this again.
    inertiaRecomputePending = overrideInertiaTensor && !HasSolidCollider(*body);
    if (inertiaRecomputePending) return;

    // Starting from the colliders' own inertia keeps a multiplier from piling up: a scale of 1.5
    // applied twice still gives 1.5, not 2.25.
    body->ResetInertia();
    lastAutoInertiaTensor = body->Inertia();
    if (overrideInertiaTensor) {
        // A zero vector means "not set" and takes the fallback. A single zero component is raised
        // to the minimum instead, so a scale of {0, 1, 1} becomes {0.05, 1, 1}.
        const auto orElse = [](Vector3 value, Vector3 fallback) { return engine::NearlyEqual(value, Vector3{}) ? fallback : value; };
        const Vector3 inertia = inertiaTensorMode == InertiaTensorMode::Multiplier
                                    ? lastAutoInertiaTensor * glm::max(orElse(inertiaTensorScale, Vector3{1}), Vector3{kMinInertiaScale})
                                    : orElse(inertiaTensorAbsolute, lastAutoInertiaTensor);
        body->SetInertia(glm::max(inertia, Vector3{kMinInertia}));
    }
    lastAppliedInertiaTensor = body->Inertia();
}

// Life

void ZELK_AeroDynamics::OnStart() {
    ZELK_Component::OnStart();
    if (RigidBody* const body = Body()) TakeCenterOfMass(*body);
    RecomputeInertia();
}

void ZELK_AeroDynamics::Reload() {
    autoResetTimer = 0;
    RigidBody* const body = dragOverridden ? Body() : nullptr;
    if (!body) return;
    body->linearDamping = defaultDrag;
    dragOverridden = false;
}

void ZELK_AeroDynamics::OnPhysicsStep() {
    RigidBody* const body = Body();
    if (!body) return;
    if (inertiaRecomputePending) RecomputeInertia();
    if (dynamicCOM) TakeCenterOfMass(*body);
    ScaleDrag(*body);

    const float forwardSpeed = glm::dot(body->Velocity(), Host().Forward());
    ApplyDownforce(*body, forwardSpeed);
    ApplyAirResistance(*body, forwardSpeed);
    if (autoReset) TurnBackOver(*body);
}

void ZELK_AeroDynamics::ScaleDrag(RigidBody& body) {
    if (ignoreRigidbodyDragOnAccelerate) {
        // Taken only when scaling begins. Taken in each step, it would read back its own result:
        // 0.05 at throttle 0.6 gives 0.02, and the next step would make 0.008 of that.
        if (!dragOverridden) defaultDrag = body.linearDamping;
        body.linearDamping = defaultDrag * (1 - CarController()->throttleInput_V);
    } else if (dragOverridden) {
        body.linearDamping = defaultDrag;
    }
    dragOverridden = ignoreRigidbodyDragOnAccelerate;
}

// The wheels share it, so that it does not pitch the body.
void ZELK_AeroDynamics::ApplyDownforce(RigidBody& body, float forwardSpeed) {
    appliedDownforceN = 0;
    // The caller has a body, and Body() gets it from the car controller, so there is one here.
    ZELK_CarController& car = *CarController();
    const auto& wheels = car.AllWheelColliders();
    if (downForce <= 0 || maxDownforceWeightRatio <= 0 || wheels.empty() || !car.IsGrounded()) return;

    const float weight = body.mass * glm::length(engine::Physics::gravity);
    // At 20 m/s with downForce 10 this is 400 * 10 * 0.15 = 600 N, or 150 N at each of four
    // wheels. The weight limits it at high speed.
    const float force = std::min(forwardSpeed * forwardSpeed * downForce * kDownforceUnit, weight * maxDownforceWeightRatio);
    const float share = force / static_cast<float>(wheels.size());
    const Vector3 down = -Host().Up() * share;
    for (const engine::Ref<ZELK_WheelCollider>& wheel : wheels) {
        // A wheel that is gone still counted in the division, so its share is left out and not
        // spread over the others; the reported sum holds only what was applied.
        if (!wheel) continue;
        body.AddForceAt(down, wheel->Host().Position());
        appliedDownforceN += share;
    }
}

void ZELK_AeroDynamics::ApplyAirResistance(RigidBody& body, float forwardSpeed) {
    appliedAirResistanceN = 0;
    const Vector3 velocity = body.Velocity();
    if (glm::dot(velocity, velocity) <= 0.01f || airResistance <= 0 || maxAirResistanceDeceleration <= 0) return;
    // Forward speed sets the strength, while the direction opposes the whole velocity, sideways
    // and vertical parts included.
    appliedAirResistanceN =
        std::min(forwardSpeed * forwardSpeed * airResistance * kAirResistanceUnit, body.mass * maxAirResistanceDeceleration);
    body.AddForceAt(-engine::NormalizedOrZero(velocity) * appliedAirResistanceN, COM()->Position());
}

void ZELK_AeroDynamics::TurnBackOver(RigidBody& body) {
    if (CarController()->absoluteSpeed() >= kLyingSpeed || body.kinematic) return;
    const Vector3 angles = engine::ToEuler(body.Rotation());
    // Roll is compared on a 0 to 360 scale: 90 and 180 count as lying, while 45 and 330 (30 the
    // other way) do not.
    if (angles.z <= 60 || angles.z >= 300) return;
    autoResetTimer += engine::Time::Delta();
    if (autoResetTimer <= autoResetTime) return;

    body.SetPosition(body.Position() + engine::kUp * kLift);
    // Keeps the heading and drops pitch and roll.
    body.SetRotation(engine::FromEuler({0, angles.y, 0}));
    autoResetTimer = 0;
}
