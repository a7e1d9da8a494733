#pragma once

#include <memory>
#include <string>
#include <vector>

#include "effects/audio/ZELK_AudioCategory.h"
#include "effects/lights/ZELK_LightSetupData.h"
#include "engine/core/Layers.h"
#include "engine/core/Ref.h"
#include "engine/math/Curve.h"
#include "engine/math/Vector.h"
#include "vehicle/drivetrain/ZELK_Differential.h"

namespace engine {
class AudioClip;
class AudioGroup;
class Material;
class SceneObject;
}

class ZELK_Camera;

enum class ZELK_WheelSubstepProfile { Realistic, Arcade, OffRoad, HighSpeed };

// The program's one set of settings, an asset of this name. What changes while it runs, changes in the copy that
// ZELK_RuntimeSettings holds; templates and sounds here serve every vehicle that has none of its own.
class ZELK_Settings {
public:
    enum class MobileController { TouchScreen, Gyro, SteeringWheel, Joystick };

    // How vehicles feel. A vehicle's own value stays where it lies between a Minimum and a Maximum.
    struct BehaviorType {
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

        engine::Curve steeringCurve{
            {{0, 1}, {50, 0.5f}, {100, 0.275f}, {150, 0.15f}, {200, 0.125f}}};  // km/h, share of the full steer angle
        float steeringSensitivity = 1;                                          // for reports only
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
        float sidewaysExtremumSlip_R = 0.4f, sidewaysExtremumValue_R = 1.05f, sidewaysAsymptoteSlip_R = 0.5f,
              sidewaysAsymptoteValue_R = 0.8f;
    };

    static std::shared_ptr<ZELK_Settings> Instance();  // as shipped; null: the program has none

    const BehaviorType* SelectedBehaviorType() const;  // null: vehicles keep their own ways
    std::shared_ptr<engine::AudioGroup> GetAudioGroup(ZELK_AudioCategory category) const;

    bool multithreading = true;  // allows tasks in the background
    bool verboseLog = true;      // tells successes, too

    bool overrideFixedTimeStep = true;
    float fixedTimeStep = 0.02f;  // s, length of a physics step
    bool overrideFPS = false;
    int maxFPS = 120;
    bool applyMaxAngularVelocity = false;
    float maxAngularVelocity = 6;  // rad/s, of vehicle bodies

    bool overrideBehavior = true;  // the selected preset holds for every vehicle
    int behaviorSelectedIndex = 0;
    std::vector<BehaviorType> behaviorTypes;
    bool useFixedWheelColliders = true;  // a wheel weighs 1/25 of its vehicle
    engine::Curve defaultSteeringCurve;  // km/h, share of the full steer angle; counts from 3 keys on

    bool autoSaveLoadInputRebind = true;
    MobileController mobileController = MobileController::TouchScreen;
    bool mobileControllerEnabled = false;  // the controls on the screen are shown and drive
    float gyroSensitivity = 2.5f;

    bool useTelemetry = false;
    bool useInputDebugger = false;  // a short message for each action of the player
    bool useMPH = false;            // for display only

    bool setLayers = true;  // vehicles go to the layers of these names
    std::string ZELKLayer = "ZELK_Vehicle";
    std::string ZELKWheelColliderLayer = "ZELK_WheelCollider";
    std::string ZELKDetachablePartLayer = "ZELK_DetachablePart";
    std::string ZELKPropLayer = "ZELK_Prop";
    std::string ZELKObstacleLayer = "ZELK_Obstacle";

    bool realtimeReflections = false;       // a probe follows the player's vehicle
    int reflectionResolution = 128;         // pixels along a face
    float reflectionUpdateInterval = 0.2f;  // s, at least
    int reflectionTimeSlicing = 1;          // 1: one face per frame; 0, 2: all at once
    engine::LayerMask reflectionCullingMask = engine::kAllLayers;
    float reflectionRenderDistance = 80;  // m

    bool deformationBudgetEnabled = true;  // soft bodies share the next three
    float deformationBudgetMs = 10;        // ms per physics step
    int deformationBuildBudget = 4;        // panels that become ready per physics step, 0: no limit
    float deformationMemoryCapMB = 96;     // 0: no limit

    bool useHeadLightsAsVertexLights = false;
    bool useBrakeLightsAsVertexLights = true, useReverseLightsAsVertexLights = true;
    bool useIndicatorLightsAsVertexLights = true, useOtherLightsAsVertexLights = true;
    ZELK_LightSetupData lightsSetupData;

    bool audioFollowsTimeScale = true;
    float timeScalePitchMin = 0.5f, timeScalePitchMax = 1.5f;
    float slowMotionVolumeDb = -6;
    bool muteWhileRewinding = true;
    std::shared_ptr<engine::AudioGroup> audioMixer;  // above the next ones
    std::shared_ptr<engine::AudioGroup> engineAudioGroup, tiresAudioGroup, impactsAudioGroup, otherAudioGroup, exhaustAudioGroup,
        turboAudioGroup, exhaustFireAudioGroup;

    std::shared_ptr<engine::AudioClip> engineLowClipOn, engineLowClipOff, engineMedClipOn, engineMedClipOff, engineHighClipOn,
        engineHighClipOff, engineIdleClipOn, engineIdleClipOff, engineStartClip;
    std::shared_ptr<engine::AudioClip> reversingClip, windClip, brakeClip, wheelDeflateClip, wheelInflateClip, wheelFlatClip, indicatorClip,
        bumpClip, NOSClip, turboClip;
    std::vector<std::shared_ptr<engine::AudioClip>> gearClips, crashClips, blowoutClip, exhaustFlameClips;

    // Templates
    engine::Ref<ZELK_Camera> ZELKMainCamera;
    engine::Ref<engine::SceneObject> ZELKHoodCamera, ZELKWheelCamera, ZELKCinematicCamera, ZELKFixedCamera;
    engine::Ref<engine::SceneObject> ZELKCanvas, ZELKTelemetry, lightBox, exhaustGas, wheelBlur;
    engine::Ref<engine::SceneObject> contactParticles, scratchParticles, wheelSparkleParticles, damageSmokeParticles, damageFireParticles,
        blowoutParticles, detachDebrisParticles, glassShardParticles;

    std::shared_ptr<engine::Material> lightConeMaterial, lightPoolMaterial, lightPoolDecalMaterial, fakeShadowMaterial;
    std::shared_ptr<engine::Material> defaultDecalMaterial, defaultNeonMaterial;
};
