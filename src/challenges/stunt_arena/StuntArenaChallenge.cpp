/*
 * Judges jumps from ramps, step by step. Wheels on a matching take-off arm a ramp; once no wheel
 * touches the ground the armed ramp becomes the active one and air time adds up; the next touch of
 * the ground ends the jump and has it judged. A landed jump scores its ramp, which then no longer
 * arms, while a failed one leaves it open for another try. Replays, a missing vehicle or a sudden
 * change of place break the attempt off.
 */
#include "challenges/stunt_arena/StuntArenaChallenge.h"

#include <algorithm>

#include "challenges/SetUpWarning.h"
#include "engine/core/Time.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::StuntArena {

constexpr std::string_view kLabel = "Stunt Arena Challenge";

// Setting up

ZELK_CarController* StuntArenaChallenge::Vehicle() const { return vehicle.get(); }

void StuntArenaChallenge::SetVehicle(ZELK_CarController* car) {
    // The same car again leaves the run as it is, score included.
    if (car == vehicle.get()) return;
    vehicle = car;
    BeginWithVehicle();
}

void StuntArenaChallenge::BeginWithVehicle() {
    // A missing vehicle is passed over here; OnPhysicsStep warns of it.
    CheckVehicle(false);
    CaptureStartPose();
    ResetRun();
}

// Score and scored ramps stay. A jump under way is dropped without being recorded as interrupted.
void StuntArenaChallenge::OnDisable() {
    ClearAttempt();
    previousPosition.reset();
}

void StuntArenaChallenge::CaptureStartPose() {
    // Without a body the pose captured earlier is kept.
    if (!vehicle || !vehicle->Rigid()) return;
    startPosition = vehicle->Rigid()->Position();
    startRotation = vehicle->Rigid()->Rotation();
}

void StuntArenaChallenge::ResetRun() {
    ClearAttempt();
    previousPosition.reset();
    scoredRamps.clear();
    // A ramp scores at most once, so the list does not outgrow this.
    scoredRamps.reserve(ramps.size());
    score = 0;
    last = {};
    configured = ValidateRamps();
}

void StuntArenaChallenge::Retry() {
    if (ZELK::IsReplayActive()) return;
    // Comes before the vehicle is checked, so the run starts afresh even if there is nothing to
    // move. It also forgets the previous position, so the transport does not pass for a sudden
    // move.
    ResetRun();
    if (!vehicle || !vehicle->Host().InScene() || !vehicle->Rigid()) return;
    if (retryPose) ZELK::Transport(vehicle.get(), retryPose->Position(), retryPose->Rotation(), true);
    else ZELK::Transport(vehicle.get(), startPosition, startRotation, true);
}

void StuntArenaChallenge::CheckVehicle(bool warnWhenEmpty) const {
    if (vehicle && !vehicle->Host().InScene() && Host().InScene())  // nothing is in a scene while it is being built
        WarnOfSetUp(kLabel, *this, kTemplateVehicle);
    if (!vehicle && warnWhenEmpty) WarnOfSetUp(kLabel, *this, kNoVehicle);
}

// Stops at the first problem. A missing element has to be ruled out before the ramp is asked for
// its own problem. A clean pass forgets the logged text, so the same problem would be logged again
// later.
bool StuntArenaChallenge::ValidateRamps() {
    if (ramps.empty()) return RampProblem(kLabel, *this, "Ramps is empty. Add the Stunt Ramp of each ramp to Ramps.");
    for (auto at = ramps.begin(); at != ramps.end(); ++at) {
        const std::string element = "Ramps element " + std::to_string(at - ramps.begin());
        const StuntRamp* ramp = at->get();
        if (!ramp) return RampProblem(kLabel, *this, element + " is empty. Drag a Stunt Ramp object into it or remove the element.");
        if (const std::string_view problem = ramp->SetupProblem(); !problem.empty()) return RampProblem("Stunt Ramp", *ramp, problem);
        if (std::find(ramps.begin(), at, ramp) != at)
            return RampProblem(kLabel, *this, element + " repeats '" + ramp->Host().name + "'. Assign each ramp once.");
    }
    loggedRampProblem.clear();
    return true;
}

// Returns false so that ValidateRamps can report and fail in one statement. Only a text that
// differs from the last one is logged.
bool StuntArenaChallenge::RampProblem(std::string_view label, const Component& context, std::string_view problem) {
    std::string message = SetUpMessage(label, context, problem);
    if (message != loggedRampProblem) Log::Warning(message);
    loggedRampProblem = std::move(message);
    return false;
}

// Judging

bool StuntArenaChallenge::HasScored(const StuntRamp& ramp) const {
    return std::find(scoredRamps.begin(), scoredRamps.end(), &ramp) != scoredRamps.end();
}

void StuntArenaChallenge::OnPhysicsStep() {
    if (!std::exchange(vehicleChecked, true) && !vehicle) CheckVehicle(true);
    if (!configured || IsComplete()) return;
    if (!vehicle || !vehicle->ActiveAndEnabled() || !vehicle->Rigid() || ZELK::IsReplayActive()) {
        // The car may be elsewhere when judging resumes, and that first step must not be measured
        // against the old place.
        previousPosition.reset();
        return InterruptAttempt();
    }
    const RigidBody& body = *vehicle->Rigid();
    if (currentAirTime > 0 && (!activeRamp || !activeRamp->ActiveAndEnabled())) InterruptAttempt();
    if (WasMoved(body)) InterruptAttempt();

    const Footing footing = ReadWheels(body);
    // Without a live wheel, no contact does not mean that the car is in the air.
    if (!footing.anyLiveWheel) return InterruptAttempt();
    if (!footing.grounded) return Fly();
    // Replaced in each step on the ground, also by nothing: a car that leaves the take-off and
    // rolls on is no longer armed. In the landing step ReadWheels seeks no take-off, so this is
    // empty.
    armedRamp = footing.takeoff;
    if (activeRamp) FinishJump(body.Position(), body.Rotation(), footing.onOtherSurface);
}

