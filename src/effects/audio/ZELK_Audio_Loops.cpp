// The loops beside the engine's layers. Stems (intake, supercharger, transmission, tailpipe) follow as fast as the layers and stop
// when they are silent; the other effects play on and glide in volume.
#include <algorithm>

#include "effects/audio/ZELK_Audio.h"
#include "engine/audio/AudioSource.h"
#include "engine/math/Scalar.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/drivetrain/ZELK_Nos.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using Category = ZELK_AudioCategory;

namespace {

constexpr float kMinStemPitch = 0.25f, kMinSuperchargerPitch = 0.2f, kMaxStemPitch = 3;

// A maximum of 0 or less gives 0, and so does a negative value. ReverseWhine relies on the latter
// to be silent when driving forwards.
float ShareOf(float value, float maximum) { return maximum > 0 ? Clamp01(value / maximum) : 0; }

// A clip recorded at 6000 rpm plays at half pitch at 3000. The limits keep the pitch above zero at
// standstill and within 3 at the top, and a reference below 1 rpm counts as 1.
float StemPitch(float rpm, float referenceRPM, float lowest = kMinStemPitch) {
    return Clamp(rpm / std::max(referenceRPM, 1.0f), lowest, kMaxStemPitch);
}

}

// Expects a source that exists already. It is started before its volume rises and stopped only
// after the volume has come down to zero, so a stem is not cut off while it can be heard.
void ZELK_Audio::UpdateStem(AudioSource& source, float volume, float pitch) {
    const bool wanted = volume > kAudible;
    if (wanted && !source.Playing()) source.Play();
    // Below kAudible the target is exactly 0. A tiny target would hold the volume just above zero,
    // and the stop below would not be reached.
    LerpSource(&source, wanted ? volume : 0, pitch);
    if (!wanted && source.Playing() && source.volume <= 0) source.Stop();
}

// For a stem with a clip under load and maybe another for coasting. True: it has two voices.
bool ZELK_Audio::MakeStemVoices(auto& sound, const std::string& onName, const std::string& offName) {
    // The same clip in both places counts as one voice, or the recording would play on top of
    // itself.
    const bool twoVoices = sound.audioClipOff && sound.audioClipOff != sound.audioClipOn;
    // Both voices are made without being started, as UpdateStem starts them once they are audible.
    // When the result is true both sources exist, so callers may dereference them.
    if (!sound.audioSourceOn)
        sound.audioSourceOn = &NewLoop(PlacementOf(sound), Category::Engine, onName, sound.audioClipOn, /*playNow=*/false);
    if (!sound.audioSourceOff && twoVoices)
        sound.audioSourceOff = &NewLoop(PlacementOf(sound), Category::Engine, offName, sound.audioClipOff, /*playNow=*/false);
    return twoVoices;
}

// Engine

void ZELK_Audio::TurboWhine() {
    TurboSound& sound = turboSound;
    // The engine is dereferenced untested here and in several loops below, so it must be present
    // when they are called.
    const ZELK_Engine& engine = *cachedEngine;
    if (!engine.turboCharged)
        return LerpVolume(sound.audioSource.get(), 0, effectVolumeSmoothing);  // it may have been taken out under boost
    if (!sound.audioClips) return;
    // The loop is made in one call and gets its first volume and pitch in the next.
    if (!sound.audioSource) {
        sound.audioSource = &NewLoop(PlacementOf(sound), Category::Turbo, turboSoundName, sound.audioClips, /*playNow=*/true);
        return;
    }
    // 9 psi of at most 12 gives 0.75, which sets both the volume and the place between the two
    // pitches. The volume glides there, while the pitch is set at once.
    const float boost = ShareOf(engine.turboChargePsi, engine.maxTurboChargePsi);
    LerpVolume(sound.audioSource.get(), sound.maxVolume * boost, effectVolumeSmoothing);
    sound.audioSource->pitch = Mix(sound.minPitch, sound.maxPitch, boost);
}

