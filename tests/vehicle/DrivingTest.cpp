// Real cars on dry asphalt: what the driving aids are worth, and how a car follows two keys.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "content/vehicles/VehicleBuilder.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/World.h"
#include "engine/input/Input.h"
#include "engine/math/Mean.h"
#include "engine/math/Rotation.h"
#include "engine/math/Scalar.h"
#include "engine/physics/RigidBody.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/control/ZELK_Stability.h"
#include "wheels/ZELK_WheelCollider.h"

namespace {

// A sedan with one driving aid switched on or off, named by a pointer to its member. The world is
// declared first because the driver is put into it.
struct Sedan {
    explicit Sedan(bool ZELK_Stability::*aid, bool on) {
        world.RunSeconds(1);  // it stands, and has its preset
        // Comes after the preset was applied, which could otherwise set the switch again.
        driver.car.Stability()->*aid = on;
    }
    // Leaves the car rolling with the throttle released, so each manoeuvre starts from the same
    // state.
    void Reach(float kmh) {
        driver.inputs->throttleInput = 1;
        world.RunUntil([&] { return driver.Speed() >= kmh; });
        driver.inputs->throttleInput = 0;
    }

    TestWorld world;
    TestDriver driver{content::Sedan()};
};

struct Stop {
    float way = 0;     // m
    float squeal = 0;  // mean volume of a front tyre
};
// Measures the straight distance from the first touch of the brake until the car is as good as
// standing; it need not reach exactly 0.
Stop StopFrom80(bool abs) {
    Sedan sedan(&ZELK_Stability::ABS, abs);
    sedan.Reach(80);
    const engine::Vector3 start = sedan.driver.Position();
    sedan.driver.inputs->brakeInput = 1;
    engine::Mean volume;
    // The condition is asked again as the world runs, so it also serves to take the samples.
    sedan.world.RunUntil([&] {
        volume.Add(sedan.driver.car.AllWheelColliders()[0]->skidAudioSource->volume);
        return sedan.driver.Speed() < 0.5f;
    });
    return {glm::distance(start, sedan.driver.Position()), volume.Value()};
}

struct Start {
    float seconds = 0;  // to 50 km/h
    float slip = 0;     // the most of any wheel
};
// Times a standing start. RunUntil returns the seconds it took, and its condition collects the
// greatest slip on the way.
Start FullThrottle(bool tcs, float threshold = 0.35f) {
    Sedan sedan(&ZELK_Stability::TCS, tcs);
    sedan.driver.car.Stability()->engageTCSThreshold = threshold;
    Start start;
    sedan.driver.inputs->throttleInput = 1;
    start.seconds = sedan.world.RunUntil([&] {
        // The maximum starts at 0, so negative slip doesn't count.
        for (const auto& wheel : sedan.driver.car.AllWheelColliders()) start.slip = std::max(start.slip, wheel->SlipRatio());
        return sedan.driver.Speed() >= 50;
    });
    return start;
}

// Full lock from 80 km/h for three seconds, with one pedal down. ESP works all the time.
struct Bend {
    float speed = 0;  // km/h at the end
    float way = 0;    // m
};
// Runs the same bend with different ESP settings, so that two calls can be compared.
Bend DriveBend(ZELK_Stability::ESPMode mode, float preservedSpeed, const ZELK_Inputs& pedals) {
    Sedan sedan(&ZELK_Stability::ESP, true);
    sedan.driver.car.Stability()->espMode = mode;
    sedan.driver.car.Stability()->preserveSpeedFactor = preservedSpeed;
    sedan.Reach(80);
    *sedan.driver.inputs = pedals;
    // Has to follow the copy of the pedals, which overwrites the steering too.
    sedan.driver.inputs->steerInput = 1;
    sedan.driver.car.Inputs()->overrideExternalInputs = true;
    const engine::Vector3 start = sedan.driver.Position();
    sedan.world.RunSeconds(3);
    // The way is the straight line between both ends, not the length of the curve.
    return {sedan.driver.Speed(), glm::distance(start, sedan.driver.Position())};
}

// Degrees between the car's nose and its way at their widest, when the driver jerks the wheel to both sides at 80 km/h.
float WidestSlide(bool esp) {
    Sedan sedan(&ZELK_Stability::ESP, esp);
    sedan.Reach(80);
    sedan.driver.car.Inputs()->overrideExternalInputs = true;  // no steering aid helps
    float widest = 0;
    // Half a second to each side, then one and a half seconds straight, in which a slide can still
    // grow.
    for (const float steer : {0.4f, -0.4f, 0.0f, 0.0f, 0.0f}) {
        sedan.driver.inputs->steerInput = steer;
        // The condition is never met, so each phase lasts its full half second.
        sedan.world.RunUntil(
            [&] {
                widest = std::max(widest, engine::AngleBetween(sedan.driver.car.Rigid()->Velocity(), sedan.driver.car.Host().Forward()));
                return false;
            },
            0.5f);
    }
    return widest;
}

// A flick of the handbrake at 60 km/h, then throttle, and a driver who steers as the slide asks.
float SlideAfterFiveSeconds(int preset) {  // degrees
    TestWorld world;
    // The preset is chosen before the car exists, so the car starts out with it.
    ZELK_SceneManager::Instance().SetBehavior(preset);
    TestDriver driver(content::Coupe());
    driver.inputs->throttleInput = 1;
    world.RunUntil([&] { return driver.Speed() >= 60; });

    *driver.inputs = {.steerInput = 1, .handbrakeInput = 1};
    world.RunSeconds(0.4f);
    float slide = 0;
    world.RunUntil(
        [&] {
            // In the car's own axes z points along the nose and x to its side, so their ratio
            // gives the slide whatever way the car faces.
            const engine::Vector3 way = driver.car.Host().DirectionToLocal(driver.car.Rigid()->Velocity());
            // Positive when the car moves to the left of its nose: x = -5 and z = 10 give about 27
            // degrees.
            slide = glm::degrees(std::atan2(-way.x, way.z));
            *driver.inputs = {.throttleInput = 0.8f, .steerInput = engine::Clamp(0.3f - slide / 40, -1, 1)};
            // Runs the full five seconds; the slide of the last step is the result.
            return false;
        },
        5);
    return slide;
}

}

