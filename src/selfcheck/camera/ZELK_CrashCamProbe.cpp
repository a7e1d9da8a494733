/*
 * Runs nine sections in turn against the crash camera and compares time, camera mode, position and
 * mixer pitch with what they should be during and after a shot. The sections share one camera, one
 * car and the global clock, so each has to find the crash camera idle and the time scale back at
 * its normal value. That is why shots are ended and their recovery waited out before the next
 * baseline is read. Sections that depend on a shot being accepted reset the cooldown first or go
 * through ArrangeExit, which does it for them. SetUp has to succeed before anything else, and
 * CaptureState must note the state before the first change.
 */
#include "selfcheck/camera/ZELK_CrashCamProbe.h"

#include <algorithm>
#include <array>

#include "camera/ZELK_CrashCamera.h"
#include "camera/ZELK_PhotoMode.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "effects/audio/ZELK_Audio.h"
#include "effects/audio/ZELK_AudioTimeScale.h"
#include "engine/audio/AudioMixer.h"
#include "engine/core/World.h"
#include "engine/math/Scalar.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "selfcheck/ZELK_Undo.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using namespace ZELK_BenchText;
using CameraMode = ZELK_Camera::CameraMode;

namespace {

constexpr float kMoment = 0.2f, kWhile = 0.3f;  // s of real time in which a change shows
constexpr float kEndless = 30;                  // s, a shot that only the probe ends

constexpr const char* kMustFreeze = " (must be exactly 0 — the freeze has to hold)";

// Ending a shot is not the end of its effects: time is still ramping back afterwards, so both
// states have to be over.
bool Busy(const ZELK_CrashCamera& crashCam) { return crashCam.InSequence() || crashCam.IsRecoveringTime(); }

// Empty both without a mixer and when the mixer does not expose the parameter; SectionAudio tests
// for the mixer first to tell the two apart.
std::optional<float> MixerPitch() {
    const AudioMixer* const mixer = ZELK_Audio::PackageMixer();
    float pitch = 0;
    return mixer && mixer->GetParameter(ZELK_AudioTimeScale::PITCH_PARAM, pitch) ? std::optional(pitch) : std::nullopt;
}

// Six walls, much nearer to the centre than any shot.
SceneObject& BuildClosedBox(Vector3 center, float shotDistance) {
    constexpr float kThickness = 0.2f;  // m
    SceneObject& box = World::Create("CrashCamProbeBox");
    box.SetPosition(center);
    for (int axis = 0; axis < 3; ++axis) {
        for (const float side : {1.0f, -1.0f}) {
            // For a shot distance of 5 m the walls stand 1 m from the centre and are 4 m wide.
            // Each therefore reaches 2 m to either side, past its neighbours, and no gap is left
            // at the edges.
            Vector3 place, size(0.8f * shotDistance);
            place[axis] = side * 0.2f * shotDistance;
            size[axis] = kThickness;
            SceneObject& wall = box.AddChild("Wall");
            wall.SetLocalPosition(place);
            wall.SetLocalScale(size);
            wall.Add<BoxCollider>();
        }
    }
    return box;
}

// Asks physics, not the crash camera, whose own test is what is judged.
bool AnchorHidden(const ZELK_CrashCamera& crashCam) {
    const Vector3 eye = crashCam.Host().Position(), way = crashCam.AnchorPoint() - eye;
    Hit hit;
    // The ray ends at the anchor, so nothing behind it counts as hiding it.
    return Physics::RayCast({eye, glm::normalize(way)}, glm::length(way), crashCam.occlusionMask, hit);
}

}

