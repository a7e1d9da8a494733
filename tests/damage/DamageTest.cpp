// Impacts: zones, dents, wheels, parts and lamps.

#include <gtest/gtest.h>

#include <cmath>

#include "effects/lights/ZELK_Light.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/MeshVisual.h"
#include "tests/damage/CrashCar.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;
using enum ZELK_DamageZone;

TEST(Damage, AnImpactCostsTheZoneThatItHitsHealth) {
    // Loss is 3 points per 7500 N s: 3750 costs 1.5 and 15000 costs 6. Below 3750 nothing is lost,
    // and 200000, which would cost 80, stops at 30. The larger of x and z picks the zone; the
    // height of 5 in the last case plays no part.
    const struct {
        Vector3 point;
        float impulse;  // N s
        ZELK_DamageZone zone;
        float health;
    } cases[]{{{0.9f, 0, 1}, 3750, Front, 98.5f},
              {{0, 0, 2}, 3749, Front, 100},
              {{0.9f, 0, -1}, 200000, Rear, 70},
              {{-1, 0, -0.5f}, 15000, Left, 94},
              {{1, 5, 0.5f}, 15000, Right, 94}};
    for (const auto& each : cases) {
        TestWorld world;
        CrashCar crash(world);
        EventCount told(ZELK_Events::OnZELKZoneDamaged);
        crash.damage.ApplyImpact(crash.car.Host().PointToWorld(each.point), kUp, each.impulse, true, 0);
        EXPECT_FLOAT_EQ(crash.damage.GetZoneHealth(each.zone), each.health / 100);
        // The ratio averages the loss over four zones of 100 points: 1.5 points give 1.5 / 400 =
        // 0.00375.
        EXPECT_NEAR(crash.damage.GetOverallDamageRatio(), (100 - each.health) / 400, 1e-6f);
        EXPECT_EQ(told.count, each.health < 100);
        // An impact under the threshold must not mark the car as damaged either.
        EXPECT_EQ(crash.damage.repaired, each.health == 100);
    }
}

TEST(Damage, IgnoresImpactsThatAreNotFiniteOrFiltered) {
    TestWorld world;
    // With only bit 3 set, an impact from layer 2 is dropped and one from layer 3 counts.
    CrashCar crash(world, [](ZELK_Damage& damage) { damage.damageFilter = 1 << 3; });
    const Vector3 nose = crash.car.Host().PointToWorld(CrashCar::kNose), nowhere{NAN, 0, 0};
    crash.damage.ApplyImpact(nowhere, kUp, 30000, true, 0);
    crash.damage.ApplyImpact(nose, nowhere, 30000, true, 0);
    crash.damage.ApplyImpact(nose, kUp, NAN, true, 0);
    crash.damage.ApplyImpact(nose, kUp, INFINITY, true, 0);
    crash.damage.ApplyImpact(nose, kUp, 30000, false, 2);
    // The stamp counts accepted impacts, so a single one of the five above slipping through would
    // show here.
    EXPECT_EQ(crash.damage.DamageStamp(), 0);
    crash.damage.ApplyImpact(nose, kUp, 30000, false, 3);
    EXPECT_EQ(crash.damage.DamageStamp(), 1);
}

TEST(Damage, AWallDamagesTheCarOnlyAfterItsSpawnProtection) {
    for (const bool justSpawned : {true, false}) {
        TestWorld world;
        CrashCar crash(world);
        TestWorld::AddBox({0, 1, 4}, {10, 2, 1});
        // Starts the protection again; without this call the car can be damaged from the first
        // step.
        if (justSpawned) crash.damage.ResetSpawnProtection();
        crash.car.Rigid()->SetVelocity(kForward * 10.0f);
        world.RunSeconds(0.5f);
        // Same rate as in the table of impacts: 13500 N s cost 5.4 points, which leaves about
        // 94.6. Under protection the health must be exactly 100.
        EXPECT_NEAR(crash.damage.zoneHealth[0], justSpawned ? 100 : 100 - 3 * 13500 / 7500.0f, justSpawned ? 0 : 1);
    }
}

