// Sounds that play once. What recurs has voices that are used again; only crashes and tyres make new ones.
#include <algorithm>

#include "effects/audio/ZELK_Audio.h"
#include "effects/audio/ZELK_AudioSource.h"
#include "effects/audio/ZELK_AudioSourceAutoDestroy.h"
#include "effects/particles/ZELK_Exhaust.h"
#include "effects/particles/ZELK_Exhausts.h"
#include "effects/particles/ZELK_Particles.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/Random.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Scalar.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using Category = ZELK_AudioCategory;

namespace {

constexpr float kWeakestEvent = 0.5f;  // share of the volume that a backlash or a blow-off of strength 0 has

// Needs a list with at least one clip, so callers test that first. RandomClip makes the test
// itself and returns null for an empty list.
int RandomIndex(const ZELK_Audio::Clips& clips) { return Random::Index(static_cast<int>(clips.size())); }
ZELK_Audio::Clip RandomClip(const ZELK_Audio::Clips& clips) { return clips.empty() ? nullptr : clips[RandomIndex(clips)]; }
// A spread of 0.05 gives factors from 0.95 to 1.05; a spread of 0 or less gives exactly 1.
float RandomPitch(float spread) { return spread > 0 ? 1 + Random::Between(-spread, spread) : 1; }

// A reused voice still carries the values of its last sound, so clip, volume and pitch are all
// replaced before it starts.
void Play(AudioSource& source, const ZELK_Audio::Clip& clip, float volume, float pitch) {
    source.SetClip(clip);
    source.volume = volume;
    source.pitch = pitch;
    source.Play();
}

}

// The pool

AudioSource* ZELK_Audio::PlayPooledOneShot(const Clip& clip, float volume, float pitch, Placement place) {
    // Returns before a voice is taken, so an empty list of clips, as PlayBacklash may pass on,
    // does not cut off another sound.
    if (!clip) return nullptr;
    AudioSource& source = TakePoolVoice();
    if (engineStopSound.audioSource == &source) engineStopSound.audioSource = nullptr;  // or a start of the engine would stop this sound
    // The voices are shared by sounds with different placements, so distances and position are set
    // anew for each one.
    ZELK_AudioSource::SetDistances(source, place.minDistance, place.maxDistance);
    source.Host().SetLocalPosition(place.localPosition);
    Play(source, clip, volume, pitch * RandomPitch(pitchRandomness));
    ++pooledOneShotCount;
    return &source;
}

// The next one in turn that is idle; when all are busy, the next one in turn.
AudioSource& ZELK_Audio::TakePoolVoice() {
    // Makes the whole pool on first use and refills a slot found empty later. The search below
    // dereferences the slots without a test.
    for (int slot = 0; slot < OneShotPoolSize; ++slot)
        if (!oneShotPool[slot])
            oneShotPool[slot] =
                &NewReusableVoice({.minDistance = 1, .maxDistance = 10}, Category::Engine, NameAt(oneShotPoolNames, slot), nullptr, 0);

    // Stays the choice if the search finds nobody idle; that voice is then cut off for the new
    // sound.
    int taken = oneShotPoolIndex;
    for (int i = 0; i < OneShotPoolSize; ++i) {
        // Wraps around the end. In a pool of 4 with index 2, slots 2 and 3 busy and 0 idle, slot 0
        // is taken and the next search begins at 1.
        const int slot = (oneShotPoolIndex + i) % OneShotPoolSize;
        if (oneShotPool[slot]->Playing()) continue;
        taken = slot;
        break;
    }
    oneShotPoolIndex = (taken + 1) % OneShotPoolSize;
    return *oneShotPool[taken];
}

// Drivetrain

void ZELK_Audio::PlayGearSound(const Clips& clips, float pitch) {
    // An empty list leaves the voice of the last gear sound on record; without the test, the null
    // result would replace it.
    if (!clips.empty())
        gearboxSound.audioSource = PlayPooledOneShot(RandomClip(clips), gearboxSound.maxVolume, pitch, PlacementOf(gearboxSound));
}

