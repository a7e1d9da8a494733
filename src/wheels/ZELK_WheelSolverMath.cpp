/*
 * Stateless formulas for the wheel solver, the driving aids and the AI drivers. Nothing here
 * remembers a step: an aid takes the fraction left from the last step and returns the new one,
 * which the caller has to keep and pass in again. The cut functions then turn such a fraction into
 * a share to take off the brake or the drive. Slip reaches the aids in peak units, so 1 is the
 * slip of greatest grip whatever the tyre. Many comparisons are written as !(x > y), because NaN
 * then falls into the early return too.
 */
#include "wheels/ZELK_WheelSolverMath.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "engine/math/Rotation.h"
#include "engine/math/Scalar.h"
#include "engine/physics/Gravity.h"
#include "wheels/ZELK_WheelConversion.h"

using namespace engine;

namespace {

constexpr float kLargest = std::numeric_limits<float>::max();
constexpr float kAidStep = 0.02f;  // s for which the shares below hold

constexpr float kSteerLimitFrom = 4, kSteerLimitFull = 8;  // m/s
constexpr float kGripSteerFrom = 1;                        // m/s
constexpr float kForwardPeakReadout = 0.4f, kSidewaysPeakReadout = 0.249f;

// Peak units of slip: an aid lets go above the first mark and grips again below the second.
constexpr float kReleaseAt = 1.1f, kReapplyBelow = 1;
// A "kept" value is what remains after 0.02 s and is raised to step / kAidStep, so two steps of
// 0.01 s leave the same 0.8 as one of 0.02 s.
constexpr float kAbsKept = 0.8f, kAbsRise = 12;  // of the brake per 0.02 s, per second
constexpr float kAbsMinBudget = 0.5f;
constexpr float kTcsKept = 0.6f, kTcsRise = 4;  // of the gap per 0.02 s, per second
constexpr float kTcsSettled = 0.0001f;          // a smaller gap is closed at once
constexpr float kTcsFullIntensity = 0.25f;      // from here on the cut is complete
constexpr float kPedalTouched = 0.01f;

bool PositiveFinite(float value) { return value > 0 && Finite(value); }
template <class... Values>
bool AllFinite(Values... values) {
    return (Finite(values) && ...);
}

}

// Takes the wheel's world pose into the frame of the body, so that a later step only needs the
// body's current pose to place it again.
ZELK_WheelSolverConstants ZELK_WheelSolverMath::ComputeConstants(const ZELK_ConvertedWheel& converted, Vector3 bodyPosition,
                                                                 Quaternion bodyRotation, Vector3 wheelPosition, Quaternion wheelRotation,
                                                                 Vector3 center, float lossyScaleY, float sprungMass, float antiRoll) {
    const Quaternion toBody = glm::inverse(bodyRotation);
    const Quaternion turned = toBody * wheelRotation;
    const Vector3 position = toBody * (wheelPosition - bodyPosition);
    // The centre offset is scaled by the Y scale alone on all three axes, then turned with the
    // wheel: a centre of 0.1 m at scale 2 lies 0.2 m from the wheel's position.
    return {
        .localAnchor = position + turned * (center * lossyScaleY),
        .localAxis = turned * kUp,
        .localForward = turned * kForward,
        .localWheelPosition = position,
        .radius = converted.contact.radius,
        .travel = converted.contact.travel,
        .forceAppPointDistance = converted.forceAppPointDistance,
        .inertia = converted.inertia,
        .sprungMass = sprungMass,
        .antiRoll = antiRoll,
    };
}

bool ZELK_WheelSolverMath::IsTeleport(Vector3 lastPosition, Vector3 lastVelocity, Vector3 position, Vector3 velocity, float step) {
    const auto missed = [&](Vector3 speed) {
        return glm::length(position - lastPosition - speed * step) > glm::length(speed) * 0.5f * step + 0.5f;
    };
    // Both speeds have to miss. In a crash the velocity jumps, but the way covered still fits the
    // speed before or after it, and that must not count as a teleport.
    return missed(lastVelocity) && missed(velocity);
}

