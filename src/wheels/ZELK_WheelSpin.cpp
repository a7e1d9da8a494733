/*
 * Advances one wheel by a substep: the inputs are clamped, the torque is integrated against a
 * raised inertia, and the resistance then stops or slows the wheel.
 */
#include "wheels/ZELK_WheelSpin.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/math/Scalar.h"

ZELK_SpinResult ZELK_WheelSpin::Step(const ZELK_SpinInput& input) {
    constexpr float kLargest = std::numeric_limits<float>::max();
    const float h = std::max(input.substep, 0.000001f), radius = std::max(input.radius, 0.001f);
    const float resist = std::max(0.0f, input.resistCapacity);
    // With 0.01 s, 0.3 m, gain 0.1 and stiffness 100000 this adds 9 kg m2.
    const float tireInertia = h * radius * radius * std::max(0.0f, input.slipGain) * std::max(0.0f, input.implicitSlipStiffness);
    const float inertia = std::min(std::max(input.inertia, 0.001f) + tireInertia, kLargest);

    const float torque = input.driveTorque - radius * input.tireForce;
    const float turned = input.omega + h * torque / inertia;
    // Falling to 0 makes stopping 0 as well, so the locked branch follows.
    const float omega = engine::Finite(turned) ? turned : 0;

    const float stopping = inertia * std::abs(omega) / h;       // N m that would bring it to rest within the substep
    if (resist >= stopping) {
        const float pull = engine::Finite(torque) ? std::abs(torque) : kLargest;
        return {.omega = 0, .inertiaEffective = inertia, .lock01 = resist / (pull + resist + 0.001f), .appliedResistTorque = stopping, .locked = true};
    }
    // Resistance below stopping takes off less than abs(omega), so it cannot turn the wheel
    // backwards.
    return {.omega = omega - std::copysign(resist * h / inertia, omega), .inertiaEffective = inertia, .appliedResistTorque = resist};
}
