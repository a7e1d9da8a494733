/*
 * Runs a body part that hangs on the vehicle by a joint and gives way under impacts. OnCreate
 * prepares the joint, stores its authored properties, puts copies of the colliders on the vehicle
 * and can lock the part. OnCollision lowers the strength, and CheckJoint turns that into a loose
 * or a broken part; OnRepair leads back to a locked one, and RestoreState uses both to reach a
 * saved state. The copies on the vehicle are enabled only while the part is firm, so changes of
 * state end in RefreshBodyColliders.
 */
#include "damage/ZELK_DetachablePart.h"

#include <algorithm>
#include <utility>

#include "effects/rig/ZELK_BodyTilt.h"
#include "engine/animation/ParentConstraint.h"
#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

constexpr float kStrengthPerImpulse = 5;

float DamageMultiplier(ZELK_DetachablePart::DetachablePartType type) {
    using enum ZELK_DetachablePart::DetachablePartType;
    switch (type) {
        case Trunk: return 1.2f;
        case Door: return 0.8f;
        case Bumper_F:
        case Bumper_R: return 1.5f;
        default: return 1;
    }
}

void SetLayerBelow(SceneObject& object, int layer) {
    object.layer = layer;
    for (SceneObject* child : object.Children()) SetLayerBelow(*child, layer);
}

}

// Looks the joint up again whenever the reference is empty. Code that uses the field directly
// relies on an earlier call of this. Inside the class the name Joint means this method, hence
// engine::Joint for the type.
Joint* ZELK_DetachablePart::Joint() {
    if (!joint) joint = Host().Get<engine::Joint>();
    return joint.get();
}

RigidBody* ZELK_DetachablePart::Rigid() {
    if (!rigid) rigid = Host().Get<RigidBody>();
    return rigid.get();
}

// A second call adds nothing twice, but it does put mass and damping back to these values.
void ZELK_DetachablePart::SetUpForAuthoring() {
    if (!COM) COM = &Host().AddChild("COM");
    if (!Rigid()) rigid = &Host().Add<RigidBody>();
    rigid->mass = 10;
    rigid->linearDamping = 0;
    rigid->angularDamping = 0.05f;
    if (!Joint()) AddJoint().Connect(Host().Parent() ? Host().Parent()->FindAbove<RigidBody>() : nullptr);
    if (partColliders.empty()) CollectColliders();
}

// The vehicle does not feel its parts swing.
Joint& ZELK_DetachablePart::AddJoint() {
    joint = &Host().Add<engine::Joint>();
    joint->pushesConnected = false;
    return *joint;
}

// Life

void ZELK_DetachablePart::OnCreate() {
    ZELK_Component::OnCreate();
    if (initializedPart) return;  // the copy of a running vehicle
    if (!Joint()) {
        Log::Warning("Configurable Joint not found for " + Host().name + "!");
        return SetEnabled(false);
    }
    // Has to come first: the constraint offsets, the collider copies and the centre of mass below
    // are all taken from the pose that it leaves.
    MoveOriginToAnchor();
    FollowBodyTilt();
    orgStrength = strength;
    CollectColliders();
    CopyCollidersToBody();
    TakeLayers();
    if (Rigid() && COM) rigid->SetCenterOfMass(Host().PointToLocal(COM->Position()));

    // Stored before the lock, since Loosen and OnRepair need the joint as it was authored, not the
    // locked one.
    jointProperties.GetProperties(*joint);
    initializedPart = true;
    if (lockAtStart) ZELK_Joint::LockPart(*joint);
    RefreshBodyColliders(ActiveAndEnabled());
}

// Its children stay where they are. From local poses alone, so that nothing depends on where the vehicle stands.
void ZELK_DetachablePart::MoveOriginToAnchor() {
    SceneObject& part = Host();
    const Vector3 anchor = std::exchange(joint->anchor, {});
    // An anchor of (0.5, 0, 0) shifts the children by -0.5 and the part by 0.5, which cancels out.
    // The children lie in the scaled space of the part and take the anchor as it is; the part lies
    // in that of its parent, where scale and rotation have to be applied.
    for (SceneObject* child : part.Children()) child->SetLocalPosition(child->LocalPosition() - anchor);
    part.SetLocalPosition(part.LocalPosition() + part.LocalRotation() * (part.LocalScale() * anchor));

    if (!std::exchange(joint->autoAnchor, false)) return;
    const RigidBody* const holder = joint->Connected();
    // Automatic anchoring is off from here on, so the other end is set once by hand: in the frame
    // of the connected body, or in the world if there is none.
    joint->connectedAnchor = holder ? holder->Host().PointToLocal(part.Position()) : part.Position();
}

