#pragma once

#include <memory>
#include <vector>

#include "engine/math/Vector.h"

namespace engine {
class Mesh;
class SceneObject;
}

namespace content {

class StaticBatch;

// A place on the foot of a quarry's wall.
struct WallFoot {
    engine::Vector3 place, outward;
};

// Solid benches of layered stone round a closed line, clockwise from above; behind their rim a wooded slope leads down again.
void AddQuarryWalls(engine::SceneObject& scene, StaticBatch& batch, const std::vector<WallFoot>& outline);

// Convex, solid rocks in a few shapes.
class Rocks {
public:
    Rocks(engine::SceneObject& scene, StaticBatch& batch);

    // Size: m across, high above the ground, and along. Flanks are steep enough to see and flat enough for a wheel to climb.
    void Add(engine::Vector3 ground, engine::Vector3 size, float heading, engine::Color color);

private:
    engine::SceneObject& root;
    StaticBatch& batch;
    std::vector<std::vector<engine::Vector3>> shapes;  // triangles, of size 1
    std::vector<std::shared_ptr<engine::Mesh>> hulls;  // of the same
    std::size_t count = 0;
};

}
