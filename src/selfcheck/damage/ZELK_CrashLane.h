// A level runway beside a car, along the world's +z, with a wall at its end.
#pragma once

#include <optional>

#include "engine/core/Ref.h"
#include "engine/core/Routine.h"
#include "engine/math/Vector.h"

namespace engine {
class RigidBody;
class SceneObject;
}
class ZELK_CarController;

class ZELK_CrashLane {
public:
    static constexpr float LaneXOffset = 15;   // m to the right of the car, else to its left
    static constexpr float WallDistance = 12;  // m from the start
    static constexpr float kCrashSpeed = 14;   // m/s
    static constexpr float kCrashTimeout = 4;  // s
    static constexpr int kFramesAfterCrash = 10;

    engine::Vector3 launchLanePos;           // of the car's origin at the start
    bool crashEnvironmentSupported = false;  // there was level ground; without, the wall stands all the same
    engine::Ref<engine::SceneObject> wall;

    engine::SceneObject& Build(ZELK_CarController& vehicle);  // puts the car on the start; returns the wall, for the caller to destroy

    void Place(engine::Vector3 position, engine::Quaternion rotation = {});  // at rest
    void Halt();
    engine::Vector3 Throw();  // at the wall; returns the velocity
    bool InFlight() const;    // the wall has not stopped it yet

    engine::Routine SettleAtRest();
    engine::Routine ParkAtLaneStart();
    engine::Routine Launch();  // holds the speed until just before the wall, and ends a moment after the crash
    engine::Routine Relaunch();

private:
    engine::RigidBody& Body() const;
    std::optional<float> GroundYAt(engine::Vector3 point) const;
    std::optional<engine::Vector3> TryPlaceLane(float xOffset) const;
    engine::Vector3 WallAnchor() const;

    engine::Ref<ZELK_CarController> car;
};
