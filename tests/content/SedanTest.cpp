// The sedan drives as a good one does, with the aids that it is shipped with.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "content/settings/Settings.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ZELK_SceneManager.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// The position is reused as the reference for drift to the side, so a test that starts here
// compares x with kStart.x afterwards.
constexpr Vector3 kStart{20, 0.5f, -2800};  // m, with kilometres of road ahead

// How far the body moves aside of where it looks, in degrees
float Slide(const TestDriver& driver) {
    // In the car's own frame x is sideways and z is along the car, whichever way it faces in the
    // world.
    const Vector3 velocity = driver.car.Host().DirectionToLocal(driver.car.Rigid()->Velocity());
    // Both parts are taken without sign, so the angle lies between 0 and 90 degrees and driving
    // backwards in a straight line counts as no slide. With 3 m/s aside and 10 m/s ahead it is
    // about 16.7 degrees.
    return glm::degrees(std::atan2(std::abs(velocity.x), std::abs(velocity.z)));
}

// Throttle in proportion to the missing speed: full from about 3.3 km/h below the target, none at
// or above it, and it never brakes. The car therefore settles slightly below the target, which is
// why callers wait for 2 or 3 km/h less than they ask for.
void HoldSpeed(TestDriver& driver, float kmh) { driver.inputs->throttleInput = Clamp01((kmh - driver.Speed()) * 0.3f); }

}

TEST(Sedan, StandsStillAsItWasBuilt) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    world.RunSeconds(3);

    EXPECT_NEAR(driver.Position().y, 0.45f, 0.002f);
    float carried = 0;
    for (const auto& wheel : driver.car.AllWheelColliders()) {
        EXPECT_NEAR(wheel->SuspensionTravel01(), 0.4f, 0.01f);
        carried += wheel->SuspensionForceN();
    }
    // Together the springs must carry the weight: 1500 kg times 9.81 is 14715 N, and the 30 N of
    // leeway is about 0.2 percent.
    EXPECT_NEAR(carried, 1500 * 9.81f, 30);
    // The message is evaluated only when the check fails, so front() is not called on an empty
    // log.
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}

TEST(Sedan, ReachesAHundredInNineSecondsAndItsTopSpeed) {
    TestWorld world;
    TestDriver driver(content::Sedan(), kStart);
    // Lets the springs settle first, so that the measured time holds nothing but the acceleration.
    world.RunSeconds(1);
    driver.inputs->throttleInput = 1;
    EXPECT_NEAR(world.RunUntil([&] { return driver.Speed() >= 100; }), 9.1f, 0.5f);
    world.RunSeconds(60);
    EXPECT_NEAR(driver.Speed(), 213, 5);
    // The steering was not touched in over a minute at full throttle, so any pull to one side
    // would add up here.
    EXPECT_NEAR(driver.Position().x, kStart.x, 0.5f);
}

TEST(Sedan, StopsFromAHundredWithinFortyTwoMetresAndNoWheelLocks) {
    TestWorld world;
    TestDriver driver(content::Sedan(), kStart);
    driver.inputs->throttleInput = 1;
    // Goes a little beyond 100 and lets the car coast back, so that the braking starts at 100 with
    // the throttle already closed.
    world.RunUntil([&] { return driver.Speed() >= 101; });
    driver.inputs->throttleInput = 0;
    world.RunUntil([&] { return driver.Speed() <= 100; });

    const float start = driver.Position().z;
    driver.inputs->brakeInput = 1;
    int locked = 0, longest = 0;
    world.RunUntil([&] {
        const bool any = std::ranges::any_of(driver.car.AllWheelColliders(), [](const auto& wheel) { return std::abs(wheel->Rpm()) < 5; });
        // Counts the checks in a row that find a wheel below 5 rpm. One check without such a wheel
        // starts again at 0, and below 15 km/h nothing counts, since wheels turn slowly there
        // anyway.
        locked = any && driver.Speed() > 15 ? locked + 1 : 0;
        longest = std::max(longest, locked);
        return driver.Speed() < 0.5f;
    });
    EXPECT_NEAR(driver.Position().z - start, 41.5f, 2);
    // A wheel may stop briefly while the brakes are regulated, but not for more than ten checks on
    // end.
    EXPECT_LE(longest, 10);
}

