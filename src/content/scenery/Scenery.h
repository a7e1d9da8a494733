#pragma once

#include "content/settings/Grounds.h"
#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}

namespace content {

class Land;
class RoadLine;

// A level floor about the origin, with its top at height 0, amid meadows, woods and mountains; a hedge ends the meadows. Its size,
// x and z, is rounded up to tens of metres. Gives the floor, a box.
engine::SceneObject& AddCountry(engine::SceneObject& scene, engine::Vector2 floor, Ground ground = Ground::Asphalt);

void AddWoods(engine::SceneObject& scene, const Land& land);         // trees, and a hedge all round
void AddRoadside(engine::SceneObject& scene, const RoadLine& road);  // rails, posts and signs
void AddStartArch(engine::SceneObject& scene, const RoadLine& road, float along);
void AddTunnel(engine::SceneObject& scene, const Land& land, const RoadLine& road, float from, float to);  // m along a level straight
void AddHamlet(engine::SceneObject& scene, const Land& land, engine::Vector2 place);

}
