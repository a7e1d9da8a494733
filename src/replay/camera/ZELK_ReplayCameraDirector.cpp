/*
 * Borrows the player's camera for a replay, cuts between shots of one focused vehicle, and hands
 * the camera back at the end. Begin notes the camera's mode, target and parent before anything
 * changes them, Tick drives the frames between, and End restores. Two shots are tracked:
 * selectedShot is what was asked for, activeShot what is being shown, and they differ under Auto
 * or while TV has no segment. Shots with a camera mode of their own are left to the camera; the
 * others put it in REPLAY mode and are steered through UpdateRig. The focus must be set before a
 * shot is entered, since both the target and the availability of shots depend on it.
 */
#include "replay/camera/ZELK_ReplayCameraDirector.h"

#include <algorithm>

#include "camera/ZELK_CinematicCamera.h"
#include "camera/ZELK_HoodCamera.h"
#include "camera/ZELK_PhotoMode.h"
#include "camera/ZELK_ShotScoring.h"
#include "camera/ZELK_WheelCamera.h"
#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "replay/ZELK_ReplayPlayback.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using Shot = ZELK_ReplayDirector::ReplayShot;
using CameraMode = ZELK_Camera::CameraMode;

namespace {

// Caps the time one frame may add: after a half-second hitch, holds and the rig advance by 0.1 s.
constexpr float MAX_FRAME_SECONDS = 0.1f;

CameraMode ModeOf(Shot shot) {
    switch (shot) {
        case Shot::Chase: return CameraMode::TPS;
        case Shot::Hood: return CameraMode::FPS;
        case Shot::Top: return CameraMode::TOP;
        case Shot::Cinematic: return CameraMode::CINEMATIC;
        // TV, Orbit, Free and Impact end up here: their view comes from the replay's rig, not from
        // the camera's own logic.
        default: return CameraMode::REPLAY;
    }
}

// The chase view stands in for one that the vehicle has no place for.
CameraMode ModeFor(CameraMode mode, const ZELK_CarController& car) {
    const bool lacking = (mode == CameraMode::FPS && !car.Host().FindBelow<ZELK_HoodCamera>()) ||
                         (mode == CameraMode::WHEEL && !car.Host().FindBelow<ZELK_WheelCamera>());
    return lacking ? CameraMode::TPS : mode;
}

}

Vector3 ZELK_ReplayCameraDirector::LookPoint(const ZELK_CarController& car) { return car.Host().Position() + kUp * LOOK_HEIGHT; }

Vector3 ZELK_ReplayCameraDirector::LevelDirection(Vector3 direction) {
    direction.y = 0;
    // The test is on the squared length, so anything under 0.001 long, such as the heading of a
    // car standing on its nose, falls back to kForward instead of yielding a zero direction.
    return glm::dot(direction, direction) < 1e-6f ? kForward : NormalizedOrZero(direction);
}

// Spreads cut numbers over 0 to 0.999 repeatably, so the same cut gets the same share each time: 0
// gives 0, 1 gives 0.919, 2 gives 0.838. The 64-bit factor keeps the product from overflowing.
float ZELK_ReplayCameraDirector::HashedShare(int index) {
    constexpr std::int64_t AUTO_CUT_HASH = 7919;
    return static_cast<float>(index * AUTO_CUT_HASH % 1000) / 1000;
}

bool ZELK_ReplayCameraDirector::Sees(Vector3 from, Vector3 to, const ZELK_CarController* subject) {
    bool throughSubject = false;
    return !ZELK_ShotScoring::IsSightlineBlocked(from, to, kAllLayers, subject ? &subject->Host() : nullptr, hits, throughSubject);
}

// Borrowing the camera

void ZELK_ReplayCameraDirector::Begin() {
    running = focusHasHood = retargetPending = false;
    focusSlot = -1;
    selectedShot = Shot::Auto;
    activeShot = Shot::Chase;
    cycle = {};
    orbit = {};
    free = {};
    slowMo = {};
    tvStatistics = {};

    playerCamera = ZELK_Services::ZELKSceneManager().activePlayerCamera;
    if (!playerCamera) {
        if (ZELK_Services::ZELKSettings().verboseLog)
            Log::Info("ZELK_ReplayCameraDirector: no active ZELK_Camera in the scene, so the replay plays without camera direction.");
        return;
    }
    // Must come before SetFocus and SelectShot, which overwrite the mode and the target.
    saved = {playerCamera->cameraMode, playerCamera->cameraTarget.playerVehicle, playerCamera->Host().Parent()};
    cinematicCamera = World::Find<ZELK_CinematicCamera>();
    AllocatePlan();

    // FocusCar and IsShotAvailable give nothing while this is false, so it has to be set before
    // the two calls below.
    running = true;
    SetFocus(std::max(0, Playback().FocusSlot()));
    SelectShot(Shot::Auto);
}

