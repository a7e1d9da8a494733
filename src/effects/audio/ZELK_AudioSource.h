#pragma once

#include <memory>
#include <string>

namespace engine {
class AudioClip;
class AudioGroup;
class AudioSource;
class SceneObject;
}

// Makes audio sources, all in the same way.
class ZELK_AudioSource {
public:
    static constexpr int kLowestPriority = 256;  // 0 is the most important

    struct Sound {
        std::string name;
        std::shared_ptr<engine::AudioClip> clip;
        std::shared_ptr<engine::AudioGroup> group;  // none: it plays straight to the listener
        float minDistance = 0, maxDistance = 0;     // m; both 0: heard the same everywhere
        float volume = 1;                           // 0..1
        bool loop = false, playNow = false, destroyAfterFinished = false;
        int priority = 128;
    };

    // A source on a new object below the child "All Audio Sources" of `go`
    static engine::AudioSource& NewAudioSource(engine::SceneObject& go, Sound sound);

    // The same for hosts
    static engine::AudioSource& NewAudioSource(std::shared_ptr<engine::AudioGroup> audioMixer, engine::SceneObject& go,
                                               std::string audioName, float minDistance, float maxDistance, float volume,
                                               std::shared_ptr<engine::AudioClip> audioClip, bool loop, bool playNow,
                                               bool destroyAfterFinished, int priority = 128);
    static engine::AudioSource& NewAudioSource(engine::SceneObject& go, std::string audioName, float minDistance, float maxDistance,
                                               float volume, std::shared_ptr<engine::AudioClip> audioClip, bool loop, bool playNow,
                                               bool destroyAfterFinished, int priority = 128);

    static void NewHighPassFilter(engine::AudioSource* source, float freq, int level);  // Hz, resonance
    static void NewLowPassFilter(engine::AudioSource* source, float freq);              // Hz

    static void SetDistances(engine::AudioSource& source, float minDistance, float maxDistance);  // m, both 0: not in space
};
