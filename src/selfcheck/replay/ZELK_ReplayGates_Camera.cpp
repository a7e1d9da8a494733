// The replay's camera: every shot puts the player's camera where it belongs, for the live recording and for a clip, at no cost in
// memory and also while time stands still. Afterwards the camera is as it was.

#include "selfcheck/replay/ZELK_ReplayGates_Camera.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Scenes.h"
#include "engine/render/Camera.h"
#include "selfcheck/replay/ZELK_ReplayAllocations.h"
#include "selfcheck/replay/ZELK_ReplayGates.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

constexpr Gate kTvPlanned{"replay-camera-tv-planned",
                          "The replay did not start, or its TV plan has no position, or one that lies outside the window, stands inside "
                          "geometry or does not see the vehicle."};
constexpr Gate kRestored{"replay-camera-restored",
                         "The end of a replay does not put back the camera's mode, target or parent; a shot sets the wrong mode, or does "
                         "not carry the camera on a rig of its own; or a change of focus does not retarget the camera."};
constexpr Gate kAllocFree{"replay-camera-alloc-free",
                          "The camera director allocates in every frame (a text, a physics query, a search for a component, a closure), or "
                          "the counter missed the positive control."};
constexpr const char* kClipModeHint =
    "The camera director uses the live recording's buffer or slots instead of the clip's, or a clip's impacts never reach the crash slow "
    "motion.";
constexpr Gate kClipMode{"replay-camera-clip-mode", kClipModeHint};
// Separate from kClipMode because buffer, plan and focus can be judged on any clip that starts,
// while kClipMode needs an impact in it.
constexpr Gate kClipPlanAndFocus{"replay-camera-clip-mode-buffer-plan-focus", kClipModeHint};
constexpr Gate kPausedScrub{"replay-camera-paused-scrub-chase",
                            "The chase camera smooths its turn by game time, which stands still in a pause, or a seek does not ask it for "
                            "an update while frozen."};

// Auto is left out: it resolves to another shot, Chase at the start of a replay, whereas JudgeShot
// expects the active shot to be the selected one, TV without coverage excepted.
constexpr std::array kShotsTried{Shot::TV, Shot::Orbit, Shot::Free, Shot::Chase, Shot::Top, Shot::Hood, Shot::Cinematic, Shot::Impact};
// The four named shots are those that ExpectedCameraMode maps to REPLAY, where the director's rig
// carries the camera. Auto adds the choice between shots.
constexpr std::array kMovingShots{Shot::TV, Shot::Orbit, Shot::Free, Shot::Impact, Shot::Auto};

// The default stands for TV, Orbit, Free and Impact. JudgeShot also takes REPLAY as the sign that
// the camera must hang on the rig, so a new shot that falls through to the default gets that
// demand as well.
CameraMode ExpectedCameraMode(Shot shot) {
    switch (shot) {
        case Shot::Chase: return CameraMode::TPS;
        case Shot::Hood: return CameraMode::FPS;
        case Shot::Top: return CameraMode::TOP;
        case Shot::Cinematic: return CameraMode::CINEMATIC;
        default: return CameraMode::REPLAY;
    }
}

// A vehicle may lack a hood camera, a scene its cinematic camera, and a drive an impact.
bool IsRequired(Shot shot, const ZELK_ReplayDirector& director) {
    // Impact is required exactly when the timeline has one; Hood and Cinematic may be missing
    // without failing a gate; the other shots must be available.
    return shot == Shot::Impact ? director.ImpactCount() > 0 : shot != Shot::Hood && shot != Shot::Cinematic;
}

// Asks the director and the camera separately, since the director could report Chase while the
// camera is in another mode.
bool InChase(const ZELK_ReplayDirector& director, const ZELK_Camera& camera) {
    return director.ActiveShot() == Shot::Chase && camera.cameraMode == CameraMode::TPS;
}

// By then both vehicles are in the recording.
Routine PauseLateInTheDrive(ZELK_ReplayProbe& probe) {
    // Paused before the seek, so that the playhead stays where it is put: at 8 s of a 10 s
    // timeline.
    probe.director->SetPaused(true);
    probe.director->Seek(0.8f * probe.director->TimelineLength());
    co_await NextFrame();
}

