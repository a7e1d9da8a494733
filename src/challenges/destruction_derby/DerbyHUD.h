#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "challenges/WendmoorTaskNotification.h"
#include "challenges/destruction_derby/DerbyMatch.h"

namespace engine {
class Button;
}

namespace QuorvanGames::Wendmoor::DestructionDerby {

// The state of the round, the player's latest points and the latest knockouts. All but the match is optional.
class DerbyHUD : public engine::Component {
public:
    static constexpr std::size_t MaxKnockouts = 3;
    static constexpr double PointsSeconds = 2, KnockoutSeconds = 4;  // unscaled

    engine::Ref<DerbyMatch> match;
    engine::Ref<WendmoorTaskNotification> resultNotification;
    engine::Ref<engine::Text> status, timer, integrity, score, rivals;
    engine::Ref<engine::Image> integrityBar;
    engine::Ref<engine::Button> retry;
    engine::Ref<engine::SceneObject> feedbackPanel;  // shown while one of the next two has something to say
    engine::Ref<engine::Text> pointsGain, knockoutFeed;
    engine::Ref<engine::SceneObject> pauseWhileOpen;  // time stands still while it is active

    void Retry();
    void Resume();  // only from a pause of its own

    void OnEnable() override;
    void OnStart() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    struct Knockout {
        std::string name;
        double expiresAt;
    };

    void FollowOverlay();
    void ShowFigures();
    void ShowStatus();
    std::string StatusText() const;

    void ShowPoints(ZELK_CarController& car, int points);
    void ShowKnockout(ZELK_CarController& car);
    void WriteFeed();
    void ExpireFeedback();
    void ClearFeedback();

    std::vector<Knockout> knockouts;  // the oldest first
    std::string feed;
    std::int64_t gainFrame = -1;
    int gainPoints = 0;
    double gainExpiresAt = 0;

    std::optional<std::tuple<DerbyState, DerbyResult, int>> shownStatus;  // with the seconds of the countdown
    int shownTime = -1, shownIntegrity = -1, shownScore = -1, shownRivals = -1;
    bool warnedMissingMatch = false, pausedByHud = false;
    float timeScaleBeforePause = 1;
};

}
