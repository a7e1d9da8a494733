#include "camera/ZELK_FixedCamera.h"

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
    if (distance > maxDistance) ChangePosition(*vehicle);
}

// Ahead of the vehicle, a little to one side: on the first wall there, else in the air.
void ZELK_FixedCamera::ChangePosition(ZELK_CarController& vehicle) {
    constexpr float kAside = 15, kOffWall = 3;  // degrees, m

    const Vector3 position = vehicle.Host().Position();
    const Vector3 direction = engine::TurnAbout(vehicle.Host().Up(), Random::Between(-kAside, kAside)) * vehicle.Host().Forward();
    if (Vector3 place; FindWall(vehicle, direction, place)) {
        Host().SetPosition(place);
        Host().LookAt(position);
        Host().SetPosition(place + Host().Forward() * kOffWall);
    } else {
        Host().SetPosition(position + engine::kUp * Random::Between(2.5f, 7.5f) + direction * (maxDistance * 0.9f));
        Host().LookAt(position);
    }
}

bool ZELK_FixedCamera::FindWall(const ZELK_CarController& vehicle, Vector3 direction, Vector3& place) const {
    std::array<engine::Hit, 16> hits;
    const int unseen = engine::Layers::Find("Ignore Raycast");
    const engine::LayerMask layers = unseen < 0 ? engine::kAllLayers : ~(engine::LayerMask{1} << unseen);
    const int count = engine::Physics::RayCastAll({vehicle.Host().Position(), direction}, maxDistance, layers, hits);
    for (int i = 0; i < count; ++i) {
        if (hits[i].collider->Host().Inside(vehicle.Host())) continue;
        place = hits[i].point;
        return true;
    }
    return false;
}
