#pragma once

#include "engine/math/Bounds.h"

namespace engine {
class MeshVisual;
class SceneObject;
}

class ZELK_WheelCollider;

// Measures what objects show. For set-up: walks whole trees.
class ZELK_GetBounds {
public:
    static engine::Bounds GetBounds(const engine::SceneObject& object);  // in the world, without trails and particles
    static engine::Vector3 GetBoundsCenter(const engine::SceneObject& object);
    static float MaxBoundsExtent(engine::SceneObject& object);                     // m, half of the longest side when not turned
    static engine::MeshVisual* GetBiggestMesh(const engine::SceneObject& object);  // null: it shows no mesh

    // In the vehicle's own frame
    static engine::Bounds GetBodyBounds(const engine::SceneObject& vehicle);  // without what turns with the wheels
    static engine::Bounds GetWheelBounds(const engine::SceneObject& vehicle, const ZELK_WheelCollider& wheel);
    static engine::Bounds GetVehicleBounds(const engine::SceneObject& vehicle);  // body and wheels
};
