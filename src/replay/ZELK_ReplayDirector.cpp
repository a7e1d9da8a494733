/*
 * Switches between recording a drive and replaying it, and lends the world to the replay in
 * between. While recording, OnPhysicsStep opens a frame for each StepSeconds of game time and
 * samples it, ZELK_ReplayLatePhase completes it, and OnFrame renews the participants. StartReplay
 * saves time and the world, freezes it and lets the playback drive. StopReplay brings the saved
 * world back, whereas ResumeFromReplay goes on from the shown frame and records from there.
 * currentFrame and lastRecordedFrame decide which frame an impact belongs to; the static current
 * and active keep a second replay from starting.
 */
#include "replay/ZELK_ReplayDirector.h"

#include <algorithm>
#include <cmath>

#include "camera/ZELK_CrashCamera.h"
#include "camera/ZELK_PhotoMode.h"
#include "engine/audio/Audio.h"
#include "engine/core/Finally.h"
#include "engine/core/Lifecycle.h"
#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "input/ZELK_InputManager.h"
#include "replay/ZELK_ReplayPlayback.h"
#include "replay/ZELK_ReplayWorldState.h"
#include "replay/camera/ZELK_ReplayCameraDirector.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/recorder/ZELK_Recorder.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;
using Result = ZELK_ReplayStartResult;

namespace {

ZELK_Recorder* RecorderOf(ZELK_CarController* car) { return car ? car->Addon(&ZELK_OtherAddons::Recorder) : nullptr; }

bool IsRecorderBusy(const Ref<ZELK_CarController>& car) {
    const ZELK_Recorder* const recorder = RecorderOf(car.get());
    return recorder && recorder->mode != ZELK_Recorder::RecorderMode::Neutral;
}

// The world is searched just while a crash camera owns time; otherwise the result is null.
ZELK_CrashCamera* CrashCameraInSlowMotion() { return ZELK_CrashCamera::OwnsTimeNow() ? World::Find<ZELK_CrashCamera>() : nullptr; }

// What the frame shows. A prop counts before its first recorded frame, too; the parts of the vehicles come with their damage.
ZELK_ReplayWorldState::Kept ShownAt(std::int64_t frame, const ZELK_ReplayDirector& director) {
    // PropPose takes no frame: it gives the pose that the playback holds now. The playback must
    // therefore have been moved to this frame and not have ended.
    ZELK_ReplayWorldState::Kept shown;
    const ZELK_ReplayPlayback& playback = *director.Playback();
    for (int slot = 0; slot < playback.SlotCount(); ++slot)
        if (playback.IsSlotPresent(slot, frame)) shown.cars.push_back(playback.SlotVehicle(slot));
    for (int prop = 0; prop < director.Buffer()->MaxProps(); ++prop)
        if (const Ref<RigidBody>& body = director.Capture()->Props()[prop];
            playback.PropPose(prop).present && !director.IsParticipantPart(body.get()))
            shown.bodies.push_back(body);
    return shown;
}

// One that the vehicle had not hitched yet stands somewhere else.
void LeaveLostTrailer(ZELK_CarController& car) {
    constexpr float kFurthest = 1;  // m from the hitch
    ZELK_TrailerController* const trailer = car.ConnectedTrailer();
    const Joint* const hitch = trailer ? trailer->Joint() : nullptr;
    // Both ends of the hitch are compared in world space. If they are further apart, the joint
    // would drag the trailer to the vehicle, so it is let go.
    if (hitch && glm::distance(trailer->Host().PointToWorld(hitch->anchor), car.Host().PointToWorld(hitch->connectedAnchor)) > kFurthest)
        trailer->DetachTrailer();
}

}

// Statics outlive the directors, so an old pointer, flag or listener would otherwise reach the
// next run.
void ZELK_ReplayDirector::ResetStatics() {
    active = false;
    current = nullptr;
    OnStateChanged.Clear();
}

// Its life

