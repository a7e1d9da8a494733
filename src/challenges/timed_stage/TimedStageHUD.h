/*
 * Declares a component that polls a challenge and mirrors it in two texts, and remembers what they
 * show to spare needless writes.
 */
#pragma once

#include <optional>
#include <string>

#include "challenges/WendmoorTaskNotification.h"
#include "challenges/timed_stage/TimedStageChallenge.h"

namespace QuorvanGames::Wendmoor::TimedStage {

// The clock, and the next gate.
class TimedStageHUD : public engine::Component {
public:
    engine::Ref<TimedStageChallenge> challenge;
    engine::Ref<WendmoorTaskNotification> resultNotification;  // optional
    engine::Ref<engine::Text> timeText, statusText;
    engine::Ref<engine::SceneObject> retrySpawn;  // none: the vehicle stays where it is

    void Retry();

    void OnCreate() override;
    void OnStart() override;
    void OnFrame() override;

private:
    void ShowTime();
    void ShowStatus();
    std::string Status() const;

    // Neither value can be -1 in a run, so the first frame counts as a change.
    int displayedMilliseconds = -1, displayedPassed = -1;
    std::optional<StageState> displayedState;
};

}
