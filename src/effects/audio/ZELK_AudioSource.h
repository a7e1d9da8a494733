#pragma once

#include <memory>
#include <string>

namespace engine {
class AudioClip;
class AudioGroup;
class AudioSource;
class SceneObject;
}

class ZELK_AudioSource {
public:
    // A source in space, below the parent's child "All Audio Sources". Distances in m, volume 0..1, priority 0..256. Null: no sound.
    static engine::AudioSource* NewAudioSource(std::shared_ptr<engine::AudioGroup> /*group*/, engine::SceneObject& /*parent*/,
                                               std::string /*name*/, float /*minDistance*/, float /*maxDistance*/, float /*volume*/,
                                               std::shared_ptr<engine::AudioClip> /*clip*/, bool /*loop*/, bool /*playNow*/,
                                               bool /*destroyAfterFinished*/, int /*priority*/ = 128) {
        return nullptr;
    }
};