TEST(DrivingAids, AbsStopsTheCarSoonerAndWithLessNoise) {
    // Each call builds a world of its own, so the runs don't influence each other.
    const Stop with = StopFrom80(true), without = StopFrom80(false);
    EXPECT_LT(with.way, 30);
    EXPECT_GT(without.way, 33);
    EXPECT_LT(with.squeal, 0.5f * without.squeal);
}

TEST(DrivingAids, TractionControlTurnsSpinIntoSpeed) {
    const Start with = FullThrottle(true), without = FullThrottle(false);
    EXPECT_LT(with.slip, 0.35f);
    EXPECT_GT(without.slip, 0.8f);
    EXPECT_LT(with.seconds, without.seconds - 0.5f);
    // With the threshold at 0.8 instead of 0.35 the wheels may spin more than twice as much before
    // the aid steps in.
    EXPECT_GT(FullThrottle(true, 0.8f).slip, 2 * with.slip);  // it begins later
}

TEST(DrivingAids, TractionControlLetsACarMoveOffUphill) {
    for (const bool backwards : {false, true}) {
        TestWorld world;
        // The minus sign lifts the far end, so a car at 0 degrees looks uphill and one at 180 has
        // to climb in reverse, for which the brake pedal is its throttle.
        const engine::Quaternion slope = engine::TurnAbout(engine::kRight, -16);
        const engine::Vector3 middle{0, 30, 0};
        TestWorld::AddBox(middle, {20, 1, 100}, slope);
        TestDriver driver(content::Coupe(), middle + slope * engine::kUp, backwards ? 180 : 0);
        // Holds the car on the slope while it settles, so the height taken next is a resting one.
        driver.inputs->handbrakeInput = 1;
        world.RunSeconds(2);
        const float start = driver.Position().y;
        *driver.inputs = {};
        (backwards ? driver.inputs->brakeInput : driver.inputs->throttleInput) = 1;
        // One metre of height is about 3.6 m along a slope of 16 degrees. A car that doesn't climb
        // uses up the 10 seconds and so fails the limit of 7.
        EXPECT_LT(world.RunUntil([&] { return driver.Position().y > start + 1; }, 10), 7) << backwards;
    }
}

TEST(DrivingAids, EspTakesSpeedAsItsModeAndFactorSayAndPushesNobodyWhoBrakes) {
    using enum ZELK_Stability::ESPMode;
    const ZELK_Inputs throttle{.throttleInput = 1}, brake{.brakeInput = 1};
    EXPECT_GT(DriveBend(Sport, 0, throttle).speed, DriveBend(Normal, 0, throttle).speed + 5);
    EXPECT_GT(DriveBend(Normal, 1, throttle).speed, DriveBend(Normal, 0, throttle).speed + 2);
    // Under braking the factor must make no difference, or ESP would be pushing the car on.
    EXPECT_NEAR(DriveBend(Normal, 1, brake).way, DriveBend(Normal, 0, brake).way, 0.1f);
}

