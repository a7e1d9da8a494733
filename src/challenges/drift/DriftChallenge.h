/*
 * Makes a component of the plain DriftRun, whose score, multiplier and clock are passed on by the
 * getters. The finished flag, the best and the run counter are kept here, because a reset wipes
 * the whole DriftRun. Readers may poll, or wait for onRunFinished.
 */
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "challenges/drift/DriftSettings.h"
#include "engine/core/Component.h"
#include "engine/core/WiredEvent.h"

class ZELK_CarController;

namespace engine {
class RigidBody;
}

namespace QuorvanGames::Wendmoor::Drift {

// A timed run for drift points, and the personal best of its course.
class DriftChallenge : public engine::Component {
public:
    static constexpr std::string_view PrefsPrefix = "QuorvanGames.Wendmoor.Drift.Best.";

    std::shared_ptr<DriftSettings> settings;
    bool startOnPlay = false;
    engine::WiredEvent<> onRunFinished;

    ZELK_CarController* Vehicle() const;
    void SetVehicle(ZELK_CarController* car);  // resets the run

    float Score() const { return run.Score(); }
    // Whole points, with the fraction cut off; the best score is measured in these.
    int ScorePoints() const;
    float Combo() const { return run.Combo(); }
    float RemainingSeconds() const { return static_cast<float>(run.RemainingSeconds()); }
    bool IsRunning() const { return run.IsRunning(); }
    DriftFeedback Feedback() const { return run.Feedback(); }
    // True from the moment the time runs out until the next reset. A run that is broken off does
    // not set it.
    bool Finished() const { return finished; }
    int BestScore() const { return bestScore; }
    bool NewPersonalBest() const { return newPersonalBest; }
    unsigned RunVersion() const { return runVersion; }  // tells one run from the next

    void StartRun();
    void ResetRun();

    void OnStart() override;
    void OnPhysicsStep() override;
    void OnDisable() override { ResetRun(); }

private:
    std::string SetupProblem() const;
    void LoadBestScore();
    void CatchUpWithStoredBest();
    void RecordBestScore();

    engine::Ref<ZELK_CarController> vehicle;
    // Taken from the vehicle at the start of a run and let go on reset.
    engine::Ref<engine::RigidBody> body;
    DriftRun run;
    bool finished = false, newPersonalBest = false;
    unsigned runVersion = 0;
    int bestScore = 0;
    std::string bestScoreKey;  // empty: none
};

}
