/*
 * Turns a wheel's compression and speeds into a force, in two stages. Derive fits the rates of
 * spring, damper and end stops to the step length and flags those too stiff for explicit stepping;
 * Evaluate then adds up the parts with these results, so both need the same settings. The caller
 * keeps the memory between steps, since it holds the smoothed road speed. ApplyAntiRoll can then
 * shift load across an axle, and AngularEffectiveMass can supply the angular mass that Derive
 * checks beside the sprung mass.
 */
#include "wheels/ZELK_Suspension.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/math/Scalar.h"

using namespace engine;

namespace {

// With a step of 0.02 s the smoothed speed moves 1 - exp(-0.5), about 40 %, of the way to the raw
// one.
constexpr float kRoadRateCutoff = 2 * std::numbers::pi_v<float> * 4;  // rad/s: a low-pass at 4 Hz
constexpr float kMinTravel = 0.001f, kMinZone = 0.0001f;              // m
constexpr float kMinMass = 0.001f, kMinStep = 0.00001f;               // kg, s

bool PositiveFinite(float value) { return Finite(value) && value > 0.000001f; }

float Cube(float x) { return x * x * x; }

// Bump and rebound rates whose mean is the damper's.
struct DamperRates {
    float bump, rebound;

    // A ratio below 1 counts as 1, so rebound is never the softer side. A damper of 3000 with a
    // ratio of 2 gives 2000 in bump and 4000 in rebound.
    DamperRates(float damper, float reboundRatio) {
        const float ratio = std::max(1.0f, reboundRatio);
        bump = 2 * damper / (ratio + 1);
        rebound = ratio * bump;
    }
};

// A spring that would throw the body further out within one step than it was pressed is softened to the stiffest that does not.
void LimitSpring(float mass, float stiffness, float dt, ZELK_SuspensionDerived& derived) {
    // The minimum keeps the strictest limit of several calls. For 300 kg and 0.02 s the limit is
    // 1,500,000 N/m, so twice that gives a scale of 0.5. A mass of 0 limits nothing.
    if (mass > 0 && stiffness * dt * dt > 2 * mass) derived.springScale = std::min(derived.springScale, 2 * mass / (stiffness * dt * dt));
}

// Scales the damper down until one mode of the body, stepped explicitly, no longer swings up.
void LimitModeDamper(float mass, float stiffness, float damping, float dt, ZELK_SuspensionDerived& derived) {
    if (!(mass > 0)) return;
    const float left = 3 - stiffness * dt * dt / mass;
    if (left - 2 * damping * dt / mass >= 0) return;

    // Here the spring alone uses up the allowance, so no damper scale could help. Otherwise, 300
    // kg, 30,000 N/m and 0.02 s leave 2.96, which allows a damping of 22,200 N s/m; 44,400 would
    // be halved.
    if (left <= 0) derived.authoredRatesUnstable = true;
    else derived.damperScale = std::min(derived.damperScale, left / 2 / (damping * dt / mass));
}

}

// The other fields keep their defaults; angularMass stays 0, so Derive checks the sprung mass
// alone until it is set.
ZELK_SuspensionSettings ZELK_SuspensionSettings::Create(float travel, float targetPosition, float spring, float damper, float sprungMass) {
    ZELK_SuspensionSettings settings;
    settings.travel = travel;
    settings.targetPosition = targetPosition;
    settings.spring = spring;
    settings.damper = damper;
    settings.sprungMass = sprungMass;
    return settings;
}

