// The rig that carries the camera, and the two shots in which the viewer moves it: round the vehicle, and freely.

#include <algorithm>
#include <cmath>

#include "engine/input/Input.h"
#include "engine/math/Rotation.h"
#include "engine/math/Smoothing.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "input/ZELK_InputManager.h"
#include "replay/camera/ZELK_ReplayCameraDirector.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

constexpr float ORBIT_AUTO_DEGREES_PER_SECOND = 12, ORBIT_DEGREES_PER_PIXEL = 0.3f;
constexpr float ORBIT_MIN_PITCH = 5, ORBIT_MAX_PITCH = 60;        // degrees
constexpr float ORBIT_MIN_DISTANCE = 3, ORBIT_MAX_DISTANCE = 15;  // m
constexpr float ORBIT_PULL_IN = 0.3f, ORBIT_CLOSEST = 0.5f;       // m in front of an obstacle, and from the vehicle at least
constexpr float ORBIT_CLEARANCE = 0.3f;                           // m from the vehicle's body; else it rises,
constexpr float ORBIT_RISE_STEP = 2;                              // looks for room in steps of so many degrees,
constexpr float ORBIT_RISE_MARGIN = 1.2f;                         // and goes so many times as far
constexpr float ORBIT_RISE_SECONDS = 0.15f;                       // s, by which it lags
constexpr float ORBIT_FOV = 50;                                   // degrees

constexpr float FREE_SPEED = 10, FREE_BOOST = 3;  // m/s, and its factor
constexpr float FREE_LOOK_DEGREES_PER_SECOND = 90, FREE_MOUSE_DEGREES_PER_PIXEL = 0.1f;
constexpr float FREE_MAX_RADIUS = 40;  // m from the vehicle
constexpr float kSteepest = 89;        // degrees

template <class Vector>
Vector AtMost(float length, Vector v) {
    return glm::length(v) > length ? glm::normalize(v) * length : v;
}

float Axis(const char* more, const char* less) { return Input::Value(more) - Input::Value(less); }

// m/s in the camera's frame, from the panel's stick, the keys and the gamepad together
Vector3 FreeVelocity(Vector3 move) {
    const Vector2 stick = Input::Vector("<Gamepad>/leftStick");
    move += Vector3(stick.x, Axis("<Gamepad>/rightShoulder", "<Gamepad>/leftShoulder"), stick.y);
    bool boost = Input::Held("<Gamepad>/leftStickPress");
    if (!ZELK_InputManager::IsTypingInInputField()) {
        move += Vector3(Axis("<Keyboard>/d", "<Keyboard>/a"), Axis("<Keyboard>/e", "<Keyboard>/q"), Axis("<Keyboard>/w", "<Keyboard>/s"));
        boost = boost || Input::Held("<Keyboard>/leftShift") || Input::Held("<Keyboard>/rightShift");
    }
    return AtMost(1, move) * (boost ? FREE_SPEED * FREE_BOOST : FREE_SPEED);
}

}

void ZELK_ReplayCameraDirector::UpdateRig(float dt) {
    const ZELK_CarController* const car = FocusCar();
    if (activeShot == Shot::TV && car) UpdateTv(*car);
    if (activeShot == Shot::Orbit && car) UpdateOrbit(*car, dt);
    if (activeShot == Shot::Free) UpdateFree(car, dt);
    if (activeShot == Shot::Impact) UpdateImpact(car, dt);
}

void ZELK_ReplayCameraDirector::PoseRig(Vector3 position, Vector3 lookAt, float fieldOfView) {
    SceneObject& rig = *director.CameraRig();
    rig.SetPosition(position);
    if (glm::distance(position, lookAt) > 0.001f) rig.LookAt(lookAt);
    SetFieldOfView(fieldOfView);
}

void ZELK_ReplayCameraDirector::SetFieldOfView(float fieldOfView) {
    playerCamera->targetFieldOfView = fieldOfView;
    if (playerCamera->actualCamera) playerCamera->actualCamera->fieldOfView = fieldOfView;
}

const SceneObject& ZELK_ReplayCameraDirector::Picture() const {
    return playerCamera->actualCamera ? playerCamera->actualCamera->Host() : playerCamera->Host();
}

// Orbit. It begins where the camera is, as far as it reaches.

void ZELK_ReplayCameraDirector::SeedOrbit() {
    const ZELK_CarController* const car = FocusCar();
    if (!car) return;
    const Vector3 offset = Picture().Position() - LookPoint(*car);
    const float length = glm::length(offset);
    if (length < 0.01f) {
        orbit = {.yaw = ToEuler(car->Host().Rotation()).y};
        return;
    }
    orbit = {.yaw = glm::degrees(std::atan2(-offset.x, -offset.z)),
             .pitch = Clamp(glm::degrees(std::asin(Clamp(offset.y / length, -1, 1))), ORBIT_MIN_PITCH, ORBIT_MAX_PITCH),
             .distance = Clamp(length, ORBIT_MIN_DISTANCE, ORBIT_MAX_DISTANCE)};
}

