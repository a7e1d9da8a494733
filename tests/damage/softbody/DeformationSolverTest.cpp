/*
 * Checks the solver component on a whole car: which islands wake, when normals are computed, how
 * repairs and lost parts are handled and how islands are built, kept or built again. Hits go
 * through a CrashCar with five panels, and the tests count islands, steps, allocations and log
 * messages as the world advances. Dents that arrive while the solver is off or still building come
 * from the damage module, and the islands must adopt them. The last test runs with real worker
 * threads and destroys a car in the middle of its work.
 */
#include <gtest/gtest.h>

#include "content/vehicles/VehicleBuilder.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/core/Allocations.h"
#include "engine/core/Tasks.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/Physics.h"
#include "engine/render/MeshVisual.h"
#include "tests/damage/CrashCar.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;

namespace {

using Route = ZELK_DeformationSolver::EnableRoute;

// Five panels: the one at the nose, one on the bonnet, and three far behind.
void FivePanels(ZELK_Damage& damage) {
    SoftBody(damage);
    SceneObject& root = damage.Host().Root();
    for (int i = 0; i < 4; ++i) {
        SceneObject& panel = (i == 0 ? *root.FindChild("Bonnet") : root).AddChild("Panel");
        // The bonnet's panel sits close to the first one, so that a hit on the nose reaches both,
        // while those at -4 are out of range.
        panel.SetPosition({0, 0, i == 0 ? -0.1f : -4});
        panel.Add<MeshVisual>().mesh = MakePanel();
    }
    damage.partDamage = false;
}

struct DeformationSolver : testing::Test {
    TestWorld world;
    CrashCar crash{world, FivePanels};
    ZELK_DeformationSolver& solver = *crash.car.DeformationSolver();

    // The log is static, so messages from setting up the car are dropped before a test counts its
    // own.
    DeformationSolver() { TestWorld::log.clear(); }

