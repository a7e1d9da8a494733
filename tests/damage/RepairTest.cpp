/*
 * Tests the ways back to an undamaged car: a repair within one frame, a soft body that springs
 * back over time, a repair bay and a teleporter. A test damages the car, sets repairNow or drives
 * into a station, and runs the world until the repair is done or withdrawn. LastRepairRoute tells
 * which way the repair took.
 */
#include <gtest/gtest.h>

#include "challenges/demo/ZELK_Teleporter.h"
#include "content/scenes/Stations.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "effects/lights/ZELK_Light.h"
#include "engine/core/World.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Mesh.h"
#include "tests/damage/CrashCar.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;
using Route = ZELK_Damage::RepairRoute;

TEST(Repair, MakesEverythingNewInOneFrame) {
    TestWorld world;
    CrashCar crash(world, Mechanical);
    const Vector3 wheelPlace = crash.Wheel(0).Host().LocalPosition();
    // The third full hit is the one that tears a wheel off, so fewer would not set up the whole
    // range of damage.
    for (int hit = 0; hit < 3; ++hit) crash.Hit(10);
    crash.Wheel(3).Deflate();
    world.Run(1);
    // Makes sure there is something to repair; otherwise the checks below would pass on a whole
    // car.
    ASSERT_TRUE(!crash.Wheel(0).IsLive() && crash.bonnet.Broken() && crash.damage.lights[0]->broken);

    EventCount repaired(ZELK_Events::OnZELKRepaired);
    crash.damage.repairNow = true;
    world.Run(1);
    EXPECT_EQ(repaired.count, 1);
    EXPECT_EQ(crash.damage.LastRepairRoute(), Route::LegacySameFrame);
    EXPECT_TRUE(crash.damage.repaired);
    EXPECT_EQ(crash.damage.GetOverallDamageRatio(), 0);
    EXPECT_EQ(crash.DentDepth(), 0);
    // Compared with a fresh panel, since normals recomputed from the restored vertices could
    // differ slightly.
    EXPECT_TRUE(std::ranges::equal(crash.Panel().Normals(), MakePanel()->Normals()));
    EXPECT_TRUE(crash.Wheel(0).IsLive());
    EXPECT_EQ(crash.Wheel(0).Host().LocalPosition(), wheelPlace);
    EXPECT_EQ(crash.Wheel(0).damageWobble, 0);
    EXPECT_FALSE(crash.Wheel(3).deflated || crash.bonnet.Broken() || crash.damage.lights[0]->broken);
}

TEST(Repair, ANewImpactWithdrawsTheRequest) {
    TestWorld world;
    CrashCar crash(world);
    crash.damage.repairNow = true;  // of an undamaged car: it waits
    world.Run(1);
    // If the waiting request survived this hit, the next frame would wipe the new damage away.
    crash.Hit(2);
    world.Run(2);
    EXPECT_FALSE(crash.damage.repaired);
}

TEST(Repair, ASoftBodySpringsBackOrIsSnappedHome) {
    for (const Route route : {Route::SettledClean, Route::InstantSnap, Route::BackstopSnap}) {
        TestWorld world;
        CrashCar crash(world, SoftBody);
        ZELK_DeformationSolver& solver = *crash.car.DeformationSolver();
        ASSERT_TRUE(crash.damage.SolverOwnsMeshes());
        crash.Hit(3);
        // Gives the panels time to take on the dent, since the solver moves them over many steps.
        world.RunSeconds(3.5f);
        ASSERT_GT(crash.DentDepth(), 0.05f);

        solver.instantRepair = route == Route::InstantSnap;
        // Too short for the panels to spring back by themselves, so the time limit ends the repair
        // and snaps them home.
        if (route == Route::BackstopSnap) solver.repairSettleTimeout = 0.1f;
        crash.damage.repairNow = true;
        world.Run(1);
        // An instant repair is over within this frame; the other two are still under way.
        EXPECT_EQ(crash.damage.RepairPending(), route != Route::InstantSnap);
        const float seconds = world.RunUntil([&] { return crash.damage.repaired; }, 10);
        EXPECT_EQ(crash.damage.LastRepairRoute(), route);
        EXPECT_NEAR(crash.damage.LastRepairSeconds(), seconds, 0.03f);
        EXPECT_EQ(crash.DentDepth(), 0);
        EXPECT_EQ(crash.damage.GetOverallDamageRatio(), 0);
    }
}

TEST(Repair, DamageWhileThePanelsSpringBackBringsTheOldDentsBack) {
    TestWorld world;
    CrashCar crash(world, SoftBody);
    crash.Hit(3);
    world.RunSeconds(3.5f);
    // A copy, because the repair changes the original while the panels move.
    const auto dented = crash.damage.damagedMeshData;
    EventCount repaired(ZELK_Events::OnZELKRepaired);
    crash.damage.repairNow = true;
    world.Run(5);
    // The repair must already have altered the data, or the comparison after the interruption
    // would prove nothing.
    ASSERT_NE(crash.damage.damagedMeshData, dented);

    // Letting the air out of a tyre counts as new damage. It ends the repair at once, without
    // another frame, and the stored dents return.
    crash.Wheel(0).Deflate();
    EXPECT_EQ(crash.damage.LastRepairRoute(), Route::Preempted);
    EXPECT_EQ(crash.damage.damagedMeshData, dented);
    // Long enough to show that the interrupted repair does not finish later.
    world.RunSeconds(7);
    EXPECT_EQ(repaired.count, 0);
}

TEST(Stations, TheRepairBayRepairsACarThatDrivesThrough) {
    TestWorld world;
    CrashCar crash(world);
    content::AddRepairBay(World::Create("Scene"), {0, 0, 12}, kForward);
    crash.Hit(5);
    crash.inputs->throttleInput = 1;
    world.RunUntil([&] { return crash.damage.repaired; }, 10);
    // The repair comes about 4.5 m before the car's origin reaches the bay's position.
    EXPECT_NEAR(crash.Position().z, 7.5f, 1);
    EXPECT_EQ(crash.DentDepth(), 0);
}

TEST(Stations, ATeleporterSetsTheCarDownAtRestWithItsParts) {
    TestWorld world;
    CrashCar crash(world);
    // Leaves the bonnet at 50 strength: loose on its hinge but still attached.
    crash.bonnet.OnCollision(10);
    SceneObject& gate = TestWorld::AddBox({0, 1, 10}, {6, 2, 1});
    gate.Get<BoxCollider>()->trigger = true;
    (gate.Add<ZELK_Teleporter>().spawnPoint = &World::Create("Far away"))->SetPosition({500, 0, 0});

    crash.car.Rigid()->SetVelocity(kForward * 30.0f);
    world.RunSeconds(1);
    // At 30 m/s the car reaches the gate in about a third of a second. Had it kept its speed, it
    // would be far beyond the target by now.
    EXPECT_LT(glm::distance(crash.Position(), Vector3(500, 0, 0)), 0.5f);
    EXPECT_LT(glm::distance(crash.car.Host().PointToLocal(crash.bonnet.Host().Position()), Vector3(0, 0, 0.5f)), 1e-3f);
    EXPECT_TRUE(crash.damage.repaired);
}
