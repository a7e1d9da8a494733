// Whole cars on real bodies: standing, driving, climbing, crashing, and losing wheels.
#include "wheels/ZELK_WheelSolver.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "tests/wheels/TestCar.h"
#include "wheels/ZELK_WheelSolverWorld.h"

using namespace engine;

namespace {

constexpr float kWeight = 1500 * 9.81f;                 // N

float SuspensionForce(const TestCar& car) {
    float force = 0;
    for (const ZELK_WheelCollider* wheel : car.wheels) force += wheel->SuspensionForceN();
    return force;
}

int GroundedWheels(const TestCar& car) {
    return int(std::ranges::count_if(car.wheels, [](const ZELK_WheelCollider* wheel) { return wheel->IsGrounded(); }));
}

float Tilt(const TestCar& car) { return AngleBetween(car.object.Up(), kUp); }       // degrees

}

TEST(WheelSolver, CarRestsAtItsTargetPositionWithEverySpring) {
    TestWorld world;
    AddBox({0, -0.5f, 0}, {100, 1, 100});
    const float springs[]{12000, 32000, 120000};
    std::vector<TestCar> cars;
    for (int i = 0; i < 3; ++i)
        cars.emplace_back(Vector3(1 + 5 * i, 0.6f, 1), [&](ZELK_WheelCollider& wheel) { wheel.wheelSettings.spring = springs[i]; });
    world.Run(10);
    for (const TestCar& car : cars) {
        for (const ZELK_WheelCollider* wheel : car.wheels) EXPECT_NEAR(wheel->SuspensionTravel01(), 0.4f, 0.01f);
        EXPECT_NEAR(SuspensionForce(car), kWeight, 10);
        EXPECT_LT(glm::length(car.body.Velocity()), 1e-3f);
    }
}

TEST(WheelSolver, ParkedCarNeitherCreepsNorTrembles) {
    for (const float slope : {0.0f, 4.0f}) {
        TestWorld world;
        const Quaternion tilt = TurnAbout(kRight, -slope);
        AddBox(tilt * Vector3(0, -0.5f, 0), {100, 1, 100}, tilt);
        TestCar car(tilt * Vector3(1, 0.5f, 1), {}, tilt);
        car.driver.brake = slope > 0 ? 1000 : 0;
        world.Run(3);

        const Vector3 start = car.body.Position();
        float fastest = 0;
        world.Run(60, [&] { fastest = std::max(fastest, glm::length(car.body.Velocity())); });
        EXPECT_LT(glm::distance(car.body.Position(), start), 0.003f) << slope;
        EXPECT_LT(fastest, 0.002f) << slope;
    }
}

TEST(WheelSolver, ClimbsALowKerbAndStopsAtAHighOne) {
    for (const float kerb : {0.1f, 0.3f}) {
        TestWorld world;
        AddBox({0, -0.5f, 0}, {100, 1, 200});
        AddBox({0, kerb / 2, 20}, {100, kerb, 20});     // from 10 m on
        TestCar car({1, 0.5f, 1});
        car.driver.drive = 350;
        float highest = 0;
        world.Run(5, [&] { highest = std::max(highest, Tilt(car)); });
        if (kerb < 0.2f) {
            EXPECT_GT(car.body.Position().z, 13);
            EXPECT_LT(highest, 10);
        } else {
            EXPECT_LT(car.body.Position().z, 10 - 1.375f);
            EXPECT_TRUE(car.wheels[0]->IsWallContact());
        }
    }
}

TEST(WheelSolver, LandsSoftlyAfterADrop) {
    TestWorld world;
    AddBox({0, -0.5f, 0}, {100, 1, 100});
    TestCar car({1, 2.5f, 1});
    float highest = 0, lowest = 9;
    world.Run(0.8f);
    world.Run(5, [&] {
        highest = std::max(highest, car.body.Position().y);
        lowest = std::min(lowest, car.body.Position().y);
    });
    EXPECT_LT(highest, 0.8f);
    EXPECT_GT(lowest, 0.15f);
    EXPECT_LT(Tilt(car), 1);
    EXPECT_EQ(GroundedWheels(car), 4);
}

TEST(WheelSolver, DoesNotFeelSeamsBetweenTriangles) {
    TestWorld world;
    AddMesh({-10, -10}, {10, 400}, 0.7f, [](float, float) { return 0.0f; });
    TestCar car({1, 0.45f, 1});
    world.Run(3);
    car.body.SetVelocity({0, 0, 30});
    for (ZELK_WheelCollider* wheel : car.wheels) wheel->ResetWheelState();
    world.Run(2);
    float most = 0;
    world.Run(5, [&] { most = std::max(most, std::abs(SuspensionForce(car) - kWeight)); });
    EXPECT_LT(most, 0.01f * kWeight);
}

