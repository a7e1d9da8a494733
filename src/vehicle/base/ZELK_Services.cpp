/*
 * Forwards the static accessors to the run-time settings and the scene manager, so that classes
 * deriving from ZELK_Services get by with forward declarations instead of including those headers.
 */
#include "vehicle/base/ZELK_Services.h"

#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/settings/ZELK_RuntimeSettings.h"
#include "vehicle/settings/ZELK_Settings.h"

ZELK_Settings& ZELK_Services::ZELKSettings() { return ZELK_RuntimeSettings::ZELKSettingsInstance(); }
ZELK_GroundMaterials* ZELK_Services::ZELKGroundMaterials() { return ZELK_RuntimeSettings::ZELKGroundMaterialsInstance(); }
ZELK_ChangableWheels* ZELK_Services::ZELKChangableWheels() { return ZELK_RuntimeSettings::ZELKChangableWheelsInstance(); }
ZELK_SceneManager& ZELK_Services::ZELKSceneManager() { return ZELK_SceneManager::Instance(); }
