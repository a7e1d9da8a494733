/*
 * Checks a rig once at the start, records its neutral pose, and then poses its parts from the
 * wheel models in each late frame. Both passes are chains of stages that stop at the first
 * failure, which also disables the component. Neutral heights, directions and rotations are kept
 * in the vehicle's frame, so driving or tilting the whole vehicle does not count as movement of a
 * part. Each frame starts again from the neutral values, so errors do not add up.
 */
#include "effects/rig/ZELK_MechanicalVisualRig.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/Log.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/SkinVisual.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

constexpr float kShortestLink = 1e-5f;                        // m
constexpr float kPivotTolerance = 0.001f;                     // m between a link and its start marker
constexpr float kAimedAtEnd = 0.999f, kAlongAxis = 0.99999f;  // cosines
constexpr float kMaxLeverAngle = 89;                          // degrees
constexpr float kWeightPerMetre = 100;

// 0 for x, 1 for y, 2 for z; -1 for a diagonal.
int AxisOf(Vector3 direction) {
    // Expects a unit vector. The sign is dropped, so -x gives 0 as well; that is enough for
    // choosing which scale component to stretch. A zero vector gives -1.
    for (int axis = 0; axis < 3; ++axis)
        if (std::abs(direction[axis]) > kAlongAxis) return axis;
    return -1;
}

Vector3 SpanOf(const ZELK_MechanicalVisualRig::Link& link) { return link.end->Position() - link.start->Position(); }

bool IsValidSpan(Vector3 span) { return Finite(span) && glm::length(span) >= kShortestLink; }

bool HasModel(const ZELK_WheelCollider* wheel) { return wheel && wheel->wheelModel; }

}

Quaternion ZELK_MechanicalVisualRig::Alignment(const ZELK_WheelCollider& wheel) {
    // This wheel supplies its complete alignment itself, so caster, camber and steering must not
    // be added again.
    if (wheel.physicalAlignment) return wheel.GetAlignmentRotation();
    const SceneObject& mount = wheel.Host();
    const float side = mount.LocalPosition().x < 0 ? -1 : 1;
    const float steer = Finite(wheel.solverSteerDeg) ? wheel.solverSteerDeg : 0;
    // Read from right to left: steering turns about the mount's own up axis, then come the mount's
    // rotation, camber and caster. The last two change sign with the side: a camber of 2 turns a
    // wheel at x = -0.7 by -2 degrees and one at x = 0.7 by 2.
    return TurnAbout(mount.Right(), side * wheel.caster) * TurnAbout(mount.Forward(), side * wheel.camber) * mount.Rotation() *
           TurnAbout(kUp, steer);
}

// Always returns false, so that a stage can report and stop in one statement. The message must be
// logged before it is moved into validationError.
bool ZELK_MechanicalVisualRig::Fail(std::string message) {
    Log::Error("Mechanical visual rig: " + message);
    validationError = std::move(message);
    ready = false;
    SetEnabled(false);
    return false;
}

// The caller must have checked that the wheel has a model.
Vector3 ZELK_MechanicalVisualRig::WheelPosition(const ZELK_WheelCollider& wheel) const {
    return Host().PointToLocal(wheel.wheelModel->Position());
}

// Validation

void ZELK_MechanicalVisualRig::OnStart() {
    // Shared by the stages for uprights, levers and links, so that no object is driven by two
    // bindings, which would overwrite each other's pose.
    DrivenParts driven;
    // The root comes first because the later stages dereference visualRoot without checking it.
    ready = ValidateRoot() && InitializeWheels(driven) && InitializeLevers(driven) && InitializeLinks(driven) && InitializeLeaves();
    if (ready) validationError.reset();
}

bool ZELK_MechanicalVisualRig::Owned(const SceneObject* part) const { return part && visualRoot != part && part->Inside(*visualRoot); }

bool ZELK_MechanicalVisualRig::IsOwnWheel(const ZELK_WheelCollider* wheel) const { return HasModel(wheel) && InVehicle(&wheel->Host()); }

bool ZELK_MechanicalVisualRig::StaysOutside(const ZELK_WheelCollider& wheel) {
    // Both directions matter: a root below a wheel model would be carried round by its spin.
    if (wheel.wheelModel->Inside(*visualRoot) || visualRoot->Inside(*wheel.wheelModel))
        return Fail("Native wheel models must remain outside Visual Root.");
    return true;
}

bool ZELK_MechanicalVisualRig::ValidateRoot() {
    if (!InVehicle(visualRoot.get()) || visualRoot == &Host() || wheels.empty())
        return Fail("Assign a separate Visual Root, wheel bindings and link array.");
    if (visualRoot->FindBelow<Collider>(Inactive::Include) || visualRoot->FindBelow<RigidBody>(Inactive::Include) ||
        visualRoot->FindBelow<ZELK_WheelCollider>(Inactive::Include))
        return Fail("Visual Root must not contain physics components.");
    return true;
}

