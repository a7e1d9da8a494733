#pragma once

class ZELK_CarController;

namespace content {

// Puts somebody behind the wheel who goes by himself, along the waypoints of the scene.
void AddDriver(ZELK_CarController& car);

}
