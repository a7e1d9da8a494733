/*
 * Follows a detachable part through its life: held fast, loose on its joint, broken off, hidden
 * and repaired. Tests call OnCollision with an impulse that wears down the part's strength, run
 * the world, and compare the part's pose with the place on the car where it belongs. The last test
 * covers a holder object that removes itself from the scene tree.
 */
#include <gtest/gtest.h>

#include "damage/ZELK_ParentConst.h"
#include "engine/animation/ParentConstraint.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "tests/damage/CrashCar.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;
using Type = ZELK_DetachablePart::DetachablePartType;

namespace {

// Where the bonnet sits, in the car's local space.
constexpr Vector3 kHinge{0, 0, 0.5f};

float HingeError(CrashCar& crash) { return glm::distance(crash.car.Host().PointToWorld(kHinge), crash.bonnet.Host().Position()); }
float Opening(CrashCar& crash) { return AngleBetween(crash.car.Host().Rotation(), crash.bonnet.Host().Rotation()); }
// The car carries copies of the bonnet's colliders under this child; they are enabled while the
// part is held fast and off once it is loose.
bool CopyIsSolid(CrashCar& crash) { return crash.car.Host().FindChild("Bonnet_BodyColliders")->FindBelow<Collider>()->Enabled(); }

}

TEST(DetachablePart, EachKindWearsAtItsOwnRate) {
    TestWorld world;
    CrashCar crash(world);
    for (const auto& [type, loss] : {std::pair{Type::Hood, 5.0f},
                                     {Type::Trunk, 6},
                                     {Type::Door, 4},
                                     {Type::Bumper_F, 7.5f},
                                     {Type::Bumper_R, 7.5f},
                                     {Type::Other, 5}}) {
        crash.bonnet.partType = type;
        crash.bonnet.OnCollision(1);
        EXPECT_FLOAT_EQ(crash.bonnet.strength, 100 - loss);
        // Brings strength back to 100, so each kind is measured from full.
        crash.bonnet.OnRepair();
    }
}

TEST(DetachablePart, HoldsThenFlapsThenFallsOffAndVanishes) {
    TestWorld world;
    CrashCar crash(world);
    EventCount detached(ZELK_Events::OnZELKPartDetached);
    crash.bonnet.addTorqueAfterLoose = {-10, 0, 0};
    crash.car.Rigid()->SetVelocity(kForward * 30.0f);
    EXPECT_LT(glm::distance(crash.car.Host().PointToLocal(crash.bonnet.partColliders[0]->Host().Position()), kForward), 1e-4f);

    // A hood loses 5 per unit: 9 units leave 55, which still holds, and one more leaves 50, where
    // it comes loose.
    crash.bonnet.OnCollision(9);
    world.RunSeconds(0.5f);
    EXPECT_EQ(Opening(crash), 0);
    EXPECT_TRUE(CopyIsSolid(crash));

    crash.bonnet.OnCollision(1);
    world.RunSeconds(1);
    // Torque opens the bonnet to about 60 degrees, while its hinge must stay put on the moving
    // car.
    EXPECT_NEAR(Opening(crash), 60, 2);
    EXPECT_LT(HingeError(crash), 1e-3f);
    EXPECT_FALSE(CopyIsSolid(crash));

    crash.bonnet.OnCollision(10);
    // The hit before took the last 50 points; this one meets a broken part and must not send the
    // event again.
    crash.bonnet.OnCollision(10);
    // The part disappears 5 s after breaking, so 4.9 s is just before and another 0.2 s just
    // after.
    world.RunSeconds(4.9f);
    EXPECT_EQ(detached.count, 1);
    EXPECT_GT(HingeError(crash), 1);
    EXPECT_TRUE(crash.bonnet.Host().Active());
    world.RunSeconds(0.2f);
    EXPECT_FALSE(crash.bonnet.Host().Active());
}

