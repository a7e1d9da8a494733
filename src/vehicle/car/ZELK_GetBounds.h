#pragma once

#include "engine/math/Bounds.h"

namespace engine {
class MeshVisual;
class SceneObject;
}

// Measures what objects show. For set-up: walks whole trees.
class ZELK_GetBounds {
public:
    static engine::Bounds GetBounds(const engine::SceneObject& object);  // in the world, without trails and particles
    static engine::Vector3 GetBoundsCenter(const engine::SceneObject& object);
    static float MaxBoundsExtent(engine::SceneObject& object);                     // m, half of the longest side when not turned
    static engine::MeshVisual* GetBiggestMesh(const engine::SceneObject& object);  // null: it shows no mesh
    static engine::Bounds GetVehicleBounds(const engine::SceneObject& vehicle);    // in its own frame, wheels as boxes
};