TEST(WheelSolver, KeepsTheRoadAtHighSpeedOverARoughMesh) {
    TestWorld world;
    AddMesh({-15, -10}, {15, 700}, 1, [](float x, float z) { return 0.03f * std::sin(x * 1.7f) * std::sin(z * 0.6f) + 0.01f * std::sin(z * 2.9f); });
    TestCar car({1, 0.5f, 1});
    world.Run(2);
    car.body.SetVelocity({0, 0, 200 / 3.6f});
    int grounded = 0, steps = 0;
    world.Run(10, [&] {
        grounded += GroundedWheels(car);
        ++steps;
    });
    EXPECT_GT(grounded, 0.85f * 4 * steps);
    EXPECT_LT(Tilt(car), 5);
    EXPECT_GT(car.body.Position().z, 300);
}

TEST(WheelSolver, DrivesBrakesAndTurns) {
    TestWorld world;
    AddBox({0, -0.5f, 0}, {1000, 1, 1000});
    TestCar car({1, 0.45f, 1});
    car.driver.drive = 500;
    world.Run(6);
    EXPECT_NEAR(car.Speed(), 6 * (1000 / 0.32f / 1540 - 0.12f), 1);

    car.driver.drive = 0;
    car.driver.steer = 5;
    world.Run(2);
    EXPECT_GT(car.body.AngularVelocity().y, 0.2f);      // to the right

    car.driver.steer = 0;
    car.driver.brake = 1200;
    world.Run(4);
    EXPECT_LT(glm::length(car.body.Velocity()), 0.01f);
}

TEST(WheelSolver, PushesACrateAndFeelsIt) {
    TestWorld world;
    AddBox({0, -0.5f, 0}, {100, 1, 100});
    RigidBody& crate = AddBox({1.78f, 0.4f, 4}, {0.3f, 0.8f, 0.8f}).Add<RigidBody>();     // before the right wheel, beside the hull
    crate.mass = 100;
    TestCar car({1, 0.45f, 0});
    world.Run(1);
    car.body.SetVelocity({0, 0, 5});
    world.Run(1);
    EXPECT_GT(crate.Position().z, 4.5f);
    EXPECT_LT(car.Speed(), 4.9f);
}

TEST(WheelSolver, NoSettingsMakeThePoseInfinite) {
    const std::function<void(ZELK_WheelCollider&)> absurd[]{
        [](ZELK_WheelCollider& wheel) { wheel.wheelSettings.radius = 0; },
        [](ZELK_WheelCollider& wheel) { wheel.wheelSettings.radius = NAN; },
        [](ZELK_WheelCollider& wheel) { wheel.wheelSettings.suspensionDistance = 0; },
        [](ZELK_WheelCollider& wheel) { wheel.wheelSettings.spring = 1e9f, wheel.wheelSettings.damper = 1e9f; },
        [](ZELK_WheelCollider& wheel) { wheel.wheelSettings.mass = 1000; },
        [](ZELK_WheelCollider& wheel) { wheel.wheelSettings.mass = 0; },
        [](ZELK_WheelCollider& wheel) { wheel.grip = 100, wheel.solverMuLongitudinal = wheel.solverMuLateral = 100; },
        [](ZELK_WheelCollider& wheel) { wheel.wheelSettings.center = {INFINITY, 0, 0}; },
        [](ZELK_WheelCollider& wheel) { wheel.wheelSettings.targetPosition = NAN, wheel.camber = NAN, wheel.toe = INFINITY; },
        [](ZELK_WheelCollider& wheel) { wheel.wheelData.tire.peakSlipRatio = 0, wheel.wheelData.contactPatchWidth = NAN, wheel.wheelData.maxStepHeight = -1; },
    };
    for (const auto& change : absurd) {
        TestWorld world;
        AddBox({0, -0.5f, 0}, {100, 1, 100});
        TestCar car({1, 0.45f, 1}, change);
        car.driver.drive = 500;
        world.Run(3);
        car.driver.brake = 5000;
        car.driver.steer = 30;
        world.Run(1);
        SCOPED_TRACE(&change - absurd);
        EXPECT_TRUE(Finite(car.body.Position()) && Finite(car.body.Rotation()) && Finite(car.body.Velocity()));
        EXPECT_LT(glm::length(car.body.Position()), 100);
    }
}

TEST(WheelSolver, GoesOnWithTheWheelsThatAreLeft) {
    TestWorld world;
    AddBox({0, -0.5f, 0}, {100, 1, 100});
    TestCar first({1, 0.45f, 1}), second({8, 0.45f, 1});
    world.Run(2);

    World::Destroy(&first.wheels[1]->Host());
    second.wheels[0]->SetIsLive(false);
    const float spin = second.wheels[3]->Rpm();
    world.Run(2);
    EXPECT_EQ(ZELK_WheelSolverWorld::Count(), 2);
    EXPECT_TRUE(first.wheels[0]->IsGrounded() && first.wheels[3]->IsGrounded());
    EXPECT_EQ(second.wheels[3]->Rpm(), spin);

    // A wheel that is off hangs where it would, not at the origin of the world.
    EXPECT_FALSE(second.wheels[0]->IsGrounded());
    EXPECT_LT(glm::distance(second.wheels[0]->published.hub, second.wheels[0]->Host().Position()), 0.3f);

    World::Destroy(&first.object);
    World::Destroy(&second.object);
    world.Run(0.1f);
    EXPECT_EQ(ZELK_WheelSolverWorld::Count(), 0);
}
