/*
 * Fills a vehicle's settings with a tree of mixer groups and a default set of clips. AddSounds is
 * the way in: it builds the mixer, copies the engine clips for an inline four, then assigns the
 * wind, tyre, impact and other clips one by one. The engine clips are shared through ClipsOf,
 * while the Make functions called here create new clips on every call.
 */
#include "content/sound/Sounds.h"

#include "content/sound/EngineSounds.h"
#include "content/sound/ImpactSounds.h"
#include "content/sound/LoopSounds.h"
#include "content/sound/TireSounds.h"
#include "effects/audio/ZELK_AudioTimeScale.h"
#include "engine/audio/AudioMixer.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

// A main group that follows the time scale, and below it a group with a volume for each category.
void AddMixer(ZELK_Settings& settings) {
    const auto mixer = std::make_shared<AudioMixer>();
    // This group must exist before groupOf is called, since it becomes the parent of every
    // category's group.
    settings.audioMixer = mixer->AddGroup();
    mixer->Expose(ZELK_AudioTimeScale::PITCH_PARAM, *settings.audioMixer, AudioMixer::Quantity::Pitch, 1);
    mixer->Expose(ZELK_AudioTimeScale::VOLUME_PARAM, *settings.audioMixer, AudioMixer::Quantity::Volume, 0);

    // Exposes each group's volume under the parameter name that belongs to its category, so that
    // the categories can be set apart from each other.
    const auto groupOf = [&](ZELK_AudioCategory category) {
        const std::shared_ptr<AudioGroup> group = mixer->AddGroup(settings.audioMixer.get());
        mixer->Expose(ZELK_AudioCategories::VolumeParameter(category), *group, AudioMixer::Quantity::Volume, 0);
        return group;
    };
    settings.engineAudioGroup = groupOf(ZELK_AudioCategory::Engine);
    settings.tiresAudioGroup = groupOf(ZELK_AudioCategory::Tires);
    settings.impactsAudioGroup = groupOf(ZELK_AudioCategory::Impacts);
    settings.otherAudioGroup = groupOf(ZELK_AudioCategory::Other);
    settings.exhaustAudioGroup = groupOf(ZELK_AudioCategory::Exhaust);
    settings.turboAudioGroup = groupOf(ZELK_AudioCategory::Turbo);
    settings.exhaustFireAudioGroup = groupOf(ZELK_AudioCategory::ExhaustFire);
}

// Copies shared pointers, not samples. The tailpipe, intake and stop clips are not passed on here.
void AddEngineClips(ZELK_Settings& settings, const content::EngineClips& clips) {
    settings.engineLowClipOn = clips.low.on;
    settings.engineLowClipOff = clips.low.off;
    settings.engineMedClipOn = clips.medium.on;
    settings.engineMedClipOff = clips.medium.off;
    settings.engineHighClipOn = clips.high.on;
    settings.engineHighClipOff = clips.high.off;
    settings.engineIdleClipOn = clips.idle.on;
    settings.engineIdleClipOff = clips.idle.off;
    settings.engineStartClip = clips.start;
}

}

void content::AddSounds(ZELK_Settings& settings) {
    AddMixer(settings);
    AddEngineClips(settings, ClipsOf(EngineKind::InlineFour));

    settings.windClip = MakeWind();
    settings.NOSClip = MakeNitrousHiss();
    settings.turboClip = MakeTurboWhistle();
    settings.reversingClip = MakeReverseWhine();
    settings.brakeClip = MakeBrakeSqueal();

    settings.bumpClip = MakeBump();
    settings.wheelDeflateClip = MakeDeflation();
    settings.wheelInflateClip = MakeInflation();
    settings.wheelFlatClip = MakeFlatTire();

    settings.gearClips = MakeGearChanges();
    settings.crashClips = MakeCrashes();
    settings.exhaustFlameClips = MakeExhaustPops();
    // These are the takes of air escaping past a fluttering valve; the bang of a tyre is in
    // wheelDeflateClip.
    settings.blowoutClip = MakeBlowOffs();
    settings.indicatorClip = MakeIndicatorTick();
}
