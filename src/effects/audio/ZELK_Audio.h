#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <span>
#include <string>
#include <vector>

#include "effects/audio/ZELK_AudioCategory.h"
#include "effects/audio/ZELK_AudioSounds.h"
#include "effects/audio/ZELK_AudioSource.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
class AudioMixer;
struct Collision;
}

class ZELK_Axle;
class ZELK_Engine;
class ZELK_Gearbox;
class ZELK_OtherAddons;

// All that a vehicle sounds like, but for the skids of its wheels and the pops of its exhaust tips: the engine, mixed from looping
// layers by speed and load; ten more loops that follow the vehicle's state; and one-shots for what happens to it.
class ZELK_Audio : public ZELK_Component, public ZELK_AudioSounds {
public:
    enum class EngineAudioEvent : std::uint8_t {
        None,
        GearShift,
        GearUpshift,
        GearDownshift,
        GearEngageReverse,
        GearEngageNeutral,
        TurboBlowOff,
        DrivetrainBacklash
    };

    static constexpr int defaultPriority = 128;  // a lower number is more important
    static constexpr int peripheralPriorityOffset = 32, playerPriorityBonus = 32;
    static constexpr int PeripheralPriority = defaultPriority + peripheralPriorityOffset;
    static constexpr float AUDIO_DEADZONE = 0.04f, PITCH_DEADZONE = 0.04f;  // volumes and pitches below count as 0
    static constexpr float WheelBumpInterval = 0.09f;                       // s, at least
    static constexpr int OneShotPoolSize = 6;
    static constexpr float MinCategoryDb = -80;

    // The engine

    void ReloadBlendMode() { ResolveBlendMode(); }  // after engineBlendMode or the layers were changed
    bool ProportionalBlendActive() const { return useProportionalBlend; }
    float CurrentEngineLoad() { return ResolveEngineLoad(); }  // 0..1
    float EngineOverrun01() const { return engineOverrun; }    // how hard the engine brakes with closed throttle
    void ApplyDefaultEngineLayers();                           // four, with the clips of the settings
    void DisableEngineSounds();

    // What happens to the vehicle

    void OnCollision(const engine::Collision& collision);
    void OnCollisionRaw(engine::Vector3 worldPoint, float impulseMagnitude);  // m, N s
    void DeflateWheel();
    void InflateWheel();
    void PlayWheelBump(engine::Vector3 worldPoint, float strength);  // softest up to 1, loudest from 3 on
    int PooledOneShotCount() const { return pooledOneShotCount; }    // played so far

    // For all sources of the vehicle

    Group GroupFor(ZELK_AudioCategory category) const { return GroupFor(audioMixer, category); }
    int EffectivePriority(int basePriority) const;
    void SetPlayerPriorityBias(bool isPlayer);
    engine::Routine GetAllAudioSources();  // fills allAudioSources after the next physics step

    // For content
    void SetUpForAuthoring();                                      // the usual values, with the clips of the settings
    bool TryGetExhaustCenter(engine::Vector3& localCenter) const;  // m, in the module's frame; false: no exhaust tips

    // The mixer, for all vehicles

    static engine::AudioMixer* PackageMixer();  // that of the settings' main group; null: none
    static Group GroupFor(const Group& vehicleGroup, ZELK_AudioCategory category);
    static Group ResolveGroup(const Group& vehicleGroup, const Group& settingsGroup, const Group& categoryGroup);
    static Group OutputBus();
    static bool SetOutputBus(Group hostGroup);  // a group of the host's own mixer; none: the listener
    static void ClearOutputBus();
    static bool SetCategoryVolume(ZELK_AudioCategory category, float volume01);
    static void ClearCategoryVolume(ZELK_AudioCategory category);
    static bool IsCategoryRouted(const Group& categoryGroup, const engine::AudioMixer* mixer);
    static float VolumeToDecibels(float volume01);

    // The blend laws. Without a layer a result is 0.

