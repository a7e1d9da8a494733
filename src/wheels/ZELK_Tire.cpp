#include "wheels/ZELK_Tire.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/math/Scalar.h"
#include "wheels/ZELK_WheelData.h"

using engine::Clamp;

namespace {

constexpr float kMinSlideGrip = 0.25f, kMaxSlideGrip = 0.99f;
constexpr float kMaxSharpness = 0.95f;
constexpr float kMinRelaxationLength = 0.02f;           // m
constexpr float kMaxLoadSensitivity = 0.35f, kMaxTreadDampingRatio = 1.4f, kMaxBreakawayResistance = 0.3f;

constexpr float kPi = std::numbers::pi_v<float>;

// The curves are evaluated thousands of times per car and second, and must give the same bits on every device: so no library
// functions here. Both are good to the last digits of a float.
float Atan(float x) {
    const float size = std::abs(x);
    const bool steep = size > 2.4142136f, middle = size > 0.41421357f;      // tan of 67.5 and 22.5 degrees
    const float t = (steep ? -1 : middle ? size - 1 : size) / (steep ? size : middle ? size + 1 : 1);
    const float z = t * t;
    const float rest = (((0.0805374449538f * z - 0.138776856032f) * z + 0.199777106478f) * z - 0.333329491539f) * z * t + t;
    return std::copysign((steep ? kPi / 2 : middle ? kPi / 4 : 0) + rest, x);
}

// For -pi..pi.
float Sin(float x) {
    const float size = std::abs(x), folded = std::min(size, kPi - size), z = folded * folded;
    const float series = ((0.00000260831598f * z - 0.00019810690719f) * z + 0.00833307858556f) * z - 0.16666659712791f;
    return std::copysign(series * z * folded + folded, x);
}

struct CurvePoint {
    float value, slope;
};

// sin(C atan(x - E (x - atan x))) with x = B slip, and its derivative
CurvePoint CurveWithSlope(float slip, const ZELK_TireAxis& axis) {
    const float x = axis.B * slip;
    const float a = x - axis.E * (x - Atan(x));
    const float angle = axis.C * Atan(a);
    const float cosine = Sin(kPi / 2 - std::abs(angle));
    return {Sin(angle), axis.B * (1 - axis.E * x * x / (x * x + 1)) * axis.C * cosine / (a * a + 1)};
}

float Finite(float value, float fallback) { return engine::Finite(value) ? value : fallback; }

}

ZELK_TireParams ZELK_Tire::Bake(const ZELK_TireAuthoring& authoring) {
    constexpr ZELK_TireAuthoring road;                  // stands in for what is not a number
    const double angle = Clamp(Finite(authoring.peakSlipAngleDeg, road.peakSlipAngleDeg), 0.1f, 89) * std::numbers::pi / 180;
    const float relaxation = Finite(authoring.relaxationLengthLateral, road.relaxationLengthLateral);
    const float ratio = Finite(authoring.relaxationRatioLongitudinal, road.relaxationRatioLongitudinal);

    ZELK_TireParams tire;
    tire.longitudinal = BakeAxis(Finite(authoring.peakGripLongitudinal, road.peakGripLongitudinal),
                                 std::max(0.0001f, Finite(authoring.peakSlipRatio, road.peakSlipRatio)),
                                 Finite(authoring.slideGripLongitudinal, road.slideGripLongitudinal),
                                 Finite(authoring.sharpnessLongitudinal, road.sharpnessLongitudinal));
    tire.lateral = BakeAxis(Finite(authoring.peakGripLateral, road.peakGripLateral), std::tan(angle),
                            Finite(authoring.slideGripLateral, road.slideGripLateral),
                            Finite(authoring.sharpnessLateral, road.sharpnessLateral));
    tire.loadSensitivity = Clamp(Finite(authoring.loadSensitivity, road.loadSensitivity), 0, kMaxLoadSensitivity);
    tire.sigmaLateral = std::max(kMinRelaxationLength, relaxation);
    tire.sigmaLongitudinal = std::max(kMinRelaxationLength, relaxation * ratio);
    tire.treadDampingRatio = Clamp(Finite(authoring.treadDampingRatio, road.treadDampingRatio), 0, kMaxTreadDampingRatio);
    tire.rollingResistance = std::max(0.0f, Finite(authoring.rollingResistance, road.rollingResistance));
    tire.rollingResistanceSpeed = std::max(0.0f, Finite(authoring.rollingResistanceSpeed, road.rollingResistanceSpeed));
    tire.breakawayResistance = Clamp(Finite(authoring.breakawayResistance, 0), 0, kMaxBreakawayResistance);
    return tire;
}

