#pragma once

#include "vehicle/ZELK_GenericComponent.h"

// Circles a vehicle that is shown.
class ZELK_ShowroomCamera : public ZELK_GenericComponent {
public:
    float orbitX = 0, orbitY = 0;               // degrees
    float dragSpeed = 10;                       // degrees per 50 pixels
};
