#pragma once

#include "engine/math/Curve.h"
#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"
#include "vehicle/drivetrain/ZELK_Output.h"

struct ZELK_EngineState {
    bool engineRunning = true;
    float engineRPM = 0;
    float engineTemperature = 85;  // degrees Celsius
    float turboChargePsi = 0;
};

// Turns the throttle into engine speed and torque. The driven wheels pull the engine speed along through the clutch.
class ZELK_Engine : public ZELK_Component, public ZELK_EngineState {
public:
    static constexpr int kExecutionOrder = -7;

    bool engineStarting = false;
    float minEngineRPM = 750;   // idle
    float maxEngineRPM = 7000;  // red line

    float maximumTorqueAsNM = 200;  // N m, at peakRPM
    float peakRPM = 4000;
    bool autoCreateNMCurve = true;  // makes NMCurve from idle, peak and red line
    engine::Curve NMCurve{{{800, 0.38f}, {2560, 0.82f}, {4000, 1}, {5800, 0.82f}, {8000, 0.5f}}};  // rpm, share of the maximum

    float engineAccelerationRate = 0.75f;     // 1000 rpm/s at full fuel
    float engineDecelerationRate = 0.35f;     // 1000 rpm/s per unit of friction
    bool enableDynamicAcceleration = false;   // a load slows the rise
    float engineCouplingToWheelsRate = 1.5f;  // 1/s, how fast the wheels pull the engine speed along
    float engineFriction = 0.2f;
    float engineInertia = 0.2f;

    bool engineRevLimiter = true;
    float revLimiterCutFrequency = 15;  // 1/s, of launch control, too
    bool launchControlEnabled = false;
    float launchControlRPM = 4500;
    float launchControlMaxSpeed = 5;         // km/h
    float launchControlMinThrottle = 0.75f;  // 0..1

    bool turboCharged = false;
    float maxTurboChargePsi = 12;
    float turboChargerCoEfficient = 1.25f;  // torque factor at full boost

    bool simulateEngineTemperature = false;
    float optimalTemperature = 85, ambientTemperature = 20;  // degrees Celsius
    bool enableVVT = false;
    engine::Vector2 vvtOptimalRange{3000, 6000};  // rpm
    float vvtTorqueMultiplier = 1.1f;             // within that range
    bool enableKnockDetection = false;

    bool engineBraking = true;
    float engineBrakingCoefficient = 0.15f;       // share of maximumTorqueAsNM
    float engineBrakingMinRPMFactor = 0.15f;      // share of maxEngineRPM from which it acts
    float engineBrakingThrottleCutoff = 0.05f;    // throttle at which it has faded out
    float overRevEngineBrakingMultiplier = 2.5f;  // when wheels turn the engine at 1.8 times the red line

    bool autoCalculateDifferentialRatio = true;  // the final drive follows from maximumSpeed
    float maximumSpeed = 240;                    // km/h

    // State of the last step

    float fuelInput = 0, idleInput = 0;  // 0..1
    bool cutFuel = false;                // by rev limiter, launch control or replay
    bool launchControlActive = false;
    float engineLoad = 0;            // 0..1
    float producedTorqueAsNM = 0;    // N m
    bool turboBlowOut = false;       // true for one step
    float knockFactor = 0;           // 0..1
    float engineVibrationPhase = 0;  // 0..1, advances with the frames
    float wantedEngineRPMRaw = 0;    // what engineRPM follows
    float engineVelocity = 0;        // rpm/s of that

    ZELK_Event_Output outputEvent;  // to the clutch

    bool CanStartEngine();  // not while it burns down
    void StartEngine();     // after a second of cranking
    void StopEngine();

    // These hold for the coming step only.
    void SetTorqueMultiplier(float targetMultiplier) { multiplier = targetMultiplier; }
    void Multiply(float targetMultiplier) { multiplier *= targetMultiplier; }
    void LimitFuel(float maxFuel);                            // 0..1, the lowest one counts
    void RequestAuxiliaryPower(float targetRPM, float load);  // load 0..1; the highest ones count
    float AuxiliaryLoad() const;                              // 0..1, granted in the last step

    float EngineVibrationIntensity();    // 0..1
    float EngineVibration();             // -1..1
    float GetEffectiveClutchInput();     // 0..1, 1: pressed
    float BrakingShare();                // 0..1, of its full braking, by throttle, speed and clutch
    float GetDrivetrainDisengagement();  // 0..1, 1: nothing ties the engine to the wheels

    // Damage and replay

    float damageTorqueMultiplier = 1;        // 0..1
    bool overrideEngineRPM = false;          // the engine speed comes from outside
    bool replayOverrideKeepsInputs = false;  // meanwhile fuel and idle are still worked out
    bool replayCutFuel = false;              // then stands in for cutFuel
    void OverrideRPM(float targetRPM);
    void DisableOverride() { overrideEngineRPM = false; }

    // For content, after it has changed what the results follow from
    void CheckAndCreateNMCurve();                                // unless it was drawn by hand
    void UpdateMaximumSpeed();                                   // final drives from maximumSpeed
    void RetrieveMaximumSpeed();                                 // maximumSpeed from final drives
    void KeepFinalDrives() { maximumSpeed_Old = maximumSpeed; }  // though maximumSpeed was written in this frame

    void Reload() override;
    void OnCreate() override;
    void OnStart() override;
    void OnPhysicsStep() override;
    void OnFrame() override;

private:
    struct FinalDrives;

    void Inputs();
    void RevLimiter();
    void LaunchControl();
    bool CutsNow(float& timer) const;
    void RPM();
    void UpdateInertia();
    void UpdateLoad(float disengagement);
    void UpdateKnock();
    float CalculateEngineFriction() const;
    void WheelFeedback();
    float GetLaunchRPM();
    void TurboCharger();
    void EngineTemperature();
    void GenerateKW();
    float GetNegativeFeedbackTorqueScale();
    void NegativeFeedback();

    float EngagedRatio();      // of the gearbox; 0: none
    float WheelDrivenRPM();    // engine speed that belongs to the driven wheels in this gear
    float SpeedShare() const;  // 0..1 from idle to red line
    void UpdateEngineVibration(float deltaTime);
    FinalDrives CollectFinalDrives();
    void TellFinalDrive(float before, float after);
    engine::Routine StartEngineDelayed();

    engine::RoutineHandle startEngineRoutine;
    float baseEngineAccelerationRate = 0.75f;           // 1000 rpm/s without load
    float sensitiveEngineInertia = 1;                   // of this step
    float revLimiterTimer = 0, launchControlTimer = 0;  // s at the limit
    float multiplier = 1;                               // of the coming torque
    float fuelLimit = 1;                                // 0..1, of the coming step
    float auxiliaryRPMRequest = 0, auxiliaryLoadRequest = 0, auxiliaryLoad = 0;
    float lastFuelInput = 0;       // of the step before, for the turbo
    float maximumSpeed_Old = 240;  // km/h that the final drives follow
    bool _maxSpeedLoggedOnce = false;
};
