/*
 * Feeds a vehicle's motion to a TimedStageRun. ResetRun collects the gates, checks the setup and
 * arms the run only if nothing is wrong. Each physics step is then turned into one segment per
 * gate, in that gate's own frame, and the run decides which gates were passed. The event is raised
 * on the step that passes the last one.
 */
#include "challenges/timed_stage/TimedStageChallenge.h"

#include <algorithm>
#include <limits>

#include "challenges/SetUpWarning.h"
#include "engine/core/Time.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::TimedStage {

ZELK_CarController* TimedStageChallenge::Vehicle() const { return vehicle.get(); }

// The run also counts the start and finish gates. With 3 checkpoints, 0 gates give -1, raised to
// 0, and all 5 give 4, lowered to 3.
int TimedStageChallenge::CheckpointsPassed() const { return std::clamp(run.GatesPassed() - 1, 0, CheckpointCount()); }

// Setting up

void TimedStageChallenge::SetVehicle(ZELK_CarController* car) {
    vehicle = car;
    ResetRun();
}

void TimedStageChallenge::Disarm() {
    run.Reset();
    previous.reset();
}

void TimedStageChallenge::ResetRun() {
    Disarm();
    // The run counts along this copy, so changes to the public gates reach it only at the next
    // reset.
    gates.assign(1, startGate);
    gates.insert(gates.end(), checkpoints.begin(), checkpoints.end());
    gates.push_back(finishGate);
    segments.resize(gates.size());
    setupProblem = FindSetupProblem();
    if (setupProblem.empty()) run.Arm();
}

std::string TimedStageChallenge::FindSetupProblem() const {
    // Each check relies on the one before it: the host and the body are asked only of a vehicle
    // that exists.
    if (!vehicle) return "Vehicle is not assigned. Drag the ZELK vehicle from the Hierarchy to Vehicle.";
    if (!vehicle->Host().InScene()) return std::string(kTemplateVehicle);
    if (!vehicle->Rigid()) return "Vehicle has no rigid body. Assign a ZELK vehicle with one.";
    return FindGateProblem();
}

std::string TimedStageChallenge::FindGateProblem() const {
    for (auto at = gates.begin(); at != gates.end(); ++at) {
        if (!*at) {
            if (at == gates.begin()) return "Start Gate is not assigned. Assign a Timed Stage Gate to Start Gate.";
            if (at + 1 == gates.end()) return "Finish Gate is not assigned. Assign a Timed Stage Gate to Finish Gate.";
            // The start gate takes index 0, so index 2 here is element 1 of the checkpoints.
            return "Checkpoints element " + std::to_string(at - gates.begin() - 1) +
                   " is empty. Assign a Timed Stage Gate or remove the element.";
        }
        // Searches only the gates before this one; getting the current position back means that
        // there is no duplicate.
        if (std::find(gates.begin(), at, at->get()) != at)
            return "Gate '" + (*at)->Host().name +
                   "' is assigned more than once. Use each gate only once across Start Gate, Checkpoints and Finish Gate.";
    }
    return {};
}

void TimedStageChallenge::ReportSetupProblem() {
    // An unchanged problem is logged once. A solved one clears the record, so it is reported again
    // if it comes back.
    if (setupProblem == loggedProblem) return;
    loggedProblem = setupProblem;
    if (!setupProblem.empty()) WarnOfSetUp("Timed Stage Challenge", *this, setupProblem);
}

// Timing

void TimedStageChallenge::OnPhysicsStep() {
    ReportSetupProblem();
    if (State() == StageState::Idle || State() == StageState::Finished) return;
    // References can become empty during a run, and Sample dereferences the body and every gate.
    // Disarming leaves the run idle until the next ResetRun.
    if (!vehicle || !vehicle->Rigid() || !FindGateProblem().empty()) Disarm();
    else if (!ZELK::IsReplayActive()) Sample();
}

void TimedStageChallenge::Sample() {
    const RigidBody& body = *vehicle->Rigid();
    const Vector3 position = body.Position();
    for (std::size_t i = 0; i < gates.size(); ++i) {
        const TimedStageGate& gate = *gates[i];
        // Both ends use the gate's present pose, so a gate that moves past a standing car does not
        // count as crossed.
        const Vector3 from = gate.Host().PointToLocal(previous.value_or(position)), to = gate.Host().PointToLocal(position);
        segments[i] = {from.x, from.y, from.z, to.x, to.y, to.z, gate.width / 2, gate.height / 2};
    }
    // The first sample has no way behind it. An infinite distance exceeds the limit in Step, so it
    // cannot pass a gate.
    const double displacement = previous ? glm::distance(*previous, position) : std::numeric_limits<double>::infinity();
    previous = position;
    if (run.Step(Time::Delta(), displacement, glm::length(body.Velocity()), segments)) onStageFinished.Raise();
}

}
