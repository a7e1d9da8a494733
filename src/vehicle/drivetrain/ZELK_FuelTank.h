#pragma once

#include "vehicle/base/ZELK_Component.h"

struct ZELK_FuelLevel {
    float fuelTankCapacity = 60;   // litres: size of the tank; from its start on what is in it
    float fuelTankFillAmount = 1;  // 0..1
    bool _fuelEmptyFired = false;  // OnZELKFuelEmpty was raised for this emptiness
};

// Burns fuel by throttle and engine speed, and stops the engine when there is none left.
class ZELK_FuelTank : public ZELK_Component, public ZELK_FuelLevel {
public:
    bool stopEngine = true;             // when it is empty
    float baseLitersPerHour = 1;        // at idle
    float maxLitersPerHour = 25;        // at full throttle and full speed
    float minimalIdleThrottle = 0.05f;  // counted while the engine turns

    float fuelTankCapacityDefault = 60;  // litres, size of the tank
    float currentLitersPerHour = 0;

    void Refill();                    // to the brim
    void Refill(float amountOfFuel);  // litres per second, called in each frame

    void OnStart() override;
    void OnFrame() override;
};