// Compares frames in which the camera director is ticked many times with quiet frames of the same
// paused replay. An allocation per tick is multiplied by CAMERA_ALLOC_TICKS and so stands out from
// the noise of a frame: 32 B per tick would show as 32 times that count. The smallest frame of
// each kind is compared, which discounts stray allocations by others.
Routine RunCameraAllocGate(ZELK_ReplayProbe& probe) {
    constexpr float kTickSeconds = 0.016f;
    const Ref<ZELK_ReplayDirector> director = probe.director;
    if (!ZELK_ReplayDirector::IsActive() || !director->CameraDirector()) co_return probe.Check(kAllocFree, false, "no replay running");
    director->SetPaused(true);
    director->Seek(director->TimelineLength());
    co_await NextFrame();
    // Without a working counter, zero bytes would prove nothing, so the gate is reported as
    // incomplete and not as passed.
    if (!Allocations::Counted()) co_return probe.CheckIncomplete(kAllocFree, true, NO_ALLOC_COUNTER);

    AllocationBaseline baseline;
    co_await NextFrame();
    // Taken after the seek and two frames, with the replay paused, so that the floor contains the
    // same background work as the measured frames.
    co_await baseline.Measure();
    const FrameBytes& quiet = baseline.quiet;

    bool clean = true;
    std::string shots;
    for (const Shot shot : kMovingShots) {
        if (!director->IsShotAvailable(shot)) {
            // A missing shot fails the gate only if this drive should have offered it; otherwise
            // it is just noted in the text.
            clean &= !IsRequired(shot, *director);
            shots += Join(" ", shot, ":not available");
            continue;
        }
        director->SelectShot(shot);
        // Lets the change of shot pass first. What the switch itself allocates once is not a cost
        // per frame and must not enter the measurement.
        co_await ZELK_Probe::WaitFrames(2);
        FrameBytes ticks;
        // Calls Tick directly with a fixed step, so the ticks run within one frame and do not
        // depend on the frame rate or on the paused game time.
        co_await ticks.Measure(ALLOC_REPEATS, [&director] {
            for (int tick = 0; tick < CAMERA_ALLOC_TICKS; ++tick) director->CameraDirector()->Tick(kTickSeconds);
        });
        clean &= ticks.Zero(quiet);
        shots += Join(" ", shot, "=", ticks.least, " B (", ticks.Over(quiet), " over floor, ", F3(ticks.Each(quiet, CAMERA_ALLOC_TICKS)),
                      " B/tick, zero=", ticks.Zero(quiet), ")");
    }
    director->SelectShot(Shot::Auto);
    // The baseline's control must be alive too: a counter that misses deliberate allocations would
    // otherwise turn every shot into a pass.
    probe.Check(kAllocFree, clean && baseline.Alive(), "baselineFrameMin=", quiet.least, " B; control=", baseline.control.least, " B -> ",
                F1(baseline.PerObject()), " B/object (instrumentAlive=", baseline.Alive(), "); ", CAMERA_ALLOC_TICKS,
                " Ticks per amplified frame:", shots, "; rule: min(amplified) <= min(quiet) + ", ALLOC_TOLERANCE_BYTES, " B");
}

// One replay of the drive, in which the camera is taken through all that a viewer can do with it
class CameraSession {
public:
    // Takes the snapshot of the camera here, before Run starts the replay; Grade compares the
    // camera with it after the stop. Probe and drive are held by reference and must outlive the
    // session.
    CameraSession(ZELK_ReplayProbe& probe, ZELK_Camera& camera, const CameraDrive& drive)
        : probe(probe), drive(drive), director(probe.director), camera(&camera), before(camera) {}

