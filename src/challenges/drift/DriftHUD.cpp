/*
 * Polls the challenge in each frame and rewrites a text when it differs from what was last
 * displayed. OnFrame works out the phase, lets the best, the outcome, the guidance and the readout
 * react to it, and stores it last, because they still compare with the old one. When a run
 * finishes, the live texts give way to the result panel, provided it is complete, and
 * AnimateResult moves that until it has settled. The animation runs on unscaled time, so a changed
 * time scale does not affect it.
 */
#include "challenges/drift/DriftHUD.h"

#include <cmath>
#include <numbers>

#include "challenges/SetUpWarning.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/ui/Element.h"
#include "engine/ui/FadeGroup.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::Drift {

namespace {

using Banner = WendmoorTaskNotification;

constexpr std::string_view kLabel = "Drift HUD";

std::string_view HintFor(DriftFeedback feedback) {
    switch (feedback) {
        case DriftFeedback::OffGround: return "Land the car to resume scoring.";
        case DriftFeedback::NotMovingForward: return "Drive forward to start a drift.";
        case DriftFeedback::AngleTooShallow: return "Increase the slide. Steer and briefly tap Space.";
        case DriftFeedback::AngleTooWide: return "Reduce the slide angle. Countersteer to recover.";
        case DriftFeedback::Scoring: return "Drift scoring. Hold the slide to build your combo.";
        // Covers SpeedTooLow, which is also the feedback of a run that has not been stepped yet.
        default: return "Speed up before starting the slide.";
    }
}

}

void DriftHUD::OnCreate() {
    if (!challenge) {
        WarnOfSetUp(kLabel, *this, "Challenge is not assigned. Drag the Drift Challenge from the Hierarchy to Challenge.");
        widgets::Write(guidance, kAssignChallenge);
    }
    if (!readout) WarnOfSetUp(kLabel, *this, "Readout is not assigned. Assign the score Text to Readout.");

    // Looked up before the check below, which counts this rect as part of the panel.
    if (resultGroup) resultRect = resultGroup->Host().Get<Element>();
    if (!HasResultPanel()) return;
    // The animation works from this resting place and scale instead of adding to the current ones,
    // so repeated results do not shift the panel.
    resultPosition = resultRect->position;
    resultTitleScale = resultTitle->Host().LocalScale();
    widgets::ShowHost(resultGroup, false);
}

void DriftHUD::OnStart() { WarnWithoutEventSystem(kLabel, *this); }

void DriftHUD::Retry() {
    if (!challenge || ZELK::IsReplayActive()) return;
    if (retrySpawn && challenge->Vehicle()) ZELK::Transport(challenge->Vehicle(), retrySpawn->Position(), retrySpawn->Rotation(), true);
    challenge->StartRun();
}

void DriftHUD::OnFrame() {
    if (!challenge || !readout) return;
    const bool finished = challenge->Finished();
    // Ready means neither running nor finished, as before the first run or after a reset.
    const Phase phase{!finished && !challenge->IsRunning(), finished, challenge->Feedback()};
    const bool phaseChanged = displayedPhase != phase;

    ShowBest();
    ShowOutcome(widgets::Changes(displayedRunVersion, challenge->RunVersion()));
    if (phaseChanged) ShowGuidance(phase);
    ShowReadout(phaseChanged);
    displayedPhase = phase;
}

void DriftHUD::ShowBest() {
    const int best = challenge->BestScore();
    if (!bestReadout || !widgets::Changes(displayedBest, best)) return;
    bestReadout->Set(best > 0 ? "BEST  " + ToText(best, "N0") + " PTS" : "BEST  —");
}

void DriftHUD::ShowOutcome(bool newRun) {
    // With no phase displayed yet, the old one counts as unfinished, so a run that is already over
    // still opens the panel.
    const bool finished = challenge->Finished(), changed = finished != (displayedPhase && displayedPhase->finished);
    if (resultNotification && (newRun || changed)) {
        if (newRun) resultNotification->Clear();
        resultNotification->SetResult(finished ? Banner::Outcome::Success : Banner::Outcome::None, "Drift run complete.");
    }
    if (!HasResultPanel()) return;
    // A restart and its finish may both fall between two frames. The finished flag then looks
    // unchanged, and the new run alone restarts the panel.
    if (changed || (newRun && finished)) SwitchResultPanel();
    if (finished && !resultSettled) AnimateResult();
}

