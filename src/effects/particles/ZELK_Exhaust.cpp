/*
 * Turns the state of the engine into the smoke, flame, light, pop and lens flare of one exhaust
 * tip. While the engine runs, a frame passes through Smoke and, where a flame is set, Flame;
 * otherwise Rest puts both out. These stages set emission flags, which SyncPlayStates then applies
 * to the particle systems. LensFlare runs last because it scales with the light intensity that the
 * flame has just set. What must happen once, such as the sound or the roll for a backfire, hangs
 * on flags kept between frames.
 */
#include "effects/particles/ZELK_Exhaust.h"

#include <algorithm>

#include "camera/ZELK_Camera.h"
#include "effects/audio/ZELK_Audio.h"
#include "effects/particles/ZELK_PlayState.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/Log.h"
#include "engine/core/Random.h"
#include "engine/core/Time.h"
#include "engine/math/Noise.h"
#include "engine/render/Camera.h"
#include "engine/render/Flare.h"
#include "engine/render/Light.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

constexpr float kSmokeVisibleUpTo = 25;   // km/h; above, only load and knock smoke
constexpr float kKnockRate = 2;           // 1/s at which the smoke follows the knock
constexpr float kKnockDarkening = 0.92f;  // share of its colour that full knock takes from the smoke
constexpr float kCalmVibration = 0.15f;   // that adds no smoke
constexpr float kVibrationSmoke = 0.2f;   // share that the strongest vibration adds

constexpr float kReleasedThrottle = 0.25f;
constexpr float kNitrousInUse = 0.75f;
constexpr float kLongestBackfire = 0.5f;                       // s for each release
constexpr float kSlowestFlame = 0.85f, kFastestFlame = 1.25f;  // times its start speed
constexpr int kPopPriority = 160;

constexpr float kFullFlareDistance = 8.0f / 3;  // m at which the flare has its authored brightness
constexpr float kFlareAngle = 100;              // degrees from the tip's axis at which it is gone
constexpr double kCameraSearchInterval = 1;     // s

// Half knock leaves 1 - 0.92 * 0.5 = 0.54 of the colour, full knock 0.08; alpha stays as it was.
Color TintSmokeColor(Color color, float knock) { return {Vector3(color) * (1 - kKnockDarkening * Clamp01(knock)), color.a}; }

void TintSmokeGradient(Gradient& gradient, float knock) {
    for (Gradient::ColorKey& key : gradient.colors) key.color = TintSmokeColor(key.color, knock);
}

}

void ZELK_Exhaust::OnStart() {
    ZELK_Component::OnStart();
    if (ZELK_CarController* car = CarController()) cachedAudio = car->Host().FindBelow<ZELK_Audio>(Inactive::Include);
    particle = Host().Get<ParticleSystem>();
    if (!particle) {
        Log::Error("ZELK_Exhaust on '" + Host().name + "' has no particle system for its smoke. The component disables itself.");
        SetEnabled(false);
        return;
    }
    normalSmokeColor = tintedSmokeColor = particle->startColor;
    noiseOffset = Random::Between(0, 1000);
    lensFlare_SRP = Host().FindBelow<Flare>();
    SetUpFlame();
    if (playBackfireSound) SetUpSound();
    FindMainCamera();
}

void ZELK_Exhaust::SetUpFlame() {
    flameLight = flame ? flame->Host().FindBelow<Light>() : nullptr;
    if (!flameLight) return;
    flameLight->range = flameLightRange;
    flameLight->detail = usePixelLight ? Light::Detail::Pixel : Light::Detail::Vertex;
}

void ZELK_Exhaust::SetUpSound() {
    const ZELK_Settings& settings = ZELKSettings();
    const auto vehicleGroup = cachedAudio && cachedAudio->audioMixer ? cachedAudio->audioMixer : settings.audioMixer;
    audioSource = &Host().Add<AudioSource>();
    audioSource->minDistance = backfireSoundMinDistance;
    audioSource->maxDistance = backfireSoundMaxDistance;
    audioSource->priority = cachedAudio ? cachedAudio->EffectivePriority(kPopPriority) : kPopPriority;
    audioSource->group = ZELK_Audio::GroupFor(vehicleGroup, ZELK_AudioCategory::ExhaustFire);
    if (backfireClips.empty()) backfireClips = settings.exhaustFlameClips;
}

void ZELK_Exhaust::FindMainCamera() {
    mainCam = Camera::Main();
    nextCameraSearch = Time::Now() + kCameraSearchInterval;
}