// Keeps the steering angle within the peak slip angle of the direction in which the wheel really
// moves. Unusable input and speeds up to 4 m/s return the request unchanged.
float ZELK_WheelSolverMath::LimitSteerToPeakSlip(float requestedRad, float forwardSpeed, float rightSpeed, float peakSlipTan,
                                                 float limitScale, float multiplier) {
    if (!AllFinite(requestedRad, forwardSpeed, rightSpeed, peakSlipTan, limitScale, multiplier)) return requestedRad;
    if (forwardSpeed <= kSteerLimitFrom || limitScale <= 0 || peakSlipTan <= 0) return requestedRad;

    // The band is centred on the heading, not on straight ahead, so a sliding car may still steer
    // into the slide.
    const float heading = std::atan2(rightSpeed, forwardSpeed), peak = std::atan(peakSlipTan) * limitScale;
    const float band = Clamp(requestedRad, heading - peak, heading + peak);
    // The limit can only shrink the request, never enlarge it or turn its sign. With 0.5 rad
    // asked, heading 0 and a peak tangent of 0.2, the result is 0.197 rad; the next line blends
    // this in between 4 and 8 m/s.
    const float limited = requestedRad > 0 ? std::min(requestedRad, std::max(0.0f, band)) : std::max(requestedRad, std::min(0.0f, band));
    return Mix(requestedRad, limited, Fraction(kSteerLimitFrom, kSteerLimitFull, forwardSpeed) * Clamp01(multiplier));
}

float ZELK_WheelSolverMath::GripSteerLimitDeg(float wheelbase, float mu, float speed, float gravity, float marginDeg) {
    if (!(speed > kGripSteerFrom) || !Finite(speed) || !PositiveFinite(wheelbase) || !PositiveFinite(mu) || !PositiveFinite(gravity))
        return kNoLimit;
    return (Finite(marginDeg) ? std::max(0.0f, marginDeg) : 0) + glm::degrees(std::atan(wheelbase * mu * gravity / (speed * speed)));
}

float ZELK_WheelSolverMath::LegacyForwardSlip(float slipRatio, float peakSlipRatio) {
    return peakSlipRatio == 0 ? 0 : slipRatio * kForwardPeakReadout / peakSlipRatio;
}

// The sign is flipped against the solver's lateral slip, and a peak of 0 reads as no slip instead
// of dividing by it.
float ZELK_WheelSolverMath::LegacySidewaysSlip(float slipLateral, float peakSlipLateral) {
    return peakSlipLateral == 0 ? 0 : slipLateral * -kSidewaysPeakReadout / peakSlipLateral;
}

float ZELK_WheelSolverMath::LateralPeakUnits(float slipAngleDeg, float peakSlipTan) {
    if (!PositiveFinite(peakSlipTan) || !Finite(slipAngleDeg)) return 0;
    // Dividing by a tiny peak can overflow to infinity; the minimum keeps the result finite.
    return std::min(kLargest, std::abs(std::tan(glm::radians(slipAngleDeg))) / peakSlipTan);
}

// Cornering leaves only sqrt(1 - lateral²) of the grip for braking, so the same slip weighs more
// in a bend: 0.9 with a lateral 0.6 becomes 0.9 / 0.8 = 1.125, enough to release. The floor under
// the root limits the rise to a factor of 2 and keeps the root real when lateral slip exceeds 1.
float ZELK_WheelSolverMath::AbsCombinedSlip(float longitudinalPeakUnits, float lateralPeakUnits) {
    return longitudinalPeakUnits / std::sqrt(std::max(1 - lateralPeakUnits * lateralPeakUnits, kAbsMinBudget * kAbsMinBudget));
}