TEST(Damage, CollectsTheBodyButNoWheelAndNothingUnreadable) {
    TestWorld world;
    const auto shared = MakePanel();
    // The callback changes the car before its meshes are collected. It adds a rim below a wheel
    // model and an unreadable mesh, both of which must be left out, so that one mesh remains.
    CrashCar crash(world, [&](ZELK_Damage& damage) {
        SceneObject& root = damage.Host().Root();
        root.FindChild("Panel")->Get<MeshVisual>()->mesh = shared;
        root.FindBelow<ZELK_WheelCollider>()->wheelModel->AddChild("Rim").Add<MeshVisual>().mesh = MakePanel();
        (root.AddChild("Sealed").Add<MeshVisual>().mesh = MakePanel())->readable = false;
    });
    ASSERT_EQ(crash.damage.meshFilters.size(), 1u);
    EXPECT_EQ(TestWorld::Logged("Skipping non-readable mesh 'Sealed'"), 1);
    EXPECT_NE(&crash.Panel(), shared.get());  // or all cars of a template would dent together
}

TEST(Damage, TheNextFrameShowsAllDentsAtOnce) {
    TestWorld world;
    CrashCar crash(world);
    EventCount shown(ZELK_Events::OnZELKDamaged);
    crash.Hit(2);
    // This second dent is about 1.27 m from the middle, too far to reach the vertices checked
    // below.
    crash.Hit(1, {-0.9f, -0.9f, 2});
    // Hits are gathered first; the mesh does not change until the next frame, which then sends one
    // event for both.
    EXPECT_EQ(crash.DentDepth(), 0);
    world.Run(2);
    EXPECT_EQ(shown.count, 1);

    // Linear from 0.1 m per unit of impulse in the middle to nothing at the radius.
    constexpr int kMiddle = 220;
    // Neighbours in a row are 0.1 m apart, so the vertices checked lie 0, 0.3 and 0.8 m from the
    // hit. A radius of 0.75 m leaves 1 - 0.3 / 0.75 = 0.6 of the depth at the second and nothing
    // at the third.
    const auto vertices = crash.Panel().Positions();
    EXPECT_NEAR(vertices[kMiddle].z, 1.8f, 1e-4f);
    EXPECT_NEAR(vertices[kMiddle + 3].z, 2 - 0.2f * 0.6f, 1e-4f);
    EXPECT_EQ(vertices[kMiddle + 8].z, 2);
    // The surface falls 0.2 m over 0.75 m, so the normal at the right of the dent leans left,
    // towards its middle.
    EXPECT_LT(crash.Panel().Normals()[kMiddle + 3].x, -0.2f);
    EXPECT_EQ(crash.Panel().Normals()[kMiddle + 8], kForward);  // beside the dent, but not moved itself
    EXPECT_TRUE(crash.Panel().bounds.Contains(vertices[kMiddle]));
}

TEST(Damage, DentsGoTowardTheOriginOrAlongTheNormalAndNoDeeperThanTheMaximum) {
    using Mode = ZELK_Damage::DeformationDirectionMode;
    for (const Mode mode : {Mode::Legacy, Mode::Corrected}) {
        TestWorld world;
        CrashCar crash(world);
        crash.damage.deformationDirectionMode = mode;
        crash.damage.maximumDamage = 0.3f;
        // An impulse of 10 would push the vertex in by 1 m, so the maximum of 0.3 m decides the
        // depth in both modes.
        crash.Hit(10, {1, 0, 2});
        world.Run(1);
        const Vector3 direction = mode == Mode::Legacy ? glm::normalize(Vector3(-1, 0, -2)) : -kForward;
        EXPECT_LT(glm::distance(crash.Panel().Positions()[230], Vector3(1, 0, 2) + direction * 0.3f), 1e-4f);
        EXPECT_NEAR(crash.DentDepth(), 0.3f, 1e-5f);
    }
}

TEST(Damage, FindsTheNearestVertexInThreeWays) {
    TestWorld world;
    CrashCar crash(world);
    const MeshVisual& panel = *crash.damage.meshFilters[0];
    // The point floats 1 m in front of the panel, between vertices. The first two searches take it
    // in world space, the octree takes it in the local space of the mesh.
    const Vector3 local{0.33f, -0.18f, 3}, point = panel.Host().PointToWorld(local), nearest{0.3f, -0.2f, 2};
    EXPECT_EQ(ZELK_Damage::NearestVertexRaw(panel.Host(), panel, point), nearest);
    EXPECT_EQ(crash.damage.NearestVertex(panel.Host(), panel, point).get(), nearest);
    EXPECT_EQ(crash.damage.NearestVertexWithOctree(0, local), nearest);
    // There is a single mesh, so index 1 is out of range: the answer is the zero vector and a log
    // entry, not a crash.
    EXPECT_EQ(crash.damage.NearestVertexWithOctree(1, local), Vector3());
    EXPECT_EQ(TestWorld::Logged("Invalid Octree or mesh index."), 1);
}

