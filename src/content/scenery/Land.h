#pragma once

#include <span>
#include <vector>

#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}

namespace content {

class RoadLine;

// A level place in the land, for what is built there.
struct Yard {
    engine::Vector2 low, high;  // x and z, m
    float height = 0;           // m

    float Distance(engine::Vector2 place) const;  // m, 0 inside
};

// A place where the grass has gone.
struct Patch {
    engine::Vector2 center;  // x and z, m
    float radius = 20;       // m
    enum Kind { Gravel = 1, Sand = 2 } kind = Gravel;
};

// Hills and meadows around a road. They follow its heights, lie a little below it, and are wilder away from it.
class Land {
public:
    Land(engine::Vector2 size, const RoadLine& road, std::vector<Yard> yards, std::vector<Patch> patches);
    Land(engine::Vector2 size, std::vector<Yard> yards, std::vector<Patch> patches);  // without a road, about height 0

    float Height(engine::Vector2 place) const;              // m, also far outside the size
    engine::Vector3 OnGround(engine::Vector2 place) const;  // on its triangles, which only come near the height
    float ToRoad(engine::Vector2 place) const;              // m from its middle
    bool InYard(engine::Vector2 place, float margin) const;
    bool IsBare(engine::Vector2 place) const;      // without grass
    engine::Vector2 Size() const { return size; }  // m, of the ground to drive on, about the origin
    engine::Color ColorAt(engine::Vector3 place) const;

    void AddGround(engine::SceneObject& scene) const;   // to drive on
    void AddHorizon(engine::SceneObject& scene) const;  // to look at

private:
    engine::Color Paint(engine::Vector2 place, float height, float steepness) const;
    float Bare(engine::Vector2 place, Patch::Kind kind) const;  // 0..1

    engine::Vector2 size;
    std::vector<engine::Vector3> road;
    std::vector<Yard> yards;
    std::vector<Patch> patches;
};

}