Routine ZELK_CrashCamProbe::RunAllRoutine() {
    using Self = ZELK_CrashCamProbe;
    static constexpr std::array kSections{&Self::SectionCameraMode, &Self::SectionTimeRestore,   &Self::SectionTrigger,
                                          &Self::SectionFacade,     &Self::SectionShotSelection, &Self::SectionCameraMotion,
                                          &Self::SectionExit,       &Self::SectionAudio,         &Self::SectionPhotoModeInterplay};
    // The report is written even then; it holds the failed setup check with its reason.
    if (!SetUp()) co_return WriteReport();
    ZELK_Undo undo;
    CaptureState(undo);
    // Read before the first shot, because SectionAudio takes it as the value to which the pitch
    // must return.
    authoredPitch = MixerPitch();
    // From here on a real collision cannot start a shot in the middle of a section. Only
    // SectionTrigger turns this on, and it turns it off again.
    crashCam->autoTrigger = false;

    for (const auto section : kSections) {
        co_await (this->*section)();
        // The next section may read Time::scale as its baseline at once and must not catch it
        // halfway up the ramp.
        co_await WaitForTimeIdle();
    }
    // Covers a shot that the last section may have left running.
    crashCam->EndSequence();
    co_await WaitForTimeIdle();
    WriteReport();
}

bool ZELK_CrashCamProbe::SetUp() {
    const auto refuse = [this](const char* reason) {
        Check("setup", false, reason);
        return false;
    };
    car = ZELKSceneManager().activePlayerVehicle;
    cam = ZELKSceneManager().activePlayerCamera;
    if (!car || !cam) return refuse("No active player vehicle or camera in scene.");
    crashCam = &ZELK_CrashCamera::Instance();
    // Either one would have the clock altered already, and CaptureState would note the altered
    // time as the one to give back.
    if (ZELK_PhotoMode::IsActive() || Busy(*crashCam))
        return refuse("Close photo mode and wait for the crash camera to become idle before running the probe.");
    return true;
}

// Shot and photo mode are noted last, so they end first: each writes time and camera as it ends.
void ZELK_CrashCamProbe::CaptureState(ZELK_Undo& undo) {
    undo.KeepMode(*cam);
    undo.Keep(Time::scale);
    undo.Keep(Time::stepLength);
    undo.Keep(*crashCam, &ZELK_CrashCamera::autoTrigger);
    undo.Keep(*crashCam, &ZELK_CrashCamera::maximumDuration);
    undo.Keep(*crashCam, &ZELK_CrashCamera::minimumDuration);
    undo.Keep(*crashCam, &ZELK_CrashCamera::cancelOnInput);
    undo.Add([] {
        if (ZELK_PhotoMode::IsActive()) ZELK::ExitPhotoMode();
    });
    undo.Add([kept = crashCam] {
        // The immediate form, because an undo step cannot wait for the ramp that follows an
        // ordinary end.
        if (kept && Busy(*kept)) kept->EndSequenceImmediate();
    });
}

// Camera and time

Routine ZELK_CrashCamProbe::SectionCameraMode() {
    cam->ChangeCamera(CameraMode::TPS);
    co_await WaitReal(kMoment);
    // Read only after the wait, when the change to TPS has had time to take effect.
    const CameraMode before = cam->cameraMode;

    const bool began = Begin(SyntheticAnchorAhead());
    co_await WaitReal(kMoment);
    Check("crashcam-enters-crash-mode", began && cam->cameraMode == CameraMode::CRASH, "began=", began, " mode=", cam->cameraMode);

    crashCam->EndSequence();
    co_await WaitReal(kMoment);
    Check("crashcam-restores-camera-mode", cam->cameraMode == before, "before=", before, " after=", cam->cameraMode);
    // The mode is expected back within 0.2 s, but time may take longer to recover.
    co_await WaitForTimeIdle();
}

Routine ZELK_CrashCamProbe::SectionTimeRestore() {
    constexpr float kUnusualStep = 0.0125f;  // s; a camera that gives back the usual one is found out
    ZELK_Undo undo;
    undo.Set(Time::stepLength, kUnusualStep);
    // Lets at least one frame pass with the new step before a shot reads it.
    co_await WaitForTimeIdle();

    const Vector3 anchor = SyntheticAnchorAhead();
    co_await SlowsTimeAndGivesItBack(anchor);
    co_await RetriggersDuringRecovery(anchor);
}

