/*
 * Gives a vehicle's axles tyre deformation that is tuned from its specification.
 */
#pragma once

namespace engine {
class SceneObject;
}

namespace content {

struct VehicleSpec;

void AddTyreDeformation(engine::SceneObject& axles, const VehicleSpec& spec);

}
