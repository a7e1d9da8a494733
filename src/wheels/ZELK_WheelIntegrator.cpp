#include "wheels/ZELK_WheelIntegrator.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/math/Scalar.h"
#include "wheels/ZELK_TireRelaxation.h"
#include "wheels/ZELK_WheelAlignment.h"
#include "wheels/ZELK_WheelSpin.h"

using namespace engine;
using namespace ZELK_TireRelaxation;

namespace {

constexpr float kSubstepTarget = 0.85f;                 // rad of a wheel's own swing per substep
constexpr float kDesignLoadFactor = 2;                  // a landing wheel carries this much more than at rest
constexpr float kMinRadius = 0.001f, kMinInertia = 0.001f, kMinMass = 0.001f, kMinSigma = 0.02f;
constexpr float kBreakawaySpeed = 0.05f, kBreakawayRimSpeed = 0.25f;        // m/s below which a tyre sticks

// The copy of the car's motion that the substeps advance, so that later ones see the car give way.
struct Motion {
    Vector3 velocity, angularVelocity;                  // m/s, rad/s

    Vector3 At(Vector3 arm) const { return velocity + glm::cross(angularVelocity, arm); }
};

struct Push {
    Vector3 force, torque;                              // N, N m

    void Add(Vector3 f, Vector3 arm) {
        force += f;
        torque += glm::cross(arm, f);
    }
};

// What stays the same for a wheel during the step.
struct ContactPatch {
    bool active = false;
    Vector3 contactArm, forceArm;                       // m from the centre of mass
    float radius, inertia;                              // m, kg m2
    Lag lagX, lagY;
    float gainX, gainY;                                 // slip per m/s over a substep
    float limitX, limitY;                               // N, the ellipse of the grip
    float stiffness;                                    // N/m, longitudinal
    float cornerMass, reducedMass;                      // kg that swing on the patch with a locked and with a free wheel
    float lateralDamping;                               // N s/m
};

Vector3 ClampLength(Vector3 v, float max) {
    const float length = glm::length(v);
    return length > max ? v * (max / length) : v;
}

glm::mat3 InverseInertia(const ZELK_BodyState& body) {
    const glm::mat3 axes = glm::mat3_cast(body.inertiaRotation);
    glm::mat3 scaled = axes;
    for (int i = 0; i < 3; ++i) scaled[i] /= std::max(body.inertiaTensor[i], 0.0001f);
    return scaled * glm::transpose(axes);
}

// Keeps a force within the ellipse of the grip; returns how much of it is used, 0..1.
float ClampIntoCone(float& x, float& y, float limitX, float limitY) {
    if (!(limitX > 0)) x = 0;
    if (!(limitY > 0)) y = 0;
    const float a = limitX > 0 ? x / limitX : 0, b = limitY > 0 ? y / limitY : 0;
    const float used = std::sqrt(a * a + b * b);
    if (!(used > 1)) return used;
    x /= used;
    y /= used;
    return 1;
}

ContactPatch PreparePatch(const ZELK_BodyState& body, const ZELK_WheelStepInput& in, const ZELK_TireParams& tire, float h) {
    ContactPatch patch;
    patch.contactArm = in.contactPoint - body.centerOfMass;
    patch.forceArm = in.forcePoint - body.centerOfMass;
    patch.radius = std::max(in.radius, kMinRadius);
    patch.inertia = std::max(in.inertia, kMinInertia);
    patch.active = in.grounded && in.normalLoad > 0;
    if (!patch.active) return patch;

    const float speed = std::abs(glm::dot(in.longitudinal, Motion{body.velocity, body.angularVelocity}.At(patch.contactArm)));
    patch.lagX = Coefficients(speed, h, tire.sigmaLongitudinal);
    patch.lagY = Coefficients(speed, h, tire.sigmaLateral);
    patch.gainX = Gain(h, tire.sigmaLongitudinal, patch.lagX.phi);
    patch.gainY = Gain(h, tire.sigmaLateral, patch.lagY.phi);

    const float grip = in.normalLoad * ZELK_Tire::LoadFactor(in.normalLoad, in.referenceLoad, tire.loadSensitivity);
    patch.limitX = grip * tire.longitudinal.peakGrip * std::max(0.0f, in.muScaleLongitudinal);
    patch.limitY = grip * tire.lateral.peakGrip * std::max(0.0f, in.muScaleLateral);
    patch.stiffness = tire.longitudinal.B * tire.longitudinal.C * patch.limitX / tire.sigmaLongitudinal;
    const float lateralStiffness = tire.lateral.B * tire.lateral.C * patch.limitY / tire.sigmaLateral;

    patch.cornerMass = std::max(in.cornerMass, kMinMass);
    patch.reducedMass = 1 / (patch.radius * patch.radius / patch.inertia + 1 / patch.cornerMass);
    const float ratio = TreadDampingRatio(2 * tire.treadDampingRatio, speed, tire.sigmaLateral, lateralStiffness, patch.cornerMass);
    patch.lateralDamping = 2 * ratio * std::sqrt(std::max(0.0f, lateralStiffness) * patch.cornerMass);
    return patch;
}

// In the air only drive and brake turn the wheel, and the slip of the tyre fades.
void SpinFreely(const ZELK_WheelStepInput& in, const ContactPatch& patch, float dt, ZELK_WheelState& state, ZELK_WheelStepOutput& out) {
    const ZELK_SpinResult spin = ZELK_WheelSpin::Step({.omega = state.omega, .inertia = patch.inertia, .radius = patch.radius,
                                                       .driveTorque = in.driveTorque, .resistCapacity = in.brakeTorque, .substep = dt});
    state.omega = spin.omega;
    state.lock01 = spin.lock01;
    state.tireGrounded = false;
    out.slipRatio = state.slipRatio = Bleed(state.slipRatio, dt);
    out.slipLateral = state.slipLateral = Bleed(state.slipLateral, dt);
    out.locked = spin.locked;
}

// One wheel on the road through one substep; returns the force on the body.
Vector3 RollSubstep(const ZELK_WheelStepInput& in, const ZELK_TireParams& tire, const ContactPatch& patch, const Motion& body, float h,
                    float share, ZELK_WheelState& state, ZELK_WheelStepOutput& out) {
    const Vector3 hubVelocity = body.At(patch.contactArm);
    const float vx = glm::dot(hubVelocity, in.longitudinal), vy = glm::dot(hubVelocity, in.lateral);
    const float speed = std::abs(vx), rim = patch.radius * state.omega, lock = Clamp01(state.lock01);

    // The slips follow the motion of the wheel with the tyre's lag.
    const float oldX = LimitStoredSlip(state.slipRatio, speed, std::abs(rim - vx), tire.longitudinal.B, tire.longitudinal.C);
    const float oldY = LimitStoredSlip(state.slipLateral, speed, std::abs(vy), tire.lateral.B, tire.lateral.C);
    const auto relaxedX = [&](float rimSpeed) { return ClampState(oldX * patch.lagX.decay + patch.gainX * (rimSpeed - vx)); };
    const float slipX = relaxedX(rim), slipY = ClampState(oldY * patch.lagY.decay - patch.gainY * vy);
    const float camber = in.camberStiffness != 0 && in.camberRadians != 0
                             ? ZELK_WheelAlignment::CamberSlip(in.camberRadians, in.camberStiffness, vx, tire) : 0;

    // Tread damping holds a standing car still; it fades as the wheel rolls.
    ZELK_TireForce force = ZELK_Tire::EvaluateWithin(tire, slipX, slipY + camber, patch.limitX, patch.limitY);
    const float damped = std::max(Clamp01(force.longitudinalSlope / std::max(tire.sigmaLongitudinal * patch.stiffness, 0.001f)),
                                  TreadDampingRatio(2, speed, tire.sigmaLongitudinal, patch.stiffness, patch.cornerMass));
    const float swinging = patch.reducedMass + lock * (patch.cornerMass - patch.reducedMass);
    const float dampingX = tire.sigmaLongitudinal * 2 * tire.treadDampingRatio * damped * std::sqrt(swinging * patch.stiffness) / h;
    const float dampedY = (slipY - oldY) * tire.sigmaLateral * patch.lateralDamping / h;

    float fx = force.longitudinal + (slipX - oldX) * dampingX, fy = force.lateral + dampedY;
    ClampIntoCone(fx, fy, patch.limitX, patch.limitY);

    float resistance = ZELK_Tire::RollingResistanceCoefficient(tire, vx);
    if (speed < kBreakawaySpeed && std::abs(rim) < kBreakawayRimSpeed) resistance = std::max(resistance, tire.breakawayResistance);

    const ZELK_SpinResult spin = ZELK_WheelSpin::Step({
        .omega = state.omega,
        .inertia = patch.inertia,
        .radius = patch.radius,
        .driveTorque = in.driveTorque,
        .resistCapacity = patch.radius * in.normalLoad * resistance + std::max(0.0f, in.brakeTorque),
        .tireForce = fx,
        .implicitSlipStiffness = lock * dampingX + std::max(0.0f, force.longitudinalSlope),
        .slipGain = patch.gainX,
        .substep = h,
    });

    // The force that belongs to the new spin is the one that acts.
    const float newX = relaxedX(patch.radius * spin.omega);
    force = ZELK_Tire::EvaluateForcesWithin(tire, newX, slipY + camber, patch.limitX, patch.limitY);
    fx = force.longitudinal + (newX - oldX) * dampingX;
    fy = force.lateral + dampedY;
    const float used = ClampIntoCone(fx, fy, patch.limitX, patch.limitY);

    state.omega = spin.omega;
    state.slipRatio = newX;
    state.slipLateral = slipY;
    state.lock01 = spin.lock01;

    const Vector3 push = in.longitudinal * fx + in.lateral * fy + in.axis * std::max(0.0f, in.suspensionForce);
    out.impulse += push * h;
    out.longitudinalForce += fx * share;
    out.lateralForce += fy * share;
    out.effectiveSlipLateral = slipY + camber;
    out.maxInertiaRatio = std::max(out.maxInertiaRatio, spin.inertiaEffective / patch.inertia);
    out.coneRatio = std::max(out.coneRatio, used);
    out.locked = spin.locked;
    return push;
}

}

