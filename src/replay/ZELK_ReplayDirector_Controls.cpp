// What a control panel does and shows: speed, direction, timeline and camera.

#include <algorithm>

#include "camera/ZELK_PhotoMode.h"
#include "engine/core/Time.h"
#include "engine/physics/Physics.h"
#include "engine/render/ParticleSystem.h"
#include "replay/ZELK_ReplayDirector.h"
#include "replay/ZELK_ReplayPlayback.h"
#include "replay/camera/ZELK_ReplayCameraDirector.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Stability.h"
#include "wheels/ZELK_WheelSolver.h"

using namespace engine;

// Time

float ZELK_ReplayDirector::ReplayTimeScale() const {
    // A scale of 0 stops the clock. A replay that isn't stepping therefore stands still whatever
    // speed is chosen, and the chosen speed is kept for later.
    if (!IsStepping()) return 0;
    // Tested ahead of the slow motion, so a crash doesn't slow a rewind. A rewindSpeed below 1
    // counts as 1: at speed 0.5, a rewindSpeed of 4 gives 2 and one of 0.2 gives 0.5.
    if (rewinding) return speed * std::max(1.0f, rewindSpeed);
    return IsCrashSlowMoActive() ? speed * crashSlowMoScale : speed;
}

// The setters for pause, speed, slow motion and direction end here, so the clock follows their
// state at once. Outside a replay, and while photo mode is active, Time::scale is left as it is.
void ZELK_ReplayDirector::ApplyReplayTimeScale() {
    if (IsReplaying() && !ZELK_PhotoMode::IsActive()) Time::scale = ReplayTimeScale();
}

void ZELK_ReplayDirector::SetPaused(bool pause) {
    if (!IsReplaying()) return;
    paused = pause;
    ApplyReplayTimeScale();
    Changed();
}

void ZELK_ReplayDirector::SetPlaybackSpeed(float playbackSpeed) {
    // Takes the offered speed nearest to the wish; of two equally near, the one that stands first
    // in SPEEDS. Storing the offered value itself keeps speed exactly equal to an entry, which the
    // search in CyclePlaybackSpeed relies on.
    speed = std::ranges::min(SPEEDS, {}, [&](float offered) { return std::abs(offered - playbackSpeed); });
    ApplyReplayTimeScale();
    Changed();
}

void ZELK_ReplayDirector::CyclePlaybackSpeed() {
    // The index after the current one, wrapping round: with four speeds, index 3 leads to 0. A
    // speed that isn't in the list is found at the end, index 4, and so leads to 1.
    SetPlaybackSpeed(SPEEDS[(std::ranges::find(SPEEDS, speed) - SPEEDS.begin() + 1) % SPEEDS.size()]);
}

void ZELK_ReplayDirector::SetCrashSlowMo(bool slow) {
    // Outside a replay any request counts as off, so the flag can still be cleared there but not
    // set.
    slow = slow && IsReplaying();
    if (std::exchange(crashSlowMo, slow) == slow) return;
    ApplyReplayTimeScale();
    Changed();
}

// The damage of a clip stays while it runs backwards, and is brought to the frame at which it stops.
void ZELK_ReplayDirector::SetRewinding(bool rewind) {
    if (!IsReplaying() || rewind == rewinding) return;
    // Both flags must turn together, and before the seek below: the playback's own flag decides
    // the sign of the velocities and whether the inputs are driven.
    rewinding = Playback()->rewinding = rewind;
    if (rewind) {
        NeutraliseRewindAssists();
    } else {
        RestoreRewindAssists();
        // A seek to the frame already shown: it sets the damage to exactly this frame and starts
        // the events over for the forward pass.
        if (!LetPlay([this] { Playback()->SeekTo(Playback()->Frame()); })) return;
    }
    ResetReplayWheels();
    ApplyReplayTimeScale();
    Changed();
}

void ZELK_ReplayDirector::NotifyReachedStart() {
    // The turn to forward comes first, since its seek settles the damage at the start; the pause
    // then holds that picture.
    SetRewinding(false);
    SetPaused(true);
}

// The aids would fight the reversed velocities.
void ZELK_ReplayDirector::NeutraliseRewindAssists() {
    // Without this, a second call would save the aids as already switched off, and their real
    // settings would be lost.
    RestoreRewindAssists();
    for (int slot = 0; slot < Playback()->SlotCount(); ++slot) {
        const ZELK_CarController* const car = Playback()->SlotVehicle(slot);
        ZELK_Stability* const aids = car ? car->Host().FindBelow<ZELK_Stability>(Inactive::Include) : nullptr;
        if (!aids) continue;
        rewindAssists.push_back({aids, aids->ESP, aids->ABS, aids->TCS});
        aids->ESP = aids->ABS = aids->TCS = false;
    }
}

void ZELK_ReplayDirector::RestoreRewindAssists() {
    for (const SavedAids& saved : rewindAssists) {
        if (!saved.stability) continue;
        saved.stability->ESP = saved.ESP;
        saved.stability->ABS = saved.ABS;
        saved.stability->TCS = saved.TCS;
    }
    rewindAssists.clear();
}

