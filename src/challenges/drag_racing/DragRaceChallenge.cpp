/*
 * Measures a car's place in its lane on physics steps and passes it to a run object, whose state
 * then drives the gearbox, the distance shown and the finish event. Nothing is measured until the
 * driver touches a pedal, nor during a replay. A retry, a lane change, another vehicle or a sudden
 * jump in position all end in ResetRun, which builds a new run. The gearbox and assist settings
 * are saved before they are overridden, and are put back when the component is disabled or the
 * vehicle replaced.
 */
#include "challenges/drag_racing/DragRaceChallenge.h"

#include "challenges/SetUpWarning.h"
#include "engine/core/Time.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Stability.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::DragRacing {

using enum DragRaceState;

namespace {

constexpr std::string_view kLabel = "Drag Race Challenge";
constexpr std::string_view kNoStartLine =
    "Start Line is not assigned. Assign the pose object at the front of the lane A staging box, with its blue Z axis toward the finish.";

constexpr float kArmingPedal = 0.1f;
constexpr float kTeleport = 3;      // m in a step beyond what the speed explains
constexpr float kLeastBox = 0.25f;  // m

}

// The pose serves Retry when a lane has no spawn object. It is not taken while lane B is in use,
// as the car may then stand in the wrong lane.
void DragRaceChallenge::OnEnable() {
    if (ActiveLane() == 0) RememberStartingPose();
    ResetRun();
    // The two negations differ when exactly one of the references is set. HasSecondLane is false
    // in that case, so the challenge goes on with lane A alone.
    if (!secondStartLine != !secondRetrySpawn)
        WarnOfSetUp(kLabel, *this, "Lane B needs both Second Start Line and Second Retry Spawn. Assign both, or clear both for one lane.");
}

void DragRaceChallenge::OnPhysicsStep() {
    if (!CheckSetUp() || !vehicle->Rigid() || !run) return;
    // Forgetting the position keeps the first step after a replay from being taken for a jump.
    if (ZELK::IsReplayActive()) return previousPosition.reset();
    ApplyVehicleRules();
    if (!ArmLights()) return previousPosition.reset();
    Measure();
}

// Once set, lightsArmed holds until ResetRun, so the driver may let go of the pedal again. Either
// pedal will do, but only while the car can be controlled.
bool DragRaceChallenge::ArmLights() {
    if (vehicle->canControl && std::max(vehicle->throttleInput_P, vehicle->handbrakeInput_P) >= kArmingPedal) lightsArmed = true;
    return lightsArmed;
}

void DragRaceChallenge::Measure() {
    const Vector3 position = vehicle->Rigid()->Position();
    const float speed = glm::length(vehicle->Rigid()->Velocity());
    // At 50 m/s and a step of 0.02 s the speed explains 1 m, so a move of more than 4 m counts as
    // a teleport and starts a new run. The lights then have to be armed anew.
    if (previousPosition && glm::distance(position, *previousPosition) > speed * Time::Delta() + kTeleport) ResetRun();
    previousPosition = position;

    const SceneObject& start = ActiveLane() == 1 ? *secondStartLine : *startLine;
    const Vector3 offset = position - start.Position();
    // The offset is projected on the line's own axes. A car 0.5 m behind the line and 1 m to its
    // right gives a distance of -0.5 and a sideways offset of 1.
    const float distance = glm::dot(offset, start.Forward());
    const DragRaceState before = State();
    run->Advance(distance, glm::dot(offset, start.Right()), speed, Time::Delta());

    HoldNeutral(State() == Countdown || State() == FalseStart);
    if (State() == Racing) distanceMeters = Clamp(distance, 0, LaneLength());
    // The state from before Advance is compared, so the event is raised only on the step that
    // reaches the finish.
    if (State() != Finished || before == Finished) return;
    // The last value from Racing falls short of the line by up to a step's travel; this makes the
    // progress exactly 1 before listeners are called.
    distanceMeters = LaneLength();
    onRaceFinished.Raise();
}

// Set-up

ZELK_CarController* DragRaceChallenge::Vehicle() const { return vehicle.get(); }

// The old car gets its settings back first. That also clears the gearbox and stability references,
// without which the new car's would never be fetched.
void DragRaceChallenge::SetVehicle(ZELK_CarController* car) {
    if (car == vehicle.get()) return;
    ReleaseVehicleRules();
    vehicle = car;
    activeLane = 0;
    RememberStartingPose();
    ResetRun();
}

bool DragRaceChallenge::HasSceneVehicle() const { return vehicle && vehicle->Host().InScene(); }

std::string_view DragRaceChallenge::SetupProblem() const {
    return !vehicle ? kNoVehicle : !HasSceneVehicle() ? kTemplateVehicle : !startLine ? kNoStartLine : std::string_view();
}