void ZELK_ReplayDirector::OnCreate() {
    constexpr int kEventsPerVehicle = 64;
    Time::CheckStepLength();  // frames plan with it only later
    // With 60 s and a step of 0.02 s the buffer gets 3000 frames; a broken number is rounded up,
    // so that the whole time fits. 8 vehicles would bring room for 512 events.
    const float step = ResolveBaseFixedDeltaTime();
    *liveReel = MakeReel({RoundToInt(std::ceil(bufferSeconds / step)), maxVehicles, MaxWheelsPerVehicle, recordProps ? maxProps : 0,
                          maxVehicles * kEventsPerVehicle, step});
    *worldState = std::make_shared<ZELK_ReplayWorldState>(*this);
    *cameraDirector = std::make_shared<ZELK_ReplayCameraDirector>(*this);
    state = ReplayState::Recording;

    // A late phase that the host already has is used again, so that a frame is not completed
    // twice.
    auto* const late = Host().Get<ZELK_ReplayLatePhase>();
    (late ? *late : Host().Add<ZELK_ReplayLatePhase>()).director = this;
}

// The capture keeps a reference to the buffer. As the buffer lies on the heap, that stays valid
// when the reel is moved. The order matters, since each object is given those made before it.
ZELK_ReplayDirector::Reel ZELK_ReplayDirector::MakeReel(ZELK_ReplayBuffer buffer) {
    Reel reel;
    reel.buffer = std::make_shared<ZELK_ReplayBuffer>(std::move(buffer));
    reel.capture = std::make_shared<ZELK_ReplayCapture>(*this, *reel.buffer);
    reel.playback = std::make_shared<ZELK_ReplayPlayback>(*this, *reel.buffer, *reel.capture);
    return reel;
}

// Slow motion shortens the physics step. Planned with 0.005 s instead of the normal 0.02 s, the
// buffer would get four times the frames for the same time.
float ZELK_ReplayDirector::ResolveBaseFixedDeltaTime() {
    const ZELK_CrashCamera* const camera = CrashCameraInSlowMotion();
    return camera && camera->CapturedFixedDeltaTime() > 0 ? camera->CapturedFixedDeltaTime() : Time::stepLength;
}

void ZELK_ReplayDirector::OnEnable() {
    recordingStepAccumulator = 0;
    // The director enabled last becomes the current one, unless another is replaying.
    if (!current || !active) current = this;
    else if (current != this)
        Log::Warning("ZELK_ReplayDirector: '" + Host().name + "' was enabled while '" + current->Host().name +
                     "' is replaying, so it did NOT become the current director — stopping that replay through the ZELK facade has to "
                     "keep working. A scene should hold one director; remove the extra one.");
    // What happened while it was disabled is not in the buffer, so the next frame does not
    // continue the one before.
    Buffer()->MarkCut(Buffer()->NextFrame());
    ZELK_InputManager::OnReplay.Add(*this, &ZELK_ReplayDirector::OnReplayInput);
}

void ZELK_ReplayDirector::OnDisable() {
    ZELK_InputManager::OnReplay.Remove(*this, &ZELK_ReplayDirector::OnReplayInput);
    if (current == this) current = nullptr;  // first: whoever hears that the replay ended could start it again
    CallGuarded([this] { StopReplay(); });
    // Both are done at once instead of by the countdown in OnPhysicsStep, which a disabled
    // director does not go on with.
    WorldState().ReleaseOverrides();
    FlushPendingInterpolation();
    recordingStepAccumulator = 0;
    currentFrame = lastRecordedFrame = -1;
}

void ZELK_ReplayDirector::OnDestroy() {
    if (!Capture()) return;
    EndClip();
    Capture()->Dispose();
    DestroyCameraRig();
}

void ZELK_ReplayDirector::OnPause(bool pauseStatus) {
    // The end of the pause is ignored: the replay stays paused until it is told to go on.
    if (pauseStatus) SetPaused(true);
}

// The key belongs to the input recorder of a vehicle that has one.
void ZELK_ReplayDirector::OnReplayInput() {
    if (current != this || RecorderOf(PlayerVehicle())) return;
    if (IsReplaying()) StopReplay();
    else if (StartReplay() != Result::Started && !lastStartMessage.empty()) ZELK_Events::Event_OnZELKUIInformer(lastStartMessage);
}

