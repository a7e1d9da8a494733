#pragma once

// Films a replay. It borrows the player's camera, and either leaves it one of its own modes or carries it on the replay's rig.
// The automatic shot cuts like a television director: round a cycle, never to a blocked view, and in slow motion through crashes.
// All timers are unscaled, so the camera moves while the replay stands still.

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "camera/ZELK_Camera.h"
#include "engine/math/Bounds.h"
#include "engine/physics/Physics.h"
#include "replay/ZELK_ReplayDirector.h"

struct ZELK_ReplayEvent;

class ZELK_ReplayCameraDirector {
public:
    using Shot = ZELK_ReplayDirector::ReplayShot;

    static constexpr float LOOK_HEIGHT = 0.8f;  // m above a vehicle's origin
    static constexpr std::array AUTO_CYCLE{Shot::Chase, Shot::TV, Shot::Orbit, Shot::Cinematic};
    static constexpr float SLOW_MO_LEAD_SECONDS = 1.5f, SLOW_MO_TAIL_SECONDS = 1;  // before and after an impact
    static constexpr float IMPACT_FOV = 30;                                        // degrees

    // A stretch of a vehicle's path with the trackside position that sees most of it.
    struct TvSegment {
        std::int64_t startFrame = -1, endFrame = -1, anchorFrame = -1;
        bool valid = false;  // a position was found
        engine::Vector3 position;
        float score = 0;
        int clearSightlines = 0, samples = 0;  // of the path
    };
    // Of the plan that was made last.
    struct TvStatistics {
        int candidatesEvaluated = 0, noGroundColumns = 0;
        int rejectedPath = 0, rejectedInside = 0, rejectedAnchor = 0;
        int sightlinesTested = 0, sightlinesBlocked = 0;
        double planMilliseconds = 0;
    };

    explicit ZELK_ReplayCameraDirector(ZELK_ReplayDirector& director) : director(director) {}

    void Begin();  // without a player's camera, the replay is not filmed and all that follows does nothing
    void End();
    void Tick(float unscaledDeltaTime);
    void ForceCameraUpdate();  // although time stands still

    void SelectShot(Shot shot);  // refused with a warning when it is not available
    bool IsShotAvailable(Shot shot) const;
    Shot SelectedShot() const { return selectedShot; }
    Shot ActiveShot() const { return activeShot; }  // never Auto
    bool IsCrashSlowMo() const { return running && slowMo.on; }

    void FocusNext() { StepFocus(1); }
    void FocusPrevious() { StepFocus(-1); }
    int FocusSlot() const { return running ? focusSlot : -1; }
    ZELK_CarController* FocusCar() const;
    float TimelineSeconds() const { return director.TimelinePosition(); }

    void OrbitInput(engine::Vector2 deltaPixels, float zoomDelta);  // m
    void FreeInput(engine::Vector3 move, engine::Vector2 look);     // each of length 1 at most; they hold until the next call

    // For the self-checks
    float DebugOrbitAppliedDistance() const { return orbit.appliedDistance; }
    float DebugAutoHoldSeconds() const { return cycle.holdDuration; }
    int DebugAutoCutIndex() const { return cycle.cutIndex; }
    std::span<const TvSegment> DebugTvSegments() const;  // of the focused vehicle
    int DebugTvPlannedSegments() const { return static_cast<int>(DebugTvSegments().size()); }
    int DebugTvSegmentCount() const;  // the valid ones
    const TvStatistics& DebugTvStatistics() const { return tvStatistics; }

private:
    using CameraMode = ZELK_Camera::CameraMode;

    static constexpr float AUTO_RETRY_SECONDS = 0.25f;  // also: how long a shot may have lost its vehicle

    struct SavedCamera {
        CameraMode mode = CameraMode::TPS;
        engine::Ref<ZELK_CarController> target;
        engine::Ref<engine::SceneObject> parent;
    };
    struct Cycle {
        int cutIndex = 0;
        float holdElapsed = 0, holdDuration = 0, nextAttempt = 0;  // s
        float tvLostSeconds = 0;
    };
    struct Orbit {
        float yaw = 0, pitch = 15;  // degrees, as wished
        float rise = 0;             // degrees, over the vehicle
        float riseSpeed = 0;        // degrees/s
        float shownPitch = 0;       // degrees, with it
        float distance = 7;         // m, as wished
        float appliedDistance = 0;  // m, in front of what is in the way
    };
    struct Free {
        engine::Vector3 position;
        float yaw = 0, pitch = 0, fieldOfView = 60;  // degrees
        engine::Vector3 moveInput;
        engine::Vector2 lookInput;
    };
    struct Impact {
        engine::Vector3 anchor, centre;                  // m: near the contact, and of the vehicle at that moment
        float azimuth = 0, elevation = 0, distance = 0;  // degrees, degrees, m: the camera, seen from the anchor
        engine::Vector3 look;                            // m, smoothed
        float time = 0;                                  // s on the timeline
        int index = 0;                                   // among its impacts
        engine::Bounds body;                             // m, of the vehicle in its own frame
    };
    struct SlowMo {
        bool on = false;
        float start = 0, end = 0;                           // s on the timeline
        float lastTriggeredImpactTime = -engine::kNoLimit;  // each impact slows the replay once in a pass
        bool impactReady = false;                           // the impact shot has a position
        float hiddenSeconds = 0, retrySeconds = 0;
        int previousFocus = -1;  // -1: the viewer has chosen another since
        Shot previousShot = Shot::Chase;
    };
    struct TvPlan {
        bool planned = false;
        std::vector<TvSegment> segments;
    };

