#pragma once

#include "content/vehicles/VehicleSpec.h"

namespace content {

VehicleSpec Sedan();            // mid-size saloon with rear-wheel drive

void AddVehicles();             // the registries of templates

}
