// Where an AI driver goes, and how it gets free again. What it sees ahead: ZELK_AI_LookAhead.cpp; how it presses the pedals
// and steers: ZELK_AI_Driving.cpp.

#include "vehicle/ai/ZELK_AI.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ai/ZELK_AIDynamicObstacleAvoidance.h"
#include "vehicle/ai/ZELK_AIWaypointsContainer.h"
#include "vehicle/ai/ZELK_Waypoint.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

constexpr float kSteerSpeed = 10;  // of the axles while the AI drives: its hands are quick

constexpr float kStuckSpeed = 2;        // km/h, slower ...
constexpr float kStuckThrottle = 0.3f;  // ... with this much throttle ...
constexpr float kStuckTime = 2;         // ... for this many seconds is stuck
constexpr float kRecoveryTime = 1.5f;   // s backwards

// Below this the avoidance is ignored altogether, its brake included.
constexpr float kMinAvoidance = 0.1f;  // steering of the obstacle avoidance that counts
constexpr float kAvoidanceGain = 2;    // of its steering

}

// One step of the driver, in a fixed order: the destination comes before the gear and the pedals
// that lead there, the avoidance corrects what ComputeControls has written into inputs, and the
// finished record goes to the input module last. The methods called from here use the car without
// checking it, and rely on the test at the top.
void ZELK_AI::OnPhysicsStep() {
    ZELK_CarController* const car = CarController();
    if (!car || !car->Rigid()) return;
    ZELK_Input* const driver = car->Inputs();

    if (driver) ApplySolverSteeringLimit(*driver);
    // behaviour may simply be written from outside; the change is noticed here, one step later at
    // most.
    if (behaviour != previousBehaviour) OnBehaviorChanged();
    UpdateDestination();
    // Puts the agent back onto the vehicle, so that its path starts where the car really is.
    Agent().SetPosition(Host().Position());
    UpdateReverseGear();
    ComputeControls();
    if (checkStuck) HandleStuckVehicle();
    ApplyObstacleAvoidance();
    if (driver) driver->OverrideInputs(inputs);
}

// Life

void ZELK_AI::OnEnable() {
    ZELK_Component::OnEnable();
    ZELK_CarController* const car = CarController();
    if (!car) return;
    // Has to come before OnBehaviorChanged, which picks the first waypoint from this container.
    // Inactive containers count too.
    if (!waypointsContainer) waypointsContainer = World::Find<ZELK_AIWaypointsContainer>(Inactive::Include);
    OnBehaviorChanged();
    car->externalControl = true;
    SaveAndApplyInputSettings();
}

void ZELK_AI::OnStart() {
    Agent();
    StartRoutine(CheckNavigation());
}

void ZELK_AI::OnDisable() {
    ZELK_Component::OnDisable();
    ZELK_CarController* const car = CarController();
    if (!car) return;
    ZELK_Gearbox* const gearbox = car->Gearbox();
    // Reverse is undone only if this driver selected it; a gear chosen by somebody else stays.
    if (aiSelectedReverse && car->reversingNow && gearbox) SelectReverseGear(*gearbox, false);
    aiSelectedReverse = false;
    car->externalControl = false;
    // Whoever has acquired control of the car keeps it: the override is lifted only when there is
    // no such owner.
    if (ZELK_Input* const driver = car->Inputs(); driver && !driver->IsControlled()) driver->DisableOverrideInputs();
    RestoreInputSettings();
}

// Forgets what the control law and the stuck check have gathered over time, so that a car put
// elsewhere doesn't start with old errors. Waypoint and destination stay.
void ZELK_AI::Reload() {
    StopRecovery();
    pidIntegral = lastSpeedError = stuckTimer = 0;
    stopNow = reverseNow = false;
    currentBrakeZone = nullptr;
}

// Looks below the vehicle first, inactive objects included, and creates a child when there is
// none. Since it also switches the agent's object on, each call repairs an agent that was removed
// or deactivated.
NavigationAgent& ZELK_AI::Agent() {
    if (!_agent) _agent = Host().FindBelow<NavigationAgent>(Inactive::Include);
    if (!_agent) _agent = &Host().AddChild("Agent").Add<NavigationAgent>();
    _agent->Host().SetActive(true);
    return *_agent;
}

void ZELK_AI::SetUpForAuthoring() {
    Agent();
    cornerSpeedModel = CornerSpeedModel::Curvature;
}

Routine ZELK_AI::CheckNavigation() {
    co_await NextPhysicsStep();
    // Asks _agent and not Agent(), which would create a new one. Agent and car may both have gone
    // during the wait.
    if (!_agent || _agent->OnMesh() || !CarController()) co_return;
    Log::Warning("ZELK: the AI agent of '" + CarController()->Host().name +
                 "' is not on a navigation mesh. Bake one, or move the vehicle onto one: until then it stays where it is.");
}

