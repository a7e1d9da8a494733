#pragma once

#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}

namespace content {

class Land;
class RoadLine;

void AddWoods(engine::SceneObject& scene, const Land& land);         // trees, and a hedge all round
void AddRoadside(engine::SceneObject& scene, const RoadLine& road);  // rails, posts and signs
void AddStartArch(engine::SceneObject& scene, const RoadLine& road, float along);
void AddTunnel(engine::SceneObject& scene, const Land& land, const RoadLine& road, float from, float to);  // m along a level straight
void AddHamlet(engine::SceneObject& scene, const Land& land, engine::Vector2 place);

}
