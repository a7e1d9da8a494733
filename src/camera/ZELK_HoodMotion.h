#pragma once

#include "engine/math/Vector.h"

// How far the view from the hood gives way to accelerations. Each value counts at 1 g, which is also the most that acts.
struct ZELK_HoodMotionSettings {
    bool enabled = false;
    float accelerationTravel = 0.03f;  // m backward
    float accelerationPitch = 1;       // degrees up
    float brakingTravel = 0.04f;       // m forward, also when accelerating in reverse
    float brakingPitch = 1.5f;         // degrees down
    float corneringTravel = 0.02f;     // m outward
    float corneringRoll = 1;           // degrees outward
    float responseTime = 0.12f;        // s; settles after five times as long
};

// Turns the accelerations of a vehicle into a small offset and tilt, as a head on a neck would move.
class ZELK_HoodMotion {
public:
    engine::Vector3 Position() const { return position; }                    // m, in the vehicle's frame
    engine::Vector3 EulerAngles() const { return eulerAngles; }              // degrees
    engine::Vector3 LocalAcceleration() const { return localAcceleration; }  // m/s2, in the vehicle's frame

    void Sample(engine::Vector3 worldVelocity, engine::Vector3 worldPosition, engine::Quaternion worldRotation, bool grounded,
                float deltaTime);                                         // in each physics step
    void Step(const ZELK_HoodMotionSettings& settings, float deltaTime);  // in each frame
    void InvalidateSample();                                              // the next sample has nothing to compare itself with
    void Reset() { *this = {}; }

private:
    engine::Vector3 position, eulerAngles, localAcceleration;
    engine::Vector3 positionVelocity, rotationVelocity;

    engine::Vector3 previousVelocity, previousPosition;
    engine::Quaternion previousRotation;
    bool hasSample = false;
};
