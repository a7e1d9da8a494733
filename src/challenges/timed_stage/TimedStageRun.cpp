/*
 * Advances a stopwatch by one physics step at a time and finds where within the step a gate was
 * crossed. Step turns down ways too long to have been driven, and PassGates takes the gates
 * strictly in order.
 */
#include "challenges/timed_stage/TimedStageRun.h"

#include <algorithm>
#include <cmath>

namespace QuorvanGames::Wendmoor::TimedStage {

void TimedStageRun::Arm() {
    Reset();
    state = StageState::Waiting;
}

std::optional<double> TimedStageRun::TryCross(const GateSegment& gate) {
    // A step that ends on the plane counts, and the next, starting at 0, does not count again.
    if (!(gate.Z0 < 0 && gate.Z1 >= 0)) return {};
    // From -1 to 3 the plane lies at 0.25 of the way.
    const double fraction = gate.Z0 / (gate.Z0 - gate.Z1);
    const double x = gate.X0 + fraction * (gate.X1 - gate.X0), y = gate.Y0 + fraction * (gate.Y1 - gate.Y0);
    return std::abs(x) <= gate.HalfWidth && std::abs(y) <= gate.HalfHeight ? std::optional(fraction) : std::nullopt;
}

bool TimedStageRun::Step(double deltaSeconds, double displacement, double speed, std::span<const GateSegment> gates) {
    constexpr double kSlack = 5, kSteps = 3;  // m, and steps at its speed: a longer way was not driven
    if (!(deltaSeconds > 0) || (state != StageState::Waiting && state != StageState::Running)) return false;
    // At 100 m/s and 0.02 s the limit is 6 m; at 50 m/s the slack of 5 m applies. A refused way
    // passes no gate, but a running clock goes on.
    if (displacement <= std::max(kSlack, kSteps * speed * deltaSeconds) && PassGates(deltaSeconds, gates)) return true;
    if (state == StageState::Running) elapsedSeconds += deltaSeconds;
    return false;
}

bool TimedStageRun::PassGates(double deltaSeconds, std::span<const GateSegment> gates) {
    double last = 0;
    while (gatesPassed < std::ssize(gates)) {
        const std::optional<double> fraction = TryCross(gates[gatesPassed]);
        // One step can pass several gates, but not one that it crossed before the last.
        if (!fraction || *fraction < last) break;
        last = *fraction;
        if (++gatesPassed == 1) {
            state = StageState::Running;
            // Step adds the whole step afterwards: at 0.25 of 0.02 s, -0.005 + 0.02 leaves the
            // 0.015 s after the gate.
            elapsedSeconds = -last * deltaSeconds;
        } else if (gatesPassed == std::ssize(gates)) {
            state = StageState::Finished;
            elapsedSeconds += last * deltaSeconds;
            return true;
        }
    }
    return false;
}

}