ZELK_TireAxis ZELK_Tire::BakeAxis(float peakGrip, double peakSlip, float slideGrip, float sharpness) {
    using std::numbers::pi;

    // The curve tends to sin(C pi/2), which shall be the grip of a full slide.
    const double C = 2 - 2 / pi * std::asin(double(Clamp(slideGrip, kMinSlideGrip, kMaxSlideGrip)));
    const double E = Clamp(sharpness, 0, kMaxSharpness) * 3.8 - 3;

    // Newton's method for the x = B slip at which the curve peaks: x - E (x - atan x) = tan(pi / 2C)
    const double peak = std::tan(pi / (2 * C));
    double x = peak;
    for (int i = 0; i < 60; ++i) {
        const double step = (x - E * (x - std::atan(x)) - peak) / (1 - E * x * x / (x * x + 1));
        x -= step;
        if (std::abs(step) < 1e-13 * std::max(1.0, std::abs(x))) break;
    }

    const double slip = std::max(1e-6, peakSlip);
    return {.peakGrip = std::max(0.0f, peakGrip), .peakSlip = float(slip), .B = float(x / slip), .C = float(C), .E = float(E)};
}

float ZELK_Tire::Curve(float slip, const ZELK_TireAxis& axis) {
    const float x = axis.B * slip;
    return Sin(axis.C * Atan(x - axis.E * (x - Atan(x))));
}

float ZELK_Tire::CurveSlope(float slip, const ZELK_TireAxis& axis) { return CurveWithSlope(slip, axis).slope; }

float ZELK_Tire::LoadFactor(float load, float referenceLoad, float loadSensitivity) {
    if (!(referenceLoad > 0) || !(loadSensitivity > 0)) return 1;
    return 1 / ((std::max(0.0f, load) / referenceLoad - 1) * loadSensitivity + 1);
}

// Both slips are measured in units of their peaks; the length of that pair goes through the curves, its direction shares out the force.
template <bool WithSlope>
static ZELK_TireForce CombinedForce(const ZELK_TireParams& tire, float slipRatio, float slipLateral, float limitX, float limitY) {
    const ZELK_TireAxis &x = tire.longitudinal, &y = tire.lateral;
    const float kappa = slipRatio / x.peakSlip, alpha = slipLateral / y.peakSlip;
    const float rho = std::sqrt(kappa * kappa + alpha * alpha);
    ZELK_TireForce force{.normalizedSlip = rho};

    if (alpha == 0) {
        const CurvePoint curve = CurveWithSlope(slipRatio, x);
        force.longitudinal = limitX * curve.value;
        if (WithSlope) force.longitudinalSlope = limitX * curve.slope;
    } else if (rho < 0.0001f) {
        if (WithSlope) force.longitudinalSlope = limitX * x.B * x.C;
    } else {
        const float toX = kappa / rho, toY = alpha / rho;
        if (WithSlope) {
            const CurvePoint curve = CurveWithSlope(rho * x.peakSlip, x);
            force.longitudinal = limitX * toX * curve.value;
            force.longitudinalSlope = limitX * (toY * toY / rho * curve.value / x.peakSlip + toX * toX * curve.slope);
        } else {
            force.longitudinal = limitX * toX * ZELK_Tire::Curve(rho * x.peakSlip, x);
        }
        force.lateral = limitY * toY * ZELK_Tire::Curve(rho * y.peakSlip, y);
    }
    return force;
}

ZELK_TireForce ZELK_Tire::Evaluate(const ZELK_TireParams& tire, float slipRatio, float slipLateral, float load, float referenceLoad,
                                   float muScaleLongitudinal, float muScaleLateral) {
    if (!(load > 0)) return {};
    const float grip = load * LoadFactor(load, referenceLoad, tire.loadSensitivity);
    return EvaluateWithin(tire, slipRatio, slipLateral, grip * tire.longitudinal.peakGrip * std::max(0.0f, muScaleLongitudinal),
                          grip * tire.lateral.peakGrip * std::max(0.0f, muScaleLateral));
}

ZELK_TireForce ZELK_Tire::EvaluateWithin(const ZELK_TireParams& tire, float slipRatio, float slipLateral, float limitX, float limitY) {
    return CombinedForce<true>(tire, slipRatio, slipLateral, limitX, limitY);
}

ZELK_TireForce ZELK_Tire::EvaluateForcesWithin(const ZELK_TireParams& tire, float slipRatio, float slipLateral, float limitX, float limitY) {
    return CombinedForce<false>(tire, slipRatio, slipLateral, limitX, limitY);
}
