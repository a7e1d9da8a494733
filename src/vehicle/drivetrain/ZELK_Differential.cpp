/*
 * Takes the gearbox torque held from ReceiveOutput, multiplies it by the final drive, splits it by
 * how far the two wheel speeds differ and hands both parts to the connected axle once per physics
 * step. While it is overridden, the two outputs set from outside are sent on unchanged. The axle
 * last marked as powered is remembered apart from the connected one, so that a change of axle or a
 * switch-off can take the mark back.
 */
#include "vehicle/drivetrain/ZELK_Differential.h"

#include <cmath>

#include "engine/math/Scalar.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "wheels/ZELK_WheelCollider.h"

void ZELK_Differential::Reload() {
    receivedTorqueAsNM = producedTorqueAsNM = 0;
    leftWheelRPM = rightWheelRPM = 0;
    wheelSlipRatio = leftWheelSlipRatio = rightWheelSlipRatio = 0;
    outputLeft = outputRight = 0;
}

void ZELK_Differential::OnDisable() {
    ZELK_Component::OnDisable();
    ReleaseDrivenAxle();
}

void ZELK_Differential::OnPhysicsStep() {
    UpdateDrivenAxle();
    if (!connectedAxle) return;
    if (!overrideDifferential) {
        CalculateSlip();
        DistributeTorque();
    }
    SendToAxle();
}

bool ZELK_Differential::DrivesAxle() const { return ActiveAndEnabled() && connectedAxle; }

// With a limited one at 80 percent, 300 rpm left and 100 right give a slip of 200 / 400 = 0.5 and
// a share of 0.5 * 0.2 = 0.1. FullLocked and Direct keep a share of 0, which means an even split.
void ZELK_Differential::CalculateSlip() {
    const auto [left, right] = connectedAxle->Wheels();
    const auto turns = [](const ZELK_WheelCollider* wheel) { return wheel && wheel->ActiveAndEnabled() && wheel->IsLive(); };
    leftWheelRPM = turns(left) ? std::abs(left->Rpm()) : 0;
    rightWheelRPM = turns(right) ? std::abs(right->Rpm()) : 0;
    const float sum = leftWheelRPM + rightWheelRPM, difference = leftWheelRPM - rightWheelRPM;
    wheelSlipRatio = sum > 0 ? engine::Clamp01(std::abs(difference) / sum) : 0;

    float share = 0;  // that the faster wheel loses to the slower one
    if (differentialType == DifferentialType::Open) share = wheelSlipRatio;
    if (differentialType == DifferentialType::Limited) share = wheelSlipRatio * (1 - limitedSlipRatio / 100);
    if (!turns(left) || !turns(right)) share = 0;  // beside a lost wheel, the one that is left would be driven backwards
    leftWheelSlipRatio = difference > 0 ? share : -share;
    rightWheelSlipRatio = -leftWheelSlipRatio;
}

void ZELK_Differential::DistributeTorque() {
    const float torque = receivedTorqueAsNM * finalDriveRatio;
    // The two shares cancel out, so the sum stays the full torque: a share of 0.1 gives 40 % to
    // the faster wheel and 60 % to the slower.
    outputLeft = torque * (0.5f - leftWheelSlipRatio);
    outputRight = torque * (0.5f - rightWheelSlipRatio);
}

void ZELK_Differential::SendToAxle() {
    producedTorqueAsNM = outputLeft + outputRight;
    connectedAxle->isPower = true;
    connectedAxle->ReceiveOutput(outputLeft, outputRight);
}

void ZELK_Differential::OverrideDifferential(float targetOutputLeft, float targetOutputRight) {
    overrideDifferential = true;
    outputLeft = targetOutputLeft;
    outputRight = targetOutputRight;
    producedTorqueAsNM = outputLeft + outputRight;
    // The powered mark moves before any torque goes out, and the axle gets it at once instead of
    // at the next step.
    UpdateDrivenAxle();
    if (connectedAxle) SendToAxle();
}

void ZELK_Differential::UpdateDrivenAxle() {
    if (drivenAxle == connectedAxle) return;
    // Must come before the new axle is stored, because it clears drivenAxle.
    ReleaseDrivenAxle();
    drivenAxle = connectedAxle;
}

// The axle loses its drive, unless another differential has it, too.
void ZELK_Differential::ReleaseDrivenAxle() {
    ZELK_Axle* const axle = drivenAxle.get();
    drivenAxle = nullptr;
    ZELK_CarController* const car = CarController();
    if (!axle || !car) return;
    // An axle shared with another active differential keeps its mark and its torque.
    for (const engine::Ref<ZELK_Differential>& other : car->Differentials())
        if (other && other != this && other->ActiveAndEnabled() && other->connectedAxle == axle) return;
    axle->isPower = false;
    axle->ReceiveOutput(0, 0);
}