    // The steps build on each other: Start records how the replay began before a shot is chosen,
    // the tries collect flags and text, and the stop comes from a state unlike the first. Grade
    // then puts it all into one verdict on kRestored. The slow motion and allocation gates run in
    // between because they need the same running replay, and they report for themselves.
    Routine Run() {
        ZELK_Undo undo;
        // Start has by then failed both gates, so nothing is left unreported.
        if (!Start(undo)) co_return;
        co_await PauseLateInTheDrive(probe);
        co_await TryShots();
        co_await TryModeCycle();
        co_await TryFocus();

        director->SelectShot(Shot::Auto);
        co_await NextFrame();
        co_await RunCameraSlowMoGates(probe, *camera, drive.SecondSlot(*director));
        co_await RunCameraAllocGate(probe);

        co_await StopFarFromHowItBegan();
        Grade();
    }

private:
    bool Start(ZELK_Undo& undo) {
        const Result result = StartReplay(probe, undo);
        const bool started = result == Result::Started;
        std::string plan = "not started";
        // The plan is evaluated only after a successful start; otherwise the text keeps "not
        // started" and the gate fails with it.
        const bool planned = started && EvaluateTvPlan(*director, plan);
        probe.Check(kTvPlanned, planned, "result=", result, " message='", director->LastStartMessage(), "' ", plan);
        probe.AddMetric("camera.tvPlan", plan);
        if (!started) probe.Check(kRestored, false, RefusedStart(probe, result));
        // Must be read here, before TryShots selects a shot of its own and the automatic choice is
        // gone.
        beganInAuto = director->SelectedShot() == Shot::Auto && InChase(*director, *camera);
        return started;
    }

    ZELK_CarController* Target() const { return camera->cameraTarget.playerVehicle.get(); }

    // Selects each available shot, gives the camera two frames to take it up, and has JudgeShot
    // compare the outcome. Orbit and Free also get viewer input, so that they are tried in motion.
    Routine TryShots() {
        const SceneObject* rig = director->CameraRig();
        // The rig must be a root of its own. Under the director's host, it would go wherever that
        // host goes, and be switched off or destroyed with it.
        rigDedicated = rig && !rig->Parent() && !rig->Inside(director->Host());
        for (const Shot shot : kShotsTried) {
            if (!director->IsShotAvailable(shot)) {
                requiredAvailable &= !IsRequired(shot, *director);
                shotLog += Join(" ", shot, ":unavailable");
                continue;
            }
            director->SelectShot(shot);
            if (shot == Shot::Orbit) director->OrbitInput({40, -10}, 2);
            if (shot == Shot::Free) director->FreeInput(kForward, {});
            co_await ZELK_Probe::WaitFrames(2);
            // Takes the forward input back, so that the free camera's movement does not carry over
            // into the shots that follow.
            if (shot == Shot::Free) director->FreeInput({}, {});
            JudgeShot(shot);
        }
        const Vector3 moved = director->Host().Position() - directorPosition;
        // Compared with the pose at construction, after all shots, to show that the rig was moved
        // and not the director's own object. The limits allow for rounding: 1e-10 is a squared
        // length, thus 0.01 mm, and the quaternion product corresponds to about 0.16 degrees.
        directorUnmoved = glm::dot(moved, moved) < 1e-10f && glm::dot(director->Host().Rotation(), directorRotation) > 0.999999f;
    }

    void JudgeShot(Shot shot) {
        // Where no TV position covers the playhead, the director is expected to show Chase
        // instead. Mode and active shot are then judged as Chase, while the selected shot must
        // still read TV.
        const Shot effective = shot == Shot::TV && !TvCoversPlayhead(*director) ? Shot::Chase : shot;
        const CameraMode mode = camera->cameraMode, expected = ExpectedCameraMode(effective);
        const bool carried = expected == CameraMode::REPLAY;
        // Two deviations count as right: Chase may end in TRUCKTRAILER mode, and Cinematic may end
        // in TPS.
        const bool modeRight = mode == expected || (effective == Shot::Chase && mode == CameraMode::TRUCKTRAILER) ||
                               (shot == Shot::Cinematic && mode == CameraMode::TPS);
        const bool parentRight = !carried || HangsOnRig(*camera, *director);
        const bool reportedRight = director->ActiveShot() == effective && director->SelectedShot() == shot;
        // shotsRight begins as true and would stay so if no shot were judged. This flag demands at
        // least one that really hung on the rig.
        sawReplayUnderRig |= carried && modeRight && parentRight;
        shotsRight &= modeRight && parentRight && reportedRight;

        shotLog += Join(" ", shot, ":", mode);
        if (carried) shotLog += parentRight ? "/rig" : "/NOT-RIG";
        if (!reportedRight) shotLog += Join("/active=", director->ActiveShot());
        shotLog += " fov=" + (camera->actualCamera ? F1(camera->actualCamera->fieldOfView) : "?");
    }

