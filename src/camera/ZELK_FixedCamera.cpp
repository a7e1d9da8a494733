#include "camera/ZELK_FixedCamera.h"

#include <algorithm>
#include <array>

#include "camera/ZELK_Camera.h"
#include "engine/core/Random.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "vehicle/ZELK_SceneManager.h"

using engine::Random;
using engine::Vector3;

void ZELK_FixedCamera::OnLateFrame() {
    ZELK_Camera* const player = ZELKSceneManager().activePlayerCamera.get();
    ZELK_CarController* const vehicle = player ? player->cameraTarget.playerVehicle.get() : nullptr;
    if (!canTrackNow || !vehicle) return;

    constexpr float kNearestFOV = 70;  // degrees, for a vehicle that passes close by
    const Vector3 position = vehicle->Host().Position(), forward = vehicle->Host().Forward();
    const float distance = glm::distance(Host().Position(), position);
    const float nearFOV = distance <= maxDistance / 10 ? kNearestFOV : maximumFOV;
    player->targetFieldOfView = engine::Mix(nearFOV, minimumFOV, distance * 1.5f / maxDistance);

    const float speed = vehicle->absoluteSpeed();
    Host().SetPosition(Host().Position() + Host().DirectionToWorld(forward * (speed / -50 * engine::Time::Delta())));
    Host().LookAt(position + forward * (speed * 0.025f));
    if (distance > maxDistance || IsTaken(Host().Position())) ChangePosition(*vehicle);
}

bool ZELK_FixedCamera::IsTaken(Vector3 place) const {
    constexpr float kClearance = 0.3f;  // m around the lens
    std::array<engine::Collider*, 8> touched;
    const int count = engine::Physics::OverlapSphere(place, kClearance, engine::kAllLayers, touched);
    return std::any_of(touched.begin(), touched.begin() + count, [](const auto* part) { return part->Body() && !part->trigger; });
}

// Ahead of the vehicle, a little to one side: off the first wall there, else in the air. Where a wall is near, it looks further
// round; in a garage it hangs at the wall, and where even that is taken it stays.
void ZELK_FixedCamera::ChangePosition(const ZELK_CarController& vehicle) {
    constexpr float kAside = 15, kOffWall = 3, kEnough = 12;  // degrees, m, m
    constexpr float kAtWall = 0.5f, kHigh = 1.5f;             // m

    const Vector3 position = vehicle.Host().Position();
    float room = 0;  // m
    for (float turn = 0; turn < 360 && room < kEnough; turn += 2 * kAside) {
        const float angle = turn + Random::Between(-kAside, kAside);
        const Vector3 way = engine::TurnAbout(vehicle.Host().Up(), angle) * vehicle.Host().Forward();
        const float free = WayToWall(vehicle, way);
        if (free <= room) continue;

        Vector3 place = position + way * std::max(free - kOffWall, 0.0f);
        if (free >= maxDistance) place = position + engine::kUp * Random::Between(2.5f, 7.5f) + way * (maxDistance * 0.9f);
        else if (IsTaken(place)) place = position + way * (free - kAtWall) + engine::kUp * kHigh;
        if (IsTaken(place)) continue;
        room = free;
        Host().SetPosition(place);
    }
    Host().LookAt(position);
}

// m, at most maxDistance. What can move is no wall.
float ZELK_FixedCamera::WayToWall(const ZELK_CarController& vehicle, Vector3 direction) const {
    std::array<engine::Hit, 16> hits;
    const int unseen = engine::Layers::Find("Ignore Raycast");
    const engine::LayerMask layers = unseen < 0 ? engine::kAllLayers : ~(engine::LayerMask{1} << unseen);
    const int count = engine::Physics::RayCastAll({vehicle.Host().Position(), direction}, maxDistance, layers, hits);
    for (int i = 0; i < count; ++i)
        if (!hits[i].collider->Body()) return hits[i].distance;
    return maxDistance;
}
