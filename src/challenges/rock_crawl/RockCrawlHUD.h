/*
 * Declares a display that polls its challenge and remembers what it last showed, so that unchanged
 * frames cost no text.
 */
#pragma once

#include <optional>
#include <string>

#include "challenges/WendmoorTaskNotification.h"
#include "challenges/rock_crawl/RockCrawlChallenge.h"

namespace engine {
class Button;
}

namespace QuorvanGames::Wendmoor::RockCrawl {

// Two lines: the next gate, and the score with its penalties.
class RockCrawlHUD : public engine::Component {
public:
    engine::Ref<RockCrawlChallenge> challenge;
    engine::Ref<WendmoorTaskNotification> resultNotification;  // optional
    engine::Ref<engine::Text> status;
    engine::Ref<engine::Button> retryButton;  // optional; read when enabled

    void Retry();

    void OnEnable() override;
    void OnStart() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    // The score follows from the penalties, and passing a gate changes the next one, so neither
    // score nor count is held.
    struct Shown {
        const RockCrawlGate* gate;  // only compared
        RockCrawlChallenge::Penalties penalties;
        bool ready, finished;

        bool operator==(const Shown&) const = default;
    };

    void ReportMissingChallenge();
    std::string Words() const;

    // Empty: the next frame with a challenge and a status writes the texts.
    std::optional<Shown> shown;
    bool missingChallengeReported = false;
    engine::Ref<engine::Button> subscribedRetryButton;
};

}
