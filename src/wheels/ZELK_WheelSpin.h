#pragma once

// Turns wheels through one substep. The tyre's stiffness counts as inertia, so that a light wheel on a stiff tyre cannot swing up.

#include <limits>

#include "engine/math/Lanes.h"

template <class Real>
struct ZELK_SpinInputOf {
    Real omega{};                  // rad/s
    Real inertia{};                // kg m2, above 0
    Real radius{};                 // m
    Real driveTorque{};            // N m, signed
    Real resistCapacity{};         // N m that brake and rolling resistance can hold, 0 or more
    Real tireForce{};              // N, longitudinal
    Real implicitSlipStiffness{};  // N more per slip ratio, 0 or more
    Real slipGain{};               // slip per m/s of rim speed over the substep
    float substep = 0;             // s
};

template <class Real>
struct ZELK_SpinResultOf {
    Real omega{};   // rad/s; 0: the brake holds the wheel
    Real lock01{};  // 0..1, how firmly the brake holds the wheel
};

namespace ZELK_WheelSpin {

template <class Real>
ZELK_SpinResultOf<Real> Step(const ZELK_SpinInputOf<Real>& in) {
    const Real largest = engine::All<Real>(std::numeric_limits<float>::max());
    const Real tireInertia = in.substep * in.radius * in.radius * in.slipGain * in.implicitSlipStiffness;
    const Real inertia = engine::Min(in.inertia + tireInertia, largest), perTorque = in.substep / inertia;
    const Real torque = in.driveTorque - in.radius * in.tireForce;
    const Real turned = in.omega + torque * perTorque;
    const Real omega = engine::Select(engine::Abs(turned) <= largest, turned, Real{});

    const Real stopping = inertia * (engine::Abs(omega) * (1 / in.substep));  // N m that would bring it to rest within the substep
    const auto locked = in.resistCapacity >= stopping;
    const Real pull = engine::Min(largest, engine::Abs(torque));
    return {
        .omega = engine::Select(locked, Real{}, omega - engine::WithSign(in.resistCapacity * perTorque, omega)),
        .lock01 = engine::Select(locked, in.resistCapacity / (pull + in.resistCapacity + 0.001f), Real{}),
    };
}

}