    static int HighestLayerIndex(const EngineLayers& layers);  // by maxRPM, the first of equals; -1: none
    static float EvaluateLayerGain(const EngineSound* layer, float rpm, bool isHighest);
    static float EvaluateLayerPitch(const EngineSound* layer, float rpm);
    static int PickPair(float rpm, std::span<const float> refs, int& held);  // the lower slot; refs ascend
    static void PairWeights(float rpm, float refLo, float refHi, float& gLo, float& gHi);
    static void LoadWeights(float load, float& wOn, float& wOff);
    static float ResolveReferenceRPM(const EngineSound* layer, bool off);
    static float EvaluateProportionalPitch(const EngineSound* layer, float rpm, bool off = false);
    static std::array<float, 6> ComputeStudioLadderAnchors(float idleRPM, float maxRPM);  // rpm at which to record six layers

    void OnEnable() override;
    void OnStart() override;
    void OnPhysicsStep() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    static constexpr float kAudible = 0.0001f;  // a voice with a higher target volume must play
    static constexpr int kMaxPendingEvents = 12;
    static constexpr std::array<const char*, OneShotPoolSize> DefaultOneShotPoolNames{
        "Engine One Shot 0", "Engine One Shot 1", "Engine One Shot 2", "Engine One Shot 3", "Engine One Shot 4", "Engine One Shot 5"};

    // Where a voice sounds and how far it carries, as any record says it.
    struct Placement {
        engine::Vector3 localPosition;
        float minDistance, maxDistance;
    };
    static Placement PlacementOf(const auto& sound) { return {sound.localPosition, sound.minDistance, sound.maxDistance}; }

    // The two slots that sound under EqualPower.
    struct SoundingPair {
        int lo = 0, hi = 1;
        float gLo = 1, gHi = 0;
        float GainOf(int slot) const { return slot == lo ? gLo : slot == hi ? gHi : 0; }
    };

    // ZELK_Audio.cpp
    void EngineStep();
    void GearboxStep();
    void WheelStep();
    void ExhaustStep();
    void CacheClipNames();
    void CollectSources();
    void ZELK_Events_OnVehicleChangedToVehicle(ZELK_CarController* player);
    engine::AudioSource& NewVoice(const Placement& place, ZELK_AudioCategory category, int basePriority, ZELK_AudioSource::Sound sound);
    engine::AudioSource& NewLoop(Placement place, ZELK_AudioCategory category, const std::string& name, const Clip& clip, bool playNow,
                                 int basePriority = PeripheralPriority);
    engine::AudioSource& NewReusableVoice(Placement place, ZELK_AudioCategory category, const std::string& name, const Clip& clip,
                                          float volume, int basePriority = defaultPriority);
    engine::AudioSource& NewSelfDestroyingVoice(Placement place, ZELK_AudioCategory category, const std::string& name, const Clip& clip,
                                                float volume);
    static std::string NameAt(const std::vector<std::string>& names, int index);

    // ZELK_Audio_EngineSound.cpp
    void ResolveBlendMode();
    void UpdateEngineLoadSample();
    float ResolveEngineLoad();
    float LimiterDuckedLoad();
    float EngineAlive() const;
    void EngineLayersStep();
    void MakeLayerVoices(EngineSound& layer, int index);
    void EngineLegacy();
    void EngineProportional();
    SoundingPair PickSoundingPair(float rpm);
    EngineSound* LayerAt(int slot);
    float ResolveSharedOffVolume(int slot, const SoundingPair& pair, float alive, float rpm);
    void EnsureLayerPlaying(EngineSound& layer, int slot, bool onEngaged, bool offEngaged);
    static void LerpSource(engine::AudioSource* source, float targetVol, float targetPitch);
    static void LerpVolume(engine::AudioSource* source, float targetVol, float rate);
    static void LerpPitch(engine::AudioSource* source, float targetPitch, float rate);

