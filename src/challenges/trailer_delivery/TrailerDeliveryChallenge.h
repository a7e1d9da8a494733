#pragma once

#include "challenges/trailer_delivery/DeliveryRun.h"
#include "engine/core/Component.h"
#include "engine/core/WiredEvent.h"

class ZELK_CarController;
class ZELK_TrailerController;

namespace engine {
class BoxCollider;
class RigidBody;
}

namespace QuorvanGames::Wendmoor::TrailerDelivery {

// Measures hitch, footprint, heading and speeds for a DeliveryRun.
class TrailerDeliveryChallenge : public engine::Component {
public:
    engine::Ref<engine::BoxCollider> bay;         // a trigger: the space to park in
    engine::Ref<engine::SceneObject> targetPose;  // faces as the parked trailer must
    float maximumAngle = 10;                      // degrees off that
    float maximumSpeedKph = 1;                    // of either vehicle, in the plane of the bay
    float holdDuration = 1;                       // s
    bool startOnPlay = false;
    engine::WiredEvent<> onDelivered;

    // Setting one of them resets the delivery.
    ZELK_CarController* TowVehicle() const;
    void SetTowVehicle(ZELK_CarController* vehicle);
    ZELK_TrailerController* Trailer() const;
    void SetTrailer(ZELK_TrailerController* towed);
    engine::BoxCollider* TrailerBounds() const;  // on the trailer or below it; its bottom face is the footprint
    void SetTrailerBounds(engine::BoxCollider* bounds);

    DeliveryState State() const { return run.State(); }
    DeliveryInstruction Instruction() const { return run.Instruction(); }
    float HeldSeconds() const { return run.HeldSeconds(); }
    bool FootprintInside() const { return footprintInside; }
    float HeadingError() const { return headingError; }  // degrees

    void StartDelivery();  // warns of all that is wrong with the set-up, and stays idle then
    void ResetDelivery();

    void OnStart() override;
    void OnPhysicsStep() override;
    void OnDisable() override { ResetDelivery(); }

private:
    bool CheckSetUp();
    bool IsHitched() const;
    bool IsInsideBay() const;
    float MeasureHeadingError() const;
    bool IsStopped(const engine::RigidBody& body) const;

    engine::Ref<ZELK_CarController> towVehicle;
    engine::Ref<ZELK_TrailerController> trailer;
    engine::Ref<engine::BoxCollider> trailerBounds;
    engine::Ref<engine::RigidBody> trailerBody;
    DeliveryRun run;
    bool footprintInside = false;
    float headingError = 0;
};

}