// Needs a car: the callers are reached only after OnEnable or OnPhysicsStep has checked for one.
Vector3 ZELK_AI::Position() { return CarController()->Host().Position(); }

// Destinations

void ZELK_AI::OnBehaviorChanged() {
    // The recovery is stopped first; otherwise its routine would still run and write reverseNow
    // later, under the new behaviour.
    StopRecovery();
    previousBehaviour = behaviour;
    // Marks the container as indexed, so that RefreshWaypointContainer doesn't search it again in
    // the same step.
    indexedWaypointsContainer = waypointsContainer;
    stopNow = reverseNow = false;
    if (OnWaypoints()) currentWaypointIndex = GetClosestWaypoint();
}

std::span<const Ref<ZELK_Waypoint>> ZELK_AI::Waypoints() const {
    const ZELK_AIWaypointsContainer* const container = waypointsContainer.get();
    return container ? std::span(container->waypoints) : std::span<const Ref<ZELK_Waypoint>>();
}

// Notices a container exchanged at runtime. The old index means nothing in the new list, so the
// nearest waypoint is looked up afresh.
void ZELK_AI::RefreshWaypointContainer() {
    if (indexedWaypointsContainer == waypointsContainer) return;
    indexedWaypointsContainer = waypointsContainer;
    currentWaypointIndex = GetClosestWaypoint();
}

// The nearest one ahead; if all lie behind, the nearest one.
int ZELK_AI::GetClosestWaypoint() {
    const SceneObject& vehicle = CarController()->Host();
    const std::span waypoints = Waypoints();
    // Missing waypoints are skipped. If nothing is found the result is 0, which is a valid index
    // only for a list that isn't empty, so callers check that before they use it.
    int ahead = -1, anywhere = 0;
    float aheadDistance = kNoLimit, anywhereDistance = kNoLimit;
    for (int i = 0; i < std::ssize(waypoints); ++i) {
        const ZELK_Waypoint* const waypoint = waypoints[i].get();
        if (!waypoint) continue;
        const Vector3 way = waypoint->Host().Position() - vehicle.Position();
        const float distance = glm::length(way);
        if (distance < anywhereDistance) {
            anywhere = i;
            anywhereDistance = distance;
        }
        // A positive dot product means in front; a point exactly beside the car doesn't count.
        // With one waypoint 5 m behind and another 20 m ahead, the farther one is chosen, and the
        // car needn't turn round.
        if (distance < aheadDistance && glm::dot(vehicle.Forward(), way) > 0) {
            ahead = i;
            aheadDistance = distance;
        }
    }
    return ahead >= 0 ? ahead : anywhere;
}

void ZELK_AI::UpdateDestination() {
    switch (behaviour) {
        case BehaviourType::FollowWaypoints:
        case BehaviourType::RaceWaypoints: UpdateWaypointDestination(); break;
        case BehaviourType::FollowTarget: UpdateFollowTargetDestination(); break;
        case BehaviourType::ChaseTarget: UpdateChaseTargetDestination(); break;
    }
}

void ZELK_AI::UpdateWaypointDestination() {
    RefreshWaypointContainer();
    const std::span waypoints = Waypoints();
    if (!waypoints.empty()) {
        // The index may be out of range after waypoints were removed. It has to be valid before
        // PassWaypoints, which uses it unchecked.
        if (currentWaypointIndex < 0 || currentWaypointIndex >= std::ssize(waypoints)) currentWaypointIndex = GetClosestWaypoint();
        PassWaypoints(waypoints);
        if (!waypoints[currentWaypointIndex]) currentWaypointIndex = GetClosestWaypoint();
    }
    const ZELK_Waypoint* const next = waypoints.empty() ? nullptr : waypoints[currentWaypointIndex].get();
    // Null here means an empty list or one whose waypoints are all gone; without a path the agent
    // doesn't lead to an old goal.
    if (!next) Agent().ClearPath();
    else
        Agent().SetDestination(behaviour == BehaviourType::RaceWaypoints ? GetWaypointLookAheadPoint(raceLookAhead)
                                                                         : next->Host().Position());
}

