#pragma once

#include <string>

#include "engine/math/Vector.h"

namespace engine {
class SceneObject;
}
class ZELK_UI_Joystick;

namespace content {

// To drive with fingers: pedals, three ways to steer, and an editor for their places. They show themselves where there is no keyboard.
void AddTouchControls(engine::SceneObject& canvas);

// Keeps a panel in the lower left, in the room that the touch steering leaves there, and above another one while that is shown.
void PlaceBesideSteering(engine::SceneObject& panel, engine::SceneObject* below = nullptr);

inline constexpr int kViewDragOrder = -100;  // behind all other canvases

engine::SceneObject& AddDragSurface(engine::SceneObject& parent, int order);  // an unseen canvas that catches pointers
void AddViewDrag(engine::SceneObject& scene);                                 // one on which dragging turns the camera

// Its middle lies so many units from a corner.
ZELK_UI_Joystick& AddStick(engine::SceneObject& parent, std::string name, engine::Vector2 corner, engine::Vector2 position, float size);

}
