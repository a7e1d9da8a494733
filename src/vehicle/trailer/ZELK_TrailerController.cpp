/*
 * Hitches a trailer to a vehicle through the joint on its own object, and runs it while towed.
 * AttachTrailer and DetachTrailer change the joint, the vehicle's note of its trailer, the legs
 * and the lock-out timer together. Each physics step reads from the joint whether it is attached
 * and sets brakes, torque and the angle limit; each frame runs the timer, turns the wheels and
 * tells the lamps their vehicle. The authored joint motions must be read before a release frees
 * them.
 */
#include "vehicle/trailer/ZELK_TrailerController.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "effects/lights/ZELK_Light.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/math/Scalar.h"
#include "engine/physics/RigidBody.h"
#include "engine/physics/SimpleWheel.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/trailer/ZELK_TrailerAttacher.h"

using engine::RigidBody;
using engine::SceneObject;
using engine::SimpleWheel;
using engine::Vector3;

namespace {

constexpr float ParkingBrakeTorque = 5000;   // N m per wheel while it stands alone
constexpr float TowedBrakeDeceleration = 6;  // m/s2 when the vehicle brakes as hard as it can
// Runs after each hitching and release. It also covers the time until a physics step refreshes
// `attached`, when a second vehicle could otherwise take the trailer.
constexpr float kLockOut = 1;                // s
constexpr float kMaxReach = 15;              // m from a vehicle's origin to the coupling
constexpr float kPushBack = 5;               // rad/s2 per degree beyond the greatest angle
constexpr float kPushBackDamping = 0.95f;    // of the turning speed that a step leaves

constexpr float kSteerShiftX = 0.01f, kSteerShiftZ = 0.015f;  // m per degree: a steered wheel swings about a kingpin

// One fixed order for both Get and Set. Assigning to this tuple of references writes through to
// the joint.
auto Motions(auto& joint) { return std::tie(joint.x, joint.y, joint.z, joint.angularX, joint.angularY, joint.angularZ); }

// Compares the squared length, so anything shorter than 0.00001 counts as zero. Stored positions
// use that as the mark for not yet set.
bool NearlyZero(Vector3 v) { return glm::dot(v, v) < 1e-10f; }

}

void ZELK_TrailerController::JointRestrictions::Get(const engine::Joint& joint) {
    std::tie(motionX, motionY, motionZ, angularMotionX, angularMotionY, angularMotionZ) = Motions(joint);
}

void ZELK_TrailerController::JointRestrictions::Set(engine::Joint& joint) const {
    Motions(joint) = std::tie(motionX, motionY, motionZ, angularMotionX, angularMotionY, angularMotionZ);
}

// The joint stays on the object after a release; with all six motions free it restrains nothing.
void ZELK_TrailerController::JointRestrictions::Reset(engine::Joint& joint) {
    joint.x = joint.y = joint.z = joint.angularX = joint.angularY = joint.angularZ = Motion::Free;
}

void ZELK_TrailerController::TrailerWheel::Torque(float torque) const {
    if (wheelCollider) wheelCollider->motorTorque = torque;
}

void ZELK_TrailerController::TrailerWheel::Brake(float brakeTorque) const {
    if (wheelCollider) wheelCollider->brakeTorque = brakeTorque;
}

// Parts

RigidBody* ZELK_TrailerController::Rigid() { return Host().Get<RigidBody>(); }
engine::Joint* ZELK_TrailerController::Joint() { return Host().Get<engine::Joint>(); }

Vector3 ZELK_TrailerController::CenterPosition() {
    if (!_centerPosition) {
        _centerPosition = &Host().AddChild("_CenterPosition");
        _centerPosition->SetPosition(Host().Position() + Host().Rotation() * ZELK_GetBounds::GetVehicleBounds(Host()).Center());
    }
    return _centerPosition->Position();
}

SceneObject& ZELK_TrailerController::TrailerConnectionPoint() {
    if (!trailerConnectionPoint) trailerConnectionPoint = &Host().AddChild("ZELK_TrailerConnectionPoint");
    // A point still at its parent's origin counts as unplaced and moves to the coupling.
    if (attacher && NearlyZero(trailerConnectionPoint->LocalPosition())) trailerConnectionPoint->SetPosition(attacher->Host().Position());
    return *trailerConnectionPoint;
}

void ZELK_TrailerController::GetAllLights() {
    allLights.clear();
    Host().Each<ZELK_Light>([this](ZELK_Light& lamp) { allLights.push_back(&lamp); }, engine::Inactive::Include);
}

// Hitching

bool ZELK_TrailerController::CheckParts() {
    if (Rigid() && Joint()) return true;
    engine::Log::Error("ZELK: The trailer '" + Host().name + "' needs a rigid body and a joint on its object. Until then it is disabled.");
    // Released before it is disabled, so the vehicle's coupling is free for another trailer.
    // `attached` is cleared here because the physics step returns before its own update when this
    // check fails.
    DetachTrailer();
    attached = false;
    SetEnabled(false);
    return false;
}

