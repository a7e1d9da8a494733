// Slips of a caller: parts that are destroyed under a driving car, and values that are no numbers.
#include <gtest/gtest.h>

#include <functional>
#include <limits>

#include "content/vehicles/Driver.h"
#include "content/vehicles/VehicleBuilder.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "replay/ZELK_ReplayDirector.h"
#include "tests/support/SmallCar.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/ai/ZELK_AIDynamicObstacleAvoidance.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/settings/ZELK_RuntimeSettings.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

constexpr float kNan = std::numeric_limits<float>::quiet_NaN();

// Changes the step length once, from inside a physics step, and then switches itself off so that
// it doesn't repeat.
struct StepSetter : Component {  // within a step, whose length stays
    float length = 0;
    void OnPhysicsStep() override {
        Time::stepLength = length;
        SetEnabled(false);
    }
};

}

TEST(Misuse, OneBrokenCarLeavesTheOthersAlone) {
    // Each slip takes a part away from a driving car or wakes a part whose car is gone. Some add a
    // driver as well, so that its components meet the gap.
    const std::function<void(ZELK_CarController&)> slips[]{
        [](auto& car) { World::Destroy(car.Rigid()); },
        [](auto& car) { World::Destroy(&car); },
        [](auto& car) {
            content::AddDriver(car);
            World::Destroy(car.Rigid());
        },
        [](auto& car) {
            World::DestroyNow(car.OtherAddonsManager());
            content::AddDriver(car);
        },
        [](auto& car) {
            // Fetched first, since the car can't be asked for it after its end.
            ZELK_Input& inputs = *car.Inputs();
            World::DestroyNow(&car);
            inputs.SetEnabled(true);
        },
        [](auto& car) {
            content::AddDriver(car);
            // The word template is needed because the type of car depends on the lambda's auto
            // parameter.
            auto& avoidance = *car.Host().template FindBelow<ZELK_AIDynamicObstacleAvoidance>();
            World::DestroyNow(&car);
            avoidance.SetEnabled(true);
        },
    };
    for (const auto& slip : slips) {
        // The distance from the start of the array is the number of the case.
        SCOPED_TRACE(&slip - slips);
        TestWorld world;
        TestDriver broken(content::Sedan()), sound(content::Sedan(), {10, 0.5f, 0});
        broken.inputs->throttleInput = sound.inputs->throttleInput = 1;
        world.Run(10);
        slip(broken.car);
        world.RunSeconds(3);
        EXPECT_GT(sound.Speed(), 20);
        // The broken car may stand still, but nothing may throw out of its update.
        EXPECT_EQ(TestWorld::exceptions, 0);
    }
}

TEST(Misuse, ACarWithoutAHullDrivesUpright) {
    TestWorld world;
    content::VehicleSpec spec = content::Sedan();
    // Without a hull the body gets no shape from it, so weight and balance have to come from
    // elsewhere.
    spec.hull.clear();
    TestDriver driver(content::BuildBareVehicle(spec), {0, 0.7f, 0});
    driver.inputs->throttleInput = 1;
    world.RunSeconds(3);
    EXPECT_GT(driver.Speed(), 20);
    // Within about 8 degrees of upright.
    EXPECT_GT(driver.car.Host().Up().y, 0.99f);
}

TEST(Misuse, TheCarDrivesOnAfterValuesThatMakeNoSense) {
    // Some of these are no numbers from the start. Others, such as 3e38, are still finite but
    // overflow a float in the next multiplication, so a check of the input alone doesn't catch
    // them.
    const std::function<void(TestDriver&)> slips[]{
        [](auto& driver) { driver.inputs->throttleInput = kNan; },
        [](auto& driver) { driver.inputs->throttleInput = kNoLimit; },
        [](auto& driver) {
            driver.car.Rigid()->SetAngularVelocity({0, 3e38f, 0});
        },
        [](auto& driver) {
            driver.car.Rigid()->AddForce({0, -3e38f, 0}, ForceKind::Impulse);
        },
        [](auto& driver) {
            // A place so far off that its square overflows, and a rotation of length 0, which has
            // no direction.
            ZELK::Transport(&driver.car, {1e30f, 0, 0}, {0, 0, 0, 0});
        },
        [](auto& driver) { driver.car.AllWheelColliders()[2]->SetFrictionCurvesSideways(0.35f, 1e-30f, 0.5f, 0.75f); },
        [](auto& driver) { driver.car.AllWheelColliders()[2]->SetFrictionCurvesForward(0.35f, 3e38f, 0.5f, 3e38f); },
        [](auto& driver) { driver.car.AllWheelColliders()[2]->SetRadius(1e30f); },
        [](auto& driver) {
            driver.car.Gearbox()->OverrideGear(-2000000000, 1, ZELK_Gearbox::GearState::InForwardGear);
            // Hands the absurd gear back to the automatic, which has to find its way from there.
            driver.car.Gearbox()->overrideGear = false;
        },
    };
    for (const auto& slip : slips) {
        SCOPED_TRACE(&slip - slips);
        TestWorld world;
        TestDriver driver(content::Sedan());
        world.Run(10);
        slip(driver);
        // Lets the bad value spread through the car before it is put back in place.
        world.Run(2);
        ZELK::Transport(&driver.car, {0, 0.5f, 0}, {});
        driver.inputs->throttleInput = 1;
        world.RunSeconds(3);
        // Comparisons with NaN are false, so this and the next line also fail if the values are no
        // numbers.
        EXPECT_GT(driver.Speed(), 15);
        EXPECT_GT(driver.car.engineRPM, 700);
    }
}