void ZELK_WheelIntegrator::Step(const ZELK_BodyState& body, std::span<const ZELK_WheelStepInput> inputs, std::span<const ZELK_TireParams> tires,
                                std::span<ZELK_WheelState> states, float deltaTime, std::span<ZELK_WheelStepOutput> outputs, int substeps,
                                Vector3& linearImpulse, Vector3& angularImpulse) {
    const int count = int(std::min<std::size_t>(inputs.size(), MaxWheels));
    const int steps = std::clamp(substeps, 1, MaxSubsteps);
    const float dt = std::max(deltaTime, 0.000001f), h = dt / float(steps);

    std::array<ContactPatch, MaxWheels> patches;
    Push steady;                                        // of the wheels that have no tyre on the road
    for (int i = 0; i < count; ++i) {
        outputs[i] = {};
        patches[i] = PreparePatch(body, inputs[i], tires[i], h);
        if (patches[i].active) {
            if (!states[i].tireGrounded) states[i].slipRatio = states[i].slipLateral = 0;      // it has just landed
            states[i].tireGrounded = true;
        } else {
            SpinFreely(inputs[i], patches[i], dt, states[i], outputs[i]);
            const Vector3 force = inputs[i].axis * std::max(0.0f, inputs[i].suspensionForce);
            steady.Add(force, patches[i].forceArm);
            outputs[i].impulse = force * dt;
        }
    }
    linearImpulse = steady.force * dt;
    angularImpulse = steady.torque * dt;

    Motion motion{body.velocity, body.angularVelocity};
    const float inverseMass = 1 / std::max(body.mass, kMinMass);
    const glm::mat3 inverseInertia = InverseInertia(body);
    for (int step = 0; step < steps; ++step) {
        Push push;
        for (int i = 0; i < count; ++i)
            if (patches[i].active)
                push.Add(RollSubstep(inputs[i], tires[i], patches[i], motion, h, 1 / float(steps), states[i], outputs[i]), patches[i].forceArm);

        linearImpulse += push.force * h;
        angularImpulse += push.torque * h;
        motion.velocity = ClampLength(motion.velocity + ((steady.force + push.force) * inverseMass + body.gravity) * h, body.maxLinearVelocity);
        motion.angularVelocity = ClampLength(motion.angularVelocity + inverseInertia * (steady.torque + push.torque) * h, body.maxAngularVelocity);
    }

    for (int i = 0; i < count; ++i) {
        if (!patches[i].active) continue;
        ZELK_WheelStepOutput& out = outputs[i];
        out.slipRatio = states[i].slipRatio;
        out.slipLateral = states[i].slipLateral;
        out.normalizedSlip = glm::length(Vector2(out.slipRatio / tires[i].longitudinal.peakSlip, out.effectiveSlipLateral / tires[i].lateral.peakSlip));
    }
}

float ZELK_WheelIntegrator::DesignFrequency(float muMax, float staticLoad, float slipStiffness, float radius, float inertia,
                                            float sigmaLongitudinal) {
    const float stiffness = std::max(0.0f, muMax) * kDesignLoadFactor * std::max(0.0f, staticLoad) * std::max(0.0f, slipStiffness);
    return std::sqrt(stiffness * radius * radius / (std::max(inertia, kMinInertia) * std::max(sigmaLongitudinal, kMinSigma)));
}

int ZELK_WheelIntegrator::ResolveSubsteps(float deltaTime, float muMax, float staticLoad, float slipStiffness, float radius, float inertia,
                                          float sigmaLongitudinal) {
    const float frequency = DesignFrequency(muMax, staticLoad, slipStiffness, radius, inertia, sigmaLongitudinal);
    const float steps = std::ceil(frequency * std::max(0.0f, deltaTime) / kSubstepTarget);
    return steps <= MaxSubsteps ? std::max(int(steps), MinSubsteps) : MaxSubsteps;      // also for NaN
}
