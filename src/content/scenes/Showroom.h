#pragma once

#include "content/vehicles/Vehicles.h"
#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}

namespace content {

inline constexpr const char* kShowroom = "Scenes/Showroom";

void AddShowroomCard();   // the choice of the vehicle for free driving
Vehicle ChosenVehicle();  // there, the last time

// A round stage with a rim that glows in all colours; a scene has one at most. Gives the pose for a vehicle on it.
engine::SceneObject& AddPodium(engine::SceneObject& scene, engine::Vector3 ground);

}
