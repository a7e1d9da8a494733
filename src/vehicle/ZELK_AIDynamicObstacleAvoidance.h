#pragma once

#include "vehicle/ZELK_Component.h"

// Tells the AI how to get past what stands or moves in its way.
class ZELK_AIDynamicObstacleAvoidance : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = -12;

    float steerInput = 0;                       // -1 left .. 1 right
    float brakeInput = 0;                       // 0..1
};