void ZELK_ReplayDirector::Seek(float seconds) {
    if (!IsReplaying()) return;
    // Seconds count from the start of the window: with steps of 0.02 s, 1.5 s is 75 frames after
    // it. Times outside the window are clamped by SeekTo.
    const std::int64_t frame = Playback()->WindowStart() + RoundToInt(seconds / Buffer()->StepSeconds());
    if (!LetPlay([&] { Playback()->SeekTo(frame); })) return;
    ResetReplayWheels();
    ClearSmoke();
    Physics::Synchronize();
    CameraDirector()->ForceCameraUpdate();
    Changed();
}

void ZELK_ReplayDirector::ResetReplayWheels() {
    for (int slot = 0; slot < Playback()->SlotCount(); ++slot) ZELK_WheelSolver::ResetWheels(Playback()->SlotVehicle(slot));
}

// It belongs to the moment that was left.
void ZELK_ReplayDirector::ClearSmoke() {
    for (int slot = 0; slot < Playback()->SlotCount(); ++slot)
        if (const ZELK_CarController* const car = Playback()->SlotVehicle(slot))
            car->Host().Each<ParticleSystem>([](ParticleSystem& particles) { particles.Clear(); });
}

// The timeline

float ZELK_ReplayDirector::TimelineLength() const { return IsReplaying() ? Playback()->WindowSeconds() : 0; }
float ZELK_ReplayDirector::TimelinePosition() const { return IsReplaying() ? Playback()->SecondsAt(Playback()->Frame()) : 0; }
int ZELK_ReplayDirector::ImpactCount() const { return IsReplaying() ? Playback()->ImpactCount() : 0; }
float ZELK_ReplayDirector::ImpactTime(int index) const { return IsReplaying() ? Playback()->ImpactTime(index) : 0; }

// The frame at which a vehicle joins inside the window, or -1. For a window from 100 to 400, a
// first frame of 101 or 400 is a cut; 100 is none, since the vehicle is there from the start, nor
// is 401.
std::int64_t ZELK_ReplayDirector::SlotCutFrame(int slot) const {
    const std::int64_t first = Capture()->SlotFirstFrame(slot);
    return Playback()->SlotVehicle(slot) && first > Playback()->WindowStart() && first <= Playback()->WindowEnd() ? first : -1;
}

// Vehicles that join in the same frame make one cut.
bool ZELK_ReplayDirector::IsFirstCutAt(int slot) const {
    const std::int64_t frame = SlotCutFrame(slot);
    for (int lower = 0; lower < slot; ++lower)
        if (SlotCutFrame(lower) == frame) return false;
    // A slot without a cut has -1 and ends here or in the loop as false, so it isn't counted.
    return frame >= 0;
}

int ZELK_ReplayDirector::CutCount() const {
    int count = 0;
    for (int slot = 0; IsReplaying() && slot < Playback()->SlotCount(); ++slot) count += IsFirstCutAt(slot);
    return count;
}

float ZELK_ReplayDirector::CutTime(int index) const {
    // Cuts are numbered by slot, not by time. The index counts down at first cuts alone, because
    // the && skips the decrement for other slots; an index beyond the last cut gives 0.
    for (int slot = 0; IsReplaying() && slot < Playback()->SlotCount(); ++slot)
        if (IsFirstCutAt(slot) && index-- == 0) return Playback()->SecondsAt(SlotCutFrame(slot));
    return 0;
}

// The camera

void ZELK_ReplayDirector::SelectShot(ReplayShot shot) {
    if (!IsReplaying()) return;
    CameraDirector()->SelectShot(shot);
    Changed();
}

void ZELK_ReplayDirector::FocusNext() {
    if (!IsReplaying()) return;
    CameraDirector()->FocusNext();
    Changed();
}

void ZELK_ReplayDirector::FocusPrevious() {
    if (!IsReplaying()) return;
    CameraDirector()->FocusPrevious();
    Changed();
}

void ZELK_ReplayDirector::OrbitInput(Vector2 deltaPixels, float zoomDelta) {
    if (IsReplaying()) CameraDirector()->OrbitInput(deltaPixels, zoomDelta);
}

void ZELK_ReplayDirector::FreeInput(Vector3 move, Vector2 look) {
    if (IsReplaying()) CameraDirector()->FreeInput(move, look);
}

bool ZELK_ReplayDirector::IsShotAvailable(ReplayShot shot) const { return IsReplaying() && CameraDirector()->IsShotAvailable(shot); }

ZELK_ReplayDirector::ReplayShot ZELK_ReplayDirector::SelectedShot() const {
    return IsReplaying() ? CameraDirector()->SelectedShot() : ReplayShot::Auto;
}

ZELK_ReplayDirector::ReplayShot ZELK_ReplayDirector::ActiveShot() const {
    return IsReplaying() ? CameraDirector()->ActiveShot() : ReplayShot::Auto;
}

int ZELK_ReplayDirector::FocusSlot() const {
    if (!IsReplaying()) return -1;
    // The camera's own choice goes first; a negative one falls back on the playback's focus, which
    // Begin sets to the player's slot or else to the first occupied one.
    return CameraDirector()->FocusSlot() >= 0 ? CameraDirector()->FocusSlot() : Playback()->FocusSlot();
}

ZELK_CarController* ZELK_ReplayDirector::FocusVehicle() const { return IsReplaying() ? Playback()->SlotVehicle(FocusSlot()) : nullptr; }