ZELK_CarController* ZELK_ReplayDirector::PlayerVehicle() const { return sceneManager ? sceneManager->activePlayerVehicle.get() : nullptr; }

// Steps and frames

void ZELK_ReplayDirector::OnPhysicsStep() {
    // Stays -1 in a step that opens no frame, and ImpactFrame then falls back on the last recorded
    // one.
    currentFrame = -1;
    ++fixedStepCounter;
    ProcessPendingInterpolation(false);
    WorldState().TickPendingRelease();
    if (!IsReplaying()) return RecordStep();

    WorldState().HoldSkidmarksOff();
    LetPlay([this] { IsStepping() ? Playback()->EarlyStep() : Playback()->HoldStep(); });
}

// One frame for each StepSeconds of game time, also while a slow motion makes the physics steps shorter.
void ZELK_ReplayDirector::RecordStep() {
    // Without a player the recording rests: the time saved up is dropped, impacts find no frame,
    // and the next frame will be marked as a cut.
    if (!recordWhenNoPlayer && !PlayerVehicle()) {
        recordingStepAccumulator = 0;
        resumeCutPending = true;
        lastRecordedFrame = -1;
        return;
    }
    // Four steps of 0.005 s can add up to slightly less than 0.02 s; without the tolerance the
    // frame would come a step late.
    constexpr float kRounding = 1e-6f;  // s
    ZELK_ReplayBuffer& buffer = *Buffer();
    recordingStepAccumulator += Time::Delta();
    if (recordingStepAccumulator < buffer.StepSeconds() - kRounding) return;
    // The remainder is kept, so that frames do not drift from game time. With 0.02 s per frame and
    // steps of 0.015 s, the second step reaches 0.03 and leaves 0.01, and the third reaches 0.025
    // and records again.
    recordingStepAccumulator -= buffer.StepSeconds();

    // The frame must be opened before it is sampled, as ModuleState asserts that the buffer
    // contains it.
    currentFrame = lastRecordedFrame = buffer.BeginFrame();
    if (std::exchange(resumeCutPending, false)) buffer.MarkCut(currentFrame);
    Capture()->SampleEarly(currentFrame);
}

void ZELK_ReplayLatePhase::OnPhysicsStep() {
    if (!director || !director->ActiveAndEnabled()) return;
    if (director->IsReplaying()) director->LetPlay([this] { director->Playback()->LateStep(); });
    else if (director->IsRecordingStep()) director->Capture()->SampleLate(director->CurrentFrame());
}

void ZELK_ReplayDirector::OnFrame() {
    // Unscaled time keeps the pace of the refreshes in slow motion. During a replay they rest, so
    // that the participants stay those it began with.
    if (!IsReplaying() && Time::UnscaledNow() >= nextRefreshTime) Refresh();
}

void ZELK_ReplayDirector::Refresh() {
    nextRefreshTime = Time::UnscaledNow() + REFRESH_INTERVAL;
    if (!sceneManager) sceneManager = &ZELKSceneManager();
    if (IsPlayingClip()) return;  // its slots and props are given
    Capture()->RefreshParticipants();
    if (recordProps) Capture()->RefreshProps();
}

// Photo mode leaves behind the time scale that it found, which may no longer be the replay's.
void ZELK_ReplayDirector::OnLateFrame() {
    // Leaving photo mode shows as a change from true to false between two frames.
    const bool photoMode = IsReplaying() && ZELK_PhotoMode::IsActive();
    if (std::exchange(photoModeWasActive, photoMode) && !photoMode) ApplyReplayTimeScale();
    if (IsReplaying()) CameraDirector()->Tick(Time::UnscaledDelta());
}

float ZELK_ReplayDirector::RecordedSeconds() const { return Buffer() ? Buffer()->Seconds(Buffer()->Count()) : 0; }

