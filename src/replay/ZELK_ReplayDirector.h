#pragma once

// Instant replay. While the player drives, the director records the last minute; on request it puts the live world aside and
// shows that minute again on the same vehicles. Afterwards the world goes on where it was, or from the moment on screen.
//
//     ZELK_ReplayCapture ──▶ ZELK_ReplayBuffer ──▶ ZELK_ReplayPlayback ──▶ the vehicles
//                                   ▲ ▼                                      │
//                            ZELK_ReplayClipIO            ZELK_ReplayCameraDirector films them
//
// During a replay the time scale is the director's. A scene has one director, the current one.

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/core/AtStart.h"
#include "engine/core/Event.h"
#include "engine/core/Transient.h"
#include "replay/ZELK_ReplayStartResult.h"
#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class RigidBody;
}

class ZELK_CarController;
class ZELK_ReplayBuffer;
class ZELK_ReplayCameraDirector;
class ZELK_ReplayCapture;
struct ZELK_ReplayClip;
class ZELK_ReplayPlayback;
class ZELK_ReplayWorldState;
class ZELK_Stability;

class ZELK_ReplayDirector : public ZELK_GenericComponent {
public:
    static constexpr int kExecutionOrder = -13;  // before every module of a vehicle

    enum class ReplayState { Recording, Replaying };
    enum class ReplayShot { Auto, TV, Chase, Orbit, Free, Hood, Impact, Top, Cinematic };

    static constexpr const char* CAMERA_RIG_NAME = "ZELK_ReplayCameraRig";
    static constexpr int MaxWheelsPerVehicle = 8;
    static constexpr float REFRESH_INTERVAL = 1;    // s between two choices of what is recorded
    static constexpr float MIN_WINDOW_SECONDS = 1;  // of the shortest replay
    static constexpr std::array<float, 4> SPEEDS{0.25f, 0.5f, 1, 2};
    static constexpr const char* NotCurrentMessage =
        "This ZELK_ReplayDirector is not the scene's active one (ZELK_ReplayDirector.Current): only one enabled director per scene can "
        "play replays.";

    // These four size the buffer, when the director is created.
    float bufferSeconds = 60;
    int maxVehicles = 8;
    bool recordProps = true;  // loose bodies near the recorded vehicles
    int maxProps = 32;

    bool recordWhenNoPlayer = false;
    float propRadius = 30;  // m around each recorded vehicle
    float damageSnapshotBudgetMB = 32;

    bool openAtCurrentMoment = true;  // paused at its end; else playing from its start
    bool allowResume = true;          // live driving may go on from a moment of the replay
    int maxResumes = 0;               // 0: no limit
    bool slowMoOnCrashes = true;
    float crashSlowMoScale = 0.5f;                                    // of the speed
    float rewindSpeed = 1;                                            // times the speed, at least 1
    float autoCutMinSeconds = 3, autoCutMaxSeconds = 7;               // that the automatic camera holds a shot
    float autoHideSeconds = 3;                                        // until the panel fades out
    std::vector<engine::Ref<ZELK_CarController>> clipVehiclePrefabs;  // templates for vehicles that a clip has and the scene lacks

    static bool IsActive() { return active; }  // a replay is being shown
    static void SetIsActive(bool state) { active = state; }
    static ZELK_ReplayDirector* Current() { return current.get(); }    // null: the scene has none
    inline static engine::Event<ZELK_ReplayDirector&> OnStateChanged;  // whatever a control panel shows

    // Beginning and end

    ZELK_ReplayStartResult StartReplay();
    void StopReplay();        // the world is as it was
    bool ResumeFromReplay();  // live driving goes on from the frame shown
    ReplayState State() const { return state; }
    bool IsReplaying() const { return state == ReplayState::Replaying; }
    const std::string& LastStartMessage() const { return lastStartMessage; }  // why it was refused, or what it had to leave out

    bool CanResume() const { return IsReplaying() && allowResume && !IsPlayingClip() && ResumesRemaining() != 0; }
    int ResumesUsed() const { return resumesUsed; }
    int ResumesRemaining() const { return maxResumes <= 0 ? -1 : std::max(0, maxResumes - resumesUsed); }  // -1: no limit
    float LastResumeDiscardedSeconds() const { return lastResumeDiscardedSeconds; }
    void ResetResumeCount();

