#pragma once

// What a replay remembers of one physics step, and of one impact or repair.

#include <cstdint>

#include "engine/math/Rotation.h"

enum class ZELK_ReplayVehicleFlags : std::uint16_t {
    None = 0,
    Present = 1 << 0,  // without it, nothing else in the frame means anything
    EngineRunning = 1 << 1,
    EngineStarting = 1 << 2,
    TurboBlowOut = 1 << 3,
    CutFuel = 1 << 4,
    LaunchControl = 1 << 5,
    LowBeam = 1 << 6,
    HighBeam = 1 << 7,
    IndicatorL = 1 << 8,
    IndicatorR = 1 << 9,
    IndicatorAll = 1 << 10,
    CanControl = 1 << 11,
    ExternalControl = 1 << 12,
    Shifting = 1 << 13,
};

struct ZELK_ReplayVehicleFrame {
    using Flags = ZELK_ReplayVehicleFlags;

    // Of the body in the world, before the step
    engine::Vector3 position;  // m
    engine::Quaternion rotation;
    engine::Vector3 velocity, angularVelocity;  // m/s, rad/s

    float throttleP = 0, brakeP = 0, steerP = 0, handbrakeP = 0, clutchP = 0, nosP = 0;  // what the driver asked for
    float throttleV = 0, brakeV = 0, steerV = 0, handbrakeV = 0, clutchV = 0;            // what the modules applied
    float gearInputV = 0, fuelV = 0, nosV = 0;

    std::int8_t gear = 0;
    std::uint8_t gearState = 0;  // ZELK_Gearbox::GearState
    float engineRPM = 0, turboPsi = 0;
    Flags flags = Flags::None;

    bool Has(Flags flag) const { return static_cast<unsigned>(flags) & static_cast<unsigned>(flag); }
    bool Present() const { return Has(Flags::Present); }
    void AddIf(bool condition, Flags flag) {
        if (condition) flags = static_cast<Flags>(static_cast<unsigned>(flags) | static_cast<unsigned>(flag));
    }
    bool operator==(const ZELK_ReplayVehicleFrame&) const = default;
};

struct ZELK_ReplayWheelFrame {
    static constexpr std::uint8_t FlagGrounded = 1, FlagSkidding = 2;

    float rpm = 0;
    float forwardSlip = 0, sidewaysSlip = 0;  // 0 in the air
    float temperature = 0;                    // degrees Celsius
    std::uint8_t flags = 0;

    bool operator==(const ZELK_ReplayWheelFrame&) const = default;
};

struct ZELK_ReplayPropFrame {
    engine::Vector3 position;  // m, world
    engine::Quaternion rotation;
    bool present = false;

    ZELK_ReplayPropFrame Toward(const ZELK_ReplayPropFrame& next, float share) const {
        return {engine::Mix(position, next.position, share), engine::Mix(rotation, next.rotation, share), present};
    }
    bool operator==(const ZELK_ReplayPropFrame&) const = default;
};

// An impact, or the beginning of a repair, which has none of the impact's numbers.
// In a clip, frames count from its first one and the slot is the number of one of its vehicles.
struct ZELK_ReplayEvent {
    static constexpr std::int32_t FlagRepair = 8;

    std::int64_t frame = 0;
    std::int32_t slot = 0;
    engine::Vector3 localPoint, localNormal, localImpulse;  // m, 1, N s; in the frame of the vehicle
    float relativeVelocity = 0;                             // m/s
    std::int32_t filterFlags = 0;                           // 1, 2: ImpactFlags of ZELK_Damage, 4: of ZELK_ReplayClip, 8: FlagRepair
    std::int32_t snapshotId = -1;                           // the vehicle's damage before it; -1: it changes none

    bool IsRepair() const { return filterFlags & FlagRepair; }
    bool operator==(const ZELK_ReplayEvent&) const = default;
};