std::int64_t ZELK_ReplayDirector::ImpactFrame() const {
    if (IsReplaying() || !ActiveAndEnabled()) return -1;
    // In slow motion, a collision may fall into a step that recorded nothing; it then goes to the
    // last recorded frame. After a stopped replay that is -1 until the next frame, and the impact
    // is ignored.
    return currentFrame >= 0 ? currentFrame : lastRecordedFrame;
}

// The start

Result ZELK_ReplayDirector::StartReplay() {
    if (const Result busy = RefuseWhenBusy(); busy != Result::Started) return busy;
    if (RecordedSeconds() < MIN_WINDOW_SECONDS) return Fail(Result::BufferTooShort, "Less than 1 second has been recorded.");
    if (std::ranges::any_of(Capture()->Slots(), IsRecorderBusy))
        return Fail(Result::LegacyRecorderBusy, "An ZELK_Recorder on a recorded vehicle is recording or playing.");

    // The last refresh may lie some time back, and the world state is captured and frozen by these
    // participants.
    Refresh();
    // The playable window can be shorter than the recording, so its length is tested once more. A
    // reason left in lastStartMessage is added to the refusal.
    const float seconds = Playback()->PrepareWindow(Buffer()->OldestFrame(), Buffer()->NewestFrame());
    if (seconds < MIN_WINDOW_SECONDS)
        return Fail(Result::BufferTooShort, "Less than 1 second is playable (" + ToText(seconds, "F2") + " s)." +
                                                (lastStartMessage.empty() ? "" : " " + lastStartMessage));

    // Refusals up to here leave time alone. From here on, a failure has to give it back.
    TakeOverTime();
    try {
        // A stop that is asked for during the beginning is carried out at the end of LetPlay,
        // which then returns false. StopReplay has done the restoring in that case, so there is no
        // rollback.
        if (!LetPlay([this] { BeginReplay(); })) return Fail(Result::Failed, "The replay was stopped while it began.");
    } catch (const std::exception& error) {
        Log::Exception(error);
        // StopReplay would not do here: it returns at once if the error came before the state was
        // set to Replaying.
        RollBackFailedStart();
        return Fail(Result::Failed, std::string("The replay could not start and the live world was restored: ") + error.what());
    }
    ZELK_Events::Event_OnZELKReplayStarted();
    Changed();
    return Result::Started;
}

Result ZELK_ReplayDirector::RefuseWhenBusy() {
    lastStartMessage.clear();
    // active also covers a replay of another director, IsReplaying one of this director.
    if (active || IsReplaying()) return Fail(Result::AlreadyActive, "A replay is already running.");
    if (current != this) return Fail(Result::Failed, NotCurrentMessage);
    if (ZELK_PhotoMode::IsActive()) return Fail(Result::PhotoModeActive, "Exit photo mode first.");
    return Result::Started;
}

Result ZELK_ReplayDirector::Fail(Result result, std::string message) {
    lastStartMessage = std::move(message);
    if (ZELKSettings().verboseLog) Log::Info("ZELK_ReplayDirector: StartReplay refused (" + ToText(result) + "): " + lastStartMessage);
    return result;
}

void ZELK_ReplayDirector::SetStartMessage(std::string message) {
    lastStartMessage = std::move(message);
    if (ZELKSettings().verboseLog && !lastStartMessage.empty()) Log::Info("ZELK_ReplayDirector: " + lastStartMessage);
}

// Whoever has changed time for a while gives it back first, or the replay would note their change as the normal state.
void ZELK_ReplayDirector::TakeOverTime() {
    if (ZELK_CrashCamera* const camera = CrashCameraInSlowMotion()) camera->EndSequenceImmediate();
    WorldState().ReleaseOverrides();
    FlushPendingInterpolation();
    ZELK_Events::ReleaseSceneTimeOverride();

    // Noted after the releases above, as HandBackTime writes these values back.
    savedTimeScale = Time::scale;
    savedAudioPause = Audio::paused;
    currentFrame = -1;
    recordingStepAccumulator = 0;
}

