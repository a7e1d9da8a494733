// The engine's load, and the voices of its layers: made, mixed, started and stopped.
#include <algorithm>

#include "effects/audio/ZELK_Audio.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Scalar.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;
using EngineSound = ZELK_Audio::EngineSound;

namespace {

// Neutral, a negative gearInput_V or a gear ratio of 0 gives 0. A coefficient of 0.075 lets half
// of the engine's braking share through, and from 0.15 on all of it.
float Overrun(const ZELK_CarController& car, ZELK_Engine& engine) {
    constexpr float kFullEngineBraking = 0.15f;  // the coefficient at which the overrun can reach 1
    const bool inGear = car.gearInput_V > 0 && std::abs(car.currentGearRatio) > 0;
    return inGear ? engine.BrakingShare() * Clamp01(engine.engineBrakingCoefficient / kFullEngineBraking) : 0;
}

// The share of its torque that the engine gives for its fuel, without the fuel that only keeps it idling.
float TorqueLoad(const ZELK_Engine& engine) {
    // For 300 of 400 Nm at fuel 0.8 and idle 0.2: 0.75 / 0.8 is 0.94 per unit of fuel, times the
    // 0.6 above idle, over the 0.8 that is left above idle, gives about 0.70. At idle fuel the
    // load is 0. The small lower bounds keep the divisors above 0.
    const float torquePerFuel =
        engine.producedTorqueAsNM / std::max(engine.maximumTorqueAsNM, 0.001f) / std::max(engine.fuelInput, 0.0001f);
    return Clamp01(torquePerFuel * std::max(engine.fuelInput - engine.idleInput, 0.0f) / std::max(1 - engine.idleInput, 0.0001f));
}

// Exponential smoothing that reaches silence. A target that is not a number counts as 0, or it would stay in the value for good.
float Approach(float value, float target, float rate, float deadZone) {
    if (!(target >= deadZone)) target = 0;
    if (rate <= 0) return target;
    // The step depends on the frame time, so the curve is the same at any frame rate. A rate of 60
    // at 60 frames per second closes about 63 % of the gap per frame.
    value = Mix(value, target, 1 - std::exp(-rate * Time::Delta()));
    return target == 0 && value < deadZone ? 0 : value;
}

// Takes the whole object, and clears the caller's pointer so that MakeLayerVoices can see the
// voice is missing.
void DestroyVoice(ZELK_Audio::Source& source) {
    if (source) World::Destroy(&source->Host());
    source = nullptr;
}

bool HasOneRecording(const EngineSound& layer) { return layer.audioClipOn && layer.audioClipOn == layer.audioClipOff; }

// Whether the off voices of two layers would play the very same.
bool SharesOffVoice(const EngineSound& layer, const EngineSound& other, float rpm) {
    // Position may differ by less than 0.00001 per the squared test, the rest must match exactly.
    // The pitches are compared as well because the two layers may limit them differently. A layer
    // with one recording is left out, as it has no separate off voice in this blend.
    const Vector3 apart = layer.localPosition - other.localPosition;
    return other.audioClipOff == layer.audioClipOff && other.audioClipOn != other.audioClipOff &&
           ZELK_Audio::ResolveReferenceRPM(&other, true) == ZELK_Audio::ResolveReferenceRPM(&layer, true) &&
           glm::dot(apart, apart) < 1e-10f && other.minDistance == layer.minDistance && other.maxDistance == layer.maxDistance &&
           ZELK_Audio::EvaluateProportionalPitch(&other, rpm, true) == ZELK_Audio::EvaluateProportionalPitch(&layer, rpm, true);
}

// Two takes of the same length at the same speed fire together when they run in step, and so do not beat in a crossfade.
bool IsPhaseLocked(const EngineSound& layer) {
    // A reference speed of its own for the off take would give it another pitch, and the two would
    // drift apart.
    if (layer.referenceRPMOff > 0 || !layer.audioSourceOn || !layer.audioSourceOff) return false;
    const ZELK_Audio::Clip &on = layer.audioSourceOn->Clip(), &off = layer.audioSourceOff->Clip();
    return on && off && on != off && on->sampleCount == off->sampleCount && on->sampleRate == off->sampleRate;
}

// Both clips have to be loaded before either starts, or one would come in late. A failed clip
// counts as ready, so that it does not hold back the other for good. Once one of them plays, the
// other may join it.
bool MayStartInPhase(const AudioSource& on, const AudioSource& off) {
    using State = AudioClip::State;
    if (on.Playing() || off.Playing()) return true;
    const State onState = on.Clip()->LoadState(), offState = off.Clip()->LoadState();
    return onState == State::Failed || offState == State::Failed || (onState == State::Loaded && offState == State::Loaded);
}

void Join(AudioSource& source, const AudioSource& leader) {
    source.Play();
    source.SetSamplePosition(leader.SamplePosition());
    // The pitch is copied at once, since two voices smoothed from different pitches would lose
    // step on the way.
    source.pitch = leader.pitch;
}

// Called on every step while the layer is engaged. The voice that already plays leads and the
// other joins at its sample; if neither plays, `on` starts at the saved sample and leads. With
// both playing nothing is done.
void StartInPhase(AudioSource& on, AudioSource& off, int savedSample) {
    if (!MayStartInPhase(on, off)) {
        on.Clip()->RequestLoad();
        off.Clip()->RequestLoad();
    } else if (off.Playing()) {
        if (!on.Playing()) Join(on, off);
    } else {
        if (!on.Playing()) {
            on.Play();
            on.SetSamplePosition(savedSample);
        }
        Join(off, on);
    }
}

void StopInPhaseOnceSilent(AudioSource& on, AudioSource& off, int& savedSample) {
    // Both have to be silent, for they stop together. One saved sample is enough for the pair.
    if (!on.Playing() || on.volume > 0 || off.volume > 0) return;
    savedSample = on.SamplePosition();
    on.Stop();
    off.Stop();
}

// A voice stops only when it has faded out, and comes back where it stopped.
void EnsurePlaying(AudioSource* source, bool wanted, int& savedSample) {
    if (!source) return;
    if (wanted && !source->Playing()) {
        source->Play();
        if (savedSample > 0 && source->Clip()) source->SetSamplePosition(savedSample);
    } else if (!wanted && source->Playing() && source->volume <= 0) {
        savedSample = source->SamplePosition();
        source->Stop();
    }
}

}

