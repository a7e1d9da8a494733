#pragma once

#include <optional>

#include "engine/math/Vector.h"

class ZELK_CarController;

namespace content {

struct VehicleLooks;
struct VehicleSpec;

// A step of the vehicle builder: the customizer, and all that can be fitted, inactive.
void AddCustomizer(ZELK_CarController& car, const VehicleSpec& spec, const VehicleLooks& looks);

// For a vehicle that is not the player's, before its first frame: it loses its customizer, and so never wears the loadout.
ZELK_CarController& WithoutLoadout(ZELK_CarController& car, std::optional<engine::Color> paint = {});

}
