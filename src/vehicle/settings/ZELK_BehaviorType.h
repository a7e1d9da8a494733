#pragma once

#include <string>

#include "engine/math/Curve.h"
#include "engine/math/Vector.h"
#include "vehicle/drivetrain/ZELK_Differential.h"

enum class ZELK_WheelSubstepProfile { Realistic, Arcade, OffRoad, HighSpeed };

// How vehicles feel. A vehicle's own value stays where it lies between a Minimum and a Maximum.
struct ZELK_BehaviorType {
    std::string behaviorName = "New Behavior";

    bool ABS = true, ESP = true, TCS = true;
    bool steeringHelper = true, tractionHelper = true, angularDragHelper = false;

    bool driftMode = false;
    bool driftAngleLimiter = false;
    float driftAngleLimit = 30;  // degrees
    float driftAngleCorrectionFactor = 3;
    float driftYawTorqueMultiplier = 0.7f;
    float driftForwardForceMultiplier = 2000;
    float driftSidewaysForceMultiplier = 1500;
    float driftMinSpeed = 20;        // km/h
    float driftFullForceSpeed = 80;  // km/h
    float driftThrottleYawFactor = 0.3f;
    float driftRearSidewaysStiffnessMin = 0.45f;
    float driftRearForwardStiffnessMin = 0.8f;
    float driftFrontSidewaysStiffnessMin = 0.9f;
    float driftFrictionResponseSpeed = 8;
    float driftFrictionRecoverySpeed = 4;
    float driftMaxAngularVelocity = 120;  // degrees/s, 0: no limit
    float driftCounterSteerRecoveryBoost = 2;
    float driftMomentumMaintenanceForce = 800;
    float driftForceSmoothing = 8;

    engine::Curve steeringCurve{{{0, 1}, {50, 0.5f}, {100, 0.275f}, {150, 0.15f}, {200, 0.125f}}};  // km/h, share of the full steer angle
    float steeringSensitivity = 1;                                                                  // for reports only
    bool counterSteering = true;
    bool limitSteering = true;
    float steeringLimiterMultiplier = 1;  // 0..1
    ZELK_Differential::DifferentialType differentialType = ZELK_Differential::DifferentialType::Open;
    float counterSteeringMinimum = 0.5f, counterSteeringMaximum = 1;
    float steeringSpeedMinimum = 0.5f, steeringSpeedMaximum = 1;
    float steeringHelperStrengthMinimum = 0.1f, steeringHelperStrengthMaximum = 1;
    float tractionHelperStrengthMinimum = 0.1f, tractionHelperStrengthMaximum = 1;
    float angularDrag = 0.1f;  // angular damping of the body, 1/s
    float angularDragHelperMinimum = 0.1f, angularDragHelperMaximum = 1;
    bool applyInertiaScale = false;
    engine::Vector3 inertiaScale{1};                                                     // pitch, yaw, roll
    float suspensionSpringMultiplier = 1, suspensionDamperMultiplier = 1;                // of what each wheel was authored with
    ZELK_WheelSubstepProfile wheelSubstepProfile = ZELK_WheelSubstepProfile::Realistic;  // for reports only
    float antiRollMinimum = 500;
    float gearShiftingThreshold = 0.8f;                                       // 0..1
    float gearShiftingDelayMinimum = 0.15f, gearShiftingDelayMaximum = 0.5f;  // s

    // Friction curves of the front (F) and the other (R) wheels
    float forwardExtremumSlip_F = 0.4f, forwardExtremumValue_F = 1, forwardAsymptoteSlip_F = 0.8f, forwardAsymptoteValue_F = 0.5f;
    float forwardExtremumSlip_R = 0.4f, forwardExtremumValue_R = 0.95f, forwardAsymptoteSlip_R = 0.75f, forwardAsymptoteValue_R = 0.5f;
    float sidewaysExtremumSlip_F = 0.4f, sidewaysExtremumValue_F = 1, sidewaysAsymptoteSlip_F = 0.5f, sidewaysAsymptoteValue_F = 0.75f;
    float sidewaysExtremumSlip_R = 0.4f, sidewaysExtremumValue_R = 1.05f, sidewaysAsymptoteSlip_R = 0.5f, sidewaysAsymptoteValue_R = 0.8f;
};
