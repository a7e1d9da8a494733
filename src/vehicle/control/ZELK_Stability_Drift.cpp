// Drift mode: once the tail slides, it turns and pushes the car through the corner and lets its tyres slip.

#include <algorithm>
#include <cmath>

#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_AeroDynamics.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Stability_Axles.h"

using engine::Clamp;
using engine::Clamp01;
using engine::Mix;
using engine::Time;
using engine::Vector3;

// How the tail slides in this step.
struct ZELK_Stability::Drift {
    float forwardSlip = 0, sidewaysSlip = 0;  // means of the rear wheels
    float loadedShare = 0;                    // 0.5 with one rear wheel on the ground, 1 with both
    float speedShare = 0;                     // 0..1 of the full forces, with the direction's sign
    bool counterSteering = false;
};

void ZELK_Stability::DriftMode() {
    Drift drift;
    // At 0.5 per second the factor passes 0.1 after 0.2 s on the ground. Until then neither forces
    // nor tyres are touched.
    if (groundedFactor < 0.1f) return;
    if (!MeasureDrift(drift)) return ResetDriftFriction();
    // The root makes small slides count early: a slip of 0.16 aims at 1.5 * 0.4 = 0.6, and from
    // about 0.44 the target is 1.
    driftIntensity = Mix(driftIntensity, Clamp01(1.5f * std::sqrt(std::abs(drift.sidewaysSlip))), Time::Delta() * driftForceSmoothing);

    TurnIntoDrift(drift);
    PushDrift(drift);
    LoosenTyres();
}

// False without a rear wheel on the ground, and for a vehicle that shall not drift: the last preset that reached it told its wheels.
bool ZELK_Stability::MeasureDrift(Drift& drift) {
    if (!rearAxle || !CarController()->Rigid()) return false;
    EachWheel(*rearAxle, [&](ZELK_WheelCollider& wheel, bool) {
        // A wheel that carries 10 N or less counts as being in the air.
        if (!wheel.driftMode || wheel.SuspensionForceN() <= 10) return;
        drift.loadedShare += 0.5f;
        drift.forwardSlip += wheel.ForwardSlip() / 2;
        drift.sidewaysSlip += wheel.SidewaysSlip() / 2;
    });
    if (drift.loadedShare == 0) return false;

    const ZELK_CarController& car = *CarController();
    // At least 1 km/h, so equal speed settings do not divide by zero.
    const float range = std::max(driftFullForceSpeed - driftMinSpeed, 1.0f);
    // With the default 20 and 80 km/h, a car at 50 gets 0.5, or -0.5 when direction is -1.
    drift.speedShare = Clamp01((car.absoluteSpeed() - driftMinSpeed) / range) * static_cast<float>(car.direction);
    const bool against = car.steerInput_P != 0 && (car.steerInput_P > 0) != (drift.sidewaysSlip >= 0);
    // The minimum slip keeps a nearly straight car, whose slip may change sign from step to step,
    // from counting as counter-steering.
    drift.counterSteering = against && std::abs(drift.sidewaysSlip) > 0.1f;
    return true;
}

void ZELK_Stability::TurnIntoDrift(const Drift& drift) {
    const ZELK_CarController& car = *CarController();
    engine::RigidBody& body = *CarController()->Rigid();
    const float dt = Time::Delta();

    // The boost comes after the clamp, so full counter-steering reaches 2 with the default
    // setting.
    const float steer = Clamp(car.steerInput_P, -1, 1) * (drift.counterSteering ? driftCounterSteerRecoveryBoost : 1);
    const float slide = drift.sidewaysSlip >= 0 ? 1.0f : -1.0f;
    const float throttle = slide * driftThrottleYawFactor * driftIntensity * std::abs(car.throttleInput_P);
    const Vector3 torque{0, (steer + throttle) * driftYawTorqueMultiplier * drift.speedShare * groundedFactor, 0};
    driftTorque = engine::Mix(driftTorque, torque, dt * driftForceSmoothing);
    // Smoothed in the body's frame and only then rotated, so the stored torque turns along with
    // the car. As an acceleration it does not depend on the mass.
    body.AddTorque(body.Rotation() * driftTorque, engine::ForceKind::Acceleration);

    const float limit = glm::radians(driftMaxAngularVelocity);
    Vector3 turning = body.AngularVelocity();
    if (limit > 0 && std::abs(turning.y) > limit) {
        // Eases towards the limit and keeps the sign, as a hard stop would jerk the car. With a
        // limit of 1 rad/s and steps of 0.02 s, a rate of 2 falls to 1.9 in one step.
        turning.y = Mix(turning.y, std::copysign(limit, turning.y), 5 * dt);
        body.SetAngularVelocity(turning);
    }
}

