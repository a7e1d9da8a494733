#pragma once

#include <array>

#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"

class ZELK_WheelCollider;

struct ZELK_AxleSteering {
    float steerAngle = 0;  // degrees, before steerMultiplier
};

// Two wheels, left and right. Hands them the torque of the differential, and the driver's brakes and steering.
class ZELK_Axle : public ZELK_Component, public ZELK_AxleSteering {
public:
    static constexpr int kExecutionOrder = -2;

    static constexpr float kHandbrakeThreshold = 0.2f;  // 0..1, a lighter pull does nothing

    engine::Ref<ZELK_WheelCollider> leftWheelCollider, rightWheelCollider;  // either may be missing
    bool isPower = false;                                                   // set by the differentials
    bool isSteer = false, isBrake = false, isHandbrake = false;
    float powerMultiplier = 1, steerMultiplier = 1, brakeMultiplier = 1, handbrakeMultiplier = 1;
    float maxBrakeTorque = 5000;  // N m of both wheels
    float maxSteerAngle = 40;     // degrees
    float steerSpeed = 1;         // 1: 150 degrees per second
    float antirollForce = 500;    // for the wheel solver

    float throttleInput = 0, brakeInput = 0, handbrakeInput = 0;            // 0..1, of this step
    float steerInput = 0;                                                   // -1..1
    bool isGrounded = false;                                                // one of its wheels at least
    float tractionHelpedSidewaysStiffness = 1;                              // of its wheels, by the stability aids
    float producedMotorTorqueNM_Left = 0, producedMotorTorqueNM_Right = 0;  // N m
    float producedBrakeTorqueNM = 0, producedHandbrakeTorqueNM = 0;         // N m of both wheels

    std::array<ZELK_WheelCollider*, 2> Wheels() const { return {leftWheelCollider.get(), rightWheelCollider.get()}; }

    void ReceiveOutput(float left, float right);            // N m, for the coming step
    bool TryGetWheelCenter(engine::Vector3& center) const;  // m, world; false: no wheel
    void CreateWheels();                                    // for content: two new wheels below the axle in place of all others

    void Reload() override;
    void OnPhysicsStep() override;
    void OnFrame() override;

private:
    void ReadInputs();
    void Steer();
    void HoldBurnout();
    void SendToWheels();
    bool BurningOut();
    bool ParkHeld();

    bool motorInputPending = false;  // torque came since the last step
    bool wasBurningOut = false;
    engine::Vector3 burnoutHoldPosition;  // m, world, where the burnout began
};
