#pragma once

#include "content/vehicles/VehicleSpec.h"

class ZELK_CarController;

namespace content {

// The vehicles that the program offers, in the order of "ZELK_DemoVehicles"
enum Vehicle { kSedan, kMinibus, kCoupe, kOffRoader, kRecoveryTruck, kPolice };

VehicleSpec Sedan();      // mid-size saloon with rear-wheel drive
VehicleSpec Coupe();      // light sports car with its engine in the middle
VehicleSpec OffRoader();  // four driven wheels, long springs, a hitch
VehicleSpec Minibus();
VehicleSpec RecoveryTruck();  // six driven wheels
VehicleSpec Police();         // the saloon on duty

void AddVehicles();  // the registries of templates

// A template: the saloon with an input recorder. No other has one, because the recorder takes the key of the instant replay.
ZELK_CarController& LabCar();

}
