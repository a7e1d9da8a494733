#pragma once

#include <memory>
#include <vector>

#include "engine/math/Curve.h"
#include "engine/render/ParticleSystem.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
class AudioClip;
class AudioSource;
class Camera;
class Flare;
class Light;
}

class ZELK_Audio;
class ZELK_Engine;

// An exhaust tip, looking out of its pipe (+z), with a particle system for smoke on the same object. It spits a flame, with flash, pop
// and camera shake, when the throttle is released in the pop window, while nitrous burns, and while launch control cuts the fuel.
class ZELK_Exhaust : public ZELK_Component {
public:
    // Smoke, with the throttle closed and wide open
    float minEmission = 5, maxEmission = 20;  // particles per second
    float minSize = 1, maxSize = 4;           // m
    float minSpeed = 0.1f, maxSpeed = 1;      // m/s

    // When it pops
    bool flameOnCutOff = false;  // on a release of the throttle
    bool flameOnLaunchControl = true;
    float backfireMinRPM = 5000, backfireMaxRPM = 5500;  // the pop window
    bool useOverrunGate = false;                         // the window is the engine's overrun, as the audio module hears it
    float overrunThreshold = 0.5f;                       // 0..1
    float backfireChance = 1;                            // 0..1, of each release
    bool popDuringShifting = true;

    // The flame and its light, which is the first one below it
    engine::Ref<engine::ParticleSystem> flame;                          // none: the tip only smokes
    engine::Color flameColor{1, 0, 0, 1}, boostFlameColor{0, 0, 1, 1};  // of a backfire, of nitrous
    float nosColorTransitionDuration = 0.25f;                           // s from the first to the second
    bool usePixelLight = true;
    float flameLightRange = 3;                                       // m
    float flameLightIntensityMultiplier = 8;                         // of flash and glow
    float flameLightFlashDuration = 0.2f;                            // s
    engine::Curve flameLightCurve{{{0, 0}, {0.05f, 1}, {0.2f, 0}}};  // 0..1 of the flash, brightness
    float flameLightBaseIntensity = 0.3f;                            // of the glow after the flash
    float flameLightFlicker = 0.1f;                                  // by which the glow varies
    float flameLightFlickerFrequency = 15;                           // 1/s
    float flareBrightness = 1;                                       // before distance and angle

    // The pop
    bool playBackfireSound = true;
    std::vector<std::shared_ptr<engine::AudioClip>> backfireClips;      // none: those of the settings
    float backfireSoundVolume = 0.5f;                                   // 0..1
    float backfirePitchRandomness = 0.15f;                              // to either side of 1
    float backfireSoundMinDistance = 1, backfireSoundMaxDistance = 15;  // m
    bool triggerCameraShake = true;
    float backfireShakeIntensity = 0.5f, nosIgnitionShakeIntensity = 0.3f;  // 0..1

    // State of the last frame

    bool popping = false;
    float flameTime = 0;             // s of flame since the throttle was last open
    float finalFlareBrightness = 0;  // after distance and angle

    void FindMainCamera();

    void OnStart() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    void SetUpFlame();
    void SetUpSound();

    // The stages of a frame
    void Smoke(ZELK_CarController& car, const ZELK_Engine& motor, float vibration);
    void Flame(ZELK_CarController& car, const ZELK_Engine& motor);
    void Rest();
    void SyncPlayStates();
    void LensFlare();

    const engine::StartColor& GetSmokeColor();
    bool BackfiresOnRelease(const ZELK_CarController& car);
    bool InPopWindow(const ZELK_CarController& car) const;
    void BeginPop(bool nitrous);
    void Burn(bool nitrous);
    void PutOutFlame();
    float FlameLightLevel() const;
    void TriggerCameraShake(float intensity);

    engine::Ref<engine::ParticleSystem> particle;  // the smoke
    engine::Ref<engine::Light> flameLight;
    engine::Ref<engine::Flare> lensFlare_SRP;
    engine::Ref<engine::AudioSource> audioSource;
    engine::Ref<ZELK_Audio> cachedAudio;
    engine::Ref<engine::Camera> mainCam;
    double nextCameraSearch = 0;  // s of game time

    float smokeKnock = 0;                                   // 0..1, smoothed
    engine::StartColor normalSmokeColor, tintedSmokeColor;  // as authored, and darkened by knock

    bool backfireArmed = false;  // this release of the throttle has had its roll of the dice
    bool backfireRollPassed = true;
    bool wasNosActive = false;   // in the frame before
    float currentFlashTime = 0;  // s since the pop began
    float nosActiveTime = 0;     // s of nitrous in this flame
    float noiseOffset = 0;       // so that each tip flickers in its own way
};
