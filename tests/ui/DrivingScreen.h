/*
 * Builds a drivable scene for the tests under an inactive root, then switches the root on and runs
 * five frames, so that a test starts with everything set up. Members are initialized in
 * declaration order: the world must exist before the scene, and the scene before the dashboard and
 * car placed in it.
 */
#pragma once

#include <gtest/gtest.h>

#include "content/panels/DrivingCanvas.h"
#include "content/scenes/SceneKit.h"
#include "engine/core/Preferences.h"
#include "engine/core/Screen.h"
#include "engine/core/World.h"
#include "tests/support/TestUser.h"
#include "tests/support/TestWorld.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "vehicle/settings/ZELK_Settings.h"

// The player in a sedan on the plain, with the driving canvas.
struct DrivingScreen {
    TestWorld world;
    engine::SceneObject& scene = NewScene();
    ZELK_UI_ModernDashboard& dashboard = content::AddDrivingCanvas(scene);
    ZELK_CarController& car = content::SceneKit::AddVehicle(scene, content::kSedan, {20, 0, 20}, engine::kForward);

    DrivingScreen() {
        dashboard.ZELKSettings().mobileControllerEnabled = engine::Screen::mobile;  // the asset has seen only the first screen
        scene.SetActive(true);
        world.Run(5);
    }
    ~DrivingScreen() { Forget(); }

    TestUser User(TestUser::Means means) {
        return {means, [this] { world.Run(1); }};
    }

    template <class T>
    T& Find() const {
        return *scene.FindBelow<T>(engine::Inactive::Include);
    }

private:
    static void Forget() {
        for (const char* key : {"ZELK_ModernGaugeStyle", "ZELK_ModernUITheme"}) engine::Preferences::Remove(key);
    }

    // Stored choices are dropped here before the scene is built, and again in the destructor, so
    // that a gauge style or theme chosen in one test does not reach the next.
    static engine::SceneObject& NewScene() {
        Forget();
        engine::SceneObject& root = engine::World::Create("Scene");
        root.SetActive(false);
        content::SceneKit::AddServices(root);
        return root;
    }
};