void ZELK_ReplayDirector::BeginReplay() {
    // Captured before the freeze, or Restore would bring back a frozen world.
    WorldState().Capture(*Capture());
    WorldState().Freeze(*Capture());
    state = ReplayState::Replaying;
    active = true;
    rewinding = crashSlowMo = false;
    speed = 1;

    paused = openAtCurrentMoment;
    Playback()->Begin(openAtCurrentMoment);
    ResetReplayWheels();
    ApplyReplayTimeScale();
    CameraDirector()->Begin();
}

// Puts off a stop that is asked for from inside the playback, as by a listener, which would
// otherwise end the playback in the middle of its own work. Calls can be nested; the outermost
// carries out the stop. Returns whether the replay still runs.
bool ZELK_ReplayDirector::LetPlay(const std::function<void()>& playback) {
    const bool outermost = !std::exchange(playbackAtWork, true);
    {
        // Runs after an exception, too. In a nested call outermost is false, so the mark stays set
        // for the call around it.
        const Finally done{[&] { playbackAtWork = !outermost; }};
        playback();
    }
    if (outermost && std::exchange(stopWhenDone, false)) StopReplay();
    return IsReplaying();
}

// The end. Each stage is guarded on its own: whatever a listener throws, time and the world come back.

void ZELK_ReplayDirector::RollBackFailedStart() {
    crashSlowMo = false;
    CallGuarded([this] { CameraDirector()->End(); });
    CallGuarded([this] { Playback()->End(); });
    CallGuarded([this] { WorldState().Restore(); });
    CallGuarded([this] { WorldState().ReleaseOverrides(); });
    FlushPendingInterpolation();
    HandBackTime();
}

void ZELK_ReplayDirector::StopReplay() {
    // The flag turns away a second stop that a listener asks for while the first is still at work.
    if (!IsReplaying() || ending) return;
    if (playbackAtWork) {
        stopWhenDone = true;
        return;
    }
    ending = true;
    PrepareEnd();
    CallGuarded([this] { Playback()->End(); });
    CallGuarded([this] { WorldState().Restore(); });
    CallGuarded([this] { CameraDirector()->End(); });
    // Before the event below, so that a listener finds the state back at Recording and may start a
    // new replay.
    HandBackTime();
    EndClip();

    // The frames before the replay do not lead up to what comes next: impacts find no frame until
    // one is recorded, and that one begins after a cut.
    lastRecordedFrame = -1;
    Buffer()->MarkCut(Buffer()->NextFrame());
    ZELK_Events::Event_OnZELKReplayEnded();
    Changed();
}

bool ZELK_ReplayDirector::ResumeFromReplay() {
    // The exchange stands last, so that a refusal by the other tests does not leave ending set.
    if (!CanResume() || playbackAtWork || std::exchange(ending, true)) return false;
    CallGuarded([this] { SetRewinding(false); });
    PrepareEnd();

    const std::int64_t frame = Playback()->Frame();
    ++resumesUsed;
    // With the window's end at 1000, a resume at 900 and steps of 0.02 s, 2 s are discarded.
    lastResumeDiscardedSeconds = std::max(0.0f, Buffer()->Seconds(Playback()->WindowEnd() - frame));
    // Bodies are moved to the frame and physics is synchronised before the world is looked at
    // below.
    CallGuarded([&] { Playback()->SeekTo(frame, true); });
    ResetReplayWheels();
    Physics::Synchronize();

    // Gathered while the playback still holds the frame; the restoring, the letting go and the
    // check of the trailers need it after the end.
    const ZELK_ReplayWorldState::Kept shown = ShownAt(frame, *this);
    CallGuarded([this] { Playback()->End(); });
    CallGuarded([&] { WorldState().Restore(shown); });
    Playback()->LetGo(shown.bodies);
    for (const Ref<ZELK_CarController>& car : shown.cars)
        if (car) LeaveLostTrailer(*car);
    CallGuarded([this] { CameraDirector()->End(); });
    HandBackTime();

    // The next step is that frame again: the recording goes on without a cut.
    lastRecordedFrame = frame - 1;
    // After a resume at 500 the frames up to 499 stay, and the next one recorded is 500. The
    // capture then reads its last positions from the kept row.
    Buffer()->TruncateAfter(lastRecordedFrame);
    Capture()->TruncateAfter(lastRecordedFrame);
    resumeCutPending = false;
    ZELK_Events::Event_OnZELKReplayResumed();
    ZELK_Events::Event_OnZELKReplayEnded();
    Changed();
    return true;
}

