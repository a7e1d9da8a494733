#pragma once

// A stretch of the recording that stands for itself: it names its vehicles and props instead of holding them.

#include <cstdint>
#include <string>
#include <vector>

#include "replay/ZELK_ReplayFrames.h"

struct ZELK_ReplayClip {
    static constexpr int FormatVersion = 2;  // the newest that can be read
    static constexpr int WriteVersion = 1;
    static constexpr int WheelsPerVehicle = 8;
    static constexpr int ImpactFlagDamaging = 4;              // among an impact's filterFlags
    static constexpr float kShortestRotationSquared = 1e-6f;  // a shorter quaternion turns nowhere

    std::string name, sceneName;
    std::int64_t createdUtcTicks = 0;  // 100 ns since the year 1
    float fixedDeltaTime = 0;          // s for each frame
    std::int32_t frameCount = 0;

    // By vehicle
    std::vector<std::string> vehicleNames;
    std::vector<std::int32_t> vehicleWheelCounts;
    std::vector<std::int32_t> vehicleFirstFrame, vehicleLastFrame;  // in which it is present

    std::vector<std::string> propPaths;  // "Yard/Crate 3"

    std::vector<ZELK_ReplayVehicleFrame> vehicleFrames;  // [frame][vehicle]
    std::vector<ZELK_ReplayWheelFrame> wheelFrames;      // [frame][vehicle][WheelsPerVehicle]
    std::vector<ZELK_ReplayPropFrame> propFrames;        // [frame][prop]
    std::vector<ZELK_ReplayEvent> events;

    int VehicleCount() const { return static_cast<int>(vehicleNames.size()); }
    int PropCount() const { return static_cast<int>(propPaths.size()); }
    float Seconds() const { return frameCount < 2 ? 0 : fixedDeltaTime * static_cast<float>(frameCount - 1); }
    std::size_t Cell(std::int64_t frame, int vehicle) const { return frame * vehicleNames.size() + vehicle; }  // in vehicleFrames

    bool operator==(const ZELK_ReplayClip&) const = default;
};
