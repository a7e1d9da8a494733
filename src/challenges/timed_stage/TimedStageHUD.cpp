/*
 * Polls a TimedStageChallenge each frame and writes its clock and the next thing to do. Both texts
 * are compared with what was last displayed and rewritten only on a change. Retry can put the
 * vehicle at a spawn point before it resets the run.
 */
#include "challenges/timed_stage/TimedStageHUD.h"

#include <cmath>
#include <cstdio>

#include "challenges/SetUpWarning.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::TimedStage {

using Banner = WendmoorTaskNotification;

constexpr std::string_view kLabel = "Timed Stage HUD";

void TimedStageHUD::OnCreate() {
    if (!challenge) {
        WarnOfSetUp(kLabel, *this, "Challenge is not assigned. Drag the Timed Stage from the Hierarchy to Challenge.");
        widgets::Write(statusText, kAssignChallenge);
    }
    if (!timeText) WarnOfSetUp(kLabel, *this, "Time Text is not assigned. Assign the time Text to Time Text.");
    if (!statusText) WarnOfSetUp(kLabel, *this, "Status Text is not assigned. Assign the status Text to Status Text.");
}

void TimedStageHUD::OnStart() { WarnWithoutEventSystem(kLabel, *this); }

void TimedStageHUD::Retry() {
    if (!challenge || ZELK::IsReplayActive()) return;
    if (retrySpawn && challenge->Vehicle()) ZELK::Transport(challenge->Vehicle(), retrySpawn->Position(), retrySpawn->Rotation(), true);
    // The reset also forgets the last sampled position, so the move to the spawn is not measured
    // as a driven way.
    challenge->ResetRun();
}

void TimedStageHUD::OnFrame() {
    if (!challenge || !timeText || !statusText) return;
    ShowTime();
    ShowStatus();
}

void TimedStageHUD::ShowTime() {
    // Rounded down, so the clock does not show a millisecond before it is complete.
    const int milliseconds = static_cast<int>(std::floor(challenge->ElapsedSeconds() * 1000));
    if (!widgets::Changes(displayedMilliseconds, milliseconds)) return;
    char clock[32];
    // 83500 ms reads 01:23.500. Minutes are not wrapped into hours: 3660000 ms reads 61:00.000.
    std::snprintf(clock, sizeof clock, "%02d:%02d.%03d", milliseconds / 60000, milliseconds / 1000 % 60, milliseconds % 1000);
    timeText->Set(clock);
}

void TimedStageHUD::ShowStatus() {
    // Status() depends on these two values alone. The stored state starts empty, so the first call
    // gets past this check.
    if (displayedState == challenge->State() && displayedPassed == challenge->CheckpointsPassed()) return;
    displayedState = challenge->State();
    displayedPassed = challenge->CheckpointsPassed();

    const Banner::Outcome outcome = displayedState == StageState::Finished ? Banner::Outcome::Success : Banner::Outcome::None;
    if (resultNotification) resultNotification->SetResult(outcome, "Timed stage complete.");
    statusText->Set(Banner::FormatFor(*statusText, Status(), outcome));
}

std::string TimedStageHUD::Status() const {
    const int passed = challenge->CheckpointsPassed();
    switch (challenge->State()) {
        case StageState::Finished: return "FINISHED  -  SELECT RETRY";
        case StageState::Running:
            // Checkpoints are numbered from 1: with 1 of 3 passed, the next is CHECKPOINT 2, and
            // with all 3 passed it is the finish.
            return passed < challenge->CheckpointCount() ? "NEXT: CHECKPOINT " + std::to_string(passed + 1) : "NEXT: FINISH";
        case StageState::Waiting: return "CROSS THE START LINE";
        // Idle, where the challenge stays while its setup has a problem.
        default: return "ASSIGN A VEHICLE AND GATES";
    }
}

}