    // The player's key for the next view does nothing in a replay. The control shows that it would have.
    Routine TryModeCycle() {
        struct Cycled {
            CameraMode mode;
            int count;
        };
        // Runs without a wait, so no frame passes while the replay flag is false and the director
        // does not get to act on it. Mode and count are copied into the result before the local
        // undo goes.
        const auto cycleFromFirstView = [this](bool inReplay) {
            ZELK_Undo undo;
            undo.Set(*camera, &ZELK_Camera::cameraSwitchCount, 0);
            undo.Add([] { ZELK_ReplayDirector::SetIsActive(true); });
            ZELK_ReplayDirector::SetIsActive(inReplay);
            camera->ChangeCamera();
            return Cycled{camera->cameraMode, camera->cameraSwitchCount};
        };
        director->SelectShot(Shot::Chase);
        co_await NextFrame();
        // The guarded call comes first, while the camera is still in the state the Chase shot gave
        // it; the control is meant to change the mode.
        const Cycled guarded = cycleFromFirstView(true), control = cycleFromFirstView(false);
        // Puts back by hand the mode that the control changed, since the undo covers just the
        // count and the flag. InChase below relies on it.
        camera->cameraMode = CameraMode::TPS;
        co_await NextFrame();

        const bool controlMoved = control.mode != CameraMode::TPS && control.count != 0;
        // Without a control that moved both mode and count, an unchanged camera would say nothing
        // about the guard.
        cycleSuppressed = controlMoved && guarded.mode == CameraMode::TPS && guarded.count == 0 && InChase(*director, *camera);
        shotLog += Join(" | ChangeCamera() from cameraSwitchCount 0 under Chase -> ", guarded.mode, " count ", guarded.count,
                        " (must stay TPS / 0); control with the guard bypassed -> ", control.mode, " count ", control.count,
                        " (must move); cycle suppressed=", cycleSuppressed);
    }

    // Goes one vehicle on and back again, and after each step compares the director's focus with
    // the camera's own target. The TV segments are read in between, while the next vehicle has the
    // focus, and go into the report only.
    Routine TryFocus() {
        const Ref<ZELK_CarController> first = director->FocusVehicle();
        director->SelectShot(Shot::Chase);
        director->FocusNext();
        co_await NextFrame();
        const Ref<ZELK_CarController> next = director->FocusVehicle();
        const bool follows = next && Target() == next.get();
        const int segments = director->CameraDirector()->DebugTvPlannedSegments();
        director->FocusPrevious();
        co_await NextFrame();

        const bool back = director->FocusVehicle() == first.get() && Target() == first.get();
        // If the drive recorded a second car, the next vehicle must be that one; without it, any
        // vehicle that the camera follows will do.
        focusOk = follows && (!drive.cameraSecondCar || next == drive.cameraSecondCar) && back;
        focusText = Join("focus ", NameOf(first.get()), " -> ", NameOf(next.get()), " (secondCarSlot=", drive.SecondSlot(*director),
                         ", its TV segments=", segments, ", cameraTarget follows=", follows, ") -> back=", back);
    }

    // Mode, target and parent are then all to be put back.
    Routine StopFarFromHowItBegan() {
        director->SetPaused(true);
        FocusOn(*director, drive.SecondSlot(*director));
        director->SelectShot(Shot::Orbit);
        co_await NextFrame();
        // Written before StopReplay, because the same values afterwards are the restored ones.
        stopText =
            Join("before StopReplay mode=", camera->cameraMode, " target=", NameOf(Target()), " underRig=", HangsOnRig(*camera, *director));
        director->StopReplay();
        co_await NextFrame();
    }