Routine ZELK_CrashCamProbe::SlowsTimeAndGivesItBack(Vector3 anchor) {
    // Both baselines are taken before the shot starts. With a step of 0.0125 s and a slow-motion
    // scale of 0.2, the step during the shot should be 0.0025 s.
    const float scale = Time::scale, step = Time::stepLength, slowStep = step * crashCam->slowMotionScale;

    Begin(anchor);
    co_await WaitReal(kWhile);
    Check("crashcam-slows-time", Time::scale < scale * 0.5f, "timeScale during sequence = ", Time::scale, " (was ", scale, ")");
    Check("crashcam-scales-fixeddeltatime", std::abs(Time::stepLength - slowStep) < 1e-6f,
          "fixedDeltaTime during sequence = ", Time::stepLength, " expected ", slowStep);

    crashCam->EndSequence();
    co_await WaitForTimeIdle();
    // Compared exactly, unlike the slowed step above, which is a product and may be rounded: the
    // old values must come back themselves, not something close to them.
    Check("crashcam-restores-timescale", Time::scale == scale, "after = ", Exact(Time::scale), " before = ", Exact(scale));
    Check("crashcam-restores-fixeddeltatime", Time::stepLength == step, "after = ", Exact(Time::stepLength), " before = ", Exact(step));
}

Routine ZELK_CrashCamProbe::RetriggersDuringRecovery(Vector3 anchor) {
    ZELK_Undo undo;
    // Keeps the duration limit from ending the shot before EndSequence does.
    undo.Set(*crashCam, &ZELK_CrashCamera::maximumDuration, kEndless);
    const float baseline = Time::scale;
    Begin(anchor);
    co_await WaitReal(kMoment);
    crashCam->EndSequence();
    // The second shot has to start while the scale is still between slow and normal. With a
    // baseline of 1 and a ramp that has reached 0.4, a camera that took the current scale for the
    // normal one would end at 0.4.
    co_await WaitIntoRecovery();

    Begin(anchor);
    co_await WaitReal(kMoment);
    crashCam->EndSequence();
    co_await WaitForTimeIdle();
    Check("crashcam-retrigger-during-recovery-keeps-baseline", Time::scale == baseline,
          "after re-entry during recovery, timeScale = ", Exact(Time::scale), " expected ", Exact(baseline));
}

// What starts a shot

Routine ZELK_CrashCamProbe::SectionTrigger() {
    const Vector3 point = SyntheticAnchorAhead(), normal = Normal();
    const float mass = car->Rigid()->mass;
    // The threshold is a change of speed, so it is multiplied by the mass to get an impulse. With
    // 1500 kg and a minimum of 4 m/s, weak is 3000 N s (2 m/s) and strong is 12000 N s (8 m/s).
    const float weak = mass * crashCam->minimumDeltaV * 0.5f, strong = mass * crashCam->minimumDeltaV * 2;  // N s
    const auto hit = [&](ZELK_CarController* vehicle, float impulse) { return crashCam->EvaluateImpact(vehicle, impulse, point, normal); };
    const auto expectIgnored = [&](const char* check, ZELK_CarController* vehicle, float impulse, const std::string& what) {
        const bool started = hit(vehicle, impulse);
        // The return value alone is not enough; no shot may be running either.
        Check(check, !started && !crashCam->InSequence(), what, " started=", started);
    };
    const auto describe = [mass](float impulse) { return Join(" impulse ", impulse, " (deltaV ", F2(impulse / mass), ")"); };

    crashCam->autoTrigger = true;
    // With the cooldown cleared, only the weakness of the impact is left as a reason to ignore it.
    crashCam->ResetCooldownForTesting();
    expectIgnored("crashcam-ignores-scrape", car.get(), weak, "weak" + describe(weak));

    const bool started = hit(car.get(), strong);
    Check("crashcam-triggers-above-threshold", started && crashCam->InSequence(), "strong", describe(strong), " started=", started);
    crashCam->EndSequence();
    // The cooldown is deliberately not reset here, since the next check needs it to be still
    // running. It must therefore outlast this wait, which is recoverDuration plus 0.3 s.
    co_await WaitOutRecovery();
    expectIgnored("crashcam-cooldown-blocks-retrigger", car.get(), strong, "retrigger inside cooldown");

    // This reset and the two after it keep the cooldown from being the cause of a refusal, so that
    // each check tests its own rule.
    crashCam->ResetCooldownForTesting();
    Check("crashcam-null-vehicle-rejected", !hit(nullptr, strong), "null vehicle impact rejected at the top-of-method guard");

    crashCam->ResetCooldownForTesting();
    constexpr const char* kDecoyCheck = "crashcam-ignores-non-player-vehicle";
    if (ZELK_CarController* const decoy = Decoy())
        expectIgnored(kDecoyCheck, decoy, strong, "non-player impact (" + decoy->Host().name + ")");
    else Skip(kDecoyCheck, "SKIPPED - no second ZELK_CarController in this scene to act as the non-player decoy.");

    crashCam->ResetCooldownForTesting();
    ZELK::EnterPhotoMode();
    co_await WaitReal(kMoment);
    expectIgnored("crashcam-photomode-wins", car.get(), strong, "impact during photo mode");
    ZELK::ExitPhotoMode();
    co_await WaitReal(kMoment);

    // Leaves no cooldown and no automatic trigger to the sections that follow.
    crashCam->ResetCooldownForTesting();
    crashCam->autoTrigger = false;
}

