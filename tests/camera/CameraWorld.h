/*
 * Builds a fresh world with cameras and one driven car for each test and lets it run three
 * seconds, so that checks through Eye and CarInPicture start from a settled view.
 */
#pragma once

#include <gtest/gtest.h>

#include "camera/ZELK_Camera.h"
#include "content/scenes/Cameras.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"

using CameraMode = ZELK_Camera::CameraMode;

// The sedan on the plain, with all cameras that a scene has.
struct CameraWorld : testing::Test {
    // Declared first, so it exists before the objects created in it and goes after them.
    TestWorld world;
    ZELK_SceneManager& manager = engine::World::Create("Scene Manager").Add<ZELK_SceneManager>();
    ZELK_Camera& rig = AddCameras();
    TestDriver driver{content::Sedan(), {5, 0.5f, 5}};
    ZELK_CarController& car = driver.car;

    CameraWorld() { world.RunSeconds(3); }

    engine::SceneObject& Eye() const { return rig.actualCamera->Host(); }
    // In the eye's axes: z is how far ahead the car is, so an eye 6 m behind it with the same
    // heading gives z 6.
    engine::Vector3 CarInPicture() const { return glm::inverse(Eye().Rotation()) * (car.Host().Position() - Eye().Position()); }  // m
    void Hit(float impulse) {  // N s, from ahead
        const engine::Collision blow{.impulse = {0, 0, -impulse}, .other = car.Host()};
        ZELK_Events::Event_OnZELKCollision(car, blow);
        world.Run(1);
    }

private:
    static ZELK_Camera& AddCameras() {
        engine::SceneObject& scene = engine::World::Create("Cameras");
        content::AddCameras(scene);
        return *scene.FindBelow<ZELK_Camera>();
    }
};
