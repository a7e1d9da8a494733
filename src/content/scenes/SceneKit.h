#pragma once

#include "content/Grounds.h"
#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}

// What all scenes are made of.
namespace content::SceneKit {

void AddServices(engine::SceneObject& scene);       // vehicles, player, sun, sky and camera

// A solid block with its look. A large one is a floor without edges for the wheels to find.
engine::SceneObject& AddBlock(engine::SceneObject& parent, engine::Vector3 center, engine::Vector3 size, Ground ground = Ground::Asphalt);

}