void ZELK_Audio::IntakeRasp() {
    constexpr float kShortestRamp = 100;  // rpm
    IntakeSound& sound = intakeSound;
    if (!sound.audioClip) return;
    if (!sound.audioSource) {
        sound.audioSource = &NewLoop(PlacementOf(sound), Category::Engine, intakeSoundName, sound.audioClip, /*playNow=*/false);
        return;
    }
    const ZELK_Engine& engine = *cachedEngine;
    // A fullRPM at or below minStartRPM would leave no ramp, so it spans at least 100 rpm: with a
    // start of 2000 and a full value of 1500 it runs from 2000 to 2100.
    const float rpmWeight = Fraction(sound.minStartRPM, std::max(sound.fullRPM, sound.minStartRPM + kShortestRamp), engine.engineRPM);
    // An exponent above 1 holds the rasp back at part load: load 0.5 with exponent 2 leaves a
    // quarter of the volume.
    const float volume = engine.engineRunning ? rpmWeight * sound.maxVolume * std::pow(LimiterDuckedLoad(), sound.loadExponent) : 0;
    UpdateStem(*sound.audioSource, volume, StemPitch(engine.engineRPM, sound.referenceRPM));
}

void ZELK_Audio::SuperchargerWhine() {
    constexpr float kAtRest = 0.25f;                                    // share of the volume at the red line
    constexpr float kCoastingVoice = 0.55f, kOnlyVoiceCoasting = 0.3f;  // shares of the volume under load
    SuperchargerSound& sound = superchargerSound;
    if (!sound.audioClipOn) return;
    const bool twoVoices = MakeStemVoices(sound, superchargerOnName, superchargerOffName);

    const ZELK_Engine& engine = *cachedEngine;
    // At half the maximum rpm the factor is 0.625, midway between 0.25 and 1.
    const float volume = EngineAlive() * Mix(kAtRest, 1, engine.engineRPM / std::max(engine.maxEngineRPM, 1.0f)) * sound.maxVolume;
    const float pitch = StemPitch(engine.engineRPM, sound.referenceRPM, kMinSuperchargerPitch);
    // A single clip has to serve for coasting too, so it sinks to 30% at no load instead of fading
    // out.
    if (!twoVoices) return UpdateStem(*sound.audioSourceOn, volume * Mix(kOnlyVoiceCoasting, 1, ResolveEngineLoad()), pitch);

    float wOn = 0, wOff = 0;
    // Splits the load into a weight for each voice. The coasting one is lowered further by
    // kCoastingVoice.
    LoadWeights(ResolveEngineLoad(), wOn, wOff);
    UpdateStem(*sound.audioSourceOn, volume * wOn, pitch);
    UpdateStem(*sound.audioSourceOff, volume * wOff * kCoastingVoice, pitch);
}

// Gearbox

