// Yaw control: brakes one wheel at a time until the car turns as its steering asks.

#include <algorithm>
#include <cmath>

#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "engine/physics/Gravity.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Stability_Axles.h"

using engine::Clamp;
using engine::Clamp01;
using engine::Mix;
using engine::Time;

// How the car moves and turns in this step.
struct ZELK_Stability::YawMotion {
    float speed = 0;       // m/s
    float forward = 0;     // m/s, negative backwards
    float steer = 0;       // degrees of the front axle
    float rate = 0;        // rad/s about the world's vertical
    float error = 0;       // rad/s more than the steering asks for
    float threshold = 0;   // deg/s of error from which the aid works
    bool sliding = false;  // the car moves too far across its own direction
};

void ZELK_Stability::StepESP() {
    const auto complete = [](const ZELK_Axle* axle) { return axle && axle->leftWheelCollider && axle->rightWheelCollider; };
    if (!CarController()->Rigid() || !complete(frontAxle.get()) || !complete(rearAxle.get())) return ResetESP();

    YawMotion yaw = MeasureYaw();
    if (yaw.speed < 4 || yaw.forward < 0) {
        StopESP();
        yawReference = Mix(yawReference, 0, 5 * Time::Delta());
        debugYawRefDegS = debugYawErrorDegS = 0;
        return;
    }
    UpdateReference(yaw);
    yaw.error = yaw.rate - yawReference;
    debugYawErrorDegS = glm::degrees(yaw.error);

    if (!Intervenes(yaw)) return StopESP();
    ESPEngaged = true;
    Classify(yaw);
    if (espMode == ESPMode::Normal) CutDrive(yaw);
    BrakeOneWheel(yaw);
    ShowEspLamp();
    PreserveSpeed();
}

void ZELK_Stability::StopESP() {
    espBrakes = {};
    espRunning = false;
    espHoldTimer = espLampTimer = espDecisionTimer = 0;
    previousYawError = 0;
    debugActiveWheelIndex = -1;
    debugIsOversteer = false;
}

void ZELK_Stability::ResetESP() {
    StopESP();
    debugYawActualDegS = debugYawRefDegS = debugYawErrorDegS = debugSideslipAngleDeg = debugSideslipRateDegS = 0;
}

ZELK_Stability::YawMotion ZELK_Stability::MeasureYaw() {
    ZELK_CarController& car = *CarController();
    const engine::RigidBody& body = *car.Rigid();
    const engine::Vector3 velocity = Host().DirectionToLocal(body.Velocity());
    const float dt = Time::Delta();

    // At the rear axle, since the middle of a car that turns slowly and tightly always moves across its own direction.
    engine::Vector3 tail;
    rearAxle->TryGetWheelCenter(tail);
    const float across = Host().DirectionToLocal(body.VelocityAt(tail)).x;

    const float previous = sideslip;
    const float raw = std::abs(velocity.z) > 0.5f ? std::atan2(across, std::abs(velocity.z)) : 0;
    sideslip = Mix(sideslip, raw, 12 * dt);
    sideslipRate = (sideslip - previous) / std::max(dt, 0.0001f);

    const YawMotion yaw{.speed = car.absoluteSpeed() / engine::kKphPerMps,
                        .forward = velocity.z,
                        .steer = frontAxle->steerAngle,
                        .rate = body.AngularVelocity().y};
    debugYawActualDegS = glm::degrees(yaw.rate);
    debugSideslipAngleDeg = glm::degrees(sideslip);
    debugSideslipRateDegS = glm::degrees(sideslipRate);
    return yaw;
}

// The steady-state yaw rate of the single-track model with this steering, as far as the assumed grip can hold it.
void ZELK_Stability::UpdateReference(const YawMotion& yaw) {
    const float dt = Time::Delta();
    const float v = yaw.speed;
    const float steady = v * glm::radians(yaw.steer) / (EspGeometry().wheelbase + v * v * understeerGradient);
    const float limit = estimatedMu * engine::kStandardGravity / v;
    yawReference = Mix(yawReference, Clamp(steady, -limit, limit), dt / std::max(yawRateTimeConstant + dt, 0.0001f));
    debugYawRefDegS = glm::degrees(yawReference);
}

