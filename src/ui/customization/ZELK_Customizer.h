#pragma once

#include "vehicle/base/ZELK_Component.h"

// Remembers what the player changed on a vehicle.
class ZELK_Customizer : public ZELK_Component {};
