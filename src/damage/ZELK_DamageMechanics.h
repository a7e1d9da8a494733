#pragma once

#include "vehicle/base/ZELK_Component.h"

// What damage does to the drive: loss of power, heat, fire.
class ZELK_DamageMechanics : public ZELK_Component {
public:
    bool fireDamage = false;  // an engine may catch fire

    bool IsOnFire() const { return false; }
    float FireIntensity01() const { return 0; }  // 0..1, 1: the engine is dead
};
