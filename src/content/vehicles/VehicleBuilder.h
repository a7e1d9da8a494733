#pragma once

class ZELK_CarController;

namespace content {

struct VehicleSpec;

ZELK_CarController& BuildVehicle(const VehicleSpec& spec);      // a template

}
