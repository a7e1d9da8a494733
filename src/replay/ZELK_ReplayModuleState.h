#pragma once

// What the modules of a vehicle must find again when live driving goes on from another moment. Each module says by itself what that
// is, in a record that is its base. Clips do without it.

#include <array>

#include "damage/ZELK_DamageMechanics.h"
#include "effects/lights/ZELK_Lights.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Clutch.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/drivetrain/ZELK_Nos.h"
#include "wheels/ZELK_WheelCollider.h"

struct ZELK_ReplayModuleState {
    static constexpr int kMaxWheels = 8;  // that a vehicle can have

    ZELK_LampSwitches lamps;
    ZELK_EngineState engine;
    ZELK_ClutchTravel clutch;
    ZELK_GearSelection gear;
    ZELK_FuelLevel fuel;
    ZELK_NosCharge nitrous;
    ZELK_DamageConsequences consequences;
    ZELK_EspState esp;
    ZELK_AIMemory driver;
    std::array<ZELK_AxleSteering, kMaxWheels> axles;  // each has one wheel at least
    std::array<ZELK_WheelCondition, kMaxWheels> wheels;

    static ZELK_ReplayModuleState Of(ZELK_CarController& car);
    void Restore(ZELK_CarController& car) const;
};
