#pragma once

namespace engine {
class SceneObject;
}

namespace content {

class RoadLine;

// What AI drivers need to know of a road: a path in the right lane, where to slow down, and where one can drive.
void AddDriversPath(engine::SceneObject& scene, const RoadLine& road, float halfWidth);

}
