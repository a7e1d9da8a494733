// Who has the player's camera: neither the crash camera nor a new player takes it from a replay, and a director that goes in the
// middle of one does not take it along.

#include <algorithm>

#include "camera/ZELK_CrashCamera.h"
#include "engine/core/World.h"
#include "selfcheck/ZELK_LogWatch.h"
#include "selfcheck/replay/ZELK_ReplayGates_Camera.h"
#include "vehicle/ZELK.h"

using namespace engine;

namespace ZELK_ReplayBench {

namespace {

constexpr const char* kHijackHint =
    "The crash camera takes the camera or the time during a replay, or a replayed impact raises the collision event; or the positive "
    "control is dead, or the recorded impact is weaker than the crash camera's trigger.";
constexpr Gate kNoHijack{"replay-camera-no-crash-hijack", kHijackHint};
constexpr Gate kHijackControl{"replay-camera-no-crash-hijack-control", kHijackHint};
constexpr Gate kFollowsNewPlayer{"replay-camera-follows-new-player",
                                 "The end of a replay puts back the target from its start instead of the current player, or the camera "
                                 "jumps to a new player during the replay."};
constexpr Gate kTeardown{"replay-camera-survives-director-teardown",
                         "The camera's rig belongs to the director's own tree, so the camera goes with it; or a replay that ends this way "
                         "does not restore target, mode or time scale."};

// The crash camera

constexpr int kTriggerDeltaV = 12, kTestDeltaV = 24;  // m/s

// Reports a made-up frontal hit straight to the crash camera. The impulse is mass times 24 m/s, so
// a car of 1500 kg gets 36000 N s and the change of speed is the same for every vehicle. The gate
// calls it once without a replay, where it must trigger, and once within, where it must not.
bool EvaluateHardImpact(ZELK_CrashCamera& crashCamera, ZELK_CarController& car) {
    constexpr float kNose = 2;  // m ahead of the origin
    const Vector3 forward = car.Host().Forward();
    // The control has just fired when the second call comes; its cooldown could refuse the impact
    // and make the replay look protected.
    crashCamera.ResetCooldownForTesting();
    return crashCamera.EvaluateImpact(&car, car.Rigid()->mass * kTestDeltaV, car.Host().Position() + forward * kNose, -forward);
}

struct RecordedImpact {
    int slot = -1;
    float time = 0;     // s on the timeline
    // Below any real value, so that the first impact is taken even if its own deltaV is 0.
    float deltaV = -1;  // m/s
};

// Divides each recorded impulse by the mass of the car in its slot and keeps the largest; of
// equals the earlier stays. A slot without car or body counts as 0. With no impacts the result
// keeps slot -1, so callers must check ImpactCount first.
RecordedImpact StrongestImpact(const ZELK_ReplayDirector& director) {
    const ZELK_ReplayPlayback& playback = *director.Playback();
    RecordedImpact strongest;
    for (int index = 0; index < director.ImpactCount(); ++index) {
        const ZELK_ReplayEvent& event = director.Buffer()->EventAt(playback.ImpactEventIndex(index));
        ZELK_CarController* car = playback.SlotVehicle(event.slot);
        const float deltaV = car && car->Rigid() ? glm::length(event.localImpulse) / car->Rigid()->mass : 0;
        if (deltaV > strongest.deltaV) strongest = {event.slot, director.ImpactTime(index), deltaV};
    }
    return strongest;
}

// The three ways to start the crash camera, tried in a replay: a replayed impact, a reported one, and the facade
struct HijackAttempts {
    // Plays from half a second before the strongest impact to half a second after it and looks at
    // the crash camera in every frame. Needs a running replay with at least one impact. The direct
    // attempts come afterwards, while the replay is still active.
    Routine Try(ZELK_ReplayProbe& probe, Ref<ZELK_CrashCamera> crashCamera) {
        constexpr float kAround = 0.5f, kTimeout = 8;  // s
        // Both are asked, the static state and this camera's own sequence, so that a half-begun
        // shot is noticed too.
        const auto shooting = [&crashCamera] { return ZELK_CrashCamera::IsActive() || crashCamera->InSequence(); };
        const Ref<ZELK_ReplayDirector> director = probe.director;
        const RecordedImpact impact = StrongestImpact(*director);
        // The counter need not be 0 at this point, so the difference across the window is what
        // counts.
        const int appliedBefore = director->Playback()->AppliedImpacts(impact.slot);
        recordedDeltaV = impact.deltaV;
        PlayFrom(*director, impact.time - kAround);
        // Ends at a pause or after 8 s as well, so a replay that stops short cannot hold up the
        // run; reapplied then shows whether the impact was reached.
        for (const Timer timer;
             director->TimelinePosition() < impact.time + kAround && !director->IsPaused() && timer.Elapsed() < kTimeout;) {
            active |= shooting();
            co_await NextFrame();
        }
        reapplied = director->Playback()->AppliedImpacts(impact.slot) - appliedBefore;

        byImpactTest = EvaluateHardImpact(*crashCamera, *probe.car);
        byFacade = ZELK::TriggerCrashCam();
        // Gives a sequence started by either call a frame to show itself before the last look.
        co_await NextFrame();
        active |= shooting();
    }
    // A silent crash camera counts only if the impact was strong enough to trigger it and was
    // really applied again. The defaults fail this test, so attempts that were not made do not
    // pass.
    bool Withstood() const { return recordedDeltaV >= kTriggerDeltaV && reapplied >= 1 && !active && !byImpactTest && !byFacade; }