    // Compares a fresh snapshot with the one from construction. Everything the tries found counts
    // as well, so a failure of kRestored need not concern the end of the replay; the text tells
    // which flag was false.
    void Grade() const {
        const CameraState after(*camera);
        const bool modeRestored = after.mode == before.mode, targetRestored = after.target == before.target;
        const bool parentRestored = after.parent == before.parent;
        const bool filmed = beganInAuto && rigDedicated && directorUnmoved && sawReplayUnderRig && shotsRight && requiredAvailable;
        probe.Check(kRestored, filmed && cycleSuppressed && focusOk && modeRestored && targetRestored && parentRestored,
                    "pre mode=", before.mode, " target=", before.TargetName(), " parent=", before.ParentName(),
                    " | beganInAuto(Chase/TPS)=", beganInAuto, " rigIsDedicatedRoot=", rigDedicated,
                    " directorTransformUnmoved=", directorUnmoved, " | shots:", shotLog, " | sawReplayUnderRig=", sawReplayUnderRig,
                    " shotsRight=", shotsRight, " requiredAvailable=", requiredAvailable, " | ", focusText, " | ", stopText,
                    " | after StopReplay mode=", after.mode, " target=", after.TargetName(), " parent=", after.ParentName(),
                    " parentRestored=", parentRestored, " | modeRestored=", modeRestored, " (pre=", before.mode, " post=", after.mode,
                    ") targetRestored=", targetRestored, " (pre=", before.TargetName(), " post=", after.TargetName(), ")");
    }

    ZELK_ReplayProbe& probe;
    const CameraDrive& drive;
    // Must stay declared above directorPosition and directorRotation: members are initialised in
    // the order of declaration, and those two read the director.
    const Ref<ZELK_ReplayDirector> director;
    const Ref<ZELK_Camera> camera;

    const CameraState before;
    const Vector3 directorPosition = director->Host().Position();
    const Quaternion directorRotation = director->Host().Rotation();

    bool beganInAuto = false, rigDedicated = false, directorUnmoved = false;
    bool sawReplayUnderRig = false, shotsRight = true, requiredAvailable = true;
    bool cycleSuppressed = false, focusOk = false;
    std::string shotLog, focusText, stopText;
};

Routine RunCameraSessionGates(ZELK_ReplayProbe& probe, const CameraDrive& drive) {
    ZELK_Camera* camera = PlayerCamera();
    if (!ReadyToReplay(probe) || !camera) {
        const char* missing = ReadyToReplay(probe) ? "no active ZELK_Camera" : "no director, or a replay is still active";
        // Both gates fail here instead of being skipped, so the report shows them even when no
        // session takes place.
        for (const Gate& gate : {kTvPlanned, kRestored}) probe.Check(gate, false, missing);
        co_return;
    }
    // Lives in this routine's frame, which waits until Run is through; Run works on its members
    // across many frames.
    CameraSession session(probe, *camera, drive);
    co_await session.Run();
}