bool ZELK_MechanicalVisualRig::InitializeWheels(DrivenParts& driven) {
    for (WheelBinding& binding : wheels) {
        const SceneObject* const upright = binding.upright.get();
        // The insertion fails for an upright that is already bound. It comes last, so only a part
        // that passed the other checks is entered.
        if (!IsOwnWheel(binding.wheel.get()) || !Owned(upright) || !driven.insert(upright).second)
            return Fail("Assign distinct added uprights and existing wheels from this vehicle.");
        if (!StaysOutside(*binding.wheel)) return false;
        if (!Finite(binding.positionOffset) || !Finite(binding.rotationOffsetEuler)) return Fail("Upright offsets are nonfinite.");
        // Converted once; a later change of the Euler angles has no effect on the pose until this
        // runs again.
        binding.rotationOffset = FromEuler(binding.rotationOffsetEuler);
    }
    return true;
}

bool ZELK_MechanicalVisualRig::InitializeLevers(DrivenParts& driven) {
    for (LeverBinding& lever : levers) {
        const SceneObject* const part = lever.part.get();
        // The pose sets only a lever's rotation, so its place comes from its parent. As a direct
        // child of the root it cannot be carried along by another driven part.
        const bool placed = Owned(part) && visualRoot == part->Parent() && IsOwnWheel(lever.wheel.get()) && driven.insert(part).second;
        // The axis must be at least 0.001 long. A NaN limit fails the comparisons; a negative
        // degreesPerMeter is allowed and reverses the turn.
        const bool turns = Finite(lever.localAxis) && glm::dot(lever.localAxis, lever.localAxis) >= 1e-6f &&
                           Finite(lever.degreesPerMeter) && lever.maximumAngle >= 0 && lever.maximumAngle <= kMaxLeverAngle;
        if (!placed || !turns)
            return Fail("Levers need distinct added pivots directly under Visual Root, valid wheels, axes and angle limits.");
        if (!StaysOutside(*lever.wheel)) return false;

        const Vector3 wheelPosition = WheelPosition(*lever.wheel);
        if (!Finite(wheelPosition) || !Finite(part->LocalRotation())) return Fail("A lever neutral pose is nonfinite.");
        lever.restRotation = part->LocalRotation();
        // The wheel's height at this moment becomes the zero of its travel.
        lever.restWheelHeight = wheelPosition.y;
        lever.currentAngle = 0;
    }
    return true;
}

bool ZELK_MechanicalVisualRig::InitializeLinks(DrivenParts& driven) {
    for (Link& link : links) {
        const SceneObject* const part = link.part.get();
        // A marker below the part would move whenever the part is posed, and so change the span it
        // was posed from. Owned has to be tested before this is called, since it dereferences the
        // part.
        const auto isIndependent = [&](const SceneObject* marker) { return InVehicle(marker) && !marker->Inside(*part); };
        if (!Owned(part) || !isIndependent(link.start.get()) || !isIndependent(link.end.get()) || !driven.insert(part).second)
            return Fail("Links need distinct added parts and independent markers inside this vehicle.");
        if (!MeasureLink(link)) return false;
    }
    return true;
}

bool ZELK_MechanicalVisualRig::MeasureLink(Link& link) {
    const SceneObject& part = *link.part;
    const Vector3 centerLine = NormalizedOrZero(link.localAxis), span = SpanOf(link);
    link.axis = AxisOf(centerLine);
    const bool atStart = glm::distance(part.Position(), link.start->Position()) <= kPivotTolerance;
    if (link.axis < 0 || !IsValidSpan(span) || !atStart ||
        !(glm::dot(part.DirectionToWorld(centerLine), glm::normalize(span)) >= kAimedAtEnd))
        return Fail("Author each link at Start, with its local centerline axis pointing towards End.");

    link.restLength = glm::length(span);
    link.restDirection = Host().DirectionToLocal(span / link.restLength);
    // The part's rotation as seen from the vehicle: multiplying the vehicle's rotation by it gives
    // the authored pose back.
    link.restRotation = glm::inverse(Host().Rotation()) * part.Rotation();
    link.restScale = part.LocalScale();
    if (!Finite(link.restScale) || !glm::all(glm::greaterThan(link.restScale, Vector3())))
        return Fail("Moving visuals require positive finite scale.");
    return true;
}