void DriftHUD::ShowGuidance(Phase phase) {
    if (phase.ready) widgets::Write(guidance, readyHint);
    else widgets::Write(guidance, phase.finished ? "Select Retry for another run." : HintFor(phase.feedback));
    // The label depends on readiness alone, so a change of feedback leaves it as it is.
    if (!displayedPhase || displayedPhase->ready != phase.ready) widgets::Write(runButtonLabel, phase.ready ? "Start Run" : "Retry");
}

// A score that changed in every frame could not be read.
void DriftHUD::ShowReadout(bool phaseChanged) {
    // Rounded up: with 0.2 s left it reads 01, and 00 means that the time is gone.
    const int score = challenge->ScorePoints(), seconds = static_cast<int>(std::ceil(challenge->RemainingSeconds()));
    const float combo = challenge->Combo();
    // A changed score by itself waits for the interval. A new phase, second or multiplier is
    // written at once, takes the current score along and starts the interval again.
    const bool scoreIsDue = score != displayedScore && Time::UnscaledNow() >= nextReadoutTime;
    if (!phaseChanged && seconds == displayedTime && combo == displayedCombo && !scoreIsDue) return;
    displayedScore = score;
    displayedTime = seconds;
    displayedCombo = combo;
    nextReadoutTime = Time::UnscaledNow() + ReadoutInterval;

    const std::string points = ToText(score, "N0") + " PTS";
    if (challenge->Finished()) readout->Set(Banner::FormatFor(*readout, "RUN COMPLETE   " + points, Banner::Outcome::Success));
    else readout->Set(points + "   ×" + ToText(combo, "0.##") + "   " + ToText(seconds, "00") + "s");
}

// The result panel

bool DriftHUD::HasResultPanel() const { return resultGroup && resultRect && resultTitle && resultScore && resultBest; }

void DriftHUD::SwitchResultPanel() {
    const bool finished = challenge->Finished();
    widgets::ShowHost(resultGroup, finished);
    for (Text* label : {readout.get(), guidance.get(), bestReadout.get()})
        if (label) label->SetEnabled(!finished);
    if (finished) BeginResult();
}

void DriftHUD::BeginResult() {
    resultStartedAt = Time::UnscaledNow();
    resultSettled = false;
    // No count can be -1, so the first frame writes the score even if it is 0.
    displayedResultScore = -1;
    const bool record = challenge->NewPersonalBest();
    resultTitle->Set(record ? "NEW PERSONAL BEST" : "RUN COMPLETE");
    resultTitle->color = record ? recordColor : Banner::SuccessColor;
    resultBest->Set(challenge->BestScore() > 0 ? ToText(challenge->BestScore(), "N0") : "—");
}

void DriftHUD::AnimateResult() {
    constexpr float kSwell = 0.08f;
    const auto since = static_cast<float>(Time::UnscaledNow() - resultStartedAt);
    // Falls evenly from 1 to 0 over the given seconds and stays there.
    const auto lacking = [since](float seconds) { return 1 - Clamp01(since / seconds); };

    // Squared, so that the panel comes in fast and settles gently. Halfway through, a quarter is
    // hidden: alpha is 0.75, and a slide of 9 units has 2.25 to go.
    const float hidden = lacking(RevealSeconds) * lacking(RevealSeconds);
    resultGroup->alpha = 1 - hidden;
    resultRect->position = resultPosition - Vector2(0, hidden * resultSlideDistance);

    // The cube slows the count towards its end: at half of CountSeconds 0.125 is lacking, so 1000
    // points read 875. As a double it ends on the exact score, which a float could miss for large
    // ones.
    const auto counted = static_cast<int>(challenge->ScorePoints() * (1 - std::pow(double{lacking(CountSeconds)}, 3)));
    if (widgets::Changes(displayedResultScore, counted)) resultScore->Set(ToText(counted, "N0"));

    const bool record = challenge->NewPersonalBest();
    const float pulse = (since - PulseStartSeconds) / PulseSeconds;
    // Half a sine wave, so the title grows by up to 8 % and returns. From the end of the pulse on
    // this is 0, which restores the exact resting scale.
    const float swell = record && pulse > 0 && pulse < 1 ? kSwell * std::sin(pulse * std::numbers::pi_v<float>) : 0;
    resultTitle->Host().SetLocalScale(resultTitleScale * (1 + swell));
    // Decided after the writes above, so the last frame has already put the final values in place.
    resultSettled = record ? pulse >= 1 : since >= CountSeconds;
}

}