// Once, before anything is written to the joint: a trailer may be hitched before its start.
void ZELK_TrailerController::ReadAuthoredJoint() {
    if (Joint() && !std::exchange(jointRead, true)) jointRestrictions.Get(*Joint());
}

void ZELK_TrailerController::OnStart() {
    if (!CheckParts()) return;
    ReadAuthoredJoint();
    Joint()->inWorldSpace = true;
    const RigidBody* const authored = Joint()->Connected();
    ZELK_CarController* const vehicle = authored ? authored->Host().Get<ZELK_CarController>() : nullptr;
    // For a trailer hitched before its start the timer makes this return at once; carController is
    // already set, so the hitch stays. With no vehicle, or after a refusal, the release below puts
    // joint and legs in their standing state.
    AttachTrailer(vehicle);
    if (!vehicle || !carController) DetachTrailer();
    GetAllLights();
}

void ZELK_TrailerController::AttachTrailer(ZELK_CarController* vehicle) {
    if (attached || timer > 0 || !vehicle || !vehicle->Rigid() || !Rigid() || !Joint()) return;

    // From further away it would hang on a lever that flings it about with each turn of the vehicle.
    const Vector3 hitch = TrailerConnectionPoint().Position();
    if (glm::distance(hitch, vehicle->Host().Position()) > kMaxReach)
        return engine::Log::Warning("ZELK: The trailer '" + Host().name + "' is too far from '" + vehicle->Host().name +
                                    "' to be hitched.");

    ReadAuthoredJoint();
    carController = vehicle;
    timer = kLockOut;
    NoteOnVehicle(this);

    // On the middle line of the vehicle and level with its origin, however it was met.
    engine::Joint& joint = *Joint();
    joint.autoAnchor = false;
    joint.anchor = Host().PointToLocal(hitch);
    // Only the distance along the vehicle is kept: a hitch met at (0.3, 0.5, -2.8) in the
    // vehicle's space connects at (0, 0, -2.8), and the joint draws the trailer over to it.
    joint.connectedAnchor = {0, 0, vehicle->Host().PointToLocal(hitch).z};
    jointRestrictions.Set(joint);
    joint.Connect(vehicle->Rigid());

    if (legs) legs->SetActive(false);
    // A kinematic body would not follow the joint.
    Rigid()->kinematic = false;
}

void ZELK_TrailerController::DetachTrailer() {
    // Must come before Reset, or a first read would take the freed motions for the authored ones
    // and later hitchings would hold nothing.
    ReadAuthoredJoint();
    // Finds the coupling through carController, which may therefore be cleared only afterwards.
    NoteOnVehicle(nullptr);
    carController = nullptr;
    timer = kLockOut;
    if (engine::Joint* joint = Joint()) {
        joint->Connect(nullptr);
        joint->autoAnchor = false;
        joint->connectedAnchor = {};
        JointRestrictions::Reset(*joint);
    }
    if (legs) legs->SetActive(true);
}

void ZELK_TrailerController::NoteOnVehicle(ZELK_TrailerController* trailer) {
    ZELK_TrailerAttacher* const hitch = carController ? carController->Addon(&ZELK_OtherAddons::TrailAttacher) : nullptr;
    if (hitch) hitch->attachedTrailer = trailer;
}

// Driving

void ZELK_TrailerController::OnPhysicsStep() {
    if (!CheckParts()) return;
    // Refreshed first, because the brakes and the throttle below go by it.
    attached = Joint()->Connected() != nullptr;
    if (attached) TakeCenterOfMass();
    ApplyBrakes();
    ApplyThrottle();
    if (carController) LimitAngle();
}

void ZELK_TrailerController::TakeCenterOfMass() {
    if (!COM) return;
    const Vector3 center = Host().PointToLocal(COM->Position());
    if (!NearlyZero(Rigid()->CenterOfMass() - center)) Rigid()->SetCenterOfMass(center);
}

// Full pedal on a trailer of 1000 kg asks for 1 * 6 * 1000 = 6000 N; four wheels of 0.5 m radius
// then get 1500 N * 0.5 m = 750 N m each. The division is reached only for a wheel with a
// collider, so count is at least 1 there.
void ZELK_TrailerController::ApplyBrakes() {
    const auto count = std::ranges::count_if(trailerWheels, [](const TrailerWheel& wheel) { return bool(wheel.wheelCollider); });
    const float pedal = carController ? engine::Clamp01(carController->brakeInput_V) : 0;
    const float force = pedal * TowedBrakeDeceleration * Rigid()->mass;  // N, shared by the wheels
    for (const TrailerWheel& wheel : trailerWheels)
        if (wheel.wheelCollider)
            wheel.Brake(attached ? force / static_cast<float>(count) * wheel.wheelCollider->radius : ParkingBrakeTorque);
}

// A breath of torque only, so that its wheels never hold the vehicle back.
void ZELK_TrailerController::ApplyThrottle() {
    // Zero while it stands alone, which also wipes the torque left from towing.
    const float torque = attached && carController ? carController->throttleInput_V : 0;
    for (const TrailerWheel& wheel : trailerWheels) wheel.Torque(torque);
}

