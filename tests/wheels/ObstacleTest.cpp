// Kerbs, walls, rails and other cars. What happens depends on where in a physics step they are met, so each case is driven at every
// phase of the step.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "damage/ZELK_Damage.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Collision.h"
#include "engine/physics/RigidBody.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ZELK.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// Drives vehicles at kerbs, walls, rails and each other, and checks where they end up, how fast
// they move and what impulse is reported. Launch puts a Dummy on its mark with a heading and a
// speed and forgets the last blow, so one vehicle serves a whole loop of runs. For kerbs and
// crashes, Shift moves the start back by a part of one step's way, so that the 20 runs meet the
// obstacle at different moments. The test of the lost wheel uses a plain TestDriver instead, since
// harm has to add up there.
constexpr int kPhases = 20;

// m that an obstacle is shifted, within the way of one step
float Shift(int phase, float speed) { return speed * TestWorld::kStep * static_cast<float>(phase) / kPhases; }

struct FirstBlow : Component {
    std::optional<Vector3> impulse;  // N s

    // value_or keeps an impulse that is already there, so later contacts of the same run do not
    // replace it.
    void OnCollisionBegin(const Collision& collision) override { impulse = impulse.value_or(collision.impulse); }
};

// Takes no damage, so that it serves for all runs.
struct Dummy : TestDriver {
    RigidBody& body = *car.Rigid();
    FirstBlow& blow = car.Host().Add<FirstBlow>();
    const float height;  // m, at rest

    explicit Dummy(const content::VehicleSpec& spec) : TestDriver(spec), height(spec.originHeight) { World::DestroyNow(car.Damage()); }

    // Rolls from that point on the ground: degrees, m/s.
    void Launch(Vector3 from, float heading, float speed) {
        // The car is turned first, since the velocity is taken along its new forward direction.
        ZELK::Transport(&car, from + kUp * height, TurnAbout(kUp, heading));
        body.SetVelocity(car.Host().Forward() * speed);
        blow.impulse.reset();
    }
    float Tilt() const { return AngleBetween(car.Host().Up(), kUp); }  // degrees
};

}

TEST(Kerbs, DoNotThrowTheCar) {
    const struct {
        float height, kmh, brake, step;
    } cases[]{{0.13f, 80, 0, 0.02f}, {0.15f, 50, 0, 0.02f}, {0.15f, 80, 1, 0.02f}, {0.13f, 80, 0, 0.002f}, {0.13f, 80, 1, 0.005f}};
    for (const auto& [height, kmh, brake, step] : cases) {
        TestWorld world;
        // The box reaches from z = 0 to 100 and from x = -10 to 10, with its top at the kerb's
        // height. A car at x = 10 has its middle over the side edge.
        TestWorld::AddBox({0, height / 2, 50}, {20, height, 100});
        Dummy sedan(content::Sedan());
        Time::stepLength = step;
        sedan.inputs->brakeInput = brake;
        const float speed = kmh / 3.6f;
        for (int phase = 0; phase < kPhases; ++phase) {
            sedan.Launch({phase % 2 ? 0 : 10, 0, -7 - Shift(phase, speed)}, 0, speed);  // both sides, or the left one
            float upward = 0;
            world.RunUntil([&] { return upward = std::max(upward, sedan.body.Velocity().y), false; }, 1);
            // 2 m/s upward would carry a free body about 0.2 m high: 4 / (2 * 9.81).
            EXPECT_LT(upward, 2) << height << " m, steps of " << step << " s, phase " << phase;
            EXPECT_GT(sedan.Position().z, 2);
        }
    }
}

TEST(Kerbs, OfAQuarterMetreAreClimbedOffTheRoad) {
    for (const content::VehicleSpec& spec : {content::OffRoader(), content::RecoveryTruck()}) {
        TestWorld world;
        TestWorld::AddBox({0, 0.125f, 50}, {20, 0.25f, 100});
        Dummy vehicle(spec);
        for (int phase = 0; phase < kPhases; ++phase) {
            vehicle.Launch({0, 0, -4 - Shift(phase, 10)}, 0, 10);
            world.RunSeconds(1.2f);
            // Unhindered, 10 m/s for 1.2 s would bring it from -4 to 8; asking for 4 leaves room
            // for the speed that the climb costs.
            EXPECT_GT(vehicle.Position().z, 4) << spec.name << ", phase " << phase;
            EXPECT_LT(vehicle.Tilt(), 10);
        }
    }
}

