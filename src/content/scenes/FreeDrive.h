#pragma once

namespace engine {
class SceneObject;
}

namespace content {

class RoadLine;

inline constexpr const char* kFreeDrive = "Scenes/FreeDrive";

// A country road to get to know the car on, with a proving ground and meadows beside it.
void BuildFreeDrive(engine::SceneObject& scene);
const RoadLine& FreeDriveRoad();

}
