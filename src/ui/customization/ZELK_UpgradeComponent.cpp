/*
 * Gives the managers their way from the vehicle to its customizer and loadout. Everything here
 * goes through Customizer(), which logs a missing one and returns null, and the other methods then
 * skip their work.
 */
#include "ui/customization/ZELK_UpgradeComponent.h"

#include "engine/core/Log.h"
#include "ui/customization/ZELK_Customizer.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

ZELK_Customizer* ZELK_UpgradeComponent::Customizer() {
    ZELK_CarController* const car = CarController();
    ZELK_Customizer* const customizer = car ? car->Customizer() : nullptr;
    if (!customizer) Log::Error("Customizer component couldn't found on the " + (car ? car->Host() : Host().Root()).name + "!");
    return customizer;
}

ZELK_CustomizationLoadout* ZELK_UpgradeComponent::Loadout() {
    ZELK_Customizer* const customizer = Customizer();
    return customizer ? &customizer->GetLoadout() : nullptr;
}

void ZELK_UpgradeComponent::Save() {
    if (ZELK_Customizer* customizer = Customizer()) customizer->Save();
}

void ZELK_UpgradeComponent::Load() {
    if (ZELK_Customizer* customizer = Customizer()) customizer->Load();
}

void ZELK_UpgradeComponent::Refresh(Component* component) {
    if (ZELK_CustomizationLoadout* loadout = Loadout()) loadout->UpdateLoadout(component);
}

void ZELK_UpgradeComponent::Keep() {
    const ZELK_Customizer* const customizer = Customizer();
    // Stops before Refresh and Save, which would each log the same error again.
    if (!customizer) return;
    // Comes first, so that a save finds this manager's latest state in the loadout.
    Refresh(this);
    if (customizer->autoSave) Save();
}
