/*
 * Turns a vehicle's stored changes into JSON and back, and lets a manager write its own part of
 * the record when a component is handed over.
 */
#include "ui/customization/ZELK_CustomizationLoadout.h"

#include "engine/core/Json.h"
#include "ui/customization/ZELK_UpgradeComponent.h"

using namespace engine;

void ZELK_CustomizationLoadout::UpdateLoadout(Component* component) {
    if (auto* manager = dynamic_cast<ZELK_UpgradeComponent*>(component)) manager->WriteTo(*this);
}

std::string ZELK_CustomizationLoadout::ToJson() const { return Json::Write(*this); }

std::optional<ZELK_CustomizationLoadout> ZELK_CustomizationLoadout::FromJson(std::string_view text) {
    constexpr float kBrightest = 4;  // a colour far beyond white would overflow in the lighting
    std::optional<ZELK_CustomizationLoadout> loadout = Json::Read<ZELK_CustomizationLoadout>(text);
    // Clamping runs per channel from 0 to 4, so the unpainted mark (1, 1, 1, 0) passes unchanged.
    if (loadout)
        for (Color* color : {&loadout->paint, &loadout->customizationData->headlightColor, &loadout->customizationData->wheelSmokeColor})
            *color = glm::clamp(*color, 0.0f, kBrightest);
    return loadout;
}