void ZELK_Audio::TransmissionWhine() {
    constexpr float kSilentBelow = 1.5f, kFullFrom = 14, kMinPitchSpeed = 10;  // km/h
    constexpr float kUnloaded = 0.25f;                                         // share of the volume while the gears carry no torque
    constexpr float kEngineShare = 0.3f;                                       // of the pitch, when it is coupled to the gear
    TransmissionSound& sound = transmissionSound;
    if (!sound.audioClipOn) return;
    const bool twoVoices = MakeStemVoices(sound, transmissionOnName, transmissionOffName);

    const ZELK_Gearbox& gearbox = *cachedGearbox;
    ZELK_Engine* const engine = cachedEngine.get();
    // Reverse counts as standing still, which silences this stem; ReverseWhine sounds for that
    // direction.
    const float speed = gearbox.IsInReverseGear() ? 0 : std::max(CarController()->speed, 0.0f);
    const bool outOfGear = gearbox.shiftingNow || gearbox.currentGearState.gearState == ZELK_Gearbox::GearState::Neutral;
    // A shift or neutral leaves a quarter of the volume. In gear the clutch input moves it between
    // the two: input 0.5 gives 0.625. Without an engine the input counts as 0, so the stem keeps
    // its full volume.
    const float attenuation = outOfGear ? kUnloaded : Mix(1, kUnloaded, engine ? engine->GetEffectiveClutchInput() : 0);
    // Fades in with road speed, so 7.75 km/h lies halfway between the two limits.
    const float volume = attenuation * Fraction(kSilentBelow, kFullFrom, speed) * sound.maxVolume;

    // The floor of 10 km/h guards against division by zero and against a pitch that reaches its
    // top at walking pace.
    const float speed01 = Clamp01(speed / std::max(sound.maxPitchSpeed, kMinPitchSpeed));
    // Without an engine or a maximum rpm the speed share stands in, so the mix below comes out as
    // speed alone.
    const float rpm01 = engine && engine->maxEngineRPM > 0 ? Clamp01(engine->engineRPM / engine->maxEngineRPM) : speed01;
    // GearCoupled makes the pitch move with engine speed during gear changes. A speed share of
    // 0.25 and an rpm share of 0.75 give 0.4; other modes would stay at 0.25.
    const float height = sound.pitchMode == TransmissionPitchMode::GearCoupled ? Mix(speed01, rpm01, kEngineShare) : speed01;
    const float pitch = Mix(sound.minPitch, sound.maxPitch, height);
    if (!twoVoices) return UpdateStem(*sound.audioSourceOn, volume, pitch);

    float wOn = 0, wOff = 0;
    LoadWeights(ResolveEngineLoad(), wOn, wOff);
    UpdateStem(*sound.audioSourceOn, volume * wOn, pitch);
    UpdateStem(*sound.audioSourceOff, volume * wOff, pitch);
}

void ZELK_Audio::ReverseWhine() {
    constexpr float kFullSpeed = 40;  // km/h backwards
    ReverseSound& sound = reverseSound;
    if (!sound.audioClips) return;
    if (!sound.audioSource) {
        sound.audioSource = &NewLoop(PlacementOf(sound), Category::Other, reverseSoundName, sound.audioClips, /*playNow=*/true);
        return;
    }
    // The speed is negative when rolling backwards: -20 km/h gives 0.5, and forward speeds give 0.
    // The loop keeps playing at zero volume then.
    const float share = ShareOf(-CarController()->speed, kFullSpeed);
    LerpVolume(sound.audioSource.get(), sound.maxVolume * share, effectVolumeSmoothing);
    LerpPitch(sound.audioSource.get(), Mix(sound.minPitch, sound.maxPitch, share), effectVolumeSmoothing);
}

// Wheels

void ZELK_Audio::BrakeSqueal() {
    constexpr float kFullSpin = 50;  // rpm of the wheels
    BrakeSound& sound = brakeSound;
    if (!sound.audioClips || !cachedFrontAxle) return;
    const auto [left, right] = cachedFrontAxle->Wheels();
    if (!left || !right) return;
    if (!sound.audioSource)
        sound.audioSource = &NewLoop(PlacementOf(sound), Category::Tires, brakeSoundName, sound.audioClips, /*playNow=*/true);

    // The torque of both wheels is measured against twice the axle's maximum, so braking one wheel
    // fully gives 0.5.
    const float brake = ShareOf(left->AppliedBrakeTorque() + right->AppliedBrakeTorque(), 2 * cachedFrontAxle->maxBrakeTorque);
    // The absolute values are taken before adding, so wheels turning in opposite directions do not
    // cancel out.
    const float spin = ShareOf((std::abs(left->Rpm()) + std::abs(right->Rpm())) / 2, kFullSpin);
    // Both factors are needed: a car standing on its brakes is silent, and so are locked wheels.
    // Half braking at 25 rpm gives a quarter of the volume.
    LerpVolume(sound.audioSource.get(), brake * spin * sound.maxVolume, effectVolumeSmoothing);
}