// Several in one step, where they stand close.
void ZELK_AI::PassWaypoints(std::span<const Ref<ZELK_Waypoint>> waypoints) {
    // Needs a list that isn't empty and a valid index. With stopAtEnd, missing waypoints at the
    // end are cut off first, so that the last existing one is the end.
    const int count = static_cast<int>(waypoints.size());
    int last = count - 1;
    if (stopAtEnd) {
        while (last > 0 && !waypoints[last]) --last;
        currentWaypointIndex = std::min(currentWaypointIndex, last);
    }
    const Vector3 position = Position();
    // Goes round the list once at most, so it ends even when all waypoints lie within the
    // threshold. A missing waypoint counts as passed.
    for (int i = 0; i < count; ++i) {
        const ZELK_Waypoint* const waypoint = waypoints[currentWaypointIndex].get();
        if (waypoint && glm::distance(position, waypoint->Host().Position()) >= waypointReachThreshold) return;
        // At the end the index stays on the last waypoint and the car is told to stop.
        if (stopAtEnd && currentWaypointIndex >= last) {
            stopNow = true;
            return;
        }
        // Wraps round for a closed course: of 4 waypoints, index 3 is followed by 0.
        currentWaypointIndex = (currentWaypointIndex + 1) % count;
    }
}

// A point behind the target, seen in its own direction. The callers have checked that there is a
// target.
Vector3 ZELK_AI::FollowPoint() const { return target->Position() - target->Forward() * followTargetDistance; }

void ZELK_AI::UpdateFollowTargetDestination() {
    if (!target) return;
    // The distance serves twice, as the gap to the target and as the radius round the follow
    // point. With 10 m the point lies 10 m behind the target, and the car stops when it is less
    // than 10 m from that point.
    stopNow = glm::distance(Position(), FollowPoint()) < followTargetDistance;
    Agent().SetDestination(FollowPoint());
}

void ZELK_AI::UpdateChaseTargetDestination() {
    if (!target) return;
    const RigidBody* const body = target->Get<RigidBody>();
    // At least 1 m/s, so that a standing car doesn't divide by zero.
    const float speed = std::max(1.0f, CarController()->absoluteSpeed() / engine::kKphPerMps);
    // Aims where the target will be when the car gets there. Example: 30 m away at 15 m/s takes 2
    // s, so a target moving at 10 m/s is met 20 m further on, if chasePredictionTime allows 2 s. A
    // target without a rigid body is taken as standing.
    const float time = Clamp(glm::distance(Host().Position(), target->Position()) / speed, 0, chasePredictionTime);
    Agent().SetDestination(target->Position() + (body ? body->Velocity() : Vector3()) * time);
}

// Gears, and ways out

void ZELK_AI::UpdateReverseGear() {
    const ZELK_CarController& car = *CarController();
    ZELK_Gearbox* const gearbox = CarController()->Gearbox();
    // While a shift is under way nothing new is asked for; the next step tries again.
    if (!gearbox || car.shiftingNow) return;
    if (reverseNow) {
        if (car.reversingNow || car.speed > gearbox->maxSpeedToShiftReverse) return;  // the pedals brake first
        SelectReverseGear(*gearbox, true);
        aiSelectedReverse = true;
    } else if (aiSelectedReverse) {
        // Leaving reverse takes several steps: the forward gear is requested while the car still
        // reverses, and the flag falls once it doesn't. A reverse gear that this driver didn't
        // select is not touched.
        if (car.reversingNow) SelectReverseGear(*gearbox, false);
        else aiSelectedReverse = false;
    }
}

// A gearbox with a selector is moved between R and D; the others are told the gear, -1 for reverse
// and 0 for going forward again.
void ZELK_AI::SelectReverseGear(ZELK_Gearbox& gearbox, bool reverse) {
    using Selector = ZELK_Gearbox::SemiAutomaticDNRPGear;
    if (gearbox.transmissionType == ZELK_Gearbox::TransmissionType::Automatic_DNRP)
        gearbox.automaticGearSelector = reverse ? Selector::R : Selector::D;
    else gearbox.ShiftToGear(reverse ? -1 : 0);
}

void ZELK_AI::HandleStuckVehicle() {
    const ZELK_CarController& car = *CarController();
    const bool drives = car.canControl && !reverseNow && car.direction == 1 && inputs->throttleInput >= kStuckThrottle;
    // The seconds have to be in a row: a single step that is fast enough, or with too little
    // throttle, starts again from 0. With steps of 0.02 s it takes about 100 of them.
    stuckTimer = drives && car.absoluteSpeed() < kStuckSpeed ? stuckTimer + Time::Delta() : 0;
    if (stuckTimer <= kStuckTime) return;
    stuckTimer = 0;
    // Kept so that StopRecovery can end it early. While it runs, reverseNow makes drives false,
    // and the timer stays at 0.
    recoveryRoutine = StartRoutine(RecoverFromStuck());
}

Routine ZELK_AI::RecoverFromStuck() {
    // The second flag marks this reverse as the recovery's own, for StopRecovery.
    reverseNow = recoveryOwnsReverse = true;
    co_await Seconds(kRecoveryTime);
    reverseNow = recoveryOwnsReverse = false;
}

