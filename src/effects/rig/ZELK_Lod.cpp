/*
 * Turns the distance between the vehicle and the main camera into a level from 0 to 3 and switches
 * effects by it. Creation notes how each effect was switched, and every later level is combined
 * with that note, so an effect that was off is not turned on. The frame update writes the switches
 * only when the level changes. Separately, it forces the mesh groups to their finest level while
 * the vehicle is the player's.
 */
#include "effects/rig/ZELK_Lod.h"

#include <algorithm>

#include "effects/audio/ZELK_Audio.h"
#include "effects/particles/ZELK_Exhaust.h"
#include "effects/particles/ZELK_Particles.h"
#include "effects/rig/ZELK_WheelBlur.h"
#include "engine/render/Camera.h"
#include "engine/render/DetailLevels.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

constexpr float kLevelEnds[]{50, 60, 75};  // m at a factor of 1
constexpr int kBareLevel = 1, kSilentLevel = 2, kLatestLevel = std::size(kLevelEnds);

}

// The setting's place in its range plus a half: 0.55 lies halfway, so the factor is 1 and the
// levels end at 50, 60 and 75 m.
float ZELK_Lod::LODFactor() const { return Fraction(0.1f, 1, lodFactor) + 0.5f; }

int ZELK_Lod::GetLODLevel() {
    const Camera* const camera = ZELKSceneManager().activeMainCamera.get();
    if (!camera) return 0;
    const float distance = glm::distance(Host().Position(), camera->Host().Position()), factor = LODFactor();
    // Counts the ends already reached: at a factor of 1, 65 m is past 50 and 60, which gives level
    // 2.
    return static_cast<int>(std::ranges::count_if(kLevelEnds, [&](float end) { return distance >= end * factor; }));
}

void ZELK_Lod::OnCreate() {
    ZELK_Component::OnCreate();
    currentLODLevel = currentLODLevel_Old = 0;
    authored = {};
    lodGroups.clear();
    ZELK_CarController* const car = CarController();
    if (!car) return;

    for (const Ref<ZELK_WheelCollider>& wheel : car->AllWheelColliders())
        if (wheel) authored.wheels.push_back({wheel, wheel->alignWheels, wheel->drawSkid});

    const auto manage = [this](Component* module, int offFromLevel) {
        if (module) authored.modules.push_back({module, module->Enabled(), offFromLevel});
    };
    manage(car->Audio(), kSilentLevel);
    manage(car->Particles(), kBareLevel);
    car->Host().Each<ZELK_Exhaust>([&](ZELK_Exhaust& exhaust) { manage(&exhaust, kBareLevel); }, Inactive::Include);
    if (ZELK_OtherAddons* addons = car->OtherAddonsManager()) manage(addons->WheelBlur(), kBareLevel);
    car->Host().Each<DetailLevels>([this](DetailLevels& group) { lodGroups.emplace_back(&group); }, Inactive::Include);
}

void ZELK_Lod::OnFrame() {
    const bool isPlayer = ZELKSceneManager().activePlayerVehicle == CarController();
    // An inactive group takes no setting, so this is tried again in each frame until none is
    // skipped.
    if (lodGroupsForced != isPlayer || lodGroupsSkipped) ForceVisualLOD(isPlayer);

    currentLODLevel = forceToFirstLevel ? 0 : forceToLatestLevel ? kLatestLevel : GetLODLevel();
    if (currentLODLevel != currentLODLevel_Old) LODLevelChanged();
    currentLODLevel_Old = currentLODLevel;
}

void ZELK_Lod::ForceVisualLOD(bool force) {
    constexpr int kFinest = 0, kByDistance = -1;
    lodGroupsForced = force;
    lodGroupsSkipped = false;
    for (const Ref<DetailLevels>& group : lodGroups) {
        if (!group) continue;
        if (group->ActiveAndEnabled()) group->forced = force ? kFinest : kByDistance;
        else lodGroupsSkipped = true;
    }
}

void ZELK_Lod::LODLevelChanged() { authored.Apply(currentLODLevel); }

void ZELK_EffectSwitches::Apply(int newLevel) const {
    const bool full = newLevel < kBareLevel;
    for (const Wheel& wheel : wheels) {
        if (!wheel.collider) continue;
        wheel.collider->alignWheels = full && wheel.alignWheels;
        wheel.collider->drawSkid = full && wheel.drawSkid;
    }
    for (const Module& module : modules)
        if (module.component) module.component->SetEnabled(newLevel < module.offFromLevel && module.enabled);
}

ZELK_EffectSwitches ZELK_Lod::Switches() const {
    // The copy keeps offFromLevel, while its states are replaced by the present ones; authored
    // itself stays as noted at creation.
    ZELK_EffectSwitches now = authored;
    now.level = currentLODLevel_Old;
    for (ZELK_EffectSwitches::Wheel& wheel : now.wheels)
        if (wheel.collider) wheel = {wheel.collider, wheel.collider->alignWheels, wheel.collider->drawSkid};
    for (ZELK_EffectSwitches::Module& module : now.modules)
        if (module.component) module.enabled = module.component->Enabled();
    return now;
}

void ZELK_Lod::RestoreSwitches(const ZELK_EffectSwitches& noted) {
    // Level 0 masks nothing, so each switch gets exactly its noted state, even one that was off
    // because of its level. With both levels set below, the next frame applies a level only if it
    // differs from the noted one.
    noted.Apply(0);
    currentLODLevel = currentLODLevel_Old = noted.level;
}

void ZELK_Lod::Reload() {
    currentLODLevel = currentLODLevel_Old = 0;
    LODLevelChanged();
}

void ZELK_Lod::OnDisable() {
    // Once this is disabled, no frame update would release the groups.
    if (lodGroupsForced) ForceVisualLOD(false);
    ZELK_Component::OnDisable();
}
