/*
 * Tells the player what to do next and shows the load's travel, the cable's length and its
 * tension. Each frame checks that a challenge is assigned, but the text is rebuilt only ten times
 * a second from the challenge and its equipment. It changes nothing in them except through Retry,
 * which it passes on.
 */
#include "challenges/winch_recovery/WinchRecoveryHud.h"

#include <utility>

#include "challenges/SetUpWarning.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "ui/Widgets.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::WinchRecovery {

using Outcome = WendmoorTaskNotification::Outcome;

constexpr std::string_view kLabel = "Winch Recovery HUD";

void WinchRecoveryHud::OnStart() { WarnWithoutEventSystem(kLabel, *this); }

void WinchRecoveryHud::Retry() {
    if (challenge) challenge->Retry();
}

void WinchRecoveryHud::OnFrame() {
    constexpr double kInterval = 0.1;  // s
    if (!challenge) return ReportMissingChallenge();
    // Arms the warning again, should the challenge go missing later.
    missingChallengeReported = false;
    if (!status || Time::UnscaledNow() < nextRefresh) return;
    // Unscaled time keeps the text fresh while the game is paused.
    nextRefresh = Time::UnscaledNow() + kInterval;
    Refresh();
}

void WinchRecoveryHud::ReportMissingChallenge() {
    // The flag lets the warning through once, not on every frame.
    if (std::exchange(missingChallengeReported, true)) return;
    if (resultNotification) resultNotification->Clear();
    WarnOfSetUp(kLabel, *this, "Challenge is not assigned. Drag the Winch Recovery Challenge from the Hierarchy.");
    widgets::Write(status, kAssignChallenge);
}

void WinchRecoveryHud::Refresh() {
    const bool complete = challenge->IsReady() && challenge->IsComplete();
    // Passing None until the load is recovered withdraws an old result after a retry.
    if (resultNotification) resultNotification->SetResult(complete ? Outcome::Success : Outcome::None, "Load recovered.");
    if (!challenge->IsReady()) return status->Set("SET UP THE CHALLENGE  -  SEE THE CONSOLE");
    status->Set(Instruction() + "\nSled  " + ToText(challenge->LoadTravelMeters(), "F1") + " / " + ToText(challenge->GoalMeters(), "F1") +
                " m\nCable  " + ToText(challenge->CableMeters(), "F1") + " m   |   Tension  " +
                ToText(challenge->CableTension() * 0.001f, "F1") + " kN");
}

std::string WinchRecoveryHud::Instruction() const {
    const auto colored = [this](std::string_view words, Outcome color) {
        return WendmoorTaskNotification::FormatFor(*status, words, color);
    };
    // The first case that fits wins. Completion comes before the hook, since a recovered load may
    // still be attached.
    if (challenge->IsComplete())
        return colored(
            challenge->IsHooked() ? "Load recovered. Select DETACH, then Retry." : "Load recovered. Select Retry to start again.",
            Outcome::Success);
    if (challenge->IsHooked()) return "Hold REEL IN until the sled crosses the line.";
    if (const WinchRecoveryEquipment* winch = challenge->equipment.get()) {
        if (winch->IsLoadInReach()) return "Hook in reach. Select ATTACH.";
        // Asked only after the reach test, so a full 18 m with the load in reach still says to
        // attach.
        if (winch->WinchLength() >= WinchRecoveryEquipment::CableCapacity) return "The cable is too short. Back up to the sled.";
        // The time is -1 when there was no miss, so the sign is tested before the age.
        if (winch->LastAttachFailTime() >= 0 && Time::UnscaledNow() - winch->LastAttachFailTime() < AttachFailSeconds)
            return colored("ATTACH found no load in reach. Hold PAY OUT, then select ATTACH.", Outcome::Neutral);
    }
    return "Hold PAY OUT until the hook reaches the sled. Select ATTACH.";
}

}
