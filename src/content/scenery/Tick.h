#pragma once

#include <functional>

#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}

namespace content {

// A green sign with a tick, there while a task is done. It stands on the place, is `size` metres wide, and reads from both sides.
void AddTick(engine::SceneObject& scene, engine::Vector3 place, engine::Vector3 forward, float size, std::function<bool()> done);

}
