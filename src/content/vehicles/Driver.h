#pragma once

class ZELK_CarController;

namespace content {

// Puts somebody behind the wheel who goes by himself, along the waypoints of the scene. He also needs an engine::NavigationArea,
// which says where one can drive. AddDriversPath makes both:
//
//     const Vector3 corners[]{{-60, 0, -40}, {-60, 0, 40}, {60, 0, 40}, {60, 0, -40}};
//     content::AddDriversPath(scene, content::RoadLine(corners), 5);  // m to either side
//     content::AddDriver(content::SceneKit::AddVehicle(scene, content::kCoupe, {-60, 0, 0}, kForward));
void AddDriver(ZELK_CarController& car);

}
