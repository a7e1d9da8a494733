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
#include "vehicle/settings/ZELK_BehaviorType.h"
#include "vehicle/settings/ZELK_MobileController.h"

namespace engine {
class AudioClip;
class AudioGroup;
class Material;
class SceneObject;
}

class ZELK_Camera;

// The program's one set of settings, an asset of this name. What changes while it runs, changes in the copy that
// ZELK_RuntimeSettings holds; templates and sounds here serve every vehicle that has none of its own.
class ZELK_Settings {
public:
    using MobileController = ZELK_MobileController;
    using BehaviorType = ZELK_BehaviorType;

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