ZELK_SuspensionDerived ZELK_Suspension::Derive(const ZELK_SuspensionSettings& settings, float deltaTime, float gravity) {
    ZELK_SuspensionDerived derived;
    const float travel = std::max(settings.travel, kMinTravel);
    const float rest = Clamp01(settings.targetPosition);
    const float mass = std::max(settings.sprungMass, kMinMass);
    const float dt = std::max(deltaTime, kMinStep);
    // The spring's slope at full compression, where it is steepest, as a multiple of the base
    // rate: a progression of 0.5 gives 1.5. The limits below must hold there too.
    const float progression = std::max(0.0f, settings.springProgression) + 1;
    LimitSpring(mass, std::max(0.0f, settings.spring) * progression, dt, derived);
    LimitSpring(settings.angularMass, std::max(0.0f, settings.spring) * progression + settings.rollStiffnessExtra, dt, derived);
    const float spring = std::max(0.0f, settings.spring) * derived.springScale, damper = std::max(0.0f, settings.damper);

    // Each end stop may take half of the travel on its side of the rest position.
    const float bumpZone = std::max(settings.bumpStopZone, kMinZone), droopZone = std::max(settings.droopStopZone, kMinZone);
    // With 0.05 m of travel and rest at 0.5, the bump side has 0.025 m, so a zone of 0.03 m
    // shrinks to 0.0125 m and is flagged.
    derived.bumpZone = std::max(kMinZone, std::min(bumpZone, travel * (1 - rest) * 0.5f));
    derived.bumpZoneClamped = derived.bumpZone < bumpZone;
    derived.droopZone = std::max(kMinZone, std::min(droopZone, travel * rest * 0.5f));
    derived.droopZoneClamped = derived.droopZone < droopZone;

    const float stiffest = spring * progression;
    const float rebound = DamperRates(damper, settings.damperReboundRatio).rebound;
    derived.stabilityBudget = 3 - dt * dt * stiffest / mass - 2 * dt * rebound / mass;
    derived.stopForceCap = mass * std::max(0.0f, settings.bumpStopMaxG) * std::max(0.0f, gravity);

    if (derived.stabilityBudget > 0) {
        // Stiffness and damping of a stop may each spend half of the budget. With 400 kg, 0.02 s
        // and a budget of 2.56 that is 1,280,000 N/m and 12,800 N s/m.
        const float maxStiffness = mass * derived.stabilityBudget / 2 / (dt * dt), maxDamping = mass * derived.stabilityBudget / 4 / dt;
        const auto limited = [&](float multiplier, float rate, float limit) {
            const float wanted = std::max(0.0f, multiplier) * rate;
            derived.stopRatesClamped |= wanted > limit;
            return std::min(wanted, limit);
        };
        const float exponent = std::max(1.0f, settings.bumpStopExponent);
        // A power curve is steepest at full depth, by the factor of its exponent, so the limit is
        // divided by it; the droop stop is always cubic, hence its 3.
        derived.bumpStiffness = limited(settings.bumpStopRateMultiplier, spring, maxStiffness / exponent);
        derived.bumpDamping = limited(settings.bumpStopDampingMultiplier, damper, maxDamping);
        derived.droopStiffness = limited(settings.droopStopRateMultiplier, spring, maxStiffness / 3);
        derived.droopDamping = limited(settings.droopStopDampingMultiplier, damper, maxDamping);
    } else {
        derived.authoredRatesUnstable = true;
    }

    LimitModeDamper(settings.sprungMass, stiffest, rebound, dt, derived);
    LimitModeDamper(settings.angularMass, stiffest + settings.rollStiffnessExtra, rebound, dt, derived);
    derived.damperClamped = derived.damperScale < 1;
    derived.authoredRatesUnstable |= derived.springScale < 1;
    return derived;
}

ZELK_SuspensionForce ZELK_Suspension::Evaluate(const ZELK_SuspensionSettings& settings, const ZELK_SuspensionDerived& derived,
                                               const ZELK_SuspensionInput& input, ZELK_SuspensionMemory& memory) {
    ZELK_SuspensionForce force;
    if (!input.grounded) {
        memory = {};
        return force;
    }

    const float travel = std::max(settings.travel, kMinTravel);
    const float x = std::clamp(input.compression, 0.0f, travel);
    const float dt = std::max(input.deltaTime, kMinStep);

    // A wheel that has just landed has no road behind it: it starts with the speed of the body.
    if (memory.wasGrounded)
        memory.roadRate += (1 - std::exp(-dt * kRoadRateCutoff)) * ((x - memory.lastCompression) / dt - memory.roadRate);
    else memory.roadRate = input.bodyRate;
    // Stored only after the road speed has been taken from the old value; the other way round the
    // difference would be 0.
    memory.lastCompression = x;
    memory.wasGrounded = true;

    const float blend = Clamp01(settings.damperRoadBlend);
    float v = blend * memory.roadRate + (1 - blend) * input.bodyRate;
    // A blended speed that runs against the axis would make the damper push along with the motion,
    // so it counts as 0, as does one that is not a number.
    if (!Finite(v) || input.axisRate * v < 0) v = 0;
    force.compressionRate = v;

    const float rest = travel * Clamp01(settings.targetPosition);
    const float progression = std::max(0.0f, settings.springProgression) / (3 * travel * travel);
    // The integral of the rising rate, shifted to give 0 at rest and less than 0 below it. For
    // 40,000 N/m, 0.2 m of travel, rest at 0.08 m and a progression of 0.5, x = 0.1 m gives about
    // 881 N.
    force.spring = std::max(0.0f, settings.spring) * derived.springScale * ((x - rest) + (Cube(x) - Cube(rest)) * progression);
    force.preload = std::max(0.0f, settings.sprungMass) * std::max(0.0f, input.gravityAlongAxis);

    const DamperRates rates(std::max(0.0f, settings.damper) * derived.damperScale, settings.damperReboundRatio);
    // 0 is pure rebound and 1 pure bump, so the rate does not jump as the speed changes sign. With
    // a blend velocity of 0.05, 0.025 m/s gives 0.75.
    const float toBump = Clamp01(v / (2 * std::max(settings.damperBlendVelocity, 0.0001f)) + 0.5f);
    force.damper = v * (rates.rebound + (rates.bump - rates.rebound) * toBump);

    if (settings.bumpStopZone > 0) {
        const float depth = Clamp01((x - (travel - derived.bumpZone)) / derived.bumpZone);
        const float progress = settings.bumpStopExponent == 3 ? Cube(depth) : std::pow(depth, std::max(1.0f, settings.bumpStopExponent));
        // Damping grows with depth so that it sets in from 0 at the edge of the zone, and acts
        // only while the wheel moves further in.
        force.bumpStop = std::min(progress * derived.bumpStiffness * derived.bumpZone + depth * derived.bumpDamping * std::max(0.0f, v),
                                  derived.stopForceCap);
    }
    if (settings.droopStopZone > 0) {
        const float depth = Clamp01((derived.droopZone - x) / derived.droopZone);
        force.droopStop = -(Cube(depth) * derived.droopZone * derived.droopStiffness + depth * derived.droopDamping * std::max(0.0f, -v));
    }

    force.total = force.spring + force.preload + force.damper + force.bumpStop + force.droopStop;
    return force;
}

