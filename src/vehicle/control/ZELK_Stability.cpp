// The order of the aids, with TCS and ABS. The others: ZELK_Stability_ESP.cpp, _Helpers.cpp and _Drift.cpp.

#include "vehicle/control/ZELK_Stability.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/control/ZELK_Stability_Axles.h"
#include "wheels/ZELK_WheelSolverMath.h"

using engine::Clamp01;

void ZELK_Stability::OnStart() {
    ZELK_CarController* car = CarController();
    if (!car) return;
    AxleManager = car->AxleManager();
    frontAxle = car->FrontAxle();
    rearAxle = car->RearAxle();
}

void ZELK_Stability::Reload() {
    // Clears the ESP torques and timers as well, so that no braking from before the reload is
    // carried into the next step.
    ResetESP();
    ABSEngaged = ESPEngaged = ESPIndicatorEngaged = TCSEngaged = false;
    groundedFactor = 0;
    currentStabilityFactor = 1;
    previousGroundedScaling = 1;
    previousGroundedWheelCount = 4;
    // Makes EspGeometry measure wheelbase, tracks and radii again when ESP next needs them.
    geometry.reset();
    helperForces.clear();
    driftIntensity = 0;
}

void ZELK_Stability::OnPhysicsStep() {
    ZELK_CarController* car = CarController();
    if (!car) return;
    // These flags tell of this step only. They are cleared ahead of the burnout exit, so they stay
    // false when the aids are skipped.
    ABSEngaged = ESPEngaged = ESPIndicatorEngaged = TCSEngaged = false;

    // A burnout needs spinning wheels, so no aid runs. Both resets are needed because the return
    // skips the code that would otherwise clear the ESP torques and the drift stiffness of the
    // step before.
    if (ZELK_Input* driver = car->Inputs(); driver && driver->IsBurningOut()) {
        ResetESP();
        ResetDriftFriction();
        return;
    }

    // Comes first, since the aids below scale their work by the factors it sets.
    UpdateAuthority();
    // ESP runs before ABS because StepABS asks EspBrakes, which reads the torques stored here.
    if (ESP) StepESP();
    else StopESP();
    if (TCS) StepTCS();
    if (ABS) StepABS();
    if (steeringHelper) SteeringHelper();
    if (tractionHelper) TractionHelper();
    else SetFrontGrip(engine::StepTo(smoothedTractionStiffness, 1, 4 * engine::Time::Delta()));
    if (angularDragHelper) AngularDragHelper();
    if (driftAngleLimiter) LimitDriftAngle();
    DriftMode();
}

// Whoever pulls the handbrake wants to slide.
void ZELK_Stability::UpdateAuthority() {
    ZELK_CarController& car = *CarController();
    groundedFactor = car.IsGrounded() ? groundedFactor + engine::Time::Delta() * 0.5f : 0;
    // A handbrake pulled beyond half overrides the ramp, even in the air. After its release the
    // factor climbs on from 0.35 at 0.5 per second, so a grounded car is back at 1 after 1.3 s.
    groundedFactor = car.handbrakeInput_V > 0.5f ? 0.35f : Clamp01(groundedFactor);
    currentStabilityFactor = Clamp01(1 - car.handbrakeInput_V);
}

// Takes drive from wheels that spin. While a car stands, its tyres keep their last slip, and on a hill it needs some to move off: so its
// wheels only count once they turn fast.
void ZELK_Stability::StepTCS() {
    constexpr float kStanding = 0.5f * engine::kKphPerMps;  // km/h
    constexpr float kFast = 4;                              // m/s of the rim
    // A lower threshold magnifies the slip: 0.35 gives a factor of 1 and 0.175 gives 2. The floor
    // of 0.01 prevents a division by zero.
    const float sensitivity = 0.35f / std::max(engageTCSThreshold, 0.01f);
    const int direction = CarController()->direction;
    const bool standing = CarController()->absoluteSpeed() < kStanding;

    EachAxle([&](ZELK_Axle& axle) {
        if (!axle.isPower) return;
        EachWheel(axle, [&](ZELK_WheelCollider& wheel, bool) {
            // A wheel in the air gets its full share back, so it does not land with an old cut.
            if (!wheel.IsGrounded()) {
                wheel.tcsDriveFraction = 1;
                return;
            }
            // Slip against the direction of travel comes from braking, not from drive: -0.2 with
            // direction 1 gives false.
            const bool driving = (wheel.ForwardSlip() < 0 ? -1 : 1) == direction;
            const bool spins = !standing || std::abs(wheel.published.omega) * wheel.Radius() > kFast;
            const float slip = spins ? sensitivity * wheel.TcsSlipSignal(driving) : 0;
            wheel.tcsDriveFraction =
                ZELK_WheelSolverMath::TcsDriveFraction(wheel.tcsDriveFraction, slip, axle.throttleInput, true, engine::Time::Delta());
            // The intensity and the handbrake scale only the cut, not the stored fraction, so the
            // controller's own memory stays unaffected by them.
            const float cut = ZELK_WheelSolverMath::TcsModulatedCut(wheel.tcsDriveFraction, TCSIntensity * currentStabilityFactor);
            if (cut <= 0) return;
            wheel.CutTractionTCS(cut);
            TCSEngaged = true;
        });
    });
}

// Releases the brakes of wheels that lock.
void ZELK_Stability::StepABS() {
    const float sensitivity = 0.5f / std::max(engageABSThreshold, 0.01f);

    EachAxle([&](ZELK_Axle& axle) {
        if (!axle.isBrake) return;
        EachWheel(axle, [&](ZELK_WheelCollider& wheel, bool left) {
            if (!wheel.IsGrounded()) {
                wheel.absBrakeFraction = 1;
                return;
            }
            const bool espBrakes = EspBrakes(&axle, left);
            // Braking by ESP counts as full demand, so ABS also guards such a wheel while the
            // driver's brake input is 0.
            const float demand = std::max(axle.brakeInput, espBrakes ? 1.0f : 0.0f);
            wheel.absBrakeFraction = ZELK_WheelSolverMath::AbsBrakeFraction(
                wheel.absBrakeFraction, sensitivity * wheel.AbsSlipSignal(espBrakes), demand, true, engine::Time::Delta());
            const float cut = ZELK_WheelSolverMath::AbsModulatedCut(wheel.absBrakeFraction, ABSIntensity * currentStabilityFactor);
            if (cut <= 0) return;
            wheel.CutBrakeABS(cut);
            ABSEngaged = true;
        });
    });
}

engine::RigidBody* ZELK_Stability::Body() {
    engine::RigidBody* body = CarController()->Rigid();
    return body && !body->kinematic ? body : nullptr;
}
