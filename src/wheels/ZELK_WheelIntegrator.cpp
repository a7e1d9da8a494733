#include "wheels/ZELK_WheelIntegrator.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>

#include "engine/math/Lanes.h"
#include "wheels/ZELK_TireRelaxation.h"
#include "wheels/ZELK_WheelAlignment.h"
#include "wheels/ZELK_WheelSpin.h"

using namespace engine;
using namespace ZELK_TireRelaxation;

namespace {

constexpr float kSubstepTarget = 0.85f;  // rad of a wheel's own swing per substep
constexpr float kDesignLoadFactor = 2;   // a landing wheel carries this much more than at rest
constexpr float kMinRadius = 0.001f, kMinInertia = 0.001f, kMinMass = 0.001f, kMinSigma = 0.02f;
constexpr float kBreakawaySpeed = 0.05f, kBreakawayRimSpeed = 0.25f;  // m/s below which a tyre sticks
constexpr int kLanes = 4;

// The copy of the car's motion that the substeps advance, so that later ones see the car give way.
struct Motion {
    Vector3 velocity, angularVelocity;  // m/s, rad/s
};

struct Push {
    Vector3 force, torque;  // N, N m

    void Add(Vector3 f, Vector3 arm) {
        force += f;
        torque += glm::cross(arm, f);
    }
};

struct Vectors {
    Floats x{}, y{}, z{};