void ZELK_DetachablePart::FollowBodyTilt() {
    ZELK_BodyTilt* const tilt = CarController() ? CarController()->Addon(&ZELK_OtherAddons::BodyTilt) : nullptr;
    if (!tilt) return;
    const Quaternion toTilt = glm::inverse(tilt->Host().Rotation());
    auto& constraint = Host().Add<ParentConstraint>();
    constraint.source = &tilt->_tiltRoot();
    constraint.positionOffset = toTilt * (Host().Position() - tilt->Host().Position());
    constraint.rotationOffset = ToEuler(toTilt * Host().Rotation());
}

void ZELK_DetachablePart::CollectColliders() {
    partColliders.clear();
    // Inactive colliders are listed too, so that TakeLayers reaches them; CopyCollidersToBody
    // skips them.
    Host().Each<Collider>([this](Collider& collider) { partColliders.emplace_back(&collider); }, Inactive::Include);
}

void ZELK_DetachablePart::CopyCollidersToBody() {
    if (!joint->Connected()) return;
    SceneObject& vehicle = joint->Connected()->Host();
    // -1 means that the settings name no usable layer, and the copies then take the layer of the
    // vehicle.
    const int vehicleLayer = ZELKSettings().setLayers ? Layers::Find(ZELKSettings().ZELKLayer) : -1;
    const int layer = vehicleLayer >= 0 ? vehicleLayer : vehicle.layer;

    bodyColliderContainer = &vehicle.AddChild(Host().name + "_BodyColliders");
    bodyColliderContainer->layer = layer;
    for (const Ref<Collider>& collider : partColliders) {
        if (collider->trigger || !collider->ActiveAndEnabled()) continue;
        Collider* const copy = ZELK_BodyTilt::CopyCollider(*collider, *bodyColliderContainer);
        if (!copy) continue;
        copy->Host().layer = layer;
        bodyColliders.emplace_back(copy);
    }
}

// After the copies are made, which shall meet other vehicles. The part itself passes through all of them.
void ZELK_DetachablePart::TakeLayers() {
    // Added to the exclusions already there, which stay in force.
    if (const int layer = Layers::Find(ZELKSettings().ZELKLayer); layer >= 0)
        for (const Ref<Collider>& collider : partColliders) collider->excludedLayers |= LayerMask{1} << layer;
    if (const int layer = Layers::Find(ZELKSettings().ZELKDetachablePartLayer); layer >= 0) SetLayerBelow(Host(), layer);
}

void ZELK_DetachablePart::OnEnable() {
    ZELK_Component::OnEnable();
    RefreshBodyColliders(true);
}

void ZELK_DetachablePart::OnDisable() {
    ZELK_Component::OnDisable();
    RefreshBodyColliders(false);
}

// The container is a child of the vehicle and not of the part, so it would be left behind there.
void ZELK_DetachablePart::OnDestroy() { World::Destroy(bodyColliderContainer); }

void ZELK_DetachablePart::OnPhysicsStep() {
    // Shown by another rule than the vehicle, a part would be up to a step's way off: more than a metre at top speed.
    if (Rigid() && Joint() && joint->Connected()) rigid->interpolated = joint->Connected()->interpolated;

    if (broken || !IsLoose() || NearlyEqual(addTorqueAfterLoose, Vector3()) || !Rigid()) return;
    const float forwardSpeed = Host().DirectionToLocal(rigid->Velocity()).z;
    // The torque grows with the forward speed of the part and turns round in reverse: at 20 m/s it
    // is 20 times addTorqueAfterLoose, in the frame of the part.
    rigid->AddTorque(Host().DirectionToWorld(forwardSpeed * addTorqueAfterLoose));
}

// Damage

