/*
 * Paints a vehicle's body in one colour and keeps that choice in its customization. The manager
 * hands the colour to the painters in its list and to the spoiler manager; a painter writes it to
 * material copies that belong to its vehicle. Initialize applies the colour of a painted loadout,
 * then reads the default colours that Restore gives back to the painters later.
 */
#include "ui/customization/ZELK_VehicleUpgrade_PaintManager.h"

#include <algorithm>

#include "engine/core/Log.h"
#include "engine/render/Visual.h"
#include "ui/customization/ZELK_Customizer.h"
#include "ui/customization/ZELK_VehicleUpgrade_Accessories.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using Painter = ZELK_VehicleUpgrade_Paint;
using PaintManager = ZELK_VehicleUpgrade_PaintManager;

// Before others can exchange a slot's material for a copy of their own.
void Painter::OnCreate() {
    ZELK_Component::OnCreate();
    FindSlots();
}

void Painter::FindSlots() {
    if (!paintMaterial || !CarController()) return;
    const auto search = [this](Visual& visual) {
        for (int index = 0; index < std::ssize(visual.materials); ++index)
            if (visual.materials[index] == paintMaterial) paintSlots.push_back({&visual, index});
    };
    CarController()->Host().Each<Visual>(search, Inactive::Include);
}

// Searches again, for renderers that have joined since OnCreate. Slots found back then are still
// listed, even if their material has been exchanged in the meantime.
void Painter::TakeOwnMaterials() {
    FindSlots();
    for (const auto& [renderer, index] : paintSlots) {
        if (!renderer || !renderer->OwnMaterial(index)) continue;
        const std::shared_ptr<Material>& own = renderer->materials[index];
        // A slot that both searches found is listed twice, but its material must go in only once.
        if (std::ranges::count(*instanceMaterials, own) == 0) instanceMaterials->push_back(own);
    }
}

void Painter::UpdatePaint(Color color) {
    if (!paintMaterial) {
        Log::Error("Body material is not selected for this painter, disabling this painter!");
        return SetEnabled(false);
    }
    // If no slot was found, the list stays empty and the next call searches again.
    if (instanceMaterials->empty()) TakeOwnMaterials();

    static const Property kRim{"_RimColor"};
    const Property base(id);
    for (const std::shared_ptr<Material>& material : *instanceMaterials) {
        if (material->Has(base)) material->Set(base, color);
        if (material->Has(kRim)) material->Set(kRim, color + kRimLift);
    }
}

void PaintManager::Initialize() {
    const ZELK_CustomizationLoadout* const loadout = paints.empty() ? nullptr : Loadout();
    if (!loadout) return;
    // On the first call defaultColors is still empty, so Restore only copies the loadout's paint
    // to color and repaints nothing.
    if (loadout->IsPainted()) PaintWithoutSave(loadout->paint);
    else Restore();

    // Kept at the same index as the painter. The colours come from the shared material, which
    // painting leaves alone, so they are stock even after the lines above.
    defaultColors.assign(paints.size(), std::nullopt);
    for (std::size_t i = 0; i < paints.size(); ++i)
        if (paints[i] && paints[i]->paintMaterial) defaultColors[i] = paints[i]->paintMaterial->GetColor(Property(paints[i]->id));
}

void PaintManager::PaintWithoutSave(Color newColor) {
    if (paints.empty()) return;
    color = newColor;
    for (const Ref<Painter>& painter : paints)
        if (painter) painter->UpdatePaint(color);
    if (ZELK_Customizer* customizer = Customizer(); customizer && customizer->SpoilerManager()) customizer->SpoilerManager()->Paint(color);
}

void PaintManager::Paint(Color newColor) {
    if (paints.empty()) return;
    PaintWithoutSave(newColor);
    Keep();
}

void PaintManager::Restore() {
    if (const ZELK_CustomizationLoadout* loadout = Loadout()) color = loadout->paint;
    for (std::size_t i = 0; i < std::min(paints.size(), defaultColors.size()); ++i)
        if (paints[i] && defaultColors[i]) paints[i]->UpdatePaint(*defaultColors[i]);
}

void PaintManager::SetUpForAuthoring() {
    GetAllPainters();
    if (paints.empty()) paints = {&Host().AddChild("Paint_1").Add<Painter>()};
}
