#pragma once

#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}

namespace content {

// A painted bay under a canopy, driven through along `forward`. It repairs whoever enters.
engine::SceneObject& AddRepairBay(engine::SceneObject& scene, engine::Vector3 ground, engine::Vector3 forward);

}