void ZELK_Suspension::ApplyAntiRoll(float stiffness, float compressionLeft, float compressionRight, float preLeft, float preRight,
                                    bool groundedLeft, bool groundedRight, float& left, float& right, float& barForce) {
    // A wheel in the air makes this 0, so the bar does nothing. With loads of 3000 and 1000 N a
    // bar of 1600 N is cut to 1000, which leaves 4000 and 0: the sum stays the same.
    const float limit = std::min(groundedLeft ? std::max(0.0f, preLeft) : 0, groundedRight ? std::max(0.0f, preRight) : 0);
    const float bar = (compressionLeft - compressionRight) * std::max(0.0f, stiffness);
    barForce = std::isnan(bar) ? 0 : std::clamp(bar, -limit, limit);
    left = groundedLeft ? std::max(0.0f, preLeft + barForce) : 0;
    right = groundedRight ? std::max(0.0f, preRight - barForce) : 0;
}

float ZELK_Suspension::AngularEffectiveMass(Vector3 inertia, Quaternion inertiaRotation, std::span<const float> stationsX,
                                            std::span<const float> stationsZ) {
    if (stationsX.size() != stationsZ.size()) return 0;
    if (!PositiveFinite(inertia.x) || !PositiveFinite(inertia.y) || !PositiveFinite(inertia.z)) return 0;
    if (!PositiveFinite(glm::dot(inertiaRotation, inertiaRotation))) return 0;

    // The body's moments and product about its forward (roll) and right (pitch) axes.
    const Quaternion toPrincipal = glm::conjugate(glm::normalize(inertiaRotation));
    const Vector3 forward = toPrincipal * kForward, right = toPrincipal * kRight;
    const float roll = glm::dot(inertia * forward, forward), pitch = glm::dot(inertia * right, right);
    const float product = glm::dot(inertia * forward, right);

    // The same of the springs, for a stiffness of 1 each.
    float xx = 0, zz = 0, xz = 0;
    for (std::size_t i = 0; i < stationsX.size(); ++i) {
        xx += stationsX[i] * stationsX[i];
        zz += stationsZ[i] * stationsZ[i];
        // Roll lifts a station by x and pitch by -z, hence the minus sign.
        xz -= stationsX[i] * stationsZ[i];
    }

    // Scaled to about 1, so that the determinants keep their digits.
    const float inertiaScale = std::max(roll, pitch), stationScale = std::max(xx, zz);
    if (!PositiveFinite(inertiaScale) || !PositiveFinite(stationScale)) return 0;
    const float r = roll / inertiaScale, p = pitch / inertiaScale, rp = product / inertiaScale;
    const float x = xx / stationScale, z = zz / stationScale, s = xz / stationScale;
    // Wheels in one line through the centre of mass give a station determinant of 0, and with it
    // the result 0.
    const float inertiaDeterminant = r * p - rp * rp, stationDeterminant = x * z - s * s;
    if (!PositiveFinite(inertiaDeterminant) || !PositiveFinite(stationDeterminant)) return 0;

    // The smaller root of det(inertia - mass * stations) = 0: the mode that swings fastest.
    const float trace = p * x + r * z - 2 * rp * s;
    const float root = std::sqrt(std::max(0.0f, trace * trace - 4 * inertiaDeterminant * stationDeterminant));
    // This form of the root avoids subtracting two nearly equal numbers. Moments of 400 in roll
    // and 1600 in pitch with wheels at x = ±0.75 and z = ±1.25 m give 177.8 kg, the roll mode;
    // pitch alone would give 256.
    const float mass = inertiaScale / stationScale * (2 * inertiaDeterminant / (trace + root));
    return PositiveFinite(mass) ? mass : 0;
}
