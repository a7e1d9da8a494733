/*
 * Polls the challenge and writes its progress as text, about ten times a second. The first line
 * tells the driver what to do now, the second gives the totals. The retry button is the only way
 * in which it changes the route.
 */
#include "challenges/minibus_route/MinibusRouteHUD.h"

#include "challenges/SetUpWarning.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/ui/Button.h"
#include "engine/ui/Text.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::MinibusRoute {

using Outcome = WendmoorTaskNotification::Outcome;

void MinibusRouteHUD::OnEnable() {
    // Remembered so that OnDisable unsubscribes from this very button, even if retryButton has
    // been reassigned meanwhile.
    subscribedRetryButton = retryButton;
    if (retryButton) retryButton->clicked.Add(*this, &MinibusRouteHUD::Retry);
    // Makes the next late frame refresh at once.
    refreshAt = 0;
}

void MinibusRouteHUD::OnDisable() {
    if (subscribedRetryButton) subscribedRetryButton->clicked.Remove(*this, &MinibusRouteHUD::Retry);
    subscribedRetryButton = nullptr;
}

void MinibusRouteHUD::OnStart() {
    constexpr std::string_view kLabel = "Minibus Route HUD";
    if (!challenge) WarnOfSetUp(kLabel, *this, "Challenge is not assigned. Drag the Minibus Route Challenge object from the Hierarchy.");
    if (!status) WarnOfSetUp(kLabel, *this, "Status is not assigned. Assign the Status Text of the HUD.");
    WarnWithoutEventSystem(kLabel, *this);
}

void MinibusRouteHUD::Retry() {
    if (challenge) challenge->Retry();
}

void MinibusRouteHUD::OnLateFrame() {
    constexpr double kInterval = 0.1;  // s
    // Unscaled time keeps the text up to date while the game's time stands still.
    if (!status || Time::UnscaledNow() < refreshAt) return;
    refreshAt = Time::UnscaledNow() + kInterval;
    Refresh();
}

void MinibusRouteHUD::Refresh() {
    const Outcome outcome = challenge && challenge->IsComplete() ? Outcome::Success : Outcome::None;
    // Set before the early return, so a notification is also given None when no challenge is
    // assigned.
    if (resultNotification) resultNotification->SetResult(outcome, "Minibus route complete.");
    if (!challenge) return status->Set(kAssignChallenge);

    const std::string head = WendmoorTaskNotification::FormatFor(*status, HeadLine(), outcome);
    status->Set(head + "\nSTOPS " + ToText(challenge->StopsServed()) + "/" + ToText(challenge->StopCount()) + "   RIDERS " +
                ToText(challenge->PassengersBoarded()) + "   COMFORT " + ToText(RoundToInt(challenge->ComfortScore())));
}

// Needs a challenge; Refresh has checked it. An approach without a current stop falls through to
// the text for an unavailable route.
std::string MinibusRouteHUD::HeadLine() const {
    using enum MinibusRouteState;
    switch (challenge->State()) {
        case Approach:
            if (const MinibusRouteStop* stop = challenge->CurrentStop()) return "NEXT STOP  " + stop->StopName();
            break;
        case AlignForward: return "FACE THE BAY ARROW";
        case StopVehicle: return "STOP INSIDE THE BAY";
        case Boarding:
            return "BOARDING  " + ToText(challenge->DwellSeconds(), "F1") + " / " + ToText(challenge->DwellDuration(), "F1") + " s";
        case Complete: return "ROUTE COMPLETE  -  SELECT RETRY";
        case Unavailable: break;
    }
    return "ROUTE UNAVAILABLE";
}

}