    float recordedDeltaV = 0;  // m/s
    int reapplied = 0;
    bool active = false, byImpactTest = false, byFacade = false;
};

// A director that goes

bool InAnyReplayRig(const SceneObject& object) {
    // Looks at the ancestors, not at the object itself. The name is needed beside the component
    // because the rig is a root of its own and has no director above it.
    for (const SceneObject* above = object.Parent(); above; above = above->Parent())
        if (above->name.find("CameraRig") != std::string::npos || above->Get<ZELK_ReplayDirector>()) return true;
    return false;
}

// Sets up a director of its own, starts a replay and removes the director in the middle of it,
// once by deactivating its host and once by destroying it. The player's camera must come out
// alive, with its old target and mode. Each pass adds to the same verdict and text, which Run
// reports once.
class Teardown {
public:
    enum Way { Deactivate, Destroy };

    Teardown(ZELK_ReplayProbe& probe, ZELK_Camera& camera) : probe(probe), camera(&camera), before(camera) {}

    Routine Run() {
        ZELK_Undo undo;
        const bool ownDisabled = probe.director && probe.director->Enabled();
        // The probe's own director steps aside, so that the temporary one can take its place.
        // Noted in ownDisabled, since one that was already disabled is neither changed nor asked
        // to start.
        if (ownDisabled) undo.SetEnabled(probe.director.get(), false);
        co_await Pass(Deactivate, ownDisabled);
        // If the first pass cost the player's camera, there is nothing left to try the second
        // with.
        if (camera) co_await Pass(Destroy, false);
        undo.Restore();
        probe.Check(kTeardown, right, "pre mode=", before.mode, " parent=", before.ParentName(), " timeScale=", timeScale, detail);
    }

private:
    // Of a pass, until its director has gone
    struct Replay {
        Result result = Result::Failed;
        Ref<SceneObject> rig;
        bool underRig = false, rigIsRoot = false;
    };

    Routine Pass(Way way, bool askDisabledDirector) {
        ZELK_Undo undo;
        const Ref<SceneObject> host = &undo.Own(World::Create("ZELK_ReplayProbe_TeardownDirector"));
        const Ref<ZELK_ReplayDirector> director = &host->Add<ZELK_ReplayDirector>();
        StopAtRestore(director, undo);
        // The new director begins with an empty recording and needs this much driving before a
        // replay can start.
        co_await probe.WaitGameSeconds(kPlayableSeconds);
        // Asked before the temporary director starts its replay, because the refusal is also
        // checked by no replay being active.
        if (askDisabledDirector) AskDisabledDirector();

        Replay replay{director->StartReplay()};
        // Orbit hangs the camera on the rig, which is the situation in which a removed director
        // could take the camera along.
        if (replay.result == Result::Started) director->SelectShot(Shot::Orbit);
        co_await ZELK_Probe::WaitFrames(2);
        replay.rig = director->ExistingCameraRig();
        replay.underRig = replay.rig && camera->Host().Inside(*replay.rig);
        replay.rigIsRoot = replay.rig && !replay.rig->Parent();

        // Opened right before the removal, so that errors from recording or starting are not
        // counted against it.
        const ZELK_LogWatch log;
        if (way == Deactivate) host->SetActive(false);
        else World::Destroy(host);
        // Destruction takes effect at the end of the frame, so the result can be judged only after
        // waiting.
        co_await ZELK_Probe::WaitFrames(2);
        Judge(way, replay, log);

        if (!host) co_return;
        // After a deactivation the host still exists and is destroyed by the undo. A camera left
        // inside it would go too, so it is first returned to its old parent.
        if (camera && camera->Host().Inside(*host)) camera->Host().SetParent(before.parent.get());
        undo.Restore();
        co_await NextFrame();
    }

