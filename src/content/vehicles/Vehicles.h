#pragma once

#include "content/vehicles/VehicleSpec.h"

class ZELK_CarController;

namespace content {

VehicleSpec Sedan();      // mid-size, with rear-wheel drive
VehicleSpec Coupe();      // light sports car with its engine in the middle
VehicleSpec OffRoader();  // four driven wheels, long springs, a hitch
VehicleSpec Minibus();
VehicleSpec RecoveryTruck();  // six driven wheels
VehicleSpec Police();         // the sedan on duty

// The vehicles that the program offers, in the order of "ZELK_DemoVehicles"
struct VehicleModel {
    VehicleSpec (*spec)();
    const char* nameInLab;
    float showroomDistance;  // m, of the camera
};
inline constexpr VehicleModel kVehicles[]{
    {&Sedan, "Lab car", 8.5f}, {&Minibus, "Minibus", 10.5f},  {&Coupe, "Coupe", 8.5f},
    {&OffRoader, "SUV", 8.5f}, {&RecoveryTruck, "Truck", 14}, {&Police, "Police", 8.5f},
};
enum Vehicle { kSedan, kMinibus, kCoupe, kOffRoader, kRecoveryTruck, kPolice };  // places in that table

void AddVehicles();  // the registries of templates

// A template: the sedan with an input recorder. No other has one, because the recorder takes the key of the instant replay.
ZELK_CarController& LabCar();

}
