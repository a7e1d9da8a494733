#pragma once

namespace engine {
class SceneObject;
}

namespace content {

struct VehicleLooks;

void AddWinchRig(engine::SceneObject& root, const VehicleLooks& looks);  // to a truck with a boom

}
