/*
 * Drives bodies that hang on a joint. OnStart ties the joint to a new kinematic body at the hinge
 * point, and from then on each physics step adds a swinging push or a turn. All of these are
 * accelerations, so the mass of the machine does not change its motion.
 */
#include "challenges/demo/CrashMachines.h"

#include <cmath>

#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/Joint.h"
#include "engine/physics/RigidBody.h"

using namespace engine;

namespace {

void Swing(RigidBody& body, Vector3 direction, float length, float speed) {
    // A length of 3 and a speed of 2 push between 3 and -3 m/s2, once around in about 3.1 s of
    // game time.
    const auto phase = static_cast<float>(std::sin(Time::Now() * speed));
    body.AddForce(body.Rotation() * direction * (length * phase), ForceKind::Acceleration);
}

}

void CrashMachine::OnStart() {
    rigid = Host().Get<RigidBody>();
    Joint* const joint = Host().Get<Joint>();
    if (!joint) {
        Log::Info("Configurable joint of " + Host().name + " was not found. The object needs a configurable joint with the right set-up.");
        return SetEnabled(false);
    }
    const SceneObject& point = hingePoint ? *hingePoint : Host();
    SceneObject& hinge = World::Create("Hinge_" + Host().name);
    hinge.SetPosition(point.Position());
    hinge.SetRotation(point.Rotation());
    auto& holder = hinge.Add<RigidBody>();
    holder.kinematic = true;
    holder.useGravity = false;
    joint->autoAnchor = false;
    // Zero in the holder's frame is the hinge point itself.
    joint->connectedAnchor = {};
    joint->Connect(&holder);
}

void ZELK_CrashHammer::OnPhysicsStep() {
    if (rigid) Swing(*rigid, torque, length, speed);
}

void ZELK_CrashPress::OnPhysicsStep() {
    if (rigid) Swing(*rigid, kUp, length, speed);
}

void ZELK_CrashShredder::OnPhysicsStep() {
    constexpr float kFastest = 5;  // rad/s
    if (!rigid) return;
    rigid->AddTorque(rigid->Rotation() * direction * force, ForceKind::Acceleration);
    const Vector3 spin = rigid->AngularVelocity();
    // Only the rate is cut, the axis stays: 8 rad/s is scaled by 5/8.
    if (const float rate = glm::length(spin); rate > kFastest) rigid->SetAngularVelocity(spin * (kFastest / rate));
}
