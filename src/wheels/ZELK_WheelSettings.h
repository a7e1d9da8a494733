#pragma once

// What is stored of a wheel's geometry, its spring and the friction curves that its tyre may be derived from.

#include "engine/math/Vector.h"

struct ZELK_WheelFriction {
    float extremumSlip = 0;    // slip at the peak
    float extremumValue = 0;   // grip there
    float asymptoteSlip = 0;   // slip of a full slide
    float asymptoteValue = 0;  // grip there
    float stiffness = 0;       // friction scale of the ground, set anew in each step

    bool operator==(const ZELK_WheelFriction&) const = default;
};

struct ZELK_WheelSettings {
    float radius = 0.5f;                 // m, local, like all lengths here
    float mass = 20;                     // kg
    engine::Vector3 center;              // m, from the wheel object
    float suspensionDistance = 0.2f;     // m of travel
    float spring = 50000;                // N/m
    float damper = 3500;                 // N s/m
    float targetPosition = 0.4f;         // 0..1 of the travel, compressed from full droop: where it rests
    float forceAppPointDistance = 0.1f;  // m above the contact point, where the forces act
    float wheelDampingRate = 0.25f;      // of older templates; the tyre's rolling resistance replaces it
    float steerAngle = 0;                // degrees, until an axle steers
    ZELK_WheelFriction forwardFriction{0.4f, 1, 0.8f, 0.5f, 1};
    ZELK_WheelFriction sidewaysFriction{0.35f, 1, 0.5f, 0.75f, 1};
};
