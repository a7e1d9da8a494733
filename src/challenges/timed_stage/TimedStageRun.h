#pragma once

#include <optional>
#include <span>

namespace QuorvanGames::Wendmoor::TimedStage {

enum class StageState { Idle, Waiting, Running, Finished };

// The way of one physics step, in the frame of a gate.
struct GateSegment {
    double X0 = 0, Y0 = 0, Z0 = 0, X1 = 0, Y1 = 0, Z1 = 0;  // m
    double HalfWidth = 0, HalfHeight = 0;                   // m, of the opening
};

// The stopwatch. It starts and stops inside of a step, so a time does not depend on the length of steps.
class TimedStageRun {
public:
    StageState State() const { return state; }
    double ElapsedSeconds() const { return elapsedSeconds; }
    int GatesPassed() const { return gatesPassed; }  // with the start gate

    void Arm();
    void Reset() { *this = {}; }
    bool Step(double deltaSeconds, double displacement, double speed, std::span<const GateSegment> gates);  // s, m, m/s; true: it finished

    static std::optional<double> TryCross(const GateSegment& gate);  // the share of the way at which it leads through from the back

private:
    bool PassGates(double deltaSeconds, std::span<const GateSegment> gates);

    StageState state = StageState::Idle;
    double elapsedSeconds = 0;
    int gatesPassed = 0;
};

}
