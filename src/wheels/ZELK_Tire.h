#pragma once

// The tyre: a Magic Formula curve for each axis, baked so that authored peak, slide and sharpness hold exactly.

struct ZELK_TireAuthoring;

struct ZELK_TireAxis {
    float peakGrip = 0;                                 // force / load
    float peakSlip = 1;                                 // slip ratio, or tangent of the slip angle, at the peak
    float B = 0, C = 0, E = 0;                          // stiffness, shape and curvature of the curve
};

struct ZELK_TireParams {
    ZELK_TireAxis longitudinal, lateral;
    float loadSensitivity = 0;                          // 0..0.35
    float sigmaLongitudinal = 0.02f, sigmaLateral = 0.02f;      // m of rolling until the slip stands
    float treadDampingRatio = 0;                        // 0..1.4
    float rollingResistance = 0;                        // of the load
    float rollingResistanceSpeed = 0;                   // s2/m2
    float breakawayResistance = 0;                      // 0..0.3 of the load
};

struct ZELK_TireForce {
    float longitudinal = 0, lateral = 0;                // N
    float longitudinalSlope = 0;                        // N per slip ratio
    float normalizedSlip = 0;                           // 1: at the peak
};

namespace ZELK_Tire {

ZELK_TireParams Bake(const ZELK_TireAuthoring& authoring);
ZELK_TireAxis BakeAxis(float peakGrip, double peakSlip, float slideGrip, float sharpness);

float Curve(float slip, const ZELK_TireAxis& axis);                     // force / peak force
float CurveSlope(float slip, const ZELK_TireAxis& axis);
float LoadFactor(float load, float referenceLoad, float loadSensitivity);

ZELK_TireForce Evaluate(const ZELK_TireParams& tire, float slipRatio, float slipLateral, float load, float referenceLoad,
                        float muScaleLongitudinal, float muScaleLateral);

// For known peak forces in N; the second one leaves out the slope.
ZELK_TireForce EvaluateWithin(const ZELK_TireParams& tire, float slipRatio, float slipLateral, float limitX, float limitY);
ZELK_TireForce EvaluateForcesWithin(const ZELK_TireParams& tire, float slipRatio, float slipLateral, float limitX, float limitY);

inline float SlipStiffness(const ZELK_TireAxis& axis) { return axis.B * axis.C * axis.peakGrip; }     // per slip and load
inline float RollingResistanceCoefficient(const ZELK_TireParams& tire, float speed) {
    return tire.rollingResistance + tire.rollingResistanceSpeed * speed * speed;
}

}