TEST(Sedan, CornersSteadilyWithTheWheelFullyTurned) {
    const struct {
        float speed, lateral;  // km/h, g
        // The lateral value is a floor that the car must stay above, not a target. Rows without a
        // ground take asphalt.
        content::Ground ground = content::Ground::Asphalt;
    } cases[] = {{20, 0.55f}, {40, 0.8f}, {60, 0.81f}, {100, 0.84f}, {140, 0.85f}, {70, 0.45f, content::Ground::Grass}};
    for (const auto& [speed, lateral, ground] : cases) {
        TestWorld world;
        TestWorld::AddBox({0, -0.49f, 0}, {5900, 1, 5900}, {}, ground);
        TestDriver driver(content::Sedan());
        // The lambda copies speed under its own name, because it is a structured binding, which
        // some compilers do not let a lambda capture by reference. The comma keeps the throttle
        // regulated at each check before the speed is judged.
        world.RunUntil([&, speed = speed] { return HoldSpeed(driver, speed), driver.Speed() > speed - 3; });
        driver.inputs->steerInput = 1;
        // The condition is never true, so this lasts the full four seconds: time for the car to
        // swing into its circle before anything is measured.
        world.RunUntil([&, speed = speed] { return HoldSpeed(driver, speed), false; }, 4);
        // Both start outside the expected range, so the first sample replaces them.
        float least = 9, most = 0;
        world.RunUntil(
            [&, speed = speed] {
                HoldSpeed(driver, speed);
                least = std::min(least, driver.LateralG());
                most = std::max(most, driver.LateralG());
                return false;
            },
            5);
        EXPECT_GT(least, lateral) << speed;
        // Even a high average would not do if the car pulsed between grip and slip; the spread
        // over five seconds has to stay below 0.02 g.
        EXPECT_LT(most - least, 0.02f) << speed;
    }
}

TEST(Sedan, ChangesLanesAtSpeedAndGoesOnStraight) {
    TestWorld world;
    TestDriver driver(content::Sedan(), kStart);
    driver.inputs->throttleInput = 1;
    world.RunUntil([&] { return driver.Speed() >= 90; });
    driver.inputs->throttleInput = 0.3f;

    float slide = 0;
    // Left, a short pause, right for just as long, then two seconds of straight steering in which
    // a swaying car would show itself.
    for (const auto& [steer, seconds] : {std::pair{-0.6f, 0.6f}, {0.0f, 0.2f}, {0.6f, 0.6f}, {0.0f, 2.0f}}) {
        driver.inputs->steerInput = steer;
        world.RunUntil([&] { return slide = std::max(slide, Slide(driver)), false; }, seconds);
    }
    EXPECT_LT(driver.Position().x, kStart.x - 2.5f);
    EXPECT_LT(slide, 6);
    // The heading is wrapped, so that 359 degrees counts as 1 degree off and not as a full turn.
    EXPECT_LT(std::abs(Wrap180(ToEuler(driver.car.Host().Rotation()).y)), 4);
}

// The preset Balanced leaves every car the tyres that it was built with; the others impose theirs, and give them back.
TEST(Sedan, KeepsItsTyresUnderBalanced) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    world.Run(3);
    ZELK_WheelCollider& wheel = *driver.car.AllWheelColliders()[3];
    // A copy and not a reference, so it keeps the built values while the presets change the wheel.
    const ZELK_TireAuthoring built = wheel.wheelData.tire;
    EXPECT_EQ(wheel.EffectiveWheelData().tire, built);

    ZELK_SceneManager::Instance().SetBehavior(content::kRace);
    world.Run(3);
    // Proves that the race preset did reach the tyres; otherwise the comparison after the return
    // to Balanced would show nothing.
    EXPECT_NEAR(driver.car.AllWheelColliders()[0]->EffectiveWheelData().tire.peakGripLateral, 1.104f, 0.001f);

    ZELK_SceneManager::Instance().SetBehavior(content::kBalanced);
    world.Run(3);
    EXPECT_EQ(wheel.EffectiveWheelData().tire, built);
}

TEST(Sedan, DriftsAndCatchesItselfUnderDrift) {
    TestWorld world;
    TestDriver driver(content::Sedan());
    ZELK_SceneManager::Instance().SetBehavior(content::kDrift);
    world.RunUntil([&] { return HoldSpeed(driver, 60), driver.Speed() > 58; });
    // Full throttle, full lock and the handbrake at once, for 0.4 s, to break the rear loose.
    driver.inputs->throttleInput = driver.inputs->steerInput = driver.inputs->handbrakeInput = 1;
    world.RunSeconds(0.4f);
    driver.inputs->handbrakeInput = 0;
    // The limit of 2 s is longer than the allowed 1.5 s, so a car that never reaches 25 degrees
    // fails here and does not hang the test.
    EXPECT_LT(world.RunUntil([&] { return Slide(driver) > 25; }, 2), 1.5f);

    // Full opposite lock with little throttle has to bring the slide from over 25 degrees to under
    // 5 within two seconds.
    driver.inputs->steerInput = -1;
    driver.inputs->throttleInput = 0.2f;
    EXPECT_LT(world.RunUntil([&] { return Slide(driver) < 5; }, 4), 2);
}