TEST(Crashes, IntoAThinWallTellTheWholeBlowAndLeaveTheCarBeforeIt) {
    TestWorld world;
    TestWorld::AddBox({0, 2, 0.05f}, {20, 4, 0.1f});
    Dummy sedan(content::Sedan());
    for (const float speed : {14.0f, 28.0f, 55.0f})
        for (int phase = 0; phase < kPhases; ++phase) {
            SCOPED_TRACE(testing::Message() << speed << " m/s, phase " << phase);
            sedan.Launch({0, 0, -4 - Shift(phase, speed)}, 0, speed);
            world.RunSeconds(0.5f);
            // The wall pushes towards -z. Stopping the car takes its mass times its speed, and the
            // first blow must tell 95 % of that. With no blow the value is 0 and the check fails.
            EXPECT_LT(sedan.blow.impulse.value_or(Vector3()).z, -0.95f * speed * sedan.body.mass);
            EXPECT_LT(sedan.Position().z, -2.2f);
        }
}

TEST(Crashes, OfTwoCarsTellBothTheWholeBlow) {
    constexpr float kSpeed = 40;  // m/s
    TestWorld world;
    Dummy one(content::Sedan()), other(content::Sedan());
    for (int phase = 0; phase < kPhases; ++phase) {
        // The cars close in at twice the speed of one, so the phases are spread over twice the
        // way.
        one.Launch({0, 0, -4 - Shift(phase, 2 * kSpeed)}, 0, kSpeed);
        other.Launch({0, 0, 4}, 180, kSpeed);
        world.RunSeconds(0.5f);
        EXPECT_LT(one.blow.impulse.value_or(Vector3()).z, -0.95f * kSpeed * one.body.mass) << phase;
        EXPECT_GT(other.blow.impulse.value_or(Vector3()).z, 0.95f * kSpeed * other.body.mass) << phase;
        // Twice the 2.2 m that a car keeps from the wall in the test above, so neither has entered
        // the other.
        EXPECT_GT(other.Position().z - one.Position().z, 4.4f) << phase;
    }
}

TEST(Crashes, OnOneCornerCostItsWheelInTheEnd) {
    TestWorld world;
    TestWorld::AddBox({1.4f, 2, 0.5f}, {2.4f, 4, 1});
    TestDriver driver(content::Sedan());
    world.RunSeconds(2);  // freshly spawned, it would take no harm
    const ZELK_WheelCollider& wheel = *driver.car.AllWheelColliders()[1];
    int hits = 0;
    // Harm adds up from run to run, and 4 to 7 hits must cost the wheel; the bound of 12 ends the
    // loop if it holds.
    for (; wheel.IsLive() && hits < 12; ++hits) {
        ZELK::Transport(&driver.car, {0.2f, 0.45f, -5}, {});
        driver.car.Rigid()->SetVelocity({0, 0, 16});
        world.RunSeconds(0.8f);
    }
    EXPECT_GT(hits, 3);
    EXPECT_LT(hits, 8);
}

TEST(Rails, OfManyBoxesLetTheCarSlideAlong) {
    constexpr float kSpeed = 58;  // m/s
    TestWorld world;
    // Boxes of 4.1 m set every 4 m overlap by 0.1 m, so there is no gap, but each joint is a place
    // where the car could catch.
    for (int i = 0; i < 30; ++i)
        TestWorld::AddBox({0.1f, 0.4f, 4 * static_cast<float>(i)}, {0.2f, 0.8f, 4.1f}).Get<BoxCollider>()->material =
            content::HullMaterial();
    Dummy sedan(content::Sedan());
    for (const float angle : {5.0f, 15.0f})
        for (int phase = 0; phase < kPhases; ++phase) {
            // The start moves along by up to 3.8 m, nearly one box, so the rail is met at
            // different places between two joints.
            sedan.Launch({-1.7f, 0, 4 * static_cast<float>(phase) / kPhases}, angle, kSpeed);
            world.RunSeconds(0.6f);
            EXPECT_TRUE(sedan.blow.impulse);
            EXPECT_GT(sedan.body.Velocity().z, 0.75f * kSpeed) << angle << " degrees, phase " << phase;
        }
}
