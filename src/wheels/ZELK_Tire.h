#pragma once

// The tyre: a Magic Formula curve for each axis, baked so that authored peak, slide and sharpness hold exactly.
// The curves are templates over float and engine::Floats: the solver evaluates four tyres at once.

#include <numbers>

#include "engine/math/Lanes.h"

struct ZELK_TireAuthoring;

template <class Real> struct ZELK_TireAxisOf {
    Real peakGrip{};                                    // force / load
    Real peakSlip{};                                    // slip ratio, or tangent of the slip angle, at the peak
    Real B{}, C{}, E{};                                 // stiffness, shape and curvature of the curve
};
using ZELK_TireAxis = ZELK_TireAxisOf<float>;

struct ZELK_TireParams {
    ZELK_TireAxis longitudinal, lateral;
    float loadSensitivity = 0;                          // 0..0.35
    float sigmaLongitudinal = 0.02f, sigmaLateral = 0.02f;      // m of rolling until the slip stands
    float treadDampingRatio = 0;                        // 0..1.4
    float rollingResistance = 0;                        // of the load
    float rollingResistanceSpeed = 0;                   // s2/m2
    float breakawayResistance = 0;                      // 0..0.3 of the load
};

template <class Real> struct ZELK_TireForceOf {
    Real longitudinal{}, lateral{};                     // N
    Real longitudinalSlope{};                           // N per slip ratio
};
using ZELK_TireForce = ZELK_TireForceOf<float>;

namespace ZELK_Tire {

ZELK_TireParams Bake(const ZELK_TireAuthoring& authoring);
ZELK_TireAxis BakeAxis(float peakGrip, double peakSlip, float slideGrip, float sharpness);

float LoadFactor(float load, float referenceLoad, float loadSensitivity);       // of the grip
inline float SlipStiffness(const ZELK_TireAxis& axis) { return axis.B * axis.C * axis.peakGrip; }      // force per slip and load

// Library functions would give other bits on other devices. These two are good to the last digits of a float.
template <class Real> Real Atan(Real x) {
    const Real size = engine::Abs(x), one = engine::All<Real>(1);
    const auto steep = size > 2.4142136f, middle = size > 0.41421357f;          // tan of 67.5 and 22.5 degrees
    const Real t = engine::Select(steep, -one, engine::Select(middle, size - 1.0f, size)) / engine::Select(steep, size, engine::Select(middle, size + 1.0f, one));
    const Real z = t * t;
    const Real rest = (((0.0805374449538f * z - 0.138776856032f) * z + 0.199777106478f) * z - 0.333329491539f) * z * t + t;
    constexpr float pi = std::numbers::pi_v<float>;
    return engine::WithSign(rest + engine::Select(steep, pi / 2 * one, engine::Select(middle, pi / 4 * one, Real{})), x);
}

// For -pi..pi
template <class Real> Real Sin(Real x) {
    const Real size = engine::Abs(x), folded = engine::Min(size, std::numbers::pi_v<float> - size), z = folded * folded;
    const Real series = ((0.00000260831598f * z - 0.00019810690719f) * z + 0.00833307858556f) * z - 0.16666659712791f;
    return engine::WithSign(series * z * folded + folded, x);
}

// Force / peak force
template <class Real> Real Curve(Real slip, const ZELK_TireAxisOf<Real>& axis) {
    const Real x = axis.B * slip;
    return Sin(axis.C * Atan(x - axis.E * (x - Atan(x))));
}

template <class Real> Real CurveSlope(Real slip, const ZELK_TireAxisOf<Real>& axis) {
    const Real x = axis.B * slip, a = x - axis.E * (x - Atan(x));
    const Real cosine = Sin(std::numbers::pi_v<float> / 2 - engine::Abs(axis.C * Atan(a)));
    return axis.B * (1.0f - axis.E * x * x / (x * x + 1.0f)) * axis.C * cosine / (a * a + 1.0f);
}

// Both slips are measured in units of their peaks. The length of that pair goes through the curves, its direction shares out the force.
// The limits are the peak forces in N.
template <class Real>
ZELK_TireForceOf<Real> Evaluate(const ZELK_TireAxisOf<Real>& x, const ZELK_TireAxisOf<Real>& y, Real slipRatio, Real slipLateral, Real limitX, Real limitY) {
    const Real kappa = slipRatio / x.peakSlip, alpha = slipLateral / y.peakSlip;
    const Real rho = engine::AtLeast(engine::Sqrt(kappa * kappa + alpha * alpha), 1e-6f);
    const Real toX = kappa / rho, toY = alpha / rho, curve = Curve(rho * x.peakSlip, x);
    return {
        .longitudinal = limitX * toX * curve,
        .lateral = limitY * toY * Curve(rho * y.peakSlip, y),
        .longitudinalSlope = limitX * (toY * toY * curve / (rho * x.peakSlip) + (1.0f - toY * toY) * CurveSlope(rho * x.peakSlip, x)),
    };
}

}