// Joined bodies do not touch each other: this keeps it out of the vehicle's side.
void ZELK_TrailerController::LimitAngle() {
    // The trailer's heading in the vehicle's space: 0 degrees in line, positive with its nose to
    // the right.
    const Vector3 ahead = carController->Host().DirectionToLocal(Host().Forward());
    const float angle = glm::degrees(std::atan2(ahead.x, ahead.z)), excess = std::abs(angle) - maxAngle;
    if (excess <= 0) return;
    // The sign opposes the angle. Four degrees beyond the limit give 5 * 4 = 20 rad/s2, whatever
    // the mass.
    Rigid()->AddTorque(Host().Up() * std::copysign(kPushBack * excess, -angle), engine::ForceKind::Acceleration);
    Rigid()->SetAngularVelocity(Rigid()->AngularVelocity() * kPushBackDamping);
}

void ZELK_TrailerController::OnFrame() {
    if (!CheckParts()) return;
    timer = engine::Clamp(timer - engine::Time::Delta(), 0, kLockOut);
    WheelAlign();
    // Repeated each frame, so the lamps follow every hitching and release; they get null while it
    // stands alone.
    for (const engine::Ref<ZELK_Light>& lamp : allLights)
        if (lamp) lamp->SetCarController(carController.get());
}

// Models follow their wheels. Steered wheels turn until they no longer slide sideways.
void ZELK_TrailerController::WheelAlign() {
    const bool forward = glm::dot(Rigid()->Velocity(), Host().Forward()) > 0;
    float sliding = 0;  // m/s to the right, seen in the direction of travel
    int steered = 0;
    for (const TrailerWheel& wheel : trailerWheels) {
        // A steered wheel without a model is left out of the average, yet the second loop still
        // turns it.
        if (!wheel.wheelCollider || !wheel.wheelModel) continue;
        Vector3 position;
        engine::Quaternion rotation;
        wheel.wheelCollider->Pose(position, rotation);
        wheel.wheelModel->SetPosition(position);
        wheel.wheelModel->SetRotation(rotation);
        if (!wheel.steering) continue;
        // In reverse a wheel must turn the other way to lessen its slide, hence the flipped sign.
        sliding += forward ? wheel.wheelCollider->SideSlip() : -wheel.wheelCollider->SideSlip();
        ++steered;
    }
    if (steered == 0) return;
    for (TrailerWheel& wheel : trailerWheels)
        if (wheel.steering && wheel.wheelCollider) Steer(wheel, sliding / static_cast<float>(steered));
}

void ZELK_TrailerController::Steer(TrailerWheel& wheel, float change) {
    SimpleWheel& collider = *wheel.wheelCollider;
    // Notes the rest position on first use. The shift below always starts from it, so shifts do
    // not add up over the frames.
    if (NearlyZero(wheel.localPosition)) wheel.localPosition = collider.Host().LocalPosition();
    collider.steerAngle = engine::Clamp(collider.steerAngle + change, -wheel.maxSteerAngle, wheel.maxSteerAngle);
    const float side = wheel.localPosition.x < 0 ? -1.0f : 1.0f;
    // At 20 degrees a right wheel moves by -0.2 m in x and -0.3 m in z, a left one by -0.2 m and
    // +0.3 m.
    collider.Host().SetLocalPosition(wheel.localPosition - Vector3(kSteerShiftX, 0, side * kSteerShiftZ) * collider.steerAngle);
}

// Content

void ZELK_TrailerController::SetUpForAuthoring() {
    using Motion = engine::Joint::Motion;
    // ReadAuthoredJoint later stores these motions: position locked, pitch within 20 degrees
    // either way, roll limited to 10, and yaw free because LimitAngle bounds it while driving.
    if (engine::Joint* joint = Joint()) {
        joint->axis = engine::kRight;
        joint->secondaryAxis = {};
        joint->x = joint->y = joint->z = Motion::Locked;
        joint->angularX = joint->angularZ = Motion::Limited;
        joint->angularY = Motion::Free;
        joint->lowX = -20;
        joint->highX = 20;
        joint->limitZ = 10;
        joint->autoAnchor = false;
        joint->inWorldSpace = true;
    }
    if (!COM) COM = &Host().AddChild("COM");
    if (!attacher) {
        attacher = &Host().AddChild("ZELK_TrailerAttacher").Add<ZELK_TrailerAttacher>();
        attacher->SetUpForAuthoring();
        attacher->Host().SetLocalScale({1, 0.5f, 0.1f});
        attacher->Host().SetLocalPosition({0, 0, 2.5f});
    }
    trailerConnectionPoint = &Host().AddChild("ZELK_TrailerConnectionPoint");
    trailerConnectionPoint->SetPosition(attacher->Host().Position());
    for (const char* const name : {"Wheel Models", "Wheel Colliders"})
        if (!Host().FindChild(name)) Host().AddChild(name);
    // Must stay last: a body that is already there keeps its own values.
    if (Rigid()) return;
    auto& body = Host().Add<RigidBody>();
    body.mass = 1000;
    body.linearDamping = 0.025f;
    body.angularDamping = 0.5f;
    body.interpolated = true;
}
