// The kinds of sound that have a group and a volume of their own in the mixer.
#pragma once

enum class ZELK_AudioCategory { Engine, Tires, Impacts, Other, Exhaust, Turbo, ExhaustFire };

class ZELK_AudioCategories {
public:
    static constexpr int Count = 7;

    // The name under which the mixer exposes the category's volume; null: there is no such category.
    static constexpr const char* VolumeParameter(ZELK_AudioCategory category) {
        const int index = static_cast<int>(category);
        return index >= 0 && index < Count ? volumeParameters[index] : nullptr;
    }

private:
    static constexpr const char* volumeParameters[Count] = {"ZELK_EngineVolume",     "ZELK_TiresVolume",   "ZELK_ImpactsVolume",
                                                            "ZELK_OtherVolume",      "ZELK_ExhaustVolume", "ZELK_TurboVolume",
                                                            "ZELK_ExhaustFireVolume"};
};
