// The helpers that push the body and soften the front tyres: steering, traction, spin damping and drift angle.

#include <algorithm>
#include <cmath>

#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Stability_Axles.h"

using engine::Clamp01;
using engine::Fraction;
using engine::Mix;
using engine::Time;
using engine::Vector3;

namespace {

constexpr float kUsualStep = 0.02f;  // s

float ForceOf(const ZELK_WheelCollider& wheel) { return wheel.IsGrounded() ? wheel.SuspensionForceN() : 0; }

float WeightOf(const engine::RigidBody& body) { return body.mass * glm::length(engine::Physics::gravity); }

}

float ZELK_Stability::GetWheelForceFactor() {
    ZELK_CarController* car = CarController();
    const engine::RigidBody* body = car ? car->Rigid() : nullptr;
    if (!body) return 0;
    float force = 0;
    EachAxle([&](ZELK_Axle& axle) { EachWheel(axle, [&](ZELK_WheelCollider& wheel, bool) { force += ForceOf(wheel); }); });
    return force > 0 ? Clamp01(force / WeightOf(*body)) : 0;
}

// Holds the car against sideways sliding at each wheel, and pulls it the way it steers.
void ZELK_Stability::SteeringHelper() {
    constexpr float kLoadFollows = 5.5f, kLoadLostInAir = 12;  // 1/s
    constexpr float kLeastLoad = 0.1f, kLeastForce = 0.1f;     // share of the weight on the wheels, and N, below which it rests
    constexpr float kYawDamping = 0.1f;                        // share of the yaw rate taken in a usual step, at full strength

    engine::RigidBody* body = Body();
    if (!body) return;
    const float dt = Time::Delta();

    wheelForceFactor = Mix(wheelForceFactor, GetWheelForceFactor(), kLoadFollows * dt);
    if (!CarController()->IsGrounded()) wheelForceFactor = std::max(0.0f, wheelForceFactor - kLoadLostInAir * dt);
    if (wheelForceFactor < kLeastLoad) return;

    int axles = 0, groundedWheels = 0;
    float totalForce = 0;
    EachAxle([&](ZELK_Axle& axle) {
        ++axles;
        EachWheel(axle, [&](ZELK_WheelCollider& wheel, bool) {
            if (wheel.IsGrounded()) ++groundedWheels;
            totalForce += ForceOf(wheel);
        });
    });
    if (totalForce < kLeastForce) return;

    const float scale = HelperScale(groundedWheels, 2 * axles);
    helperForces.resize(2 * axles);
    auto* forces = helperForces.data();
    EachAxle([&](ZELK_Axle& axle) {
        EachWheel(axle, [&](ZELK_WheelCollider& wheel, bool left) { HelpWheel(wheel, forces[left ? 0 : 1], totalForce, scale); });
        forces += 2;
    });

    Vector3 turning = body->AngularVelocity();
    const float damping = Clamp01(currentStabilityFactor * scale * wheelForceFactor * 0.5f);
    const float kept = 1 - kYawDamping * currentStabilityFactor * scale * steerHelperStrength * wheelForceFactor * damping;
    turning.y *= std::pow(std::max(kept, 0.0f), dt / kUsualStep);
    body->SetAngularVelocity(turning);
}

// 0..1, more with speed and with wheels on the ground; changes slowly, so that a bump is not felt.
float ZELK_Stability::HelperScale(int groundedWheels, int wheels) {
    constexpr float kLostInAir = 0.6f;                // at high speed with a wheel off the ground
    constexpr float kSteadyRate = 12, kBumpRate = 4;  // 1/s, slower while wheels leave or meet the ground
    constexpr float kLargestChange = 0.15f;           // in a step

    const float speed = CarController()->absoluteSpeed();
    float strength = Mix(minSpeedHelperStrength, maxSpeedHelperStrength, Fraction(0, fullHelperSpeed, speed));
    if (speed > highSpeedThreshold && groundedWheels < wheels)
        strength *= 1 - kLostInAir * Clamp01((speed - highSpeedThreshold) / highSpeedSafetyRange);

    const float target = std::pow(static_cast<float>(groundedWheels) / static_cast<float>(wheels), 1.5f) * strength;
    const float rate = groundedWheels == previousGroundedWheelCount ? kSteadyRate : kBumpRate;
    previousGroundedWheelCount = groundedWheels;
    previousGroundedScaling +=
        engine::Clamp((target - previousGroundedScaling) * Clamp01(rate * Time::Delta()), -kLargestChange, kLargestChange);
    return previousGroundedScaling;
}