// Load

void ZELK_Audio::UpdateEngineLoadSample() {
    // Without an engine the load falls to 0, and hasPoweredAxles is set so that a throttle load
    // reads throttleInput_V.
    if (!cachedEngine) {
        engineOverrun = latchedTorqueLoad = 0;
        hasPoweredAxles = true;
        return;
    }
    ZELK_CarController& car = *CarController();
    hasPoweredAxles = !car.PoweredAxles().empty();
    engineOverrun = Overrun(car, *cachedEngine);
    // engineLoadBlend moves from throttle to torque: at 0.5, a throttle of 0.6 and a torque load
    // of 0.8 give 0.7.
    latchedTorqueLoad = Clamp01(Mix(car.throttleInput_V, TorqueLoad(*cachedEngine), engineLoadBlend));
}

// A vehicle without driven wheels applies no throttle, and still revs to the pedal.
float ZELK_Audio::ResolveEngineLoad() {
    // Returns the value latched by UpdateEngineLoadSample, which therefore has to run first in a
    // step.
    if (engineLoadSource == EngineLoadSource::TorqueRatio) return latchedTorqueLoad;
    const ZELK_CarController* const car = CarController();
    return !car ? 0 : hasPoweredAxles ? car->throttleInput_V : car->throttleInput_P;
}

float ZELK_Audio::LimiterDuckedLoad() {
    // While the fuel is cut, a limiterLoadDuck of 0.4 turns a load of 0.9 into 0.54. This shifts
    // the sound from the on voices towards the off voices.
    const bool ducked = limiterLoadDuck > 0 && cachedEngine->cutFuel;
    return Clamp01(ResolveEngineLoad() * (ducked ? 1 - limiterLoadDuck : 1));
}

// 0..1: an engine that was switched off fades as it spins down.
float ZELK_Audio::EngineAlive() const {
    const ZELK_Engine& engine = *cachedEngine;
    if (engine.engineRunning) return 1;
    // With minEngineRPM at 800, a stopped engine still turning at 400 gives 0.5.
    return engine.engineRPM > 0 ? Clamp01(engine.engineRPM / std::max(engine.minEngineRPM, 1.0f)) : 0;
}

// Layers

