#pragma once

#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}

namespace content {

// A level place with a strip of each ground, and with kerbs, ramps, a wall, crates and a drop, all of it twice: once from solid
// blocks and once as a single mesh, which wheels feel by other ways.
class ProvingGround {
public:
    static constexpr engine::Vector2 kSize{150, 190};           // m

    static void Add(engine::SceneObject& scene, engine::Vector3 corner);       // its least x and z
};

}