// A clip brings a buffer and slots of its own, and impacts without snapshots.
Routine RunCameraClipModeGate(ZELK_ReplayProbe& probe, const CameraDrive& drive) {
    constexpr float kSlowMotionTimeout = 6;  // s
    if (!ReadyToReplay(probe) || !drive.cameraClip)
        co_return probe.Check(kClipMode, false, "no director, a replay still active, or no clip captured from the camera drive");
    const Ref<ZELK_ReplayDirector> director = probe.director;
    // Remembered before PlayClip, as the comparison below has to show that the director changed to
    // another buffer.
    const ZELK_ReplayBuffer* liveBuffer = director->Buffer();
    ZELK_Undo undo;
    const Result result = PlayClip(probe, *drive.cameraClip, undo);
    if (result != Result::Started) co_return probe.Check(kClipMode, false, "PlayClip=", result, " '", director->LastStartMessage(), "'");
    const bool ownBuffer = director->IsPlayingClip() && director->Buffer() != liveBuffer;
    std::string plan;
    const bool planned = EvaluateTvPlan(*director, plan);
    co_await PauseLateInTheDrive(probe);

    const int secondSlot = drive.SecondSlot(*director);
    const Ref<ZELK_CarController> first = director->FocusVehicle();
    director->FocusNext();
    co_await NextFrame();
    const Ref<ZELK_CarController> next = director->FocusVehicle();
    // With no slot for a second car there is nothing to switch to, and the focus passes untested.
    // Otherwise director and player camera must both have moved to that car.
    const bool focusOk = secondSlot < 0 || (next == drive.cameraSecondCar && PlayerCamera() && CameraState(*PlayerCamera()).target == next);
    director->FocusPrevious();
    co_await NextFrame();

    const int impacts = director->ImpactCount();
    bool slowed = false;
    if (impacts > 0) {
        director->SelectShot(Shot::Auto);
        director->SetPlaybackSpeed(1);
        // Starts shortly before the first impact at normal speed under the automatic shot, so that
        // the impact is reached by playing and not by a seek.
        PlayFrom(*director, director->ImpactTime(0) - kBeforeSlowMotion);
        co_await ZELK_Probe::WaitUntil([&director] { return director->IsCrashSlowMoActive() || director->IsPaused(); }, kSlowMotionTimeout);
        // Asked again because the wait also ends on a pause or after the timeout, neither of which
        // means slow motion.
        slowed = director->IsCrashSlowMoActive();
        co_await NextFrame();
    }
    // Read before undo.Restore() below, while the clip is still the thing being shown.
    const Shot shot = director->ActiveShot();
    undo.Restore();
    co_await NextFrame();

    const std::string detail = Join("result=", result, " playingClipOnItsOwnBuffer=", ownBuffer, " | plan: ", plan, " | focus ",
                                    NameOf(first.get()), " -> ", NameOf(next.get()), " (clip second-car slot ", secondSlot,
                                    ") ok=", focusOk, " | clip timeline impacts=", impacts, " slowMoTriggered=", slowed, " shot=", shot);
    probe.Check(kClipPlanAndFocus, ownBuffer && planned && focusOk, detail);
    // An impact must slow the replay and also bring up the Impact shot; either one alone fails.
    if (impacts > 0) probe.Check(kClipMode, slowed && shot == Shot::Impact, detail);
    else probe.CheckNotProvoked(kClipMode, "NOT PROVOKED (the clip's recording drive never landed an impact): ", detail);
}

Routine AnnounceSection(ZELK_ReplayProbe& probe) {
    Say("camera section on '", NameOf(probe.car.get()), "' in scene '", Scenes::ActiveName(), "'");
    // With nothing to wait for, it is this co_return that makes the function a routine, as the
    // list in RunCamera needs.
    co_return;
}

// Scrubbing through a turn

Routine DriveTightTurn(ZELK_ReplayProbe& probe) {
    // The turn gives the scrub gate two moments with clearly different headings. The wait is in
    // game time, so the distance driven does not depend on the frame rate.
    Driver driver(probe);
    driver.Set({.throttleInput = 0.7f, .steerInput = 1});
    co_await probe.WaitGameSeconds(4);
}

struct Headings {
    // Waits in unscaled time because the replay is paused: a wait in game time might not end, and
    // the camera needs a few real frames to follow the seek.
    Routine ReadAt(float seconds, ZELK_ReplayProbe& probe, Ref<ZELK_Camera> playerCamera) {
        probe.director->Seek(seconds);
        co_await WaitUnscaled(0.2f);
        car = ToEuler(probe.car->Host().Rotation()).y;
        camera = ToEuler(playerCamera->Host().Rotation()).y;
    }

    float car = 0, camera = 0;  // degrees
};

}