// Lifting the pedal or losing the ground restores the full brake at once. Between 1 and 1.1 peak
// units neither branch runs and the fraction holds, which prevents chatter around the peak. At
// 0.02 s a release multiplies by 0.8 and a reapply adds 0.24.
float ZELK_WheelSolverMath::AbsBrakeFraction(float fraction, float longitudinalPeakUnits, float brakeInput, bool grounded, float step) {
    if (!(brakeInput > kPedalTouched) || !grounded) return 1;
    if (longitudinalPeakUnits >= kReleaseAt) fraction *= std::pow(kAbsKept, step / kAidStep);
    if (longitudinalPeakUnits < kReapplyBelow) fraction += kAbsRise * step;
    return Clamp01(fraction);
}

float ZELK_WheelSolverMath::AbsModulatedCut(float fraction, float scaledAbsIntensity) {
    return Clamp01((1 - fraction) * scaledAbsIntensity);
}

// The release condition of AbsBrakeFraction alone, without its hold between the two marks.
bool ZELK_WheelSolverMath::AbsRelease(float longitudinalPeakUnits, float brakeInput, bool grounded) {
    return longitudinalPeakUnits >= kReleaseAt && brakeInput > kPedalTouched && grounded;
}

// The handbrake takes the request back: pulled fully, it leaves no cut, so the wheels may lock.
float ZELK_WheelSolverMath::AbsCutRequest(float absIntensity, float handbrakeInput) { return Clamp01(1 - handbrakeInput) * absIntensity; }

// A proportional controller: the more a wheel spins, the less drive it is led to; once it grips, the drive returns at a fixed rate.
float ZELK_WheelSolverMath::TcsDriveFraction(float fraction, float drivePeakUnits, float throttleInput, bool grounded, float step) {
    if (!(throttleInput > kPedalTouched) || !grounded || !AllFinite(fraction, drivePeakUnits, throttleInput, step)) return 1;
    float drive = Clamp01(fraction);
    const float h = std::max(0.0f, step);
    if (drivePeakUnits >= kReleaseAt) {
        // The target falls in a line from 1 at 1.1 peak units through 0.5 at 1.65 to 0 at 2.2 and
        // beyond.
        const float target = std::max(0.0f, 2 - drivePeakUnits / kReleaseAt);
        // Closes 40 percent of the gap per 0.02 s. An exponential approach never quite arrives,
        // hence the snap in the next line; a step of 0 changes nothing.
        drive += (target - drive) * (1 - std::pow(kTcsKept, h / kAidStep));
        if (h > 0 && std::abs(target - drive) < kTcsSettled) drive = target;
    } else if (drivePeakUnits < kReapplyBelow) {
        drive += kTcsRise * h;
    }
    return Clamp01(drive);
}

// Intensity scales the cut only up to 0.25. At a fraction of 0.5, an intensity of 0.1 cuts 0.5 *
// 0.4 = 0.2, and 0.25 or more cuts the whole 0.5.
float ZELK_WheelSolverMath::TcsModulatedCut(float fraction, float scaledTcsIntensity) {
    return Clamp01((1 - fraction) * std::min(1.0f, std::max(0.0f, scaledTcsIntensity) / kTcsFullIntensity));
}

// Full brake up to the lateral peak, half at 1.5 peak units, none from 2 on, so that a sliding
// wheel gets its grip back for steering.
float ZELK_WheelSolverMath::AiSlideBrakeScale(float steeredLateralPeakUnits) {
    return steeredLateralPeakUnits > 1 ? std::max(0.0f, 2 - steeredLateralPeakUnits) : 1;
}

float ZELK_WheelSolverMath::AiGripOrFallback(bool hasGroundedWheel, float minGrip, float fallback) {
    if (hasGroundedWheel && Finite(minGrip) && minGrip >= 0) return minGrip;
    return Finite(fallback) && fallback >= 0 ? fallback : 0;
}