Routine ZELK_CrashCamProbe::SectionFacade() {
    crashCam->ResetCooldownForTesting();
    const bool started = ZELK::TriggerCrashCam();
    co_await WaitReal(kMoment);
    Check("crashcam-facade-trigger-works", started && crashCam->InSequence(), "ZELK.TriggerCrashCam()=", started,
          " InSequence=", crashCam->InSequence(), " (real facade anchor = player position + forward * 2, i.e. inside the hull)");
    crashCam->EndSequence();
    co_await WaitForTimeIdle();
}

// Where it looks from

Routine ZELK_CrashCamProbe::SectionShotSelection() {
    crashCam->ResetCooldownForTesting();
    Vector3 shot;
    const bool foundOpen = crashCam->SelectShot(SyntheticAnchorAhead(), Normal(), shot);
    Check("crashcam-finds-open-shot", foundOpen, "open-space shot found=", foundOpen, " at (", F2(shot.x), ", ", F2(shot.y), ", ",
          F2(shot.z), ")");

    ZELK_Undo undo;
    // Well away from the car, so that the box encloses only the anchor and not the vehicle.
    const Vector3 remote = car->Host().Position() + car->Host().Right() * 30.0f + kUp;
    undo.Own(BuildClosedBox(remote, crashCam->shotDistance));
    // Gives physics time to take up the new walls before rays are cast at them.
    co_await WaitReal(kWhile);
    const bool foundBoxed = crashCam->SelectShot(remote, Normal(), shot);
    Check("crashcam-rejects-occluded-shots", !foundBoxed, "fully-boxed shot found=", foundBoxed);

    // Noted just before the attempt: a declined shot must leave both time and camera mode exactly
    // as they were.
    const float scale = Time::scale;
    const CameraMode mode = cam->cameraMode;
    const bool started = Begin(remote);
    Check("crashcam-aborts-when-fully-occluded", !started && !crashCam->InSequence() && Time::scale == scale && cam->cameraMode == mode,
          "started=", started, " timeScale=", Time::scale, " mode=", cam->cameraMode);
    // The walls have to be gone before the next section looks for an open shot, so this does not
    // wait for the end of the routine.
    undo.Restore();
    co_await WaitReal(kWhile);
}

