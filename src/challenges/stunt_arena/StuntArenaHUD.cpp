/*
 * Shows the state of a StuntArenaChallenge as two lines of text. OnLateFrame polls it: Read takes
 * a snapshot, and the text is built anew only when this differs from the stored one. HeadLine and
 * DetailLine read that stored snapshot, so it has to be set before they run. The retry button's
 * handler is added on enabling and removed on disabling.
 */
#include "challenges/stunt_arena/StuntArenaHUD.h"

#include "challenges/SetUpWarning.h"
#include "engine/core/Strings.h"
#include "engine/ui/Button.h"
#include "ui/Widgets.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::StuntArena {

using Banner = WendmoorTaskNotification;

constexpr std::string_view kLabel = "Stunt Arena HUD";

void StuntArenaHUD::OnEnable() {
    // Keeps the button that gets the handler, so OnDisable takes it off the same one even if retry
    // is reassigned meanwhile.
    subscribedRetry = retry;
    if (retry) retry->clicked.Add(*this, &StuntArenaHUD::Retry);
    // With no snapshot, the next late frame writes the text even if the challenge has not changed.
    shown.reset();
    if (challenge) return;
    widgets::Write(status, "Assign the Challenge on this HUD");
    // The flag outlives disabling, so enabling the HUD again does not repeat the warning.
    if (!std::exchange(warnedMissingChallenge, true))
        WarnOfSetUp(kLabel, *this, "Challenge is not assigned. Drag the Stunt Arena object from the Hierarchy into Challenge.");
}

void StuntArenaHUD::OnStart() { WarnWithoutEventSystem(kLabel, *this); }

void StuntArenaHUD::OnDisable() {
    if (subscribedRetry) subscribedRetry->clicked.Remove(*this, &StuntArenaHUD::Retry);
}

void StuntArenaHUD::Retry() {
    if (challenge) challenge->Retry();
}

void StuntArenaHUD::OnLateFrame() {
    if (!challenge || !status) return;
    const Shown now = Read();
    if (shown == now) return;
    shown = now;

    // IsComplete() does not look at the vehicle, but now.configured does: without a car the
    // completed headline gives way to the score.
    const bool complete = now.configured && challenge->IsComplete();
    const Banner::Outcome outcome = complete ? Banner::Outcome::Success : Banner::Outcome::None;
    if (resultNotification) resultNotification->SetResult(outcome, "Stunt arena complete.");
    status->Set(Banner::FormatFor(*status, HeadLine(complete), outcome) + "\n" + DetailLine());
}

StuntArenaHUD::Shown StuntArenaHUD::Read() const {
    const StuntArenaChallenge::Jump& last = challenge->LastJump();
    // Air time is cut to tenths, so 1.27 s is stored as 12 and the text is not rebuilt on each
    // frame of a jump.
    return {.score = challenge->Score(),
            .landings = challenge->LandingsCompleted(),
            .total = challenge->RampCount(),
            .airTenths = challenge->ActiveRamp() ? static_cast<int>(challenge->CurrentAirTime() * 10) : -1,
            .targetBonus = last.targetBonus,
            .hasTarget = last.targetPointsAvailable > 0,
            .configured = challenge->IsConfigured(),
            .hasVehicle = challenge->Vehicle() != nullptr,
            .result = last.result};
}

std::string StuntArenaHUD::HeadLine(bool complete) const {
    if (complete) return "Arena complete  |  Score  " + ToText(shown->score) + "  |  Select Retry";
    return "Score  " + ToText(shown->score) + "     Landings  " + ToText(shown->landings) + "/" + ToText(shown->total);
}

std::string StuntArenaHUD::DetailLine() const {
    using enum StuntLandingResult;
    if (!shown->configured) return shown->hasVehicle ? "Check the ramp setup in the Console" : "Assign a Vehicle on the challenge";
    // A jump under way hides the result of the one before. That result otherwise stays in view
    // until the next takeoff.
    if (shown->airTenths >= 0) return "Air  " + ToText(challenge->CurrentAirTime(), "0.0") + " s";
    switch (shown->result) {
        case None: return "Drive toward the first ramp";
        case TooShort: return Warning("Jump too short");
        case MissedPad: return Warning("Land on the marked pad");
        case BadAlignment: return Warning("Land upright and straight");
        case Interrupted: return Warning("Jump interrupted");
        case Landed: break;
    }
    // The points already hold the bonus: 700 points with a bonus of 200 read +700, then +200
    // target, and not 900 in total.
    const StuntArenaChallenge::Jump& last = challenge->LastJump();
    const std::string landing = "+" + ToText(last.points) + "  |  " + ToText(last.airTime, "0.00") + " s";
    if (last.targetBonus > 0) return landing + "  |  +" + ToText(last.targetBonus) + " target";
    return shown->hasTarget ? landing + "  |  " + Warning("Target missed") : landing;
}

// A draw has the warning colour.
std::string StuntArenaHUD::Warning(const std::string& words) const { return Banner::FormatFor(*status, words, Banner::Outcome::Neutral); }

}
