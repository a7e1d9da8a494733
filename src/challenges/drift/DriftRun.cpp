/*
 * Turns the car's velocity at each step into points and a multiplier until the time runs out. Step
 * settles why the car scores or not, passes the time to Earn or Interrupt, and then takes it off
 * the clock. Start has to come first, since a new or reset run ignores steps.
 */
#include "challenges/drift/DriftRun.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Scalar.h"
#include "engine/math/Vector.h"

namespace QuorvanGames::Wendmoor::Drift {

using enum DriftFeedback;

void DriftRun::Start(float durationSeconds, float pointsPerSecond, float comboStep, float maxCombo, float comboInterval, float comboGrace) {
    // Comes first, because it wipes the scoring values as well.
    Reset(durationSeconds);
    this->pointsPerSecond = pointsPerSecond;
    this->comboStep = comboStep;
    this->maxCombo = maxCombo;
    this->comboInterval = comboInterval;
    this->comboGrace = comboGrace;
    running = true;
}

void DriftRun::Reset(float durationSeconds) {
    *this = {};
    remainingSeconds = durationSeconds;
}

void DriftRun::Step(float lateral, float forward, bool grounded, float deltaSeconds, float minimumSpeedKph, float minimumAngle,
                    float maximumAngle) {
    if (deltaSeconds <= 0 || !running) return;
    // The last step counts for no more than the time left: with 0.01 s remaining, a step of 0.02 s
    // earns half.
    const double seconds = std::min<double>(remainingSeconds, deltaSeconds);
    const auto angle = static_cast<float>(glm::degrees(std::atan2(std::abs(double{lateral}), double{forward})));
    const float squaredKph = (lateral * lateral + forward * forward) * engine::kKphPerMps * engine::kKphPerMps;

    // The first reason that applies wins, so a slow car is told about its speed before its angle.
    if (!grounded) feedback = OffGround;
    else if (squaredKph < minimumSpeedKph * minimumSpeedKph) feedback = SpeedTooLow;
    else if (forward <= 0) feedback = NotMovingForward;
    else if (angle < minimumAngle) feedback = AngleTooShallow;
    else if (angle > maximumAngle) feedback = AngleTooWide;
    else feedback = Scoring;

    if (feedback == Scoring) Earn(angle / maximumAngle, seconds);
    else Interrupt(seconds);

    remainingSeconds -= seconds;
    if (remainingSeconds > TimeTolerance) return;
    remainingSeconds = 0;
    running = false;
}

void DriftRun::Earn(float share, double seconds) {
    interruptionSeconds = 0;
    driftSeconds += seconds;
    // At 30 of 60 degrees, 100 points per second and a multiplier of 1.5, 0.02 s earns 1.5 points.
    score += share * pointsPerSecond * combo * static_cast<float>(seconds);
    // With steps of 0.25 every 2 s, 5 s of drifting completes two intervals and gives 1.5.
    combo = std::min(maxCombo, comboStep * static_cast<float>(std::floor((driftSeconds + TimeTolerance) / comboInterval)) + 1);
}

void DriftRun::Interrupt(double seconds) {
    interruptionSeconds += seconds;
    // Within the grace the drift time stands still, so the multiplier goes on from where it was.
    if (interruptionSeconds + TimeTolerance < comboGrace) return;
    driftSeconds = 0;
    combo = 1;
}

}
