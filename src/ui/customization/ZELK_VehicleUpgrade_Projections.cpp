/*
 * Shows a chosen decal on up to four sides of a vehicle, and neon beneath a single projector
 * object. Each manager turns a material into its index in the list of choices, which is what the
 * loadout stores, and passes the material to a projector that sets it on the engine's decal.
 * Initialize goes the other way, from stored index to material, and falls back to nothing fitted
 * when the list no longer holds the index.
 */
#include "ui/customization/ZELK_VehicleUpgrade_Projections.h"

#include <algorithm>

#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "engine/render/Decal.h"
#include "engine/render/Material.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using DecalManager = ZELK_VehicleUpgrade_DecalManager;
using NeonManager = ZELK_VehicleUpgrade_NeonManager;

namespace {

// By location
constexpr int ZELK_CustomizationLoadout::*kStoredDecals[] = {
    &ZELK_CustomizationLoadout::decalIndexFront, &ZELK_CustomizationLoadout::decalIndexBack, &ZELK_CustomizationLoadout::decalIndexLeft,
    &ZELK_CustomizationLoadout::decalIndexRight};

// -1: it is not among them.
int LastPlaceOf(const std::shared_ptr<Material>& material, const std::vector<std::shared_ptr<Material>>& materials) {
    // Counts back from the end, so the highest index wins among duplicates: in {A, B, A}, A gives
    // 3 - 1 = 2. When nothing matches, find returns rend and the result is 0 - 1 = -1.
    return static_cast<int>(materials.rend() - std::find(materials.rbegin(), materials.rend(), material)) - 1;
}

}

void ZELK_VehicleUpgrade_Projector::Project(std::shared_ptr<Material> material) {
    // Inactive objects are included because the managers switch a projector's object off while it
    // shows nothing.
    if (!projector) projector = Host().FindBelow<Decal>(Inactive::Include);
    if (projector) projector->material = std::move(material);
}

void ZELK_VehicleUpgrade_Projector::DefaultTo(const std::shared_ptr<Material>& material) {
    Decal* const own = Host().Get<Decal>();
    // Replaces only a missing material or one with "Default" in its name, so a material picked by
    // hand stays. Unlike Project, it looks at the object itself and not below it.
    if (own && (!own->material || own->material->name.find("Default") != std::string::npos)) own->material = material;
}

void ZELK_VehicleUpgrade_Decal::Validate() {
    if (const auto settings = ZELK_Settings::Instance()) DefaultTo(settings->defaultDecalMaterial);
}

void ZELK_VehicleUpgrade_Neon::Validate() {
    if (const auto settings = ZELK_Settings::Instance()) DefaultTo(settings->defaultNeonMaterial);
}

// Decals

void DecalManager::Initialize() {
    const ZELK_CustomizationLoadout* const loadout = Loadout();
    if (!loadout) return;
    DisableAll();
    for (int location = 0; location < kLocationCount; ++location) {
        const int index = Checked(loadout->*kStoredDecals[location]);
        if (index != kStock) UpgradeWithoutSave(location, decals[index]);
        // Set again because UpgradeWithoutSave records the last place of the material. With {A, B,
        // A} and a stored 0 it would leave 2. An empty slot also gets its kStock here.
        slots[location].index = index;
    }
}

int DecalManager::Checked(int stored) const {
    if (stored == kStock || Holds(decals, stored)) return stored;
    Log::Warning("ZELK: the saved decal " + std::to_string(stored) + " is no longer in the decal list; that slot is left empty.");
    return kStock;
}

void DecalManager::Upgrade(int location, const std::shared_ptr<Material>& material) {
    UpgradeWithoutSave(location, material);
    Keep();
}

void DecalManager::UpgradeWithoutSave(int location, const std::shared_ptr<Material>& material) {
    if (location < 0 || location >= kLocationCount) return;
    Slot& slot = slots[location];
    // Recorded before the projector is checked, so the choice is stored even for a side that has
    // no projector.
    slot.index = LastPlaceOf(material, decals);
    if (!slot.decal) return;
    slot.decal->Host().SetActive(true);
    slot.decal->SetDecal(material);
}

// The indices go, too: the next choice stores all four, and would bring the deleted ones back.
void DecalManager::Restore() {
    DisableAll();
    for (Slot& slot : slots) slot.index = kStock;
}

void DecalManager::Blank(bool shown) {
    for (const Slot& slot : slots) {
        if (!slot.decal) continue;
        // Without a decal_Null the old material stays and only the object is switched. The slot's
        // index is untouched either way, so blanking does not alter what WriteTo stores.
        if (decal_Null) slot.decal->SetDecal(decal_Null);
        slot.decal->Host().SetActive(shown);
    }
}

void DecalManager::WriteTo(ZELK_CustomizationLoadout& loadout) {
    // One number picks both the field and the slot, so kStoredDecals must keep the order of
    // Location.
    for (int location = 0; location < kLocationCount; ++location) loadout.*kStoredDecals[location] = slots[location].index;
}

// Neon

void NeonManager::Initialize() {
    const ZELK_CustomizationLoadout* const loadout = Loadout();
    if (!loadout) return;
    const int stored = loadout->neonIndex;
    if (stored != kStock && !Holds(neons, stored))
        Log::Warning("ZELK: the saved neon " + std::to_string(stored) + " is no longer in the neon list; no neon is fitted.");
    // An index that is not held becomes neon_Null, which UpgradeWithoutSave treats as no neon and
    // records as kStock.
    UpgradeWithoutSave(Holds(neons, stored) ? neons[stored] : neon_Null);
}

void NeonManager::Upgrade(const std::shared_ptr<Material>& material) {
    UpgradeWithoutSave(material);
    Keep();
}

void NeonManager::UpgradeWithoutSave(const std::shared_ptr<Material>& material) {
    const bool none = !material || material == neon_Null;
    Show(material, !none);
    index = none ? kStock : LastPlaceOf(material, neons);
}

void NeonManager::Show(const std::shared_ptr<Material>& material, bool shown) {
    // Neon() adds the projector object if there is none, so even switching the neon off can create
    // it.
    Neon().SetNeonMaterial(material);
    Neon().Host().SetActive(shown);
}
