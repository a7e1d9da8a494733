/*
 * Checks which wheel the stability program brakes for a given motion, and that it goes quiet once
 * switched off. GuidedCar builds a car with two axles far above the ground. Its Drive writes
 * ground contact, steering, speed and turning before each step, because the step itself would
 * change them. The cases then read from the stability component which wheel it chose and whether
 * its indicator is lit.
 */
#include <gtest/gtest.h>

#include "engine/core/World.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "tests/support/TestWorld.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "wheels/ZELK_WheelCollider.h"

using engine::SceneObject;

namespace {

// A car high in the air whose motion and ground contact are given, so that only the aids act.
class GuidedCar : public testing::Test {
protected:
    GuidedCar() {
        engine::Physics::gravity = {};
        SceneObject& root = engine::World::Create("Car");
        root.SetActive(false);
        root.SetPosition({0, 100, 0});
        root.Add<engine::RigidBody>().mass = 1400;
        car = &root.Add<ZELK_CarController>();
        stability = &root.AddChild("Stability").Add<ZELK_Stability>();
        SceneObject& axles = root.AddChild("Axles");
        axles.Add<ZELK_Axles>();
        front = &AddAxle(axles, "Front", 1.3f);
        rear = &AddAxle(axles, "Rear", -1.3f);
        front->isSteer = true;
        root.SetActive(true);
    }
    ~GuidedCar() override { engine::Physics::gravity = {0, -9.81f, 0}; }

    // Degrees of steering and degrees per second of turning, both positive to the right.
    void Drive(float metresPerSecond, float steer, float yawRate, int steps = 60) {
        for (; steps > 0; --steps) {
            for (ZELK_WheelCollider* wheel : wheels) wheel->published.grounded = true;
            // Limit and input are chosen so that the axle itself aims at the wanted angle: for -8
            // degrees a limit of 8 and an input of -1. The angle is also written directly, as the
            // axle would otherwise need several steps to get there.
            front->maxSteerAngle = std::abs(steer);
            car->steerInput_P = steer < 0 ? -1 : steer > 0 ? 1 : 0;
            front->steerAngle = steer;
            // The velocity follows the heading, which turns from step to step, so the car does not
            // slide sideways.
            car->Rigid()->SetVelocity(car->Host().Forward() * metresPerSecond);
            car->Rigid()->SetAngularVelocity({0, glm::radians(yawRate), 0});
            world.Run(1);
        }
    }

    ZELK_CarController* car = nullptr;
    ZELK_Stability* stability = nullptr;
    ZELK_Axle *front = nullptr, *rear = nullptr;
    std::vector<ZELK_WheelCollider*> wheels;

private:
    ZELK_Axle& AddAxle(SceneObject& axles, const char* name, float z) {
        SceneObject& object = axles.AddChild(name);
        ZELK_Axle& axle = object.Add<ZELK_Axle>();
        axle.isBrake = true;
        for (const float x : {-0.75f, 0.75f}) {
            SceneObject& wheel = object.AddChild("Wheel");
            wheel.SetLocalPosition({x, 0, z});
            wheels.push_back(&wheel.Add<ZELK_WheelCollider>());
            wheels.back()->wheelModel = &object.AddChild("Model");
            (x < 0 ? axle.leftWheelCollider : axle.rightWheelCollider) = wheels.back();
        }
        return axle;
    }

    TestWorld world;
};

}

// With 2.6 m between the axles, 20 m/s and 4 degrees call for about 31 degrees per second, so 24
// passes as normal. At 8 degrees about 62 are due, and 5 means that the car runs wide, so the
// inner rear wheel is braked. Turning without steering is a spin, and the outer front wheel is
// braked.
TEST_F(GuidedCar, EspBrakesTheWheelThatTurnsTheCarBack) {
    struct Case {
        const char* what;
        float speed, steer, yawRate;  // m/s, degrees, deg/s
        int wheel;                    // 0 front left, 1 front right, 2 rear left, 3 rear right
    };
    for (const Case& c : {
             Case{"turns as it steers", 20, 4, 24, -1},
             Case{"spins to the right", 20, 0, 40, 0},
             Case{"spins to the left", 20, 0, -40, 1},
             Case{"runs wide on the right", 20, 8, 5, 3},
             Case{"runs wide on the left", 20, -8, -5, 2},
             Case{"spins slowly about a stop", 3, 0, 40, -1},
             Case{"spins backwards", -20, 0, 40, -1},
         }) {
        // Clears what the previous case left behind, so each one starts with no wheel chosen.
        stability->Reload();
        Drive(c.speed, c.steer, c.yawRate);
        EXPECT_EQ(stability->debugActiveWheelIndex, c.wheel) << c.what;
        EXPECT_EQ(stability->ESPEngaged, c.wheel >= 0) << c.what;
    }
}

TEST_F(GuidedCar, AnAidThatIsSwitchedOffGoesDark) {
    Drive(20, 0, 40);
    EXPECT_TRUE(stability->ESPIndicatorEngaged);
    stability->ESP = false;
    // One step has to be enough to put the light out, although the car still spins.
    Drive(20, 0, 40, 1);
    EXPECT_FALSE(stability->ESPIndicatorEngaged);
    EXPECT_FALSE(stability->EspBrakes(front, true));
}