    // ZELK_Audio_Loops.cpp
    void TurboWhine();
    void IntakeRasp();
    void SuperchargerWhine();
    void TransmissionWhine();
    void ReverseWhine();
    void BrakeSqueal();
    void FlatTireFlapping();
    void TailpipeResonance();
    void NitrousHiss(ZELK_OtherAddons& addons);
    void Wind();
    bool MakeStemVoices(auto& sound, const std::string& onName, const std::string& offName);
    static void UpdateStem(engine::AudioSource& source, float volume, float pitch);

    // ZELK_Audio_Events.cpp
    void SeedEventLatches();
    void DetectEvents();
    void DetectBlowOff();
    void DetectGearChange();
    void DetectBacklash();
    void Enqueue(EngineAudioEvent event, float value = 0);
    void DrainEvents();
    void PlayEvent(EngineAudioEvent event, float value);

    // ZELK_Audio_OneShots.cpp
    engine::AudioSource* PlayPooledOneShot(const Clip& clip, float volume, float pitch, Placement place);
    engine::AudioSource& TakePoolVoice();
    void PlayGearSound(const Clips& clips, float pitch);
    void PlayBacklash(float strength);
    void PlayBlowOff(float boost);
    void Starter();
    void Shutdown();
    void BlowOffVoice();
    Clip FirstBlowOffClip() const;
    void ExhaustPops(ZELK_OtherAddons& addons);
    void FadeOutOldestCrash();
    void PlayTireSound(DeflateSound& sound, const std::string& name);

    inline static Group originalOutputBus;  // the mixer's output before the first SetOutputBus
    inline static bool outputBusOverridden = false;
    inline static int warnedUnroutedCategories = 0;  // a bit for each category

    engine::Ref<ZELK_Axle> cachedFrontAxle;
    engine::Ref<ZELK_Engine> cachedEngine;
    engine::Ref<ZELK_Gearbox> cachedGearbox;
    engine::Ref<ZELK_OtherAddons> cachedOtherAddons;

    // What the voices' objects are called: as their clips were at the start
    std::string engineStartName, engineStopName, intakeSoundName, tailpipeSoundName, transmissionOnName, transmissionOffName;
    std::string superchargerOnName, superchargerOffName, turboSoundName, blowSoundName, reverseSoundName, brakeSoundName;
    std::string wheelFlatSoundName, nosSoundName, windSoundName, wheelDeflateSoundName, wheelInflateSoundName;
    std::vector<std::string> engineSoundOnNames, engineSoundOffNames, exhaustFlameSoundNames, crashSoundNames, oneShotPoolNames;

    std::vector<Source> allAudioSources;
    std::vector<bool> audioStatesBeforeDisabling;  // whether the object of each was active
    int priorityBias = 0;

    // EqualPower. A slot is a place in the order of the reference speeds.
    bool useProportionalBlend = false;
    std::vector<int> sortedLayerIndexes;                       // by slot, into engineSounds
    std::vector<float> sortedRefs;                             // by slot, rpm
    int heldPairLo = 0;                                        // slot
    std::vector<int> savedTimeSamplesOn, savedTimeSamplesOff;  // by slot, where a voice was stopped

    // Of the last physics step
    float latchedTorqueLoad = 0, engineOverrun = 0;  // 0..1
    bool hasPoweredAxles = true;

    // Events are found in the physics step, where the drivetrain changes, and played in the next frame.
    std::array<EngineAudioEvent, kMaxPendingEvents> pendingEvents{};
    std::array<float, kMaxPendingEvents> pendingEventData{};
    int pendingEventCount = 0;
    int lastGearState = 0, lastGearForAudio = 0;
    float peakBoostPsiBeforeLift = 0;
    float smoothedBacklashLoad = 0;   // 0..1
    float backlashCooldownTimer = 0;  // s
    bool wasEngineRunning = false, engineStopPending = false, wasExhaustPopping = false;
    bool audioEventLatchesSeeded = false;

    std::array<Source, OneShotPoolSize> oneShotPool;
    int oneShotPoolIndex = 0;  // where the search for a free voice begins
    int pooledOneShotCount = 0;
    std::deque<Source> crashAudioSources;  // the oldest first
    Source wheelBumpSource;
    double nextWheelBumpTime = 0;  // s
};
