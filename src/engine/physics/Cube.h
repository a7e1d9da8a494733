#pragma once

namespace engine {

class SceneObject;

SceneObject& MakeCube(SceneObject& object);  // gives it the look and the collider of a cube of 1 m

}
