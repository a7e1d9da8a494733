#pragma once

#include <memory>
#include <span>

#include "content/vehicles/VehicleLooks.h"

namespace engine {
class Mesh;
}

namespace content {

// The parent stands at the vehicle's origin, unturned.
void AddLamps(engine::SceneObject& parent, std::span<const VehicleLooks::Lens> lenses);
VehicleLooks::Beacon AddBeacon(engine::SceneObject& parent, engine::Vector3 position, std::shared_ptr<engine::Mesh> cover);
void AddLightBar(engine::SceneObject& parent, std::span<const VehicleLooks::Beacon> beacons);  // flashing from the start

}
