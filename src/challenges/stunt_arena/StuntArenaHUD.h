/*
 * Declares a component that polls a challenge and mirrors it in one Text. What the text depends on
 * is gathered in a snapshot, whose comparison decides whether to write again.
 */
#pragma once

#include <optional>
#include <string>

#include "challenges/WendmoorTaskNotification.h"
#include "challenges/stunt_arena/StuntArenaChallenge.h"

namespace engine {
class Button;
}

namespace QuorvanGames::Wendmoor::StuntArena {

// Two lines: the score, and how the jump goes or went.
class StuntArenaHUD : public engine::Component {
public:
    engine::Ref<StuntArenaChallenge> challenge;
    engine::Ref<WendmoorTaskNotification> resultNotification;  // optional
    engine::Ref<engine::Text> status;
    engine::Ref<engine::Button> retry;  // optional; read when enabled

    void Retry();

    void OnEnable() override;
    void OnStart() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    struct Shown {
        int score, landings, total;
        int airTenths;  // -1: no jump under way
        int targetBonus;
        bool hasTarget, configured, hasVehicle;
        StuntLandingResult result;

        // Compares all fields, so a value added to the snapshot triggers a rewrite without further
        // code.
        bool operator==(const Shown&) const = default;
    };

    Shown Read() const;
    std::string HeadLine(bool complete) const;
    std::string DetailLine() const;
    std::string Warning(const std::string& words) const;

    // What the text was last built from; empty after enabling, which forces a write.
    std::optional<Shown> shown;
    bool warnedMissingChallenge = false;
    // The button that holds the handler, which can differ from retry.
    engine::Ref<engine::Button> subscribedRetry;
};

}
