#pragma once

#include "content/vehicles/Vehicles.h"

namespace engine {
class SceneObject;
}

namespace content {

// A level floor with the player's vehicle in the middle and a second one to its left. The right is free for a probe's walls.
void AddProbeGround(engine::SceneObject& scene, Vehicle player = kSedan);

void AddDamageCheck();  // the scene "CheckDamage"

}
