#pragma once

// First-order tyre transients: slip follows the motion of the hub with a lag of one relaxation length, sigma.
// Integrated exactly over a step of any length.

#include "engine/math/Lanes.h"

namespace ZELK_TireRelaxation {

// Over a step the stored slip keeps the share "decay", and takes up "gain" for each m/s of slip speed.
struct Lag {
    float decay = 1, gain = 0;
};
Lag Coefficients(float speed, float step, float sigma);

float Bleed(float slip, float step);                               // what is left of it after a step in the air
float TreadDampingFade(float sigma, float stiffness, float mass);  // share of the tread damping that is lost per m/s

// A slip never leaves -4..4; NaN becomes 0.
template <class Real>
Real ClampState(Real slip) {
    const Real limit = engine::All<Real>(4);
    return engine::Clamp(engine::Select(slip == slip, slip, Real{}), -limit, limit);
}

inline constexpr float kWalking = 2;  // m/s

// At walking pace the stored slip stays within the straight part of the tyre's curve, or the slip of the hub.
template <class Real>
Real LimitStoredSlip(Real slip, Real speed, Real hubSlip, Real linearRange) {
    const Real limit = engine::Max(linearRange, hubSlip);
    return engine::Select(speed < kWalking, engine::Clamp(slip, -limit, limit), slip);
}

}
