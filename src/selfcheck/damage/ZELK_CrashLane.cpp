/*
 * Finds level ground 15 m to one side of a car, moves the car there, stands a wall 12 m ahead and
 * drives the car into it at a set speed. Build comes first, because the rest relies on the car,
 * start and wall it stores. A full crash then parks the car, lets it settle, throws it and waits
 * for it to stop. The waits end at a timeout without reporting it, so callers judge the outcome
 * themselves.
 */
#include "selfcheck/damage/ZELK_CrashLane.h"

#include <algorithm>
#include <array>

#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Cube.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "selfcheck/ZELK_Probe.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using Patience = ZELK_Probe::Patience;

namespace {

constexpr Vector3 kWallSize{6, 4, 1};   // m
constexpr float kWallSunk = 0.25f;      // m below the ground
constexpr float kMaxUnevenness = 0.5f;  // m along the runway

}

// Laying it out

SceneObject& ZELK_CrashLane::Build(ZELK_CarController& vehicle) {
    car = &vehicle;
    std::optional<Vector3> start = TryPlaceLane(LaneXOffset);
    if (!start) start = TryPlaceLane(-LaneXOffset);
    crashEnvironmentSupported = start.has_value();
    // With no level ground on either side the car still goes to the right, at its present height,
    // and crashEnvironmentSupported tells the caller.
    launchLanePos = start.value_or(car->Host().Position() + kRight * LaneXOffset);
    Place(launchLanePos);

    const Vector3 anchor = WallAnchor();
    wall = &MakeCube(World::Create("ZELK_DamageProbe_Wall"));
    wall->SetLocalScale(kWallSize);
    wall->SetPosition(anchor);
    return *wall;
}

std::optional<float> ZELK_CrashLane::GroundYAt(Vector3 point) const {
    constexpr float kAbove = 3, kLength = 500;  // m
    std::array<Hit, 64> hits;
    const int count = Physics::RayCastAll({point + kUp * kAbove, -kUp}, kLength, kAllLayers, hits);
    // The ray can meet the car itself and, once built, the wall; neither may count as ground.
    for (const Hit& hit : std::span(hits).first(count))
        if (const SceneObject& met = hit.collider->Host(); !met.Inside(car->Host()) && wall != &met) return hit.point.y;
    return std::nullopt;
}

// The start keeps the car's height above the ground.
std::optional<Vector3> ZELK_CrashLane::TryPlaceLane(float xOffset) const {
    const Vector3 position = car->Host().Position(), beside = position + kRight * xOffset;
    const std::optional<float> below = GroundYAt(position), start = GroundYAt(beside),
                               middle = GroundYAt(beside + kForward * (WallDistance / 2)),
                               end = GroundYAt(beside + kForward * WallDistance);
    if (!below || !start || !middle || !end) return std::nullopt;
    // Sampled at 0, 6 and 12 m: heights of 0, 0.2 and 0.6 m spread by 0.6 and rule the lane out.
    if (std::max({*start, *middle, *end}) - std::min({*start, *middle, *end}) > kMaxUnevenness) return std::nullopt;
    // A car at 1.4 over ground at 1.0 starts at 2.4 where the lane's ground is at 2.0.
    return AtHeight(beside, position.y - *below + *start);
}

Vector3 ZELK_CrashLane::WallAnchor() const {
    const Vector3 end = launchLanePos + kForward * WallDistance;
    const std::optional<float> ground = GroundYAt(end);
    // The centre sits 4 / 2 - 0.25 = 1.75 m above the ground, which leaves no gap under the wall.
    return ground ? AtHeight(end, *ground + kWallSize.y / 2 - kWallSunk) : end + kUp;
}

// Moving the car

RigidBody& ZELK_CrashLane::Body() const { return *car->Rigid(); }

void ZELK_CrashLane::Place(Vector3 position, Quaternion rotation) {
    Body().SetPosition(position);
    Body().SetRotation(rotation);
    Halt();
    Physics::Synchronize();
}

void ZELK_CrashLane::Halt() {
    Body().SetVelocity({});
    Body().SetAngularVelocity({});
}

Vector3 ZELK_CrashLane::Throw() {
    // Height is dropped from the direction, so the car stays level instead of pitching towards the
    // wall's centre.
    const Quaternion toWall = Facing(NormalizedOrZero(AtHeight(wall->Position() - car->Host().Position(), 0)));
    Place(Body().Position(), toWall);
    // Has to follow Place, which zeroes the velocity.
    Body().SetVelocity(toWall * kForward * kCrashSpeed);
    return Body().Velocity();
}

bool ZELK_CrashLane::InFlight() const {
    constexpr float kStopped = 2;  // m/s
    // Speed in any direction counts, so a car still bouncing back faster than this is in flight
    // too.
    return glm::length(Body().Velocity()) > kStopped;
}

Routine ZELK_CrashLane::SettleAtRest() {
    constexpr float kTimeout = 3, kStill = 0.2f;  // s, m/s
    constexpr int kQuietFrames = 10;
    const auto isGrounded = [](const Ref<ZELK_WheelCollider>& wheel) { return wheel && wheel->isGrounded; };
    int quiet = 0;
    // The quiet frames must be consecutive: one frame in the air or too fast starts the count
    // again.
    for (Patience wait(kTimeout); wait.While(quiet < kQuietFrames); co_await NextFrame())
        quiet = std::ranges::any_of(car->AllWheelColliders(), isGrounded) && glm::length(Body().Velocity()) < kStill ? quiet + 1 : 0;
}

Routine ZELK_CrashLane::ParkAtLaneStart() {
    Place(launchLanePos);
    co_await ZELK_Probe::WaitFrames(3);
    co_await SettleAtRest();
}

Routine ZELK_CrashLane::Launch() {
    constexpr float kCoasting = 4;  // m from the wall's centre
    const Vector3 velocity = Throw();
    // Setting the velocity anew each frame makes up for losses on the way; the last 4 m are left
    // to physics, so the wall can stop the car.
    for (Patience wait(kCrashTimeout, Patience::Scaled); wait.While(InFlight()); co_await NextFrame())
        if (glm::length(AtHeight(wall->Position() - Body().Position(), 0)) > kCoasting) Body().SetVelocity(velocity);
    co_await ZELK_Probe::WaitFrames(kFramesAfterCrash);
}

Routine ZELK_CrashLane::Relaunch() {
    co_await ParkAtLaneStart();
    co_await Launch();
}
