#pragma once

#include <algorithm>
#include <memory>

#include "effects/audio/ZELK_AudioCategory.h"
#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
class AudioGroup;
struct Collision;
}

// Everything that a vehicle sounds like.
class ZELK_Audio : public ZELK_Component {
public:
    std::shared_ptr<engine::AudioGroup> audioMixer;

    void OnCollision(const engine::Collision&) {}
    void OnCollisionRaw(engine::Vector3 /*worldPoint*/, float /*impulseMagnitude*/) {}
    void DeflateWheel() {}
    void InflateWheel() {}
    void PlayWheelBump(engine::Vector3 /*worldPoint*/, float /*strength*/) {}
    std::shared_ptr<engine::AudioGroup> GroupFor(ZELK_AudioCategory) const { return nullptr; }
    static std::shared_ptr<engine::AudioGroup> GroupFor(std::shared_ptr<engine::AudioGroup>, ZELK_AudioCategory) { return nullptr; }
    float EngineOverrun01() const { return 0; }
    int EffectivePriority(int basePriority) const { return std::clamp(basePriority, 0, 256); }

    // All vehicles, through the mixer of the package
    static bool SetOutputBus(std::shared_ptr<engine::AudioGroup>) { return false; }
    static void ClearOutputBus() {}
    static bool SetCategoryVolume(ZELK_AudioCategory, float /*volume01*/) { return false; }
    static void ClearCategoryVolume(ZELK_AudioCategory) {}
};
