// A car of 1350 kg with plain values, and somebody who drives it without aids: what a module does to it can be worked out by hand.
#pragma once

#include "tests/support/TestWorld.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/drivetrain/ZELK_Clutch.h"
#include "vehicle/drivetrain/ZELK_Differential.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "wheels/ZELK_WheelCollider.h"

struct SmallCar : TestDriver {
    // A template with one engine, one driven axle and all modules between them. No preset changes its values.
    static ZELK_CarController& Plan();

    explicit SmallCar(const ZELK_CarController& plan = Plan(), engine::Vector3 position = {0, 0.2f, 0});

    ZELK_Engine& Engine() { return *car.Engine(); }
    ZELK_Clutch& Clutch() { return *car.Clutch(); }
    ZELK_Gearbox& Gearbox() { return *car.Gearbox(); }
    ZELK_Differential& Differential() { return *car.Differentials()[0]; }
    ZELK_Axle& Front() { return *car.FrontAxle(); }
    ZELK_Axle& Rear() { return *car.RearAxle(); }
};
