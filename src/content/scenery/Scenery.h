#pragma once

#include <span>
#include <vector>

#include "content/settings/Grounds.h"
#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}

namespace content {

class Land;
class RoadLine;
class StaticBatch;

// A level floor about the origin, with its top at height 0, amid meadows, woods and mountains; a hedge ends the meadows. Its size,
// x and z, is rounded up to tens of metres. Gives the floor, a box.
engine::SceneObject& AddCountry(engine::SceneObject& scene, engine::Vector2 floor, Ground ground = Ground::Asphalt);

inline constexpr float kRoadEdge = 5;  // m from the middle: 4.5 of asphalt and a kerb stone

// The right verge, as a profile of RoadLine::Sweep. Its last point lies under the ground.
inline constexpr engine::Vector2 kVergeProfile[]{
    {kRoadEdge, 0}, {kRoadEdge + 1.5f, -0.03f}, {kRoadEdge + 4, -0.2f}, {kRoadEdge + 8, -0.9f}};

struct Stretch {
    float from = 0, to = 0;  // m along a road
};
void AddRoad(engine::SceneObject& scene, const RoadLine& road, const Land& land, Stretch gravel = {});  // with its verges

void AddRoadside(engine::SceneObject& scene, const RoadLine& road);  // rails, posts and signs
void AddStartArch(engine::SceneObject& scene, const RoadLine& road, float along);
void AddTunnel(engine::SceneObject& scene, const Land& land, const RoadLine& road, float from, float to);  // m along a level straight

// Its lane joins the road near the junction. Gives the places that it has built on. All are x and z.
std::vector<engine::Vector2> AddHamlet(engine::SceneObject& scene, const Land& land, engine::Vector2 place, const RoadLine& road,
                                       engine::Vector2 junction);

// Trees, though none near what is built, and a hedge all round
void AddWoods(engine::SceneObject& scene, const Land& land, std::span<const engine::Vector2> built = {});
void AddTree(engine::SceneObject& parent, StaticBatch& batch, engine::Vector3 ground, float scale);

}