void ZELK_Exhaust::OnFrame() {
    if (!particle) return;
    ZELK_CarController* const car = CarController();
    ZELK_Engine* const motor = car ? car->Engine() : nullptr;
    if (motor && motor->engineRunning) {
        Smoke(*car, *motor, motor->EngineVibrationIntensity());
        if (flame) Flame(*car, *motor);
    } else {
        Rest();
    }
    SyncPlayStates();
    if (lensFlare_SRP) LensFlare();
}

void ZELK_Exhaust::OnDisable() {
    ZELK_Component::OnDisable();
    Rest();
    SyncPlayStates();
    if (lensFlare_SRP) lensFlare_SRP->intensity = 0;
}

// Also runs when the component is disabled, perhaps before OnStart has found the smoke, hence the
// test. Forgetting the nitrous makes one that is still held at the next engine start count as a
// new ignition.
void ZELK_Exhaust::Rest() {
    smokeKnock = 0;
    if (particle) {
        particle->startColor = normalSmokeColor;
        particle->emission = false;
    }
    PutOutFlame();
    wasNosActive = false;
}

void ZELK_Exhaust::SyncPlayStates() {
    for (ParticleSystem* system : {particle.get(), flame.get()}) SyncPlayState(system, system && system->emission);
}

// Smoke

void ZELK_Exhaust::Smoke(ZELK_CarController& car, const ZELK_Engine& motor, float vibration) {
    smokeKnock = StepTo(smokeKnock, motor.enableKnockDetection ? Clamp01(motor.knockFactor) : 0, kKnockRate * Time::Delta());
    const float load = motor.AuxiliaryLoad();
    // Above 25 km/h the throttle alone makes no smoke: the gate falls to the larger of load and
    // knock, and is 0 without either.
    const float gate = car.absoluteSpeed() <= kSmokeVisibleUpTo ? 1 : std::max(load, smokeKnock);
    const float input = std::max(car.throttleInput_V, load);
    // With the default 5 to 20 particles, a half open throttle gives 10, and 12 under the
    // strongest vibration. Wide open that would be 24, so the rate is capped at maxEmission again
    // below.
    const float rate =
        Clamp(maxEmission * input, minEmission, maxEmission) * (1 + kVibrationSmoke * Fraction(kCalmVibration, 1, vibration));

    ParticleSystem& smoke = *particle;
    smoke.startColor = GetSmokeColor();
    smoke.emission = gate > 0;
    smoke.rate = gate * std::min(rate, maxEmission);
    smoke.startSpeed = Clamp(input * maxSpeed, minSpeed, maxSpeed);
    smoke.startSize = Clamp(input * maxSize, minSize, maxSize);
}

const StartColor& ZELK_Exhaust::GetSmokeColor() {
    if (smokeKnock <= 0) return normalSmokeColor;
    // Starting from the authored colour each time keeps the darkening from adding up frame by
    // frame.
    tintedSmokeColor = normalSmokeColor;  // into keys that it has already
    for (Color* color : {&tintedSmokeColor.min, &tintedSmokeColor.max}) *color = TintSmokeColor(*color, smokeKnock);
    for (Gradient* gradient : {&tintedSmokeColor.minGradient, &tintedSmokeColor.maxGradient}) TintSmokeGradient(*gradient, smokeKnock);
    return tintedSmokeColor;
}

// Flame

void ZELK_Exhaust::Flame(ZELK_CarController& car, const ZELK_Engine& motor) {
    const bool nitrous = car.nosInput_V >= kNitrousInUse;
    const bool backfire = BackfiresOnRelease(car);
    const bool launch = flameOnLaunchControl && motor.launchControlActive && motor.cutFuel;
    const bool pop = backfire || launch || nitrous;

    // A pop begins when a flame starts, and once more when nitrous sets in while a backfire still
    // burns. The test needs wasNosActive of the frame before, so it must come before the update
    // below.
    if (pop && (!popping || (nitrous && !wasNosActive))) BeginPop(nitrous);
    wasNosActive = nitrous;
    nosActiveTime = nitrous ? nosActiveTime + Time::Delta() : 0;
    if (pop) Burn(nitrous);
    else PutOutFlame();
}

// Each release of the throttle rolls the dice once, and then pops for a short time at most.
bool ZELK_Exhaust::BackfiresOnRelease(const ZELK_CarController& car) {
    // Burn adds to flameTime for any flame, so opening the throttle gives the next release its
    // full half second.
    if (car.throttleInput_V >= kReleasedThrottle) flameTime = 0;
    if (car.throttleInput_V > kReleasedThrottle) {
        backfireArmed = false;
        return false;
    }
    // The roll is made even outside the pop window: an engine that falls into the window later
    // uses the same result. With a chance of 0.3, a roll of 0.2 passes, while 0.4 rules out a
    // backfire until the throttle has opened again.
    if (!backfireArmed) {
        backfireArmed = true;
        backfireRollPassed = backfireChance >= 1 || Random::Between(0, 1) <= backfireChance;
    }
    const bool heldBack = !popDuringShifting && car.shiftingNow;
    return flameOnCutOff && backfireRollPassed && flameTime <= kLongestBackfire && !heldBack && InPopWindow(car);
}