// EqualPower needs an on clip and a reference speed of its own for every layer; else Legacy holds.
void ZELK_Audio::ResolveBlendMode() {
    // Cleared first, so that each early return below leaves Legacy in force.
    useProportionalBlend = false;
    const auto lacksClip = [](const std::optional<EngineSound>& layer) { return layer && !layer->audioClipOn; };
    if (engineBlendMode != EngineBlendMode::EqualPower || HighestLayerIndex(engineSounds) < 0 ||
        std::ranges::any_of(engineSounds, lacksClip))
        return;

    // From here on a slot is a place in the order of reference speeds, and sortedLayerIndexes
    // leads from it back to engineSounds. sortedRefs runs parallel to it.
    sortedLayerIndexes.clear();
    for (int i = 0; i < std::ssize(engineSounds); ++i)
        if (engineSounds[i]) sortedLayerIndexes.push_back(i);
    std::stable_sort(sortedLayerIndexes.begin(), sortedLayerIndexes.end(),
                     [this](int a, int b) { return engineSounds[a]->referenceRPM < engineSounds[b]->referenceRPM; });
    sortedRefs.clear();
    for (const int index : sortedLayerIndexes) sortedRefs.push_back(engineSounds[index]->referenceRPM);

    float below = 1;  // rpm
    for (const float reference : sortedRefs) {
        // The speeds must rise strictly from above 1 rpm, so 1000, 3000, 3000 is refused at the
        // third. The negated test also refuses a speed that is not a number.
        if (!(reference > below)) return;
        below = reference;
    }
    // The held pair and the saved samples belong to slots, and mean nothing once the layers are
    // sorted anew.
    heldPairLo = 0;
    savedTimeSamplesOn.assign(sortedRefs.size(), 0);
    savedTimeSamplesOff.assign(sortedRefs.size(), 0);
    useProportionalBlend = true;
}

// The voices have to go before the list is cleared, since the layers hold the pointers to them.
// The sorted indexes stay behind, which LayerAt allows for.
void ZELK_Audio::DisableEngineSounds() {
    for (std::optional<EngineSound>& layer : engineSounds) {
        if (!layer) continue;
        DestroyVoice(layer->audioSourceOn);
        DestroyVoice(layer->audioSourceOff);
    }
    engineSounds.clear();
}

void ZELK_Audio::EngineLayersStep() {
    if (engineSounds.empty()) return;
    // Voices come before the blend, which expects them. Those that exist are kept, so this costs
    // little on later steps.
    for (int i = 0; i < std::ssize(engineSounds); ++i)
        if (engineSounds[i]) MakeLayerVoices(*engineSounds[i], i);
    if (useProportionalBlend) EngineProportional();
    else EngineLegacy();
}

void ZELK_Audio::MakeLayerVoices(EngineSound& layer, int index) {
    const auto make = [&](const std::vector<std::string>& names, const Clip& clip) {
        return &NewLoop(PlacementOf(layer), ZELK_AudioCategory::Engine, NameAt(names, index), clip, /*playNow=*/false, defaultPriority);
    };
    if (!layer.audioSourceOn && layer.audioClipOn) layer.audioSourceOn = make(engineSoundOnNames, layer.audioClipOn);
    // Load makes no difference to a layer that plays the same clip on and off, so EqualPower needs
    // one voice for it. Legacy still makes both and fades between them.
    if (useProportionalBlend && HasOneRecording(layer)) return;
    if (!layer.audioSourceOff && layer.audioClipOff) layer.audioSourceOff = make(engineSoundOffNames, layer.audioClipOff);
}

void ZELK_Audio::EngineLegacy() {
    const int top = HighestLayerIndex(engineSounds);
    const float load = ResolveEngineLoad(), rpm = CarController()->engineRPM;
    for (int i = 0; i < std::ssize(engineSounds); ++i) {
        if (!engineSounds[i]) continue;
        const EngineSound& layer = *engineSounds[i];
        AudioSource *const on = layer.audioSourceOn.get(), *const off = layer.audioSourceOff.get();
        // Legacy keeps its voices running even when silent, and works by volume alone.
        for (AudioSource* source : {on, off})
            if (source && !source->Playing()) source->Play();

        const float gain = EvaluateLayerGain(&layer, rpm, i == top), pitch = EvaluateLayerPitch(&layer, rpm);
        // The load splits the gain in a straight line: load 0.3 and gain 0.8 give 0.24 on and 0.56
        // off.
        LerpSource(on, load * gain, pitch);
        LerpSource(off, (1 - load) * gain, pitch);
    }
}

// Needs cachedEngine, which EngineAlive and LimiterDuckedLoad both read.
void ZELK_Audio::EngineProportional() {
    const float rpm = CarController()->engineRPM, alive = EngineAlive();
    const SoundingPair pair = PickSoundingPair(rpm);
    float wOn = 0, wOff = 0;
    LoadWeights(LimiterDuckedLoad(), wOn, wOff);

    // Goes through all slots and not just the sounding pair, because a layer that has left the
    // pair must still fade out and be stopped.
    for (int slot = 0; slot < std::ssize(sortedRefs); ++slot) {
        EngineSound* const layer = LayerAt(slot);
        if (!layer) continue;
        const float gain = alive * pair.GainOf(slot), pitchOn = EvaluateProportionalPitch(layer, rpm);
        if (HasOneRecording(*layer)) {
            EnsureLayerPlaying(*layer, slot, gain > kAudible, false);
            LerpSource(layer->audioSourceOn.get(), gain * layer->maxVolume, pitchOn);
            // An off voice may be left over from a time when Legacy held.
            DestroyVoice(layer->audioSourceOff);
            continue;
        }
        const float offVolume = ResolveSharedOffVolume(slot, pair, alive, rpm);
        // Starting and stopping is decided on the volume of the step before; a voice that reaches
        // 0 below is stopped on the next step. The off voice has its own test because another slot
        // may play for it.
        EnsureLayerPlaying(*layer, slot, gain > kAudible, offVolume > kAudible);
        LerpSource(layer->audioSourceOn.get(), wOn * gain * layer->maxVolume, pitchOn);
        // offVolume already holds maxVolume, the pair's gain and the fade of a dying engine, so
        // only the load and the overall scale are applied here.
        LerpSource(layer->audioSourceOff.get(), wOff * offVolume * offLoadVolumeScale, EvaluateProportionalPitch(layer, rpm, /*off=*/true));
    }
}

