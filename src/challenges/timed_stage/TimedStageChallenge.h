#pragma once

#include <optional>
#include <string>
#include <vector>

#include "challenges/timed_stage/TimedStageGate.h"
#include "challenges/timed_stage/TimedStageRun.h"
#include "engine/core/WiredEvent.h"
#include "engine/math/Vector.h"

class ZELK_CarController;

namespace QuorvanGames::Wendmoor::TimedStage {

// Against the clock, from the start gate through all checkpoints in their order to the finish gate.
class TimedStageChallenge : public engine::Component {
public:
    engine::Ref<TimedStageGate> startGate, finishGate;
    std::vector<engine::Ref<TimedStageGate>> checkpoints;
    engine::WiredEvent<> onStageFinished;

    ZELK_CarController* Vehicle() const;
    void SetVehicle(ZELK_CarController* car);  // resets the run

    StageState State() const { return run.State(); }
    float ElapsedSeconds() const { return static_cast<float>(run.ElapsedSeconds()); }
    int CheckpointCount() const { return static_cast<int>(checkpoints.size()); }
    int CheckpointsPassed() const;

    void ResetRun();  // reads the gates anew, and waits for the start

    void OnEnable() override { ResetRun(); }
    void OnPhysicsStep() override;
    void OnDisable() override { Disarm(); }

private:
    void Disarm();
    std::string FindSetupProblem() const;
    std::string FindGateProblem() const;
    void ReportSetupProblem();
    void Sample();

    engine::Ref<ZELK_CarController> vehicle;
    TimedStageRun run;
    std::vector<engine::Ref<TimedStageGate>> gates;  // start, checkpoints, finish
    std::vector<GateSegment> segments;               // one for each
    std::optional<engine::Vector3> previous;
    std::string setupProblem, loggedProblem;
};

}
