/*
 * Equips a road with what AI drivers need: a line of waypoints to follow, zones that slow them
 * before sharp bends, and a ground to navigate on. AddPath is the way in and derives all three
 * from the same RoadLine. The road is taken as a closed lap, so the way to the first bend is
 * measured from the last one.
 */
#include "content/scenes/Traffic.h"

#include <cmath>
#include <vector>

#include "content/Layers.h"
#include "content/scenes/RoadLine.h"
#include "engine/core/SceneObject.h"
#include "engine/math/Rotation.h"
#include "engine/navigation/NavigationArea.h"
#include "engine/physics/BoxCollider.h"
#include "engine/render/Mesh.h"
#include "vehicle/ZELK_AIBrakeZone.h"
#include "vehicle/ZELK_AIBrakeZonesContainer.h"
#include "vehicle/ZELK_AIWaypointsContainer.h"
#include "vehicle/ZELK_Waypoint.h"

using engine::SceneObject;
using engine::Vector2;
using engine::Vector3;

namespace {

// In the right lane. AI drivers cut bends, so there it leads further outside.
void AddWaypoints(SceneObject& scene, const content::RoadLine& road) {
    constexpr float kLane = 1.6f, kOutside = 130;   // m right of the middle; m2
    SceneObject& path = scene.AddChild("Waypoints");
    // About 20 m apart, fitted to the length: 1010 m gives 51 waypoints at 19.8 m. The last one
    // lies a step before the end, so that the start is not doubled.
    const int count = static_cast<int>(std::round(road.Length() / 20));
    for (int i = 0; i < count; ++i) {
        const auto place = road.At(road.Length() * static_cast<float>(i) / static_cast<float>(count));
        auto& waypoint = path.AddChild("Waypoint").Add<ZELK_Waypoint>();
        // `bend` is one over the radius, with a sign for the side. At a radius of 65 m the shift
        // is 130 / 65 = 2 m, so the place is either 3.6 m right of the middle or 0.4 m left of it.
        waypoint.Host().SetPosition(place.position + place.right * (kLane - kOutside * place.bend) + engine::kUp);
    }
    path.Add<ZELK_AIWaypointsContainer>();
}

struct Bend {
    float from, to, radius;                         // m
};

std::vector<Bend> SharpBends(const content::RoadLine& road) {
    constexpr float kSharp = 80, kStep = 5, kApart = 40;                        // m
    std::vector<Bend> bends;
    for (float along = 0; along < road.Length(); along += kStep) {
        // The lower bound avoids a division by zero on a straight, which then counts as a radius
        // of 1000 km and is skipped.
        const float radius = 1 / std::max(1e-6f, std::abs(road.At(along).bend));
        if (radius > kSharp) continue;
        // Sharp places up to 40 m apart count as one bend with the smallest radius found. After
        // one that ends at 200 m, a place at 235 m extends it and one at 245 m starts the next.
        if (bends.empty() || along - bends.back().to > kApart) bends.push_back({along, along, radius});
        bends.back().to = along;
        bends.back().radius = std::min(bends.back().radius, radius);
    }
    return bends;
}

// AI drivers brake late. Before each sharp bend, a zone makes them begin in time: the longer the way there, the earlier.
void AddBrakeZones(SceneObject& scene, const content::RoadLine& road) {
    constexpr float kSideways = 6.5f, kInto = 15, kShortest = 45, kLongest = 200;          // m/s2, m
    SceneObject& zones = scene.AddChild("Brake Zones");
    const std::vector<Bend> bends = SharpBends(road);
    for (std::size_t i = 0; i < bends.size(); ++i) {
        const Bend& bend = bends[i];
        // For the first bend, the last one is moved back by a lap. On 2000 m, with bends from 150
        // m and up to 1900 m, this gives 150 - (-100) = 250 m, and a zone of 87.5 m.
        const float before = bend.from - (i ? bends[i - 1].to : bends.back().to - road.Length());
        const float length = engine::Clamp(0.35f * before, kShortest, kLongest);
        // The zone ends 15 m into the bend and reaches back from there. Its middle can be negative
        // for a bend near the start, which means a place before the line.
        const auto place = road.At(bend.from + kInto - length / 2);

        SceneObject& zone = zones.AddChild("Brake Zone");
        zone.SetPosition(place.position + engine::kUp * 2.0f);
        zone.SetRotation(engine::Facing(place.forward));
        auto& box = zone.Add<engine::BoxCollider>();
        box.size = {14, 8, length};
        box.trigger = true;
        // The speed at which the sideways acceleration is 6.5 m/s2, in km/h: a radius of 40 m
        // gives 16.1 m/s, or 58 km/h.
        zone.Add<ZELK_AIBrakeZone>().targetSpeed = 3.6f * std::sqrt(kSideways * bend.radius);
    }
    zones.Add<ZELK_AIBrakeZonesContainer>();
}

}

void content::AddPath(SceneObject& scene, const RoadLine& road, float halfWidth) {
    AddWaypoints(scene, road);
    AddBrakeZones(scene, road);

    const Vector2 edges[]{{-halfWidth, 0}, {halfWidth, 0}};
    const auto mesh = road.Sweep(edges, 0, road.Length());
    auto& area = scene.AddChild("Navigation").Add<engine::NavigationArea>();
    // The swept strip is a mere source here: its data are copied and it is not added to the scene
    // as a visual.
    area.ground.vertices.assign(mesh->Positions().begin(), mesh->Positions().end());
    area.ground.triangles.assign(mesh->Triangles().begin(), mesh->Triangles().end());
    area.bounds = mesh->bounds;
    area.bounds.Grow(5);
}