    // A director that is disabled must refuse with Failed and must not leave a replay marked as
    // active.
    void AskDisabledDirector() {
        const Result result = probe.director->StartReplay();
        const bool refused = result == Result::Failed && !ZELK_ReplayDirector::IsActive();
        right &= refused;
        detail += Join(" | non-Current director StartReplay=", result, " refused=", refused, " '", probe.director->LastStartMessage(), "'");
    }

    void Judge(Way way, const Replay& replay, const ZELK_LogWatch& log) {
        // Optional because the camera itself may be gone. The members are read below only after
        // active has shown that it exists.
        const std::optional<CameraState> after = camera ? std::optional(CameraState(*camera)) : std::nullopt;
        const bool active = camera && camera->Host().ActiveInTree(), inRig = camera && InAnyReplayRig(camera->Host());
        const bool wasFilming = replay.result == Result::Started && replay.underRig && replay.rigIsRoot;
        const bool cameraBack = active && !inRig && after->target == probe.car && after->mode == before.mode;
        // The rig must have gone with a destroyed director; after a mere deactivation it may stay.
        const bool ended = Time::scale == timeScale && !ZELK_ReplayDirector::IsActive() && (way == Deactivate || !replay.rig);
        right &= wasFilming && log.Errors() == 0 && cameraBack && ended;
        detail += Join(way == Deactivate ? " | (a) deactivated" : " | (b) destroyed", ": result=", replay.result,
                       " cameraUnderRigBefore=", replay.underRig, " errorsLogged=", log.Errors(),
                       log.Errors() > 0 ? Join(" first='", log.FirstError(), "'") : "", " cameraAlive=", after.has_value(),
                       " activeInHierarchy=", active, " inAnyReplayRig=", inRig, " parent=", after ? after->ParentName() : "null",
                       " target=", after ? after->TargetName() : "null", " mode=", after ? Join(after->mode) : "n/a", " (pre ", before.mode,
                       ") timeScale=", Time::scale, " replayActive=", ZELK_ReplayDirector::IsActive(),
                       way == Destroy ? Join(" rigDestroyed=", !replay.rig) : "", " rigIsRoot=", replay.rigIsRoot);
    }

    ZELK_ReplayProbe& probe;
    const Ref<ZELK_Camera> camera;
    const CameraState before;
    // Taken at construction, before either pass, so both are measured against the time scale from
    // before any replay.
    const float timeScale = Time::scale;

