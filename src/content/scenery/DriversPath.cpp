/*
 * Turns the course of a road into three things for AI drivers, all hung under the scene: a string
 * of waypoints with target speeds, trigger boxes around the start of sharp bends, and a flat strip
 * of ground to navigate on. The steps share nothing but the road and the scene, and each samples
 * the road for itself. A bend is one over the radius in metres; its sign is dropped here.
 */
#include "content/scenery/DriversPath.h"

#include <algorithm>
#include <cmath>

#include "content/scenery/RoadLine.h"
#include "content/settings/Layers.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/navigation/NavigationArea.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Gravity.h"
#include "engine/render/Mesh.h"
#include "vehicle/ai/ZELK_AIBrakeZone.h"
#include "vehicle/ai/ZELK_AIBrakeZonesContainer.h"
#include "vehicle/ai/ZELK_AIWaypointsContainer.h"
#include "vehicle/ai/ZELK_Waypoint.h"

using engine::SceneObject;
using engine::Vector2;

namespace {

// km/h in the tightest bend near this place. Left to itself a driver plans with all the grip, and has none left to brake.
float SpeedMark(const content::RoadLine& road, float along) {
    constexpr int kReach = 10;                                                      // m to either side
    constexpr float kCornering = 0.6f * engine::kStandardGravity, kTopSpeed = 200;  // m/s2, km/h
    float bend = 0;
    for (int offset = -kReach; offset <= kReach; ++offset)
        bend = std::max(bend, std::abs(road.At(along + static_cast<float>(offset)).bend));
    // On a straight the bend is 0, the quotient infinite, and the limit of 200 wins. A radius of
    // 100 m gives 24.3 m/s or 87 km/h.
    return std::min(kTopSpeed, std::sqrt(kCornering / bend) * engine::kKphPerMps);
}

void AddWaypoints(SceneObject& scene, const content::RoadLine& road) {
    constexpr float kLane = 1.9f;  // m right of the middle
    SceneObject& path = scene.AddChild("Waypoints");
    const int count = static_cast<int>(std::round(road.Length() / 20));
    for (int i = 0; i < count; ++i) {
        // Dividing by the rounded count keeps the gaps equal: 1010 m make 51 waypoints 19.8 m
        // apart, the last one gap before the end.
        const float along = road.Length() * static_cast<float>(i) / static_cast<float>(count);
        const auto place = road.At(along);
        auto& waypoint = path.AddChild("Waypoint").Add<ZELK_Waypoint>();
        waypoint.Host().SetPosition(place.position + place.right * kLane + engine::kUp);
        waypoint.targetSpeed = SpeedMark(road, along);
    }
    path.Add<ZELK_AIWaypointsContainer>();
}

// One before each sharp bend, until a little into it.
void AddBrakeZones(SceneObject& scene, const content::RoadLine& road) {
    constexpr float kSharp = 80, kStep = 5, kApart = 40;     // m
    constexpr float kLength = 60, kInto = 15, kTarget = 80;  // m, m, km/h
    SceneObject& zones = scene.AddChild("Brake Zones");
    for (float along = 0, last = -2 * kApart; along < road.Length(); along += kStep) {
        if (std::abs(road.At(along).bend) < 1 / kSharp) continue;
        if (along - last > kApart) {
            // The middle lies 15 m before the first sharp sample: for one at 200 m the box reaches
            // from 155 to 215 m.
            const auto place = road.At(along + kInto - kLength / 2);
            SceneObject& zone = zones.AddChild("Brake Zone");
            zone.SetPosition(place.position + engine::kUp * 2.0f);
            zone.SetRotation(engine::Facing(place.forward));
            auto& box = zone.Add<engine::BoxCollider>();
            box.size = {14, 8, kLength};
            box.trigger = true;
            zone.Add<ZELK_AIBrakeZone>().targetSpeed = kTarget;
        }
        // Moves with each sharp sample, zone or not, so that a long bend gets a single zone.
        last = along;
    }
    zones.Add<ZELK_AIBrakeZonesContainer>();
}

}

void content::AddDriversPath(SceneObject& scene, const RoadLine& road, float halfWidth) {
    AddWaypoints(scene, road);
    AddBrakeZones(scene, road);

    const Vector2 edges[]{{-halfWidth, 0}, {halfWidth, 0}};
    const auto mesh = road.Sweep(edges, 0, road.Length());
    auto& area = scene.AddChild("Navigation").Add<engine::NavigationArea>();
    area.ground.vertices.assign(mesh->Positions().begin(), mesh->Positions().end());
    area.ground.triangles.assign(mesh->Triangles().begin(), mesh->Triangles().end());
    area.bounds = mesh->bounds;
    area.bounds.Grow(5);
}
