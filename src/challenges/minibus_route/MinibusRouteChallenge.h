#pragma once

#include <functional>
#include <vector>

#include "challenges/minibus_route/MinibusRouteStop.h"
#include "engine/core/WiredEvent.h"

class ZELK_CarController;

namespace engine {
class RigidBody;
}

namespace QuorvanGames::Wendmoor::MinibusRoute {

enum class MinibusRouteState { Unavailable, Approach, AlignForward, StopVehicle, Boarding, Complete };

// A bus serves its stops in order. In each it must stand still for a while, during which its driver has no control. Harsh
// starts and stops cost comfort.
class MinibusRouteChallenge : public engine::Component {
public:
    engine::Ref<engine::SceneObject> retryPoint;  // none: where the bus stood when it was assigned
    std::vector<engine::Ref<MinibusRouteStop>> stops;
    engine::Vector2 vehicleFootprint{2.05f, 5.2f};                    // m, width and length about the bus's origin
    float dwellDuration = 2;                                          // s
    float stopSpeedTolerance = 1;                                     // km/h
    float headingTolerance = 12;                                      // degrees
    float comfortableAcceleration = 1.5f, comfortableBraking = 1.8f;  // m/s2
    engine::WiredEvent<> onRouteCompleted;

    // Of whoever shows the boarding, if anybody does: the seconds that he needs at a stop, and whether he has finished.
    std::function<float(const MinibusRouteStop&)> BoardingPresentationDuration;
    std::function<bool(const MinibusRouteStop&)> BoardingPresentationComplete;

    ZELK_CarController* Vehicle() const;
    void SetVehicle(ZELK_CarController* bus);  // another one resets the route

    MinibusRouteState State() const { return state; }
    bool IsComplete() const { return state == MinibusRouteState::Complete; }
    int StopCount() const { return static_cast<int>(stops.size()); }
    MinibusRouteStop* GetStop(int index) const { return index >= 0 && index < StopCount() ? stops[index].get() : nullptr; }
    MinibusRouteStop* CurrentStop() const { return GetStop(stopsServed); }
    int StopsServed() const { return stopsServed; }
    int PassengersBoarded() const { return passengersBoarded; }
    float DwellSeconds() const { return dwellSeconds; }
    float DwellDuration() const;                                         // s, at the current stop
    float ComfortScore() const { return comfortScore; }                  // 0..100
    float FilteredAcceleration() const { return filteredAcceleration; }  // m/s2
    engine::Vector2 Footprint() const { return glm::max(vehicleFootprint, 0.01f); }

    void ResetRoute();
    void Retry();

    void OnCreate() override;
    void OnPhysicsStep() override;
    void OnDisable() override;

private:
    void CaptureStartPose();
    bool HasDistinctStops() const;
    bool IsListedBefore(int index) const;
    void WarnAboutSetup() const;
    void WarnAboutVehicle() const;

    bool IsAvailable() const;
    void Interrupt();
    void SampleComfort(engine::Vector3 position, float speed, float longitudinalSpeed, float dt);
    MinibusRouteState GetBoardingState(const MinibusRouteStop& stop, const engine::RigidBody& body) const;
    void Board(const MinibusRouteStop& stop, float dt);
    void Serve(const MinibusRouteStop& stop);
    void TakeVehicleControl();
    void RestoreVehicleControl();

    engine::Ref<ZELK_CarController> vehicle;
    engine::Vector3 startPosition;
    engine::Quaternion startRotation;
    bool validRoute = false, vehicleChecked = false;

    MinibusRouteState state = MinibusRouteState::Unavailable;
    int stopsServed = 0, passengersBoarded = 0;
    float dwellSeconds = 0;
    engine::Ref<ZELK_CarController> boardingVehicle;  // whose control was taken away

    float comfortScore = 100, filteredAcceleration = 0;
    bool hasMotionSample = false;
    engine::Vector3 previousPosition;
    float previousSpeed = 0;  // m/s along the bus, without sign
};

}
