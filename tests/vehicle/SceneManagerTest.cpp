// The scene's register of vehicles: who drives what, and moving vehicles elsewhere.
#include <gtest/gtest.h>

#include "camera/ZELK_Camera.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "engine/physics/Terrain.h"
#include "engine/physics/TerrainCollider.h"
#include "tests/support/SmallCar.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/trailer/ZELK_TrailerAttacher.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;

// Of the four vehicles, two are kept from the player: one by its flag, one because it carries an
// AI. So the second must get the wheel, though it is neither the first nor the last to be spawned.
TEST(SceneManager, GivesThePlayerTheLastVehicle) {
    TestWorld world;
    ZELK_SceneManager& manager = ZELK_SceneManager::Instance();
    std::vector<ZELK_CarController*> changes;
    ZELK_Events::OnVehicleChangedToVehicle.Add(manager, [&](ZELK_CarController* car) { changes.push_back(car); });
    auto& camera = World::Create("Camera").Add<ZELK_Camera>();

    ZELK_CarController& plan = SmallCar::Plan();
    World::Instantiate(plan, {0, 0.2f, 0});
    ZELK_CarController& second = World::Instantiate(plan, {5, 0.2f, 0});
    // Set ahead of the spawn, because registration takes place within Instantiate: the checks on
    // the manager below hold before a frame has run.
    ZELK_CarController::SetPendingNeverAutoRegister(true);
    ZELK_CarController& third = World::Instantiate(plan, {10, 0.2f, 0});
    plan.OtherAddonsManager()->Host().AddChild("AI").Add<ZELK_AI>();
    ZELK_CarController& robot = World::Instantiate(plan, {15, 0.2f, 0});

    EXPECT_EQ(manager.activePlayerVehicle, &second);
    EXPECT_TRUE(third.neverAutoRegister);
    EXPECT_EQ(manager.allVehicles.size(), 4u);
    // Registration itself announces nothing. The event follows in the frames, and then once, for
    // the second vehicle, without a word about the first.
    EXPECT_TRUE(changes.empty());
    world.Run(3);
    EXPECT_EQ(changes, std::vector<ZELK_CarController*>{&second});
    EXPECT_EQ(camera.cameraTarget.playerVehicle, &second);
    EXPECT_TRUE(second.IsControllableByPlayer());
    EXPECT_FALSE(robot.IsControllableByPlayer());

    manager.DeRegisterPlayer();
    EXPECT_EQ(changes.back(), nullptr);
    EXPECT_FALSE(second.canControl);
    // With nobody left to take out of the car, another call must raise no event: the list stays at
    // the second vehicle and null.
    manager.DeRegisterPlayer();
    EXPECT_EQ(changes.size(), 2u);

    World::DestroyNow(&robot.Host());
    EXPECT_EQ(manager.allVehicles.size(), 3u);
}

TEST(SceneManager, TransportsAVehicleWithItsTrailer) {
    TestWorld world;
    SmallCar driver;
    driver.inputs->throttleInput = 1;
    driver.car.OtherAddonsManager()->Host().AddChild("Hitch").Add<ZELK_TrailerAttacher>();
    auto& towed = World::Create("Trailer").Add<RigidBody>();
    towed.SetPosition({0, 1, -5});
    towed.Host().Add<Joint>().Connect(driver.car.Rigid());
    towed.Host().Add<ZELK_TrailerController>();
    // The car has to be rolling, or the zero velocity after the transport would prove nothing.
    world.Run(100);
    RigidBody& body = *driver.car.Rigid();
    ASSERT_GT(body.Velocity().z, 2);
    body.interpolated = towed.interpolated = true;
    world.Run(2);

    const Vector3 place{100, 0.2f, 50};
    const Quaternion right = TurnAbout(kUp, 90);
    // The trailer's place in the car's own axes, about 5 m behind it. Turned right by 90 degrees,
    // behind becomes -x, so the trailer is expected near x = 95, z = 50.
    const Vector3 offset = glm::inverse(body.Rotation()) * (towed.Position() - body.Position());
    driver.car.ZELKSceneManager().Transport(&driver.car, place, right);
    EXPECT_EQ(body.Position(), place);
    EXPECT_EQ(body.Velocity(), Vector3{});
    EXPECT_LT(glm::distance(towed.Position(), place + right * offset), 1e-3f);

    // The next picture shows it there, not on its way.
    Time::frameLength = 0.001f;
    // A frame of 1 ms falls between two physics steps, where an interpolated body is drawn between
    // poses. If the pose from before the transport still took part, the car would appear metres
    // away from its place.
    world.Run(1);
    EXPECT_LT(glm::distance(driver.car.Host().Position(), place), 0.01f);
}

TEST(SceneManager, KnowsTheTerrainUnderAWheel) {
    TestWorld world;
    ZELK_SceneManager& manager = ZELK_SceneManager::Instance();
    const auto addTerrain = [](bool withData) -> Collider& {
        SceneObject& object = World::Create("Hills");
        auto& terrain = object.Add<Terrain>();
        if (withData) terrain.data = std::make_shared<TerrainData>();
        return object.Add<TerrainCollider>();
    };
    Collider &hills = addTerrain(true), &broken = addTerrain(false);
    EXPECT_EQ(manager.GetTerrain(&hills), nullptr);  // not gathered yet
    world.Run(5);
    ASSERT_NE(manager.GetTerrain(&hills), nullptr);
    EXPECT_EQ(manager.GetTerrain(&hills)->mTerrainData, hills.Host().Get<Terrain>()->data);
    EXPECT_EQ(manager.GetTerrain(&broken), nullptr);
    // Both objects are called Hills, so the count matters: the one without data is reported, and
    // once, not in each of the five frames.
    EXPECT_EQ(TestWorld::Logged("Terrain data of the Hills is missing!"), 1);
    EXPECT_NE(manager.GetTerrain(&addTerrain(true)), nullptr);  // came later
}
