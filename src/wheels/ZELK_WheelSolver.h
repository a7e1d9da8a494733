#pragma once

// Connects the wheels of one car to the solver that steps the wheels of all cars.

#include "vehicle/ZELK_Component.h"

class ZELK_CarController;

class ZELK_WheelSolver : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = 1;           // after the wheels have summed up their torques

    void ResetAllWheels();                              // spin, slips and suspension start anew at the next step
    static void ResetWheels(ZELK_CarController* car);   // the same; a car without a solver is fine

    void OnEnable() override;
    void OnDisable() override;
    void OnPhysicsStep() override;
};
