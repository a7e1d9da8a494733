/*
 * Presents a DerbyMatch to the player. Each late frame it polls the match for figures and status,
 * and writes most texts only when the shown value changes; points, knockouts and resets arrive as
 * events. Feedback expires by unscaled time. An open overlay sets the time scale to 0, and Resume
 * gives back the scale saved before. Subscriptions made in OnEnable are undone in OnDisable.
 */
#include "challenges/destruction_derby/DerbyHUD.h"

#include <cmath>
#include <utility>

#include "challenges/SetUpWarning.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/ui/Button.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::DestructionDerby {

namespace {

using Outcome = WendmoorTaskNotification::Outcome;

constexpr std::string_view kLabel = "Derby HUD";

// Rounds up, so that 0.2 s left still reads as 1 and 0 appears only at the very end.
int Ceiling(float value) { return RoundToInt(std::ceil(value)); }

std::string_view MessageOf(DerbyResult result) {
    if (result == DerbyResult::Win) return "You won the derby.";
    return result == DerbyResult::Loss ? "You lost the derby." : "The derby ended in a draw.";
}

}

void DerbyHUD::Retry() {
    if (match) match->ResetRound();
}

void DerbyHUD::OnEnable() {
    if (retry) retry->clicked.Add(*this, &DerbyHUD::Retry);
    ZELK_Events::BeforeSceneTimeOverride.Add(*this, &DerbyHUD::Resume);
    ClearFeedback();
    if (match) {
        match->PointsScored.Add(*this, &DerbyHUD::ShowPoints);
        match->DriverKnockedOut.Add(*this, &DerbyHUD::ShowKnockout);
        match->RoundReset.Add(*this, &DerbyHUD::ClearFeedback);
        return;
    }
    widgets::Write(status, "ASSIGN THE MATCH ON THIS HUD");
    // The exchange lets the warning out once, however often the HUD is enabled.
    if (!std::exchange(warnedMissingMatch, true))
        WarnOfSetUp(kLabel, *this, "Match is not assigned. Drag the Derby Match object from the Hierarchy into Match.");
}

void DerbyHUD::OnStart() { WarnWithoutEventSystem(kLabel, *this); }

void DerbyHUD::OnDisable() {
    // Comes first, before the return for a missing match: otherwise a HUD disabled during its
    // pause would leave the game at a time scale of 0.
    Resume();
    if (retry) retry->clicked.Remove(*this, &DerbyHUD::Retry);
    ZELK_Events::BeforeSceneTimeOverride.Remove(*this, &DerbyHUD::Resume);
    if (!match) return;
    match->PointsScored.Remove(*this, &DerbyHUD::ShowPoints);
    match->DriverKnockedOut.Remove(*this, &DerbyHUD::ShowKnockout);
    match->RoundReset.Remove(*this, &DerbyHUD::ClearFeedback);
}

void DerbyHUD::OnLateFrame() {
    // Needs no match, so the pause works even on a HUD without one.
    FollowOverlay();
    if (!match) return;
    ShowFigures();
    ShowStatus();
    ExpireFeedback();
}

// The pause

// Replay and photo mode remember the time scale, too: the pause ends before they begin, and waits until they are over.
void DerbyHUD::FollowOverlay() {
    if (!widgets::Seen(pauseWhileOpen)) return Resume();
    // Without the check of pausedByHud, the next frame would save the 0 set here as the scale to
    // return to.
    if (pausedByHud || ZELK_PhotoMode::IsActiveOrReplay()) return;
    ZELK::CancelCrashCam();
    timeScaleBeforePause = std::exchange(Time::scale, 0.0f);
    pausedByHud = true;
}

void DerbyHUD::Resume() {
    // Taking the flag back with the first call keeps later calls from overwriting a time scale set
    // by others in the meantime.
    if (std::exchange(pausedByHud, false)) Time::scale = timeScaleBeforePause;
}

// The round

void DerbyHUD::ShowFigures() {
    // With 89.2 s left, shownTime is 90 and the text "01:30".
    if (widgets::Changes(shownTime, Ceiling(match->SecondsRemaining())))
        widgets::Write(timer, ToText(shownTime / 60, "00") + ":" + ToText(shownTime % 60, "00"));
    if (widgets::Changes(shownIntegrity, Ceiling(match->PlayerIntegrity() * 100))) widgets::Write(integrity, ToText(shownIntegrity) + "%");
    if (widgets::Changes(shownScore, match->Score())) widgets::Write(score, ToText(shownScore));
    if (widgets::Changes(shownRivals, match->RivalsRemaining())) widgets::Write(rivals, ToText(shownRivals));
    widgets::Fill(integrityBar, match->PlayerIntegrity());
    // ResetRound turns down calls during a replay, so the button is barred then as well.
    widgets::Allow(retry, match->State() != DerbyState::Ready && !ZELK::IsReplayActive());
}

