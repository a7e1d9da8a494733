#pragma once

// What a vehicle has used up, and how far its fire has come. Clips do without it: it matters when live driving goes on.

#include "damage/ZELK_DamageMechanics.h"

struct ZELK_ReplayGauges {
    float fuelCapacity = 0, fuelFill = 0;  // these and the next as in ZELK_FuelTank and ZELK_Nos
    float nosAmount = 0, nosTimer = 0, nosRegenerateTimer = 0;
    bool fuelEmptyFired = false, nosInUse = false, nosEmptyFired = false;
    ZELK_DamageConsequences consequences;

    static ZELK_ReplayGauges Of(ZELK_CarController& car);
    void Restore(ZELK_CarController& car) const;
};
