#pragma once

#include <vector>

#include "engine/core/Ref.h"
#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_AIBrakeZone;

// The brake zones of a road, below one object. Casts do not see them.
class ZELK_AIBrakeZonesContainer : public ZELK_GenericComponent {
public:
    std::vector<engine::Ref<ZELK_AIBrakeZone>> brakeZones;

    void GetAllBrakeZones();  // collects them anew

    void OnCreate() override;
};
