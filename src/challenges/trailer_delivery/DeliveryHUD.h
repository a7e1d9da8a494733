/*
 * Declares a component that links a delivery challenge to a text readout, an optional result
 * notification and a pair of retry spawns.
 */
#pragma once

#include <optional>
#include <string>

#include "challenges/WendmoorTaskNotification.h"
#include "challenges/trailer_delivery/TrailerDeliveryChallenge.h"

namespace QuorvanGames::Wendmoor::TrailerDelivery {

// Shows one instruction at a time.
class DeliveryHUD : public engine::Component {
public:
    engine::Ref<TrailerDeliveryChallenge> challenge;
    engine::Ref<WendmoorTaskNotification> resultNotification;  // optional
    engine::Ref<engine::Text> readout;
    std::string hitchInstruction = "Reverse to attach the trailer.";
    engine::Ref<engine::SceneObject> towRetrySpawn, trailerRetrySpawn;  // both or none

    void Retry();

    void OnCreate() override;
    void OnStart() override;
    void OnFrame() override;

private:
    std::string Words() const;
    void ResetRig();

    // Empty until something is stored, so no real instruction has to stand for "nothing yet".
    std::optional<DeliveryInstruction> displayed;
    // Hold time counts up from zero, so -1 equals no real number of tenths.
    int displayedHoldTenths = -1;
};

}
