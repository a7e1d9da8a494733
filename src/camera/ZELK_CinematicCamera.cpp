/*
 * Turns its object each frame towards the heading opposite to the followed vehicle's and sets it
 * 10 m back from the vehicle along its own view, which brings it out in front.
 */
#include "camera/ZELK_CinematicCamera.h"

#include "camera/ZELK_Camera.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "vehicle/ZELK_SceneManager.h"

void ZELK_CinematicCamera::OnCreate() {
    if (!pivot) pivot = &Host().AddChild("Pivot");
}

void ZELK_CinematicCamera::OnFrame() {
    constexpr float kAhead = 10, kTurnRate = 3;  // m, 1/s

    const ZELK_Camera* const player = ZELKSceneManager().activePlayerCamera.get();
    const ZELK_CarController* const vehicle = player ? player->cameraTarget.playerVehicle.get() : nullptr;
    if (!vehicle) return;

    const engine::Vector3 own = engine::ToEuler(Host().Rotation());
    const float heading = engine::ToEuler(vehicle->Host().Rotation()).y + 180;
    Host().SetRotation(engine::Mix(Host().Rotation(), engine::FromEuler({own.x, heading, own.z}), kTurnRate * engine::Time::Delta()));
    // Uses the rotation just set, so the vehicle stays centred even during the turn.
    Host().SetPosition(vehicle->Host().Position() - Host().Forward() * kAhead);
}
