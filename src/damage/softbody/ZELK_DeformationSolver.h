#pragma once

#include "vehicle/base/ZELK_Component.h"

// The soft body of a vehicle.
class ZELK_DeformationSolver : public ZELK_Component {
public:
    bool instantRepair = false;
    float repairSettleTimeout = 6;  // s

    bool OwnsMeshes() const { return false; }
    bool HasLiveIslands() const { return false; }
    void InjectImpact(engine::Vector3, engine::Vector3, float) {}
    void BeginRepair() {}
    bool RestoreRepairSnapshot() { return false; }
    bool SnapToAuthored() { return false; }
    bool RebindToLoadedState() { return false; }
    void BakeAndSleepAll() {}
    bool IslandsBuilt() const { return false; }
    bool IsFullySettled() const { return true; }
};
