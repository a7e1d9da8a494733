#pragma once

namespace engine {
class SceneObject;
}

namespace content {

// A level kilometre of asphalt with "ZELK_SpawnPoint" at its beginning, the services, and no vehicle.
void AddDrivingGround(engine::SceneObject& scene);

void AddDrivingChecks();  // the scenes CheckStability, CheckEsp and CheckBehavior

}