TEST(DetachablePart, OneThatIsNotDetachableOnlyComesLoose) {
    TestWorld world;
    CrashCar crash(world);
    crash.bonnet.isDetachable = false;
    // Far more than the 20 units that use up all strength, yet the part stays on and its joint is
    // merely freed within limits.
    crash.bonnet.OnCollision(1000);
    EXPECT_FALSE(crash.bonnet.Broken());
    EXPECT_EQ(crash.bonnet.Joint()->angularX, Joint::Motion::Limited);
}

TEST(DetachablePart, ASecondBreakGetsItsWholeTime) {
    TestWorld world;
    CrashCar crash(world);
    crash.bonnet.OnCollision(20);
    world.RunSeconds(3);
    // The first break has 2 s left here. If its countdown outlived the repair, the part would
    // vanish after 2 s instead of 5.
    crash.bonnet.OnRepair();
    crash.bonnet.OnCollision(20);
    EXPECT_NEAR(world.RunUntil([&] { return !crash.bonnet.Host().Active(); }), 5, 0.05f);
}

TEST(DetachablePart, IsShownInItsPlaceAtSpeedAlsoRightAfterARepair) {
    for (const bool jointDestroyed : {false, true}) {
        TestWorld world;
        CrashCar crash(world);
        Time::frameLength = 1 / 144.0f;
        // At 55 m/s the car covers 0.38 m per frame, so a part shown even one frame late would
        // miss the tolerance by far.
        crash.car.Rigid()->SetVelocity(kForward * 55.0f);
        const auto expectInPlace = [&] {
            for (int frame = 0; frame < 20; ++frame) {
                world.Run(1);
                EXPECT_LT(HingeError(crash), 1e-3f) << frame;
                EXPECT_EQ(Opening(crash), 0);
            }
        };
        expectInPlace();

        crash.bonnet.deactiveAfterSeconds = 0.2f;
        crash.bonnet.OnCollision(20);
        // The repair then has to put the part back without its old joint.
        if (jointDestroyed) World::Destroy(crash.bonnet.Joint());
        // Fifty frames last about 0.35 s, longer than the 0.2 s set above, so the repair starts
        // from a hidden part.
        world.Run(50);
        crash.bonnet.OnRepair();
        EXPECT_TRUE(CopyIsSolid(crash));
        expectInPlace();

        crash.car.Rigid()->interpolated = false;  // as for two steps behind a replay
        world.Run(3);
        expectInPlace();
    }
}

TEST(DetachablePart, GoesWithItsCarEvenAfterBreakingOff) {
    TestWorld world;
    CrashCar crash(world);
    // A Ref turns false once its object is destroyed, which the plain reference in crash could not
    // tell.
    const Ref<ZELK_DetachablePart> bonnet = &crash.bonnet;
    bonnet->OnCollision(20);
    World::Destroy(&crash.car.Host());
    world.Run(2);
    EXPECT_FALSE(bonnet);
}

TEST(DetachablePart, WithoutAJointItSaysSoAndRests) {
    TestWorld world;
    CrashCar crash(world);
    auto& part = crash.car.Host().AddChild("Wing").Add<ZELK_DetachablePart>();
    part.OnCollision(100);
    EXPECT_EQ(TestWorld::Logged("Configurable Joint not found for Wing!"), 1);
    // A part without a joint ignores collisions altogether.
    EXPECT_EQ(part.strength, 100);
}

TEST(ParentConst, TakesItselfOutOfTheTree) {
    TestWorld world;
    SceneObject& parent = World::Create("Parent");
    auto& holder = parent.AddChild("Holder").Add<ZELK_ParentConst>();
    holder.Host().SetPosition(kUp);
    const SceneObject& child = holder.Host().AddChild("Child");
    EXPECT_EQ(&holder.ParentConstraint(), &holder.ParentConstraint());
    holder.Restore();
    world.Run(1);
    ASSERT_EQ(parent.Children().size(), 1u);
    // The child moves up to the parent and keeps its place in the world, so the holder's offset
    // becomes its own.
    EXPECT_EQ(child.LocalPosition(), kUp);
}
