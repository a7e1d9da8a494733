#pragma once

#include <array>
#include <optional>
#include <vector>

#include "engine/core/Ref.h"
#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"

class ZELK_Axle;
class ZELK_Axles;
class ZELK_WheelCollider;

namespace engine {
class RigidBody;
}

// How ESP has seen the car move
struct ZELK_EspState {
    std::array<float, 4> espBrakes{};  // N m, smoothed: front left, front right, rear left, rear right
    bool espRunning = false;
    float espHoldTimer = 0, espLampTimer = 0;      // s
    float previousYawError = 0, yawReference = 0;  // rad/s
    float sideslip = 0, sideslipRate = 0;          // rad, rad/s
    bool wasOversteer = false;
    float espDecisionTimer = 0;  // s until the decision may change
};

// The driving aids. Each physics step, between the axles and the wheels, they cut drive and brakes of single
// wheels and push the body: ABS, TCS, ESP, the steering, traction and spin helpers, and drift mode.
class ZELK_Stability : public ZELK_Component, public ZELK_EspState {
public:
    static constexpr int kExecutionOrder = -1;

    enum class ESPMode { Normal, Sport };  // Sport brakes wheels but never cuts drive

    engine::Ref<ZELK_Axles> AxleManager;  // these three are found at the start
    engine::Ref<ZELK_Axle> frontAxle, rearAxle;

    bool ABS = true, ESP = true, TCS = true;
    float engageABSThreshold = 0.5f;  // brake slip at which ABS begins; lower is earlier
    float espDeadband = 6;            // deg/s, half the yaw rate error that starts ESP
    ESPMode espMode = ESPMode::Sport;
    float preserveSpeedFactor = 0.5f;                            // 0..1, share of the ESP braking given back as a push
    float espDeactivationDeadband = 2.5f;                        // deg/s, half the error below which ESP may stop
    float espMinInterventionTime = 0.055f;                       // s
    float espMinNoticeableBrakeTorque = 250;                     // N m, lights the lamp
    float espUIMinHoldTime = 0.1f;                               // s, the lamp stays on
    float understeerGradient = 0.002f;                           // s2/m, of the reference yaw rate
    float estimatedMu = 1;                                       // road grip that limits the reference yaw rate
    float espPGain = 4, espDGain = 0.3f;                         // brake torque per yaw rate error and per its change
    float yawRateTimeConstant = 0.25f;                           // s, low-pass of the reference yaw rate
    float espModeCommitTime = 0.2f;                              // s, a decision for oversteer holds
    float sideslipMaxAngle = 10;                                 // degrees, always starts ESP
    float sideslipMaxRate = 15;                                  // deg/s, likewise
    float engageTCSThreshold = 0.35f;                            // wheelspin at which TCS begins; lower is earlier
    float ABSIntensity = 1, ESPIntensity = 1, TCSIntensity = 1;  // 0..1

    bool ABSEngaged = false, ESPEngaged = false, TCSEngaged = false;  // acted in this step
    bool ESPIndicatorEngaged = false;                                 // the dashboard's lamp

    float debugYawActualDegS = 0, debugYawRefDegS = 0, debugYawErrorDegS = 0;  // deg/s
    float debugSideslipAngleDeg = 0, debugSideslipRateDegS = 0;                // degrees, deg/s
    int debugActiveWheelIndex = -1;  // braked by ESP: 0 front left, 1 front right, 2 rear left, 3 rear right
    bool debugIsOversteer = false;

    bool steeringHelper = true, tractionHelper = true, angularDragHelper = false;
    bool driftAngleLimiter = false;
    float maxDriftAngle = 30;              // degrees
    float driftAngleCorrectionFactor = 2;  // 1/s
    float steerHelperStrength = 0.025f;    // 0..1, like the next two
    float tractionHelperStrength = 0.05f;
    float angularDragHelperStrength = 0.075f;