void ZELK_Audio::PlayBacklash(float strength) {
    // Strength 0.5 gives three quarters of backlashMaxVolume, and strength 0 still gives half.
    const float volume = gearboxSound.backlashMaxVolume * Mix(kWeakestEvent, 1, strength);
    PlayPooledOneShot(RandomClip(gearboxSound.backlashAudioClips), volume, 1, PlacementOf(gearboxSound));
}

void ZELK_Audio::Starter() {
    EngineStart& sound = engineStart;
    if (!sound.audioClips) return;
    // The starter keeps a voice of its own, because it must be able to stop it; a pool voice might
    // be playing something else by then.
    if (!sound.audioSource)
        sound.audioSource = &NewReusableVoice(PlacementOf(sound), Category::Engine, engineStartName, sound.audioClips, sound.maxVolume);

    AudioSource& source = *sound.audioSource;
    const ZELK_Engine& engine = *cachedEngine;
    // If the clip ends while the engine is still cranking, it begins again.
    if (engine.engineStarting && !source.Playing()) {
        source.pitch = sound.pitch;
        source.Play();
    }
    // Stops the sound only when the start was given up. Once the engine runs, the clip may play to
    // its end.
    if (!engine.engineStarting && !engine.engineRunning && source.Playing()) source.Stop();
}

// An engine that was switched off at speed shudders only when it has nearly spun down.
void ZELK_Audio::Shutdown() {
    constexpr float kShudderRPM = 450, kShudderOverIdle = 1.8f;  // the higher one counts
    EngineStopSound& sound = engineStopSound;
    if (!sound.audioClip) return;
    const ZELK_Engine& engine = *cachedEngine;
    // A running or starting engine calls off a shudder that is still waiting. Otherwise the step
    // from running to not running, seen through wasEngineRunning, sets it up.
    if (engine.engineRunning || engine.engineStarting) engineStopPending = false;
    else if (wasEngineRunning) engineStopPending = true;

    if (engine.engineStarting && sound.audioSource && sound.audioSource->Playing()) sound.audioSource->Stop();
    // With an idle of 800 rpm the limit is 1440; with 200 it would be 360, so 450 counts. An
    // engine switched off at idle is below the limit already and shudders at once.
    if (engineStopPending && engine.engineRPM < std::max(kShudderRPM, kShudderOverIdle * engine.minEngineRPM)) {
        // Cleared before playing, so one stop gives one shudder although the rpm stay below the
        // limit.
        engineStopPending = false;
        // This voice is only borrowed from the pool. PlayPooledOneShot clears the reference when
        // it hands the voice to another sound.
        sound.audioSource = PlayPooledOneShot(sound.audioClip, sound.maxVolume, sound.pitch, PlacementOf(sound));
    }
}

// Turbo and exhaust

ZELK_Audio::Clip ZELK_Audio::FirstBlowOffClip() const {
    // Lets a car that has only flutter clips get a voice too. A null result means that
    // BlowOffVoice makes none.
    const Clips& clips = blowSound.audioClips.empty() ? blowSound.flutterClips : blowSound.audioClips;
    return clips.empty() ? nullptr : clips.front();
}

void ZELK_Audio::PlayBlowOff(float boost) {
    constexpr float kFullFlow = 0.25f;  // share of the volume from which a blow-off is not cut short by the next
    const BlowSound& sound = blowSound;
    // Strong blow-offs flutter and weaker ones use the plain clips. If there are only flutter
    // clips, a boost below the threshold plays nothing.
    const Clips& clips = !sound.flutterClips.empty() && boost >= sound.flutterBoostThreshold ? sound.flutterClips : sound.audioClips;
    AudioSource* const source = sound.audioSource.get();
    // A blow-off starts at half the volume or more, so it is protected until BlowOffVoice has
    // faded it below a quarter. This also swallows the events repeated while the valve stays open.
    if (!source || clips.empty() || (source->Playing() && source->volume >= kFullFlow * sound.maxVolume)) return;
    const Clip clip = RandomClip(clips);
    Play(*source, clip, sound.maxVolume * Mix(kWeakestEvent, 1, boost), RandomPitch(pitchRandomness / 2));
}

