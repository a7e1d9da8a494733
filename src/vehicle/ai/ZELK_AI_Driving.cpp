// How an AI driver presses the pedals and turns the wheel. What it sees ahead: ZELK_AI_LookAhead.cpp.

#include <algorithm>
#include <cmath>

#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/ai/ZELK_AIBrakeZone.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "wheels/ZELK_WheelCollider.h"
#include "wheels/ZELK_WheelSolverMath.h"

using namespace engine;
using namespace ZELK_WheelSolverMath;

namespace {

constexpr float kPrediction = 0.5f;     // s ahead, from where it steers
constexpr float kMinBrake = 0.3f;       // a lighter touch is left out ...
constexpr float kMinBrakingSpeed = 25;  // km/h, and so is any braking below this speed

constexpr float kMaxIntegral = 0.1f;  // of a pedal, by the integral of the speed controller

constexpr float kFollowerBraking = 0.45f;  // of the grip: a follower must not need all of it when its target brakes, too

bool IsOpen(const ZELK_AIBrakeZone* zone) { return zone && zone->ActiveAndEnabled() && zone->trigger && zone->trigger->Enabled(); }

// Share of the limit by which a speed exceeds it, 0..1
float Excess(float speed, float limit) { return speed > limit ? Clamp01((speed - limit) / limit) : 0; }

// The largest slip of the wheels on these axles, as the function reads it; 0: none counts.
template <class Read>
float LargestSlip(const std::vector<Ref<ZELK_Axle>>& axles, Read read) {
    float largest = 0;
    for (const Ref<ZELK_Axle>& axle : axles)
        for (const ZELK_WheelCollider* wheel : axle->Wheels())
            if (wheel) largest = std::max(largest, read(*wheel));
    return largest;
}

bool Grips(const ZELK_WheelCollider& wheel) { return wheel.ActiveAndEnabled() && wheel.IsLive() && wheel.IsGrounded(); }

}

void ZELK_AI::ComputeControls() {
    if (!IsOpen(currentBrakeZone.get())) currentBrakeZone = nullptr;
    inputs->steerInput = inputs->throttleInput = inputs->brakeInput = inputs->handbrakeInput = 0;
    if (stopNow || !Agent().HasPath()) inputs->brakeInput = maxBrake;
    else if (reverseNow) DriveBackwards();
    else DriveForwards();
}

void ZELK_AI::DriveBackwards() {
    ZELK_CarController& car = *CarController();
    const ZELK_Gearbox* const gearbox = car.Gearbox();
    const bool pedalsSwap = car.Inputs() && car.Inputs()->inverseThrottleBrakeOnReverse && gearbox &&
                            gearbox->transmissionType == ZELK_Gearbox::TransmissionType::Automatic;
    (car.reversingNow && !pedalsSwap ? inputs->throttleInput : inputs->brakeInput) = 1;
}

void ZELK_AI::DriveForwards() {
    ZELK_CarController& car = *CarController();
    const float v = std::max(0.0f, car.speed);  // km/h

    // Where the car will be in a moment, and the point of its way that it looks at from there
    const Vector3 position = Position() + car.Rigid()->Velocity() * kPrediction;
    const Quaternion rotation = car.Host().Rotation() * FromEuler(glm::degrees(car.Rigid()->AngularVelocity() * kPrediction));
    const Vector3 aim = glm::inverse(rotation) * (GetSteeringLookAheadPoint(std::max(minLookAhead, lookAheadPerKph * v)) - position);
    const float heading = std::atan2(aim.x, aim.z);  // to it, seen from above: waypoints float over the road
    inputs->steerInput = Clamp(heading * steerSensitivity, -1, 1);

    const Grip grip = GetGroundedGrip();
    const float scanDistance = AiStoppingLookAhead(v / kKphPerMps, grip.longitudinal, raceLookAhead);
    const float limit = GetSpeedLimit(grip), targetSpeed = std::min(GetSolverSpeedAhead(scanDistance, grip) * kKphPerMps, limit);
    const float command = ControlSpeed(targetSpeed, v);

    // It brakes when it is too fast, or when its nose will not point where it wants to go; never while the front slides.
    const float astray = Clamp01(glm::degrees(std::abs(heading)) / Mix(20, 75, agressiveness / 3));
    const auto lateral = [](const ZELK_WheelCollider& wheel) { return Grips(wheel) ? wheel.LateralPeakUnits() : 0; };
    float brake = std::max({Clamp01(-command) * maxBrake, Excess(v, targetSpeed) * brakeFeedForwardFactor, astray * maxBrake});
    brake *= AiSlideBrakeScale(LargestSlip(car.SteeredAxles(), lateral));
    if (brake < kMinBrake || v < kMinBrakingSpeed) brake = 0;
    if (v > limit) brake = std::max(brake, Excess(v, limit) * maxBrake);  // that holds at any speed
    const float throttle = brake > 0 || v > limit ? 0 : Clamp01(Clamp01(command) * maxThrottle);

    const float spin = LargestSlip(car.PoweredAxles(), [](const ZELK_WheelCollider& wheel) { return wheel.NormalizedSlip(); });
    inputs->throttleInput = throttle * AiThrottleScale(car.speed / kKphPerMps, spin);
    inputs->brakeInput = Clamp01(brake);
}

// A PID controller. -1: full brake .. 1: full throttle, and beyond
float ZELK_AI::ControlSpeed(float targetSpeed, float v) {
    const float fullPedal = Mix(30, 10, agressiveness / 3);
    const float error = targetSpeed - v;
    const float change = (error - lastSpeedError) / Time::Delta();
    lastSpeedError = error;
    // Anti-windup: a long run-up would else add up to a pedal that no bend could lift.
    const float most = kMaxIntegral * fullPedal / std::abs(ki);
    pidIntegral = Clamp(pidIntegral + error * Time::Delta(), -most, most);
    return (kp * error + ki * pidIntegral + kd * change) / fullPedal;
}

ZELK_AI::Grip ZELK_AI::GetGroundedGrip() {
    bool grounded = false;
    Grip least{kNoLimit, kNoLimit};
    for (const Ref<ZELK_WheelCollider>& entry : CarController()->AllWheelColliders()) {
        const ZELK_WheelCollider* const wheel = entry.get();
        if (!wheel || !Grips(*wheel)) continue;
        grounded = true;
        least.lateral = std::min(least.lateral, wheel->publishedPeakGripLateral);
        least.longitudinal = std::min(least.longitudinal, wheel->publishedPeakGripLongitudinal);
    }
    return {AiGripOrFallback(grounded, least.lateral, roadGrip), AiGripOrFallback(grounded, least.longitudinal, roadGrip)};
}

// km/h, of the brake zone and of the gap to a followed target. Above it the driver brakes, however slow the car is.
float ZELK_AI::GetSpeedLimit(Grip grip) {
    const float zoneLimit = currentBrakeZone ? currentBrakeZone->targetSpeed : kNoLimit;
    if (behaviour != BehaviourType::FollowTarget || !target) return zoneLimit;

    const Vector3 gap = FollowPoint() - Position();
    const RigidBody* const body = target->Get<RigidBody>();
    const float targetSpeed = body ? std::max(0.0f, glm::dot(body->Velocity(), NormalizedOrZero(gap))) : 0;
    const float approach = AiApproachSpeed(targetSpeed, glm::length(gap) - followTargetDistance, grip.longitudinal, kFollowerBraking);
    return std::min(zoneLimit, approach * kKphPerMps);
}