// Starts at the wide band, stops below the narrow one, and not before a minimum time.
bool ZELK_Stability::Intervenes(YawMotion& yaw) {
    const float start = 2 * espDeadband;
    const float stop = std::min(2 * espDeactivationDeadband, start);
    yaw.threshold = espRunning ? stop : start;
    yaw.sliding = std::abs(glm::degrees(sideslip)) > sideslipMaxAngle || std::abs(glm::degrees(sideslipRate)) > sideslipMaxRate;

    if (yaw.sliding || std::abs(glm::degrees(yaw.error)) >= yaw.threshold) {
        if (!espRunning) espHoldTimer = espMinInterventionTime;
        espRunning = true;
        return true;
    }
    if (!espRunning || espHoldTimer <= 0) return false;
    espHoldTimer -= Time::Delta();
    return true;
}

static bool CounterSteers(float steer, float yawRate) { return std::abs(steer) > 0.5f && std::abs(yawRate) > 0.05f && steer * yawRate < 0; }

// Oversteer: the tail comes round. Understeer: the car runs wide. While the steering changes sides the reference lags on the old one,
// so the car's own turning tells which it is, and oversteer counts at once: the other brake would turn the car further in.
void ZELK_Stability::Classify(const YawMotion& yaw) {
    const bool turnsTooMuch = yaw.rate * yaw.error > 0;
    const bool steersStraight = std::abs(yawReference) < 0.02f;
    const bool oversteer = yaw.sliding || steersStraight || turnsTooMuch || CounterSteers(yaw.steer, yaw.rate);
    espDecisionTimer = std::max(0.0f, espDecisionTimer - Time::Delta());
    if (oversteer != wasOversteer && (oversteer || espDecisionTimer <= 0)) {
        wasOversteer = oversteer;
        espDecisionTimer = espModeCommitTime;
    }
    debugIsOversteer = wasOversteer;
}

void ZELK_Stability::CutDrive(const YawMotion& yaw) {
    const float excess = std::abs(glm::degrees(yaw.error)) - yaw.threshold;
    float cut = 4 * ESPIntensity * currentStabilityFactor * Clamp01(excess / std::max(yaw.threshold, 1.0f));
    if (debugIsOversteer) {
        cut *= 0.5f;
        if (frontAxle->isPower && !rearAxle->isPower) cut *= 0.4f;  // lifting off would pull the tail further out
    }
    if (cut <= 0.001f) return;
    EachAxle([&](ZELK_Axle& axle) {
        if (axle.isPower) EachWheel(axle, [&](ZELK_WheelCollider& wheel, bool) { wheel.CutTractionESP(cut); });
    });
}

// Against oversteer the outer front wheel, against understeer the inner rear one.
void ZELK_Stability::BrakeOneWheel(const YawMotion& yaw) {
    const bool oversteer = debugIsOversteer;
    float turn = yaw.rate;
    if (!yaw.sliding && !CounterSteers(yaw.steer, yaw.rate)) {
        const float carSteer = CarController()->steerAngle;
        turn = std::abs(yaw.steer) > 0.5f ? yaw.steer : std::abs(carSteer) > 0.5f ? carSteer : yaw.rate;
    }
    const float demand = YawBrakeDemand(yaw, turn);
    previousYawError = yaw.error;

    const ZELK_Axle& axle = oversteer ? *frontAxle : *rearAxle;
    if (!axle.isBrake) {
        espBrakes = {};
        debugActiveWheelIndex = -1;
        return;
    }

    const bool brakeLeft = oversteer == (turn > 0);
    const ZELK_WheelCollider& chosen = brakeLeft ? *axle.leftWheelCollider : *axle.rightWheelCollider;
    const Geometry& sizes = EspGeometry();
    const float arm = oversteer ? sizes.frontTrack / sizes.frontRadius : sizes.rearTrack / sizes.rearRadius;
    const float torque = chosen.IsGrounded() ? std::min(2 * demand / arm, axle.maxBrakeTorque) : 0;
    const int leftIndex = oversteer ? FrontLeft : RearLeft;
    debugActiveWheelIndex = chosen.IsGrounded() ? leftIndex + (brakeLeft ? 0 : 1) : -1;

    std::array<float, 4> brakes{};
    EachWheel(axle, [&](ZELK_WheelCollider& wheel, bool left) {
        const int index = leftIndex + (left ? 0 : 1);
        brakes[index] = Mix(espBrakes[index], left == brakeLeft ? torque : 0, Time::Delta() * espBrakeSmoothing);
        wheel.AddBrakeTorque(brakes[index]);
        // All of its drive at once would kick the car round, and the aid would stop and start for ever.
        if (axle.isPower) wheel.motorTorque = engine::StepTo(wheel.motorTorque, 0, brakes[index]);
    });
    espBrakes = brakes;
}

