#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "effects/audio/ZELK_AudioCategory.h"
#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
class AudioClip;
class AudioGroup;
class AudioMixer;
class AudioSource;
struct Collision;
}

class ZELK_Axle;
class ZELK_Engine;
class ZELK_Gearbox;
class ZELK_OtherAddons;

// All that a vehicle sounds like, but for the skids of its wheels and the pops of its exhaust tips: the engine, mixed from looping
// layers by speed and load; ten more loops that follow the vehicle's state; and one-shots for what happens to it.
class ZELK_Audio : public ZELK_Component {
public:
    using Clip = std::shared_ptr<engine::AudioClip>;
    using Clips = std::vector<Clip>;
    using Group = std::shared_ptr<engine::AudioGroup>;
    using Source = engine::Ref<engine::AudioSource>;

    enum class EngineBlendMode {
        Legacy,     // each layer fades in and out over its own window of rpm
        EqualPower  // the two layers around the rpm are crossfaded at constant power, on the same note
    };
    enum class EngineLoadSource { Throttle, TorqueRatio };
    enum class TransmissionPitchMode { WheelSpeed, GearCoupled };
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

    // In all records below, sources are made at run time and a sound without a clip is silent. localPosition is in m in the module's
    // frame. A sound has its maxVolume (0..1) within minDistance and falls no further beyond maxDistance (m). Pitches are factors.

    // One layer of the engine: a loop under load and one while coasting. The same clip twice says that there is only one recording.
    struct EngineSound {
        Source audioSourceOn;
        Clip audioClipOn;
        Source audioSourceOff;
        Clip audioClipOff;
        engine::Vector3 localPosition{0, 0, 1.5f};
        float minPitch = 0.1f, maxPitch = 1;  // Legacy: at the ends of the window
        float minRPM = 600, maxRPM = 8000;    // Legacy: the window; EqualPower: the limits of the pitch
        float minDistance = 10, maxDistance = 200;
        float maxVolume = 1;
        float referenceRPM = 0;     // at which the on clip was recorded; 0: unknown, which rules out EqualPower
        float referenceRPMOff = 0;  // that of the off clip; 0: the same
    };
    using EngineLayers = std::vector<std::optional<EngineSound>>;  // in any order; a slot may be empty

    // One-shots

    struct EngineStart {
        Source audioSource;
        Clip audioClips;
        engine::Vector3 localPosition{0, 0, 1.5f};
        float minDistance = 5, maxDistance = 65;
        float maxVolume = 1, pitch = 1;
    };
    struct EngineStopSound {
        Source audioSource;
        Clip audioClip;
        engine::Vector3 localPosition{0, 0, 1.5f};
        float minDistance = 5, maxDistance = 65;
        float maxVolume = 0.7f, pitch = 1;
    };
    struct GearboxSound {
        Source audioSource;
        Clips audioClips;
        engine::Vector3 localPosition{0, -0.25f, 0.5f};
        float minDistance = 3, maxDistance = 15;
        float maxVolume = 1;
        Clips downshiftAudioClips;  // none: audioClips
        float downshiftPitch = 0.92f, upshiftPitch = 1.02f;
        Clips backlashAudioClips;
        float backlashMaxVolume = 0.3f;
        float backlashThreshold = 0.35f;  // 0..1, change of the load that makes the drivetrain knock
    };
    struct CrashSound {
        Source audioSource;
        Clips audioClips;
        engine::Vector3 localPosition;  // not used: a crash sounds at its contact
        float minDistance = 10, maxDistance = 100;
        float maxVolume = 1;
    };
    struct ExhaustFlameSound {
        Source audioSource;
        Clips audioClips;
        engine::Vector3 localPosition{0, -0.35f, -1.75f};
        float minDistance = 5, maxDistance = 80;
        float maxVolume = 1;
    };
    struct BlowSound {
        Source audioSource;
        Clips audioClips;
        engine::Vector3 localPosition{0, -0.2f, -1.5f};
        float minDistance = 5, maxDistance = 20;
        float maxVolume = 0.4f;
        Clips flutterClips;                  // none: audioClips
        float flutterBoostThreshold = 0.6f;  // 0..1 of the full boost
        float reopenFadeTime = 0.06f;        // s in which it dies when the throttle opens again; 0: it plays on
    };
    struct DeflateSound {
        Source audioSource;
        Clip audioClips;
        engine::Vector3 localPosition;
        float minDistance = 5, maxDistance = 25;
        float maxVolume = 1;
    };
    using InflateSound = DeflateSound;

    // Loops