// Since the last step, and further than it can have driven.
bool StuntArenaChallenge::WasMoved(const RigidBody& body) {
    constexpr float kSlack = 2;  // m
    const std::optional<Vector3> before = std::exchange(previousPosition, body.Position());
    // At 20 m/s and steps of 0.02 s the limit is 2 + 0.8 = 2.8 m. The first step after a reset has
    // nothing to compare with and is no move.
    return before && glm::distance(*before, body.Position()) > kSlack + 2 * glm::length(body.Velocity()) * Time::Delta();
}

StuntArenaChallenge::Footing StuntArenaChallenge::ReadWheels(const RigidBody& body) const {
    const Vector3 heading = body.Rotation() * kForward;
    Footing footing;
    for (const auto& wheel : vehicle->AllWheelColliders()) {
        if (!wheel || !wheel->ActiveAndEnabled() || !wheel->IsLive()) continue;
        footing.anyLiveWheel = true;
        ZELK_WheelHit hit;
        if (!wheel->GetGroundHit(hit)) continue;
        footing.grounded = true;
        // In a jump, a single wheel off the landing surface is enough to spoil it. On the ground,
        // the first wheel that matches a take-off decides.
        if (activeRamp) footing.onOtherSurface |= !activeRamp->MatchesLanding(hit);
        else if (!footing.takeoff) footing.takeoff = FindTakeoff(hit, body.Velocity(), heading);
    }
    return footing;
}

StuntRamp* StuntArenaChallenge::FindTakeoff(const ZELK_WheelHit& hit, Vector3 velocity, Vector3 heading) const {
    for (const Ref<StuntRamp>& ramp : ramps)
        if (ramp && !HasScored(*ramp) && ramp->MatchesTakeoff(hit, velocity, heading)) return ramp.get();
    return nullptr;
}

void StuntArenaChallenge::Fly() {
    // Only the first step in the air takes over the armed ramp. A car that leaves the ground
    // elsewhere has none, and its air time stays 0.
    if (!activeRamp) activeRamp = armedRamp;
    armedRamp = nullptr;
    if (!activeRamp) return;
    currentAirTime += Time::Delta();
    // If the maximum is set below the minimum, the minimum is the limit, so a jump can still last
    // long enough to count.
    if (currentAirTime > std::max(minimumAirTime, maximumAirTime)) InterruptAttempt();
}

void StuntArenaChallenge::FinishJump(Vector3 position, Quaternion rotation, bool onOtherSurface) {
    StuntRamp& ramp = *activeRamp;
    // Judge reads the air time, which ClearAttempt sets to 0, so it goes first. The ramp is held
    // by reference because activeRamp is cleared too.
    last = Judge(ramp, position, rotation, onOtherSurface);
    ClearAttempt();
    if (last.result != StuntLandingResult::Landed) return;
    scoredRamps.push_back(&ramp);
    score += last.points;
    if (IsComplete()) onArenaCompleted.Raise();
}

StuntArenaChallenge::Jump StuntArenaChallenge::Judge(const StuntRamp& ramp, Vector3 position, Quaternion rotation,
                                                     bool onOtherSurface) const {
    using enum StuntLandingResult;
    constexpr float kRounding = 0.00001f;  // s, of a sum of steps
    constexpr float kPointsPerSecond = 100, kAccuracyPoints = 100;
    // Steps that should add up to the minimum may fall a hair short of it in floating point. Air
    // time is tested before the pad, so a short hop off the pad is TooShort and not MissedPad.
    if (currentAirTime + kRounding < minimumAirTime) return {.result = TooShort, .airTime = currentAirTime};
    const std::optional<float> landing = ramp.TryGetLandingPrecision(position);
    if (onOtherSurface || !ramp.ActiveAndEnabled() || !landing) return {.result = MissedPad, .airTime = currentAirTime};
    const std::optional<float> alignment = ramp.TryGetAlignmentPrecision(rotation);
    if (!alignment) return {.result = BadAlignment, .airTime = currentAirTime};

    // Precisions of 0.8 and 0.6 give 0.7. With 1.2 s in the air that makes 120 + 70 points, plus
    // the bonus.
    const float accuracy = (*landing + *alignment) / 2;
    const int bonus = ramp.GetTargetBonus(position);
    return {.result = Landed,
            .airTime = currentAirTime,
            .landingAccuracy = accuracy,
            .landingPosition = position,
            .points = RoundToInt(currentAirTime * kPointsPerSecond) + RoundToInt(accuracy * kAccuracyPoints) + bonus,
            .targetBonus = bonus,
            .targetPointsAvailable = ramp.TargetBonusPoints()};
}

void StuntArenaChallenge::InterruptAttempt() {
    // With no air time the last result stands. So repeated calls, as in each step of a replay, do
    // not overwrite the interrupted jump with an empty one.
    if (currentAirTime > 0) last = {.result = StuntLandingResult::Interrupted, .airTime = currentAirTime};
    ClearAttempt();
}

void StuntArenaChallenge::ClearAttempt() {
    armedRamp = nullptr;
    activeRamp = nullptr;
    currentAirTime = 0;
}

}