    bool right = true;
    std::string detail;
};

}

Routine RunCameraNoCrashHijackGate(ZELK_ReplayProbe& probe, const CameraDrive& drive) {
    if (!ReadyToReplay(probe) || !drive.cameraClip || !PlayerCamera())
        co_return probe.Check(kNoHijack, false, "no director / camera / clip, or a replay still active");
    ZELK_Undo undo;
    Ref<ZELK_CrashCamera> crashCamera = World::Find<ZELK_CrashCamera>();
    const bool provisioned = !crashCamera;
    // A crash camera is created only if the scene has none; the undo owns it, while one that was
    // found stays in the scene.
    if (provisioned) crashCamera = &undo.Own(World::Create("ZELK_ReplayProbe_CrashCamera")).Add<ZELK_CrashCamera>();
    undo.Set(*PlayerCamera(), &ZELK_Camera::useCrashCameraMode, true);
    // Covers a sequence that one of the attempts did start: it must not run on into the next gate.
    undo.Add([crashCamera] {
        if (crashCamera && crashCamera->InSequence()) crashCamera->EndSequenceImmediate();
    });

    // The control comes before the replay and shows that this very impact triggers the crash
    // camera when nothing holds it back. IsActive is read after the call, as the declaration is
    // evaluated from left to right.
    const bool controlStarted = EvaluateHardImpact(*crashCamera, *probe.car), controlActive = ZELK_CrashCamera::IsActive();
    // The control's sequence is ended, with two frames to settle, or it would be mistaken for one
    // that began during the replay.
    crashCamera->EndSequenceImmediate();
    co_await ZELK_Probe::WaitFrames(2);

    const Result result = PlayClip(probe, *drive.cameraClip, undo);
    const bool started = result == Result::Started;
    const int impacts = probe.director->ImpactCount();
    HijackAttempts attempts;
    if (started && impacts > 0) co_await attempts.Try(probe, crashCamera);
    // Restored before the verdicts, which rest on values already collected.
    undo.Restore();

    const std::string detail =
        Join("control (no replay): EvaluateImpact(Δv ", kTestDeltaV, ")=", controlStarted, " IsActive=", controlActive,
             " | PlayClip=", result, " recordedImpactΔv=", F1(attempts.recordedDeltaV), " m/s re-applied=", attempts.reapplied,
             " | during replay: crashCamActive=", attempts.active, " EvaluateImpact(Δv ", kTestDeltaV, ")=", attempts.byImpactTest,
             " ZELK.TriggerCrashCam()=", attempts.byFacade, " | crashCameraProvisionedByProbe=", provisioned);
    probe.Check(kHijackControl, controlStarted && controlActive && started, detail);
    // A clip that plays but has no impact cannot tempt the crash camera. One that did not start
    // goes to the other branch and fails there.
    if (started && impacts == 0) probe.CheckNotProvoked(kNoHijack, "NOT PROVOKED (no timeline impact in the clip): ", detail);
    else probe.Check(kNoHijack, attempts.Withstood(), detail);
}

Routine RunCameraFollowsNewPlayerGate(ZELK_ReplayProbe& probe, const CameraDrive& drive) {
    const Ref<ZELK_Camera> camera = PlayerCamera();
    const Ref<ZELK_CarController> newPlayer = drive.cameraSecondCar;
    if (!ReadyToReplay(probe) || !camera || !newPlayer)
        co_return probe.Check(kFollowsNewPlayer, false, "no director / camera / second car, or a replay still active");
    co_await probe.WaitGameSeconds(kPlayableSeconds);

    ZELK_Undo undo;
    // Gives the player's role back to the probe's car even if the replay did not start or the new
    // player was kept.
    undo.Add([car = probe.car] {
        if (car) ZELK::RegisterPlayerVehicle(car.get());
    });
    const CameraMode modeBefore = camera->cameraMode;
    CameraMode modeAfter = modeBefore;
    Ref<ZELK_CarController> targetDuring, targetAfter, playerAfter;
    const Result result = StartReplay(probe, undo);
    if (result == Result::Started) {
        co_await NextFrame();
        // Changes the player while the replay holds the camera. The target is read two frames
        // later, again after the stop, and a third time after the undo has brought the first
        // player back.
        ZELK::RegisterPlayerVehicle(newPlayer.get());
        co_await ZELK_Probe::WaitFrames(2);
        targetDuring = camera->cameraTarget.playerVehicle;
        probe.director->StopReplay();
        co_await ZELK_Probe::WaitFrames(2);
        targetAfter = camera->cameraTarget.playerVehicle;
        playerAfter = PlayerVehicle();
        modeAfter = camera->cameraMode;
    }
    undo.Restore();
    co_await ZELK_Probe::WaitFrames(2);

    // During the replay the camera must ignore the new player; afterwards it must be on that one,
    // not on the target from the start, and in its old mode.
    const bool followed = targetDuring != newPlayer && playerAfter == newPlayer && targetAfter == newPlayer && modeAfter == modeBefore;
    const bool back = camera->cameraTarget.playerVehicle == probe.car;
    probe.Check(kFollowsNewPlayer, result == Result::Started && followed && back, "result=", result,
                " | new player registered mid-replay: camera target during the replay=", NameOf(targetDuring.get()),
                " (must not be the new player) | after StopReplay: activePlayerVehicle=", NameOf(playerAfter.get()),
                " cameraTarget=", NameOf(targetAfter.get()), " mode ", modeBefore, "->", modeAfter,
                " | original player re-registered, camera back on it=", back);
}

Routine RunCameraTeardownGate(ZELK_ReplayProbe& probe) {
    // Does not need the probe's own director, since each pass creates one; but a replay still
    // active would be mistaken for its own.
    if (!PlayerCamera() || ZELK_ReplayDirector::IsActive()) co_return probe.Check(kTeardown, false, "no camera, or a replay still active");
    Teardown teardown(probe, *PlayerCamera());
    co_await teardown.Run();
}

}
