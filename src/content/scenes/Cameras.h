#pragma once

class ZELK_Camera;

namespace engine {
class SceneObject;
}

namespace content {

ZELK_Camera& BuildPlayerCamera();  // a template

// The player's camera, and those that carry it for some views: at a crash, beside the road, ahead of the vehicle.
void AddCameras(engine::SceneObject& scene);

}