void ZELK_ReplayCameraDirector::End() {
    EndSlowMo(false);
    running = false;
    focusSlot = -1;
    selectedShot = Shot::Auto;
    activeShot = Shot::Chase;
    // The exchange empties playerCamera first, so a second End finds no camera to give back.
    if (const Ref<ZELK_Camera> camera = std::exchange(playerCamera, nullptr)) GiveCameraBack(*camera);
}

// The player may have another vehicle by now.
void ZELK_ReplayCameraDirector::GiveCameraBack(ZELK_Camera& camera) {
    const ZELK_SceneManager* const scene = director.CachedSceneManager();
    ZELK_CarController* const target = scene && scene->activePlayerVehicle ? scene->activePlayerVehicle.get() : saved.target.get();
    camera.cameraMode = target ? ModeFor(saved.mode, *target) : saved.mode;
    if (!target) camera.RemoveTarget();
    else if (camera.Host().ActiveInTree()) camera.SetTarget(target);
    else camera.cameraTarget = {target};
    // Without a target, the hood and wheel modes are left without a reset.
    if (target || (saved.mode != CameraMode::FPS && saved.mode != CameraMode::WHEEL)) camera.ResetCamera();

    const SceneObject* const parent = camera.Host().Parent();
    const bool followsFreely = saved.mode == CameraMode::TPS || saved.mode == CameraMode::TOP || saved.mode == CameraMode::TRUCKTRAILER;
    // A camera still under the replay's rig goes back to its saved parent, even if that is none.
    // One without a parent returns only if it had one and its mode follows freely. Under any other
    // parent it stays where it is.
    if (parent ? parent == director.ExistingCameraRig() : saved.parent && followsFreely) camera.Host().SetParent(saved.parent.get());
}

void ZELK_ReplayCameraDirector::ForceCameraUpdate() {
    if (playerCamera) playerCamera->forceUpdateWhileFrozen = true;
}

// A frame

void ZELK_ReplayCameraDirector::Tick(float unscaledDeltaTime) {
    running = running && playerCamera;
    if (!running) return;
    const float dt = Clamp(unscaledDeltaTime, 0, MAX_FRAME_SECONDS);

    if (retargetPending) Retarget();
    EnsureFocusPresent();
    // Rewinding to more than the lead time before the last triggered impact forgets that impact.
    if (TimelineSeconds() < slowMo.lastTriggeredImpactTime - SLOW_MO_LEAD_SECONDS) slowMo.lastTriggeredImpactTime = -kNoLimit;

    if (selectedShot == Shot::Auto && !ZELK_PhotoMode::IsActive()) TickAuto(dt);
    // With TV chosen by hand, Chase fills the gaps between segments. Comparing the two conditions
    // makes the switch happen once per change, not on each frame.
    if (selectedShot == Shot::TV && (CurrentSegment() != nullptr) != (activeShot == Shot::TV))
        EnterShot(CurrentSegment() ? Shot::TV : Shot::Chase);

    if (ModeOf(activeShot) != CameraMode::REPLAY) return;
    CarryCamera();
    UpdateRig(dt);
}

// Shots

bool ZELK_ReplayCameraDirector::IsShotAvailable(Shot shot) const {
    if (!running || !playerCamera) return false;
    // Answered ahead of the focus check, because impacts belong to the whole replay and not to the
    // focused vehicle.
    if (shot == Shot::Impact) return Playback().ImpactCount() > 0;
    if (!FocusCar()) return false;
    switch (shot) {
        case Shot::TV: return DebugTvSegmentCount() > 0;
        case Shot::Hood: return focusHasHood;
        case Shot::Cinematic: return cinematicCamera && cinematicCamera->ActiveAndEnabled() && cinematicCamera->pivot;
        default: return shot >= Shot::Auto && shot <= Shot::Cinematic;
    }
}

const char* ZELK_ReplayCameraDirector::UnavailableReason(Shot shot) const {
    if (!playerCamera) return "there is no active ZELK_Camera.";
    if (!FocusCar()) return "no recorded vehicle is in focus.";
    switch (shot) {
        case Shot::TV: return "no trackside position sees the focused vehicle's recorded path.";
        case Shot::Hood: return "the focused vehicle has no Hood Camera.";
        case Shot::Impact: return "the replay window has no impact.";
        case Shot::Cinematic: return "the scene has no active ZELK_CinematicCamera.";
        default: return "it is not available.";
    }
}

