#pragma once

#include "vehicle/base/ZELK_Component.h"
#include "vehicle/base/ZELK_ModuleSlot.h"

class ZELK_AI;
class ZELK_BodyTilt;
class ZELK_Exhausts;
class ZELK_Exterior_Cameras;
class ZELK_FuelTank;
class ZELK_Limiter;
class ZELK_Nos;
class ZELK_Recorder;
class ZELK_TrailerAttacher;
class ZELK_Visual_Dashboard;
class ZELK_WheelBlur;

// The manager of a vehicle's optional modules, which sit on its direct children. Null: the vehicle has no such module.
class ZELK_OtherAddons : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = -5;

    ZELK_Nos* Nos();
    ZELK_Visual_Dashboard* Dashboard();
    ZELK_Exterior_Cameras* ExteriorCameras();
    ZELK_Exhausts* Exhausts();
    ZELK_AI* AI();
    ZELK_Recorder* Recorder();
    ZELK_TrailerAttacher* TrailAttacher();
    ZELK_Limiter* Limiter();
    ZELK_WheelBlur* WheelBlur();
    ZELK_FuelTank* FuelTank();
    ZELK_BodyTilt* BodyTilt();

    // The modules as they registered; the functions above look for those that are missing.
    ZELK_ModuleSlot<ZELK_Nos> nos;
    ZELK_ModuleSlot<ZELK_Visual_Dashboard> dashboard;
    ZELK_ModuleSlot<ZELK_Exterior_Cameras> exteriorCameras;
    ZELK_ModuleSlot<ZELK_Exhausts> exhausts;
    ZELK_ModuleSlot<ZELK_AI> ai;
    ZELK_ModuleSlot<ZELK_Recorder> recorder;
    ZELK_ModuleSlot<ZELK_TrailerAttacher> trailAttacher;
    ZELK_ModuleSlot<ZELK_Limiter> limiter;
    ZELK_ModuleSlot<ZELK_WheelBlur> wheelBlur;
    ZELK_ModuleSlot<ZELK_FuelTank> fuelTank;
    ZELK_ModuleSlot<ZELK_BodyTilt> bodyTilt;

private:
    template <class Module>
    Module* Resolve(ZELK_ModuleSlot<Module>& slot);
};
