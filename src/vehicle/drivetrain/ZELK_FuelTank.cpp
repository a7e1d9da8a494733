/*
 * Burns fuel while the engine runs and keeps the fill level up to date. OnStart turns the capacity
 * from the size of the tank into the litres in it and keeps the size apart; the later methods
 * divide by that size or fill up to it, so it has to run first.
 */
#include "vehicle/drivetrain/ZELK_FuelTank.h"

#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using engine::Clamp01;

void ZELK_FuelTank::OnStart() {
    fuelTankFillAmount = Clamp01(fuelTankFillAmount);
    fuelTankCapacityDefault = fuelTankCapacity;
    // A 60 litre tank with a fill amount of 0.5 starts with 30 litres.
    fuelTankCapacity = fuelTankCapacityDefault * fuelTankFillAmount;
}

void ZELK_FuelTank::OnFrame() {
    fuelTankFillAmount = fuelTankCapacityDefault > 0 ? Clamp01(fuelTankCapacity / fuelTankCapacityDefault) : 0;

    ZELK_CarController* const car = CarController();
    ZELK_Engine* const engine = car ? car->Engine() : nullptr;
    if (!engine || !engine->engineRunning) return;

    const bool idling = car->throttleInput_V < minimalIdleThrottle && engine->engineRPM > 100;
    const float throttle = idling ? minimalIdleThrottle : car->throttleInput_V;
    const float redLine = engine->maxEngineRPM > 1000 ? car->maxEngineRPM : 6000;
    const float demand = throttle * Clamp01(engine->engineRPM / redLine);
    // Half throttle at half the red line is a demand of 0.25, which gives 7 litres per hour
    // between 1 and 25.
    currentLitersPerHour = engine::Mix(baseLitersPerHour, maxLitersPerHour, demand);
    fuelTankCapacity -= engine::Time::Delta() * currentLitersPerHour / 3600;
    if (fuelTankCapacity > 0) return;

    fuelTankCapacity = 0;
    // Without stopEngine this is reached in each frame, so the flag keeps the event to one until a
    // refill.
    if (!_fuelEmptyFired) {
        _fuelEmptyFired = true;
        ZELK_Events::Event_OnZELKFuelEmpty(*car);
    }
    if (stopEngine) engine->StopEngine();
}

void ZELK_FuelTank::Refill() {
    fuelTankCapacity = fuelTankCapacityDefault;
    _fuelEmptyFired = false;
}

void ZELK_FuelTank::Refill(float amountOfFuel) {
    fuelTankCapacity = std::min(fuelTankCapacity + engine::Time::Delta() * amountOfFuel, fuelTankCapacityDefault);
    if (fuelTankCapacity > 0) _fuelEmptyFired = false;
}
