#pragma once

#include <array>
#include <string>

#include "camera/ZELK_Camera.h"
#include "engine/core/AtStart.h"
#include "engine/physics/Physics.h"
#include "vehicle/base/ZELK_Singleton.h"

namespace engine {
struct Collision;
}

// Shows a hard impact of the player's vehicle in slow motion. During a shot the player's camera hangs below this object, and the
// time scale and the length of physics steps belong to it, until somebody else writes the time scale.
class ZELK_CrashCamera : public ZELK_Singleton<ZELK_CrashCamera> {
public:
    bool autoTrigger = true;      // collisions start shots
    float minimumDeltaV = 12;     // m/s that the impact changes the vehicle's speed by
    float retriggerCooldown = 5;  // s from one shot's start to the next; all times here are real ones
    float slowMotionScale = 0.25f;
    float minimumDuration = 1, maximumDuration = 3;        // s; between them it ends when the bodywork has settled
    float recoverDuration = 0.75f;                         // s until time runs as before
    float shotDistance = 5;                                // m from the impact, at first
    float orbitSpeed = 7;                                  // degrees/s around it, negative: to the other side
    engine::LayerMask occlusionMask = engine::kAllLayers;  // what blocks the view
    float crashFOV = 21;                                   // degrees
    float crashPitch = 0.65f;                              // of all sounds
    bool cancelOnInput = false;                            // a control that is newly pressed ends the shot

    static bool IsActive() { return active; }       // a shot runs
    static bool OwnsTimeNow() { return ownsTime; }  // until time runs as before

    bool InSequence() const { return inSequence; }
    bool IsRecoveringTime() const { return recovering; }
    float CapturedTimeScale() const { return capturedTimeScale; }
    float CapturedFixedDeltaTime() const { return capturedFixedDeltaTime; }
    const std::string& LastExitReason() const { return lastExitReason; }
    float LastDeltaV() const { return lastDeltaV; }  // m/s, of the last impact that was looked at
    engine::Vector3 AnchorPoint() const;             // the impact, carried along by the vehicle
    engine::Vector3 AnchorNormal() const;

    // False: nothing was started. An impact in N s is looked at first; the other one starts a shot if there is a view.
    bool EvaluateImpact(ZELK_CarController* zelk, float impulseMagnitude, engine::Vector3 worldPoint, engine::Vector3 worldNormal);
    bool BeginSequence(ZELK_CarController* crashSubject, engine::Vector3 worldPoint, engine::Vector3 worldNormal);
    void EndSequence();
    void EndSequenceImmediate();  // without the way back to normal time

    bool SelectShot(engine::Vector3 anchor, engine::Vector3 normal, engine::Vector3& position);
    bool IsSightlineBlocked(engine::Vector3 from, engine::Vector3 to);
    void ResetCooldownForTesting() { lastTriggerUnscaled = kLongAgo; }

    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;
    void OnQuit() override { ForceRestoreTimeImmediate(); }

private:
    static constexpr double kLongAgo = -9999;  // s

    enum Control { Throttle, Brake, Steering, Handbrake, kControls };
    using Held = std::array<bool, kControls>;

    void ZELK_Events_OnZELKCollision(ZELK_CarController& zelk, const engine::Collision& collision);
    void ZELK_Events_OnZELKDestroyed(ZELK_CarController& zelk);

    bool IsInTheOpen(engine::Vector3 place);
    void PlaceShot(engine::Vector3 position);
    void UpdateShot();
    const char* ExitReason();  // null: the shot goes on
    Held HeldControls() const;
    bool NewlyPressed();
    const engine::SceneObject* SubjectRoot() const;

    void SlowTime();
    void RestoreTime();
    void RecoverTime();
    void ForceRestoreTimeImmediate();
    bool ReleaseTimeIfChanged();  // true: somebody else has taken it over
    void WriteTimeScale(float scale);
    void LowerPitch();
    void ClearPitch();

    inline static bool active = false, ownsTime = false;
    inline static const engine::AtStart resetAtStart{[] { active = ownsTime = false; }};

    bool inSequence = false;
    engine::Ref<ZELK_CarController> subject;
    engine::Vector3 localAnchorPoint, localAnchorNormal;               // in its frame
    float shotAzimuth = 0, shotElevation = 0, shotStartDistance = 0;   // degrees, degrees, m
    double sequenceStartUnscaled = 0, lastTriggerUnscaled = kLongAgo;  // s
    ZELK_Camera::CameraMode previousCameraMode = ZELK_Camera::CameraMode::TPS;
    Held heldAtStart{};
    std::string lastExitReason;
    float lastDeltaV = 0;
    std::array<engine::Hit, 32> sightlineBuffer;

    bool timeCaptured = false, recovering = false;                // slowed down, and on the way back
    float capturedTimeScale = 1, capturedFixedDeltaTime = 0.02f;  // before the shot
    float lastWrittenTimeScale = 1, lastWrittenFixedDeltaTime = 0.02f;
    double recoverStartUnscaled = 0;  // s
    float recoverFromScale = 1;
    bool audioApplied = false;
};
