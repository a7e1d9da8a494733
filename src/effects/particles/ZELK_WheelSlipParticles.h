#pragma once

#include "vehicle/base/ZELK_Component.h"

// Smoke and dust of a sliding tyre.
class ZELK_WheelSlipParticles : public ZELK_Component {
protected:
    bool NeedsVehicle() const override { return false; }
};
