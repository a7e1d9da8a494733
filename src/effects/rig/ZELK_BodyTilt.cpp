/*
 * Leans and sways the visible body of a vehicle while its wheels and colliders stay put. OnStart
 * moves the valid targets below a tilt root and puts copies of their colliders beside that root.
 * OnPhysicsStep turns velocity changes into the sway of a damped spring; OnFrame eases the lean
 * toward the turning rates, blends the last two sway states and poses the root with both. Sway
 * needs two physics steps to begin, the first of which just takes a sample and the pivot.
 */
#include "effects/rig/ZELK_BodyTilt.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "damage/ZELK_DetachablePart.h"
#include "damage/tire/ZELK_TireDeformation.h"
#include "engine/core/Layers.h"
#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/CapsuleCollider.h"
#include "engine/physics/Gravity.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/RigidBody.h"
#include "engine/physics/SimpleWheel.h"
#include "engine/physics/SphereCollider.h"
#include "vehicle/car/ZELK_AeroDynamics.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

constexpr float kPitchPerRate = 3.5f, kRollPerRate = 0.75f;    // degrees per rad/s, before the multipliers
constexpr float kFullRollSpeed = 1;                            // m/s; a slower vehicle rolls less
constexpr Vector2 kFullSwayAcceleration{kStandardGravity, 6};  // m/s2 sideways, rad/s2 of yaw

template <class T>
bool Holds(const SceneObject& tree) {
    return tree.FindBelow<T>(Inactive::Include);
}

// The name alone isn't enough: the parent must carry ZELK_AeroDynamics, so another object called
// COM doesn't keep a target from leaning.
bool HoldsCenterOfMass(const SceneObject& tree) {
    if (tree.name == "COM" && tree.Parent() && tree.Parent()->Get<ZELK_AeroDynamics>()) return true;
    return std::ranges::any_of(tree.Children(), [](const SceneObject* child) { return HoldsCenterOfMass(*child); });
}

void SetLayerOfTree(SceneObject& tree, int layer) {
    tree.layer = layer;
    for (SceneObject* child : tree.Children()) SetLayerOfTree(*child, layer);
}

// Assigning a component copies its settings and nothing else. Null: the source is of another kind.
template <class Kind>
Collider* AddCopy(const Collider& source, SceneObject& object) {
    const auto* const original = dynamic_cast<const Kind*>(&source);
    return original ? &(object.Add<Kind>() = *original) : nullptr;
}

}

// Set-up

SceneObject& ZELK_BodyTilt::_tiltRoot() {
    // The root is made at first use. Code that must not create it, such as Reload and ResetSway,
    // tests _tiltRootInstance instead.
    if (!_tiltRootInstance) _tiltRootInstance = &Host().AddChild("TiltRoot");
    return *_tiltRootInstance;
}

void ZELK_BodyTilt::OnStart() {
    ZELK_Component::OnStart();
    ZELK_CarController* const car = CarController();
    if (!car) return;
    const std::vector<SceneObject*> targets = ValidTargets(car->Host());
    // All targets are moved before any colliders are. If one target lies inside another, it has
    // left it by then, and its colliders go to its own holder.
    for (SceneObject* target : targets) target->SetParent(&_tiltRoot());
    for (SceneObject* target : targets) TransferColliders(*target, car->Rigid());
    // This comes last so that the new root and collider holders get their layers too.
    SetLayers();
}

std::vector<SceneObject*> ZELK_BodyTilt::ValidTargets(const SceneObject& vehicle) const {
    std::vector<SceneObject*> valid;
    for (auto entry = tiltTargets.begin(); entry != tiltTargets.end(); ++entry) {
        SceneObject* const target = entry->get();
        // The search covers just the entries before this one: in A, B, A the second A finds the
        // first and is dropped without a warning.
        if (!target || std::find(tiltTargets.begin(), entry, target) != entry) continue;
        if (_tiltRootInstance && target->Parent() == _tiltRootInstance.get()) continue;  // the copy of a running vehicle
        if (const auto reason = TiltSkipReason(target, Host(), &vehicle))
            Log::Warning("ZELK_BodyTilt on " + vehicle.name + ": \"" + target->name + "\" can't lean, because " + std::string(*reason) +
                         " It stays where it is.");
        else valid.push_back(target);
    }
    return valid;
}

