#pragma once

namespace engine {
class Button;
class SceneObject;
}
class ZELK_UI_ModernDashboard;

namespace content {

inline constexpr const char* kHub = "Scenes/Hub";

void BuildHub(engine::SceneObject& scene);  // the main menu, with all cards

// Home, on the screen and in the settings. A scene that is the first of the run brings the menu along.
void AddWayHome(engine::SceneObject& scene, ZELK_UI_ModernDashboard* dashboard);
void WireHome(engine::Button& button);  // a further one

}
