#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/core/Ref.h"
#include "engine/core/Shared.h"
#include "engine/math/Vector.h"
#include "input/ZELK_Inputs.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
class NavigationAgent;
}

class ZELK_AIBrakeZone;
class ZELK_AIDynamicObstacleAvoidance;
class ZELK_AIWaypointsContainer;
struct ZELK_BehaviorType;
class ZELK_Gearbox;
class ZELK_Input;
class ZELK_Waypoint;

// What an AI driver must still know when it drives on after a replay
struct ZELK_AIMemory {
    float pidIntegral = 0, lastSpeedError = 0;  // km/h s, km/h
    bool aiSelectedReverse = false;             // the reverse gear comes from here
};

// Drives a vehicle without a player: along waypoints, or after another object. In each physics step it chooses where to go,
// presses the pedals and turns the wheel, and hands that to the vehicle's input module as a player would.
class ZELK_AI : public ZELK_Component, public ZELK_AIMemory {
public:
    static constexpr int kExecutionOrder = -11;

    enum class BehaviourType { FollowWaypoints, RaceWaypoints, FollowTarget, ChaseTarget };

    struct Grip {
        float lateral, longitudinal;  // force / load
    };

    // How the radius of a bend is read from three points of the path. Legacy takes a straight for a tight bend; it drives
    // the paths whose points were placed for it.
    enum class CornerSpeedModel { Legacy, Curvature };

    // Where to
    BehaviourType behaviour = BehaviourType::RaceWaypoints;
    engine::Ref<ZELK_AIWaypointsContainer> waypointsContainer;  // the scene's first one when empty
    int currentWaypointIndex = 0;                               // that it drives to
    float waypointReachThreshold = 25;                          // m, a nearer waypoint is behind it
    bool stopAtEnd = false;                                     // at the last waypoint; else it goes round
    engine::Ref<engine::SceneObject> target;                    // for FollowTarget and ChaseTarget
    float followTargetDistance = 5;                             // m behind the target
    float chasePredictionTime = 1;                              // s that it looks ahead of the target's way at most

    // How fast
    CornerSpeedModel cornerSpeedModel = CornerSpeedModel::Legacy;
    float roadGrip = 1.1f;                    // friction that it counts on while no wheel reports any
    float agressiveness = 2;                  // 0..3
    float maxThrottle = 1, maxBrake = 1;      // 0..1
    float kp = 0.2f, ki = 0.01f, kd = 0.02f;  // of the speed controller, per km/h
    float brakeFeedForwardFactor = 0.25f;     // 0..1, additional brake at twice the target speed

    // How it steers
    float steerSensitivity = 3;     // steering per radian to the point that it aims at
    float minLookAhead = 5;         // m to that point ...
    float lookAheadPerKph = 0.25f;  // ... and more with speed, m per km/h
    float raceLookAhead = 36;       // m along the path to the destination in RaceWaypoints

    // Requests
    bool stopNow = false;     // brakes and holds
    bool reverseNow = false;  // brakes, then drives backwards
    bool checkStuck = true;   // backs off when it cannot move on

    engine::Shared<ZELK_Inputs> inputs;                              // what it does
    engine::Ref<ZELK_AIDynamicObstacleAvoidance> obstacleAvoidance;  // of the same object

    void Stop() { stopNow = true; }
    void Resume() { stopNow = false; }
    bool ScriptReverse() const { return reverseNow && !recoveryOwnsReverse; }  // asked for by others

    void EnteredBrakeZone(engine::Ref<ZELK_AIBrakeZone> zone) { currentBrakeZone = zone; }
    void ExitedBrakeZone() { currentBrakeZone = nullptr; }

    engine::NavigationAgent& Agent();  // plans the ways; made when there is none

    // A preset that came while the AI drives: it holds once the AI is switched off.
    void ApplyBehaviorToSavedDefaults(const ZELK_BehaviorType& behavior);

    void SetUpForAuthoring();  // an agent, and corner speeds by curvature

    void Reload() override;
    void OnEnable() override;
    void OnStart() override;
    void OnPhysicsStep() override;
    void OnDisable() override;

private:
    struct InputStates {
        bool autoReverse, inverseThrottleBrakeOnReverse, counterSteering, steeringLimiter;
    };

    bool OnWaypoints() const { return behaviour < BehaviourType::FollowTarget; }
    engine::Vector3 Position();  // m, of the vehicle

    // Destinations
    void OnBehaviorChanged();
    std::span<const engine::Ref<ZELK_Waypoint>> Waypoints() const;  // empty without a container
    void RefreshWaypointContainer();
    int GetClosestWaypoint();
    void UpdateDestination();
    void UpdateWaypointDestination();
    void PassWaypoints(std::span<const engine::Ref<ZELK_Waypoint>> waypoints);
    engine::Vector3 FollowPoint() const;  // behind the target
    void UpdateFollowTargetDestination();
    void UpdateChaseTargetDestination();

    // Gears, and ways out
    void UpdateReverseGear();
    static void SelectReverseGear(ZELK_Gearbox& gearbox, bool reverse);
    void HandleStuckVehicle();
    engine::Routine RecoverFromStuck();
    void StopRecovery();
    void ApplyObstacleAvoidance();

    // Pedals and steering, in ZELK_AI_Driving.cpp
    void ComputeControls();
    void DriveForwards();
    void DriveBackwards();
    float ControlSpeed(float targetSpeed, float v);
    Grip GetGroundedGrip();
    float GetSpeedLimit(Grip grip);

    // The way ahead and the speed that it allows, in ZELK_AI_LookAhead.cpp
    engine::Vector3 GetSteeringLookAheadPoint(float distance);
    engine::Vector3 GetWaypointLookAheadPoint(float distance);
    engine::Vector3 GetPathLookAheadPoint(float distance);
    engine::Vector3 StraightAhead(float distance);
    int RefreshCornersBuffer();
    float GetSolverSpeedAhead(float scanDistance, Grip grip);
    float GetRadiusAtPoint(float& travelled, engine::Vector3 before, engine::Vector3 at, engine::Vector3 after) const;

    // The input module as the AI needs it
    void ApplySolverSteeringLimit(ZELK_Input& driver);
    void SaveAndApplyInputSettings();
    void RestoreInputSettings();
    engine::Routine CheckNavigation();

    engine::Ref<engine::NavigationAgent> _agent;
    engine::Ref<ZELK_AIWaypointsContainer> indexedWaypointsContainer;  // that currentWaypointIndex counts in
    BehaviourType previousBehaviour = BehaviourType::FollowWaypoints;
    engine::Ref<ZELK_AIBrakeZone> currentBrakeZone;

    std::vector<engine::Vector3> cornersBuffer = std::vector<engine::Vector3>(16);  // of the agent's path; it only grows
    int cornersCount = 0;

    float stuckTimer = 0;  // s
    engine::RoutineHandle recoveryRoutine;
    bool recoveryOwnsReverse = false;  // reverseNow comes from the recovery

    std::vector<float> defaultSteerSpeedOfAxle;  // what the car returns to
    std::optional<InputStates> defaultInputStates;
    bool solverSteerLimitApplied = false;
};
