#pragma once

#include "vehicle/base/ZELK_Component.h"

// A lamp. On a trailer it follows the vehicle that tows it.
class ZELK_Light : public ZELK_Component {
public:
    bool broken = false;

    void OnCollision(float) {}
    void OnRepair() {}

protected:
    bool NeedsVehicle() const override { return false; }
};
