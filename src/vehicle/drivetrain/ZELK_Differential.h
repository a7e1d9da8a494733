#pragma once

#include "vehicle/base/ZELK_Component.h"
#include "vehicle/drivetrain/ZELK_Output.h"

class ZELK_Axle;

// Multiplies the gearbox's torque by the final drive and splits it between the two wheels of an axle.
class ZELK_Differential : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = -4;

    enum class DifferentialType { Open, Limited, FullLocked, Direct };

    DifferentialType differentialType = DifferentialType::Limited;
    float limitedSlipRatio = 80;  // percent of an open one's uneven share that a limited one holds back
    float finalDriveRatio = 3.73f;
    engine::Ref<ZELK_Axle> connectedAxle;  // the one that it drives

    float receivedTorqueAsNM = 0, producedTorqueAsNM = 0;   // N m
    float leftWheelRPM = 0, rightWheelRPM = 0;              // without sign
    float wheelSlipRatio = 0;                               // 0..1, how much their speeds differ
    float leftWheelSlipRatio = 0, rightWheelSlipRatio = 0;  // share of the torque that each side loses
    float outputLeft = 0, outputRight = 0;                  // N m

    void ReceiveOutput(const ZELK_Output& received) { receivedTorqueAsNM = received.NM; }
    bool DrivesAxle() const;  // switched on, with an axle

    bool overrideDifferential = false;  // both torques come from outside
    void OverrideDifferential(float targetOutputLeft, float targetOutputRight);
    void DisableOverride() { overrideDifferential = false; }

    void Reload() override;
    void OnPhysicsStep() override;
    void OnDisable() override;

private:
    void CalculateSlip();
    void DistributeTorque();
    void SendToAxle();
    void UpdateDrivenAxle();
    void ReleaseDrivenAxle();

    engine::Ref<ZELK_Axle> drivenAxle;  // marked as powered by this one
};
