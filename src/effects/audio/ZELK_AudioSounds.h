#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "engine/core/Ref.h"
#include "engine/math/Vector.h"

namespace engine {
class AudioClip;
class AudioGroup;
class AudioSource;
}

// What a vehicle sounds with: the recordings, where they sound, how loud and at which pitch. Content authors it.
struct ZELK_AudioSounds {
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
};
