#pragma once

#include "engine/core/Component.h"

namespace engine {
class AudioSource;
}

// Destroys its object when the source on it has finished. All its times are real ones, whatever the time scale.
class ZELK_AudioSourceAutoDestroy : public engine::Component {
public:
    void FadeOutAndDestroy(float seconds);  // ignored while a fade runs

    void OnCreate() override;
    void OnFrame() override;
    void OnDisable() override;
    void OnQuit() override { quitting = true; }

private:
    bool FadeHasEnded();
    bool SoundHasEnded();

    engine::Ref<engine::AudioSource> source;
    bool hasPlayed = false;
    double spawnRealtime = 0;  // s
    bool quitting = false;
    float fadeOutSecondsLeft = -1;  // negative: no fade
    float fadeStartVolume = 0;      // 0..1
    double lastFadeRealtime = 0;    // s
    float fadeDuration = 0;         // s
};
