/*
 * Checks how deformation solvers share a time budget and a memory cap. The first tests feed the
 * budget's static functions with made-up candidates, timing samples and registrations. The
 * BudgetedCar tests then let a real solver run in a simulated world and read back its tier, the
 * reason given for it and whether its islands still exist. A change of budget, camera or player
 * shows up there only after a recompute or some simulated time, so the tests call RecomputeNow or
 * run the world before they look.
 */
#include <gtest/gtest.h>

#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/core/Allocations.h"
#include "engine/core/World.h"
#include "engine/render/Camera.h"
#include "tests/damage/CrashCar.h"
#include "vehicle/ZELK_SceneManager.h"

using namespace engine;

namespace {

using Budget = ZELK_DeformationBudget;
using Candidate = ZELK_DeformationCandidate;
using enum ZELK_DeformationTier;
using Tier = ZELK_DeformationTier;

// Costs 1 ms at Full.
Candidate Awake(float score, Tier tier = Full, float seconds = 1) { return {score, 1000, tier, false, false, seconds}; }
// An idle candidate costs nothing, so it keeps its tier even in a budget of 0.01 ms, but lifting
// it still needs headroom.
Candidate Idle(float score, Tier tier, float seconds = 1) { return {score, 0, tier, false, false, seconds}; }
// The player goes from Legacy to Full in one allocation, where the others climb one tier at a
// time. Only from Dormant does he stop at Legacy first.
Candidate Player(Tier tier) { return {0, 1000, tier, true}; }

TEST(DeformationBudget, GivesTiersByScoreAndPromotesWithCare) {
    const struct {
        const char* what;
        float budgetMs;
        std::vector<Candidate> candidates;
        // Expected tiers, in the order of the candidates and not of their scores.
        std::vector<Tier> tiers;
    } cases[] = {
        {"all fit", 6, {Awake(1), Awake(3), Awake(2)}, {Full, Full, Full}},
        {"the lowest score gives way", 2.5f, {Awake(1), Awake(3), Awake(2)}, {Softened, Full, Full}},
        {"equal scores keep their order", 1.5f, {Awake(1), Awake(1), Awake(1)}, {Full, Softened, Legacy}},
        {"the player is served first, whatever it costs", 0.5f, {Awake(9), Player(Legacy)}, {Legacy, Full}},
        {"a dormant player must build first", 6, {Player(Dormant)}, {Legacy}},
        {"who costs nothing is not demoted", 0.01f, {Idle(1, Softened), Idle(1, Dormant)}, {Full, Dormant}},
        {"promotion takes one step, after a while", 6, {Awake(2, Legacy), Awake(1, Legacy, 0.4f)}, {Softened, Legacy}},
        {"and leaves headroom", 1.2f, {Awake(1, Softened)}, {Softened}},
        {"the best idle one is lifted", 6, {Idle(1, Legacy), Idle(2, Legacy), Idle(3, Legacy, 0.4f)}, {Legacy, Softened, Legacy}},
        {"but not without headroom", 1.2f, {Awake(2), Idle(1, Legacy)}, {Full, Legacy}},
    };
    for (const auto& one : cases) {
        std::vector<Tier> tiers(one.candidates.size());
        // The two cost figures make a candidate cost 0.5 + 1000 * 0.0005 = 1 ms. Three need 3 ms,
        // so under 2.5 ms the one with score 1 drops to Softened.
        Budget::Allocate(one.candidates, 99, one.budgetMs, 0.5f, 0.0005f, tiers);
        EXPECT_EQ(tiers, one.tiers) << one.what;
    }
}

TEST(DeformationBudget, LearnsItsCostOnlyFromVariedSolvesAtFullQuality) {
    TestWorld world;
    const auto submit = [](int particles, Tier tier = Full, float extraMs = 0) {
        Budget::SubmitSolveSample(0.3f + 0.0001f * static_cast<float>(particles) + extraMs, particles, tier);
    };
    for (int i = 0; i < 64; ++i) {
        submit(16000);
        submit(2000, Softened);
        submit(400);
        submit(2000, Full, 20);
    }
    EXPECT_EQ(Budget::fixedOverheadMs, Budget::SeedFixedOverheadMs);

    // Twenty samples of one size cannot tell a fixed cost from a cost per particle, so the fit
    // must also draw on an earlier sample of another size.
    for (int i = 0; i < 20; ++i) submit(2000);
    EXPECT_NEAR(Budget::fixedOverheadMs, 0.3f, 1e-3f);
    EXPECT_NEAR(Budget::marginalCostPerParticleMs, 0.0001f, 1e-6f);
}

TEST(DeformationBudget, HandsOutItsBuildSlotsOnceAStep) {
    TestWorld world;
    for (int step = 0; step < 2; ++step) {
        world.Run(1);
        // Four slots are there for each step: three are granted, then the one that is left, then
        // none. The second round shows that a new step fills them up again.
        EXPECT_EQ(Budget::TryClaimBuildSlots(3), 3);
        EXPECT_EQ(Budget::TryClaimBuildSlots(3), 1);
        EXPECT_EQ(Budget::TryClaimBuildSlots(3), 0);
    }
}

TEST(DeformationBudget, ForgetsASolverThatWasDestroyed) {
    TestWorld world;
    SceneObject& object = World::Create("Spare");
    object.SetActive(false);
    auto* const solver = &object.Add<ZELK_DeformationSolver>();
    Budget::Register(solver);
    Budget::Register(solver);
    Budget::Register(nullptr);
    // Registering does not give a reason yet; that comes with the recompute. Rank 1 of 1 then
    // proves that the second registration and the null left no entries.
    EXPECT_EQ(Budget::GetTierReason(solver), "not registered");
    Budget::RecomputeNow();
    EXPECT_EQ(Budget::GetTierReason(solver), "rank 1 of 1, on screen");

    World::DestroyNow(&object);
    Budget::RecomputeNow();
    EXPECT_EQ(Budget::RegisteredCount() + Budget::TrackedTierEntryCount() + Budget::TierCount(Full), 0);
}

// A car that is not the player's, behind the camera.
struct BudgetedCar : testing::Test {
    // Declared first because crash is built in it and solver is read from crash. The optional
    // second car is declared last and so is gone before the world is.
    TestWorld world;
    CrashCar crash{world, SoftBody};
    ZELK_DeformationSolver& solver = *crash.car.DeformationSolver();
    ZELK_SceneManager& scene = ZELK_SceneManager::Instance();
    Camera& camera = World::Create("Camera").Add<Camera>();

