#pragma once

#include "vehicle/base/ZELK_Component.h"

// The soft body of a vehicle.
class ZELK_DeformationSolver : public ZELK_Component {
public:
    bool IslandsBuilt() const { return false; }
    bool IsFullySettled() const { return true; }
};
