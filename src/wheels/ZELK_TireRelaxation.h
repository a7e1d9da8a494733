#pragma once

// A tyre's slip follows the motion of its hub with a lag of some length of rolling. Exact over a step of any length.

namespace ZELK_TireRelaxation {

// Over the step the stored slip keeps the share "decay", and takes up slip speed with the weight "phi".
struct Lag {
    float decay = 1, phi = 1;
};
Lag Coefficients(float speed, float step, float sigma);
float Gain(float step, float sigma, float phi);         // slip per m/s of slip speed
float ClampState(float slip);                           // -4..4, NaN becomes 0
float Step(float slip, Lag lag, float step, float sigma, float slipVelocity);
float Bleed(float slip, float step);                    // in the air

// At walking pace the stored slip stays within the straight part of the tyre's curve, or the slip of the hub.
float LimitStoredSlip(float slip, float speed, float slipVelocity, float B, float C);

float TreadDampingRatio(float authoredRatio, float speed, float sigma, float stiffness, float mass);   // fades as the wheel rolls

}
