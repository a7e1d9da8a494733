#include "wheels/ZELK_TireRelaxation.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Scalar.h"

using engine::Clamp;
using engine::Finite;

namespace {

constexpr float kMinSigma = 0.0001f;                    // m
constexpr float kStateLimit = 4;                        // of a slip
constexpr float kAirborneTime = 0.19f;                  // s
constexpr float kSeriesBelow = 0.01f, kGoneAbove = 88;  // rolled lengths per step
constexpr float kStoredSlipSpeed = 2, kStoredSlipFloor = 0.1f;     // m/s

}

ZELK_TireRelaxation::Lag ZELK_TireRelaxation::Coefficients(float speed, float step, float sigma) {
    float x = std::abs(speed) * std::max(0.0f, step) / std::max(sigma, kMinSigma);
    if (!Finite(x)) x = 2 * kGoneAbove;

    if (x >= kGoneAbove) return {0, 1 / x};
    const float decay = std::exp(-x);
    if (x < kSeriesBelow) return {decay, 1 - x * (0.5f - x * (1 / 6.0f - x / 24))};      // of (1 - exp(-x)) / x
    return {decay, (1 - decay) / x};
}

float ZELK_TireRelaxation::Gain(float step, float sigma, float phi) { return std::max(0.0f, step) / std::max(sigma, kMinSigma) * phi; }

float ZELK_TireRelaxation::ClampState(float slip) { return std::isnan(slip) ? 0 : Clamp(slip, -kStateLimit, kStateLimit); }

float ZELK_TireRelaxation::Step(float slip, Lag lag, float step, float sigma, float slipVelocity) {
    return ClampState(slip * lag.decay + Gain(step, sigma, lag.phi) * slipVelocity);
}

float ZELK_TireRelaxation::Bleed(float slip, float step) { return slip * std::exp(-std::max(0.0f, step) / kAirborneTime); }

float ZELK_TireRelaxation::LimitStoredSlip(float slip, float speed, float slipVelocity, float B, float C) {
    const float stiffness = B * C;
    if (!(speed < kStoredSlipSpeed) || !(stiffness > 0) || !Finite(slipVelocity) || !Finite(stiffness)) return slip;
    const float limit = std::max(1 / stiffness, slipVelocity / std::max(speed, kStoredSlipFloor));
    return Clamp(slip, -limit, limit);
}

float ZELK_TireRelaxation::TreadDampingRatio(float authoredRatio, float speed, float sigma, float stiffness, float mass) {
    if (!(sigma > 0 && stiffness > 0 && mass > 0)) return authoredRatio;
    return authoredRatio * std::max(0.0f, 1 - 4 * speed / (2 * sigma * std::sqrt(stiffness / mass)));
}
