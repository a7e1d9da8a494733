// What the demo does to a vehicle: swapping it, and the stations that it drives through.
#include <gtest/gtest.h>

#include "challenges/demo/ZELK_CustomizationDemo.h"
#include "challenges/demo/ZELK_CustomizationStation.h"
#include "challenges/demo/ZELK_CustomizationTrigger.h"
#include "challenges/demo/ZELK_Demo.h"
#include "challenges/demo/ZELK_GasStation.h"
#include "challenges/demo/ZELK_SpeedLimiter.h"
#include "challenges/demo/ZELK_SpikeStrip.h"
#include "challenges/demo/ZELK_TransportOnTrigger.h"
#include "challenges/demo/ZELK_UI_ReplayDemoHint.h"
#include "content/scenes/SceneKit.h"
#include "content/scenes/Stations.h"
#include "damage/ZELK_Damage.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/core/Preferences.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "engine/ui/Text.h"
#include "replay/ZELK_ReplayDirector.h"
#include "tests/support/TestPlayer.h"
#include "tests/ui/DrivingScreen.h"
#include "ui/customization/Managers.h"
#include "ui/customization/ZELK_Customizer.h"
#include "vehicle/ZELK.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// Builds a trigger box and puts a station of the given type on the same object. The box is
// complete before the station is added, so a station that looks for its collider at that moment
// finds it ready.
template <class Station>
Station& AddZone(Vector3 center, Vector3 size) {
    SceneObject& zone = World::Create("Zone");
    auto& box = zone.Add<BoxCollider>();
    box.trigger = true;
    box.center = center;
    box.size = size;
    return zone.Add<Station>();
}

// Services and a vehicle are in the scene before the demo joins it. The car stands at (20, 0, 20)
// and faces right, which is why the tests below push it along x.
ZELK_Demo& AddDemo() {
    SceneObject& scene = World::Create("Scene");
    content::SceneKit::AddServices(scene);
    content::SceneKit::AddVehicle(scene, content::kSedan, {20, 0, 20}, kRight);
    return scene.Add<ZELK_Demo>();
}

}

TEST(VehicleSwap, TakesNoTimeAfterTheWarmUpAndKeepsHeadingAndSpeed) {
    TestWorld world;
    ZELK_Demo& demo = AddDemo();
    world.Run(2);
    // Two steps in, the warm-up is still running, and a plain request is turned down.
    EXPECT_FALSE(demo.RequestSpawn());
    world.RunUntil([&] { return !demo.IsWarmingUp(); });
    // Held as a Ref because this car does not outlive the swaps; the reference has to test false
    // at the end.
    const Ref<ZELK_CarController> first = &TestPlayer::Car();
    first->Rigid()->SetVelocity(kRight * 22.0f);

    // Index 99 is beyond the list and ends up at the last vehicle, 5. Going 5, 2, 5 also covers a
    // vehicle that returns from the pool.
    for (const int index : {99, 2, 99}) {
        demo.SelectVehicle(index);
        demo.Spawn();
        ZELK_CarController& car = TestPlayer::Car();
        EXPECT_EQ(demo.pooledVehicles[std::min(index, 5)], &car);
        // Read before another step runs, so it shows the speed handed over by the swap itself. The
        // start is 22 m/s, or 79.2 km/h, and a second later the car's own reading may differ by 5
        // km/h.
        const float before = car.Rigid()->Velocity().x;
        world.RunSeconds(1);
        EXPECT_GT(before, 19);
        EXPECT_NEAR(car.speed, 3.6f * before, 5);
        EXPECT_TRUE(car.engineRunning && car.canControl && car.Damage()->repaired);
    }
    EXPECT_FALSE(first);
    EXPECT_FALSE(demo.pooledVehicles[2]->Host().Active());
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}

