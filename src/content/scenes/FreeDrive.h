#pragma once

#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}

namespace content {

class RoadLine;

inline constexpr const char* kFreeDrive = "Scenes/FreeDrive";
inline constexpr const char* kNightDrive = "Scenes/NightDrive";
inline constexpr float kTunnelEntrance = 225, kTunnelExit = 335;  // m along the road

// A country road to get to know the car on, with a proving ground and meadows beside it.
void BuildFreeDrive(engine::SceneObject& scene);
void BuildNightDrive(engine::SceneObject& scene);  // the same by headlight, behind a police car
void AddFreeDriveCard();

// Its parts, for other scenes
struct RoadPlace {
    engine::Vector3 ground, forward;
};
const RoadLine& FreeDriveRoad();
RoadPlace FreeDriveStart();  // the player's, in the lane of the traffic, which swerves
void AddFreeDriveGround(engine::SceneObject& scene);
void AddFreeDriveTraffic(engine::SceneObject& scene);

}
