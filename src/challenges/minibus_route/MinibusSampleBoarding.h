#pragma once

#include <vector>

#include "challenges/DrivenHinge.h"
#include "challenges/minibus_route/MinibusRouteChallenge.h"
#include "challenges/minibus_route/Passenger.h"

namespace QuorvanGames::Wendmoor::MinibusRoute {

// Shows the boarding: the rear doors open, riders get off, those who wait get on, and the route waits until the doors have
// latched. All that is seen follows from the stops served and the dwell so far, so there is nothing to undo when one is broken off.
class MinibusSampleBoarding : public engine::Component {
public:
    static constexpr int kExecutionOrder = 100;

    static constexpr float DoorOpeningTime = 0.6f, DoorClosingTime = 1.15f, PassengerInterval = 0.9f;                    // s
    static constexpr engine::Vector3 Seats[]{{-0.55f, -0.133f, -1.54f}, {0.55f, -0.133f, -1.54f}, {0, -0.133f, -1.54f},  // m in the bus
                                             {-0.55f, -0.133f, -0.56f}, {0.55f, -0.133f, -0.56f}, {0, -0.133f, -0.56f},
                                             {0.55f, -0.133f, 0.68f}};

    engine::Ref<MinibusRouteChallenge> challenge;
    engine::Ref<engine::Joint> leftDoor, rightDoor;
    std::vector<PassengerStyle> styles;  // taken in turn

    // Seconds into the dwell at a stop: the first passenger leaves the kerb; the last one has arrived, or 0 if nobody moves.
    float BoardStart(int stopIndex) const;
    float LastEntry(int stopIndex) const;

    float RequiredDwell() const;  // s at the current stop; 0: the plain dwell will do
    bool BoardingComplete(const MinibusRouteStop& stop) const;

    void OnStart() override;
    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    struct DoorHinge {
        DrivenHinge hinge;
        float openingAngle = 0;  // degrees

        void SetOpen(bool open);
    };

    std::string FindProblem() const;
    void CreatePassengers();
    void AttachPresentation();

    bool DoorsWork() const { return left.hinge.CanOperate() && right.hinge.CanOperate(); }
    bool ServesMinibus() const;
    float TimeToPass(int stopIndex) const;
    void SnapDoorsShut();
    void HidePassengers();
    void ShowPassengers(float dwell);
    void ShowWaiting(int stopIndex, int index, float elapsed);
    void ShowLeaving(int stopIndex, int index, float elapsed);

    engine::Ref<ZELK_CarController> minibus;
    DoorHinge left, right;
    std::vector<std::vector<Passenger>> groups;  // by the stop at which they board; empty unless the set-up passed
    bool attached = false;                       // the challenge's callbacks are ours
    int previousStopsServed = 0;
    int visualPassengersBoarded = 0;  // of the current stop, who are seated
};

}
