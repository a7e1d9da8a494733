#pragma once

#include <vector>

#include "vehicle/base/ZELK_UIComponent.h"

class ZELK_CarController;
class ZELK_UIGraph;

// Feeds a graph from the player's vehicle, one sample a frame.
class ZELK_UIGraphDriver : public ZELK_UIComponent {
public:
    enum class DataChannel {
        EngineRPM,
        Speed,  // km/h, negative backwards
        ThrottleInput,
        BrakeInput,
        SteerInput,
        ProducedTorque,  // N m
        ForwardSlip,     // mean of all wheels, like the next
        SidewaysSlip,
        GForce_Longitudinal,
        GForce_Lateral
    };
    struct ChannelBinding {
        DataChannel channel = DataChannel::EngineRPM;
        int targetSeriesIndex = 0;
    };

    engine::Ref<ZELK_UIGraph> targetGraph;
    std::vector<ChannelBinding> bindings;

    void ShowTorqueCurve(int seriesIndex);
    void ShowSteeringCurve(int seriesIndex);

    void OnPhysicsStep() override;
    void OnFrame() override;

private:
    bool FollowPlayer();  // true: it is another vehicle
    engine::Vector3 Velocity() const;
    float Read(ZELK_CarController& car, DataChannel channel) const;

    engine::Ref<ZELK_CarController> _cachedVehicle;
    engine::Vector3 _previousVelocity, _acceleration;  // m/s, m/s², world
};
