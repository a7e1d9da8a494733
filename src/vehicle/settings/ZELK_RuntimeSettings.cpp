/*
 * Hands out changeable copies of shipped assets, each made on first request and kept until Clear.
 */
#include "vehicle/settings/ZELK_RuntimeSettings.h"

#include "engine/core/Log.h"
#include "ui/customization/ZELK_ChangableWheels.h"
#include "vehicle/settings/ZELK_GroundMaterials.h"
#include "vehicle/settings/ZELK_Settings.h"

namespace {

// While no asset is found the pointer stays null, so the next call asks again.
template <class Asset>
Asset* CopyOnce(std::shared_ptr<Asset>& copy) {
    if (!copy)
        if (const auto shipped = Asset::Instance()) copy = std::make_shared<Asset>(*shipped);
    return copy.get();
}

}

ZELK_Settings& ZELK_RuntimeSettings::ZELKSettingsInstance() {
    if (!CopyOnce(_runtimeInstance)) {
        engine::Log::Error("ZELK: there is no asset \"ZELK_Settings\". Add one; until then all settings have their default values.");
        // Kept like a real copy, so the error is logged once and not at each read.
        _runtimeInstance = std::make_shared<ZELK_Settings>();
    }
    return *_runtimeInstance;
}

ZELK_GroundMaterials* ZELK_RuntimeSettings::ZELKGroundMaterialsInstance() { return CopyOnce(_ZELKGroundMaterials); }
ZELK_ChangableWheels* ZELK_RuntimeSettings::ZELKChangableWheelsInstance() { return CopyOnce(_ZELKChangableWheels); }

// Destroys the copies: references and pointers obtained earlier must not be used afterwards.
void ZELK_RuntimeSettings::Clear() {
    _runtimeInstance = nullptr;
    _ZELKGroundMaterials = nullptr;
    _ZELKChangableWheels = nullptr;
}
