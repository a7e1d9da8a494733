/*
 * Spreads skidmarks over one ZELK_Skidmarks per ground. OnCreate makes them from the templates in
 * the ground settings, in the same order, so a ground index picks the friction entry, the marks
 * and the last result alike. Adding and cleaning both go through MarksOn, which takes care of bad
 * indexes and empty places.
 */
#include "effects/particles/ZELK_SkidmarksManager.h"

#include "effects/particles/ZELK_Skidmarks.h"
#include "engine/physics/PhysicsMaterial.h"
#include "vehicle/settings/ZELK_GroundMaterials.h"

using namespace engine;

void ZELK_SkidmarksManager::OnCreate() {
    const ZELK_GroundMaterials* const grounds = ZELKGroundMaterials();
    if (!grounds) return;
    skidmarks.assign(grounds->frictions.size(), nullptr);
    skidmarksIndexes.assign(grounds->frictions.size(), 0);
    for (std::size_t i = 0; i < skidmarks.size(); ++i) {
        const auto& ground = grounds->frictions[i];
        // The place stays null rather than being left out, or the later grounds would shift to
        // wrong indexes.
        if (!ground.skidmark) continue;
        skidmarks[i] = &World::Instantiate(*ground.skidmark, Vector3());
        SceneObject& object = skidmarks[i]->Host();
        if (ground.groundMaterial) object.name += "_" + ground.groundMaterial->name;
        object.SetParent(&Host());
    }
}

ZELK_Skidmarks* ZELK_SkidmarksManager::MarksOn(int groundIndex) const {
    return groundIndex >= 0 && groundIndex < std::ssize(skidmarks) ? skidmarks[groundIndex].get() : nullptr;
}

int ZELK_SkidmarksManager::AddSkidMark(Vector3 position, Vector3 normal, float intensity, float width, int lastIndex, int groundIndex) {
    ZELK_Skidmarks* const marks = MarksOn(groundIndex);
    if (!marks) return -1;
    // Each ground numbers its own sections, so lastIndex must come from the same ground. A refused
    // section stores -1 here too.
    return skidmarksIndexes[groundIndex] = marks->AddSkidMark(position, normal, intensity, width, lastIndex);
}

void ZELK_SkidmarksManager::CleanSkidmarks() {
    for (int ground = 0; ground < std::ssize(skidmarks); ++ground) CleanSkidmarks(ground);
}

void ZELK_SkidmarksManager::CleanSkidmarks(int groundIndex) {
    if (ZELK_Skidmarks* marks = MarksOn(groundIndex)) marks->Clean();
}
