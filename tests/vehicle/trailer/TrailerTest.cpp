// The trailer behind the off-roader: hitched, towed, braked, pushed back, and left standing.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "content/vehicles/Trailer.h"
#include "engine/core/World.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "engine/physics/SimpleWheel.h"
#include "input/ZELK_InputManager.h"
#include "tests/support/TestWorld.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/trailer/ZELK_TrailerAttacher.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;

namespace {

// Drives an off-roader with a trailer through hitching, towing, braking, reversing and letting go.
// Rig builds both vehicles; its helpers set the pedals, run the world until a condition holds, and
// measure the angle between the two. The TestWorld is made before the Rig, and a steering or
// throttle input stays as it was last set, so a test releases what it no longer wants. At the
// default distance the joint is connected from the start, at another the test has to hitch the
// trailer.
constexpr float kHitched = 4.9f;  // m between the origins of both

struct Rig : TestDriver {
    ZELK_TrailerController& trailer;

    explicit Rig(float distance = kHitched) : Rig(content::BuildTrailer(), distance) {}

    // Takes the trailer's forward direction in the car's axes, so the car's own heading drops out.
    // Positive means that the trailer's nose points to the car's right: an ahead of {0.5, 0, 0.87}
    // gives about 30.
    float Angle() const {  // degrees, 0: straight behind
        const Vector3 ahead = car.Host().DirectionToLocal(trailer.Host().Forward());
        return glm::degrees(std::atan2(ahead.x, ahead.z));
    }
    float GreatestAngle(TestWorld& world, float seconds) const {
        float greatest = 0;
        // The comma yields false whatever the angle, so this runs for the full time and samples on
        // the way.
        world.RunUntil([&] { return greatest = std::max(greatest, std::abs(Angle())), false; }, seconds);
        return greatest;
    }
    // Leaves the throttle at 0.3 afterwards; before braking or reversing, the caller has to set it
    // to 0.
    void Reach(TestWorld& world, float speed) {  // km/h
        inputs->throttleInput = 1;
        world.RunUntil([&] { return Speed() >= speed; });
        inputs->throttleInput = 0.3f;
    }
    // Reverse gear comes with the brake pedal, held down at rest.
    bool BackUpUntil(TestWorld& world, const std::function<bool()>& reached, float atMost = 20) {
        // Full brake until it rolls back faster than 5 km/h, then 0.3 to keep it slow. The pedal
        // is set anew at each check, before the condition is asked.
        world.RunUntil([&] { return inputs->brakeInput = Speed() < -5 ? 0.3f : 1, reached(); }, atMost);
        inputs->brakeInput = 0;
        return reached();
    }

private:
    // Built with a joint to the car, if it shall be towed from the start.
    Rig(ZELK_TrailerController& plan, float distance)
        : TestDriver(content::OffRoader(), {20, 0.6f, 0}), trailer(World::Instantiate(plan, {20, 0.6f, -distance})) {
        // Comparing floats exactly is enough, as the default argument passes the same constant. A
        // distance of 5.4 or 8 leaves the joint open.
        if (distance == kHitched) trailer.Joint()->Connect(car.Rigid());
        World::DestroyNow(&plan.Host());
    }
};

}

TEST(Trailer, IsHitchedWhereTheCouplingsMeet) {
    TestWorld world;
    // 8 m leaves 3.1 m to back up before the couplings meet.
    Rig rig(8);
    world.RunSeconds(2);
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
    EXPECT_LT(glm::length(rig.trailer.Rigid()->Velocity()), 0.005f);
    EXPECT_TRUE(rig.trailer.legs->Active());
    EXPECT_EQ(rig.trailer.trailerWheels[0].wheelCollider->brakeTorque, 5000);

    const auto hitched = [&] { return rig.car.ConnectedTrailer() != nullptr; };
    ASSERT_TRUE(rig.BackUpUntil(world, hitched));
    world.RunSeconds(1);
    EXPECT_FALSE(rig.trailer.legs->Active());
    const Joint& joint = *rig.trailer.Joint();
    // Each anchor is given in the axes of its own body, so they can be compared only in the world.
    EXPECT_LT(glm::distance(rig.trailer.Host().PointToWorld(joint.anchor), rig.car.Host().PointToWorld(joint.connectedAnchor)), 0.002f);

    // Let go, it stays behind. It is not taken again within a second, though the couplings still touch.
    rig.inputs->handbrakeInput = 1;
    world.RunSeconds(2);
    rig.inputs->handbrakeInput = 0;
    ZELK_InputManager::TrailDetach();
    rig.trailer.AttachTrailer(&rig.car);
    world.Run(2);
    EXPECT_FALSE(hitched());
    EXPECT_TRUE(rig.trailer.legs->Active());

    rig.Reach(world, 10);
    EXPECT_FALSE(hitched());
    rig.inputs->throttleInput = 0;
    EXPECT_TRUE(rig.BackUpUntil(world, hitched));

    // Its hitch gone, the trailer is free.
    rig.car.OtherAddonsManager()->TrailAttacher()->SetEnabled(false);
    world.Run(1);
    EXPECT_FALSE(rig.trailer.attached);
    EXPECT_EQ(rig.trailer.carController, nullptr);
}