Routine ZELK_CrashCamProbe::SectionCameraMotion() {
    const auto distanceNow = [this] { return glm::distance(crashCam->Host().Position(), crashCam->AnchorPoint()); };
    crashCam->ResetCooldownForTesting();
    if (!BeginOrFail(SyntheticAnchorAhead(), {"crashcam-shot-moves", "crashcam-shot-stays-unoccluded"})) co_return;
    // Position and distance are taken right after the start, before the camera has had a frame to
    // move.
    const Vector3 start = crashCam->Host().Position();
    const float startDistance = distanceNow();

    bool occluded = false;
    // One hidden frame is enough, and the flag stays set to the end of the second.
    for (const Timer timer; timer.Elapsed() < 1; co_await NextFrame()) occluded |= AnchorHidden(*crashCam);

    const float travelled = glm::distance(crashCam->Host().Position(), start);
    Check("crashcam-shot-moves", travelled > 0.5f, "travelled ", F2(travelled), " m in 1 s real");
    Check("crashcam-shot-pushes-in", distanceNow() < startDistance, "distance ", F2(startDistance), " -> ", F2(distanceNow()));
    Check("crashcam-shot-stays-unoccluded", !occluded, "occluded at some point during the move = ", occluded);
    crashCam->EndSequence();
    co_await WaitOutRecovery();
}

// What ends a shot

Routine ZELK_CrashCamProbe::SectionExit() {
    const Vector3 anchor = SyntheticAnchorAhead();
    // The exit tests overwrite both limits, so they are read first and put back after the last
    // test.
    const float minimumDuration = crashCam->minimumDuration, maximumDuration = crashCam->maximumDuration;

    co_await ExitsOnDuration(anchor);
    co_await WaitOutRecovery();
    co_await ExitsOnFreshInput(anchor);
    co_await WaitOutRecovery();
    co_await ExitsOnceSettled(anchor);
    ArrangeExit(minimumDuration, maximumDuration, /*cancelOnInput=*/true);
    co_await WaitOutRecovery();
}

Routine ZELK_CrashCamProbe::ExitsOnDuration(Vector3 anchor) {
    constexpr const char* kCheck = "crashcam-exits-on-duration";
    ArrangeExit(kEndless, 1.2f, /*cancelOnInput=*/false);  // else an undented vehicle would end it first, as "settled"
    if (!BeginOrFail(anchor, {kCheck})) co_return;

    const Timer timer;
    // The wait lasts longer than the 3 s that the check allows, so a late exit is reported with
    // its real time instead of being cut off at the limit.
    co_await WaitForExit(5);
    Check(kCheck, timer.Elapsed() < 3 && !crashCam->InSequence(), "auto-exited after ", F2(timer.Elapsed()),
          " s real, reason=", crashCam->LastExitReason());
}

Routine ZELK_CrashCamProbe::ExitsOnFreshInput(Vector3 anchor) {
    constexpr const char *kHeld = "crashcam-held-input-does-not-cancel", *kFresh = "crashcam-cancel-on-input";
    const Ref<ZELK_Input> input = car->Inputs();
    ZELK_Undo undo;
    undo.KeepInputs(input.get());
    // From its start the shot is watched for about 4.8 s at most: 1.5 s held, 0.3 s released and 3
    // s of waiting. That stays under the minimum of 5 s and the maximum of 10 s, so only input can
    // end it.
    ArrangeExit(5, 10, /*cancelOnInput=*/true);

    // Pressed before the shot begins, so that the camera finds the throttle already held and not
    // newly pressed.
    Hold(*input, {.throttleInput = 1});
    co_await WaitReal(kWhile);
    if (!BeginOrFail(anchor, {kHeld, kFresh})) co_return;
    co_await WaitReal(1.5f);
    Check(kHeld, crashCam->InSequence(), "still running with throttle held for 1.5 s real, reason=", crashCam->LastExitReason());

    // The release has to last for some frames, or the camera would see one long press and nothing
    // fresh.
    Hold(*input, {});
    co_await WaitReal(kWhile);
    Hold(*input, {.throttleInput = 1});
    const Timer timer;
    co_await WaitForExit(3);
    Check(kFresh, !crashCam->InSequence(), "cancelled after ", F2(timer.Elapsed()),
          " s of a fresh press, reason=", crashCam->LastExitReason());
}