// Returns the first reason that applies, or nothing when the target may lean. Without a vehicle
// root the test for belonging to the vehicle is left out.
std::optional<std::string_view> ZELK_BodyTilt::TiltSkipReason(const SceneObject* target, const SceneObject& bodyTilt,
                                                              const SceneObject* vehicleRoot) {
    if (!target) return "it is missing.";
    if (vehicleRoot && !target->Inside(*vehicleRoot)) return "it is not part of this vehicle.";
    if (target == vehicleRoot) return "it is the vehicle itself.";
    // The tilt root is a child of this component's object, so moving a holder of that object below
    // it would close a loop in the hierarchy.
    if (bodyTilt.Inside(*target)) return "it holds the Body Tilt component.";
    if (target->Inside(bodyTilt)) return "it is inside the Body Tilt component.";
    if (Holds<ZELK_WheelCollider>(*target) || Holds<SimpleWheel>(*target))
        return "it holds wheel colliders, and leaning them would change the physics.";
    if (Holds<ZELK_TireDeformation>(*target)) return "it holds tire deformation, which must stay outside the body tilt.";
    if (HoldsCenterOfMass(*target)) return "it holds the vehicle's center of mass, and leaning it would change the physics.";
    return std::nullopt;
}

void ZELK_BodyTilt::TransferColliders(SceneObject& target, const RigidBody* vehicleBody) {
    // The holder is a child of this object and not of the tilt root, so the copies don't lean with
    // the meshes.
    SceneObject& holder = Host().AddChild(target.name + "_Colliders");
    const auto transfer = [&](Collider& collider) {
        // A collider below another rigid body belongs to that body and stays where it is.
        if (collider.Host().FindAbove<RigidBody>() != vehicleBody) return;
        // The original goes once its copy exists. A kind that can't be copied keeps its collider,
        // which then leans with the target.
        if (CopyCollider(collider, holder)) return World::DestroyNow(&collider);
        _hasUnmovedBodyCollider = true;
        Log::Warning("[CarTilt] Unsupported collider type '" + std::string(TypeName(typeid(collider))) + "' on '" + collider.Host().name +
                     "'. It keeps the existing lean. Body Sway is unavailable.");
    };
    target.Each<Collider>(transfer, Inactive::Include);
}

Collider* ZELK_BodyTilt::CopyCollider(const Collider& source, SceneObject& parent) {
    const SceneObject& original = source.Host();
    // A zero axis counts as 1, since the scale is divided by it below.
    Vector3 parentScale = parent.WorldScale();
    for (int axis = 0; axis < 3; ++axis)
        if (NearlyEqual(parentScale[axis], 0)) parentScale[axis] = 1;

    SceneObject& object = parent.AddChild(original.name + "_Collider");
    object.SetActive(false);  // the collider joins the physics when it is complete
    object.layer = original.layer;
    object.SetPosition(original.Position());
    object.SetRotation(original.Rotation());
    // Dividing by the parent's scale keeps the size in the world: 2 below a parent of 0.5 becomes
    // 4.
    object.SetLocalScale(original.WorldScale() / parentScale);

    // Each function returns null for a source of another kind, so the first that fits makes the
    // copy. If none does, the empty object is removed again.
    for (const auto addCopy : {&AddCopy<BoxCollider>, &AddCopy<SphereCollider>, &AddCopy<CapsuleCollider>, &AddCopy<MeshCollider>}) {
        Collider* const copy = addCopy(source, object);
        if (!copy) continue;
        copy->SetEnabled(source.Enabled());
        object.SetActive(true);
        return copy;
    }
    World::DestroyNow(&object);
    return nullptr;
}

