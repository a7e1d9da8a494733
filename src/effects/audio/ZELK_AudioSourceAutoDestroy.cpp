/*
 * Polls the source once per frame and removes the whole object when a fade has run out or the
 * sound is over. The fade is tested first, and that test also moves the volume, so it has to run
 * every frame.
 */
#include "effects/audio/ZELK_AudioSourceAutoDestroy.h"

#include "engine/audio/Audio.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Scalar.h"

using namespace engine;

void ZELK_AudioSourceAutoDestroy::OnCreate() {
    source = Host().Get<AudioSource>();
    spawnRealtime = Time::UnscaledNow();
}

void ZELK_AudioSourceAutoDestroy::OnFrame() {
    if (FadeHasEnded() || SoundHasEnded()) World::Destroy(&Host());
}

void ZELK_AudioSourceAutoDestroy::OnDisable() {
    // A disabled object goes as well, except while the program quits.
    if (!quitting) World::Destroy(&Host());
}

void ZELK_AudioSourceAutoDestroy::FadeOutAndDestroy(float seconds) {
    constexpr float kShortestFade = 0.01f;  // s
    // A second call would otherwise start again from a volume already lowered.
    if (fadeOutSecondsLeft >= 0) return;
    // The lower bound also keeps the division by fadeDuration away from 0.
    fadeOutSecondsLeft = fadeDuration = std::max(kShortestFade, seconds);
    fadeStartVolume = source ? source->volume : 0;
    lastFadeRealtime = Time::UnscaledNow();
}

bool ZELK_AudioSourceAutoDestroy::FadeHasEnded() {
    if (fadeOutSecondsLeft < 0) return false;
    fadeOutSecondsLeft -= static_cast<float>(Time::UnscaledNow() - lastFadeRealtime);
    lastFadeRealtime = Time::UnscaledNow();
    // A fade of 2 s from volume 0.8 stands at 0.2 with 0.5 s left.
    if (source) source->volume = fadeStartVolume * Clamp01(fadeOutSecondsLeft / fadeDuration);
    return fadeOutSecondsLeft <= 0;
}

// A source that was never seen playing has the length of its clip in which to begin.
bool ZELK_AudioSourceAutoDestroy::SoundHasEnded() {
    if (!source) return true;
    // A pause must not pass for the end of the sound.
    if (Audio::paused) return false;
    if (source->Playing()) {
        hasPlayed = true;
        return false;
    }
    return hasPlayed || Time::UnscaledNow() - spawnRealtime >= (source->Clip() ? source->Clip()->Length() : 0);
}
