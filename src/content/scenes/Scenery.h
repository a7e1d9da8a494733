#pragma once

namespace engine {
class SceneObject;
}

namespace content {

class Land;
class RoadLine;

void AddWoods(engine::SceneObject& scene, const Land& land);            // trees, and a hedge all round
void AddRoadside(engine::SceneObject& scene, const RoadLine& road);     // rails, posts and signs

}