// The order matters: the whole tree gets the general layer first, and then wheels and detachable
// parts override it. A layer that isn't found is skipped and leaves the objects as they are.
void ZELK_BodyTilt::SetLayers() {
    const ZELK_Settings& settings = ZELKSettings();
    if (const int layer = Layers::Find(settings.ZELKLayer); layer >= 0) SetLayerOfTree(Host(), layer);
    if (const int layer = Layers::Find(settings.ZELKWheelColliderLayer); layer >= 0)
        Host().Each<ZELK_WheelCollider>([layer](ZELK_WheelCollider& wheel) { wheel.Host().layer = layer; }, Inactive::Include);
    if (const int layer = Layers::Find(settings.ZELKDetachablePartLayer); layer >= 0)
        Host().Each<ZELK_DetachablePart>([layer](ZELK_DetachablePart& part) { SetLayerOfTree(part.Host(), layer); }, Inactive::Include);
}

void ZELK_BodyTilt::Reload() {
    _currentTiltEuler = {};
    ResetSway();
    if (_tiltRootInstance) _tiltRootInstance->SetLocalRotation({});
}

// Lean

void ZELK_BodyTilt::OnFrame() {
    ZELK_CarController* const car = CarController();
    if (!car || !car->Rigid()) return;
    Lean(*car->Rigid(), car->Host().Forward());
    // When swaying is no longer allowed, this takes back the offset that PoseSway left on the
    // root.
    if (!Sways()) ResetSway();
    const float yaw = Sways() ? PoseSway() : 0;
    _tiltRoot().SetLocalRotation(FromEuler({_currentTiltEuler.x, yaw, _currentTiltEuler.z}));
}

void ZELK_BodyTilt::Lean(const RigidBody& body, Vector3 forward) {
    const Vector3 omega = Host().DirectionToLocal(body.AngularVelocity()), v = body.Velocity();
    // Full speed forward gives 1, sliding sideways 0, and 0.5 m/s forward 0.5. The lower bound on
    // the divisor also covers a vehicle at rest.
    const float forwardShare = glm::dot(v, forward) / std::max(glm::length(v), kFullRollSpeed);  // negative in reverse
    // Pitch may reach half of maxTiltAngle, roll all of it. With a multiplier of 1, a pitch rate
    // of 1 rad/s asks for 3.5 degrees.
    const float pitch = Clamp(omega.x * forwardTiltMultiplier * kPitchPerRate, -maxTiltAngle / 2, maxTiltAngle / 2);
    const float roll = Clamp(forwardShare * omega.y * sidewaysTiltMultiplier * kRollPerRate, -maxTiltAngle, maxTiltAngle);
    // The exponential makes the easing independent of the frame rate: a speed of 10 closes about
    // 18% of the gap in 0.02 s, and two such frames close as much as one of 0.04 s. A speed of 0
    // or less follows at once.
    const float share = tiltSmoothSpeed > 0 ? 1 - std::exp(-tiltSmoothSpeed * Time::Delta()) : 1;
    _currentTiltEuler = Mix(_currentTiltEuler, {pitch, 0, roll}, share);
}

// Sway

float ZELK_BodyTilt::PoseSway() {
    // The share of a physics step that has passed since the last one: 5 ms into a step of 20 ms
    // gives 0.25. Blending by it keeps the sway smooth when frames and steps differ in rate.
    const float betweenSteps = static_cast<float>(Time::Now() - Time::PhysicsNow()) / Time::stepLength;
    // The clamp is needed although the target lies within -1..1, because a spring with a damping
    // ratio below 1 overshoots.
    const Vector2 sway = glm::clamp(Mix(_previousSway, _sway, betweenSteps), -1.0f, 1.0f) * Vector2(maxLateralSway, maxSwayYaw);
    const Vector3 pivot = _bodySwayPivot + _bodySwayForward * bodySwayPivotOffset;
    // Turning the root by the yaw would swing the pivot away from its place. Adding pivot minus
    // turned pivot puts it back, so the yaw goes around the pivot; OnFrame must use the same angle
    // in the rotation.
    _tiltRoot().SetLocalPosition(kRight * sway.x + pivot - TurnAbout(kUp, sway.y) * pivot);
    return sway.y;
}