    // Controls. Outside a replay they do nothing, and what they tell is 0, -1, null or Auto.

    void SetPaused(bool pause);
    void SetPlaybackSpeed(float playbackSpeed);  // the nearest of SPEEDS
    void CyclePlaybackSpeed();
    void SetRewinding(bool rewind);
    void Seek(float seconds);  // on the timeline
    bool IsPaused() const { return paused; }
    float PlaybackSpeed() const { return speed; }
    bool IsRewinding() const { return rewinding; }
    bool IsStepping() const { return IsReplaying() && (!paused || rewinding); }
    bool IsCrashSlowMoActive() const { return IsReplaying() && crashSlowMo && !rewinding && speed >= 1; }
    float ReplayTimeScale() const;

    // The timeline, in seconds. A cut on it is where a vehicle joins the recording.

    float TimelineLength() const;
    float TimelinePosition() const;
    int ImpactCount() const;
    float ImpactTime(int index) const;
    int CutCount() const;
    float CutTime(int index) const;

    // The camera

    void SelectShot(ReplayShot shot);
    bool IsShotAvailable(ReplayShot shot) const;
    ReplayShot SelectedShot() const;
    ReplayShot ActiveShot() const;  // what Auto has chosen, or what stands in for the selected one
    void FocusNext();
    void FocusPrevious();
    int FocusSlot() const;
    ZELK_CarController* FocusVehicle() const;
    void OrbitInput(engine::Vector2 deltaPixels, float zoomDelta);
    void FreeInput(engine::Vector3 move, engine::Vector2 look);
    engine::SceneObject* CameraRig();  // carries the player's camera in the replay's own shots; made on first use
    engine::SceneObject* ExistingCameraRig() const { return cameraRig.get(); }

    // Clips

    std::unique_ptr<ZELK_ReplayClip> CaptureClip(const std::string& clipName, std::string& error);  // what a replay would show now
    bool SaveClip(const std::string& clipName, std::string& path, std::string& error);
    bool SaveClip(const std::string& clipName);  // warns when it fails
    ZELK_ReplayStartResult PlayClip(const ZELK_ReplayClip& clip);
    bool IsPlayingClip() const { return clipReel->buffer != nullptr; }
    static float ClipFrameScale(float clipStep);  // frames of the clip for each physics step

    // The recording. All four are null until the director is created; the first three are the clip's while one plays.

    ZELK_ReplayBuffer* Buffer() const { return Reeled().buffer.get(); }
    ZELK_ReplayCapture* Capture() const { return Reeled().capture.get(); }
    ZELK_ReplayPlayback* Playback() const { return Reeled().playback.get(); }
    ZELK_ReplayCameraDirector* CameraDirector() const { return cameraDirector->get(); }
    ZELK_SceneManager* CachedSceneManager() const { return sceneManager.get(); }

    float RecordedSeconds() const;
    std::int64_t CurrentFrame() const { return currentFrame; }  // that this physics step records; -1: none
    bool IsRecordingStep() const { return !IsReplaying() && currentFrame >= 0 && ActiveAndEnabled(); }
    std::int64_t ImpactFrame() const;  // that a collision belongs to now; -1: it is not recorded
    bool HasDamageSnapshotFor(const ZELK_CarController* car) const;
    bool IsParticipantPart(const engine::RigidBody* body) const;
    void CopyFrozenBodies(std::vector<engine::Ref<engine::RigidBody>>& into) const;

    // For playback, world state and camera director

    // Whoever hears of the damage that the playback does may stop the replay. That waits until the playback is done. False: it has ended.
    bool LetPlay(const std::function<void()>& playback);
    void NotifyReachedEnd() { SetPaused(true); }
    void NotifyReachedStart();
    void SetCrashSlowMo(bool slow);
    void SetStartMessage(std::string message);
    void AfterReplayDamageRestore();
    ZELK_ReplayWorldState& WorldState() const { return **worldState; }
    void ParkInterpolation(engine::RigidBody* body, bool interpolated);  // off for two steps: it would smear the body across a jump
    void FlushPendingInterpolation() { ProcessPendingInterpolation(true); }
    static float ResolveBaseFixedDeltaTime();  // s of a physics step outside the crash camera's slow motion