// N m about the vertical: proportional to the error beyond the band and to its change.
float ZELK_Stability::YawBrakeDemand(const YawMotion& yaw, float turn) {
    const float mass = CarController()->Rigid()->mass;
    const float excess = std::max(0.0f, std::abs(yaw.error) - glm::radians(yaw.threshold));
    const float change = std::abs(yaw.error - previousYawError) / std::max(Time::Delta(), 0.0001f);
    float demand = excess * espPGain + change * espDGain;

    // A tail that already hangs out needs more than its yaw rate tells.
    if (debugIsOversteer && yaw.forward > 0 && (turn > 0) != (sideslip >= 0)) {
        constexpr float kRatePerAngle = 4;  // rad/s of error that a radian of sideslip counts for
        const float slide = (std::abs(sideslip) - glm::radians(sideslipMaxAngle)) * kRatePerAngle;
        demand += std::max(0.0f, slide - excess) * espPGain;
    }
    return ESPIntensity * currentStabilityFactor * mass * demand;
}

void ZELK_Stability::ShowEspLamp() {
    const float strongest = *std::max_element(espBrakes.begin(), espBrakes.end());
    const bool noticeable = strongest >= espMinNoticeableBrakeTorque;
    espLampTimer = noticeable ? espUIMinHoldTime : std::max(0.0f, espLampTimer - Time::Delta());
    ESPIndicatorEngaged = noticeable || espLampTimer > 0;
}

// Gives back part of the speed that the braking takes, unless the driver brakes.
void ZELK_Stability::PreserveSpeed() {
    ZELK_CarController& car = *CarController();
    const float share = preserveSpeedFactor * (1 - Clamp01(car.brakeInput_P));
    const float force = (espBrakes[FrontLeft] + espBrakes[FrontRight]) / EspGeometry().frontRadius +
                        (espBrakes[RearLeft] + espBrakes[RearRight]) / EspGeometry().rearRadius;
    if (share > 0 && force > 0) car.Rigid()->AddForce(Host().Forward() * force * share * static_cast<float>(car.direction));
}

bool ZELK_Stability::EspBrakes(const ZELK_Axle* axle, bool left) const {
    if (!axle) return false;
    const int side = left ? 0 : 1;
    return (frontAxle == axle && espBrakes[FrontLeft + side] > 1) || (rearAxle == axle && espBrakes[RearLeft + side] > 1);
}

// What cannot be measured is that of a usual car.
const ZELK_Stability::Geometry& ZELK_Stability::EspGeometry() {
    if (geometry) return *geometry;
    const engine::SceneObject& car = CarController()->Host();
    const auto track = [&](const ZELK_Axle& axle) {
        const engine::Vector3 across = axle.leftWheelCollider->Host().Position() - axle.rightWheelCollider->Host().Position();
        const float width = std::abs(glm::dot(across, car.Right()));
        return width < 0.1f ? 1.5f : width;
    };
    const auto radius = [](const ZELK_Axle& axle) {
        const float measured = axle.leftWheelCollider->Radius();
        return measured < 0.01f ? 0.3f : measured;
    };

    engine::Vector3 front, rear;
    frontAxle->TryGetWheelCenter(front);
    rearAxle->TryGetWheelCenter(rear);
    const float wheelbase = std::abs(glm::dot(front - rear, car.Forward()));
    geometry = {wheelbase < 0.1f ? 2.5f : wheelbase, track(*frontAxle), track(*rearAxle), radius(*frontAxle), radius(*rearAxle)};
    return *geometry;
}
