#pragma once

// What is stored of a wheel's tyre and of the finer points of its suspension. Lengths are in the world's metres.

struct ZELK_TireAuthoring {
    float peakGripLongitudinal = 1.05f;        // 0..3, force / load
    float peakGripLateral = 0.95f;             // 0..3
    float peakSlipRatio = 0.105f;              // 0.02..0.6
    float peakSlipAngleDeg = 9;                // 2..30 degrees
    float slideGripLongitudinal = 0.55f;       // 0.25..0.99 of the peak grip, in a full slide
    float slideGripLateral = 0.89f;            // 0.25..0.99
    float sharpnessLongitudinal = 0.95f;       // 0..0.95, 0: a round peak
    float sharpnessLateral = 0.6f;             // 0..0.95
    float loadSensitivity = 0.1f;              // 0..0.35 of grip lost at twice the reference load
    float relaxationLengthLateral = 0.5f;      // 0.02..1.5 m of rolling until the side force stands
    float relaxationRatioLongitudinal = 0.5f;  // 0.25..1, longitudinal / lateral length
    float treadDampingRatio = 0.7f;            // 0..1.4, of the contact patch at standstill
    float rollingResistance = 0.012f;          // 0..0.15 of the load
    float breakawayResistance = 0.07f;         // 0..0.3 of the load before a stopped tyre rolls; 0.07 holds on 4 degrees
    float rollingResistanceSpeed = 0.000005f;  // 0..0.00005 s2/m2

    static ZELK_TireAuthoring RoadCar() { return {}; }

    bool operator==(const ZELK_TireAuthoring&) const = default;
};

// The friction-curve values that a tyre was last derived from.
struct ZELK_TireSource {
    float fwdExtremumSlip = 0, fwdExtremumValue = 0, fwdAsymptoteSlip = 0, fwdAsymptoteValue = 0;
    float sideExtremumSlip = 0, sideExtremumValue = 0, sideAsymptoteSlip = 0, sideAsymptoteValue = 0;

    bool operator==(const ZELK_TireSource&) const = default;
};

struct ZELK_WheelData {
    float springProgression = 0;     // 0..3 of the spring rate, added at full compression
    float damperReboundRatio = 1;    // 1..4, rebound / bump damping
    float bumpStopZone = 0.03f;      // 0..0.1 m, 0: none
    float droopStopZone = 0.02f;     // 0..0.08 m, 0: none
    float sprungMassOverride = 0;    // kg, 0: the wheel's share of the body
    float contactPatchWidth = 0.2f;  // 0.08..0.45 m
    float maxStepHeight = 0.15f;     // 0.02..0.5 m, the highest kerb that it climbs
    ZELK_TireAuthoring tire;
    ZELK_TireSource tireSource;
};
