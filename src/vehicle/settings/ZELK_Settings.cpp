/*
 * Fetches the shipped settings and answers two lookups on them: the behaviour preset in force, and
 * the audio group for a kind of sound.
 */
#include "vehicle/settings/ZELK_Settings.h"

#include "engine/core/Assets.h"

std::shared_ptr<ZELK_Settings> ZELK_Settings::Instance() { return engine::Assets::Load<ZELK_Settings>("ZELK_Settings"); }

const ZELK_Settings::BehaviorType* ZELK_Settings::SelectedBehaviorType() const {
    // With three presets an index of 3 or -1 selects none, and neither does any index in an empty
    // list. The pointer returned leads into the list, so it holds only until the list changes.
    const bool selected = overrideBehavior && behaviorSelectedIndex >= 0 && behaviorSelectedIndex < std::ssize(behaviorTypes);
    return selected ? &behaviorTypes[behaviorSelectedIndex] : nullptr;
}

std::shared_ptr<engine::AudioGroup> ZELK_Settings::GetAudioGroup(ZELK_AudioCategory category) const {
    switch (category) {
        case ZELK_AudioCategory::Engine: return engineAudioGroup;
        case ZELK_AudioCategory::Tires: return tiresAudioGroup;
        case ZELK_AudioCategory::Impacts: return impactsAudioGroup;
        case ZELK_AudioCategory::Other: return otherAudioGroup;
        case ZELK_AudioCategory::Exhaust: return exhaustAudioGroup;
        case ZELK_AudioCategory::Turbo: return turboAudioGroup;
        case ZELK_AudioCategory::ExhaustFire: return exhaustFireAudioGroup;
    }
    return nullptr;
}
