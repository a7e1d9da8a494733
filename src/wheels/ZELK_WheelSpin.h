#pragma once

// Turns a wheel through one substep. The tyre's stiffness counts as inertia, so that a light wheel on a stiff tyre cannot swing up.

struct ZELK_SpinInput {
    float omega = 0;                                    // rad/s
    float inertia = 0;                                  // kg m2
    float radius = 0;                                   // m
    float driveTorque = 0;                              // N m, signed
    float resistCapacity = 0;                           // N m that brake and rolling resistance can hold
    float tireForce = 0;                                // N, longitudinal
    float implicitSlipStiffness = 0;                    // N more per slip ratio
    float slipGain = 0;                                 // slip per m/s of rim speed over the substep
    float substep = 0;                                  // s
};

struct ZELK_SpinResult {
    float omega = 0;                                    // rad/s
    float inertiaEffective = 0;                         // kg m2, tyre included
    float lock01 = 0;                                   // 0..1, how firmly the brake holds the wheel
    float appliedResistTorque = 0;                      // N m
    bool locked = false;
};

namespace ZELK_WheelSpin {

ZELK_SpinResult Step(const ZELK_SpinInput& input);

}