void ZELK_Stability::PushDrift(const Drift& drift) {
    ZELK_CarController& car = *CarController();
    engine::RigidBody& body = *car.Rigid();
    const float follow = Time::Delta() * driftForceSmoothing;
    const float share = drift.speedShare * groundedFactor * drift.loadedShare;
    // Full from a forward slip of 0.25.
    const float spin = Clamp01(4 * std::abs(drift.forwardSlip));

    // The second term does without spin, so the throttle keeps the car moving even when the rear
    // wheels hardly slip forwards.
    const float forward = std::abs(drift.sidewaysSlip) * driftForwardForceMultiplier * spin +
                          driftMomentumMaintenanceForce * driftIntensity * std::abs(car.throttleInput_P);
    // Counter-steering leaves 40 percent of the sideways push, which makes the slide easier to
    // catch.
    const float sideways = driftSidewaysForceMultiplier * drift.sidewaysSlip * spin * (drift.counterSteering ? 0.4f : 1);
    driftForwardForce = engine::Mix(driftForwardForce, Host().Forward() * forward * share, follow);
    driftSidewaysForce = engine::Mix(driftSidewaysForce, Host().Right() * sideways * share, follow);

    ZELK_AeroDynamics* aero = car.AeroDynamics();
    const Vector3 point = aero && aero->COM() ? aero->COM()->Position() : Host().Position();
    body.AddForceAt(driftForwardForce + driftSidewaysForce, point);
}

void ZELK_Stability::LoosenTyres() {
    const float rate = (driftIntensity > 0.1f ? driftFrictionResponseSpeed : driftFrictionRecoverySpeed) * Time::Delta();
    const auto follow = [rate](float& stiffness, float target) { stiffness = Mix(stiffness, target, rate); };

    EachAxle([&](ZELK_Axle& axle) {
        EachWheel(axle, [&](ZELK_WheelCollider& wheel, bool) {
            // Goes by the wheel's place and not by rearAxle, so each axle behind the host's origin
            // is loosened as a rear one.
            const bool rear = wheel.Host().LocalPosition().z < 0;
            follow(wheel.driftForwardStiffnessMultiplier, rear ? Mix(1, driftRearForwardStiffnessMin, driftIntensity) : 1);
            // The front follows half the intensity to keep its steering grip: at full drift the
            // defaults aim at 0.85 in front and 0.5 at the rear.
            follow(wheel.driftSidewaysStiffnessMultiplier, rear ? Mix(1, driftRearSidewaysStiffnessMin, driftIntensity)
                                                                : Mix(1, driftFrontSidewaysStiffnessMin, driftIntensity / 2));
        });
    });
}

void ZELK_Stability::ResetDriftFriction() {
    // Takes effect at once, unlike the gradual recovery in LoosenTyres.
    driftIntensity = 0;
    EachAxle([](ZELK_Axle& axle) {
        EachWheel(axle, [](ZELK_WheelCollider& wheel, bool) {
            wheel.driftForwardStiffnessMultiplier = wheel.driftSidewaysStiffnessMultiplier = 1;
        });
    });
}