Routine ZELK_CrashCamProbe::ExitsOnceSettled(Vector3 anchor) {
    constexpr const char* kCheck = "crashcam-exits-on-solver-settled";
    // The check demands an exit within 8 s, less than the maximum of 10 s, so running out of time
    // cannot pass for having settled.
    ArrangeExit(0.3f, 10, /*cancelOnInput=*/false);
    if (!car->DeformationSolver() || !car->DeformationSolver()->IslandsBuilt())
        co_return Skip(kCheck, "SKIPPED - no built ZELK_DeformationSolver on this vehicle (demo damage scene required).");
    if (!BeginOrFail(anchor, {kCheck})) co_return;

    const Timer timer;
    co_await WaitForExit(12);
    Check(kCheck, timer.Elapsed() < 8 && !crashCam->InSequence(), "exited after ", F2(timer.Elapsed()),
          " s, reason=", crashCam->LastExitReason());
}

// Sound and photo mode

Routine ZELK_CrashCamProbe::SectionAudio() {
    constexpr const char* kCheck = "crashcam-clears-mixer-pitch";
    crashCam->ResetCooldownForTesting();
    if (!ZELK_Audio::PackageMixer()) co_return Skip(kCheck, "SKIPPED - no mixer assigned on ZELK_Settings.");
    if (!authoredPitch) co_return Skip(kCheck, "SKIPPED - ZELK_Pitch not exposed on this mixer (fail-soft path).");

    if (!BeginOrFail(SyntheticAnchorAhead(), {kCheck})) co_return;
    co_await WaitReal(kWhile);
    const float during = MixerPitch().value_or(0);
    crashCam->EndSequence();
    co_await WaitOutRecovery();
    // If the parameter can no longer be read this becomes 0, which fails unless the authored pitch
    // is itself about 0.
    const float after = MixerPitch().value_or(0);
    Check(kCheck, NearlyEqual(after, *authoredPitch), "authored=", *authoredPitch, " during=", during, " after=", after);
}

// Photo mode keeps the time scale that it finds, and must not find a slowed one.
Routine ZELK_CrashCamProbe::SectionPhotoModeInterplay() {
    // With both limits at 30 s the shot cannot end by itself before photo mode is entered.
    ArrangeExit(kEndless, kEndless, /*cancelOnInput=*/false);
    co_await WaitForTimeIdle();
    const float baseline = Time::scale;
    const Vector3 anchor = SyntheticAnchorAhead();
    float duringPhoto = 0;

    bool began = Begin(anchor);
    co_await WaitReal(kWhile);
    const float duringSequence = Time::scale;
    co_await VisitPhotoMode(duringPhoto);
    // Three things must hold: the shot did start, time stood still in photo mode, and the scale
    // afterwards equals the baseline exactly.
    Check("crashcam-photomode-during-sequence-restores-timescale", began && duringPhoto == 0 && Time::scale == baseline, "began=", began,
          " baseline=", Exact(baseline), " duringSequence=", Exact(duringSequence), " duringPhoto=", Exact(duringPhoto), kMustFreeze,
          " afterPhoto=", Exact(Time::scale));

    crashCam->ResetCooldownForTesting();
    began = Begin(anchor);
    co_await WaitReal(kWhile);
    crashCam->EndSequence();
    co_await WaitIntoRecovery();
    // Part of the verdict, because if the ramp were already over, the case would pass without
    // having tested anything.
    const bool caughtMidRamp = crashCam->IsRecoveringTime();
    const float rampScale = Time::scale;
    co_await VisitPhotoMode(duringPhoto);
    Check("crashcam-photomode-during-recovery-restores-timescale", began && caughtMidRamp && duringPhoto == 0 && Time::scale == baseline,
          "began=", began, " caughtMidRamp=", caughtMidRamp, " baseline=", Exact(baseline), " rampScaleAtEntry=", Exact(rampScale),
          " duringPhoto=", Exact(duringPhoto), kMustFreeze, " afterPhoto=", Exact(Time::scale));
}