bool ZELK_MechanicalVisualRig::InitializeLeaves() {
    // Kept apart from DrivenParts because it holds renderers. Two bindings on one renderer would
    // overwrite each other's weights.
    std::unordered_set<const SkinVisual*> used;
    for (LeafBinding& leaf : leaves) {
        const SkinVisual* const skin = leaf.renderer.get();
        if (!skin || !skin->mesh || !Owned(&skin->Host()) || !InVehicle(leaf.center.get()) || !InVehicle(leaf.end.get()) ||
            !Finite(leaf.restCenter) || !Finite(leaf.restEnd) || !used.insert(skin).second)
            return Fail("Assign distinct dedicated leaf renderers, neutral points and attachment markers.");
        for (std::size_t i = 0; i < LeafShapes.size(); ++i) {
            // Stored in the order of LeafShapes, centre at 0 to 2 and end at 3 to 5, which
            // UpdateLeaves relies on.
            leaf.shapes[i] = skin->mesh->FindShape(LeafShapes[i]);
            if (leaf.shapes[i] < 0) return Fail("A leaf is missing the independent " + std::string(LeafShapes[i]) + " shape.");
        }
    }
    return true;
}

// Posing

void ZELK_MechanicalVisualRig::OnLateFrame() { poseValid = ready && UpdateUprights() && UpdateLevers() && UpdateLinks() && UpdateLeaves(); }

bool ZELK_MechanicalVisualRig::UpdateUprights() {
    for (const WheelBinding& binding : wheels) {
        if (!HasModel(binding.wheel.get()) || !binding.upright) return Fail("A wheel model or visual upright was removed.");
        const Quaternion carrier = Alignment(*binding.wheel);
        // The offset is turned with the carrier, so it follows steering and camber.
        const Vector3 position = binding.wheel->wheelModel->Position() + carrier * binding.positionOffset;
        if (!Finite(position) || !Finite(carrier)) return Fail("Wheel pose is nonfinite.");
        binding.upright->SetPosition(position);
        binding.upright->SetRotation(carrier * binding.rotationOffset);
    }
    return true;
}

bool ZELK_MechanicalVisualRig::UpdateLevers() {
    for (LeverBinding& lever : levers) {
        if (!lever.part || !HasModel(lever.wheel.get())) return Fail("A lever pivot or its wheel model was removed.");
        const Vector3 wheelPosition = WheelPosition(*lever.wheel);
        // At 300 degrees per metre, a rise of 0.05 m gives 15 degrees; with a maximum of 12 the
        // lever stops at 12.
        const float angle = (wheelPosition.y - lever.restWheelHeight) * lever.degreesPerMeter;
        if (!Finite(wheelPosition) || !Finite(angle)) return Fail("A lever wheel pose is nonfinite.");
        lever.currentAngle = Clamp(angle, -lever.maximumAngle, lever.maximumAngle);
        // On the right of the neutral rotation, the axis is taken in the part's own neutral frame.
        lever.part->SetLocalRotation(lever.restRotation * TurnAbout(lever.localAxis, lever.currentAngle));
    }
    return true;
}

bool ZELK_MechanicalVisualRig::UpdateLinks() {
    for (const Link& link : links) {
        if (!link.part || !link.start || !link.end) return Fail("A visual link attachment was removed.");
        const Vector3 span = SpanOf(link);
        if (!IsValidSpan(span)) return Fail("A visual link has invalid or coincident endpoints.");

        SceneObject& part = *link.part;
        part.SetPosition(link.start->Position());
        // From right to left: the neutral rotation, the turn from the neutral to the present
        // direction, both in the vehicle's frame, and then the vehicle's rotation into the world.
        // With an unchanged span the middle turn is none and the authored pose results.
        part.SetRotation(Host().Rotation() * TurnFromTo(link.restDirection, Host().DirectionToLocal(span)) * link.restRotation);
        if (!link.fitLength) continue;
        Vector3 scale = link.restScale;
        // A link of 0.4 m at rest whose markers are now 0.42 m apart gets 1.05 times its neutral
        // scale along its centre line; the other two axes keep theirs.
        scale[link.axis] *= glm::length(span) / link.restLength;
        part.SetLocalScale(scale);
    }
    return true;
}

bool ZELK_MechanicalVisualRig::UpdateLeaves() {
    for (const LeafBinding& leaf : leaves) {
        if (!leaf.renderer || !leaf.center || !leaf.end) return Fail("A leaf attachment was removed.");
        SkinVisual& skin = *leaf.renderer;
        // Measured in the renderer's own frame, so only movement relative to the spring bends it.
        const Vector3 center = skin.Host().PointToLocal(leaf.center->Position()) - leaf.restCenter;
        const Vector3 end = skin.Host().PointToLocal(leaf.end->Position()) - leaf.restEnd;
        if (!Finite(center) || !Finite(end)) return Fail("A leaf attachment is nonfinite.");
        for (int axis = 0; axis < 3; ++axis) {
            // A shift of 0.02 m gives a weight of 2, and one the other way gives -2.
            skin.SetShapeWeight(leaf.shapes[axis], kWeightPerMetre * center[axis]);
            skin.SetShapeWeight(leaf.shapes[3 + axis], kWeightPerMetre * end[axis]);
        }
    }
    return true;
}