// Braking distance v² / (2 mu g) with 90 percent of the grip, plus 10 m: about 61 m at 30 m/s and
// mu 1. Without usable grip or speed the answer is the largest float, not an error.
float ZELK_WheelSolverMath::AiStoppingLookAhead(float speed, float muLongitudinal, float minimum) {
    if (!PositiveFinite(muLongitudinal) || !Finite(speed)) return kLargest;
    // Computed in double, because the square of a large float speed would overflow; the result is
    // capped before it is narrowed.
    const double way = static_cast<double>(speed) * speed / (2.0 * muLongitudinal * AiBrakeGripMargin * kStandardGravity) + 10;
    return static_cast<float>(
        std::min(static_cast<double>(kLargest), std::max(Finite(minimum) && minimum >= 0 ? static_cast<double>(minimum) : 0, way)));
}

float ZELK_WheelSolverMath::AiCornerSpeed(float mu, float radius, float margin) {
    if (!AllFinite(mu, radius, margin)) return 0;
    return std::sqrt(std::max(0.0f, mu * margin) * kStandardGravity * std::max(radius, 1.0f));
}

// The speed from which braking over the distance just reaches the corner speed: 20 m/s, 50 m, mu 1
// and margin 0.9 allow about 35.8 m/s. A corner already passed, with a negative distance, allows
// no more than the corner speed.
float ZELK_WheelSolverMath::AiApproachSpeed(float cornerSpeed, float distance, float mu, float margin) {
    if (!Finite(cornerSpeed)) return 0;
    if (!AllFinite(distance, mu, margin)) return std::max(0.0f, cornerSpeed);
    return std::sqrt(cornerSpeed * cornerSpeed + 2 * std::max(0.0f, mu * margin) * kStandardGravity * std::max(0.0f, distance));
}

// Lifts the throttle by 0.8 per peak unit beyond the peak, 0.6 at 1.5, but keeps at least 0.2.
// Below 3 m/s the throttle stays full so that the car can pull away.
float ZELK_WheelSolverMath::AiThrottleScale(float forwardSpeed, float drivenCombinedPeakUnits) {
    if (!AllFinite(forwardSpeed, drivenCombinedPeakUnits) || std::abs(forwardSpeed) < 3) return 1;
    return Clamp(1 - 0.8f * (drivenCombinedPeakUnits - 1), 0.2f, 1);
}

// Splits the offset from the hub into a part along the axle and a part across it, and limits each
// by itself. A point inside the cylinder therefore comes back unchanged.
Vector3 ZELK_WheelSolverMath::ClosestPointOnWheelBounds(Vector3 position, Vector3 hub, Quaternion wheelRotation, float steerDeg,
                                                        float radius, float width) {
    const Vector3 axle = wheelRotation * TurnAbout(kUp, steerDeg) * kRight;
    const Vector3 offset = position - hub;
    const float along = glm::dot(offset, axle);
    Vector3 radial = offset - axle * along;
    const float distance = glm::length(radial);
    // Only a longer offset is shortened, so a point on the axle, with distance 0, never reaches
    // the division.
    if (distance > radius) radial *= radius / distance;
    return hub + axle * Clamp(along, -width / 2, width / 2) + radial;
}

float ZELK_WheelSolverMath::WrapSpin(float radians) {
    constexpr float kTurn = 2 * std::numbers::pi_v<float>;
    // fmod keeps the sign of its input, so -1 stays -1 and needs one turn added to become 5.28.
    float angle = std::fmod(radians, kTurn);
    if (angle < 0) angle += kTurn;
    return angle < kTurn ? angle : 0;  // a tiny negative angle rounds up to the full turn
}

// An override of zero, below zero or not finite means that the solved mass applies.
float ZELK_WheelSolverMath::SprungMassOrOverride(float solved, float overrideKg) {
    return PositiveFinite(overrideKg) ? overrideKg : solved;
}