void DerbyHUD::ShowStatus() {
    // The countdown enters in whole seconds, so the status is rewritten once a second while it
    // runs, and otherwise only when the state or the result changes.
    const std::tuple now(match->State(), match->Result(), Ceiling(match->CountdownRemaining()));
    if (now == shownStatus) return;
    shownStatus = now;
    // The cast needs both enums to give equal numbers to equal outcomes. Change them together.
    const auto outcome = static_cast<Outcome>(match->Result());
    if (resultNotification) resultNotification->SetResult(outcome, MessageOf(match->Result()));
    if (status) status->Set(WendmoorTaskNotification::FormatFor(*status, StatusText(), outcome));
}

std::string DerbyHUD::StatusText() const {
    switch (match->State()) {
        case DerbyState::Ready: return match->Enabled() ? "SETTING UP THE ARENA" : "CHECK ARENA SETUP IN THE CONSOLE";
        case DerbyState::Countdown: return "START IN " + ToText(Ceiling(match->CountdownRemaining()));
        case DerbyState::Running: return "RAM RIVALS. STAY IN THE ROUND.";
        case DerbyState::Finished: break;
    }
    // The winner may be a rival, whose name then stands here. A loss without a winner means that
    // rivals share the first place.
    const std::string verdict = match->Winner()                        ? "WINNER: " + match->Winner()->Host().name
                                : match->Result() == DerbyResult::Loss ? "DERBY LOST"
                                                                       : "ROUND DRAW";
    return verdict + "  |  PLACE #" + ToText(match->PlayerPlace()) + (match->PlayerPlaceTied() ? " (TIED)" : "") + "  |  SELECT RETRY";
}

// Points and knockouts

void DerbyHUD::ShowPoints(ZELK_CarController& car, int points) {
    if (match->player != &car || match->State() != DerbyState::Running || !pointsGain) return;
    // Gains within one frame add up: 12 and 30 show as "+42 POINTS". A gain in a later frame
    // starts from 0 again.
    if (std::exchange(gainFrame, Time::FrameCount()) != Time::FrameCount()) gainPoints = 0;
    gainPoints += points;
    gainExpiresAt = Time::UnscaledNow() + PointsSeconds;
    pointsGain->Set("+" + ToText(gainPoints) + " POINTS");
}

void DerbyHUD::ShowKnockout(ZELK_CarController& car) {
    if (match->State() != DerbyState::Running || !knockoutFeed) return;
    // A full list loses its oldest entry, even if that has not expired yet.
    if (knockouts.size() == MaxKnockouts) knockouts.erase(knockouts.begin());
    knockouts.push_back({car.Host().name, Time::UnscaledNow() + KnockoutSeconds});
    WriteFeed();
}

void DerbyHUD::WriteFeed() {
    feed.clear();
    for (const Knockout& knockout : knockouts) feed.append(feed.empty() ? "" : "\n").append("KNOCKOUT: ").append(knockout.name);
    widgets::Write(knockoutFeed, feed);
}

void DerbyHUD::ExpireFeedback() {
    const double now = Time::UnscaledNow();
    // A positive gainPoints also marks the text as showing, so it is cleared just once.
    if (gainPoints > 0 && now >= gainExpiresAt) {
        gainPoints = 0;
        widgets::Write(pointsGain, "");
    }
    if (std::erase_if(knockouts, [now](const Knockout& knockout) { return now >= knockout.expiresAt; }) > 0) WriteFeed();
    widgets::Show(feedbackPanel, gainPoints > 0 || !knockouts.empty());
}

void DerbyHUD::ClearFeedback() {
    // An empty shownStatus equals no status, so the next ShowStatus writes everything again, even
    // if the match looks the same as before. That is needed because the notification is cleared
    // here.
    shownStatus.reset();
    if (resultNotification) resultNotification->Clear();
    gainFrame = -1;
    gainPoints = 0;
    knockouts.clear();
    widgets::Write(pointsGain, "");
    WriteFeed();
    widgets::Show(feedbackPanel, false);
}

}