    struct TurboSound {
        Source audioSource;
        Clip audioClips;
        engine::Vector3 localPosition{0, 0, 1.5f};
        float minDistance = 3, maxDistance = 100;
        float maxVolume = 0.1f;
        float minPitch = 1, maxPitch = 1;  // without boost, at full boost
    };
    struct IntakeSound {
        Source audioSource;
        Clip audioClip;
        engine::Vector3 localPosition{0, 0.55f, 1.75f};
        float referenceRPM = 4000;                 // of the recording
        float minStartRPM = 1200, fullRPM = 6500;  // it swells between them
        float loadExponent = 1.6f;                 // above 1: heard only under much load
        float minDistance = 8, maxDistance = 90;
        float maxVolume = 0.35f;
    };
    struct SuperchargerSound {
        Source audioSourceOn, audioSourceOff;
        Clip audioClipOn, audioClipOff;  // under load and coasting; the first is enough
        engine::Vector3 localPosition{0, 0.35f, 1.55f};
        float referenceRPM = 4000;  // of the recordings
        float minDistance = 5, maxDistance = 65;
        float maxVolume = 0.28f;
    };
    struct TransmissionSound {
        Source audioSourceOn, audioSourceOff;
        Clip audioClipOn, audioClipOff;  // under load and coasting; the first is enough
        TransmissionPitchMode pitchMode = TransmissionPitchMode::WheelSpeed;
        engine::Vector3 localPosition{0, -0.2f, 0.15f};
        float minPitch = 0.65f, maxPitch = 1.65f;
        float maxPitchSpeed = 240;  // km/h
        float minDistance = 4, maxDistance = 55;
        float maxVolume = 0.15f;
    };
    struct ReverseSound {
        Source audioSource;
        Clip audioClips;
        engine::Vector3 localPosition;
        float minDistance = 5, maxDistance = 60;
        float minPitch = 0.8f, maxPitch = 1;
        float maxVolume = 0.25f;
    };
    struct TailpipeSound {
        Source audioSource;
        Clip audioClip;
        engine::Vector3 localPosition{0, -0.3f, -2.1f};
        float referenceRPM = 3000;  // of the recording
        float minDistance = 8, maxDistance = 110;
        float maxVolume = 0.45f;
        float idlePresence = 0.35f;  // 0..1 of maxVolume, the least that a running engine has
    };
    struct NosSound {
        Source audioSource;
        Clip audioClips;
        engine::Vector3 localPosition{0, 0, -1.5f};
        float minDistance = 5, maxDistance = 70;
        float maxVolume = 1;
    };
    struct WindSound {
        Source audioSource;
        Clip audioClips;
        engine::Vector3 localPosition;
        float minDistance = 5, maxDistance = 50;
        float maxVolume = 0.3f;
    };
    struct BrakeSound {
        Source audioSource;
        Clip audioClips;
        engine::Vector3 localPosition;
        float minDistance = 10, maxDistance = 100;
        float maxVolume = 1;
    };
    struct FlatSound {
        Source audioSource;
        Clip audioClips;
        engine::Vector3 localPosition;
        float minDistance = 5, maxDistance = 50;
        float maxVolume = 1;
    };

    static constexpr int defaultPriority = 128;  // a lower number is more important
    static constexpr int peripheralPriorityOffset = 32, playerPriorityBonus = 32;
    static constexpr int PeripheralPriority = defaultPriority + peripheralPriorityOffset;
    static constexpr float AUDIO_DEADZONE = 0.04f, PITCH_DEADZONE = 0.04f;  // volumes and pitches below count as 0
    static constexpr float WheelBumpInterval = 0.09f;                       // s, at least
    static constexpr int OneShotPoolSize = 6;
    static constexpr float MinCategoryDb = -80;

    Group audioMixer;  // the settings' main group: each sound goes to its category's group; another: all go there; none: to the listener

    EngineBlendMode engineBlendMode = EngineBlendMode::Legacy;  // a wish: see ReloadBlendMode
    EngineLoadSource engineLoadSource = EngineLoadSource::Throttle;
    float engineLoadBlend = 1;     // 0..1, TorqueRatio: share of the torque in the load, beside the throttle
    float limiterLoadDuck = 0;     // 0..1, share of the load that is lost while the rev limiter cuts the fuel
    float offLoadVolumeScale = 1;  // EqualPower: factor of the coasting voices

    float effectVolumeSmoothing = 0;        // 1/s at which turbo, reverse, nitrous, wind, brake and flat tyre follow; 0: at once
    float pitchRandomness = 0;              // 0..1, spread of the pitch of one-shots
    bool normalizeCrashByMass = false;      // a crash is as loud as the change of speed, not as the impulse
    float crashMaxVolumeReference = 20000;  // m/s or N s of a crash at full volume

    EngineLayers engineSounds = EngineLayers(4);
    EngineStart engineStart;
    GearboxSound gearboxSound;
    CrashSound crashSound;
    ReverseSound reverseSound;
    WindSound windSound;
    BrakeSound brakeSound;
    NosSound nosSound;
    TurboSound turboSound;
    ExhaustFlameSound exhaustFlameSound;
    BlowSound blowSound;
    DeflateSound wheelDeflateSound;
    InflateSound wheelInflateSound;
    FlatSound wheelFlatSound;
    EngineStopSound engineStopSound;
    IntakeSound intakeSound;
    TailpipeSound tailpipeSound;
    TransmissionSound transmissionSound;
    SuperchargerSound superchargerSound;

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