void ZELK_ReplayCameraDirector::OrbitInput(Vector2 deltaPixels, float zoomDelta) {
    if (!Finite(Vector3(deltaPixels, zoomDelta))) return;
    orbit.yaw += deltaPixels.x * ORBIT_DEGREES_PER_PIXEL;
    orbit.pitch = Clamp(orbit.pitch - deltaPixels.y * ORBIT_DEGREES_PER_PIXEL, ORBIT_MIN_PITCH, ORBIT_MAX_PITCH);
    orbit.distance = Clamp(orbit.distance + zoomDelta, ORBIT_MIN_DISTANCE, ORBIT_MAX_DISTANCE);
}

void ZELK_ReplayCameraDirector::UpdateOrbit(const ZELK_CarController& car, float dt) {
    orbit.yaw = Wrap360(orbit.yaw + ORBIT_AUTO_DEGREES_PER_SECOND * dt);
    const float rise = OrbitRise(car);
    if (rise > 0) orbit.rise = std::max(orbit.shownPitch - orbit.pitch, 0.0f);  // a drag doesn't take it through the vehicle
    orbit.rise = Follow(orbit.rise, rise, orbit.riseSpeed, ORBIT_RISE_SECONDS, dt);
    orbit.shownPitch = std::min(orbit.pitch + orbit.rise, ORBIT_MAX_PITCH);
    PoseRig(OrbitCamera(car, orbit.shownPitch, orbit.appliedDistance), LookPoint(car), ORBIT_FOV);
}

// Too near to go round the vehicle, it goes over it, and comes down again behind. Without room above it stays.
float ZELK_ReplayCameraDirector::OrbitRise(const ZELK_CarController& car) {
    const Vector3 ahead = car.Host().Get<RigidBody>()->Position() - car.Host().Position();  // frames show it between two steps
    for (float pitch = orbit.pitch; pitch <= ORBIT_MAX_PITCH; pitch += ORBIT_RISE_STEP) {
        float distance = 0;
        std::array<Collider*, 16> touched;
        const Vector3 place = OrbitCamera(car, pitch, distance) + ahead;
        const auto near = std::span(touched).first(Physics::OverlapSphere(place, ORBIT_CLEARANCE, kAllLayers, touched));
        const bool touches = std::ranges::any_of(near, [&](const Collider* part) { return part->Host().Inside(car.Host()); });
        if (!touches) return ORBIT_RISE_MARGIN * (pitch - orbit.pitch);
    }
    return 0;
}

// In front of what stands in its way
Vector3 ZELK_ReplayCameraDirector::OrbitCamera(const ZELK_CarController& car, float pitch, float& distance) {
    const Ray arm{LookPoint(car), FromEuler({pitch, orbit.yaw, 0}) * -kForward};
    const auto found = std::span(hits).first(Physics::RayCastAll(arm, orbit.distance, kAllLayers, hits));
    const auto obstacle = std::ranges::find_if(found, [&](const Hit& hit) { return !hit.collider->Host().Inside(car.Host()); });
    distance = obstacle != found.end() ? std::max(obstacle->distance - ORBIT_PULL_IN, ORBIT_CLOSEST) : orbit.distance;
    return arm.origin + arm.direction * distance;
}

// Free flight

void ZELK_ReplayCameraDirector::SeedFree() {
    const Vector3 angles = ToEuler(Picture().Rotation());
    free = {.position = Picture().Position(), .yaw = angles.y, .pitch = Clamp(Wrap180(angles.x), -kSteepest, kSteepest)};
    if (playerCamera->actualCamera) free.fieldOfView = Clamp(playerCamera->actualCamera->fieldOfView, 30, 70);
}

void ZELK_ReplayCameraDirector::FreeInput(Vector3 move, Vector2 look) {
    if (!Finite(move) || !Finite(Vector3(look, 0))) return;
    free.moveInput = AtMost(1, move);
    free.lookInput = AtMost(1, look);
}

void ZELK_ReplayCameraDirector::UpdateFree(const ZELK_CarController* car, float dt) {
    Vector2 turn = (free.lookInput + Input::Vector("<Gamepad>/rightStick")) * (FREE_LOOK_DEGREES_PER_SECOND * dt);
    if (Input::Held("<Mouse>/rightButton")) turn += Input::Vector("<Mouse>/delta") * FREE_MOUSE_DEGREES_PER_PIXEL;
    free.yaw += turn.x;
    free.pitch = Clamp(free.pitch - turn.y, -kSteepest, kSteepest);

    const Quaternion rotation = FromEuler({free.pitch, free.yaw, 0});
    free.position += rotation * FreeVelocity(free.moveInput) * dt;
    if (const Vector3 center = car ? car->Host().Position() : free.position; glm::distance(free.position, center) > FREE_MAX_RADIUS)
        free.position = center + glm::normalize(free.position - center) * FREE_MAX_RADIUS;

    director.CameraRig()->SetPosition(free.position);
    director.CameraRig()->SetRotation(rotation);
    SetFieldOfView(free.fieldOfView);
}