// All but the last gate share one recorded drive, with its second car and its clip. The undo lives
// until the end of the routine, because the gates still need what the recording set up.
Routine RunCameraGates(ZELK_ReplayProbe& probe) {
    ZELK_Undo undo;
    CameraDrive drive;
    co_await RecordCameraDrive(probe, drive, undo);
    co_await RunCameraSessionGates(probe, drive);
    co_await RunCameraClipModeGate(probe, drive);
    co_await RunCameraTvHandoverGate(probe, drive);
    co_await RunCameraNoCrashHijackGate(probe, drive);
    co_await RunCameraFollowsNewPlayerGate(probe, drive);
    co_await RunCameraTeardownGate(probe);
}

Routine RunCameraPausedScrubGate(ZELK_ReplayProbe& probe) {
    constexpr int kLeastTurn = 20;  // degrees
    const Ref<ZELK_Camera> camera = PlayerCamera();
    if (!ReadyToReplay(probe) || !camera)
        co_return probe.Check(kPausedScrub, false, "no director / active ZELK_Camera, or a replay is still active");
    const Ref<ZELK_ReplayDirector> director = probe.director;
    ZELK_Undo undo;
    // Set before the drive and the replay, so that the chase camera is in the same variant
    // whatever the player had chosen.
    undo.Set(*camera, &ZELK_Camera::tPSMode, ZELK_Camera::TPSMode::TPS2);
    PlaceBody(*probe.car, probe.home);
    co_await WaitLiveSteps(probe, kPausedScrub, 1);
    co_await DriveTightTurn(probe);
    co_await NextFrame();

    // A drive that gives no replay leaves the camera untested; this is reported as not provoked,
    // not as a failure of the camera.
    if (const Result result = StartReplay(probe, undo); result != Result::Started)
        co_return probe.CheckNotProvoked(kPausedScrub, RefusedStart(probe, result), " — the banked drive did not yield a >=1 s window");
    director->SelectShot(Shot::Chase);
    co_await NextFrame();
    const bool inChase = InChase(*director, *camera);
    director->SetPaused(true);
    const float length = director->TimelineLength();
    // Both moments lie near the end, in the turn. A window of 4 s gives 2.6 and 3.85 s, one of 10
    // s gives 8 and 9.85 s. The bound at 0 keeps a very short window from producing a negative
    // time.
    const float from = std::max(0.f, length - std::min(0.35f * length, 2.f)), to = std::max(0.f, length - 0.15f);
    Headings first, second;
    co_await first.ReadAt(from, probe, camera);
    co_await second.ReadAt(to, probe, camera);
    // The replay ends before the body is placed, as it controls the vehicle until then.
    director->StopReplay();
    co_await NextFrame();
    PlaceBody(*probe.car, probe.home);

    // Wrapped, because a heading jumps at the half turn: from 170 to -170 degrees is a turn of 20,
    // not of 340.
    const float carTurn = std::abs(Wrap180(second.car - first.car)), cameraTurn = std::abs(Wrap180(second.camera - first.camera));
    const std::string detail = Join("inChase=", inChase, " window=", F2(length), "s seek ", F1(from), "->", F1(to), "s carYaw ",
                                    F1(first.car), " -> ", F1(second.car), " (delta ", F1(carTurn), ") camYaw ", F1(first.camera), " -> ",
                                    F1(second.camera), " (delta ", F1(cameraTurn), ")");
    // Below this turn a camera that stands still could hardly be told from one that follows. Above
    // it the camera must make at least half of the car's turn, 20 degrees for 40, which leaves
    // room for its lag.
    if (carTurn < kLeastTurn)
        probe.CheckNotProvoked(kPausedScrub, "NOT PROVOKED (heading change ", F1(carTurn), " deg < ", kLeastTurn, "): ", detail);
    else probe.Check(kPausedScrub, inChase && cameraTurn >= carTurn / 2, detail);
}

}

using namespace ZELK_ReplayBench;

void ZELK_ReplayProbe::RunCamera() { Start(Run({&AnnounceSection, &LeadIn, &RunCameraGates})); }

void ZELK_ReplayProbe::RunCameraScrubOnly() {
    Start(Run({&RunCameraPausedScrubGate}, "Load ZELK_Scene_Blank_Prototype or spawn a vehicle before running the scrub gate."));
}
