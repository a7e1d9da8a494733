/*
 * Measures the space that an object or a vehicle takes up, from the visuals in its tree and the
 * sizes of its wheel colliders. General objects are measured in world space; vehicles in their own
 * unrotated frame, where body and wheels are measured separately and then joined. The body leaves
 * out whatever belongs to a wheel, so that set is gathered before the visuals are walked. Results
 * are not kept, so each call walks the tree again.
 */
#include "vehicle/car/ZELK_GetBounds.h"

#include <algorithm>
#include <vector>

#include "effects/rig/ZELK_WheelBlur.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/SkinVisual.h"
#include "wheels/ZELK_WheelCollider.h"

using engine::Bounds;
using engine::SceneObject;
using engine::Vector3;

namespace {

// What turns with a wheel, below which nothing belongs to the body.
std::vector<const SceneObject*> WheelParts(const SceneObject& vehicle) {
    std::vector<const SceneObject*> parts;
    vehicle.Each<ZELK_WheelCollider>([&](const ZELK_WheelCollider& wheel) {
        // The model is listed besides the collider's object because it need not sit below it in
        // the tree.
        parts.push_back(&wheel.Host());
        if (wheel.wheelModel) parts.push_back(wheel.wheelModel.get());
    });
    vehicle.Each<ZELK_WheelBlur>([&](const ZELK_WheelBlur& blur) {
        // A blur component may sit on the vehicle itself. Listing that object would make the whole
        // vehicle a wheel part and leave the body empty.
        if (&blur.Host() != &vehicle) parts.push_back(&blur.Host());
    });
    return parts;
}

// Null for other kinds of visual, which keeps them out of the body bounds.
const engine::Mesh* MeshOf(const engine::Visual& visual) {
    if (const auto* still = dynamic_cast<const engine::MeshVisual*>(&visual)) return still->mesh.get();
    if (const auto* skin = dynamic_cast<const engine::SkinVisual*>(&visual)) return skin->mesh.get();
    return nullptr;
}

// In metres, whatever the vehicle's scale.
Vector3 InFrameOf(const SceneObject& vehicle, Vector3 point) { return glm::inverse(vehicle.Rotation()) * (point - vehicle.Position()); }

}

Bounds ZELK_GetBounds::GetBounds(const SceneObject& object) {
    Bounds bounds;
    object.Each<engine::Visual>([&](const engine::Visual& visual) { bounds.Include(visual.WorldBounds()); });
    return bounds;
}

Vector3 ZELK_GetBounds::GetBoundsCenter(const SceneObject& object) { return GetBounds(object).Center(); }

float ZELK_GetBounds::MaxBoundsExtent(SceneObject& object) {
    const engine::Quaternion rotation = object.Rotation();
    // A turned object fills a larger world-aligned box: 4 by 2 m at 45 degrees has a half side of
    // about 2.12 instead of 2. It is therefore straightened for the measurement and turned back
    // after, which is why the object cannot be const.
    object.SetRotation({});
    const Vector3 half = GetBounds(object).Half();
    object.SetRotation(rotation);
    return std::max({half.x, half.y, half.z});
}

engine::MeshVisual* ZELK_GetBounds::GetBiggestMesh(const SceneObject& object) {
    engine::MeshVisual* biggest = nullptr;
    float longest = 0;
    object.Each<engine::MeshVisual>([&](engine::MeshVisual& visual) {
        if (!visual.mesh) return;
        // Uses the mesh's own box, so the scale of the object showing it does not count. On a tie
        // the mesh found first stays.
        const float diagonal = glm::length(visual.mesh->bounds.Half());
        if (biggest && diagonal <= longest) return;
        biggest = &visual;
        longest = diagonal;
    });
    return biggest;
}

Bounds ZELK_GetBounds::GetBodyBounds(const SceneObject& vehicle) {
    const std::vector<const SceneObject*> wheelParts = WheelParts(vehicle);
    Bounds bounds;
    vehicle.Each<engine::Visual>([&](const engine::Visual& visual) {
        const SceneObject& host = visual.Host();
        const engine::Mesh* const mesh = MeshOf(visual);
        if (!mesh || !visual.Enabled() || std::ranges::any_of(wheelParts, [&](const SceneObject* part) { return host.Inside(*part); }))
            return;

        const Vector3 center = mesh->bounds.Center(), half = mesh->bounds.Half();
        for (int corner = 0; corner < 8; ++corner) {
            // The three bits of the counter choose the sides: corner 5 is binary 101, so +x, -y,
            // +z. Moving all eight corners into the vehicle's frame keeps the box independent of
            // how the vehicle stands in the world.
            const Vector3 side{corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1};
            bounds.Include(InFrameOf(vehicle, host.PointToWorld(center + half * side)));
        }
    });
    return bounds;
}

Bounds ZELK_GetBounds::GetWheelBounds(const SceneObject& vehicle, const ZELK_WheelCollider& wheel) {
    const SceneObject& shown = wheel.wheelModel ? *wheel.wheelModel : wheel.Host();
    // The y scale serves for all directions. Radius 0.35 and width 0.25 at scale 2 give half sides
    // of 0.25, 0.7 and 0.7; the box stays aligned with the vehicle even when the wheel is steered.
    const float scale = wheel.Host().WorldScale().y;
    const float radius = wheel.Radius() * scale;
    return Bounds(InFrameOf(vehicle, shown.Position()), {wheel.width * scale / 2, radius, radius});
}

Bounds ZELK_GetBounds::GetVehicleBounds(const SceneObject& vehicle) {
    Bounds bounds = GetBodyBounds(vehicle);
    vehicle.Each<ZELK_WheelCollider>([&](const ZELK_WheelCollider& wheel) { bounds.Include(GetWheelBounds(vehicle, wheel)); });
    return bounds;
}
