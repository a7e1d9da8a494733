// The audio module of a vehicle: the clips of its kind of engine, and the balance between all its sounds.
#include <algorithm>

#include "content/sound/EngineSounds.h"
#include "content/sound/LoopSounds.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/vehicles/VehicleSpec.h"
#include "effects/audio/ZELK_Audio.h"
#include "engine/math/Scalar.h"

using namespace engine;

namespace {

void AddEngineClips(ZELK_Audio& audio, const content::VehicleSpec& spec) {
    const content::EngineClips& clips = content::ClipsOf(spec.engine.kind);
    auto layer = audio.engineSounds.begin();
    for (const content::EngineClips::Layer& recording : {clips.low, clips.medium, clips.high, clips.idle}) {
        (*layer)->audioClipOn = recording.on;
        (*layer)->audioClipOff = recording.off;
        ++layer;
    }
    audio.engineStart.audioClips = clips.start;
    audio.engineStopSound.audioClip = clips.stop;
    audio.tailpipeSound.audioClip = clips.tailpipe;
    audio.tailpipeSound.referenceRPM = clips.tailpipeRPM;
    audio.intakeSound.audioClip = clips.intake;
    audio.intakeSound.referenceRPM = clips.intakeRPM;
    audio.intakeSound.minStartRPM = 2 * spec.engine.idleRPM;
    audio.intakeSound.fullRPM = spec.engine.redLineRPM;
    if (spec.engine.kind == content::EngineKind::V8) audio.superchargerSound.audioClipOn = content::SuperchargerWhine();
}

// m, with all that stands behind a cab
float LengthOf(const content::VehicleSpec& spec) {
    float front = 0, rear = 0;
    for (const content::HullBox& box : spec.hull) {
        front = std::max(front, box.center.z + box.size.z / 2);
        rear = std::min(rear, box.center.z - box.size.z / 2);
    }
    return front - rear;
}

// As heard from the chase camera, which stands further back from a long vehicle.
void Balance(ZELK_Audio& audio, const content::VehicleSpec& spec) {
    constexpr float kEngineToCamera = 2.1f;  // lengths of the vehicle, about
    const auto reachCamera = [distance = kEngineToCamera * LengthOf(spec)](auto& sound) {
        sound.minDistance = std::max(sound.minDistance, distance);
    };
    const float shrill = Fraction(2600, 7400, spec.engine.redLineRPM);  // 0..1: the ear is dull for the low notes of a slow engine
    for (std::optional<ZELK_Audio::EngineSound>& layer : audio.engineSounds) {
        layer->maxVolume = Mix(1, 0.8f, shrill);
        reachCamera(*layer);
    }
    audio.offLoadVolumeScale = 0.4f;  // the coasting clips are as loud as those under load
    audio.engineStart.maxVolume = 0.9f;
    audio.tailpipeSound.maxVolume = 0.5f;
    reachCamera(audio.tailpipeSound);
    audio.tailpipeSound.idlePresence = 0.3f;
    audio.intakeSound.maxVolume = 0.45f;
    reachCamera(audio.intakeSound);
    audio.superchargerSound.maxVolume = 0.2f;
    audio.turboSound.maxVolume = 0.22f;
    reachCamera(audio.turboSound);
    audio.blowSound.maxVolume = 0.6f;
    audio.nosSound.maxVolume = 0.45f;
    audio.gearboxSound.maxVolume = 1;
    reachCamera(audio.gearboxSound);
    audio.transmissionSound.maxVolume = 0.08f;
    audio.reverseSound.maxVolume = 0.9f;
    reachCamera(audio.reverseSound);
    audio.brakeSound.maxVolume = 0.25f;
    audio.wheelFlatSound.maxVolume = 0.6f;
    audio.windSound.maxVolume = 0.5f;
}

}

void content::AddSound(SceneObject& root, const VehicleSpec& spec) {
    auto& audio = root.AddChild("Audio").Add<ZELK_Audio>();
    audio.SetUpForAuthoring();
    AddEngineClips(audio, spec);
    audio.transmissionSound.audioClipOn = TransmissionWhine();
    Balance(audio, spec);
}
