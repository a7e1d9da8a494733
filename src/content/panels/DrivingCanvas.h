#pragma once

#include <string>

namespace engine {
class SceneObject;
}
class ZELK_UI_ModernDashboard;

namespace content {

inline constexpr int kDrivingCanvasOrder = 10;  // its menus lie above the canvases of challenges

// The interface of a scene in which the player drives: instruments, touch controls, settings, photo mode, replay. The
// components that must find each other sit on the dashboard's object. SettingsSheet.h adds to its settings.
ZELK_UI_ModernDashboard& AddDrivingCanvas(engine::SceneObject& scene);

// A safe area, for another canvas, that is hidden in menus, in photo mode, in replays and while touch controls are moved.
engine::SceneObject& WhileDriving(engine::SceneObject& canvas, std::string name = "While Driving");

// Another, which is only out of sight then. What it shows goes on, and can be switched from a menu.
engine::SceneObject& SeenWhileDriving(engine::SceneObject& canvas, std::string name);

bool LabIsDocked();  // its panel covers the left side

// For what stands in the upper left corner of every scene. It is hidden while the lab's panel is docked there.
engine::SceneObject& HomeCorner(engine::SceneObject& screen);

}
