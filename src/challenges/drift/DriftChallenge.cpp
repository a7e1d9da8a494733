/*
 * Feeds a vehicle's motion to a timed drift run and keeps the best result of the course. StartRun
 * checks the setup, takes the vehicle's body and hands the settings to the run; OnPhysicsStep then
 * advances it until the time is up, records the best and raises onRunFinished. If the vehicle, its
 * body or valid limits go missing midway, the run is reset without a result.
 */
#include "challenges/drift/DriftChallenge.h"

#include <algorithm>
#include <limits>

#include "challenges/SetUpWarning.h"
#include "engine/core/Preferences.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::Drift {

ZELK_CarController* DriftChallenge::Vehicle() const { return vehicle.get(); }

// The limit is applied as a double, since casting a float beyond the range of int is undefined.
int DriftChallenge::ScorePoints() const { return static_cast<int>(std::min<double>(std::numeric_limits<int>::max(), Score())); }

// The run

void DriftChallenge::SetVehicle(ZELK_CarController* car) {
    vehicle = car;
    ResetRun();
}

void DriftChallenge::OnStart() {
    ResetRun();
    LoadBestScore();
    if (startOnPlay) StartRun();
}

void DriftChallenge::ResetRun() {
    body = nullptr;
    finished = newPersonalBest = false;
    ++runVersion;
    // Puts the full duration on the clock of the idle run, or 0 if there are no usable limits.
    run.Reset(settings && settings->HasValidLimits() ? settings->duration : 0);
}

void DriftChallenge::StartRun() {
    // Both calls precede the setup check, so a start that fails still clears the last run and
    // brings up the best of the current course.
    ResetRun();
    LoadBestScore();
    if (const std::string problem = SetupProblem(); !problem.empty()) return WarnOfSetUp("Drift Challenge", *this, problem);
    body = vehicle->Rigid();
    run.Start(settings->duration, settings->pointsPerSecond, settings->comboStep, settings->maxCombo, settings->comboInterval,
              settings->comboGrace);
}

std::string DriftChallenge::SetupProblem() const {
    if (!vehicle) return "Vehicle is not assigned. Drag the ZELK vehicle from the Hierarchy to Vehicle.";
    if (!vehicle->Host().InScene()) return std::string(kTemplateVehicle);
    if (!vehicle->Rigid()) return "Vehicle has no rigid body. Assign a ZELK vehicle with one.";
    if (!settings) return "Settings is not assigned. Assign a Drift Settings asset, for example Drift Pilot Settings.";
    if (!settings->HasValidLimits() || !settings->HasValidScoring())
        return "Settings '" + settings->name + "' has invalid values. Set Maximum Angle above Minimum Angle and use finite values.";
    return {};
}

void DriftChallenge::OnPhysicsStep() {
    if (!IsRunning()) return;
    if (!vehicle || !body || !settings || !settings->HasValidLimits()) return ResetRun();
    // The run's clock stands still during a replay, and the replayed motion earns nothing.
    if (ZELK::IsReplayActive()) return;

    const Vector3 velocity = vehicle->Host().DirectionToLocal(body->Velocity());
    run.Step(velocity.x, velocity.z, vehicle->IsGrounded(), Time::Delta(), settings->minimumSpeedKph, settings->minimumAngle,
             settings->maximumAngle);
    finished = !IsRunning();
    if (!finished) return;
    // Recorded before the event, so that listeners already find the new best and its flag.
    RecordBestScore();
    onRunFinished.Raise();
}

// The personal best

void DriftChallenge::LoadBestScore() {
    const std::string_view course = settings ? Trim(settings->personalBestId) : std::string_view();
    const std::string key = course.empty() ? std::string() : std::string(PrefsPrefix).append(course);
    // Another course drops the best in memory. With the same key it survives, even if it could not
    // be saved.
    if (std::exchange(bestScoreKey, key) != key) bestScore = 0;
    CatchUpWithStoredBest();
}

void DriftChallenge::CatchUpWithStoredBest() {
    if (!bestScoreKey.empty()) bestScore = std::max(bestScore, Preferences::Int(bestScoreKey));
}

void DriftChallenge::RecordBestScore() {
    // Storage is read again first, so that a lower score does not replace a higher one stored
    // since the run began.
    CatchUpWithStoredBest();
    if (ScorePoints() <= bestScore) return;
    bestScore = ScorePoints();
    newPersonalBest = true;
    if (bestScoreKey.empty()) return;
    try {
        Preferences::SetInt(bestScoreKey, bestScore);
        Preferences::Save();
    } catch (const PreferencesError& error) {
        Log::Warning(std::string("Could not save the Drift personal best. ") + error.what());
    }
}

}
