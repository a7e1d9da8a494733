/*
 * Registers two assets: the records, left at their defaults, and the settings. One function per
 * driving preset starts from the defaults of BehaviorType and changes what sets that preset apart;
 * SetCurves spreads tyre friction over the fields for front and rear, and SteeringCurve makes the
 * steering keys. AddSettings lists the presets in an order that has to match the Preset enum,
 * because that enum serves as their index. It then passes the same settings object on to be filled
 * with sounds, effects and materials, and keeps pointers to the camera and the telemetry.
 */
#include "content/settings/Settings.h"

#include "camera/ZELK_Camera.h"
#include "content/effects/EffectTemplates.h"
#include "content/effects/LightMaterials.h"
#include "content/panels/DrivingPanels.h"
#include "content/scenes/Cameras.h"
#include "content/sound/Sounds.h"
#include "content/workshop/Catalog.h"
#include "engine/core/Assets.h"
#include "engine/core/Screen.h"
#include "vehicle/recorder/ZELK_Records.h"
#include "vehicle/settings/ZELK_Settings.h"

using BehaviorType = ZELK_Settings::BehaviorType;
using DifferentialType = ZELK_Differential::DifferentialType;

namespace {

// Two points of a tyre's friction curve: its peak, and the level left at greater slip. Presets
// fill it by position, so the order of members matters. Drift's forward curve peaks at 1.1 when
// the slip is 0.4 and has fallen to 0.77 at 0.8.
struct FrictionCurve {
    float extremumSlip, extremumValue, asymptoteSlip, asymptoteValue;
};

// Both axles share the forward curve, but each has its own sideways curve, since the balance
// between them decides which end slides first.
void SetCurves(BehaviorType& preset, FrictionCurve forward, FrictionCurve sidewaysFront, FrictionCurve sidewaysRear) {
    preset.forwardExtremumSlip_F = preset.forwardExtremumSlip_R = forward.extremumSlip;
    preset.forwardExtremumValue_F = preset.forwardExtremumValue_R = forward.extremumValue;
    preset.forwardAsymptoteSlip_F = preset.forwardAsymptoteSlip_R = forward.asymptoteSlip;
    preset.forwardAsymptoteValue_F = preset.forwardAsymptoteValue_R = forward.asymptoteValue;

    preset.sidewaysExtremumSlip_F = sidewaysFront.extremumSlip;
    preset.sidewaysExtremumValue_F = sidewaysFront.extremumValue;
    preset.sidewaysAsymptoteSlip_F = sidewaysFront.asymptoteSlip;
    preset.sidewaysAsymptoteValue_F = sidewaysFront.asymptoteValue;

    preset.sidewaysExtremumSlip_R = sidewaysRear.extremumSlip;
    preset.sidewaysExtremumValue_R = sidewaysRear.extremumValue;
    preset.sidewaysAsymptoteSlip_R = sidewaysRear.asymptoteSlip;
    preset.sidewaysAsymptoteValue_R = sidewaysRear.asymptoteValue;
}

engine::Curve SteeringCurve(float at50, float at100, float at200) { return {{{0, 1}, {50, at50}, {100, at100}, {200, at200}}}; }

// Where minimum and maximum are equal, a vehicle feels the same whatever preset it had before.

// The curves are those that every wheel is made with: each vehicle keeps its own tyres.
BehaviorType Balanced() {
    BehaviorType preset{.behaviorName = "Balanced"};
    SetCurves(preset, {0.4f, 1, 0.8f, 0.5f}, {0.35f, 1, 0.5f, 0.75f}, {0.35f, 1, 0.5f, 0.75f});
    preset.counterSteeringMinimum = preset.counterSteeringMaximum = 0.5f;
    preset.steeringHelperStrengthMinimum = preset.steeringHelperStrengthMaximum = 0.1f;
    return preset;
}

// Past its peak the rear keeps 0.84 of 1.2 sideways, or 70 percent, and the front 1.105 of 1.3, or
// 85 percent. So a sliding tail goes on sliding while the front can still steer.
BehaviorType Drift() {
    // Named initialisers have to follow the order in which BehaviorType declares these members, or
    // this does not compile.
    BehaviorType preset{.behaviorName = "Drift", .ESP = false, .TCS = false, .steeringHelper = false, .tractionHelper = false};
    SetCurves(preset, {0.4f, 1.1f, 0.8f, 0.77f}, {0.35f, 1.3f, 0.7f, 1.105f}, {0.35f, 1.2f, 0.7f, 0.84f});
    preset.steeringCurve = SteeringCurve(0.7f, 0.65f, 0.39f);
    preset.limitSteering = false;
    preset.counterSteeringMinimum = preset.counterSteeringMaximum = 1;
    preset.differentialType = DifferentialType::FullLocked;

    preset.driftMode = preset.driftAngleLimiter = true;
    preset.driftAngleLimit = 25;
    preset.driftAngleCorrectionFactor = 9;
    preset.driftForwardForceMultiplier = preset.driftSidewaysForceMultiplier = 1500;
    preset.driftMinSpeed = 10;
    preset.driftFullForceSpeed = 70;
    preset.driftThrottleYawFactor = 1;
    preset.driftRearSidewaysStiffnessMin = 1;
    preset.driftRearForwardStiffnessMin = 0.75f;
    preset.driftFrontSidewaysStiffnessMin = 0.85f;
    preset.driftFrictionResponseSpeed = 3;
    preset.driftFrictionRecoverySpeed = 6;
    preset.driftMaxAngularVelocity = 70;
    preset.driftCounterSteerRecoveryBoost = 1;
    preset.driftMomentumMaintenanceForce = 0;
    preset.driftForceSmoothing = 3;
    return preset;
}

// The rear grips harder sideways than the front, 1.8 against 1.6, and both keep 95 percent of that
// past the peak.
BehaviorType Race() {
    BehaviorType preset{.behaviorName = "Race"};
    SetCurves(preset, {0.2f, 1.3f, 0.4f, 0.91f}, {0.35f, 1.6f, 0.7f, 1.52f}, {0.35f, 1.8f, 0.7f, 1.71f});
    preset.steeringCurve = SteeringCurve(0.55f, 0.5f, 0.25f);
    preset.counterSteeringMinimum = preset.counterSteeringMaximum = 0.2f;
    preset.steeringHelperStrengthMinimum = 0.02f;
    preset.steeringHelperStrengthMaximum = 0.1f;
    preset.tractionHelperStrengthMaximum = 0.5f;
    preset.angularDrag = 1;
    preset.differentialType = DifferentialType::Limited;
    return preset;
}

// Only the lower bound of the steering helper and the upper bound of the traction helper are set.
// Their other bounds come from the defaults of BehaviorType, so a change there is felt here too.
BehaviorType Arcade() {
    BehaviorType preset{.behaviorName = "Arcade"};
    SetCurves(preset, {0.4f, 1.4f, 0.8f, 1.12f}, {0.35f, 1.7f, 0.7f, 1.5f}, {0.35f, 1.85f, 0.7f, 1.7f});
    preset.steeringCurve = SteeringCurve(0.7f, 0.5f, 0.25f);
    preset.counterSteeringMinimum = preset.counterSteeringMaximum = 0.5f;
    preset.steeringHelperStrengthMinimum = 0.5f;
    preset.tractionHelperStrengthMaximum = 0.3f;
    preset.angularDrag = 0.5f;
    preset.differentialType = DifferentialType::Limited;
    return preset;
}

}

void content::AddSettings() {
    engine::Assets::Add<ZELK_Records>("ZELK_Records", [](ZELK_Records&) {});
    engine::Assets::Add<ZELK_Settings>("ZELK_Settings", [](ZELK_Settings& settings) {
        settings.behaviorTypes = {Balanced(), Drift(), Race(), Arcade()};
        AddSounds(settings);
        // Only the address is kept, so the camera, like the telemetry below, has to live as long
        // as the settings.
        settings.ZELKMainCamera = &BuildPlayerCamera();
        AddEffectTemplates(settings);
        SetLightMaterials(settings);
        catalog::SetDefaultMaterials(settings);
        settings.ZELKTelemetry = &BuildTelemetry();
        // Copied once, when the settings are filled; a later change of the screen's flag does not
        // reach them.
        settings.mobileControllerEnabled = engine::Screen::mobile;
        settings.verboseLog = false;  // each car would tell of every panel
    });
}
