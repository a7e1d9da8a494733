/*
 * Ties a module to its vehicle, and switches off one that needs a vehicle but finds none.
 */
#include "vehicle/base/ZELK_Component.h"

#include "engine/core/Log.h"
#include "vehicle/car/ZELK_CarController.h"

using engine::Log;

void ZELK_Component::SetCarController(ZELK_CarController* car) { _carController = car; }

void ZELK_Component::Initialize(ZELK_CarController* connectedCarController) {
    _carController = connectedCarController;
    // Asks CarController() instead of passing the argument on, so a null argument still leads to a
    // search.
    Register(CarController());
}

void ZELK_Component::OnCreate() {
    if (CarController() || !NeedsVehicle()) return;
    Log::Error("Couldn't find ZELK_CarController in parent, this component named " + Host().name + " is disabled!");
    SetEnabled(false);
}