void ZELK_ReplayDirector::PrepareEnd() {
    // Comes before HandBackTime: photo mode writes back the time scale that it found, and the
    // saved one must have the last word.
    if (ZELK_PhotoMode::IsActive()) World::Each<ZELK_PhotoMode>([](ZELK_PhotoMode& mode) { mode.ExitPhotoMode(); }, Inactive::Include);
    RestoreRewindAssists();
    crashSlowMo = false;
}

void ZELK_ReplayDirector::HandBackTime() {
    Time::scale = savedTimeScale;
    Audio::paused = savedAudioPause;
    state = ReplayState::Recording;
    // ending and stopWhenDone are cleared as well, so that an old request does not stop the next
    // replay.
    active = paused = rewinding = ending = stopWhenDone = false;
    recordingStepAccumulator = 0;
}

void ZELK_ReplayDirector::ResetResumeCount() {
    resumesUsed = 0;
    Changed();
}

// Services

void ZELK_ReplayDirector::AfterReplayDamageRestore() {
    WorldState().RestorePartKinematics();
    WorldState().RefreshIsolation(*Capture());
}

bool ZELK_ReplayDirector::HasDamageSnapshotFor(const ZELK_CarController* car) const { return Capture() && Capture()->HasSnapshotFor(car); }

// May be asked before OnCreate has made the world state; nothing is a participant's part then.
bool ZELK_ReplayDirector::IsParticipantPart(const RigidBody* body) const { return *worldState && WorldState().IsParticipantPart(body); }

void ZELK_ReplayDirector::CopyFrozenBodies(std::vector<Ref<RigidBody>>& into) const {
    // Emptied first, so that a list used again holds nothing from before, even without a world
    // state.
    into.clear();
    if (*worldState) WorldState().CopyFrozenBodies(into);
}

void ZELK_ReplayDirector::ParkInterpolation(RigidBody* body, bool interpolated) {
    if (!body) return;
    body->interpolated = false;
    // Parked at step 100, a body gets its interpolation back in step 102, as the counter is raised
    // before the check.
    const std::int64_t until = fixedStepCounter + 2;
    // A body parked twice has its wait extended, even if interpolated is false: the first parking
    // switched it off, so the caller may no longer see that it was on.
    const auto parked = std::ranges::find_if(pendingInterpolation, [&](const ParkedBody& entry) { return entry.body == body; });
    if (parked != pendingInterpolation.end()) parked->untilStep = until;
    else if (interpolated) pendingInterpolation.push_back({body, until});
}

void ZELK_ReplayDirector::ProcessPendingInterpolation(bool all) {
    std::erase_if(pendingInterpolation, [&](const ParkedBody& entry) {
        const bool due = all || fixedStepCounter >= entry.untilStep;
        // An entry whose body is gone is dropped when due, with nothing to switch on.
        if (due && entry.body) entry.body->interpolated = true;
        return due;
    });
}

SceneObject* ZELK_ReplayDirector::CameraRig() {
    // Made on first use, and anew after DestroyCameraRig.
    if (!cameraRig) cameraRig = &World::Create(CAMERA_RIG_NAME);
    return cameraRig.get();
}

void ZELK_ReplayDirector::DestroyCameraRig() {
    // The children are taken off first, so that they are not destroyed with the rig. They are
    // taken from the back until the list is empty.
    if (!cameraRig) return;
    while (!cameraRig->Children().empty()) cameraRig->Children().back()->SetParent(nullptr);
    World::Destroy(std::exchange(cameraRig, nullptr));
}