TEST(Trailer, StaysWithTheVehicleThatTowsIt) {
    TestWorld world;
    Rig rig;
    TestDriver other(content::OffRoader(), {30, 0.6f, 0});
    world.Run(2);
    ASSERT_EQ(rig.car.ConnectedTrailer(), &rig.trailer);
    ZELK_TrailerAttacher& hitch = *other.car.OtherAddonsManager()->TrailAttacher();
    // Calls the handler by hand with the trailer's trigger, so the second car, 10 m to the side,
    // needs no contact.
    hitch.OnTriggerBegin(*rig.trailer.attacher->trigger);
    EXPECT_EQ(hitch.attachedTrailer, nullptr);
    EXPECT_EQ(rig.trailer.carController, &rig.car);
}

TEST(Trailer, RunsStraightAtSpeedAndUnderFullBraking) {
    TestWorld world;
    Rig rig;
    world.RunSeconds(1);
    // A small push in yaw, to show that the sway dies out instead of growing with the speed.
    rig.trailer.Rigid()->SetAngularVelocity({0, 0.05f, 0});
    rig.Reach(world, 90);
    EXPECT_LT(rig.GreatestAngle(world, 2), 0.1f);
    EXPECT_NEAR(rig.Position().x, 20, 0.5f);

    // A quick change of lanes makes it swing out once.
    for (const float steer : {0.2f, -0.2f, 0.0f}) {
        rig.inputs->steerInput = steer;
        EXPECT_LT(rig.GreatestAngle(world, 0.6f), 10);
    }
    world.RunSeconds(2);
    EXPECT_LT(rig.GreatestAngle(world, 1), 1.5f);

    rig.inputs->throttleInput = 0;
    rig.inputs->brakeInput = 1;
    const float start = rig.Position().z;
    float greatest = 0;
    world.RunUntil([&] { return greatest = std::max(greatest, std::abs(rig.Angle())), rig.Speed() < 1; });
    EXPECT_LT(greatest, 1.5f);
    // From 90 km/h, which is 25 m/s, this takes a mean deceleration of about 7 m/s per second: 625
    // / (2 * 45).
    EXPECT_LT(rig.Position().z - start, 45);
    // The wheels now follow the car's brake instead of the parked torque of 5000: a brakeInput_V
    // of 1 gives 450.
    EXPECT_NEAR(rig.trailer.trailerWheels[0].wheelCollider->brakeTorque, rig.car.brakeInput_V * 6 * 1000 / 4 * 0.3f, 1);
}

TEST(Trailer, FoldsWhenItIsPushedBackAndStraightensWhenPulled) {
    TestWorld world;
    Rig rig;
    world.RunSeconds(1);
    rig.inputs->steerInput = 0.3f;  // its tail goes to the left
    EXPECT_TRUE(rig.BackUpUntil(world, [&] { return rig.Angle() > 45; }));
    // Pushes on for the full 4 s so that the fold comes to its limit. The condition cannot be met,
    // so the result is of no use.
    rig.BackUpUntil(
        world, [] { return false; }, 4);
    EXPECT_NEAR(rig.Angle(), rig.trailer.maxAngle, 12);

    rig.inputs->steerInput = 0;
    rig.Reach(world, 20);
    world.RunSeconds(1);
    EXPECT_LT(std::abs(rig.Angle()), 2);
}

TEST(Trailer, SteeredWheelsSwingAboutTheirKingpins) {
    TestWorld world;
    ZELK_TrailerController& trailer = World::Instantiate(content::BuildTrailer(), {0, 50, 0});  // in the air nothing steers them
    const Vector3 moved[]{{-0.1f, 0, 0.15f}, {-0.1f, 0, -0.15f}};
    Vector3 rest[2];
    for (int i : {0, 1}) {
        // Read before the angle is set, as steering moves the wheel's host.
        rest[i] = trailer.trailerWheels[i].wheelCollider->Host().LocalPosition();
        trailer.trailerWheels[i].steering = true;
        trailer.trailerWheels[i].wheelCollider->steerAngle = 10;
    }
    world.Run(2);
    for (int i : {0, 1})
        EXPECT_LT(glm::distance(trailer.trailerWheels[i].wheelCollider->Host().LocalPosition(), rest[i] + moved[i]), 1e-4f);
}

TEST(Trailer, FollowsWhenItWasHitchedBeforeItsStart) {
    TestWorld world;
    // Half a metre too far back, so Rig leaves the joint open, and AttachTrailer comes before the
    // world has run at all.
    Rig rig(kHitched + 0.5f);
    rig.trailer.AttachTrailer(&rig.car);
    rig.Reach(world, 30);
    EXPECT_LT(glm::distance(rig.Position(), rig.trailer.Host().Position()), kHitched + 1);
}

TEST(Trailer, ThatLosesItsJointIsLetGo) {
    TestWorld world;
    Rig rig;
    world.Run(2);
    World::Destroy(rig.trailer.Joint());
    world.Run(2);
    EXPECT_EQ(rig.car.ConnectedTrailer(), nullptr);
    EXPECT_EQ(TestWorld::Logged("needs a rigid body and a joint"), 1);
}

TEST(Trailer, IsNotHitchedFromFarAway) {
    TestWorld world;
    Rig rig(100);
    world.RunSeconds(1.5f);
    rig.trailer.AttachTrailer(&rig.car);
    EXPECT_EQ(rig.car.ConnectedTrailer(), nullptr);
    EXPECT_EQ(TestWorld::Logged("too far"), 1);
}
