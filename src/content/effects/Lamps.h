#pragma once

#include <span>

#include "content/vehicles/VehicleLooks.h"

namespace content {

// The parent stands at the vehicle's origin, unturned.
void AddLamps(engine::SceneObject& parent, std::span<const VehicleLooks::Lens> lenses);
void AddLightBar(engine::SceneObject& parent, std::span<const VehicleLooks::Beacon> beacons);  // flashing from the start

}
