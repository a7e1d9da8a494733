/*
 * Copies the fuel, nitrous and damage consequences of a vehicle into a plain record and writes
 * them back later. Both directions look the modules up on the vehicle at the time of the call, so
 * the record holds values and no references to modules.
 */
#include "replay/ZELK_ReplayGauges.h"

#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/drivetrain/ZELK_Nos.h"

// A module that the vehicle lacks leaves its fields at their defaults, 0 and false.
ZELK_ReplayGauges ZELK_ReplayGauges::Of(ZELK_CarController& car) {
    ZELK_ReplayGauges gauges;
    if (const ZELK_FuelTank* const tank = car.Addon(&ZELK_OtherAddons::FuelTank)) {
        gauges.fuelCapacity = tank->fuelTankCapacity;
        gauges.fuelFill = tank->fuelTankFillAmount;
        gauges.fuelEmptyFired = tank->_fuelEmptyFired;
    }
    if (const ZELK_Nos* const nos = car.Addon(&ZELK_OtherAddons::Nos)) {
        gauges.nosAmount = nos->amount;
        gauges.nosTimer = nos->timer;
        gauges.nosRegenerateTimer = nos->regenerateTimer;
        gauges.nosInUse = nos->nosInUse;
        gauges.nosEmptyFired = nos->_nosEmptyFired;
    }
    if (const ZELK_DamageMechanics* const mechanics = car.DamageMechanics()) gauges.consequences = mechanics->Consequences();
    return gauges;
}

// Writes the same fields that Of reads; a field added to one must be added to the other. Modules
// that the vehicle lacks are passed over.
void ZELK_ReplayGauges::Restore(ZELK_CarController& car) const {
    if (ZELK_FuelTank* const tank = car.Addon(&ZELK_OtherAddons::FuelTank)) {
        tank->fuelTankCapacity = fuelCapacity;
        tank->fuelTankFillAmount = fuelFill;
        tank->_fuelEmptyFired = fuelEmptyFired;
    }
    if (ZELK_Nos* const nos = car.Addon(&ZELK_OtherAddons::Nos)) {
        nos->amount = nosAmount;
        nos->timer = nosTimer;
        nos->regenerateTimer = nosRegenerateTimer;
        nos->nosInUse = nosInUse;
        nos->_nosEmptyFired = nosEmptyFired;
    }
    if (ZELK_DamageMechanics* const mechanics = car.DamageMechanics()) mechanics->RestoreConsequences(consequences);
}