void ZELK_Audio::FlatTireFlapping() {
    constexpr float kFullRPM = 1000;  // of the engine, as the driven wheels turn it
    FlatSound& sound = wheelFlatSound;
    if (!sound.audioClips) return;
    if (!sound.audioSource) {
        sound.audioSource = &NewLoop(PlacementOf(sound), Category::Tires, wheelFlatSoundName, sound.audioClips, /*playNow=*/false);
        return;
    }
    ZELK_CarController& car = *CarController();
    AudioSource& source = *sound.audioSource;
    // One deflated wheel is enough to keep the loop going, and empty wheel entries are skipped.
    // With none left the loop stops at once, without a glide.
    if (std::ranges::none_of(car.AllWheelColliders(), [](const Ref<ZELK_WheelCollider>& wheel) { return wheel && wheel->deflated; })) {
        if (source.Playing()) source.Stop();
        return;
    }
    // In the air the target is 0 but the loop plays on, so it swells again from where it is after
    // landing.
    const float volume = car.IsGrounded() ? ShareOf(std::abs(car.tractionWheelRPM2EngineRPM), kFullRPM) * sound.maxVolume : 0;
    LerpVolume(&source, volume, effectVolumeSmoothing);
    if (!source.Playing()) source.Play();
}

// Exhaust and air

// It opens with the throttle, and also when the engine brakes.
void ZELK_Audio::TailpipeResonance() {
    constexpr float kBySpeed = 0.25f, kByLoad = 0.75f, kByOverrun = 0.45f;
    TailpipeSound& sound = tailpipeSound;
    if (!sound.audioClip) return;
    if (!sound.audioSource) {
        sound.audioSource = &NewLoop(PlacementOf(sound), Category::Exhaust, tailpipeSoundName, sound.audioClip, /*playNow=*/false);
        return;
    }
    const ZELK_Engine& engine = *cachedEngine;
    // The stronger of drive and engine braking counts, not their sum. At half the maximum rpm,
    // full load gives 0.125 + 0.75 = 0.875; with no load and full overrun, 0.45 wins over 0.125.
    const float drive =
        std::max(kBySpeed * ShareOf(engine.engineRPM, engine.maxEngineRPM) + kByLoad * ResolveEngineLoad(), kByOverrun * engineOverrun);
    // idlePresence is what remains at drive 0. With 0.2 there, a drive of 0.45 gives 0.56.
    const float presence = Clamp01(Mix(sound.idlePresence, 1, drive));
    UpdateStem(*sound.audioSource, EngineAlive() * presence * sound.maxVolume, StemPitch(engine.engineRPM, sound.referenceRPM));
}

void ZELK_Audio::NitrousHiss(ZELK_OtherAddons& addons) {
    NosSound& sound = nosSound;
    const ZELK_Nos* const nos = addons.Nos();
    if (!sound.audioClips || !nos) return;
    if (!sound.audioSource) {
        sound.audioSource = &NewLoop(PlacementOf(sound), Category::Engine, nosSoundName, sound.audioClips, /*playNow=*/true);
        return;
    }
    // The nitrous has no strength here, only on and off; the smoothing turns the switch into a
    // short swell and fade.
    LerpVolume(sound.audioSource.get(), nos->nosInUse ? sound.maxVolume : 0, effectVolumeSmoothing);
}

void ZELK_Audio::Wind() {
    constexpr float kFullSpeed = 200;  // km/h
    WindSound& sound = windSound;
    if (!sound.audioClips) return;
    if (!sound.audioSource) {
        sound.audioSource = &NewLoop(PlacementOf(sound), Category::Other, windSoundName, sound.audioClips, /*playNow=*/true);
        return;
    }
    // Uses the speed without its sign, so the wind also rises in reverse. 100 km/h gives half the
    // volume.
    LerpVolume(sound.audioSource.get(), ShareOf(CarController()->absoluteSpeed(), kFullSpeed) * sound.maxVolume, effectVolumeSmoothing);
}