// Warns when the problem changes, not on every step. A solved problem clears loggedProblem, so it
// is reported again if it returns.
bool DragRaceChallenge::CheckSetUp() {
    const std::string_view problem = SetupProblem();
    if (problem != loggedProblem && !problem.empty()) WarnOfSetUp(kLabel, *this, problem);
    loggedProblem = problem;
    return problem.empty();
}

// Another run

bool DragRaceChallenge::CanSwitchLane() const { return HasSecondLane() && IsConfigured() && State() != Racing && !ZELK::IsReplayActive(); }

// Choosing the current lane succeeds without a restart. Otherwise activeLane has to change before
// Retry, which picks the spawn by it.
bool DragRaceChallenge::SelectLane(int lane) {
    if (lane != 0 && !(lane == 1 && HasSecondLane())) return false;
    if (lane == ActiveLane()) return true;
    if (!CanSwitchLane()) return false;
    activeLane = lane;
    Retry();
    return true;
}

void DragRaceChallenge::Retry() {
    if (ZELK::IsReplayActive()) return;
    if (HasSceneVehicle()) {
        const SceneObject* const spawn = (ActiveLane() == 1 ? secondRetrySpawn : retrySpawn).get();
        ZELK::Transport(vehicle.get(), spawn ? spawn->Position() : initialPosition, spawn ? spawn->Rotation() : initialRotation, true);
        // If neutral is held, ResetRun lets go of it and sets the gear on the way. If not,
        // HoldNeutral would return early, so the gear is set here.
        if (!holdingNeutral) SetLaunchGear();
    }
    ResetRun();
}

void DragRaceChallenge::ResetRun() {
    HoldNeutral(false);
    // The lane's measures are read only here, so a change to them counts from the next run. A
    // staging depth of 0.1 is raised to 0.25.
    run.emplace(LaneLength(), std::max(kLeastBox, laneHalfWidth), std::max(kLeastBox, stagingDepth), CountdownSeconds());
    distanceMeters = 0;
    previousPosition.reset();
    lightsArmed = false;
}

void DragRaceChallenge::RememberStartingPose() {
    if (!vehicle) return;
    initialPosition = vehicle->Host().Position();
    initialRotation = vehicle->Host().Rotation();
}

// The car as the race wants it

void DragRaceChallenge::ApplyVehicleRules() {
    ForceManualGearbox();
    if (presetApplied) SwitchOffAssists();  // before, they would be found as the template has them
    presetApplied = vehicle->ActiveAndEnabled();
}

// The settings are saved only when the gearbox is first fetched; saving them later would record
// the overrides as the originals. The overrides themselves are written again on each call.
void DragRaceChallenge::ForceManualGearbox() {
    if (!raceGearbox) {
        raceGearbox = vehicle->Gearbox();
        if (!raceGearbox) return;
        originalGearbox = {raceGearbox->transmissionType, raceGearbox->forceToNGear, raceGearbox->forceToRGear};
    }
    raceGearbox->transmissionType = ZELK_Gearbox::TransmissionType::Manual;
    raceGearbox->forceToNGear = holdingNeutral;
    raceGearbox->forceToRGear = false;
}

void DragRaceChallenge::SwitchOffAssists() {
    if (!raceStability) {
        raceStability = vehicle->Stability();
        if (!raceStability) return;
        originalAssists = {raceStability->ABS, raceStability->ESP, raceStability->TCS};
    }
    raceStability->ABS = raceStability->ESP = raceStability->TCS = false;
}

// Letting go of neutral comes first, since it writes forceToNGear and needs raceGearbox; the
// originals have to be the last values written. With the references cleared, the next use saves
// the settings afresh.
void DragRaceChallenge::ReleaseVehicleRules() {
    HoldNeutral(false);
    if (raceGearbox) {
        raceGearbox->transmissionType = originalGearbox.transmissionType;
        raceGearbox->forceToNGear = originalGearbox.forceToNGear;
        raceGearbox->forceToRGear = originalGearbox.forceToRGear;
    }
    if (raceStability) {
        raceStability->ABS = originalAssists.ABS;
        raceStability->ESP = originalAssists.ESP;
        raceStability->TCS = originalAssists.TCS;
    }
    raceGearbox = nullptr;
    raceStability = nullptr;
    presetApplied = false;
}

void DragRaceChallenge::HoldNeutral(bool hold) {
    if (hold == holdingNeutral) return;
    holdingNeutral = hold;
    SetLaunchGear();
}

// Does nothing until ForceManualGearbox has found a gearbox. During a replay the gear is left
// alone, although holdingNeutral may still change.
void DragRaceChallenge::SetLaunchGear() {
    if (!raceGearbox || ZELK::IsReplayActive()) return;
    raceGearbox->Reload();
    raceGearbox->forceToNGear = holdingNeutral;
    raceGearbox->currentGearState.gearState = holdingNeutral ? ZELK_Gearbox::GearState::Neutral : ZELK_Gearbox::GearState::InForwardGear;
}

}
