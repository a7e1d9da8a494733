// What is seen of cable and hook.
#include "challenges/winch_recovery/WinchRecoveryEquipment.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/LineVisual.h"
#include "engine/render/MeshVisual.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::WinchRecovery {

void WinchRecoveryEquipment::ShowCable() {
    const bool drawn = BuildCableLine();
    std::optional<RecoveryCableTube>& tube = *cableTube;
    // BuildCableLine writes its points into the line visual even when a tube is drawn from them,
    // so that visual is needed in both cases.
    if (cable) cable->SetEnabled(drawn && !tube);
    if (tube && drawn) tube->Draw(*cable);
    else if (tube) tube->Hide();
}

// From the drum over the boom to the hook. False: there is nothing to draw.
bool WinchRecoveryEquipment::BuildCableLine() {
    constexpr float kLeastHanging = 0.01f;  // m
    const bool rigged = CableOutlet() && cable, guided = drum && boomCableGuide && boomCableExit;
    // A load that has just been hooked has no valid path until the next physics step, so no cable
    // is drawn to it before then.
    const bool hanging = winchLength > kLeastHanging && (!attachedLoad || cablePathValid);
    const bool showHook = rigged && cableHook && cableHook->Host().Parent() && (hanging || !attachedLoad);
    if (cableHook) cableHook->SetEnabled(showHook);
    if (!rigged || !(guided || hanging || showHook)) return false;

    const Vector3 outlet = CableOutlet()->Position();
    std::vector<Vector3>& line = cable->points;
    line.clear();
    if (guided) {
        line.push_back(drum->Position() + Host().Up() * DrumRadius);
        line.push_back(boomCableGuide->Position());
    }
    line.push_back(outlet);
    // Only the fixed run from drum to outlet remains.
    if (!hanging && !showHook) return true;

    Vector3 end = !hanging ? outlet : attachedLoad ? attachedLoad->Host().PointToWorld(loadAnchor) : FreeCableEnd(outlet);
    if (showHook && !attachedLoad) end = EaseOutOfParking(outlet, end);

    // The path's first and last points are left out, as the outlet is already in the line and the
    // end follows below. A free or straight cable gets one sag point instead, unless the hook's
    // socket takes up half the span: at 0.5 m or less there is no room for it.
    if (hanging && attachedLoad && cablePath.Count() > 2)
        for (int i = 1; i < cablePath.Count() - 1; ++i) line.push_back(cablePath[i]);
    else if (hanging && !(showHook && glm::distance(outlet, end) / 2 <= HookSocketOffset)) line.push_back(SagPoint(outlet, end, showHook));
    // The line must stop at the hook's socket, 0.25 m from its origin, and the point before it
    // gives the direction.
    line.push_back(showHook ? PlaceHook(end, line.back()) : end);
    return true;
}

// As if somebody carried the hook to what stands behind the truck.
Vector3 WinchRecoveryEquipment::FreeCableEnd(Vector3 outlet) const {
    constexpr float kOffWall = 0.02f;  // m
    const Vector3 back = -Host().Forward() * winchLength;
    Vector3 end = outlet + back;
    if (boomCableExit && CableStart) {
        const Hit behind = ProbeRear();
        // With a separate exit the end lies on the same backward ray that attaching uses, so the
        // hook shows where it would grip. It is then cut to the paid-out length.
        const Vector3 way = (behind ? behind.point : CableStart->Position() + back) - outlet;
        end = outlet + NormalizedOrZero(way) * std::min(glm::length(way), winchLength);
    }
    Hit wall;
    return RecoveryCablePath::FindBox(outlet, end, wall) ? wall.point + wall.normal * kOffWall : end;
}

Vector3 WinchRecoveryEquipment::EaseOutOfParking(Vector3 outlet, Vector3 end) const {
    constexpr float kFree = 0.9f;  // m from the outlet
    const Vector3 parked = cableHook->Host().Parent()->Position();
    // Blends from the parking place to the free end, so the hook does not jump. Parked 0.1 m from
    // the outlet, with the end 0.5 m away, it is halfway.
    return Mix(parked, end, Fraction(glm::distance(outlet, parked), kFree, glm::distance(outlet, end)));
}

Vector3 WinchRecoveryEquipment::SagPoint(Vector3 outlet, Vector3 end, bool hookShown) const {
    constexpr float kDeepest = 0.35f;  // m
    const float span = glm::distance(outlet, end), deepest = hookShown ? std::min(kDeepest, span / 2 - HookSocketOffset) : kDeepest;
    // The slack sets the depth: 5 m of cable over 4.8 m sags by 0.2 m. With the hook shown, a 1 m
    // span allows at most 0.25 m.
    const Vector3 middle = (outlet + end) / 2.0f, sagging = middle - kUp * Clamp(winchLength - span, 0, deepest);
    Hit wall;
    // If either half would run into a box, the cable is drawn straight.
    return RecoveryCablePath::FindBox(outlet, sagging, wall) || RecoveryCablePath::FindBox(sagging, end, wall) ? middle : sagging;
}

// Gives its socket, where the cable ends.
Vector3 WinchRecoveryEquipment::PlaceHook(Vector3 end, Vector3 previous) {
    SceneObject &hook = cableHook->Host(), &parked = *hook.Parent();
    // Points closer than 0.1 mm give no usable direction.
    const Quaternion swing = glm::distance(end, previous) > 1e-4f ? TurnFromTo(parked.Forward(), previous - end) : Quaternion();
    hook.SetPosition(end);
    hook.SetRotation(swing * parked.Rotation());
    return hook.PointToWorld(kForward * HookSocketOffset);
}

}
