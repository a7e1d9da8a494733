#pragma once

namespace engine {
class SceneObject;
}

namespace content {

struct VehicleSpec;

// Models what carries the off-roader, and the rig that moves it: a ladder frame with engine and exhaust, double wishbones on coil
// springs in front, and a live axle on leaf springs behind. The vehicle has its four wheels already.
void AddRunningGear(engine::SceneObject& root, const VehicleSpec& spec);

}
