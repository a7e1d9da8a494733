/*
 * Gives each sound a scene object of its own, so that one host can carry many sources with
 * separate settings and filters. The two overloads with long argument lists just pack them into a
 * Sound; the overload that takes a Sound does the work: it makes the object, fills in the source,
 * and then starts it or arranges its removal. The filter methods add their component to the object
 * of a source that was made before. Nothing is remembered here between calls.
 */
#include "effects/audio/ZELK_AudioSource.h"

#include <algorithm>

#include "effects/audio/ZELK_AudioSourceAutoDestroy.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/HighPassFilter.h"
#include "engine/audio/LowPassFilter.h"
#include "engine/core/Layers.h"
#include "engine/core/World.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

constexpr const char* kContainerName = "All Audio Sources";
constexpr float kDopplerLevel = 0.5f;
constexpr float kRadius = 2;  // m: an engine or a tyre is no point to those who sit between them

// Yields 0 unless `go` sits under a car controller and the settings both switch layers on and name
// one. A negative result of the search becomes 0 too, so the layer is never below 0.
int LayerBelow(const SceneObject& go) {
    if (!go.FindAbove<ZELK_CarController>()) return 0;
    const ZELK_Settings& settings = ZELK_Services::ZELKSettings();
    return settings.setLayers && !settings.ZELKLayer.empty() ? std::max(Layers::Find(settings.ZELKLayer), 0) : 0;
}

SceneObject& NewSourceObject(SceneObject& go, std::string name) {
    const int layer = LayerBelow(go);
    SceneObject* container = go.FindChild(kContainerName);
    // The first sound of a host makes the container, and later ones find it by its name. The
    // container keeps the layer of that first call, while each new object gets the layer as it is
    // now.
    if (!container) {
        container = &go.AddChild(kContainerName);
        container->layer = layer;
    }
    SceneObject& object = container->AddChild(std::move(name));
    object.layer = layer;
    object.SetPosition(go.Position());
    object.SetRotation(go.Rotation());
    return object;
}

}

AudioSource& ZELK_AudioSource::NewAudioSource(SceneObject& go, Sound sound) {
    SceneObject& object = NewSourceObject(go, std::move(sound.name));
    auto& source = object.Add<AudioSource>();
    source.group = std::move(sound.group);
    SetDistances(source, sound.minDistance, sound.maxDistance);
    source.volume = sound.volume;
    source.SetClip(std::move(sound.clip));
    source.loop = sound.loop;
    source.dopplerLevel = kDopplerLevel;
    source.radius = kRadius;
    // Out-of-range values are pulled to the nearest end: 300 becomes 256 and -5 becomes 0.
    source.priority = std::clamp(sound.priority, 0, kLowestPriority);
    source.playOnEnable = sound.playNow;
    // Play comes after the settings, or the sound would begin without its clip, volume and
    // distances.
    if (sound.playNow) source.Play();

    // The source is asked for the clip because sound.clip was moved away above. Without a clip
    // there is no end to wait for, so the object is given up at once.
    if (sound.destroyAfterFinished && source.Clip()) object.Add<ZELK_AudioSourceAutoDestroy>();
    else if (sound.destroyAfterFinished) World::Destroy(&object);
    return source;
}

AudioSource& ZELK_AudioSource::NewAudioSource(std::shared_ptr<AudioGroup> audioMixer, SceneObject& go, std::string audioName,
                                              float minDistance, float maxDistance, float volume, std::shared_ptr<AudioClip> audioClip,
                                              bool loop, bool playNow, bool destroyAfterFinished, int priority) {
    return NewAudioSource(go, {.name = std::move(audioName),
                               .clip = std::move(audioClip),
                               .group = std::move(audioMixer),
                               .minDistance = minDistance,
                               .maxDistance = maxDistance,
                               .volume = volume,
                               .loop = loop,
                               .playNow = playNow,
                               .destroyAfterFinished = destroyAfterFinished,
                               .priority = priority});
}

AudioSource& ZELK_AudioSource::NewAudioSource(SceneObject& go, std::string audioName, float minDistance, float maxDistance, float volume,
                                              std::shared_ptr<AudioClip> audioClip, bool loop, bool playNow, bool destroyAfterFinished,
                                              int priority) {
    return NewAudioSource(nullptr, go, std::move(audioName), minDistance, maxDistance, volume, std::move(audioClip), loop, playNow,
                          destroyAfterFinished, priority);
}

void ZELK_AudioSource::NewHighPassFilter(AudioSource* source, float freq, int level) {
    if (!source) return;
    auto& filter = source->Host().Add<HighPassFilter>();
    filter.cutoff = freq;
    filter.resonance = static_cast<float>(level);
}

void ZELK_AudioSource::NewLowPassFilter(AudioSource* source, float freq) {
    if (source) source->Host().Add<LowPassFilter>().cutoff = freq;
}

void ZELK_AudioSource::SetDistances(AudioSource& source, float minDistance, float maxDistance) {
    source.minDistance = minDistance;
    source.maxDistance = maxDistance;
    // One distance other than 0 is enough: 0 and 50 place the source in space, 0 and 0 do not.
    source.spatial = minDistance != 0 || maxDistance != 0;
}