void ZELK_DetachablePart::OnCollision(float impulse) {
    if (!Enabled() || broken) return;
    // With weighting, an impulse of 2 takes 2 * 5 * 0.8 = 8 from a door and 15 from a bumper.
    const float amount = impulse * kStrengthPerImpulse * (useDamageWeighting ? DamageMultiplier(partType) : 1);
    strength = std::max(strength - amount, 0.0f);
    // Listeners see the new strength, but the joint has not reacted to it yet.
    onDamaged.Raise(amount);
    CheckJoint();
}

// Only ever moves toward more damage; the way back leads through OnRepair. Breaking off is tested
// first, so one hard hit can skip the loose state. A part that is not detachable can at most come
// loose.
void ZELK_DetachablePart::CheckJoint() {
    if (broken) return;
    if (isDetachable && strength <= static_cast<float>(detachPoint)) BreakOff();
    else if (IsLoose()) Loosen();
    RefreshBodyColliders(ActiveAndEnabled());
}

// Its hinge still rises and sinks with the leaning body.
void ZELK_DetachablePart::Loosen() {
    if (Joint()) jointProperties.SetMotions(*joint);
    if (ParentConstraint* const constraint = Host().Get<ParentConstraint>()) {
        // Only the height still follows the constraint. With the other axes held as well, the part
        // could not swing on its joint.
        constraint->positionAxes = {false, true, false};
        constraint->rotationAxes = Axes{false};
    }
}

void ZELK_DetachablePart::BreakOff() {
    broken = true;
    if (Joint()) ZELK_Joint::LoosePart(*joint);
    Host().SetParent(nullptr);
    ++detachGeneration;
    // A routine is started only on an active object. The generation is raised before it, because
    // the routine notes the number as it starts.
    if (Host().ActiveInTree()) StartRoutine(SwitchOffLater());
    if (CarController()) ZELK_Events::Event_OnZELKPartDetached(*CarController(), *this);
    if (ParentConstraint* const constraint = Host().Get<ParentConstraint>()) constraint->SetEnabled(false);
}

Routine ZELK_DetachablePart::SwitchOffLater() {
    const int generation = detachGeneration;
    co_await Seconds(deactiveAfterSeconds);
    // Guards against a repair during the wait. With a delay of 10 s, a part broken at 0 s,
    // repaired at 3 s and broken again at 4 s is left alone at 10 s, as the generation has
    // changed, and switched off at 14 s.
    if (broken && detachGeneration == generation) Host().SetActive(false);
}

// Once the part swings or has gone, the vehicle must not stay solid where it used to be.
void ZELK_DetachablePart::RefreshBodyColliders(bool active) {
    const bool firm = active && !broken && Joint() && joint->Rigid();
    for (const Ref<Collider>& copy : bodyColliders)
        if (copy) copy->SetEnabled(firm);
}

void ZELK_DetachablePart::OnRepair() {
    if (!initializedPart) return;
    // Woken first, as SwitchOffLater may have switched it off. With broken cleared, a routine that
    // is still waiting does nothing.
    if (broken) Host().SetActive(true);
    broken = false;
    strength = orgStrength;

    // The stored properties bring back the authored motions, so the lock has to follow them. A
    // joint that no longer exists is added anew.
    jointProperties.SetProperties(Joint() ? *joint : AddJoint());
    ZELK_Joint::LockPart(*joint);
    if (ParentConstraint* const constraint = Host().Get<ParentConstraint>()) {
        constraint->positionAxes = constraint->rotationAxes = Axes{true};
        constraint->SetEnabled(true);
    }
    RefreshBodyColliders(ActiveAndEnabled());
}

void ZELK_DetachablePart::RestoreState(float savedStrength, bool savedBroken) {
    if (!Enabled() || !initializedPart) return;
    // CheckJoint cannot make a part firmer, so a better saved state needs a repair first. With
    // loosePoint at 35, a loose part whose saved strength is 60 is repaired and then set to 60.
    if (!savedBroken && (broken || (IsLoose() && savedStrength > static_cast<float>(loosePoint)))) OnRepair();
    // Zero lies at or below any detachPoint that is not negative, so a detachable part saved as
    // broken breaks off again in CheckJoint.
    strength = savedBroken ? 0 : Clamp(savedStrength, 0, orgStrength);
    CheckJoint();
}