TEST(Misuse, PhysicsStepsOfALengthThatMakesNoSenseAreRefused) {
    for (const float length : {0.0f, -0.02f, kNan, kNoLimit}) {
        TestWorld world;
        // The bad length comes in two ways: first from the settings, later from a script within a
        // step.
        ZELK_RuntimeSettings::ZELKSettingsInstance().fixedTimeStep = length;
        ZELK_SceneManager::Instance().Host().Add<ZELK_ReplayDirector>();  // plans its memory by the step
        TestDriver driver(content::Sedan());
        driver.inputs->throttleInput = 1;
        world.RunSeconds(1.5f);
        World::Create("Script").Add<StepSetter>().length = length;
        world.RunSeconds(1.5f);
        EXPECT_GT(driver.Speed(), 20) << length;
        // One refusal for the settings and one for the script.
        EXPECT_EQ(TestWorld::Logged("A physics step can't last"), 2);
    }
}

TEST(Misuse, TheCarDrivesOnAfterAMassThatMakesNoSense) {
    for (const float mass : {kNan, kNoLimit, 1e30f}) {
        TestWorld world;
        TestDriver driver(content::Sedan());
        world.Run(10);
        // Puts the bad mass in and keeps the good one, which is given back before the car drives
        // again.
        const float sound = std::exchange(driver.car.Rigid()->mass, mass);
        world.RunSeconds(1);
        driver.car.Rigid()->mass = sound;
        ZELK::Transport(&driver.car, {0, 0.5f, 0}, {});
        driver.inputs->throttleInput = 1;
        world.RunSeconds(3);
        EXPECT_GT(driver.Speed(), 15) << mass;
    }
}

TEST(Misuse, ACarThatIsMovedDuringABurnoutStaysWhereItWasPut) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    world.Run(20);
    driver.inputs->throttleInput = driver.inputs->brakeInput = 1;
    world.Run(30);
    // Without a burnout the rest would prove nothing, so the test ends here.
    ASSERT_TRUE(driver.car.Inputs()->IsBurningOut());
    const Vector3 place = driver.Position() + Vector3(20, 0, 0);
    // Moves the object directly, not through Transport, with both pedals still down. A burnout
    // that holds on to its old place would pull the car back.
    driver.car.Host().SetPosition(place);
    world.Run(25);
    EXPECT_LT(glm::distance(driver.Position(), place), 0.1f);
}

TEST(Misuse, ASpawnGivesNoCarThatCannotBe) {
    TestWorld world;
    const ZELK_CarController& plan = SmallCar::Plan();
    // This rotation has a length of about 1.12, so it must be normalized for the nose to be a
    // vector of length 1.
    const auto* const car = ZELK::SpawnKWEP(&plan, {}, {1, 0, 0.5f, 0}, false, true, true);
    EXPECT_NEAR(glm::length(car->Host().Forward()), 1, 1e-5f);
    EXPECT_EQ(ZELK::SpawnKWEP(&plan, {kNan, 0, 0}, {}, true, true, true), nullptr);
    EXPECT_EQ(ZELK::SpawnKWEP(&plan, {}, {0, 0, 0, 0}, true, true, true), nullptr);
    // A listener destroys the car while it is being spawned; the caller must then get null and not
    // a pointer to a dead car.
    ZELK_Events::OnZELKSpawned.Add(ZELK_SceneManager::Instance(), [](ZELK_CarController& car) { World::DestroyNow(&car.Host()); });
    EXPECT_EQ(ZELK::SpawnKWEP(&plan, {}, {}, true, true, true), nullptr);
}

TEST(Misuse, ACarMayBeDestroyedInItsOwnCrash) {
    // Drives a car into a wall and destroys it from within the given event, while the code that
    // raised it is still running. The events pass different arguments after the car, hence the
    // generic listener.
    const auto expectCleanEnd = [](auto& event) {
        TestWorld world;
        TestWorld::AddBox({20, 1, 40}, {10, 2, 1});
        TestDriver driver(content::Sedan(), {20, 0.5f, 20});
        // A reference that turns false when its car is gone, which a plain pointer wouldn't show.
        const Ref<ZELK_CarController> car = &driver.car;
        world.RunSeconds(1.5f);
        // At 30 m/s the wall, about 20 m ahead, is reached well within the two seconds below.
        driver.car.Rigid()->SetVelocity({0, 0, 30});
        event.Add(ZELK_SceneManager::Instance(), [](ZELK_CarController& crashed, const auto&...) { World::DestroyNow(&crashed.Host()); });
        world.RunSeconds(2);
        // That the car is gone also proves that the event was raised.
        EXPECT_FALSE(car);
        EXPECT_EQ(TestWorld::log, std::vector<std::string>());
    };
    expectCleanEnd(ZELK_Events::OnZELKCollisionEnter);
    expectCleanEnd(ZELK_Events::OnZELKCollision);
    expectCleanEnd(ZELK_Events::OnZELKImpact);
    expectCleanEnd(ZELK_Events::OnZELKZoneDamaged);
    expectCleanEnd(ZELK_Events::OnZELKDamaged);
    expectCleanEnd(ZELK_Events::OnZELKLightBroken);
}

TEST(Misuse, ThePlayerIsToldToHaveNoVehicleAlsoAfterItWasDestroyed) {
    TestWorld world;
    ZELK_SceneManager& manager = ZELK_SceneManager::Instance();
    SmallCar driver;
    world.Run(2);
    World::Destroy(&driver.car.Host());
    world.Run(2);
    int changes = 0;
    // Added after the car's end, so only what the calls below cause is counted.
    ZELK_Events::OnVehicleChanged.Add(manager, [&] { ++changes; });
    ZELK::DeRegisterPlayerVehicle();
    ZELK::DeRegisterPlayerVehicle();
    // The first call still has a lost vehicle to clear and tells so; the second finds nothing to
    // change.
    EXPECT_EQ(changes, 1);
}
