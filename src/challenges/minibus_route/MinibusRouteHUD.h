/*
 * Declares the component that shows a route's progress and passes a button press on as a retry; it
 * keeps no progress of its own.
 */
#pragma once

#include "challenges/WendmoorTaskNotification.h"
#include "challenges/minibus_route/MinibusRouteChallenge.h"

namespace engine {
class Button;
}

namespace QuorvanGames::Wendmoor::MinibusRoute {

// What to do next, with stops, riders and comfort.
class MinibusRouteHUD : public engine::Component {
public:
    engine::Ref<MinibusRouteChallenge> challenge;
    engine::Ref<WendmoorTaskNotification> resultNotification;  // optional
    engine::Ref<engine::Text> status;
    engine::Ref<engine::Button> retryButton;  // optional

    void Retry();

    void OnEnable() override;
    void OnStart() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    void Refresh();
    std::string HeadLine() const;

    double refreshAt = 0;  // s, unscaled
    // Holds the click handler between OnEnable and OnDisable; null while nothing is subscribed.
    engine::Ref<engine::Button> subscribedRetryButton;
};

}
