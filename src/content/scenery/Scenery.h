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

inline constexpr float kRoadEdge = 5;  // m from the middle: 4.5 of asphalt and a kerb stone

struct Stretch {
    float from = 0, to = 0;  // m along a road
};
void AddRoad(engine::SceneObject& scene, const RoadLine& road, const Land& land, Stretch gravel = {});  // with its verges

void AddWoods(engine::SceneObject& scene, const Land& land);         // trees, and a hedge all round
void AddRoadside(engine::SceneObject& scene, const RoadLine& road);  // rails, posts and signs
void AddStartArch(engine::SceneObject& scene, const RoadLine& road, float along);
void AddTunnel(engine::SceneObject& scene, const Land& land, const RoadLine& road, float from, float to);  // m along a level straight
void AddHamlet(engine::SceneObject& scene, const Land& land, engine::Vector2 place);

}
