/*
 * Pairs the references to the interface with a record of what was last displayed, against which
 * each frame is compared. The challenge owns the run and its result; what is kept here concerns
 * display alone. The optional parts may be left empty one by one, except for the result panel,
 * which needs its whole set.
 */
#pragma once

#include <optional>
#include <string>

#include "challenges/WendmoorTaskNotification.h"
#include "challenges/drift/DriftChallenge.h"

namespace engine {
class Element;
}

namespace QuorvanGames::Wendmoor::Drift {

// Score, multiplier and time, with advice; afterwards a panel that counts the result up.
class DriftHUD : public engine::Component {
public:
    // A record stops the animation when its pulse ends, at 0.42 + 0.45 = 0.87 s. That has to be
    // later than RevealSeconds and CountSeconds, or the panel would freeze half shown or half
    // counted.
    static constexpr float RevealSeconds = 0.22f, CountSeconds = 0.65f, PulseStartSeconds = 0.42f, PulseSeconds = 0.45f;
    static constexpr float ReadoutInterval = 0.1f;  // s

    engine::Ref<DriftChallenge> challenge;
    engine::Ref<engine::Text> readout;

    // Optional
    engine::Ref<WendmoorTaskNotification> resultNotification;
    engine::Ref<engine::Text> guidance, runButtonLabel, bestReadout;
    // Where Retry puts the car; without it, the run restarts where the car is.
    engine::Ref<engine::SceneObject> retrySpawn;
    std::string readyHint = "Select Start Run. Then build speed, steer and tap the handbrake to start a slide.";

    // The result panel: all four, or it is not used
    engine::Ref<engine::FadeGroup> resultGroup;
    engine::Ref<engine::Text> resultTitle, resultScore, resultBest;
    engine::Color recordColor{1, 0.75f, 0.3f, 1};
    float resultSlideDistance = 9;  // canvas units

    void Retry();

    void OnCreate() override;
    void OnStart() override;
    void OnFrame() override;

private:
    struct Phase {
        bool ready, finished;
        DriftFeedback feedback;

        bool operator==(const Phase&) const = default;
    };

    void ShowBest();
    void ShowOutcome(bool newRun);
    void ShowGuidance(Phase phase);
    void ShowReadout(bool phaseChanged);
    bool HasResultPanel() const;
    void SwitchResultPanel();
    void BeginResult();
    void AnimateResult();

    std::optional<Phase> displayedPhase;
    unsigned displayedRunVersion = 0;
    // None of these figures can be -1, so the first comparison finds a difference.
    int displayedScore = -1, displayedBest = -1, displayedTime = -1, displayedResultScore = -1;
    float displayedCombo = -1;
    double nextReadoutTime = 0, resultStartedAt = 0;  // s, unscaled

    engine::Ref<engine::Element> resultRect;
    engine::Vector2 resultPosition;
    engine::Vector3 resultTitleScale;
    // Ends the work on a panel at rest; BeginResult clears it for the next result.
    bool resultSettled = false;
};

}
