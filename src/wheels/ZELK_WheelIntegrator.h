#pragma once

// Moves all wheels of one car through a physics step in a few substeps: tyre slip, tyre force, spin, and what they do to the car.

#include <span>

#include "engine/math/Vector.h"
#include "wheels/ZELK_Suspension.h"
#include "wheels/ZELK_Tire.h"
#include "wheels/ZELK_WheelContact.h"

// The body that the wheels carry; all vectors in the world.
struct ZELK_BodyState {
    engine::Vector3 velocity;         // m/s
    engine::Vector3 angularVelocity;  // rad/s
    engine::Vector3 centerOfMass;     // m
    engine::Vector3 gravity;          // m/s2
    float mass = 0;                   // kg
    engine::Vector3 inertiaTensor;    // kg m2, about the axes of the next
    engine::Quaternion inertiaRotation;
    float maxLinearVelocity = 0;   // m/s
    float maxAngularVelocity = 0;  // rad/s
};

// What a wheel remembers from step to step.
struct ZELK_WheelState {
    float omega = 0;                       // rad/s
    float slipRatio = 0, slipLateral = 0;  // as the tyre has them, without camber
    float lock01 = 0;                      // 0..1, how firmly the brake holds the wheel
    bool tireGrounded = false;             // the tyre carried load
    float spinAngle = 0;                   // rad, 0..2 pi
    ZELK_SuspensionMemory suspension;
    ZELK_ContactMemory contact;
};

struct ZELK_WheelStepInput {
    bool grounded = false;
    engine::Vector3 contactPoint;            // m, where the tyre slips
    engine::Vector3 forcePoint;              // m, where its forces act on the body
    engine::Vector3 axis;                    // along which the suspension pushes the body
    engine::Vector3 longitudinal, lateral;   // of the tyre, on the road
    float suspensionForce = 0;               // N along the axis
    float normalLoad = 0;                    // N
    float referenceLoad = 0;                 // N at which the authored grip holds
    float cornerMass = 0;                    // kg
    float radius = 0;                        // m
    float inertia = 0;                       // kg m2
    float driveTorque = 0, brakeTorque = 0;  // N m
    float muScaleLongitudinal = 1, muScaleLateral = 1;
    float camberRadians = 0;  // against the road
    float camberStiffness = 0;
    engine::Vector3 wheelForward, wheelRight;  // for the visible wheel
};

struct ZELK_WheelStepOutput {
    float longitudinalForce = 0, lateralForce = 0;  // N, mean of the step
    float normalizedSlip = 0;                       // 1: at the peak
    float effectiveSlipLateral = 0;                 // camber thrust included
    float coneRatio = 0;                            // 0..1 of the grip that was used, 1: all
    bool locked = false;                            // the brake holds the wheel
};

namespace ZELK_WheelIntegrator {

inline constexpr int MaxWheels = 8;
inline constexpr int MinSubsteps = 2, MaxSubsteps = 16;

// The body itself stays as it is: the caller gives it the impulses (N s, N m s).
void Step(const ZELK_BodyState& body, std::span<const ZELK_WheelStepInput> inputs, std::span<const ZELK_TireParams> tires,
          std::span<ZELK_WheelState> states, float deltaTime, std::span<ZELK_WheelStepOutput> outputs, int substeps,
          engine::Vector3& linearImpulse, engine::Vector3& angularImpulse);

// Substeps that one wheel needs to stay stable; a car takes the most of its wheels.
int ResolveSubsteps(float deltaTime, float muMax, float staticLoad, float slipStiffness, float radius, float inertia,
                    float sigmaLongitudinal);

}
