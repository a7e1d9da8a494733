/*
 * Fits a spoiler and a siren by switching scene objects on and off, and paints the spoilers. In
 * both managers Initialize takes the saved index from the loadout, while Upgrade checks an index,
 * shows the part and then keeps the choice. An index is either kStock, for none, or a place in the
 * list that holds a part, and this is checked before ShowOnly. Restore goes back to none without
 * touching the loadout.
 */
#include "ui/customization/ZELK_VehicleUpgrade_Accessories.h"

#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "engine/render/MeshVisual.h"

using namespace engine;
using Spoiler = ZELK_VehicleUpgrade_Spoiler;
using SpoilerManager = ZELK_VehicleUpgrade_SpoilerManager;
using SirenManager = ZELK_VehicleUpgrade_SirenManager;

namespace {

template <class Accessory>
void ShowEach(const std::vector<Ref<Accessory>>& accessories, bool shown) {
    for (const Ref<Accessory>& accessory : accessories)
        if (accessory) accessory->Host().SetActive(shown);
}

// The index must be kStock or a filled place, as it is not checked here. Hiding all first means
// that the former part need not be known.
template <class Accessory>
void ShowOnly(const std::vector<Ref<Accessory>>& accessories, int index) {
    ShowEach(accessories, false);
    if (index != ZELK_UpgradeComponent::kStock) accessories[index]->Host().SetActive(true);
}

}

// Spoilers

void Spoiler::UpdatePaint(Color color) {
    if (index < 0) return;
    if (!bodyRenderer) return Log::Error("Body renderer of this spoiler is not selected!");
    // Taken before the slot's own material is asked for, and only when none is held: a second coat
    // would otherwise store the painted material as stock.
    if (!stockMaterial && index < std::ssize(bodyRenderer->materials)) stockMaterial = bodyRenderer->materials[index];
    Material* const material = bodyRenderer->OwnMaterial(index);
    // The configured property comes first and "_Color" is the fallback; only the first that the
    // material has is set.
    for (const Property property : {Property(id), Property("_Color")})
        if (material && material->Has(property)) return material->Set(property, color);
}

void Spoiler::RemovePaint() {
    // The exchange empties stockMaterial, so the next paint stores the stock one afresh.
    if (stockMaterial && bodyRenderer) bodyRenderer->materials.at(index) = std::exchange(stockMaterial, nullptr);
}

void Spoiler::SetUpForAuthoring() { bodyRenderer = Host().FindBelow<MeshVisual>(Inactive::Include); }

void SpoilerManager::Initialize() {
    // Without spoilers the loadout is not asked for, so a missing customizer logs nothing here.
    const ZELK_CustomizationLoadout* const loadout = spoilers.empty() ? nullptr : Loadout();
    if (!loadout) return;
    spoilerIndex = loadout->spoiler;
    // A saved 4 on a vehicle with three spoilers ends as kStock. This changes spoilerIndex, not
    // the loadout.
    if (spoilerIndex != kStock && !Holds(spoilers, spoilerIndex)) {
        Log::Warning("ZELK: the saved spoiler " + std::to_string(spoilerIndex) +
                     " no longer exists on this vehicle; no spoiler is fitted.");
        spoilerIndex = kStock;
    }
    ShowOnly(spoilers, spoilerIndex);
    // Comes after spoilerIndex is set, because Paint does nothing while that is kStock.
    if (loadout->IsPainted()) Paint(loadout->paint);
}

void SpoilerManager::Upgrade(int index) {
    if (UpgradeWithoutSave(index)) Keep();
}

bool SpoilerManager::UpgradeWithoutSave(int index) {
    if (spoilers.empty()) return false;
    // kStock passes, as it is how a spoiler is taken off. On a refused index the present one
    // stays.
    if (index != kStock && !Holds(spoilers, index)) {
        Log::Error("ZELK: this vehicle has no spoiler " + std::to_string(index) + ".");
        return false;
    }
    spoilerIndex = index;
    ShowOnly(spoilers, index);
    if (index == kStock || !spoilers[index]->bodyRenderer) return true;
    if (const ZELK_CustomizationLoadout* loadout = Loadout(); loadout && loadout->IsPainted()) spoilers[index]->UpdatePaint(loadout->paint);
    return true;
}

void SpoilerManager::Paint(Color color) {
    if (spoilerIndex == kStock || !paintSpoilers) return;
    for (const Ref<Spoiler>& spoiler : spoilers)
        if (spoiler) spoiler->UpdatePaint(color);
}

void SpoilerManager::Restore() {
    spoilerIndex = kStock;
    DisableAll();
    // Hidden ones too, because Paint colours the whole list.
    for (const Ref<Spoiler>& spoiler : spoilers)
        if (spoiler) spoiler->RemovePaint();
}

void SpoilerManager::DisableAll() { ShowEach(spoilers, false); }
void SpoilerManager::EnableAll() { ShowEach(spoilers, true); }

// Sirens

void SirenManager::Initialize() {
    const ZELK_CustomizationLoadout* const loadout = Loadout();
    if (!loadout) return;
    sirenIndex = loadout->siren;
    if (sirenIndex != kStock && !Holds(sirens, sirenIndex)) {
        Log::Warning("ZELK: the saved siren " + std::to_string(sirenIndex) + " no longer exists on this vehicle; no siren is fitted.");
        sirenIndex = kStock;
    }
    // Sirens take no paint, so showing the right one completes the setup.
    ShowOnly(sirens, sirenIndex);
}

void SirenManager::Upgrade(int index) {
    if (UpgradeWithoutSave(index)) Keep();
}

bool SirenManager::UpgradeWithoutSave(int index) {
    if (sirens.empty()) return false;
    if (index != kStock && !Holds(sirens, index)) {
        Log::Error("ZELK: siren index " + std::to_string(index) + " does not exist on this vehicle.");
        return false;
    }
    sirenIndex = index;
    ShowOnly(sirens, index);
    return true;
}

void SirenManager::Restore() {
    sirenIndex = kStock;
    DisableAll();
}

void SirenManager::DisableAll() { ShowEach(sirens, false); }
void SirenManager::EnableAll() { ShowEach(sirens, true); }