void ZELK_BodyTilt::OnPhysicsStep() {
    ZELK_CarController* const car = CarController();
    if (!Sways() || !car || !car->Rigid()) return;
    const Vector3 velocity = car->Rigid()->Velocity(), angularVelocity = car->Rigid()->AngularVelocity();
    // The first step has nothing to compare with. Measured against zero, the whole speed of a
    // moving vehicle would pass for acceleration.
    if (_hasSwaySample) {
        const Vector2 change{glm::dot(velocity - _previousLinearVelocity, Host().Right()),
                             glm::dot(angularVelocity - _previousAngularVelocity, Host().Up())};
        // The minus makes the body lag behind: half of kStandardGravity to the right sets a
        // sideways target of -0.5, and a yaw acceleration of 3 rad/s2 likewise -0.5.
        AdvanceSpring(glm::clamp(-change / Time::Delta() / kFullSwayAcceleration, -1.0f, 1.0f), Time::Delta());
    } else {
        CacheSwayPivot(*car);
    }
    _previousLinearVelocity = velocity;
    _previousAngularVelocity = angularVelocity;
    _hasSwaySample = true;
}

// The closed-form solution of a damped harmonic oscillator, which is stable for any step.
void ZELK_BodyTilt::AdvanceSpring(Vector2 target, float dt) {
    const float zeta = Clamp(bodySwayDampingRatio, 0.1f, 1);
    // From cycles per second to radians per second: 2 becomes about 12.57.
    const float omega = Clamp(bodySwaySpringFrequency, 0.5f, 4) * 2 * std::numbers::pi_v<float>;
    const float omegaDamped = omega * std::sqrt(1 - zeta * zeta);
    // At a damping ratio of 1 the damped frequency is 0, and dt is the limit of the quotient that
    // would otherwise be 0 / 0.
    const float s = omegaDamped > 0 ? std::sin(omegaDamped * dt) / omegaDamped : dt, c = std::cos(omegaDamped * dt);
    const float k = omega * zeta, decay = std::exp(-k * dt);

    // The offset and velocity at the start of the step are kept, since both results need them and
    // _sway changes first.
    const Vector2 x = _sway - target, v = _swayVelocity;
    _previousSway = _sway;
    _sway = target + (x * c + (x * k + v) * s) * decay;
    _swayVelocity = (v * c - (x * (omega * omega) + v * k) * s) * decay;
}

// Midway between the foremost and the rearmost axle.
void ZELK_BodyTilt::CacheSwayPivot(ZELK_CarController& car) {
    const Vector3 forward = car.Host().Forward();
    _bodySwayForward = Host().DirectionToLocal(forward);
    _bodySwayPivot = {};
    if (!car.AxleManager()) return;

    std::optional<Vector3> front, rear;
    for (const Ref<ZELK_Axle>& axle : car.AxleManager()->Axles()) {
        Vector3 center;
        // An axle that can't give a wheel center takes no part.
        if (!axle || !axle->TryGetWheelCenter(center)) continue;
        if (!front || glm::dot(center - *front, forward) > 0) front = center;
        if (!rear || glm::dot(center - *rear, forward) < 0) rear = center;
    }
    // With one usable axle both are the same place, and with none both are empty. In either case
    // the pivot stays at this object's origin, and nothing empty is read.
    if (front != rear) _bodySwayPivot = Host().PointToLocal((*front + *rear) / 2.0f);
}

void ZELK_BodyTilt::ResetSway() {
    if (!_hasSwaySample) return;
    // The next physics step then samples the velocities and finds the pivot anew, instead of
    // reading the time without sway as one jump.
    _hasSwaySample = false;
    _previousSway = _sway = _swayVelocity = {};
    if (_tiltRootInstance) _tiltRootInstance->SetLocalPosition({});
}
