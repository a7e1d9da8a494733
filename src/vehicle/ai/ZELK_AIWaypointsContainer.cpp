/*
 * Keeps the waypoints of a closed path and edits them in place. GetAllWaypoints fills the list
 * that the other two work on, so it has to run first whenever the objects below have changed.
 * SmoothWaypoints replaces all of them with points on a curve through the old ones, while
 * PlaceWaypointsAboveGround only changes their heights.
 */
#include "vehicle/ai/ZELK_AIWaypointsContainer.h"

#include <algorithm>
#include <string>

#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "engine/physics/Physics.h"
#include "vehicle/ai/ZELK_Waypoint.h"

using namespace engine;

namespace {

constexpr float kGroundSearch = 20;  // m below a waypoint

// Goes from b to c; a and d are their neighbours.
Vector3 CatmullRom(Vector3 a, Vector3 b, Vector3 c, Vector3 d, float t) {
    // At t = 0 this gives b and at t = 1 it gives c, so the curve passes through the old
    // waypoints.
    return 0.5f * (2.0f * b + (c - a) * t + (2.0f * a - 5.0f * b + 4.0f * c - d) * (t * t) + (3.0f * b - a - 3.0f * c + d) * (t * t * t));
}

}

void ZELK_AIWaypointsContainer::GetAllWaypoints() {
    waypoints.clear();
    Host().Each<ZELK_Waypoint>([this](ZELK_Waypoint& waypoint) { waypoints.emplace_back(&waypoint); }, Inactive::Include);
}

void ZELK_AIWaypointsContainer::SmoothWaypoints() {
    const std::size_t count = waypoints.size();
    if (count < 2) return;

    // The old waypoints make room for the new ones: none may be missing, or carry this container.
    const auto replaceable = [this](const auto& waypoint) { return waypoint && !Host().Inside(waypoint->Host()); };
    const bool complete = std::ranges::all_of(waypoints, replaceable);
    if (!complete || smoothingSubdivisions < 1) {
        Log::Warning("ZELK: the waypoints of '" + Host().name + "' were not smoothed. " +
                     (complete ? "smoothingSubdivisions must be at least 1." : "Collect them again first, each on its own object."));
        return;
    }

    struct Point {
        Vector3 position;
        float targetSpeed;
    };
    // Positions and speeds are copied first, because the old objects are destroyed before the new
    // ones are made.
    std::vector<Point> path, smooth;
    for (const auto& waypoint : waypoints) path.push_back({waypoint->Host().Position(), waypoint->targetSpeed});
    const auto at = [&](std::size_t i) { return path[i % count].position; };
    for (std::size_t i = 0; i < count; ++i)
        for (int j = 0; j < smoothingSubdivisions; ++j) {
            // With 3 subdivisions, t is 0, 1/3 and 2/3. It never reaches 1, where the next stretch
            // begins, so no point appears twice: 4 waypoints become 12.
            const float t = static_cast<float>(j) / static_cast<float>(smoothingSubdivisions);
            smooth.push_back({CatmullRom(at(i + count - 1), at(i), at(i + 1), at(i + 2), t), path[i].targetSpeed});
        }

    while (!waypoints.empty()) {
        // All entries were present above; one can be empty here if its object went with an entry
        // destroyed before it.
        if (waypoints.back()) World::DestroyNow(&waypoints.back()->Host());
        waypoints.pop_back();
    }
    for (const auto& [position, targetSpeed] : smooth) {
        SceneObject& object = Host().AddChild("ZELK_Waypoint_" + std::to_string(waypoints.size()));
        object.SetPosition(position);
        auto& waypoint = object.Add<ZELK_Waypoint>();
        waypoint.targetSpeed = targetSpeed;
        waypoints.emplace_back(&waypoint);
    }
}

void ZELK_AIWaypointsContainer::PlaceWaypointsAboveGround() {
    for (const auto& waypoint : waypoints) {
        if (!waypoint) continue;
        const Vector3 position = waypoint->Host().Position();
        // Starting above the waypoint also finds ground that it has sunk into. Without a hit, it
        // stays where it is.
        const Ray down{position + kUp * raycastStartHeight, -kUp};
        if (Hit ground; Physics::RayCast(down, raycastStartHeight + kGroundSearch, groundLayerMask, ground))
            waypoint->Host().SetPosition({position.x, ground.point.y + groundOffset, position.z});
    }
}