Routine ZELK_CrashCamProbe::VisitPhotoMode(float& scaleMeanwhile) {
    ZELK::EnterPhotoMode();
    co_await WaitReal(kWhile);
    // Has to be read before the exit, which ends the freeze.
    scaleMeanwhile = Time::scale;
    ZELK::ExitPhotoMode();
    co_await WaitForTimeIdle();
    co_await WaitReal(kMoment);
}

// Tools

// A metre before the foremost solid point, so that the vehicle itself hides nothing.
Vector3 ZELK_CrashCamProbe::SyntheticAnchorAhead() const {
    const Vector3 origin = car->Host().Position(), forward = car->Host().Forward();
    float reach = 2;  // m, at least
    car->Host().Each<Collider>([&](const Collider& collider) {
        // Triggers are not solid and hide nothing, so they do not push the anchor further out.
        if (collider.trigger) return;
        const Bounds box = collider.WorldBounds();
        // The furthest point of a world-aligned box along forward is its centre plus its half size
        // weighted by the direction. Facing straight along z, a centre 0.5 m ahead and a half
        // length of 2.2 m give 2.7 m, so the anchor lies 3.7 m ahead.
        reach = std::max(reach, glm::dot(box.Center() - origin, forward) + glm::dot(box.Half(), glm::abs(forward)));
    });
    return origin + forward * (reach + 1);
}

// Points back at the car, as the face of a wall would that it hits head-on.
Vector3 ZELK_CrashCamProbe::Normal() const { return -car->Host().Forward(); }

// Goes straight to BeginSequence and not through EvaluateImpact, so no impulse has to be made up.
// False means that the camera declined.
bool ZELK_CrashCamProbe::Begin(Vector3 anchor) { return crashCam->BeginSequence(car.get(), anchor, Normal()); }

bool ZELK_CrashCamProbe::BeginOrFail(Vector3 anchor, std::initializer_list<const char*> checks) {
    if (Begin(anchor)) return true;
    // Each check that depended on the shot is entered as failed, so that none of them silently
    // drops out of the report.
    for (const char* const check : checks) Check(check, false, "BeginSequence declined - no viable shot in this scene.");
    return false;
}

void ZELK_CrashCamProbe::ArrangeExit(float minimumDuration, float maximumDuration, bool cancelOnInput) {
    // Included here so that the cooldown of one exit test does not block the shot of the next.
    crashCam->ResetCooldownForTesting();
    crashCam->minimumDuration = minimumDuration;
    crashCam->maximumDuration = maximumDuration;
    crashCam->cancelOnInput = cancelOnInput;
}

ZELK_CarController* ZELK_CrashCamProbe::Decoy() const {
    ZELK_CarController* decoy = nullptr;
    World::Each<ZELK_CarController>([&](ZELK_CarController& other) {
        // Keeps the first other car found; the loop itself runs on to the end.
        if (!decoy && car != &other) decoy = &other;
    });
    return decoy;
}

// Also returns when the time is up, so callers have to ask InSequence themselves.
Routine ZELK_CrashCamProbe::WaitForExit(float atMost) {
    return WaitUntil([this] { return !crashCam->InSequence(); }, atMost);
}

// Short enough to land inside the ramp: a quarter of it, but at most 0.1 s. A ramp of 0.2 s gives
// 0.05 s, one of 1 s gives 0.1 s.
Routine ZELK_CrashCamProbe::WaitIntoRecovery() { return WaitReal(std::min(crashCam->recoverDuration * 0.25f, 0.1f)); }

// Waits a fixed time and does not ask whether the camera is idle; the extra 0.3 s is the margin.
Routine ZELK_CrashCamProbe::WaitOutRecovery() { return WaitReal(crashCam->recoverDuration + kWhile); }

Routine ZELK_CrashCamProbe::WaitForTimeIdle() {
    constexpr float kAtMost = 10;  // s
    const Timer timer;
    // One frame passes before the first test, so a change made just before the call has a chance
    // to show. After 10 s it returns even if the camera is still busy, so a stuck shot cannot hang
    // the run.
    do {
        co_await NextFrame();
    } while (Busy(*crashCam) && timer.Elapsed() < kAtMost);
}