TEST(VehicleSwap, BringsAVehicleBackAsTheWorkshopLeftIt) {
    TestWorld world;
    ZELK_Demo& demo = AddDemo();
    world.Run(2);
    world.RunUntil([&] { return !demo.IsWarmingUp(); });
    ZELK_Customizer& customizer = *TestPlayer::Car().Customizer();
    // The key is taken from the first car now, because another car is the current one after the
    // swap.
    const std::string key = customizer.saveFileName;
    customizer.PaintManager()->Paint({1, 0, 0, 1});

    for (const int index : {2, 0}) {
        bool arrived = false;
        // The swap takes several steps, so the test waits for the callback before it asks for the
        // next vehicle.
        demo.RequestSpawn(index, {}, {}, {}, [&] { arrived = true; });
        world.RunUntil([&] { return arrived; });
    }
    // The upgrade makes the returned car store its loadout. Had the paint been lost in the swap,
    // the stored text would now lack the red.
    TestPlayer::Car().Customizer()->UpgradeManager()->UpgradeEngine();
    const auto stored = ZELK_CustomizationLoadout::FromJson(Preferences::Text(key));
    EXPECT_EQ(stored->paint, Color(1, 0, 0, 1));
    EXPECT_EQ(stored->engineLevel, 1);
    // Takes the entry out again, so that a later test does not find this car's paint and engine
    // level.
    Preferences::Remove(key);
}

TEST(VehicleSwap, AWarmUpThatIsCutShortPutsItsVehicleAwayAndTheNextSwapWaits) {
    TestWorld world;
    ZELK_Demo& demo = AddDemo();
    // Stops as soon as the pool has its first vehicle, which is in the middle of the warm-up.
    world.RunUntil([&] { return !demo.pooledVehicles.empty(); });
    demo.SetEnabled(false);
    const SceneObject& warmed = demo.pooledVehicles[0]->Host();
    EXPECT_FALSE(warmed.Active());
    // The vehicle has just been switched off, so the search has to include inactive objects.
    EXPECT_GT(warmed.FindBelow<ZELK_DeformationSolver>(Inactive::Include)->islandsPerBuildStep, 0);

    demo.SetEnabled(true);
    bool arrived = false;
    // The request is accepted although the vehicles are not ready. It is carried out later, and by
    // then the islands of the new car must be built.
    EXPECT_TRUE(demo.RequestSpawn(3, {}, {}, {}, [&] { arrived = true; }));
    EXPECT_TRUE(TestPlayer::Reads("Loading vehicles..."));
    world.RunUntil([&] { return arrived; }, 10);
    EXPECT_TRUE(arrived && TestPlayer::Car().DeformationSolver()->IslandsBuilt());
    EXPECT_FALSE(TestPlayer::Reads("Loading vehicles..."));
}

TEST(Zones, EachGasStationFillsOnceAStep) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    // Both zones cover the car. In 2 s the value goes from 10 to 14, which is 2 a second; if each
    // zone filled by itself, it would reach 18.
    for (int i = 0; i < 2; ++i) AddZone<ZELK_GasStation>({}, Vector3(20));
    world.Run(5);
    auto& tank = *driver.car.Host().FindBelow<ZELK_FuelTank>();
    tank.fuelTankCapacity = 10;
    world.RunSeconds(2);
    EXPECT_NEAR(tank.fuelTankCapacity, 14, 0.01f);
}

TEST(Zones, OverlappingLimitersGiveAVehicleItsOwnDampingBack) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    world.Run(5);
    RigidBody& body = *driver.car.Rigid();
    const float own = body.linearDamping;
    // The zones reach from z = 15 to 25 and from 21 to 31, so a car at 23 is inside both. The
    // second must not take the damping set by the first for the car's own.
    for (const float z : {20.0f, 26.0f}) AddZone<ZELK_SpeedLimiter>({0, 0, z}, Vector3(10));
    driver.inputs->throttleInput = 1;
    world.RunUntil([&] { return driver.Position().z > 23; });
    EXPECT_NEAR(body.linearDamping, 0.02f * driver.Speed(), 0.01f);
    // Switching the car off inside the zones has to restore the damping at once, without a step in
    // between.
    driver.car.Host().SetActive(false);
    EXPECT_EQ(body.linearDamping, own);
    driver.car.Host().SetActive(true);
    // After being switched off, the car needs its engine started and the test's inputs handed over
    // again before it can drive out.
    driver.car.StartEngine();
    driver.car.Inputs()->OverrideInputs(driver.inputs);
    driver.inputs->throttleInput = 1;
    world.RunUntil([&] { return driver.Position().z > 40; });
    EXPECT_EQ(body.linearDamping, own);
}