    void OnCreate() override;
    void OnEnable() override;
    void OnStart() override { Refresh(); }
    void OnPhysicsStep() override;
    void OnFrame() override;
    void OnLateFrame() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnPause(bool pauseStatus) override;
    void OnQuit() override { StopReplay(); }

private:
    // A recording with what writes and what reads it.
    struct Reel {
        std::shared_ptr<ZELK_ReplayBuffer> buffer;
        std::shared_ptr<ZELK_ReplayCapture> capture;
        std::shared_ptr<ZELK_ReplayPlayback> playback;
    };
    struct ParkedBody {
        engine::Ref<engine::RigidBody> body;
        std::int64_t untilStep = 0;
    };
    struct SavedAids {
        engine::Ref<ZELK_Stability> stability;
        bool ESP = false, ABS = false, TCS = false;
    };

    const Reel& Reeled() const { return IsPlayingClip() ? *clipReel : *liveReel; }
    Reel MakeReel(ZELK_ReplayBuffer buffer);
    ZELK_CarController* PlayerVehicle() const;

    void Refresh();
    void RecordStep();
    void OnReplayInput();

    ZELK_ReplayStartResult RefuseWhenBusy();  // Started: it is not
    ZELK_ReplayStartResult Fail(ZELK_ReplayStartResult result, std::string message);
    void TakeOverTime();
    void BeginReplay();
    void RollBackFailedStart();
    void PrepareEnd();
    void HandBackTime();

    void ApplyReplayTimeScale();
    void Changed() { OnStateChanged.Raise(*this); }
    void ResetReplayWheels();
    void ClearSmoke();
    void NeutraliseRewindAssists();
    void RestoreRewindAssists();
    void ProcessPendingInterpolation(bool all);
    std::int64_t SlotCutFrame(int slot) const;  // -1: it does not join within the window
    bool IsFirstCutAt(int slot) const;
    void DestroyCameraRig();

    bool PrepareClip(const ZELK_ReplayClip& clip, std::string& skipped);  // false: none of its vehicles can be shown
    std::vector<engine::Ref<ZELK_CarController>> MatchClipVehicles(const ZELK_ReplayClip& clip, std::string& skipped);
    ZELK_CarController* SpawnForClip(const ZELK_ReplayClip& clip, int vehicle);
    void EndClip();

    static void ResetStatics();
    inline static bool active = false;
    inline static engine::Ref<ZELK_ReplayDirector> current;
    inline static const engine::AtStart resetAtStart{&ResetStatics};

    engine::Transient<Reel> liveReel, clipReel;
    engine::Transient<std::shared_ptr<ZELK_ReplayWorldState>> worldState;
    engine::Transient<std::shared_ptr<ZELK_ReplayCameraDirector>> cameraDirector;
    engine::Ref<ZELK_SceneManager> sceneManager;
    engine::Ref<engine::SceneObject> cameraRig;
    ReplayState state = ReplayState::Recording;

    // Recording
    std::int64_t currentFrame = -1, lastRecordedFrame = -1;
    float recordingStepAccumulator = 0;  // s that no frame stands for yet
    double nextRefreshTime = 0;          // s, unscaled
    bool resumeCutPending = false;       // the next frame follows a gap
    std::int64_t fixedStepCounter = 0;

    // Replaying
    float savedTimeScale = 1;
    bool savedAudioPause = false;
    float speed = 1;
    bool paused = false, rewinding = false, crashSlowMo = false;
    bool ending = false;                                // a listener that stops the replay now comes too late
    bool playbackAtWork = false, stopWhenDone = false;  // see LetPlay
    bool photoModeWasActive = false;
    std::string lastStartMessage;
    int resumesUsed = 0;
    float lastResumeDiscardedSeconds = 0;
    std::vector<ParkedBody> pendingInterpolation;
    std::vector<SavedAids> rewindAssists;
    std::vector<engine::Ref<ZELK_CarController>> spawnedForClip;
};

// The director's second turn in each physics step: after the drivetrain, before the wheels.
class ZELK_ReplayLatePhase : public engine::Component {
public:
    static constexpr int kExecutionOrder = -1;

    engine::Ref<ZELK_ReplayDirector> director;

    void OnPhysicsStep() override;
};
