/*
 * Takes a run from Staging through Countdown and Green to Racing, and ends it in Finished,
 * FalseStart or OutOfLane, after which Advance does nothing until a Reset. Advance samples the
 * step and lets AwaitLaunch or Race judge it. The distance and speed are stored last, because the
 * crossings are interpolated from those of the step before.
 */
#include "challenges/drag_racing/DragRaceRun.h"

#include <algorithm>
#include <cmath>

namespace QuorvanGames::Wendmoor::DragRacing {

using enum DragRaceState;

constexpr double kStanding = 0.25;  // m/s
constexpr double kRounding = 1e-7;  // s by which a start may seem early
constexpr double kKphPerMps = 3.6;

double DragRaceRun::CountdownRemaining() const { return state == Countdown ? std::max(0.0, greenTime - clock) : 0; }

void DragRaceRun::Advance(double distance, double lateral, double speed, double step) {
    if (state == Finished || state == FalseStart || state == OutOfLane) return;
    const bool inLane = std::abs(lateral) <= halfWidth;
    const Sample now{distance, speed, clock, step, inLane, inLane && distance >= -stagingDepth && distance < 0};
    clock += step;

    if (state == Countdown || state == Green) {
        AwaitLaunch(now);
    } else if (state == Staging && now.inBox && speed <= kStanding) {
        state = Countdown;
        greenTime = clock + countdown;
    }
    // Not an else: a launch in this very step already counts towards the elapsed time, and the
    // same step may even reach the finish.
    if (state == Racing) Race(now);
    previousDistance = distance;
    previousSpeed = speed;
}

void DragRaceRun::AwaitLaunch(const Sample& now) {
    if (now.inLane && now.distance >= 0 && previousDistance < 0) {
        // From -1 m to 3 m in a step of 0.1 s, the line is crossed a quarter of the way, 0.025 s
        // after the step began.
        const double crossed = now.began - previousDistance / (now.distance - previousDistance) * now.step;
        state = crossed - greenTime < -kRounding ? FalseStart : Racing;
        if (state == FalseStart) return;
        startTime = crossed;
        reactionSeconds = std::max(0.0, crossed - greenTime);
    } else if (!now.inBox) {
        // Leaving the box without a launch cancels the countdown; the next staging sets a new
        // green time.
        state = Staging;
    } else if (clock >= greenTime) {
        state = Green;
    }
}

void DragRaceRun::Race(const Sample& now) {
    if (!now.inLane || now.distance < -stagingDepth) {
        state = OutOfLane;
    } else if (previousDistance < length && length <= now.distance) {
        const double f = (length - previousDistance) / (now.distance - previousDistance);
        state = Finished;
        elapsedSeconds = now.began + f * now.step - startTime;
        finishSpeedKph = (previousSpeed + f * (now.speed - previousSpeed)) * kKphPerMps;
    } else {
        elapsedSeconds = clock - startTime;
    }
}

}