ZELK_Audio::SoundingPair ZELK_Audio::PickSoundingPair(float rpm) {
    SoundingPair pair;
    if (sortedRefs.size() < 2) return pair;
    // heldPairLo carries the choice from step to step. With speeds 1000, 3000 and 6000 the upper
    // pair takes over above 3060 rpm and gives way below 2940.
    pair.lo = PickPair(rpm, sortedRefs, heldPairLo);
    pair.hi = pair.lo + 1;
    PairWeights(rpm, sortedRefs[pair.lo], sortedRefs[pair.hi], pair.gLo, pair.gHi);
    return pair;
}

// Null when the layers were replaced since they were sorted, and this one is gone.
EngineSound* ZELK_Audio::LayerAt(int slot) {
    const int index = sortedLayerIndexes[slot];
    return index < std::ssize(engineSounds) && engineSounds[index] ? &*engineSounds[index] : nullptr;
}

// Layers with the same coasting recording would phase against each other. The lowest plays it for all, with the sum of their powers.
float ZELK_Audio::ResolveSharedOffVolume(int slot, const SoundingPair& pair, float alive, float rpm) {
    // The caller has already checked that this slot has a layer.
    const EngineSound& layer = *LayerAt(slot);
    const float own = pair.GainOf(slot) * layer.maxVolume * alive;
    if (!layer.audioClipOff || layer.audioClipOff == layer.audioClipOn) return own;

    float power = own * own;
    bool shared = false;
    for (int j = 0; j < std::ssize(sortedRefs); ++j) {
        const EngineSound* const other = LayerAt(j);
        if (j == slot || !other || !SharesOffVoice(layer, *other, rpm)) continue;
        // A lower slot shares the recording and has counted this layer's power in its own sum, so
        // this one stays silent.
        if (j < slot) return 0;
        const float volume = pair.GainOf(j) * other->maxVolume * alive;
        power += volume * volume;
        shared = true;
    }
    // Volumes of 0.6 and 0.8 add up to 1, the root of 0.36 + 0.64.
    return shared ? std::sqrt(power) : own;
}

void ZELK_Audio::EnsureLayerPlaying(EngineSound& layer, int slot, bool onEngaged, bool offEngaged) {
    // Voices that are not locked start and stop on their own, each with its saved sample. A locked
    // pair runs as long as either is wanted, and the silent one keeps step.
    if (!IsPhaseLocked(layer)) {
        EnsurePlaying(layer.audioSourceOn.get(), onEngaged, savedTimeSamplesOn[slot]);
        EnsurePlaying(layer.audioSourceOff.get(), offEngaged, savedTimeSamplesOff[slot]);
    } else if (onEngaged || offEngaged) {
        StartInPhase(*layer.audioSourceOn, *layer.audioSourceOff, savedTimeSamplesOn[slot]);
    } else {
        StopInPhaseOnceSilent(*layer.audioSourceOn, *layer.audioSourceOff, savedTimeSamplesOn[slot]);
    }
}

// Smoothing

void ZELK_Audio::LerpSource(AudioSource* source, float targetVol, float targetPitch) {
    constexpr float kVolumeRate = 80, kPitchRate = 60;  // 1/s
    // Volume closes in a little faster than pitch. Its targets below the dead zone count as 0,
    // which lets a fading voice reach the exact silence that the stop tests wait for.
    LerpVolume(source, targetVol, kVolumeRate);
    LerpPitch(source, targetPitch, kPitchRate);
}

void ZELK_Audio::LerpVolume(AudioSource* source, float targetVol, float rate) {
    if (source && source->Clip()) source->volume = Approach(source->volume, targetVol, rate, AUDIO_DEADZONE);
}

void ZELK_Audio::LerpPitch(AudioSource* source, float targetPitch, float rate) {
    if (source && source->Clip()) source->pitch = Approach(source->pitch, targetPitch, rate, PITCH_DEADZONE);
}