void ZELK_AI::StopRecovery() {
    recoveryRoutine.Stop();
    // Had the reverse been ordered by something other than the recovery, it would stay.
    if (recoveryOwnsReverse) reverseNow = recoveryOwnsReverse = false;
}

// The avoidance steers and brakes on top of the control law, and leaves the throttle alone.
void ZELK_AI::ApplyObstacleAvoidance() {
    if (!obstacleAvoidance) obstacleAvoidance = Host().Get<ZELK_AIDynamicObstacleAvoidance>();
    const ZELK_AIDynamicObstacleAvoidance* const avoidance = obstacleAvoidance.get();
    if (!avoidance || !avoidance->ActiveAndEnabled() || std::abs(avoidance->steerInput) < kMinAvoidance || stuckTimer >= kStuckTime) return;
    // Example: steering 0.2 and avoidance 0.3 give 0.2 + 2 * 0.3 = 0.8; with 0.5 the sum of 1.2 is
    // cut to 1. The brakes aren't added up: the stronger one counts.
    inputs->steerInput = Clamp(inputs->steerInput + kAvoidanceGain * avoidance->steerInput, -1, 1);
    inputs->brakeInput = std::max(inputs->brakeInput, avoidance->brakeInput);
}

// The input module as the AI needs it

// The wheel solver may limit the steering while the front slides: it knows best how much still helps.
void ZELK_AI::ApplySolverSteeringLimit(ZELK_Input& driver) {
    const bool solverSteered = driver.HasSolverSteeredWheels();
    // Writes while the solver steers, and once more to switch the limiter off when it no longer
    // does. After that the setting is left alone, so that a value set elsewhere holds.
    if (solverSteered || solverSteerLimitApplied) driver.steeringLimiter = solverSteered;
    solverSteerLimitApplied = solverSteered;
}

// The old values are stored before they are overwritten, for RestoreInputSettings. Without axles
// nothing is changed, the input module included, and the restoring side stops at the same test.
void ZELK_AI::SaveAndApplyInputSettings() {
    ZELK_Axles* const manager = CarController()->AxleManager();
    if (!manager) return;
    defaultSteerSpeedOfAxle.assign(manager->Axles().size(), 0);
    for (std::size_t i = 0; i < manager->Axles().size(); ++i)
        if (ZELK_Axle* const axle = manager->Axles()[i].get()) defaultSteerSpeedOfAxle[i] = std::exchange(axle->steerSpeed, kSteerSpeed);

    ZELK_Input* const driver = CarController()->Inputs();
    if (!driver) return;
    // Filled by position, so the order has to match the fields of the struct.
    defaultInputStates = {driver->autoReverse, driver->inverseThrottleBrakeOnReverse, driver->counterSteering, driver->steeringLimiter};
    driver->autoReverse = driver->counterSteering = driver->steeringLimiter = false;
    driver->inverseThrottleBrakeOnReverse = true;
    // Comes after the limiter was switched off, since it may switch it on again for wheels steered
    // by the solver.
    ApplySolverSteeringLimit(*driver);
}

void ZELK_AI::RestoreInputSettings() {
    ZELK_Axles* const manager = CarController()->AxleManager();
    if (!manager) return;
    // The speeds are matched by index. The smaller of the two counts keeps the loop within both
    // lists if axles were added or removed meanwhile.
    for (std::size_t i = 0; i < std::min(defaultSteerSpeedOfAxle.size(), manager->Axles().size()); ++i)
        if (ZELK_Axle* const axle = manager->Axles()[i].get()) axle->steerSpeed = defaultSteerSpeedOfAxle[i];

    ZELK_Input* const driver = CarController()->Inputs();
    if (!driver || !defaultInputStates) return;
    driver->autoReverse = defaultInputStates->autoReverse;
    driver->inverseThrottleBrakeOnReverse = defaultInputStates->inverseThrottleBrakeOnReverse;
    driver->counterSteering = defaultInputStates->counterSteering;
    driver->steeringLimiter = defaultInputStates->steeringLimiter;
}

// A preset chosen while the AI drives goes into the stored values, not the live ones: the AI keeps
// its own settings, and the preset shows when they are restored. A stored speed of 7 with a range
// of 1 to 5 becomes 5.
void ZELK_AI::ApplyBehaviorToSavedDefaults(const ZELK_Settings::BehaviorType& behavior) {
    if (defaultInputStates) {
        defaultInputStates->counterSteering = behavior.counterSteering;
        defaultInputStates->steeringLimiter = behavior.limitSteering;
    }
    for (float& speed : defaultSteerSpeedOfAxle) speed = Clamp(speed, behavior.steeringSpeedMinimum, behavior.steeringSpeedMaximum);
}