    BudgetedCar() {
        camera.isMain = true;
        camera.Host().SetPosition({0, 1, 20});
        scene.registerLastVehicleAsPlayer = false;
        scene.activePlayerVehicle = nullptr;
        scene.activeMainCamera = &camera;
        Budget::SetBudgetOverride(0.001f);
        world.RunSeconds(Budget::SceneManagerProbeIntervalSeconds);
    }

    // The player is in a crash of his own for as long as the test lasts, so that nobody is lifted.
    void StandDown() {
        CrashCar& player = other.emplace(world, SoftBody);
        player.car.Host().SetPosition({30, 0.5f, 0});
        ZELK_DeformationSolver& busy = *player.car.DeformationSolver();
        // With no limit on either time the island cannot fall asleep, so the player's cost keeps
        // using up the headroom.
        busy.settleTime = busy.maxAwakeTime = kNoLimit;
        busy.GetIsland(0)->Wake();
        scene.activePlayerVehicle = &player.car;
        crash.car.Host().SetPosition({0, 0.5f, 0});
        crash.Hit(2);
        world.Run(1);
    }
    std::optional<CrashCar> other;
};

TEST_F(BudgetedCar, IsDemotedUnlessItIsThePlayersOrUnderRepair) {
    crash.Hit(2);
    Budget::RecomputeNow();
    EXPECT_EQ(solver.CurrentTier(), Legacy);
    EXPECT_EQ(solver.TierReason(), "rank 1 of 1, off screen");

    solver.BeginRepair();
    const std::int64_t allocated = Allocations::ThisThread();
    Budget::RecomputeNow();
    EXPECT_EQ(Allocations::ThisThread(), allocated);
    EXPECT_EQ(solver.TierReason(), "repair in flight — floored at softened");
    // The repair floor outranks the budget: the car keeps its meshes at a cost that does not fit,
    // and the flag reports that nobody is left to demote.
    EXPECT_TRUE(solver.OwnsMeshes() && !solver.IsNormalRecalcDue(0) && Budget::overBudgetWithNothingToDemote);

    scene.activePlayerVehicle = &crash.car;
    Budget::RecomputeNow();
    EXPECT_EQ(solver.CurrentTier(), Full);
    EXPECT_TRUE(Budget::exemptCostExceedsBudget && !Budget::overBudgetWithNothingToDemote);
}

TEST_F(BudgetedCar, IsDentedByTheDamageModuleWhileDemotedAndKeepsThoseDents) {
    StandDown();
    EXPECT_FALSE(solver.OwnsMeshes() || solver.HasLiveIslands());
    crash.Hit(2);
    world.Run(2);
    const float depth = crash.DentDepth();
    EXPECT_GT(depth, 0.1f);

    Budget::SetBudgetOverride(-1);
    world.RunSeconds(1);
    EXPECT_EQ(solver.CurrentTier(), Full);
    // The solver had no live islands when the second hit came, so the damage module made this dent
    // and the islands had to take it over on the way up.
    EXPECT_NEAR(solver.GetIsland(0)->MaxDisplacementFromAuthored(), depth, 1e-5f);
}

TEST_F(BudgetedCar, LosesItsIslandsOverTheMemoryCapOnlyUnseenAndBuildsThemAgainLater) {
    StandDown();
    Budget::SetMemoryCapOverride(0.001f);
    world.RunSeconds(4.5f);
    // 4.5 seconds out of sight are too short for a release, and a car in view keeps its islands
    // although the cap is exceeded.
    EXPECT_TRUE(solver.IslandsBuilt());
    camera.Host().LookAt({});
    world.RunSeconds(1);
    EXPECT_TRUE(solver.IslandsBuilt() && Budget::OverMemoryCapWithNothingToRelease());

    const auto island = solver.GetIsland(0);
    camera.Host().SetRotation({});
    world.RunSeconds(6);
    // Two solvers exist, yet the rank counts one, because the player stands outside the ranking.
    EXPECT_EQ(solver.TierReason(), "rank 1 of 1, off screen");
    EXPECT_EQ(Budget::TierCount(Dormant), 1);
    EXPECT_TRUE(island->IsDisposed() && !solver.IslandsBuilt());

    Budget::SetMemoryCapOverride(-1);
    world.Run(5);
    // From Dormant the way back leads to Legacy first, with the islands built again.
    EXPECT_EQ(solver.CurrentTier(), Legacy);
    EXPECT_TRUE(solver.IslandsBuilt());
}

}
