#pragma once

namespace QuorvanGames::Wendmoor::DragRacing {

enum class DragRaceState { Staging, Countdown, Green, Racing, Finished, FalseStart, OutOfLane };

// The rules of one run down the strip. Lines are crossed at moments between the steps.
class DragRaceRun {
public:
    DragRaceRun(double length, double halfWidth, double stagingDepth, double countdown)  // m, m, m, s
        : length(length), halfWidth(halfWidth), stagingDepth(stagingDepth), countdown(countdown) {}

    void Advance(double distance, double lateral, double speed,
                 double step);  // m beyond the start line, m beside the lane's middle, m/s, s
    void Reset() { *this = DragRaceRun(length, halfWidth, stagingDepth, countdown); }

    DragRaceState State() const { return state; }
    double ReactionSeconds() const { return reactionSeconds; }  // from green to the start line
    double ElapsedSeconds() const { return elapsedSeconds; }    // from there on
    double FinishSpeedKph() const { return finishSpeedKph; }
    double CountdownRemaining() const;  // s

private:
    struct Sample {
        double distance, speed;  // m, m/s, at the end of the step
        double began, step;      // s
        bool inLane, inBox;
    };
    void AwaitLaunch(const Sample& now);
    void Race(const Sample& now);

    double length, halfWidth, stagingDepth, countdown;

    DragRaceState state = DragRaceState::Staging;
    double clock = 0, greenTime = 0, startTime = 0;
    double previousDistance = 0, previousSpeed = 0;
    double reactionSeconds = 0, elapsedSeconds = 0, finishSpeedKph = 0;
};

}
