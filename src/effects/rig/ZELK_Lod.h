#pragma once

#include <vector>

#include "vehicle/base/ZELK_Component.h"

namespace engine {
class DetailLevels;
}

class ZELK_WheelCollider;

// How the effects of a vehicle are switched that a level of detail can switch off.
struct ZELK_EffectSwitches {
    struct Wheel {
        engine::Ref<ZELK_WheelCollider> collider;
        bool alignWheels, drawSkid;
    };
    struct Module {
        engine::Ref<engine::Component> component;
        bool enabled;
        int offFromLevel;
    };

    int level = 0;  // at which they were noted
    std::vector<Wheel> wheels;
    std::vector<Module> modules;

    void Apply(int newLevel) const;  // what was off stays off
};

// Makes a far vehicle cheap. From level 1 on it has no particles, exhaust, skidmarks or wheel blur, and its wheels stand still;
// from level 2 on it is silent. What was off when the vehicle was created stays off. The player's vehicle keeps its finest meshes.
class ZELK_Lod : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = 10;

    bool forceToFirstLevel = false;   // level 0 at any distance
    bool forceToLatestLevel = false;  // level 3, unless the first is forced
    float lodFactor = 0.8f;           // 0.1..1: level 0 reaches 25..75 m

    // State
    int currentLODLevel = 0;  // 0..3

    float LODFactor() const;  // 0.5..1.5, on the distances at which the levels end
    int GetLODLevel();        // by the distance of the main camera; 0 without one
    void ForceVisualLOD(bool force);
    void LODLevelChanged();

    // For who forces a level for a while: afterwards all is as the player had switched it, unless the distance has changed the level.
    ZELK_EffectSwitches Switches() const;
    void RestoreSwitches(const ZELK_EffectSwitches& noted);

    void Reload() override;
    void OnCreate() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    ZELK_EffectSwitches authored;
    std::vector<engine::Ref<engine::DetailLevels>> lodGroups;
    bool lodGroupsForced = false;
    bool lodGroupsSkipped = false;  // one was switched off when the others were forced or released
    int currentLODLevel_Old = 0;
};
