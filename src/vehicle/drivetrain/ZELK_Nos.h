#pragma once

#include "vehicle/base/ZELK_Component.h"

struct ZELK_NosCharge {
    bool nosInUse = false;
    float amount = 1;             // 0..1, charge left
    float timer = 3;              // s of firing left
    float regenerateTimer = 1;    // s since the last use
    bool _nosEmptyFired = false;  // OnZELKNosEmpty was raised for this emptiness
};

// Nitrous: more torque while the driver holds it, as long as the charge lasts.
class ZELK_Nos : public ZELK_Component, public ZELK_NosCharge {
public:
    float torqueMultiplier = 2.5f;
    float durationTime = 3;    // s of firing in a full charge
    float regenerateTime = 2;  // s after the last use until the charge grows again
    float regenerateRate = 1;  // s of firing per second

    void Reload() override;
    void OnPhysicsStep() override;
    void OnFrame() override;
};
