#pragma once

#include "content/settings/Grounds.h"
#include "content/vehicles/Vehicles.h"
#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}
class ZELK_CarController;
class ZELK_TrailerController;

// What all scenes are made of.
namespace content::SceneKit {

void AddServices(engine::SceneObject& scene);  // vehicles and player, pointers, the clock with sun and sky, cameras, replay
void AddReplayDirector(engine::SceneObject& scene);

ZELK_CarController& AddVehicle(engine::SceneObject& scene, Vehicle vehicle, engine::Vector3 ground, engine::Vector3 forward);
ZELK_CarController& AddVehicle(engine::SceneObject& scene, const ZELK_CarController& source, engine::Vector3 ground,
                               engine::Vector3 forward);

ZELK_TrailerController& AddTrailer(engine::SceneObject& scene, engine::Vector3 ground, engine::Vector3 forward);

// A solid block with its look. A large one is a floor without edges for the wheels to find.
engine::SceneObject& AddBlock(engine::SceneObject& parent, engine::Vector3 center, engine::Vector3 size, Ground ground = Ground::Asphalt);

}