    void Set(int lane, Vector3 v) { x[lane] = v.x, y[lane] = v.y, z[lane] = v.z; }
};

Floats Dot(const Vectors& a, Vector3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
Vector3 Total(const Vectors& a, Floats weight) { return {Sum(a.x * weight), Sum(a.y * weight), Sum(a.z * weight)}; }

// One axis of four tyres: what the car's motion means along it, and what a force along it does to the car.
struct TireDirection {
    Vectors along;                 // of length 1
    Vectors speedTurn, forceTurn;  // m/s per rad/s, N m per N

    void Set(int lane, Vector3 direction, Vector3 contactArm, Vector3 forceArm) {
        along.Set(lane, direction);
        speedTurn.Set(lane, glm::cross(contactArm, direction));
        forceTurn.Set(lane, glm::cross(forceArm, direction));
    }
    Floats Speed(const Motion& body) const { return Dot(along, body.velocity) + Dot(speedTurn, body.angularVelocity); }
    void Add(Floats force, Push& push) const {
        push.force += Total(along, force);
        push.torque += Total(forceTurn, force);
    }
};

// Four wheels that go through the substeps side by side. A wheel without a tyre on the road has no grip here and stays as it is.
struct WheelGroup {
    int count = 0;
    std::array<int, kLanes> wheel{};  // its number in the car

    // The same during the whole step
    TireDirection longitudinal, lateral;
    ZELK_Tire::Shape<Floats> curveX, curveY;
    Floats perPeakX{}, perPeakY{};                // 1 / slip at the peak
    Floats limitX{}, limitY{};                    // N, the friction ellipse
    Floats perLimitX{}, perLimitY{};              // 1/N, 0 without grip
    Floats decayX{}, decayY{}, gainX{}, gainY{};  // of the slips over a substep
    Floats linearX{}, linearY{};                  // slip up to which the curves are straight
    Floats perSlopeX{};                           // 1 / the curve's slope at its start
    Floats dampingX{}, dampingY{};                // N per slip of tread damping; longitudinal per square root of the mass
    Floats dampingFade{};                         // share lost per m/s
    Floats cornerMass{}, reducedMass{};           // kg that swing on the tread with a locked and with a free wheel
    Floats camberSlip{};
    Floats radius{}, inertia{};
    Floats drive{}, brake{}, load{};                // N m, N m, N
    Floats rolling{}, rollingSpeed{}, breakaway{};  // resistance of the tyre

    Floats omega{}, slipX{}, slipY{}, lock{};  // the state

    Floats sumX{}, sumY{};  // N, of all substeps
    Floats effectiveSlipY{}, coneRatio{};

    void Add(int index, const ZELK_BodyState& body, const ZELK_WheelStepInput& in, const ZELK_TireParams& tire,
             const ZELK_WheelState& state, float h);
    void Substep(const Motion& body, float h, Push& push);
    void Finish(int steps, std::span<ZELK_WheelState> states, std::span<ZELK_WheelStepOutput> outputs) const;
};

void WheelGroup::Add(int index, const ZELK_BodyState& body, const ZELK_WheelStepInput& in, const ZELK_TireParams& tire,
                     const ZELK_WheelState& state, float h) {
    const int i = count++;
    wheel[i] = index;
    const Vector3 contactArm = in.contactPoint - body.centerOfMass, forceArm = in.forcePoint - body.centerOfMass;
    longitudinal.Set(i, in.longitudinal, contactArm, forceArm);
    lateral.Set(i, in.lateral, contactArm, forceArm);

    const float speed = std::abs(glm::dot(in.longitudinal, body.velocity + glm::cross(body.angularVelocity, contactArm)));
    const Lag lagX = Coefficients(speed, h, tire.sigmaLongitudinal), lagY = Coefficients(speed, h, tire.sigmaLateral);
    decayX[i] = lagX.decay, gainX[i] = lagX.gain;
    decayY[i] = lagY.decay, gainY[i] = lagY.gain;

    const auto setCurve = [i](ZELK_Tire::Shape<Floats>& curve, const ZELK_TireAxis& axis) {
        const ZELK_Tire::Shape<float> shape = ZELK_Tire::ShapeOf(axis);
        curve.K[i] = shape.K, curve.C[i] = shape.C, curve.E[i] = shape.E;
    };
    setCurve(curveX, tire.longitudinal);
    setCurve(curveY, tire.lateral);
    perPeakX[i] = 1 / tire.longitudinal.peakSlip;
    perPeakY[i] = 1 / tire.lateral.peakSlip;
    const float grip = in.normalLoad * ZELK_Tire::LoadFactor(in.normalLoad, in.referenceLoad, tire.loadSensitivity);
    limitX[i] = grip * tire.longitudinal.peakGrip * std::max(0.0f, in.muScaleLongitudinal);
    limitY[i] = grip * tire.lateral.peakGrip * std::max(0.0f, in.muScaleLateral);
    perLimitX[i] = limitX[i] > 0 ? 1 / limitX[i] : 0;
    perLimitY[i] = limitY[i] > 0 ? 1 / limitY[i] : 0;
    const float steepX = tire.longitudinal.B * tire.longitudinal.C, steepY = tire.lateral.B * tire.lateral.C;
    linearX[i] = 1 / steepX;
    linearY[i] = 1 / steepY;
    perSlopeX[i] = 1 / (steepX * tire.longitudinal.peakSlip);

    // The tread is a spring between the road and what swings on it.
    radius[i] = std::max(in.radius, kMinRadius);
    inertia[i] = std::max(in.inertia, kMinInertia);
    cornerMass[i] = std::max(in.cornerMass, kMinMass);
    reducedMass[i] = 1 / (radius[i] * radius[i] / inertia[i] + 1 / cornerMass[i]);
    const float stiffnessX = steepX * limitX[i] / tire.sigmaLongitudinal, stiffnessY = steepY * limitY[i] / tire.sigmaLateral;
    dampingX[i] = tire.sigmaLongitudinal * 2 * tire.treadDampingRatio * std::sqrt(stiffnessX) / h;
    dampingFade[i] = TreadDampingFade(tire.sigmaLongitudinal, stiffnessX, cornerMass[i]);
    const float fadeY = std::max(0.0f, 1 - TreadDampingFade(tire.sigmaLateral, stiffnessY, cornerMass[i]) * speed);
    dampingY[i] = tire.sigmaLateral * 4 * tire.treadDampingRatio * fadeY * std::sqrt(stiffnessY * cornerMass[i]) / h;

    camberSlip[i] = ZELK_WheelAlignment::CamberSlip(in.camberRadians, in.camberStiffness, tire);
    drive[i] = in.driveTorque;
    brake[i] = std::max(0.0f, in.brakeTorque);
    load[i] = in.normalLoad;
    rolling[i] = tire.rollingResistance;
    rollingSpeed[i] = tire.rollingResistanceSpeed;
    breakaway[i] = tire.breakawayResistance;

    omega[i] = state.omega;
    slipX[i] = state.tireGrounded ? state.slipRatio : 0;  // a tyre that has just landed starts anew
    slipY[i] = state.tireGrounded ? state.slipLateral : 0;
    lock[i] = state.lock01;
}

// Wheel and tyre are a light mass on a stiff spring: taken one after the other, they would swing up within a few substeps. So the spin is
// solved together with the force that it causes. The slip at the end of a substep of length h follows from the spin there,
//
//     slip1 = slip0 decay + gain (r omega1 - vx),
//
// and the force from the slip. With F0 and its slope k, both for the slip that the old spin would give, the spin of a wheel under drive
// torque T obeys
//
//     I (omega1 - omega0) / h = T - r (F0 + k gain r (omega1 - omega0)),
//     omega1 = omega0 + h (T - r F0) / (I + h r^2 gain k).
//
// The tyre acts as more inertia, and no stiffness can make that step unstable. Brake and rolling resistance then take what they can, up
// to a standstill. The force on the car is that of the new spin on the true curve. Drive and brake torque stay the same in all substeps.
//
// With the curves in line, the processor works on those of both axes at once.
[[gnu::flatten]] void WheelGroup::Substep(const Motion& body, float h, Push& push) {
    const Floats vx = longitudinal.Speed(body), vy = lateral.Speed(body), speed = Abs(vx), rim = radius * omega;

    // The slips follow the motion of the wheel with the tyre's lag.
    Floats oldX = slipX, oldY = slipY;
    if (Mask(speed < kWalking)) {
        const Floats perSpeed = 1.0f / AtLeast(speed, 0.1f);
        oldX = LimitStoredSlip(slipX, speed, Abs(rim - vx) * perSpeed, linearX);
        oldY = LimitStoredSlip(slipY, speed, Abs(vy) * perSpeed, linearY);
    }
    const auto relaxed = [&](Floats rimSpeed) { return ClampState(oldX * decayX + gainX * (rimSpeed - vx)); };
    const Floats firstX = relaxed(rim);
    slipY = ClampState(oldY * decayY - gainY * vy);
    effectiveSlipY = slipY + camberSlip * speed / (speed + 1.0f);

    // Tread damping holds a standing car still; it fades as the wheel rolls, but for what the curve still has of its slope.
    const Floats peaksY = effectiveSlipY * perPeakY;
    const ZELK_Tire::Force<Floats> first = ZELK_Tire::EvaluateWithSlope(firstX * perPeakX, peaksY, curveX, curveY);
    const Floats damped = Max(Clamp01(first.slopeX * perSlopeX), 2.0f * AtLeast(1.0f - dampingFade * speed, 0));
    const Floats treadX = dampingX * damped * Sqrt(reducedMass + lock * (cornerMass - reducedMass));
    const Floats treadY = dampingY * (slipY - oldY);

    // Neither axis alone nor both together exceed the friction ellipse.
    const auto withinGrip = [&](const ZELK_Tire::Force<Floats>& force, Floats slip, Floats& x, Floats& y) {
        const Floats a = force.x + treadX * (slip - oldX) * perLimitX, b = force.y + treadY * perLimitY;
        const Floats squared = a * a + b * b;
        x = limitX * a;
        y = limitY * b;
        if (Mask(squared > 1.0f)) {
            const Floats share = 1.0f / Sqrt(AtLeast(squared, 1));
            x *= share;
            y *= share;
        }
        return Sqrt(Min(squared, All<Floats>(1)));
    };
    Floats fx, fy;
    withinGrip(first, firstX, fx, fy);

    const auto standing = (speed < kBreakawaySpeed) & (Abs(rim) < kBreakawayRimSpeed);
    const Floats resistance = Max(rolling + rollingSpeed * vx * vx, Select(standing, breakaway, Floats{}));
    const ZELK_SpinResultOf<Floats> spin = ZELK_WheelSpin::Step<Floats>({
        .omega = omega,
        .inertia = inertia,
        .radius = radius,
        .driveTorque = drive,
        .resistCapacity = radius * load * resistance + brake,
        .tireForce = fx,
        .implicitSlipStiffness = lock * treadX + AtLeast(limitX * perPeakX * first.slopeX, 0),
        .slipGain = gainX,
        .substep = h,
    });

    // The force that belongs to the new spin is the one that acts.
    omega = spin.omega;
    lock = spin.lock01;
    slipX = relaxed(radius * omega);
    coneRatio = Max(coneRatio, withinGrip(ZELK_Tire::Evaluate(slipX * perPeakX, peaksY, curveX, curveY), slipX, fx, fy));
    sumX += fx;
    sumY += fy;
    longitudinal.Add(fx, push);
    lateral.Add(fy, push);
}

void WheelGroup::Finish(int steps, std::span<ZELK_WheelState> states, std::span<ZELK_WheelStepOutput> outputs) const {
    for (int i = 0; i < count; ++i) {
        ZELK_WheelState& state = states[wheel[i]];
        state.omega = omega[i];
        state.slipRatio = slipX[i];
        state.slipLateral = slipY[i];
        state.lock01 = lock[i];
        outputs[wheel[i]] = {
            .longitudinalForce = sumX[i] / static_cast<float>(steps),
            .lateralForce = sumY[i] / static_cast<float>(steps),
            .normalizedSlip = glm::length(Vector2(slipX[i] * perPeakX[i], effectiveSlipY[i] * perPeakY[i])),
            .effectiveSlipLateral = effectiveSlipY[i],
            .coneRatio = coneRatio[i],
            .locked = lock[i] > 0,
        };
    }
}

// In the air only drive and brake turn the wheel, and the slip of the tyre fades.
void SpinFreely(const ZELK_WheelStepInput& in, float dt, ZELK_WheelState& state) {
    const ZELK_SpinResultOf<float> spin = ZELK_WheelSpin::Step<float>({
        .omega = state.omega,
        .inertia = std::max(in.inertia, kMinInertia),
        .driveTorque = in.driveTorque,
        .resistCapacity = std::max(0.0f, in.brakeTorque),
        .substep = dt,
    });
    state.omega = spin.omega;
    state.lock01 = spin.lock01;
    state.slipRatio = Bleed(state.slipRatio, dt);
    state.slipLateral = Bleed(state.slipLateral, dt);
}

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

}

void ZELK_WheelIntegrator::Step(const ZELK_BodyState& body, std::span<const ZELK_WheelStepInput> inputs,
                                std::span<const ZELK_TireParams> tires, std::span<ZELK_WheelState> states, float deltaTime,
                                std::span<ZELK_WheelStepOutput> outputs, int substeps, Vector3& linearImpulse, Vector3& angularImpulse) {
    assert(tires.size() == inputs.size() && states.size() == inputs.size() && outputs.size() == inputs.size());
    const int steps = std::clamp(substeps, 1, MaxSubsteps);
    const float dt = std::max(deltaTime, 0.000001f), h = dt / static_cast<float>(steps);

    std::array<WheelGroup, MaxWheels / kLanes> groups;
    int groupCount = 0;
    Push suspension;  // the same in all substeps
    for (int i = 0; i < static_cast<int>(std::min<std::size_t>(inputs.size(), MaxWheels)); ++i) {
        const ZELK_WheelStepInput& in = inputs[i];
        suspension.Add(in.axis * std::max(0.0f, in.suspensionForce), in.forcePoint - body.centerOfMass);

        const bool onRoad = in.grounded && in.normalLoad > 0;
        if (onRoad) {
            if (groupCount == 0 || groups[groupCount - 1].count == kLanes) ++groupCount;
            groups[groupCount - 1].Add(i, body, in, tires[i], states[i], h);
        } else {
            SpinFreely(in, dt, states[i]);
            outputs[i] = {.locked = states[i].lock01 > 0};
        }
        states[i].tireGrounded = onRoad;
    }

    Motion motion{body.velocity, body.angularVelocity};
    Push total;
    const float inverseMass = 1 / std::max(body.mass, kMinMass);
    const glm::mat3 inverseInertia = InverseInertia(body);
    for (int step = 0; step < steps; ++step) {
        Push push = suspension;
        for (int i = 0; i < groupCount; ++i) groups[i].Substep(motion, h, push);
        total.force += push.force;
        total.torque += push.torque;
        motion.velocity = ClampLength(motion.velocity + (push.force * inverseMass + body.gravity) * h, body.maxLinearVelocity);
        motion.angularVelocity = ClampLength(motion.angularVelocity + inverseInertia * push.torque * h, body.maxAngularVelocity);
    }
    linearImpulse = total.force * h;
    angularImpulse = total.torque * h;
    for (int i = 0; i < groupCount; ++i) groups[i].Finish(steps, states, outputs);
}

int ZELK_WheelIntegrator::ResolveSubsteps(float deltaTime, float muMax, float staticLoad, float slipStiffness, float radius, float inertia,
                                          float sigmaLongitudinal) {
    const float load = kDesignLoadFactor * std::max(0.0f, staticLoad) * std::max(0.0f, muMax);
    const float swing = std::sqrt(load * std::max(0.0f, slipStiffness) * radius * radius /
                                  (std::max(inertia, kMinInertia) * std::max(sigmaLongitudinal, kMinSigma)));  // rad/s
    const float steps = std::ceil(swing * std::max(0.0f, deltaTime) / kSubstepTarget);
    return steps <= MaxSubsteps ? std::max(static_cast<int>(steps), MinSubsteps) : MaxSubsteps;  // also for NaN
}