void ZELK_ReplayCameraDirector::SelectShot(Shot shot) {
    const auto refuse = [&](const char* reason) {
        Log::Warning("ZELK_ReplayDirector: SelectShot(" + ToText(shot) + ") ignored - " + reason);
    };
    if (!running) return;
    if (!IsShotAvailable(shot)) return refuse(UnavailableReason(shot));
    // Slow motion ends only once the shot is known to be available; a refusal above leaves it and
    // the current shot alone.
    EndSlowMo(false);
    if (shot == Shot::Impact && !SetupNearestImpact()) return refuse("no unoccluded camera position exists around the impact.");

    selectedShot = shot;
    if (shot == Shot::Auto) {
        // Cut 0 has share 0, so a fresh automatic cycle opens with the shortest hold.
        cycle.cutIndex = 0;
        RestartHold();
        return EnterShot(NextAutoShot(Shot::Auto, 0));
    }
    EnterShot(shot == Shot::TV && !CurrentSegment() ? Shot::Chase : shot);
}

void ZELK_ReplayCameraDirector::EnterShot(Shot shot) {
    activeShot = shot;
    if (!playerCamera) return;
    if (ModeOf(shot) != CameraMode::REPLAY) return EnterCameraMode(ModeOf(shot));

    if (shot == Shot::Orbit) SeedOrbit();
    if (shot == Shot::Free) SeedFree();
    UpdateRig(0);
    CarryCamera();
    UpdateRig(0);  // the camera has reset its field of view
}

void ZELK_ReplayCameraDirector::EnterCameraMode(CameraMode mode) {
    playerCamera->cameraMode = mode;
    Retarget();
}

void ZELK_ReplayCameraDirector::CarryCamera() {
    // The mode is set on each call, but the reset happens only on the change into REPLAY.
    if (std::exchange(playerCamera->cameraMode, CameraMode::REPLAY) != CameraMode::REPLAY) playerCamera->ResetCamera();
}

Vector3 ZELK_ReplayCameraDirector::ChaseEstimate(const ZELK_CarController& car) const {
    return car.Host().Position() - LevelDirection(car.Host().Forward()) * playerCamera->TPSDistance + kUp * playerCamera->TPSHeight;
}

// The focus

ZELK_CarController* ZELK_ReplayCameraDirector::FocusCar() const { return running ? Playback().SlotVehicle(focusSlot) : nullptr; }

bool ZELK_ReplayCameraDirector::IsPresent(int slot) const { return Playback().IsSlotPresent(slot, Playback().Frame()); }

void ZELK_ReplayCameraDirector::SetFocus(int slot) {
    const ZELK_CarController* const car = Playback().SlotVehicle(slot);
    if (slot == focusSlot || !car) return;
    focusSlot = slot;
    focusHasHood = car->Host().FindBelow<ZELK_HoodCamera>();
    // A hood or wheel view that the new vehicle lacks becomes the chase view before the camera is
    // retargeted.
    if (playerCamera) playerCamera->cameraMode = ModeFor(playerCamera->cameraMode, *car);
    Retarget();
    PlanSlot(slot);
    // Checked after PlanSlot, as the TV segments counted here are those of the new focus.
    // selectedShot stays as it was.
    if ((activeShot == Shot::TV && DebugTvSegmentCount() == 0) || (activeShot == Shot::Hood && !focusHasHood)) EnterShot(Shot::Chase);
}

void ZELK_ReplayCameraDirector::Retarget() {
    ZELK_CarController* const car = FocusCar();
    if (!playerCamera || !car) return;
    // An inactive camera is not given its target now; Tick tries again each frame until it is
    // active.
    retargetPending = !playerCamera->Host().ActiveInTree();
    if (retargetPending) return;
    playerCamera->cameraMode = ModeFor(playerCamera->cameraMode, *car);
    playerCamera->SetTarget(car);
    ForceCameraUpdate();
}

void ZELK_ReplayCameraDirector::StepFocus(int direction) {
    if (!running) return;
    const int count = Playback().SlotCount();
    for (int k = 1; k <= count; ++k) {
        // Adding count keeps the sum from going negative for steps of -1: from slot 0 of 3, k = 1
        // gives 2. The last k comes back to the starting slot, so a lone vehicle keeps the focus.
        const int slot = (std::max(0, focusSlot) + direction * k + count) % count;
        if (!IsPresent(slot)) continue;
        if (slot != focusSlot) slowMo.previousFocus = -1;
        return SetFocus(slot);
    }
}

// Falls back to the playback's own focus slot, then to the first slot present at this frame. If
// none is present, the focus stays.
void ZELK_ReplayCameraDirector::EnsureFocusPresent() {
    if (IsPresent(focusSlot)) return;
    if (IsPresent(Playback().FocusSlot())) return SetFocus(Playback().FocusSlot());
    for (int slot = 0; slot < Playback().SlotCount(); ++slot)
        if (IsPresent(slot)) return SetFocus(slot);
}

