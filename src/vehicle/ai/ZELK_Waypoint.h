#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

// A point of the path of a ZELK_AIWaypointsContainer.
class ZELK_Waypoint : public ZELK_GenericComponent {
public:
    float targetSpeed = 0;  // km/h, as fast as AI drivers pass it; 0: they find their own speed
};
