#pragma once

#include <vector>

#include "vehicle/ZELK_GenericComponent.h"

class ZELK_Waypoint;

// A path for AI drivers.
class ZELK_AIWaypointsContainer : public ZELK_GenericComponent {
public:
    std::vector<engine::Ref<ZELK_Waypoint>> waypoints;          // in order
};
