#pragma once

namespace engine {
class SceneObject;
}

namespace content {

// A canvas to drive with fingers: pedals, three ways to steer, and an editor for their places.
// It shows itself where there is no keyboard. Dragging elsewhere on the screen turns the camera.
void AddTouchControls(engine::SceneObject& scene);

}