bool ZELK_Exhaust::InPopWindow(const ZELK_CarController& car) const {
    // Without an active audio module the check falls back on engine speed, by default 5000 to 5500
    // rpm with both ends included.
    if (useOverrunGate && cachedAudio && cachedAudio->ActiveAndEnabled()) return cachedAudio->EngineOverrun01() >= overrunThreshold;
    return car.engineRPM >= backfireMinRPM && car.engineRPM <= backfireMaxRPM;
}

// Needs a flame particle system: OnFrame calls Flame only where one is set. Resetting the flash
// time lets the light flash anew even if the flame was burning already.
void ZELK_Exhaust::BeginPop(bool nitrous) {
    currentFlashTime = 0;
    if (playBackfireSound && audioSource && !backfireClips.empty()) {
        audioSource->SetClip(backfireClips[Random::Index(static_cast<int>(backfireClips.size()))]);
        audioSource->volume = backfireSoundVolume;
        audioSource->pitch = Random::Between(1 - backfirePitchRandomness, 1 + backfirePitchRandomness);
        audioSource->Play();
    }
    if (triggerCameraShake) TriggerCameraShake(nitrous ? nosIgnitionShakeIntensity : backfireShakeIntensity);
    flame->startSpeedMultiplier = Random::Between(kSlowestFlame, kFastestFlame);
}

void ZELK_Exhaust::Burn(bool nitrous) {
    popping = true;
    flameTime += Time::Delta();
    currentFlashTime += Time::Delta();

    // With the default 0.25 s, 0.125 s of nitrous gives 0.5, halfway from red to blue. A duration
    // of 0 changes the colour at once instead of dividing by 0.
    const float boost = !nitrous ? 0 : nosColorTransitionDuration > 0 ? nosActiveTime / nosColorTransitionDuration : 1;
    const Color color = Mix(flameColor, boostFlameColor, boost);
    flame->emission = true;
    flame->startColor = {.max = color};
    if (!flameLight) return;
    flameLight->color = color;
    flameLight->intensity = FlameLightLevel() * flameLightIntensityMultiplier;
}

// A flash, then a flickering glow.
float ZELK_Exhaust::FlameLightLevel() const {
    // 0.05 s into a flash of 0.2 s reads the curve at 0.25. A duration of 0 fails the test, which
    // skips both the flash and the division.
    if (currentFlashTime < flameLightFlashDuration) return flameLightCurve.At(currentFlashTime / flameLightFlashDuration);
    const float noise = Noise(static_cast<float>(Time::Now()) * flameLightFlickerFrequency, noiseOffset);
    // Noise of 0..1 is spread to -1..1, so the default glow stays between 0.2 and 0.4 before the
    // multiplier.
    return flameLightBaseIntensity + (2 * noise - 1) * flameLightFlicker;
}

void ZELK_Exhaust::PutOutFlame() {
    popping = false;
    nosActiveTime = 0;
    if (flame) {
        flame->emission = false;
        flame->startSpeedMultiplier = 1;
    }
    if (flameLight) flameLight->intensity = 0;
}

void ZELK_Exhaust::TriggerCameraShake(float intensity) {
    const ZELK_SceneManager& scene = ZELKSceneManager();
    if (scene.activePlayerVehicle == CarController() && scene.activePlayerCamera)
        scene.activePlayerCamera->TriggerCollisionShake(intensity);
}

void ZELK_Exhaust::LensFlare() {
    // The search is repeated even when a camera is known, so a change of the main camera is
    // noticed within about a second.
    if (Time::Now() >= nextCameraSearch) FindMainCamera();
    if (!mainCam || !flameLight) {
        lensFlare_SRP->intensity = finalFlareBrightness = 0;
        return;
    }
    const Vector3 toCamera = mainCam->Host().Position() - Host().Position();
    const float angle = AngleBetween(Host().Forward(), toCamera);
    // At twice the full distance, 16/3 m, and 50 degrees off the axis, 0.5 * 0.5 leaves a quarter.
    const float seen = angle == 0 ? 1 : kFullFlareDistance / glm::length(toCamera) * (1 - angle / kFlareAngle);
    // Beyond 100 degrees the angle factor turns negative, which would give a negative intensity.
    finalFlareBrightness = std::max(flareBrightness * seen, 0.0f);
    lensFlare_SRP->intensity = finalFlareBrightness * flameLight->intensity;
}
