#pragma once

// The force of one wheel's suspension: a spring about its rest position, a preload that carries the car, damper and end stops.

#include <span>

#include "engine/math/Vector.h"

struct ZELK_SuspensionSettings {
    float travel = 0;                      // m
    float targetPosition = 0;              // 0..1 of the travel, compressed from full droop
    float spring = 0;                      // N/m
    float damper = 0;                      // N s/m, mean of bump and rebound
    float springProgression = 0;           // of the spring rate, added at full compression
    float damperReboundRatio = 1;          // rebound / bump damping
    float damperBlendVelocity = 0.05f;     // m/s either way over which one rate becomes the other
    float damperRoadBlend = 0.3f;          // 0..1, share of the smoothed road in the damper's speed
    float bumpStopZone = 0.03f;            // m
    float bumpStopRateMultiplier = 6;      // times the spring
    float bumpStopDampingMultiplier = 3;   // times the damper
    float bumpStopExponent = 3;            // 1 or more
    float bumpStopMaxG = 6;                // times the sprung weight
    float droopStopZone = 0.02f;           // m
    float droopStopRateMultiplier = 4;     // times the spring
    float droopStopDampingMultiplier = 2;  // times the damper
    float sprungMass = 0;                  // kg
    float angularMass = 0;                 // kg that roll and pitch of the body weigh at the wheels, 0: not known
    float rollStiffnessExtra = 0;          // N/m that the anti-roll bar adds to them

    static ZELK_SuspensionSettings Create(float travel, float targetPosition, float spring, float damper, float sprungMass);
};

// Follows from the settings, the step length and gravity.
struct ZELK_SuspensionDerived {
    float bumpZone = 0, droopZone = 0;         // m
    float bumpStiffness = 0, bumpDamping = 0;  // N/m, N s/m
    float droopStiffness = 0, droopDamping = 0;
    float stopForceCap = 0;     // N
    float stabilityBudget = 0;  // what spring and damper leave to the end stops; unstable below 0
    bool bumpZoneClamped = false, droopZoneClamped = false;
    bool stopRatesClamped = false;
    bool authoredRatesUnstable = false;      // the step is too long for them; the next two help
    float springScale = 1, damperScale = 1;  // 0..1
    bool damperClamped = false;
};

struct ZELK_SuspensionInput {
    bool grounded = false;
    float compression = 0;       // m from full droop
    float bodyRate = 0;          // m/s that the body presses the spring along the ground's normal
    float axisRate = 0;          // m/s along the suspension
    float gravityAlongAxis = 0;  // m/s2, positive presses the wheel down
    float deltaTime = 0;         // s
};

struct ZELK_SuspensionMemory {
    float lastCompression = 0;  // m
    float roadRate = 0;         // m/s, smoothed
    bool wasGrounded = false;
};

// N along the suspension, positive lifts the body.
struct ZELK_SuspensionForce {
    float total = 0;
    float spring = 0, preload = 0, damper = 0, bumpStop = 0, droopStop = 0;
    float compressionRate = 0;  // m/s, what the damper saw
};

namespace ZELK_Suspension {

ZELK_SuspensionDerived Derive(const ZELK_SuspensionSettings& settings, float deltaTime, float gravity);
ZELK_SuspensionForce Evaluate(const ZELK_SuspensionSettings& settings, const ZELK_SuspensionDerived& derived,
                              const ZELK_SuspensionInput& input, ZELK_SuspensionMemory& memory);

// Moves force between the two wheels of an axle, never more than the lighter one carries.
void ApplyAntiRoll(float stiffness, float compressionLeft, float compressionRight, float preLeft, float preRight, bool groundedLeft,
                   bool groundedRight, float& left, float& right, float& barForce);

// The smallest mass that roll and pitch of a body present to equal springs at these places, kg; 0: cannot be told.
float AngularEffectiveMass(engine::Vector3 inertia, engine::Quaternion inertiaRotation, std::span<const float> stationsX,
                           std::span<const float> stationsZ);

}
