/*
 * Gives the exact share of slip kept and taken up over a step, lets slip die away in the air, and
 * works out how fast tread damping fades with speed.
 */
#include "wheels/ZELK_TireRelaxation.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float kMinSigma = 0.0001f;                    // m
constexpr float kAirborneTime = 0.19f;                  // s
constexpr float kSeriesBelow = 0.01f, kGoneAbove = 88;  // rolled lengths per step

}

ZELK_TireRelaxation::Lag ZELK_TireRelaxation::Coefficients(float speed, float step, float sigma) {
    const float lengths = std::max(0.0f, step) / std::max(sigma, kMinSigma);
    float x = std::abs(speed) * lengths;
    if (!engine::Finite(x)) x = 2 * kGoneAbove;

    if (x >= kGoneAbove) return {0, lengths / x};
    const float decay = std::exp(-x);
    // At standstill (1 - exp(-x)) / x is 0 / 0, and close to it the subtraction loses digits; the
    // series simply becomes lengths at x = 0.
    if (x < kSeriesBelow) return {decay, lengths * (1 - x * (0.5f - x * (1 / 6.0f - x / 24)))};  // of (1 - exp(-x)) / x
    return {decay, lengths * (1 - decay) / x};
}

float ZELK_TireRelaxation::Bleed(float slip, float step) { return slip * std::exp(-std::max(0.0f, step) / kAirborneTime); }

float ZELK_TireRelaxation::TreadDampingFade(float sigma, float stiffness, float mass) {
    return sigma > 0 && stiffness > 0 && mass > 0 ? 2 / (sigma * std::sqrt(stiffness / mass)) : 0;
}