// The automatic cycle

void ZELK_ReplayCameraDirector::TickAuto(float dt) {
    // The order matters: slow motion takes the frame first, and a lost TV shot may be left even
    // while paused, but holds do not run on then.
    if (TickSlowMo(dt) || LeaveLostTvShot(dt) || director.IsPaused()) return;
    HoldOrCut(dt);
}

bool ZELK_ReplayCameraDirector::LeaveLostTvShot(float dt) {
    const TvSegment* const segment = CurrentSegment();
    const ZELK_CarController* const car = FocusCar();
    if (activeShot != Shot::TV) cycle.tvLostSeconds = 0;
    else if (!segment) cycle.tvLostSeconds = AUTO_RETRY_SECONDS;
    else if (car && !director.IsPaused())
        cycle.tvLostSeconds = Sees(LookPoint(*car), segment->position, car) ? 0 : cycle.tvLostSeconds + dt;
    if (cycle.tvLostSeconds < AUTO_RETRY_SECONDS) return false;

    const Shot next = NextAutoShot(Shot::TV, 0);
    // The count is kept here, so the cut is tried again on the next frame.
    if (next == Shot::TV || !ShotClearFor(next)) return false;
    cycle.tvLostSeconds = 0;
    CutTo(next);
    return true;
}

// A blocked shot is tried again and again; after a whole hold of that, the one behind it gets its turn.
void ZELK_ReplayCameraDirector::HoldOrCut(float dt) {
    cycle.holdElapsed += dt;
    if (cycle.holdElapsed < cycle.nextAttempt) return;

    const float overdue = std::max(0.0f, cycle.holdElapsed - cycle.holdDuration);
    const float longestHold = std::max({director.autoCutMaxSeconds, director.autoCutMinSeconds, 0.5f});
    // One more shot is skipped per longest hold overdue. With a hold of 6 s and a longest hold of
    // 8 s, the second candidate is tried from 14 s on. The floor of 0.5 s above rules out a
    // division by zero.
    const Shot next = NextAutoShot(activeShot, static_cast<int>(overdue / longestHold));
    // The cycle has come round to the same shot, so it is simply held again, without a cut.
    if (next == activeShot) RestartHold();
    else if (ShotClearFor(next)) CutTo(next);
    else cycle.nextAttempt += AUTO_RETRY_SECONDS;
}

Shot ZELK_ReplayCameraDirector::NextAutoShot(Shot from, int skips) const {
    constexpr int kLength = AUTO_CYCLE.size();
    const auto found = std::ranges::find(AUTO_CYCLE, from);
    // A shot outside the cycle, such as Auto, starts the search at its first entry.
    const int first = found != AUTO_CYCLE.end() ? static_cast<int>(found - AUTO_CYCLE.begin()) + 1 : 0;
    skips %= kLength;
    for (int k = 0; k < 2 * kLength; ++k)
        if (const Shot shot = AUTO_CYCLE[(first + k) % kLength]; IsShotAvailable(shot) && skips-- <= 0) return shot;
    return activeShot;
}

bool ZELK_ReplayCameraDirector::ShotClearFor(Shot shot) {
    const ZELK_CarController* const car = FocusCar();
    if (!car) return false;
    const auto seenFrom = [&](Vector3 position) { return Sees(LookPoint(*car), position, car); };
    switch (shot) {
        case Shot::TV: return CurrentSegment() && seenFrom(CurrentSegment()->position);
        case Shot::Cinematic: return cinematicCamera && cinematicCamera->pivot && seenFrom(cinematicCamera->pivot->Position());
        // The camera is not there yet, so the line of sight is tested from where the chase view
        // would roughly stand.
        case Shot::Chase: return seenFrom(ChaseEstimate(*car));
        // Shots without a case here are taken without a sight test.
        default: return true;
    }
}

void ZELK_ReplayCameraDirector::CutTo(Shot shot) {
    ++cycle.cutIndex;
    RestartHold();
    EnterShot(shot);
}

void ZELK_ReplayCameraDirector::RestartHold() {
    const float shortest = director.autoCutMinSeconds, longest = std::max(shortest, director.autoCutMaxSeconds);
    cycle.holdElapsed = 0;
    // With limits of 4 and 8 s, cut 1 is held for about 7.7 s. nextAttempt starts equal to the
    // hold and moves on alone when a cut is blocked, which lets HoldOrCut measure how overdue it
    // is.
    cycle.holdDuration = cycle.nextAttempt = Mix(shortest, longest, HashedShare(cycle.cutIndex));
}
