// The customizer with all its managers.
#pragma once

#include "ui/customization/ZELK_Customizer.h"
#include "ui/customization/ZELK_VehicleUpgrade_Accessories.h"
#include "ui/customization/ZELK_VehicleUpgrade_CustomizationManager.h"
#include "ui/customization/ZELK_VehicleUpgrade_PaintManager.h"
#include "ui/customization/ZELK_VehicleUpgrade_Projections.h"
#include "ui/customization/ZELK_VehicleUpgrade_UpgradeManager.h"
#include "ui/customization/ZELK_VehicleUpgrade_WheelManager.h"
