/*
 * Fetches the asset of demo vehicles and turns object names into names for display. The name is
 * stripped of its additions step by step, then looked up in a table; a name the table lacks is
 * returned stripped.
 */
#include "vehicle/settings/ZELK_DemoVehicles.h"

#include "engine/core/Assets.h"
#include "engine/core/Strings.h"

namespace {

constexpr std::pair<std::string_view, std::string_view> kDisplayNames[] = {
    {"Sedan01", "Sedan"},
    {"CityBus01", "City Bus"},
    {"CompactSUV01", "Compact SUV"},
    {"SedanMonster", "Monster Sedan"},
    {"SemiTractor01", "Truck"},
    {"PoliceSedan01", "Police Car"},
    {"SportPickup01", "Pickup Truck"},
    {"DeliveryTruck01", "Delivery Truck"},
    {"RallyHatchback01", "Rally Car"},
    {"RecoveryTruck6x6", "Recovery Truck 6x6"},
    {"MidEngineCoupe01", "Sports Coupe"},
    {"ClassicMinibus01", "Minibus"},
    {"ClassicHatchback01", "Classic Hatchback"},
    {"Formula_SingleSeater", "Formula Car"},
};

// Searches again from the cut, so adjacent repeats go too. The part must not be empty, or the loop
// would not end.
void RemoveAll(std::string& text, std::string_view part) {
    for (std::size_t at = text.find(part); at != std::string::npos; at = text.find(part, at)) text.erase(at, part.size());
}

}

std::shared_ptr<ZELK_DemoVehicles> ZELK_DemoVehicles::Instance() { return engine::Assets::Load<ZELK_DemoVehicles>("ZELK_DemoVehicles"); }

std::string ZELK_DemoVehicles::GetDisplayName(std::string_view vehicleName) {
    constexpr std::string_view kPrefix = "ZELK_", kSuffix = "_Rig";

    // "ZELK_CityBus01_Rig(Clone)" becomes "ZELK_CityBus01_Rig", "CityBus01_Rig", "CityBus01" and
    // at last "City Bus". The suffix is tested after the other cuts, since it counts only at the
    // very end.
    std::string name(vehicleName);
    RemoveAll(name, "(Clone)");
    name = engine::Trim(name);
    if (name.starts_with(kPrefix)) name.erase(0, kPrefix.size());
    RemoveAll(name, "_Opt_ZELK_Pilot");
    if (name.ends_with(kSuffix)) name.resize(name.size() - kSuffix.size());

    for (const auto& [templateName, displayName] : kDisplayNames)
        if (name == templateName) return std::string(displayName);
    return name;
}