    ZELK_ReplayPlayback& Playback() const { return *director.Playback(); }
    static engine::Vector3 LookPoint(const ZELK_CarController& car);
    static engine::Vector3 LevelDirection(engine::Vector3 direction);
    static float HashedShare(int index);  // 0..1, the same in every replay
    bool Sees(engine::Vector3 from, engine::Vector3 to, const ZELK_CarController* subject);

    void GiveCameraBack(ZELK_Camera& camera);
    const char* UnavailableReason(Shot shot) const;
    void EnterShot(Shot shot);
    void EnterCameraMode(CameraMode mode);
    void CarryCamera();
    engine::Vector3 ChaseEstimate(const ZELK_CarController& car) const;

    void SetFocus(int slot);
    void StepFocus(int direction);
    void EnsureFocusPresent();
    void Retarget();
    bool IsPresent(int slot) const;

    // The automatic cycle
    void TickAuto(float dt);
    bool LeaveLostTvShot(float dt);  // true: it has cut
    void HoldOrCut(float dt);
    Shot NextAutoShot(Shot from, int skips) const;
    bool ShotClearFor(Shot shot);
    void CutTo(Shot shot);
    void RestartHold();

    // Shots on the rig
    void UpdateRig(float dt);
    void PoseRig(engine::Vector3 position, engine::Vector3 lookAt, float fieldOfView);
    void SetFieldOfView(float fieldOfView);
    const engine::SceneObject& Picture() const;  // where it is taken from now
    void SeedOrbit();
    void UpdateOrbit(const ZELK_CarController& car, float dt);
    float OrbitRise(const ZELK_CarController& car);
    engine::Vector3 OrbitCamera(const ZELK_CarController& car, float pitch, float& distance);
    void SeedFree();
    void UpdateFree(const ZELK_CarController* car, float dt);

    // Trackside cameras
    void AllocatePlan();
    void PlanSlot(int slot);
    TvSegment PlanSegment(int slot, std::int64_t start, std::int64_t end);
    std::int64_t AnchorFrame(int slot, std::int64_t start, std::int64_t end) const;  // -1: it is never present
    std::optional<float> FindGround(engine::Vector3 column);                         // its height
    void ScoreCandidate(TvSegment& segment, engine::Vector3 position, engine::Vector3 aim, const ZELK_CarController& subject);
    const TvSegment* CurrentSegment() const;  // of the focused vehicle; null: no valid one
    void UpdateTv(const ZELK_CarController& car);

    // Crashes
    bool TickSlowMo(float dt);  // true: it has this frame
    const ZELK_ReplayEvent& ImpactEvent(int index) const;
    bool IsImpactAhead(int index, float position) const;
    int FindUpcomingImpact(float position) const;  // -1: none
    void BeginSlowMo(int index);
    void ExtendSlowMo(float position);
    void UpdateImpactCut(float dt);
    void EndSlowMo(bool restore);
    bool SetupNearestImpact();
    bool SetupImpact(int index);
    engine::Vector3 ImpactCamera(float azimuth) const;
    bool IsOnTheWay(engine::Vector3 place, const Impact& shot, float clearance) const;  // of the vehicle, before and after that impact
    bool ImpactSeesCar();
    void UpdateImpact(const ZELK_CarController* car, float dt);

    ZELK_ReplayDirector& director;
    std::array<engine::Hit, 32> hits;  // for every cast

    bool running = false;
    engine::Ref<ZELK_Camera> playerCamera;
    engine::Ref<ZELK_CinematicCamera> cinematicCamera;
    SavedCamera saved;

    Shot selectedShot = Shot::Auto, activeShot = Shot::Chase;
    int focusSlot = -1;
    bool focusHasHood = false;
    bool retargetPending = false;  // the camera was switched off when the focus changed

    Cycle cycle;
    Orbit orbit;
    Free free;
    Impact impact;
    SlowMo slowMo;

    std::vector<TvPlan> plans;                 // by slot
    std::vector<engine::Vector3> pathSamples;  // of the segment that is being planned
    TvStatistics tvStatistics;
};