    void Settle() {
        // Falling asleep has to happen within about 3 s; the 4 only ends the wait. A failed
        // assertion leaves this helper but not the test that called it.
        ASSERT_LT(world.RunUntil([&] { return !solver.HasLiveIslands(); }, 4), 3.1f);
    }
    // Returns how the solver came back: with its old islands bound again, or with the reason why
    // it builds new ones.
    Route SwitchOffAndOn(const std::function<void()>& meanwhile = [] {}) {
        solver.SetEnabled(false);
        meanwhile();
        solver.SetEnabled(true);
        return solver.lastEnableRoute;
    }
    void BeginRebuild() {
        // Dropping the islands makes the solver build them again, and after one step two of the
        // five are finished.
        solver.ReleaseIslandsForMemoryBudget();
        world.Run(1);
    }
};

TEST_F(DeformationSolver, DentsOnlyThePanelsThatAreHitAndThenCostsNothing) {
    crash.Hit(3);
    EXPECT_EQ(solver.AwakeIslandCount(), 2);
    world.Run(4);
    const std::int64_t allocated = Allocations::ThisThread();
    // Called directly, so that only the solver's own work is measured. The four steps before it
    // have already done any allocation that is needed once.
    solver.OnPhysicsStep();
    EXPECT_EQ(Allocations::ThisThread(), allocated);

    Settle();
    const int steps = solver.solveStepCount;
    world.Run(5);
    EXPECT_EQ(solver.solveStepCount, steps);
    EXPECT_GT(crash.DentDepth(), 0.1f);
    // The panel's bounds must grow with the dent.
    EXPECT_GT(2 * crash.Panel().bounds.Half().z, 0.1f);
    // Asleep is not the same as settled: a dent remains, and only a repair brings the solver to
    // the settled state.
    EXPECT_FALSE(solver.IsFullySettled());
    EXPECT_EQ(TestWorld::log, std::vector<std::string>());
}

TEST_F(DeformationSolver, RecomputesNormalsEveryThirdStepAndWhenAPanelFallsAsleep) {
    const auto normals = [&] { return std::vector(crash.Panel().Normals().begin(), crash.Panel().Normals().end()); };
    crash.Hit(3);
    std::string changes;
    for (int step = 0; step < 6; ++step) {
        const auto before = normals();
        world.Run(1);
        changes += normals() == before ? '.' : 'N';
    }
    // Normals change in the first step and again three steps later. The positions move in between,
    // but the old normals are kept.
    EXPECT_EQ(changes, "N..N..");

    // With so long an interval no regular update falls due before sleep, so fresh normals
    // afterwards can only come from falling asleep.
    solver.normalRecalcInterval = 1000;
    Settle();
    const auto asleep = normals();
    crash.damage.RecalculateMeshNormals(crash.Panel(), 0);
    EXPECT_TRUE(normals() == asleep);
}

TEST_F(DeformationSolver, AnImpactThatIsNotFiniteOrNotPositiveDoesNothing) {
    const Vector3 nose = crash.car.Host().PointToWorld(CrashCar::kNose);
    // A value that is not finite would spread from one particle to the whole panel, so it has to
    // be turned away before any island wakes.
    for (const float impulse : {0.0f, -1.0f, NAN, INFINITY}) solver.InjectImpact(nose, -kForward, impulse);
    solver.InjectImpact({NAN, 0, 0}, -kForward, 1);
    solver.InjectImpact(nose, {0, 0, INFINITY}, 1);
    EXPECT_FALSE(solver.HasLiveIslands());
    EXPECT_EQ(solver.lastImpactEnergy, 0);
}

TEST_F(DeformationSolver, ThePanelsSpringBackInARepair) {
    crash.Hit(3);
    Settle();
    solver.BeginRepair();
    EXPECT_TRUE(solver.IsRepairing() && solver.HasRepairSnapshot());
    Settle();
    EXPECT_TRUE(solver.IsFullySettled() && !solver.IsRepairing());
    EXPECT_TRUE(solver.SnapToAuthored());
    EXPECT_EQ(crash.DentDepth(), 0);
}

TEST_F(DeformationSolver, ALostPartIsFrozenUntilTheRepair) {
    crash.Hit(3);
    world.Run(2);
    ZELK_Events::Event_OnZELKPartDetached(crash.car, crash.bonnet);
    crash.Hit(3);
    EXPECT_EQ(solver.FrozenIslandCount(), 1);
    // The second hit would wake two panels, but the one on the bonnet is frozen. The repair below
    // then wakes all five, the frozen one included.
    EXPECT_EQ(solver.AwakeIslandCount(), 1);
    solver.BeginRepair();
    EXPECT_EQ(solver.AwakeIslandCount(), 5);
}

TEST_F(DeformationSolver, KeepsItsIslandsWhileSwitchedOffUnlessTheyNoLongerFit) {
    const auto first = solver.GetIsland(0);
    // The hit comes while the solver is off, so the dent is made without it and has to be found in
    // the old islands afterwards.
    EXPECT_EQ(SwitchOffAndOn([&] { crash.Hit(2); }), Route::Rebound);
    EXPECT_EQ(solver.GetIsland(0), first);
    EXPECT_GT(first->MaxDisplacementFromAuthored(), 0.1f);

    const auto rebuilt = [&](const std::function<void()>& change) {
        // Lets the build started by the previous case finish first: at two islands a step, five
        // take three steps.
        world.Run(5);
        const Route route = SwitchOffAndOn(change);
        EXPECT_FALSE(solver.IslandsBuilt());
        return route;
    };
    EXPECT_EQ(rebuilt([&] { solver.weldEpsilon *= 2; }), Route::RebuiltBuildParamsChanged);
    EXPECT_EQ(rebuilt([&] { solver.GetIsland(1)->Freeze(); }), Route::RebuiltFrozenIslands);
    EXPECT_EQ(rebuilt([&] { crash.damage.meshFilters[2]->mesh = nullptr; }), Route::RebuiltBindingInvalid);
    EXPECT_EQ(rebuilt([&] { crash.damage.meshFilters.pop_back(); }), Route::RebuiltRigReshaped);
    world.Run(5);
    // Panel 2 still has no mesh and the list is one shorter, and in this state the solver neither
    // finishes a build nor keeps one running.
    EXPECT_FALSE(solver.IslandsBuilt() || solver.BuildInProgress());
}

TEST_F(DeformationSolver, BuildsTwoIslandsAStepAndTakesOverTheDentsThatCameMeanwhile) {
    for (const bool async : {true, false}) {
        solver.asyncIslandBuild = async;
        BeginRebuild();
        EXPECT_EQ(solver.AsyncBuildActive(), async);
        EXPECT_EQ(solver.BuildCompletedCount(), 2);
        EXPECT_GT(solver.EstimatedIslandBytes(), 0);

        const float before = crash.DentDepth();
        crash.Hit(1);
        world.Run(2);
        ASSERT_EQ(solver.IslandCount(), 5);
        EXPECT_GT(crash.DentDepth(), before);
        // Island 0 was finished before the hit, from the shape the panel had then. It matches only
        // if finished islands also take over the later dents.
        EXPECT_NEAR(solver.GetIsland(0)->MaxDisplacementFromAuthored(), crash.DentDepth(), 1e-5f);
    }
}

TEST_F(DeformationSolver, ABuildStartsAgainWhenAMeshIsExchangedUnderIt) {
    BeginRebuild();
    crash.damage.meshFilters[3]->mesh = MakePanel();
    // The step that notices the new mesh drops the whole build. Three more steps are enough for
    // all five islands.
    world.Run(1);
    EXPECT_FALSE(solver.BuildInProgress());
    world.Run(3);
    EXPECT_EQ(solver.IslandCount(), 5);
}

TEST_F(DeformationSolver, TellsEachMistakeInItsSetUpOnce) {
    solver.ApplyStiffnessPreset(ZELK_DeformationSolver::BodyStiffnessPreset::Soft);
    world.Run(2);
    // Changes the selection without applying its values, so they still are those of Soft.
    solver.stiffnessPreset = ZELK_DeformationSolver::BodyStiffnessPreset::Stiff;
    crash.damage.meshDeformation = false;
    world.Run(2);
    World::DestroyNow(&crash.damage);
    world.Run(2);
    EXPECT_EQ(TestWorld::Logged("do not match its selected 'Stiff' preset"), 1);
    EXPECT_EQ(TestWorld::Logged("meshDeformation is disabled"), 1);
    EXPECT_EQ(TestWorld::Logged("needs an ZELK_Damage component"), 1);
    EXPECT_EQ(TestWorld::log.size(), 3u);
}

// With the machine's clock, so that real workers make the blueprints. The sanitizers judge.
TEST(SoftSedan, MayBeDestroyedWhileItBuildsDentsOrSpringsBack) {
    TestWorld();  // for its content
    Application app{{.beginStep = &Physics::BeginStep, .simulate = &Physics::Simulate, .showFrame = &Physics::ShowFrame}};
    // One frame then holds exactly one step, although the clock is real.
    Time::frameLength = Time::stepLength = TestWorld::kStep;
    const ZELK_CarController& sedan = content::BuildVehicle(content::Sedan());

    enum Stage { kBuilding, kDenting, kRepairing };
    for (const Stage stage : {kBuilding, kDenting, kRepairing}) {
        ZELK_CarController& car = World::Instantiate(sedan, Vector3());
        for (int frame = 0; frame < 2; ++frame) app.RunFrame();
        ZELK_DeformationSolver& solver = *car.DeformationSolver();
        if (stage >= kDenting) {
            while (solver.BuildInProgress()) app.RunFrame();
            // The wait above lets the build finish, since an impact needs islands to act on.
            solver.InjectImpact(car.Host().PointToWorld({0, 0, 2.2f}), -kForward, 3);
            if (stage == kRepairing) solver.BeginRepair();
            app.RunFrame();
            EXPECT_TRUE(solver.HasLiveIslands());
        }
        World::Destroy(&car.Host());
        app.RunFrame();
        EXPECT_EQ(ZELK_DeformationBudget::RegisteredCount(), 0);
    }
    // Workers may still be busy for a car that is gone, so they must finish before the application
    // is torn down.
    Tasks::WaitForAll();
    Time::frameLength = 0;
}

}
