// Which group of the mixer a sound goes through, the volumes of the categories, and the way into a host's mixer.
#include <algorithm>
#include <cmath>

#include "effects/audio/ZELK_Audio.h"
#include "engine/audio/AudioMixer.h"
#include "engine/core/Log.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using Category = ZELK_AudioCategory;

namespace {

// The integer value of a category is the index here, so the order has to follow the enum.
constexpr const char* kCategoryNames[ZELK_AudioCategories::Count] = {"Engine",  "Tires", "Impacts",    "Other",
                                                                     "Exhaust", "Turbo", "ExhaustFire"};

}

// The package's mixer is reached through the group that the settings name. Null without settings
// or without that group, so callers have to test the result.
AudioMixer* ZELK_Audio::PackageMixer() {
    const std::shared_ptr<ZELK_Settings> settings = ZELK_Settings::Instance();
    return settings && settings->audioMixer ? &settings->audioMixer->Mixer() : nullptr;
}

// Groups

ZELK_Audio::Group ZELK_Audio::GroupFor(const Group& vehicleGroup, Category category) {
    const std::shared_ptr<ZELK_Settings> settings = ZELK_Settings::Instance();
    if (!settings) return vehicleGroup;

    Group group = settings->GetAudioGroup(category);
    // An empty group falls back in steps: ExhaustFire tries the exhaust group and then the engine
    // group, Exhaust and Turbo go straight to the engine group. Other categories stay empty, and
    // ResolveGroup then keeps the vehicle's group.
    if (!group && category == Category::ExhaustFire) group = settings->exhaustAudioGroup;
    if (!group && (category == Category::Exhaust || category == Category::Turbo || category == Category::ExhaustFire))
        group = settings->engineAudioGroup;
    return ResolveGroup(vehicleGroup, settings->audioMixer, group);
}

// A category's group replaces the vehicle's only where the vehicle uses the very group that the
// settings name. A vehicle with a group of its own, or with none, keeps what it has.
ZELK_Audio::Group ZELK_Audio::ResolveGroup(const Group& vehicleGroup, const Group& settingsGroup, const Group& categoryGroup) {
    return vehicleGroup && vehicleGroup == settingsGroup && categoryGroup ? categoryGroup : vehicleGroup;
}

// Output

ZELK_Audio::Group ZELK_Audio::OutputBus() {
    const AudioMixer* const mixer = PackageMixer();
    return mixer ? mixer->output : nullptr;
}

bool ZELK_Audio::SetOutputBus(Group hostGroup) {
    AudioMixer* const mixer = PackageMixer();
    if (!mixer) {
        Log::Warning("ZELK_Audio.SetOutputBus: no ZELK audio mixer group is assigned in ZELK_Settings, nothing to route.");
        return false;
    }
    // An empty hostGroup passes this test and clears the output, which counts as an override like
    // any other.
    if (hostGroup && &hostGroup->Mixer() == mixer) {
        Log::Warning(
            "ZELK_Audio.SetOutputBus: the supplied group belongs to ZELK's own mixer, which would create a routing cycle. "
            "Pass a group from the host game's mixer instead.");
        return false;
    }
    // Only the first override saves the output. After X is replaced by A and then by B,
    // ClearOutputBus brings back X and not A.
    if (!outputBusOverridden) originalOutputBus = mixer->output;
    outputBusOverridden = true;
    mixer->output = std::move(hostGroup);
    return true;
}

void ZELK_Audio::ClearOutputBus() {
    if (!outputBusOverridden) return;
    if (AudioMixer* const mixer = PackageMixer()) mixer->output = originalOutputBus;
    originalOutputBus = nullptr;
    outputBusOverridden = false;
}

// Volumes

bool ZELK_Audio::SetCategoryVolume(Category category, float volume01) {
    AudioMixer* const mixer = PackageMixer();
    const char* const parameter = ZELK_AudioCategories::VolumeParameter(category);
    if (!mixer || !parameter) return false;
    // A mixer was found through the settings, so the instance can be dereferenced here. The
    // category's own group is asked for, without the fallbacks of GroupFor.
    if (IsCategoryRouted(ZELK_Settings::Instance()->GetAudioGroup(category), mixer))
        return mixer->SetParameter(parameter, VolumeToDecibels(volume01));

    // One bit for each category keeps the warning to once: index 2 gives bit 4, and a later call
    // finds it set.
    const int index = static_cast<int>(category), bit = 1 << index;
    if (!(warnedUnroutedCategories & bit))
        Log::Warning(std::string("ZELK_Audio.SetCategoryVolume: the ") + kCategoryNames[index] +
                     " group in ZELK Settings is empty or not on the ZELK mixer, so its sounds do not play through it and the volume "
                     "was not changed. Open ZELK Settings > Resources > Sound effects and click Use ZELK default groups.");
    warnedUnroutedCategories |= bit;
    return false;
}

void ZELK_Audio::ClearCategoryVolume(Category category) {
    AudioMixer* const mixer = PackageMixer();
    const char* const parameter = ZELK_AudioCategories::VolumeParameter(category);
    if (mixer && parameter) mixer->ClearParameter(parameter);
}

bool ZELK_Audio::IsCategoryRouted(const Group& categoryGroup, const AudioMixer* mixer) {
    return categoryGroup && &categoryGroup->Mixer() == mixer;
}

// Full volume gives 0 dB, 0.5 about -6 dB before the lower limit applies. Values above 1 count as
// 1. Zero and below skip the logarithm, which has no finite value there, and give MinCategoryDb.
float ZELK_Audio::VolumeToDecibels(float volume01) {
    return volume01 > 0 ? std::max(20 * std::log10(std::min(volume01, 1.0f)), MinCategoryDb) : MinCategoryDb;
}