TEST(DrivingAids, EspKeepsAJerkedCarInItsLane) {
    EXPECT_LT(WidestSlide(true), 6);
    EXPECT_GT(WidestSlide(false), 12);
}

TEST(DrivingAids, TheDriftPresetHoldsASlideThatTheBalancedOneEnds) {
    const int balanced = 0, drift = 1;
    EXPECT_LT(SlideAfterFiveSeconds(balanced), 10);
    // At 25 degrees the driver's formula gives 0.3 - 25 / 40, about a third of the lock against
    // the slide, so the car is balanced there and not spinning.
    EXPECT_NEAR(SlideAfterFiveSeconds(drift), 25, 3);
}

TEST(DrivingAids, NothingOfTheDriftPresetStaysOnTheWheels) {
    TestWorld world;
    ZELK_SceneManager::Instance().SetBehavior(1);
    TestDriver driver(content::Coupe());
    driver.inputs->throttleInput = 1;
    world.RunUntil([&] { return driver.Speed() >= 60; });
    *driver.inputs = {.steerInput = 1, .handbrakeInput = 1};
    world.RunSeconds(1);
    const ZELK_WheelCollider& rear = *driver.car.AllWheelColliders()[2];
    // Makes sure that the slide has changed the wheel, or the return to 1 below would prove
    // nothing.
    EXPECT_LT(rear.driftForwardStiffnessMultiplier, 0.9f);
    ZELK_SceneManager::Instance().SetBehavior(0);
    world.Run(5);
    EXPECT_EQ(rear.driftForwardStiffnessMultiplier, 1);

    ZELK_SceneManager::Instance().SetBehavior(1);
    world.Run(5);
    EXPECT_TRUE(rear.driftMode);
    // Here no other preset follows that could write its own values over the old ones.
    ZELK_SceneManager::Instance().ClearBehavior();
    world.Run(5);
    EXPECT_FALSE(rear.driftMode);

    driver.car.ineffectiveBehavior = true;  // nor does any reach them
    ZELK_SceneManager::Instance().SetBehavior(1);
    world.Run(5);
    EXPECT_EQ(rear.driftForwardStiffnessMultiplier, 1);
}

// A player who changes the lane of a sedan with two keys, each held for a moment.
TEST(SteeringWithKeys, ALaneChangeSettlesWithoutASecondSwing) {
    struct Case {
        float kmh, press;  // press: s, makes about 3.5 m
    };
    for (const Case& c : {Case{50, 0.4f}, Case{100, 0.42f}, Case{150, 0.34f}}) {
        TestWorld world;
        // Real keys rather than finished inputs, so that the smoothing and steering aids between
        // key and wheel take part.
        engine::InputDevice& keyboard = engine::Input::AddDevice("Keyboard");
        ZELK_CarController& car = engine::World::Instantiate(content::BuildVehicle(content::Sedan()), {0, 0.5f, 0});
        world.RunSeconds(1);
        keyboard.Set("w", 1);
        world.RunUntil([&] { return car.speed >= c.kmh; });
        keyboard.Set("w", 0);
        // Holds the speed now that the throttle key is up, so the lane change happens at the speed
        // of its case.
        car.Inputs()->SetCruiseControl(true, c.kmh);
        world.RunSeconds(0.5f);

        const auto yawRate = [&] { return glm::degrees(car.Rigid()->AngularVelocity().y); };
        const float lane = car.Host().Position().x;
        // D turns the car out of its lane, A turns it straight again.
        for (const char* key : {"d", "a"}) {
            keyboard.Set(key, 1);
            world.RunSeconds(c.press);
            keyboard.Set(key, 0);
        }
        float secondSwing = 0, settled = 0, time = 0;
        world.RunUntil(
            [&] {
                // Only positive rates count, those in the direction of D. The A key ends with a
                // negative one, so a positive one now is a swing back too far.
                secondSwing = std::max(secondSwing, yawRate());
                // Keeps the last moment above 1 deg/s, so a car that calms down and then swings
                // again counts as settled late.
                if (std::abs(yawRate()) > 1) settled = time;
                time += TestWorld::kStep;
                return false;
            },
            2);
        EXPECT_NEAR(car.Host().Position().x - lane, 3.5f, 1.2f) << c.kmh;
        EXPECT_LT(secondSwing, 5) << c.kmh;  // deg/s, after up to 36
        EXPECT_LT(settled, 0.6f) << c.kmh;
    }
}