void ZELK_Stability::HelpWheel(ZELK_WheelCollider& wheel, HelperForces& forces, float totalForce, float scale) {
    constexpr float kTouching = 5, kTouchingAtSpeed = 10;        // N on a wheel that counts, and so many more at 100 km/h
    constexpr float kLateralAtRest = 2.5f, kLateralLost = 0.7f;  // N s/m against sliding, and how much less at full speed
    constexpr float kSteerPull = 1.5f;                           // m/s2 at full steering

    ZELK_CarController& car = *CarController();
    engine::RigidBody& body = *car.Rigid();
    const float speed = car.absoluteSpeed();
    const float force = ForceOf(wheel);
    if (force < kTouching + kTouchingAtSpeed * Clamp01(speed / 100)) return;

    const float load = Clamp01(force / (WeightOf(body) * 0.25f));
    const float strength = currentStabilityFactor * load * (force / totalForce) * steerHelperStrength * scale;
    const float follow = Time::Delta() * steerHelperForceSmoothing;
    const Vector3 right = Host().Right();

    const float sliding = glm::dot(body.Velocity(), right);
    const float hold = kLateralAtRest - kLateralLost * Fraction(0, fullHelperSpeed, speed);
    forces.lateral = engine::Mix(forces.lateral, -right * sliding * strength * hold, follow);
    body.AddForceAt(forces.lateral, wheel.ContactPoint());

    if (std::abs(car.steerAngle) > minSteerAngleForAssist) {
        const float steer = std::copysign(Clamp01(std::abs(car.steerAngle) / MaxSteerAngle()), car.steerAngle);
        const float ramp = Fraction(steerAssistMinSpeed, steerAssistMaxSpeed, speed);
        forces.steer = engine::Mix(forces.steer, right * steer * ramp * strength * kSteerPull * body.mass, follow);
        body.AddForceAt(forces.steer, wheel.ContactPoint());
    } else {
        forces.steer = engine::Mix(forces.steer, Vector3(), 2 * follow);
    }
}

// What full steering gives at this speed.
float ZELK_Stability::MaxSteerAngle() {
    constexpr float kUsual = 40;
    const ZELK_CarController& car = *CarController();
    if (std::abs(car.steerInput_P) > 0.01f) return std::abs(car.steerAngle / car.steerInput_P);
    return frontAxle ? frontAxle->maxSteerAngle : kUsual;
}

// Takes grip from the front tyres while the car already turns into its corner.
void ZELK_Stability::TractionHelper() {
    constexpr float kReleaseRate = 8, kSoftenRate = 10, kStiffenRate = 6;  // 1/s: outside of a corner, into it and out of it
    constexpr float kAtRest = 0.7f, kMoreForSpeed = 0.5f;                  // help by speed
    constexpr float kStraight = 0.4f, kMoreForSteering = 0.6f;             // and by steering
    constexpr float kMostTaken = 0.7f, kMoreTakenAtSpeed = 0.15f;          // share of the grip

    ZELK_CarController& car = *CarController();
    const engine::RigidBody* body = Body();
    if (!body || !frontAxle || !car.IsGrounded()) return;
    const float dt = Time::Delta();

    const Vector3 up = Host().Up();
    const Vector3 travel = engine::ProjectOntoPlane(body->Velocity(), up);
    const float steer = frontAxle->steerAngle;
    const float side = glm::dot(glm::cross(Host().Forward(), travel), up);  // positive: it moves to its right
    if (glm::dot(travel, travel) < 0.0001f || side * steer <= 0) return SetFrontGrip(Mix(smoothedTractionStiffness, 1, kReleaseRate * dt));

    const float speedShare = Fraction(0, fullHelperSpeed, car.absoluteSpeed());
    const float steerShare = Clamp01(std::abs(steer) / MaxSteerAngle());
    const float help = Clamp01(currentStabilityFactor * (kAtRest + kMoreForSpeed * speedShare) *
                               (kStraight + kMoreForSteering * steerShare) * std::abs(body->AngularVelocity().y) * tractionHelperStrength);
    const float target = 1 - help * (kMostTaken + kMoreTakenAtSpeed * speedShare);
    SetFrontGrip(Mix(smoothedTractionStiffness, target, (target < smoothedTractionStiffness ? kSoftenRate : kStiffenRate) * dt));
}

void ZELK_Stability::SetFrontGrip(float stiffness) {
    if (!frontAxle) return;
    smoothedTractionStiffness = stiffness;
    frontAxle->tractionHelpedSidewaysStiffness = stiffness;
}

// Damps spins, the more the faster the car is; less while the driver lets go of the steering.
void ZELK_Stability::AngularDragHelper() {
    constexpr float kMostDrag = 10, kInAir = 4;               // 1/s, reached that much earlier without a wheel on the ground
    constexpr float kReturning = 0.001f, kLettingGo = 0.01f;  // 0..1, steering that the wheels still have on top of the driver's
    constexpr float kLostReturning = 0.6f;                    // share, while he lets go
    constexpr float kFollowRate = 2;                          // 1/s

    engine::RigidBody* body = Body();
    if (!body) return;
    ZELK_CarController& car = *CarController();
    const float airborne = car.IsGrounded() ? 1 : kInAir;
    float drag = kMostDrag * Clamp01(airborne * car.absoluteSpeed() * angularDragHelperStrength / 1000);

    drag *= 1 - kLostReturning * Fraction(kReturning, kLettingGo, std::abs(car.steerInput_V) - std::abs(car.steerInput_P));
    body->angularDamping = Mix(body->angularDamping, drag * currentStabilityFactor, kFollowRate * Time::Delta());
}

void ZELK_Stability::LimitDriftAngle() {
    engine::RigidBody* body = CarController()->Rigid();
    if (!body || !CarController()->IsGrounded()) return;
    if (engine::AngleBetween(body->Velocity(), Host().Forward()) <= maxDriftAngle) return;
    const float correction = Time::Delta() * driftAngleCorrectionFactor * groundedFactor * currentStabilityFactor;
    body->SetAngularVelocity(engine::Mix(body->AngularVelocity(), Vector3(), correction));
}
