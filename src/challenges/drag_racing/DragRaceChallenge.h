#pragma once

#include <algorithm>
#include <optional>
#include <string_view>

#include "challenges/drag_racing/DragRaceRun.h"
#include "engine/core/Component.h"
#include "engine/core/WiredEvent.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

class ZELK_CarController;
class ZELK_Stability;

namespace QuorvanGames::Wendmoor::DragRacing {

// Times a car over a straight lane from a standing start. While it is enabled, the car has a manual gearbox and no aids.
class DragRaceChallenge : public engine::Component {
public:
    static constexpr int kExecutionOrder = -6;  // after the driver's wishes are known, before the gearbox acts

    engine::Ref<engine::SceneObject> startLine;                          // of lane A: at the front of the staging box, facing the finish
    engine::Ref<engine::SceneObject> retrySpawn;                         // empty: where the vehicle first stood
    engine::Ref<engine::SceneObject> secondStartLine, secondRetrySpawn;  // of lane B; both or none
    float laneLength = 400, laneHalfWidth = 2.5f;                        // m
    float stagingDepth = 1.2f;                                           // m behind the start line
    float countdownSeconds = 3;                                          // from staging to green
    engine::WiredEvent<> onRaceFinished;

    ZELK_CarController* Vehicle() const;
    void SetVehicle(ZELK_CarController* car);  // it starts anew in lane A, from where it stands

    DragRaceState State() const { return run ? run->State() : DragRaceState::Staging; }
    double ReactionSeconds() const { return run ? run->ReactionSeconds() : 0; }
    double ElapsedSeconds() const { return run ? run->ElapsedSeconds() : 0; }
    double FinishSpeedKph() const { return run ? run->FinishSpeedKph() : 0; }
    double CountdownRemaining() const { return run ? run->CountdownRemaining() : 0; }
    float CountdownSeconds() const { return std::max(0.1f, countdownSeconds); }
    float LaneLength() const { return std::max(1.0f, laneLength); }
    float DistanceMeters() const { return distanceMeters; }
    float Progress01() const { return distanceMeters / LaneLength(); }
    bool IsWaitingForDriver() const { return !lightsArmed; }  // to touch throttle or handbrake

    bool HasSceneVehicle() const;
    std::string_view SetupProblem() const;  // empty: none
    bool IsConfigured() const { return SetupProblem().empty(); }

    // 0: lane A, 1: lane B
    bool HasSecondLane() const { return secondStartLine && secondRetrySpawn; }
    int ActiveLane() const { return activeLane == 1 && HasSecondLane() ? 1 : 0; }
    bool CanSwitchLane() const;
    bool SelectLane(int lane);  // false: not now, or no such lane
    void SwitchLane() { SelectLane(1 - ActiveLane()); }

    void Retry();

    void OnEnable() override;
    void OnPhysicsStep() override;
    void OnDisable() override { ReleaseVehicleRules(); }

private:
    bool CheckSetUp();
    bool ArmLights();
    void Measure();
    void ResetRun();
    void RememberStartingPose();

    void ApplyVehicleRules();
    void ForceManualGearbox();
    void SwitchOffAssists();
    void ReleaseVehicleRules();
    void HoldNeutral(bool hold);
    void SetLaunchGear();

    engine::Ref<ZELK_CarController> vehicle;
    std::optional<DragRaceRun> run;
    engine::Vector3 initialPosition;
    engine::Quaternion initialRotation;
    std::optional<engine::Vector3> previousPosition;
    float distanceMeters = 0;
    int activeLane = 0;
    std::string_view loggedProblem;
    bool lightsArmed = false, holdingNeutral = false;

    // What is overridden, and how it was found
    engine::Ref<ZELK_Gearbox> raceGearbox;
    engine::Ref<ZELK_Stability> raceStability;
    struct {
        ZELK_Gearbox::TransmissionType transmissionType;
        bool forceToNGear, forceToRGear;
    } originalGearbox{};
    struct {
        bool ABS, ESP, TCS;
    } originalAssists{};
    bool presetApplied = false;  // a car gets it at the end of its first step
};

}
