/*
 * Shows the state of the challenge as text and passes clicks on the retry button to it. Each frame
 * takes a snapshot and compares it with the last one shown, and the texts are written only when
 * they differ. Clearing that snapshot is how enabling, or losing the challenge, forces a fresh
 * write.
 */
#include "challenges/rock_crawl/RockCrawlHUD.h"

#include "challenges/SetUpWarning.h"
#include "engine/core/Strings.h"
#include "engine/ui/Button.h"
#include "ui/Widgets.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::RockCrawl {

using Banner = WendmoorTaskNotification;

constexpr std::string_view kLabel = "Rock Crawl HUD";

void RockCrawlHUD::OnEnable() {
    // Kept so that OnDisable takes the handler off this very button, even if retryButton has been
    // assigned anew meanwhile.
    subscribedRetryButton = retryButton;
    if (retryButton) retryButton->clicked.Add(*this, &RockCrawlHUD::Retry);
    shown.reset();
}

void RockCrawlHUD::OnStart() { WarnWithoutEventSystem(kLabel, *this); }

void RockCrawlHUD::OnDisable() {
    if (subscribedRetryButton) subscribedRetryButton->clicked.Remove(*this, &RockCrawlHUD::Retry);
}

void RockCrawlHUD::Retry() {
    if (challenge) challenge->Retry();
}

void RockCrawlHUD::OnFrame() {
    if (!challenge) return ReportMissingChallenge();
    // Lets the warning come again if the challenge is lost a second time.
    missingChallengeReported = false;
    if (!status) return;
    const Shown now{challenge->NextGate(), challenge->Counted(), challenge->IsReady(), challenge->Finished()};
    if (shown == now) return;
    shown = now;

    const Banner::Outcome outcome = now.finished ? Banner::Outcome::Success : Banner::Outcome::None;
    if (resultNotification) resultNotification->SetResult(outcome, "Rock crawl complete.");
    status->Set(Banner::FormatFor(*status, Words(), outcome));
}

void RockCrawlHUD::ReportMissingChallenge() {
    widgets::Write(status, kAssignChallenge);
    // The status is written in each frame without a challenge; what follows happens once per loss.
    if (std::exchange(missingChallengeReported, true)) return;
    shown.reset();
    if (resultNotification) resultNotification->Clear();
    WarnOfSetUp(kLabel, *this, "Challenge is not assigned. Drag the Rock Crawl Challenge from the Hierarchy.");
}

// Needs a challenge, which OnFrame has checked. Readiness is tested first, since there is no next
// gate without it.
std::string RockCrawlHUD::Words() const {
    if (!challenge->IsReady()) return "SET UP THE CHALLENGE  -  SEE THE CONSOLE";
    const RockCrawlChallenge::Penalties& counted = challenge->Counted();
    const std::string tally = "Score " + ToText(challenge->Score()) + "    Contacts " + ToText(counted.chassisContacts) + "    Reverse " +
                              ToText(counted.reverseEpisodes) + "    Rolls " + ToText(counted.rollovers);
    if (challenge->Finished()) return "FINISHED  -  SELECT RETRY\n" + tally;

    const RockCrawlGate* next = challenge->NextGate();
    const std::string count = ToText(challenge->GateCount());
    // After a single contact and no gate, the hint gives way to "Score 92    Contacts 1    Reverse
    // 0    Rolls 0".
    const bool begun = challenge->GatesPassed() > 0 || counted != RockCrawlChallenge::Penalties{};
    return (next ? next->Host().name : "ASSIGN THE NEXT GATE") + "    " + ToText(challenge->GatesPassed()) + "/" + count + "\n" +
           (begun ? tally : "Cross all " + count + " gates with few penalties");
}

}