// The valve shuts when the throttle opens again.
void ZELK_Audio::BlowOffVoice() {
    constexpr float kOpenThrottle = 0.35f, kFadedOut = 0.002f;
    BlowSound& sound = blowSound;
    if (!cachedEngine->turboCharged) return;
    // PlayBlowOff does not make the voice itself, so an event that arrives before this has run
    // stays silent.
    if (!sound.audioSource && FirstBlowOffClip())
        sound.audioSource = &NewReusableVoice(PlacementOf(sound), Category::Turbo, blowSoundName, FirstBlowOffClip(), sound.maxVolume);

    AudioSource* const source = sound.audioSource.get();
    // A reopenFadeTime of 0 or less turns the fade off and keeps the division below from zero.
    if (!source || !source->Playing() || sound.reopenFadeTime <= 0 || CarController()->throttleInput_P <= kOpenThrottle) return;
    // Falls in a straight line, from the full volume to zero in reopenFadeTime: with 0.2 s and
    // frames of 0.02 s, a tenth of maxVolume per frame. If the throttle closes again, the volume
    // stays where it is until the next blow-off sets it.
    source->volume = StepTo(source->volume, 0, sound.maxVolume * Time::Delta() / sound.reopenFadeTime);
    if (source->volume <= kFadedOut) source->Stop();
}

// For exhaust tips that have no sound of their own.
void ZELK_Audio::ExhaustPops(ZELK_OtherAddons& addons) {
    ExhaustFlameSound& sound = exhaustFlameSound;
    const ZELK_Exhausts* const exhausts = addons.Exhausts();
    // The first tip tells when to pop for the whole exhaust, so it must exist even if others do.
    if (!exhausts || exhausts->Exhaust().empty() || !exhausts->Exhaust().front() || sound.audioClips.empty()) return;
    if (!sound.audioSource) {
        const int index = RandomIndex(sound.audioClips);
        sound.audioSource = &NewReusableVoice(PlacementOf(sound), Category::ExhaustFire, NameAt(exhaustFlameSoundNames, index),
                                              sound.audioClips[index], 0, PeripheralPriority);
        return;
    }
    const bool popping = exhausts->Exhaust().front()->popping;
    // One tip with a backfire sound of its own is enough to silence this one.
    const bool allowed =
        std::ranges::none_of(exhausts->Exhaust(), [](const Ref<ZELK_Exhaust>& tip) { return tip && tip->playBackfireSound; });
    // Plays only when popping begins, not in each frame that it lasts.
    if (popping && allowed && !wasExhaustPopping) {
        const Clip clip = RandomClip(sound.audioClips);
        Play(*sound.audioSource, clip, sound.maxVolume, RandomPitch(pitchRandomness));
    }
    // Recorded even when the sound was not allowed, so a pop already under way does not sound late
    // once it is.
    wasExhaustPopping = popping;
}

// Crashes

void ZELK_Audio::OnCollision(const Collision& collision) {
    // The sound sits at the first contact, but its strength comes from the impulse of the whole
    // collision.
    if (!collision.contacts.empty()) OnCollisionRaw(collision.contacts.front().point, glm::length(collision.impulse));
}