TEST(Zones, SpikesPunctureOnlyTheWheelsOnThem) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    // The strip covers x from 0.5 to 1.5 and z from 9.2 to 10.8, so the wheels on the right run
    // over it and those on the left pass beside it.
    AddZone<ZELK_SpikeStrip>({1, 0.5f, 10}, {1, 1, 1.6f});
    driver.inputs->throttleInput = 1;
    // At z = 14 the rear wheels are past the strip as well.
    world.RunUntil([&] { return driver.Position().z > 14; });
    for (const Ref<ZELK_WheelCollider>& wheel : driver.car.AllWheelColliders())
        EXPECT_EQ(wheel->deflated, driver.car.Host().PointToLocal(wheel->Host().Position()).x > 0) << wheel->Host().name;
    EXPECT_FALSE(driver.car.Damage()->repaired);
}

TEST(Zones, TheCustomizationTriggerHoldsAVehicleAndComesBackWhenItHasLeft) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    // The trigger needs a vehicle that can be customized, so one is added where the sedan comes
    // without.
    if (!driver.car.Customizer()) driver.car.Host().AddChild("Customizer").Add<ZELK_Customizer>();
    auto& showroom = World::Create("Showroom").Add<ZELK_CustomizationDemo>();
    showroom.location = &showroom.Host();
    showroom.location->SetPosition({0, 0.5f, 20});
    auto& zone = AddZone<ZELK_CustomizationTrigger>({0, 0, 8}, Vector3(3));
    zone.trigger = &World::Create("Sign");

    driver.inputs->throttleInput = 1;
    // The throttle stays down for the whole 5 s. The car can still be at z = 20 afterwards only if
    // the showroom holds it there.
    world.RunSeconds(5);
    EXPECT_NEAR(driver.Position().z, 20, 0.5f);
    EXPECT_FALSE(zone.trigger->Active());
    showroom.DisableCustomization();
    // The throttle is still down, so the car drives off once it is released. The sign has to
    // return when it is about 10 m from the showroom spot.
    world.RunUntil([&] { return zone.trigger->Active(); }, 10);
    EXPECT_NEAR(driver.Position().z, 30, 0.5f);
}

TEST(Zones, ATransporterKeepsSpeedAndHeadingUnlessItResetsThem) {
    for (const bool reset : {false, true}) {
        TestWorld world;
        TestDriver driver(content::Sedan());
        auto& zone = AddZone<ZELK_TransportOnTrigger>({0, 0, 12}, Vector3(3));
        zone.transportToHere = &World::Create("Arrival");
        zone.transportToHere->SetPosition({50, 0.5f, 0});
        // The arrival faces right while the car comes in facing forward, so the two cases end with
        // different headings.
        zone.transportToHere->SetRotation(Facing(kRight));
        zone.resetVelocity = zone.resetRotation = reset;
        driver.inputs->throttleInput = 1;
        world.RunUntil([&] { return driver.Position().x > 40; });
        world.Run(2);
        // The flag serves as a number here: the forward vector's x should be 1 after a reset and 0
        // without one.
        EXPECT_NEAR(driver.car.Host().Forward().x, reset, 0.05f);
        EXPECT_EQ(glm::length(driver.car.Rigid()->Velocity()) < 2, reset);
    }
}

TEST(Zones, TheWorkshopBayOpensOnlyForThePlayer) {
    DrivingScreen screen;
    AddZone<ZELK_CustomizationStation>({}, Vector3(8));
    // This car is put in the bay without becoming the player's, and the panel has to stay shut.
    const Ref<ZELK_CarController> other = ZELK::SpawnKWEP(ZELK_DemoVehicles::Instance()->vehicles[0].get(), kUp, {}, false, false, false);
    screen.world.Run(5);
    EXPECT_FALSE(screen.dashboard.customization->Active());
    // Clears the bay first, as the player's car is about to be set down on the same spot.
    other->Host().SetActive(false);
    ZELK::Transport(&screen.car, kUp, {});
    screen.world.Run(5);
    EXPECT_TRUE(screen.dashboard.customization->Active());
}

