#pragma once

#include "vehicle/base/ZELK_Component.h"

class ZELK_HoodCamera;
class ZELK_WheelCamera;

// The places on a vehicle where a camera can sit. Null: it has no such place.
class ZELK_Exterior_Cameras : public ZELK_Component {
public:
    ZELK_HoodCamera* HoodCamera();
    ZELK_WheelCamera* WheelCamera();

private:
    engine::Ref<ZELK_HoodCamera> _hoodCamera;
    engine::Ref<ZELK_WheelCamera> _wheelCamera;
};
