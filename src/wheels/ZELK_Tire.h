#pragma once

// The tyre: a Magic Formula curve (Bakker, Nyborg and Pacejka 1987) for each axis, baked so that authored peak, slide and
// sharpness hold exactly.
// The curves are templates over float and engine::Floats: the solver evaluates four tyres at once.

#include <numbers>

#include "engine/math/Lanes.h"

struct ZELK_TireAuthoring;

struct ZELK_TireAxis {
    float peakGrip = 0;         // force / load
    float peakSlip = 1;         // slip ratio, or tangent of the slip angle, at the peak
    float B = 0, C = 0, E = 0;  // stiffness, shape and curvature of the curve
};

struct ZELK_TireParams {
    ZELK_TireAxis longitudinal, lateral;
    float loadSensitivity = 0;                              // 0..0.35
    float sigmaLongitudinal = 0.02f, sigmaLateral = 0.02f;  // relaxation length, m
    float treadDampingRatio = 0;                            // 0..1.4
    float rollingResistance = 0;                            // of the load
    float rollingResistanceSpeed = 0;                       // s2/m2
    float breakawayResistance = 0;                          // 0..0.3 of the load
};

namespace ZELK_Tire {

ZELK_TireParams Bake(const ZELK_TireAuthoring& authoring);
ZELK_TireAxis BakeAxis(float peakGrip, double peakSlip, float slideGrip, float sharpness);

float LoadFactor(float load, float referenceLoad, float loadSensitivity);                          // of the grip
inline float SlipStiffness(const ZELK_TireAxis& axis) { return axis.B * axis.C * axis.peakGrip; }  // force per slip and load

// Library functions would give other bits on other devices. These two are good to the last digits of a float:
// for 0 and more,
template <class Real>
Real Atan(Real x) {
    const Real one = engine::All<Real>(1);
    const auto steep = x > 2.4142136f, middle = x > 0.41421357f;  // tan of 67.5 and 22.5 degrees
    const Real over = engine::Select(steep, -one, engine::Select(middle, x - 1.0f, x));
    const Real under = engine::Select(steep, x, engine::Select(middle, x + 1.0f, one));
    const Real t = over / under, z = t * t;  // of what is left of the angle
    const Real series = (0.0805374449538f * z - 0.138776856032f) * (z * z) + (0.199777106478f * z - 0.333329491539f);
    constexpr float pi = std::numbers::pi_v<float>;
    return series * (z * t) + t + engine::Select(steep, pi / 2 * one, engine::Select(middle, pi / 4 * one, Real{}));
}

// and for 0..pi
template <class Real>
Real Sin(Real x) {
    const Real folded = engine::Min(x, std::numbers::pi_v<float> - x), z = folded * folded;
    const Real series = (0.00000260831598f * z - 0.00019810690719f) * (z * z) + (0.00833307858556f * z - 0.16666659712791f);
    return series * (z * folded) + folded;
}

// An axis whose slip is measured in units of its peak
template <class Real>
struct Shape {
    Real K{}, C{}, E{};  // K: B times the slip at the peak
};
inline Shape<float> ShapeOf(const ZELK_TireAxis& axis) { return {axis.B * axis.peakSlip, axis.C, axis.E}; }

// Force / peak force for a slip of 0 and more: sin(C atan(x - E (x - atan x))) with x = K slip
template <class Real>
Real Curve(Real slip, const Shape<Real>& shape) {
    const Real x = shape.K * slip;
    return Sin(shape.C * Atan(x - shape.E * (x - Atan(x))));
}

template <class Real>
struct CurvePoint {
    Real value{}, slope{};
};
template <class Real>
CurvePoint<Real> CurveWithSlope(Real slip, const Shape<Real>& shape) {
    const Real x = shape.K * slip, a = x - shape.E * (x - Atan(x)), angle = shape.C * Atan(a);
    const Real half = Sin(angle * 0.5f), x2 = x * x + 1.0f;
    return {Sin(angle), shape.K * shape.C * (1.0f - 2.0f * half * half) * (x2 - shape.E * x * x) / (x2 * (a * a + 1.0f))};
}

// Combined slip by normalised slip vector: its length goes through the curves, its direction shares out the force.
template <class Real>
struct CombinedSlip {
    Real size{}, inverse{}, toX{}, toY{};

    CombinedSlip(Real x, Real y)
        : size(engine::AtLeast(engine::Sqrt(x * x + y * y), 1e-6f)), inverse(1.0f / size), toX(x * inverse), toY(y * inverse) {}
};

template <class Real>
struct Force {
    Real x{}, y{};  // longitudinal and lateral, of the peak forces
    Real slopeX{};  // change of x with the longitudinal slip
};
template <class Real>
Force<Real> Evaluate(Real slipX, Real slipY, const Shape<Real>& x, const Shape<Real>& y) {
    const CombinedSlip<Real> slip(slipX, slipY);
    return {slip.toX * Curve(slip.size, x), slip.toY * Curve(slip.size, y)};
}
template <class Real>
Force<Real> EvaluateWithSlope(Real slipX, Real slipY, const Shape<Real>& x, const Shape<Real>& y) {
    const CombinedSlip<Real> slip(slipX, slipY);
    const CurvePoint<Real> curve = CurveWithSlope(slip.size, x);
    const Real across = slip.toY * slip.toY;
    return {slip.toX * curve.value, slip.toY * Curve(slip.size, y), across * curve.value * slip.inverse + (1.0f - across) * curve.slope};
}

}
