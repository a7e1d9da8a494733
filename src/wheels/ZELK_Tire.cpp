/*
 * Turns authored tyre values into the coefficients of a grip curve for each axis, and scales grip
 * with load. Bake replaces what is not a finite number, clamps the rest and hands each axis to
 * BakeAxis, which solves for the coefficients that put the peak at the wanted slip. LoadFactor
 * works apart from that, on the load it is given.
 */
#include "wheels/ZELK_Tire.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/math/Scalar.h"
#include "wheels/ZELK_WheelData.h"

using engine::Clamp;

namespace {

constexpr float kMinSlideGrip = 0.25f, kMaxSlideGrip = 0.99f;
constexpr float kMinGrip = 1e-6f;  // less counts as none: forces are divided by it
// Keeps E at 0.61 or less. It has to stay below 1, or the divisor in Newton's method could reach
// 0.
constexpr float kMaxSharpness = 0.95f;
constexpr float kMinRelaxationLength = 0.02f;  // m
constexpr float kMaxLoadSensitivity = 0.35f, kMaxTreadDampingRatio = 1.4f, kMaxBreakawayResistance = 0.3f;

float Finite(float value, float fallback) { return engine::Finite(value) ? value : fallback; }

}

ZELK_TireParams ZELK_Tire::Bake(const ZELK_TireAuthoring& authoring) {
    constexpr ZELK_TireAuthoring road;  // stands in for what is not a number
    const double angle = Clamp(Finite(authoring.peakSlipAngleDeg, road.peakSlipAngleDeg), 0.1f, 89) * std::numbers::pi / 180;
    const float relaxation = Finite(authoring.relaxationLengthLateral, road.relaxationLengthLateral);
    const float ratio = Finite(authoring.relaxationRatioLongitudinal, road.relaxationRatioLongitudinal);

    ZELK_TireParams tire;
    tire.longitudinal = BakeAxis(Finite(authoring.peakGripLongitudinal, road.peakGripLongitudinal),
                                 std::max(0.0001f, Finite(authoring.peakSlipRatio, road.peakSlipRatio)),
                                 Finite(authoring.slideGripLongitudinal, road.slideGripLongitudinal),
                                 Finite(authoring.sharpnessLongitudinal, road.sharpnessLongitudinal));
    // Lateral slip is the tangent of the slip angle, so 8 degrees become a peak slip of about
    // 0.14; the clamp to 89 degrees keeps the tangent finite.
    tire.lateral =
        BakeAxis(Finite(authoring.peakGripLateral, road.peakGripLateral), std::tan(angle),
                 Finite(authoring.slideGripLateral, road.slideGripLateral), Finite(authoring.sharpnessLateral, road.sharpnessLateral));
    tire.loadSensitivity = Clamp(Finite(authoring.loadSensitivity, road.loadSensitivity), 0, kMaxLoadSensitivity);
    tire.sigmaLateral = std::max(kMinRelaxationLength, relaxation);
    tire.sigmaLongitudinal = std::max(kMinRelaxationLength, relaxation * ratio);
    tire.treadDampingRatio = Clamp(Finite(authoring.treadDampingRatio, road.treadDampingRatio), 0, kMaxTreadDampingRatio);
    tire.rollingResistance = std::max(0.0f, Finite(authoring.rollingResistance, road.rollingResistance));
    tire.rollingResistanceSpeed = std::max(0.0f, Finite(authoring.rollingResistanceSpeed, road.rollingResistanceSpeed));
    // Unlike the other values, this one falls back to 0 and not to that of the road tyre.
    tire.breakawayResistance = Clamp(Finite(authoring.breakawayResistance, 0), 0, kMaxBreakawayResistance);
    return tire;
}

ZELK_TireAxis ZELK_Tire::BakeAxis(float peakGrip, double peakSlip, float slideGrip, float sharpness) {
    using std::numbers::pi;

    // The curve tends to sin(C pi/2), which shall be the grip of a full slide.
    const double C = 2 - 2 / pi * std::asin(static_cast<double>(Clamp(slideGrip, kMinSlideGrip, kMaxSlideGrip)));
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
    // B times the peak slip is x again, which places the peak there. A grip that is too small,
    // negative or not a number becomes 0.
    return {.peakGrip = peakGrip >= kMinGrip ? peakGrip : 0,
            .peakSlip = static_cast<float>(slip),
            .B = static_cast<float>(x / slip),
            .C = static_cast<float>(C),
            .E = static_cast<float>(E)};
}

float ZELK_Tire::LoadFactor(float load, float referenceLoad, float loadSensitivity) {
    if (!(referenceLoad > 0) || !(loadSensitivity > 0)) return 1;
    // Gives 1 at the reference load, less above it and more below. With a sensitivity of 0.1,
    // twice the load gives 0.91 and no load 1.11. The baked sensitivity is at most 0.35, so the
    // divisor stays at 0.65 or more.
    return 1 / ((std::max(0.0f, load) / referenceLoad - 1) * loadSensitivity + 1);
}
