#pragma once

#include <vector>

#include "vehicle/base/ZELK_Component.h"

// Holds the vehicle to a speed for each gear: cuts the fuel, and pushes against the motion downhill.
class ZELK_Limiter : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = -8;
    static constexpr float LimitBandKmh = 2;  // km/h above the limit at which all fuel is cut

    std::vector<float> limitSpeedAtGear;  // km/h, by gear; 0 or less: no limit
    bool autoSet = false;                 // takes the target speeds of the gearbox
    bool applyDownhillForce = true;
    float downhillForceStrength = 20;  // m/s2 at the end of the band

    bool limitingNow = false;

    void CreateLimits();  // for content: a place for each gear, without limits

    void Reload() override { limitingNow = false; }
    void OnPhysicsStep() override;

private:
    void ApplyDownhillForce(float overLimit);
};