void ZELK_Audio::OnCollisionRaw(Vector3 worldPoint, float impulseMagnitude) {
    constexpr std::size_t kMaxCrashVoices = 5;
    while (!crashAudioSources.empty() && !crashAudioSources.front()) crashAudioSources.pop_front();
    if (!ActiveAndEnabled() || crashSound.audioClips.empty()) return;

    ZELK_CarController* const car = CarController();
    const RigidBody* const body = normalizeCrashByMass && car ? car->Rigid() : nullptr;
    // Dividing by the mass makes heavy and light cars equally loud for the same change of speed:
    // an impulse of 6000 on a mass of 1500 gives 4. With a reference of 8, that is half of
    // maxVolume.
    const float strength = body ? impulseMagnitude / std::max(body->mass, 1.0f) : impulseMagnitude;
    const float volume = Clamp01(strength / std::max(crashMaxVolumeReference, 0.01f)) * crashSound.maxVolume;
    // Written as a negation so that a volume that is not a number is turned away too.
    if (!(volume > AUDIO_DEADZONE)) return;
    // Makes room before the new voice is added, so the list does not grow beyond five.
    if (crashAudioSources.size() >= kMaxCrashVoices) FadeOutOldestCrash();

    const int index = RandomIndex(crashSound.audioClips);
    AudioSource& source = NewSelfDestroyingVoice(PlacementOf(crashSound), Category::Impacts, NameAt(crashSoundNames, index),
                                                 crashSound.audioClips[index], volume);
    // Replaces the placement on the car with the point of impact; the distances of the placement
    // stay.
    source.Host().SetPosition(worldPoint);
    source.pitch = RandomPitch(pitchRandomness);
    crashAudioSources.push_back(&source);
    crashSound.audioSource = &source;
}

void ZELK_Audio::FadeOutOldestCrash() {
    constexpr float kFade = 0.06f;  // s
    // The list must not be empty and its front must still exist; OnCollisionRaw sees to both by
    // dropping dead entries first. The host is fetched before the entry is removed. A fading voice
    // no longer counts towards the five, so a few more may overlap for a moment.
    SceneObject& oldest = crashAudioSources.front()->Host();
    crashAudioSources.pop_front();
    if (auto* const autoDestroy = oldest.Get<ZELK_AudioSourceAutoDestroy>()) autoDestroy->FadeOutAndDestroy(kFade);
    else World::Destroy(&oldest);
}

// Tyres

void ZELK_Audio::DeflateWheel() { PlayTireSound(wheelDeflateSound, wheelDeflateSoundName); }
void ZELK_Audio::InflateWheel() { PlayTireSound(wheelInflateSound, wheelInflateSoundName); }

void ZELK_Audio::PlayTireSound(DeflateSound& sound, const std::string& name) {
    // While DamageVFXSuppression is not 0, wheels change without a sound. Each call makes a new
    // voice, so several wheels can be heard together.
    if (ActiveAndEnabled() && sound.audioClips && ZELK_Particles::DamageVFXSuppression == 0)
        sound.audioSource = &NewSelfDestroyingVoice(PlacementOf(sound), Category::Tires, name, sound.audioClips, sound.maxVolume);
}

void ZELK_Audio::PlayWheelBump(Vector3 worldPoint, float strength) {
    constexpr float kSoftest = 0.25f, kLoudest = 0.75f;  // volumes ...
    constexpr float kWeak = 1, kStrong = 3;              // ... at these strengths
    const Clip& clip = ZELKSettings().bumpClip;
    // One timer serves all the wheels, so bumps that follow within WheelBumpInterval are dropped,
    // even at another wheel.
    if (!ActiveAndEnabled() || Time::Now() < nextWheelBumpTime || !clip) return;
    if (!wheelBumpSource)
        wheelBumpSource =
            &NewReusableVoice({.minDistance = 8, .maxDistance = 50}, Category::Tires, "Wheel Bump Sound", nullptr, 1, PeripheralPriority);
    // Leaves before the timer is set, so a bump that could not be heard does not hold up the next.
    if (!wheelBumpSource->ActiveAndEnabled()) return;

    nextWheelBumpTime = Time::Now() + WheelBumpInterval;
    wheelBumpSource->Host().SetPosition(worldPoint);
    // Strength 2 lies midway between weak and strong and gives volume 0.5.
    wheelBumpSource->PlayOnce(clip, Mix(kSoftest, kLoudest, Fraction(kWeak, kStrong, strength)));
}
