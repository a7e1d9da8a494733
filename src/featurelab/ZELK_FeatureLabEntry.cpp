#include "featurelab/ZELK_FeatureLabEntry.h"

#include <exception>

#include "engine/core/Strings.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_RuntimeSettings.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

Ref<ZELK_CarController> ZELK_FeatureLabContext::V() const { return ZELK_SceneManager::Instance().activePlayerVehicle; }

Ref<ZELK_Camera> ZELK_FeatureLabContext::Cam() const { return ZELK_SceneManager::Instance().activePlayerCamera; }

ZELK_Settings& ZELK_FeatureLabContext::S() const { return ZELK_RuntimeSettings::ZELKSettingsInstance(); }

bool ZELK_FeatureLabEntry::IsAvailable(Context ctx) const {
    if (!ctx.V()) return false;
    try {
        return !availability || availability(ctx);
    } catch (const std::exception&) {
        return false;
    }
}

std::string ZELK_FeatureLabSlider::Text(float value) const { return ToText(value, format) + (unit.empty() ? "" : " " + unit); }
