// What the air, the marker of the centre of mass and a roll over do to a vehicle.
#include <gtest/gtest.h>

#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "tests/support/SmallCar.h"
#include "vehicle/car/ZELK_AeroDynamics.h"

using namespace engine;

namespace {

// Holds references to an instance that belongs to the world, so a TestWorld has to exist before it
// and outlive it.
struct Car {
    ZELK_CarController& car;
    RigidBody& body;
    ZELK_AeroDynamics& aero;

    explicit Car(Vector3 position = {0, 0.2f, 0}, Quaternion rotation = {}) : Car(World::Instantiate(Build(), position, rotation)) {}

private:
    explicit Car(ZELK_CarController& car) : car(car), body(*car.Rigid()), aero(*car.AeroDynamics()) {}

    // The COM marker has to hang below the aerodynamics in the template before it is instantiated;
    // the instance then takes its centre of mass from there.
    static ZELK_CarController& Build() {
        ZELK_CarController& car = SmallCar::Plan();
        auto& aero = car.Host().AddChild("Aero").Add<ZELK_AeroDynamics>();
        aero.Host().AddChild("COM").SetLocalPosition({0, 0.3f, 0.1f});
        return car;
    }
};

}

TEST(AeroDynamics, PressesDownAndSlowsWithTheSquareOfTheSpeed) {
    const struct {
        float speed, height;     // m/s, m
        float down, resistance;  // N
    } cases[] = {
        {20, 0.2f, 600, 100},
        {-20, 0.2f, 600, 100},
        {20, 5, 0, 100},                         // nothing to press against in the air
        {200, 0.2f, 1350 * 9.81f, 1350 * 1.2f},  // both have their limits
    };
    for (const auto& [speed, height, down, resistance] : cases) {
        TestWorld world;
        Car car({0, height, 0});
        // On the ground the car gets time to settle on its wheels; in the air it gets a single
        // step, before it has fallen far.
        world.Run(height > 1 ? 1 : 50);
        car.body.SetVelocity(car.car.Host().Forward() * speed);
        world.Run(1);
        // The tolerance is a share of the expected value, so in the air, where that is 0, the
        // downforce has to be exactly 0.
        EXPECT_NEAR(car.aero.AppliedDownforceN(), down, 0.02f * down) << speed;
        EXPECT_NEAR(car.aero.AppliedAirResistanceN(), resistance, 0.02f * resistance) << speed;
    }
}

TEST(AeroDynamics, SetsCentreOfMassAndInertia) {
    TestWorld world;
    Car car;
    world.Run(1);
    EXPECT_TRUE(NearlyEqual(car.body.CenterOfMass(), Vector3(0, 0.3f, 0.1f)));

    // Read after the centre of mass has been set, as the inertia depends on it, and kept as the
    // measure for the cases below.
    const Vector3 automatic = car.body.Inertia();
    using Mode = ZELK_AeroDynamics::InertiaTensorMode;
    const struct {
        Mode mode;
        Vector3 value, expected;
    } cases[] = {
        {Mode::Multiplier, {0.01f, 1, 2}, automatic * Vector3(0.05f, 1, 2)},
        {Mode::Multiplier, {0, 0, 0}, automatic},
        {Mode::AbsoluteOverride, {2000, 2030, 400}, {2000, 2030, 400}},
        {Mode::AbsoluteOverride, {0, 0, 0}, automatic},
    };
    car.aero.overrideInertiaTensor = true;
    for (const auto& [mode, value, expected] : cases) {
        car.aero.inertiaTensorMode = mode;
        // Both fields get the value, and the mode decides which of them is used.
        car.aero.inertiaTensorScale = car.aero.inertiaTensorAbsolute = value;
        car.aero.RecomputeInertia();
        EXPECT_LT(glm::length(car.body.Inertia() - expected), 0.01f);
    }
}

TEST(AeroDynamics, WaitsWithTheInertiaForSomethingSolid) {
    TestWorld world;
    Car car;
    BoxCollider& hull = *car.car.Host().Get<BoxCollider>();
    // As a trigger the hull is no longer solid, so the override stays pending. Once the hull is
    // solid again it is applied within the next frames, without another call from here.
    hull.trigger = true;
    car.aero.overrideInertiaTensor = true;
    car.aero.inertiaTensorMode = ZELK_AeroDynamics::InertiaTensorMode::AbsoluteOverride;
    world.Run(2);
    EXPECT_TRUE(car.aero.inertiaRecomputePending);
    hull.trigger = false;
    world.Run(2);
    EXPECT_FALSE(car.aero.inertiaRecomputePending);
    EXPECT_EQ(car.body.Inertia(), Vector3(2000, 2030, 400));
}

TEST(AeroDynamics, TurnsACarBackOver) {
    TestWorld world;
    // Starts upside down, turned by 40 degrees. It has to lie on its roof for a while before it is
    // righted, hence the check after 2.5 s, and the heading must survive the turn.
    Car car({0, 1.5f, 0}, FromEuler({0, 40, 180}));
    world.RunSeconds(2.5f);
    EXPECT_LT(car.car.Host().Up().y, 0);
    world.RunSeconds(4);
    EXPECT_GT(car.car.Host().Up().y, 0.99f);
    EXPECT_NEAR(ToEuler(car.body.Rotation()).y, 40, 3);
}

TEST(AeroDynamics, GivesTheDampingBackThatTheThrottleTook) {
    TestWorld world;
    Car car;
    car.body.linearDamping = 0.3f;
    car.aero.ignoreRigidbodyDragOnAccelerate = true;
    car.car.throttleInput_V = 0;
    world.Run(2);
    EXPECT_NEAR(car.body.linearDamping, 0.3f, 0.01f);
    // Disabling has to restore the exact value, while a small deviation is allowed as long as the
    // component is at work.
    car.aero.SetEnabled(false);
    EXPECT_EQ(car.body.linearDamping, 0.3f);
}
