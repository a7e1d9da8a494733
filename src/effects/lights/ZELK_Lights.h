#pragma once

#include "vehicle/base/ZELK_Component.h"

class ZELK_Light;

// Switches the lamps of a vehicle.
class ZELK_Lights : public ZELK_Component {
public:
    std::vector<engine::Ref<ZELK_Light>> lights;
    bool lowBeamHeadlights = false, highBeamHeadlights = false, brakeLights = false, reverseLights = false;
    bool indicatorsLeft = false, indicatorsRight = false, indicatorsAll = false;
    bool highBeamWithLowBeamOnly = false;
    bool tailLightFound = false;
    float indicatorTimer = 0;  // s

    void RegisterLight(ZELK_Light&) {}
};