    float minSpeedHelperStrength = 0.2f, maxSpeedHelperStrength = 1;  // 0..1, at rest and at fullHelperSpeed
    float fullHelperSpeed = 80;                                       // km/h
    float minSteerAngleForAssist = 1;                                 // degrees
    float steerAssistMinSpeed = 10, steerAssistMaxSpeed = 60;         // km/h
    float highSpeedThreshold = 60, highSpeedSafetyRange = 80;         // km/h; with a wheel in the air the helper fades there

    float driftForceSmoothing = 8, espBrakeSmoothing = 10, steerHelperForceSmoothing = 15;  // 1/s

    float driftYawTorqueMultiplier = 0.7f;                                          // rad/s2 at full steering
    float driftForwardForceMultiplier = 1500, driftSidewaysForceMultiplier = 1750;  // N per unit of slip
    float driftMinSpeed = 20, driftFullForceSpeed = 80;                             // km/h
    float driftThrottleYawFactor = 0.55f;                                           // yaw from the throttle, compared with full steering
    float driftRearSidewaysStiffnessMin = 0.5f;  // 0..1, share of the grip at full drift, like the next two
    float driftRearForwardStiffnessMin = 0.9f;
    float driftFrontSidewaysStiffnessMin = 0.7f;
    float driftFrictionResponseSpeed = 12, driftFrictionRecoverySpeed = 10;  // 1/s
    float driftMaxAngularVelocity = 65;                                      // deg/s, 0: no limit
    float driftCounterSteerRecoveryBoost = 2;
    float driftMomentumMaintenanceForce = 800;  // N at full throttle

    bool EspBrakes(const ZELK_Axle* axle, bool left) const;
    float GetWheelForceFactor();  // 0..1, share of the weight that the wheels carry
    void ResetDriftFriction();

    void Reload() override;
    void OnStart() override;
    void OnPhysicsStep() override;

private:
    enum WheelIndex { FrontLeft, FrontRight, RearLeft, RearRight };
    struct Geometry {  // m
        float wheelbase, frontTrack, rearTrack, frontRadius, rearRadius;
    };
    struct YawMotion;
    struct HelperForces {  // N, smoothed
        engine::Vector3 lateral, steer;
    };
    struct Drift;

    void UpdateAuthority();
    void StepTCS();
    void StepABS();

    void StepESP();
    const Geometry& EspGeometry();
    YawMotion MeasureYaw();
    void UpdateReference(const YawMotion& yaw);
    bool Intervenes(YawMotion& yaw);
    void Classify(const YawMotion& yaw);
    void CutDrive(const YawMotion& yaw);
    void BrakeOneWheel(const YawMotion& yaw);
    float YawBrakeDemand(const YawMotion& yaw, float turn);
    void ShowEspLamp();
    void PreserveSpeed();
    void StopESP();
    void ResetESP();  // and its read-outs

    void SteeringHelper();
    float HelperScale(int groundedWheels, int wheels);
    void HelpWheel(ZELK_WheelCollider& wheel, HelperForces& forces, float totalForce, float scale);
    float MaxSteerAngle();  // degrees
    void TractionHelper();
    void SetFrontGrip(float stiffness);
    void AngularDragHelper();
    void LimitDriftAngle();

    void DriftMode();
    bool MeasureDrift(Drift& drift);
    void TurnIntoDrift(const Drift& drift);
    void PushDrift(const Drift& drift);
    void LoosenTyres();

    template <class Action>
    void EachAxle(Action action);
    engine::RigidBody* Body();  // null: none, or moved from outside

    float groundedFactor = 0;          // 0..1, rises within two seconds on the ground
    float currentStabilityFactor = 1;  // 0..1, the handbrake weakens all aids

    std::optional<Geometry> geometry;  // measured when ESP first needs it

    std::vector<HelperForces> helperForces;  // two per axle
    float wheelForceFactor = 0;              // 0..1
    float previousGroundedScaling = 1;
    int previousGroundedWheelCount = 4;
    float smoothedTractionStiffness = 1;

    float driftIntensity = 0;                               // 0..1
    engine::Vector3 driftTorque;                            // rad/s2, in the body's frame
    engine::Vector3 driftForwardForce, driftSidewaysForce;  // N
};