TEST(Damage, BendsTheWheelsNearTheHitOrOnlyTheirModels) {
    for (const bool mechanical : {true, false}) {
        TestWorld world;
        // With Mechanical the wheel collider itself moves; without it the collider stays and the
        // offset goes to the visible model.
        CrashCar crash(world, mechanical ? Mechanical : nullptr);
        ZELK_WheelCollider &left = crash.Wheel(0), &right = crash.Wheel(1);
        const Vector3 before = left.Host().LocalPosition();
        crash.Hit(6);
        world.Run(1);

        const float pushed = crash.damage.GetWheelDamageOffset(0);
        EXPECT_GT(pushed, 0.17f);  // 0.2 m for a direct hit
        EXPECT_LT(pushed, 0.2f);
        // Wheel 2 is out of reach of a hit on the nose.
        EXPECT_EQ(crash.damage.GetWheelDamageOffset(2), 0);
        EXPECT_NEAR(left.Host().LocalPosition().z - before.z, mechanical ? -pushed : 0, 1e-4f);
        EXPECT_NEAR(left.visualDamageOffset.z, mechanical ? 0 : -pushed, 1e-4f);

        // Multiplying both rotations lets one check serve both modes, whichever of the two carries
        // the bend. Wrap180 turns an angle such as 354.6 into -5.4.
        const auto yaw = [&](ZELK_WheelCollider& wheel) {
            return Wrap180(ToEuler(wheel.Host().LocalRotation() * wheel.visualDamageRotation).y);
        };
        // The left and right wheels turn in opposite directions, 30 degrees per metre pushed: 0.18
        // m gives 5.4 degrees and a wobble of about 1.9.
        EXPECT_NEAR(yaw(left), -30 * pushed, 0.01f);
        EXPECT_NEAR(yaw(right), 30 * pushed, 0.01f);
        EXPECT_NEAR(left.damageWobble, 0.35f * 30 * pushed, 0.01f);
    }
}

TEST(Damage, TheThirdFullHitTearsAWheelOff) {
    enum Case { kMechanical, kVisual, kJustSpawned };
    for (const Case which : {kMechanical, kVisual, kJustSpawned}) {
        TestWorld world;
        CrashCar crash(world, which == kVisual ? nullptr : Mechanical);
        // With one wheel in the list, no other can add to the event count.
        crash.damage.wheels = {&crash.Wheel(0)};
        // Protection keeps the wheel on but does not stop these direct hits from bending it, as
        // the angle at the end shows.
        if (which == kJustSpawned) crash.damage.ResetSpawnProtection();
        EventCount lost(ZELK_Events::OnZELKWheelDetached);
        for (int hit = 1; hit <= 4; ++hit) {
            crash.Hit(10, {-0.8f, 0.2f, 1.25f});
            EXPECT_EQ(crash.Wheel(0).IsLive(), hit < 3 || which != kMechanical) << which << " " << hit;
        }
        EXPECT_EQ(lost.count, which == kMechanical);
        // Repeated hits stop at 20 degrees in all three cases.
        EXPECT_NEAR(AngleBetween(crash.damage.damagedWheelData[0].wheelRotation, Quaternion()), 20, 0.01f);
    }
}

TEST(Damage, PartsAndLampsGetLessOfAHitTheFurtherAwayItIs) {
    TestWorld world;
    CrashCar crash(world);
    ZELK_Light& lamp = *crash.damage.lights[0];
    crash.Hit(10, {0, 0, 2.6f});  // out of the reach of both
    EXPECT_EQ(crash.bonnet.strength, 100);
    EXPECT_FALSE(lamp.broken);

    crash.Hit(4);  // 0.5 m from both: 7/8 of it for the part, 7/9 for the lamp, which breaks at 3.25
    // The bonnet loses 5 points per unit that reaches it: 4 * 7/8 = 3.5 units cost 17.5.
    EXPECT_NEAR(crash.bonnet.strength, 100 - 5 * 3.5f, 0.1f);
    EXPECT_FALSE(lamp.broken);
    // The lamp adds its hits up: 4 * 7/9 = 3.11 was too little, and another 0.5 * 7/9 = 0.39 makes
    // 3.5, past 3.25.
    crash.Hit(0.5f);
    EXPECT_TRUE(lamp.broken);
}
