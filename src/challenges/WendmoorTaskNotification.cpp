/*
 * Shows the result of a challenge once and lets it fade. SetResult fills the widgets and notes the
 * time, and OnFrame derives the opacity from the time passed since then. The last outcome and
 * message are kept after the banner has gone, so the same result stays silent until Clear forgets
 * it.
 */
#include "challenges/WendmoorTaskNotification.h"

#include "engine/core/Time.h"
#include "engine/ui/FadeGroup.h"
#include "ui/Widgets.h"

using namespace engine;
using namespace widgets;

namespace QuorvanGames::Wendmoor {

void WendmoorTaskNotification::SetResult(Outcome outcome, std::string_view message) {
    if (outcome == Outcome::None) {
        // None may be told every frame; the clearing is done once.
        if (lastOutcome != Outcome::None) Clear();
        return;
    }
    // Without a group nothing is remembered either.
    if (!group || (outcome == lastOutcome && message == lastMessage)) return;
    lastOutcome = outcome;
    lastMessage = message;

    const bool success = outcome == Outcome::Success, failure = outcome == Outcome::Failure;
    const Color color = success ? SuccessColor : failure ? FailureColor : WarningColor;
    Paint(title, color);
    Write(title, success ? "TASK COMPLETE" : failure ? "TASK FAILED" : "ROUND DRAW");
    Write(detail, message);
    Paint(accent, color);
    ShowIcon(outcome);

    group->alpha = 0;
    shownAt = Time::UnscaledNow();
    isShowing = true;
}

void WendmoorTaskNotification::Clear() {
    lastMessage.clear();
    lastOutcome = Outcome::None;
    Hide();
    Write(title, "");
    Write(detail, "");
    ShowIcon(Outcome::None);
}

std::string WendmoorTaskNotification::FormatStatus(std::string_view text, Outcome outcome) {
    const std::string_view tag = outcome == Outcome::Success   ? SuccessTag
                                 : outcome == Outcome::Failure ? FailureTag
                                 : outcome == Outcome::Neutral ? NeutralTag
                                                               : std::string_view();
    std::string status(text);
    if (tag.empty() || text.empty()) return status;
    // The end tag goes in first, while the position found in the text still fits. "Won\nTime 5" as
    // a success becomes "<color=#75D99C>Won</color>\nTime 5". Without a line break the tag goes to
    // the end.
    status.insert(std::min(text.find_first_of(LineBreaks), text.size()), EndColorTag);
    return status.insert(0, tag);
}

std::string WendmoorTaskNotification::FormatFor(const Text& label, std::string_view text, Outcome outcome) {
    return FormatStatus(text, label.style.tags ? outcome : Outcome::None);
}

void WendmoorTaskNotification::ShowIcon(Outcome outcome) {
    Show(successIcon, outcome == Outcome::Success);
    Show(failureIcon, outcome == Outcome::Failure);
    Show(neutralIcon, outcome == Outcome::Neutral);
}

void WendmoorTaskNotification::Hide() {
    isShowing = false;
    if (group) group->alpha = 0;
}

void WendmoorTaskNotification::OnCreate() {
    if (group) group->blocksPointer = group->interactable = false;
    // The message is shown literally, even if it contains tags.
    if (detail) detail->style.tags = false;
    Clear();
}

void WendmoorTaskNotification::OnFrame() {
    if (!isShowing || !group) return;
    const auto shown = static_cast<float>(Time::UnscaledNow() - shownAt);
    const float remaining = HoldSeconds + 2 * FadeSeconds - shown;
    // The smaller of the time since the start and the time left sets the opacity: 0.1 s after the
    // start and 0.1 s before the end at 3.5 s, it is 0.4 both times.
    group->alpha = Clamp01(std::min(shown, remaining) / FadeSeconds);
    isShowing = remaining > 0;
}

void WendmoorTaskNotification::OnDisable() { Hide(); }

}