TEST(Zones, AVehicleEntersOnceHoweverManyCollidersItHasAndNeverInAReplay) {
    DrivingScreen screen;
    SceneObject& panel = *screen.dashboard.customization;
    AddZone<ZELK_CustomizationStation>({20, 0, 40}, {8, 8, 5});
    int opened = 0;
    // Looks at the panel after every step and closes it again, so each opening adds one. If a
    // second collider of the same car opened it again, the count would go up.
    const auto watch = [&](auto until) {
        while (!until()) {
            screen.world.Run(1);
            opened += panel.Active();
            panel.SetActive(false);
        }
    };
    const auto driveThrough = [&] {
        ZELK::Transport(&screen.car, {20, 0.5f, 30}, {});
        watch([&] {
            // Sets the speed anew before each step, so the car crosses the zone, z from 37.5 to
            // 42.5, at an even 4 m/s.
            screen.car.Rigid()->SetVelocity(kForward * 4.0f);
            return screen.car.Host().Position().z > 50;
        });
    };
    driveThrough();
    EXPECT_EQ(opened, 1);

    ZELK::StartReplay();
    ZELK_ReplayDirector& replay = *ZELK_ReplayDirector::Current();
    replay.Seek(0);
    replay.SetPaused(false);
    // The recorded drive ended just past z = 50, so 49 is reached before the recording runs out.
    // The car has then been through the zone again and the count must still be 1.
    watch([&] { return screen.car.Host().Position().z > 49; });
    replay.StopReplay();
    EXPECT_EQ(opened, 1);
    driveThrough();
    EXPECT_EQ(opened, 2);
}

TEST(ReplayHint, PromptsForAWhileAfterAHardCrashOfThePlayer) {
    TestWorld world;
    // The test needs the demo's scene and car but not its warm-up, so the demo is switched off
    // before the first step.
    AddDemo().SetEnabled(false);
    auto& hint = World::Create("Hint").Add<ZELK_UI_ReplayDemoHint>();
    hint.statusText = &hint.Host().Add<Text>();
    // The near face of the wall is at x = 25.5. From x = 20 at 12 m/s the car hits it within half
    // a second.
    TestWorld::AddBox({26, 1, 20}, {1, 2, 10});
    world.Run(5);
    TestPlayer::Car().Rigid()->SetVelocity(kRight * 12.0f);
    world.RunSeconds(1);
    EXPECT_EQ(hint.statusText->Value(), hint.crashPrompt);
    world.RunSeconds(hint.statusSeconds);
    EXPECT_EQ(hint.statusText->Value(), "");
}

TEST(CrashMachines, EachDamagesACarAndLeavesItAboveTheGround) {
    for (const int lane : {-1, 0, 1}) {
        TestWorld world;
        content::AddCrashMachines(World::Create("Scene"), {0, 0, 30}, kForward);
        world.RunSeconds(9);  // the press is up, the hammer swings
        // The middle car starts inside its machine and stands still, while the outer two start 6 m
        // before theirs and creep in with a fifth of the throttle.
        TestDriver driver(content::Sedan(), {content::kMachineSpacing * static_cast<float>(lane), 0.5f, lane == 0 ? 30.0f : 24.0f});
        driver.inputs->throttleInput = lane == 0 ? 0 : 0.2f;
        float lowest = 1, fastest = 0;
        for (int step = 0; step < 400; ++step) {
            world.Run(1);
            // The extremes are gathered over all 400 steps, so a car that is pushed through the
            // ground or flung away for a moment is noticed even if it comes to rest properly.
            lowest = std::min(lowest, driver.Position().y);
            fastest = std::max(fastest, glm::length(driver.car.Rigid()->Velocity()));
        }
        EXPECT_FALSE(driver.car.Damage()->repaired) << lane;
        EXPECT_GT(lowest, 0) << lane;
        EXPECT_LT(fastest, 25) << lane;
    }
}
