#pragma once

#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}

namespace content {

inline constexpr engine::Vector2 kProvingGround{150, 190};  // m, its size

// A level place with a strip of each ground, and with kerbs, ramps, a wall, crates and a drop, all of it twice: once from solid
// blocks and once as a single mesh, which wheels feel by other ways.
void AddProvingGround(engine::SceneObject& scene, engine::Vector3 corner);  // its least x and z

}
