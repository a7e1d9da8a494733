// The deformation budget on the car's own soft body, tier by tier. The player's vehicle is exempt, so for most gates the car is stood
// down: it stays where it is, and the scene has no player's vehicle for that long.

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "camera/ZELK_Camera.h"
#include "damage/ZELK_Damage.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/core/Allocations.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "selfcheck/ZELK_Undo.h"
#include "selfcheck/damage/ZELK_DamageProbe.h"
#include "selfcheck/damage/ZELK_DentMetrics.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using namespace ZELK_BenchText;
using namespace ZELK_DentMetrics;

namespace {

using Budget = ZELK_DeformationBudget;
using Solver = ZELK_DeformationSolver;
using Tier = ZELK_DeformationTier;
using enum ZELK_DeformationTier;

// Tiny but above zero on purpose: a memory cap of 0 is kNoCap, which turns the cap off, so "no
// room at all" has to be a small positive number.
constexpr float kNoTimeMs = 0.001f, kNoMemoryMB = 0.001f;  // that no soft body fits into
// Both are values for the override setters. -1 gives up the override, which is how every borrowed
// budget or cap is handed back.
constexpr float kNoCap = 0, kAsShipped = -1;
constexpr float kRealDent = 0.001f;  // m
// Upper limit of a single HoldStill. It is separate from the limits in physics seconds that some
// of its conditions carry, so a hold still ends if physics time barely advances.
constexpr float kLongestWait = 40;   // s, unscaled

std::string TierAndReason(Solver& solver) { return Join(solver.CurrentTier(), " (", solver.TierReason(), ")"); }

// Subtracts in double and narrows only the difference, so a long session does not cost the short
// intervals their precision.
float PhysicsSecondsSince(double start) { return static_cast<float>(Time::PhysicsNow() - start); }

// Looks at the current physics step only. To learn whether a stagger is running at all, callers
// have to add up the result over a whole normalRecalcInterval.
int CountNormalsDue(Solver& solver) {
    int due = 0;
    for (int index = 0; index < solver.IslandCount(); ++index) due += solver.IsNormalRecalcDue(index);
    return due;
}

// What the budget has learnt of the cost of a solve
struct CostFit {
    // The initialisers copy the budget's static values at the moment of construction, so declaring
    // a CostFit is what takes the snapshot. Where it is declared among the submitted samples
    // therefore matters.
    float overhead = Budget::fixedOverheadMs, marginal = Budget::marginalCostPerParticleMs;

    // Compared exactly and without a tolerance, because the checks ask for a fit that has not
    // moved at all.
    bool Moved() const { return overhead != Budget::fixedOverheadMs || marginal != Budget::marginalCostPerParticleMs; }
    std::string Change() const {
        return Join("overhead ", F6(overhead), " -> ", F6(Budget::fixedOverheadMs), ", marginal ", E3(marginal), " -> ",
                    E3(Budget::marginalCostPerParticleMs));
    }
};

// Three steps of the mesh's island that the solver knows nothing of. Returns how many of them ran.
int StepByHand(const Solver& solver, int meshIndex, float maximumDamage) {
    // Starts from the solver's present parameters and overrides three of them, so that the steps
    // do not depend on what the current tier has set there. The override stays in this local copy.
    ZELK_DeformationIsland::SolveParams params = solver.CurrentSolveParams(maximumDamage);
    params.anchorComplianceScale = 1;
    params.suspendPlasticity = params.suspendAwakeTimeout = false;
    for (int index = 0; index < solver.IslandCount(); ++index) {
        const auto island = solver.GetIsland(index);
        if (island->meshDataIndex != meshIndex) continue;
        // Adds up what Step returns, so the result lies between 0 and 3. It is also 0 when no
        // island belongs to the mesh, which is why CheckRelease insists on at least 1 before it
        // trusts its drift figures.
        int stepped = 0;
        for (int step = 0; step < 3; ++step) stepped += island->Step(params);
        return stepped;
    }
    return 0;
}

bool IsVehicleOutsideFrustum(const RigidBody& body, const Camera& camera) {
    // A box around the centre of mass stands in for the real outline of the car. That is enough
    // here, as the answer is only printed in check messages and decides no result.
    return !Bounds(body.WorldCenterOfMass(), Vector3(3)).Touches(camera.Planes());
}

}

void ZELK_DamageProbe::BorrowBudget(ZELK_Undo& undo) {
    // Has to run before StandDown or any budget override, since it notes the player slot as it is
    // now. It does not cover the memory cap; RunBudgetMemoryPass registers that one itself.
    undo.Keep(ZELKSceneManager(), &ZELK_SceneManager::activePlayerVehicle);
    undo.Add([] { Budget::SetBudgetOverride(kAsShipped); });
}

void ZELK_DamageProbe::StandDown(float budgetMs) {
    // Emptying the player slot is what ends the exemption; the budget alone would leave the car at
    // Full. Neither line changes the tier yet: callers follow up with Budget::RecomputeNow() or
    // wait for a physics step.
    ZELKSceneManager().activePlayerVehicle = nullptr;
    Budget::SetBudgetOverride(budgetMs);
}

// The first blow costs the car its tier, which puts the islands to sleep. The second wakes them again.
Routine ZELK_DamageProbe::StrikeTwice(int stepsBetween) {
    // Expects StandDown to have been called, as otherwise the first blow costs no tier. The steps
    // in between give the budget time to demote the car; without them both blows would land before
    // the demotion and the islands would end up asleep.
    Strike(Nose(), 4);
    co_await WaitSteps(stepsBetween);
    Strike(Nose(), 4);
    co_await NextPhysicsStep();
}

// Full, Softened and the cost model

Routine ZELK_DamageProbe::RunBudgetIntegration() {
    // The sections form a chain: this one ends by awaiting RunBudgetDemotion, which ends by
    // awaiting RunBudgetMemoryPass. A skip on the way therefore leaves out the sections behind it
    // too.
    if (!Budget::IsEnabled())
        co_return Skip("budget-integration-skipped",
                       "ZELK_Settings.deformationBudgetEnabled is off — every tier is pinned Full by design, so no budget-* integration "
                       "assertion was emitted");
    ZELK_Undo undo;
    BorrowBudget(undo);
    const Vector3 point = Nose();
    // The idle check needs zero awake particles, so earlier motion has to die down first. The two
    // further steps let the budget see the settled car.
    co_await WaitForSleep();
    co_await WaitSteps(2);
    Check("budget-idle-vehicle-is-full", solver->AwakeParticleCount() == 0 && solver->CurrentTier() == Full,
          "tier on a settled vehicle with headroom: ", TierAndReason(*solver), " awakeParticles=", solver->AwakeParticleCount(),
          " budget=", F2(Budget::EffectiveBudgetMs()), "ms settledAfter=", F1(waited), "s");

    co_await CheckFullAndSoftened(point);
    CheckLegacyAndRepairFloor(point);
    CheckRecomputeAllocatesNothing();
    // Comes last because its samples shift the overhead and marginal cost, the same two values
    // from which CheckFullAndSoftened works out its 60% budget.
    CheckCostFit();

    // Restored here and not at the end of the routine, since the next section is awaited from
    // inside it and must start with the player's vehicle and the shipped budget in place.
    undo.Restore();
    // CheckLegacyAndRepairFloor leaves its repair running. The limit is one second longer than the
    // solver's own settle timeout, so the solver gets to finish by itself before Repair is called.
    co_await WaitWhile([this] { return solver->repairMode; }, solver->repairSettleTimeout + 1);
    co_await Repair();
    co_await RunBudgetDemotion();
}

Routine ZELK_DamageProbe::CheckFullAndSoftened(Vector3 point) {
    const int window = std::max(solver->normalRecalcInterval, 1);  // steps in which each island is due its normals once
    Strike(point, 2);
    // Only the budget shrinks here; the player slot stays filled. The exemption is thus the one
    // thing that can keep the car at Full.
    Budget::SetBudgetOverride(kNoTimeMs);
    co_await WaitSteps(2);
    // Tier and awake count are read before the window below, because particles may fall asleep
    // while it runs.
    const int awakeAtExempt = solver->AwakeParticleCount();
    const Tier exemptTier = solver->CurrentTier();
    int dueAtFull = 0;
    // The first pass counts the current step without waiting. With an interval of 4 the loop looks
    // at 4 steps and waits 3 times, so each island's turn comes up once.
    for (int step = 0; step < window; ++step) {
        if (step > 0) co_await NextPhysicsStep();
        dueAtFull += CountNormalsDue(*solver);
    }
    Check("budget-player-never-degraded", awakeAtExempt >= 1 && exemptTier == Full, "player tier under a 0.001 ms budget: ", exemptTier,
          " (", solver->TierReason(), ") awakeParticles=", awakeAtExempt, " exemptCostExceedsBudget=", Budget::exemptCostExceedsBudget);

    // Strikes again so that particles are awake for the costing, however many fell asleep during
    // the window.
    Strike(point, 2);
    const int awake = solver->AwakeParticleCount();
    const float fullCost = Budget::CandidateCostMs(awake, Full, Budget::fixedOverheadMs, Budget::marginalCostPerParticleMs);
    // A budget that Full must exceed and Softened is expected to fit. If the awake particles cost
    // 0.5 ms at Full, the budget becomes 0.3 ms. Taking it from the live count and fit keeps the
    // check independent of the car's particle count.
    StandDown(0.6f * fullCost);
    // Recomputes at once instead of waiting a step, so the tier is decided on the same awake count
    // that the budget was derived from.
    Budget::RecomputeNow();
    Check("budget-demotes-non-exempt-vehicle-to-softened", awake >= 1 && solver->CurrentTier() == Softened,
          "a non-exempt awake vehicle against 60% of its own Full cost (", F3(0.6f * fullCost), " of ", F3(fullCost),
          " ms) must land on Softened, got ", TierAndReason(*solver), " awakeParticles=", awake);

    bool stayedSoftened = true;
    int dueAtSoftened = 0;
    // Stops as soon as the tier changes, so that normals due at another tier are not blamed on
    // Softened. The check then fails through stayedSoftened.
    for (int step = 0; step < window && stayedSoftened; ++step) {
        if (step > 0) co_await NextPhysicsStep();
        stayedSoftened = solver->CurrentTier() == Softened;
        if (stayedSoftened) dueAtSoftened += CountNormalsDue(*solver);
    }
    // The count at Full serves as the control: without at least one island due there, a zero at
    // Softened would prove nothing.
    Check("budget-softened-suppresses-normals-stagger", stayedSoftened && dueAtFull >= 1 && dueAtSoftened == 0,
          "islands due a staggered normals recalculation over a ", window, "-step window: ", dueAtFull, " at Full -> ", dueAtSoftened,
          " at Softened (islands=", solver->IslandCount(), ", normalRecalcInterval=", solver->normalRecalcInterval,
          ", stayedSoftened=", stayedSoftened, ")");
}

void ZELK_DamageProbe::CheckLegacyAndRepairFloor(Vector3 point) {
    // There is no wait in this method. Both tiers are forced with RecomputeNow within one step, so
    // the awake particles and the budget are the same for the two checks.
    Strike(point, 2);
    const int awake = solver->AwakeParticleCount();
    StandDown(kNoTimeMs);
    Budget::RecomputeNow();
    // A repair under way would hold the tier at Softened and hide the floor, hence the test that
    // none is running.
    Check("budget-recompute-demotes-to-legacy", awake > 0 && solver->CurrentTier() == Legacy && !solver->repairMode,
          "a non-exempt awake vehicle under a 0.001 ms budget must reach the allocator floor: ", TierAndReason(*solver),
          " awakeParticles=", awake, " repairing=", solver->repairMode,
          " overBudgetWithNothingToDemote=", Budget::overBudgetWithNothingToDemote);

    // The repair is the only change between the two recomputes, so the step up from Legacy to
    // Softened can come from nothing else.
    solver->BeginRepair();
    const bool repairing = solver->repairMode;
    Budget::RecomputeNow();
    Check("budget-repair-floors-at-softened", repairing && solver->CurrentTier() == Softened,
          "tier during an in-flight repair under the same 0.001 ms budget that produced Legacy above: ", solver->CurrentTier(),
          " (repairing=", repairing, ", ", solver->TierReason(), ")");
}

void ZELK_DamageProbe::CheckRecomputeAllocatesNothing() {
    constexpr const char* kCheck = "budget-recompute-allocation-free";
    if (!Allocations::Counted()) return Skip(kCheck, "allocations are not counted in this program");

    constexpr int kWarmUp = 2, kRecomputes = 64;
    // Two recomputes go uncounted, so that one-time growth of buffers is not charged to the steady
    // state. After that, a single byte over 64 recomputes is a failure.
    for (int i = 0; i < kWarmUp; ++i) Budget::RecomputeNow();
    // The counter belongs to this thread, so allocations made elsewhere in the program in the
    // meantime do not disturb the result.
    const std::int64_t before = Allocations::ThisThread();
    for (int i = 0; i < kRecomputes; ++i) Budget::RecomputeNow();
    const std::int64_t bytes = Allocations::ThisThread() - before;
    Check(kCheck, bytes == 0, kRecomputes, " recomputes over ", Budget::RegisteredCount(), " registered solver(s) allocated ", bytes,
          " bytes, must be exactly 0 (awakeParticles=", Budget::awakeParticleCount, " awakeIslands=", Budget::awakeIslandCount, ")");
}

void ZELK_DamageProbe::CheckCostFit() {
    constexpr float kQuickMs = 0.01f, kLowMs = 2.4f, kHighMs = 3.6f;
    const auto submitTwoPopulations = [](Tier tier) {
        // Two populations give a line a slope to be fitted to. Equal times at 20,000 and 60,000
        // particles mean (0.01 - 0.01) / 40,000 = 0 per particle, which is far from a plausible
        // seed and so easy to notice if accepted.
        for (int i = 0; i < 200; ++i) Budget::SubmitSolveSample(kQuickMs, i % 2 == 0 ? 20000 : 60000, tier);
    };
    const auto submitOnePopulation = [](int samples) {
        // One population leaves the slope undetermined, however much the times vary. The count has
        // to be even: the last index is then odd and the last sample is 3.6 ms, the value the
        // readout is compared with.
        for (int i = 0; i < samples; ++i) Budget::SubmitSolveSample(i % 2 == 0 ? kLowMs : kHighMs, 16000, Full);
    };

    // Taken before the first sample and used for both streams, so the Softened and the Full result
    // are measured against the same starting fit.
    const CostFit first;
    submitTwoPopulations(Softened);
    Check("budget-fit-ignores-throttled-samples", !first.Moved() && Budget::lastMeasuredSolveMs == kQuickMs,
          "200 Softened samples at 0.01 ms must not move the fit: ", first.Change(),
          "; lastMeasuredSolveMs=", F4(Budget::lastMeasuredSolveMs), " (readout must still follow the throttled step)");

    submitTwoPopulations(Full);
    Check("budget-fit-accepts-full-samples", first.Moved(),
          "the same 200-sample stream tagged Full MUST move the fit, or the assertion above is vacuous: ", first.Change());

    submitOnePopulation(1200);  // until the other samples are forgotten
    // A new snapshot, taken only after the flush. The earlier one has already moved, and the flush
    // itself may shift the fit while the two populations are still in the window.
    const CostFit second;
    submitOnePopulation(64);
    Check("budget-fit-holds-seed-on-degenerate-window", !second.Moved() && Budget::lastMeasuredSolveMs == kHighMs,
          "64 further Full samples at a SINGLE awake population (16,000 particles, 2.4/3.6 ms) must move the fit by exactly zero: ",
          second.Change(), "; lastMeasuredSolveMs=", F4(Budget::lastMeasuredSolveMs), " (readout must still follow the sample)");
}

// Legacy: the solver hands the meshes back

Routine ZELK_DamageProbe::RunBudgetDemotion() {
    if (!solver->IslandsBuilt())
        co_return Skip("budget-t2-section-skipped",
                       "no live solver with built islands and readable mesh data — no budget-t2-* assertion emitted");
    const Vector3 point = Nose();
    Strike(point, 4);
    // Gives the solver, still at Full, time to turn the blow into a dent in the mesh data. That
    // dent is what has to survive the demotion.
    co_await WaitSteps(6);
    const int meshIndex = DeepestDentMeshIndex(*damage);
    if (meshIndex < 0)
        co_return Skip("budget-t2-section-skipped",
                       "the solver produced no measurable dent to demote across (deepestDentMeshIndex=", meshIndex,
                       ") — no budget-t2-* assertion emitted");

    co_await CheckStandDownAndReturn(meshIndex, point);
    if (lane.wall) co_await CheckCrashWhileStoodDown();
    // Clears the dents so that the memory pass measures one of its own making.
    co_await Repair();
    co_await RunBudgetMemoryPass();
}

Routine ZELK_DamageProbe::CheckStandDownAndReturn(int meshIndex, Vector3 point) {
    // A copy, not a reference: the mesh data goes on changing. Each call of drift() compares with
    // this one state, so it reports all movement since before the stand-down and not just since
    // the last check.
    const std::vector<Vector3> before = damage->damagedMeshData[meshIndex].meshVerts;
    const auto drift = [&] { return MaxVertexDrift(before, damage->damagedMeshData[meshIndex].meshVerts); };
    const float dentDepth = DentDepth(*damage, meshIndex);
    // Read before the stand-down, so the later comparison of solveStepCount also covers the step
    // in which the car is demoted: that step must not solve either.
    const int stepsBefore = solver->solveStepCount, awakeBefore = solver->AwakeParticleCount();

    ZELK_Undo undo;
    BorrowBudget(undo);
    StandDown(kNoTimeMs);
    co_await NextPhysicsStep();
    Check("budget-t2-solver-stands-down", awakeBefore > 0 && solver->CurrentTier() == Legacy && !damage->SolverOwnsMeshes(),
          "a non-exempt awake vehicle under a 0.001 ms budget must hand its meshes back: tier=", TierAndReason(*solver),
          " ownsMeshes=", damage->SolverOwnsMeshes(), " awakeParticlesBefore=", awakeBefore);
    Check("budget-t2-islands-baked-and-asleep", solver->AwakeIslandCount() == 0 && !solver->HasLiveIslands(),
          "standing down must bake and sleep every island: awakeIslands=", solver->AwakeIslandCount(), "/", solver->IslandCount(),
          " hasLiveIslands=", solver->HasLiveIslands());
    Check("budget-t2-mesh-state-preserved", drift() == 0, "demotion must not move a single vertex; drift = ", F9(drift()), " m on mesh ",
          meshIndex, " (dent depth ", F4(dentDepth), " m)");
    Check("budget-t2-islands-retained", solver->IslandCount() > 0 && !solver->AllBuffersDisposed(),
          "T2 must retain islands (only T3 disposes); islands=", solver->IslandCount(), " disposed=", solver->AllBuffersDisposed());

    // The stand-down put the islands to sleep, and a solver with nothing awake would be idle
    // anyway. The new blow gives it work that it must leave undone.
    Strike(point, 4);
    const int awakeWhileDemoted = solver->AwakeIslandCount();
    co_await WaitSteps(3);
    Check("budget-t2-solve-actually-stops",
          awakeWhileDemoted > 0 && solver->CurrentTier() == Legacy && solver->solveStepCount == stepsBefore && drift() == 0,
          "3 fixed steps at Legacy with ", awakeWhileDemoted, " island(s) awake and a fresh impact injected: solveStepCount ", stepsBefore,
          " -> ", solver->solveStepCount, " (must not move), tier=", TierAndReason(*solver), ", meshDrift=", F9(drift()), " m");

    // The islands woken by that blow should still be awake here. They are counted before the
    // restore, since the promotion check needs a fall from above zero to zero to mean anything.
    const int awakeBeforePromotion = solver->AwakeIslandCount();
    undo.Restore();
    // The restored player slot makes the car exempt again, so Full has to come back. The wait
    // gives up after 10 s and leaves the verdict to the check.
    co_await WaitWhile([this] { return solver->CurrentTier() != Full; }, 10);
    co_await NextPhysicsStep();
    Check("budget-t2-promotes-back-to-full", solver->CurrentTier() == Full && damage->SolverOwnsMeshes(),
          "tier after the budget and the player slot were restored: ", TierAndReason(*solver), " ownsMeshes=", damage->SolverOwnsMeshes());
    Check("budget-t2-promotion-rebinds-not-resumes", awakeBeforePromotion > 0 && solver->AwakeIslandCount() == 0,
          "promotion must rebind, not resume: awakeIslands ", awakeBeforePromotion, " -> ", solver->AwakeIslandCount(),
          " (a bare resume would leave them awake and stepping from island state the legacy path never wrote to)");
    // Rebinding may shift vertices slightly, so a millimetre is allowed here where the demotion
    // had to be exact. The dent must be deeper than that: a 0.5 mm dent that vanished completely
    // would drift by only 0.5 mm and pass.
    Check("budget-t2-dent-survives-round-trip", drift() < kRealDent && dentDepth > kRealDent,
          "dent drift across a demote/promote round trip: ", F6(drift()), " m against a ", F4(dentDepth), " m dent on mesh ", meshIndex);
}

Routine ZELK_DamageProbe::CheckCrashWhileStoodDown() {
    constexpr float kDentedMean = 0.002f, kVisibleDent = 0.01f;  // m
    damage->MarkDamaged();  // injected dents are unknown to the module, which would see nothing to repair
    co_await Repair();
    co_await lane.ParkAtLaneStart();
    ZELK_Undo undo;
    BorrowBudget(undo);
    StandDown(kNoTimeMs);
    // The blows come after StandDown because the repaired car has nothing awake to be charged for.
    // They also leave small dents, which is why the baselines are read afterwards.
    co_await StrikeTwice(2);
    bool stayedStoodDown = !damage->SolverOwnsMeshes() && solver->CurrentTier() == Legacy;
    const int stepsBefore = solver->solveStepCount, stampBefore = damage->damageStamp;
    const float meanBefore = DentMean(*damage), liveBefore = LiveMeshDeltaMax(*damage);

    lane.Throw();
    // Ownership is sampled in every frame and accumulated, so a solver that takes the meshes back
    // for one frame in mid-crash fails the check even if it lets go again.
    for (Patience wait(lane.kCrashTimeout, Patience::Scaled); wait.While(lane.InFlight()); co_await NextFrame())
        stayedStoodDown &= !damage->SolverOwnsMeshes();
    for (int frame = 0; frame < lane.kFramesAfterCrash; ++frame) {
        stayedStoodDown &= !damage->SolverOwnsMeshes();
        co_await NextFrame();
    }

    const float mean = DentMean(*damage), live = LiveMeshDeltaMax(*damage);
    // The mean must cross 2 mm during the crash: 0.4 mm to 3.1 mm passes, 2.5 mm to 3.1 mm does
    // not, as the blows alone would have been enough. The live mesh is tested as well, so that a
    // dent which exists only in the stored data does not count.
    Check("budget-t2-legacy-dent-lands-while-stood-down",
          stayedStoodDown && solver->solveStepCount == stepsBefore && damage->damageStamp > stampBefore && meanBefore < kDentedMean &&
              mean > kDentedMean && live > kVisibleDent,
          "14 m/s wall crash taken entirely at Legacy: stoodDownThroughout=", stayedStoodDown, " solveStepCount ", stepsBefore, " -> ",
          solver->solveStepCount, " (must not move) damageStamp ", stampBefore, " -> ", damage->damageStamp,
          " (must move, or the car never reached the wall); dentMean ", F6(meanBefore), " -> ", F6(mean), " m; live mesh ", F4(liveBefore),
          " -> ", F4(live), " m; deepest legacy dent ", F4(DentMax(*damage)), " m on mesh ", DeepestDentMeshIndex(*damage));
    co_await lane.ParkAtLaneStart();
}

// Dormant: the islands are released

Routine ZELK_DamageProbe::RunBudgetMemoryPass() {
    constexpr float kMegabyte = 1024 * 1024, kBehindCamera = 25;  // bytes, m
    if (!solver->IslandsBuilt())
        co_return Skip("budget-t3-section-skipped",
                       "no live solver with built islands and readable mesh data — no budget-t3-* assertion emitted");
    const std::int64_t builtBytes = solver->EstimatedIslandBytes();
    Check("budget-t3-reports-memory", builtBytes > 0, "a built solver must report non-zero island memory: ", builtBytes, " B (",
          F3(static_cast<float>(builtBytes) / kMegabyte), " MB) across ", solver->IslandCount(), " island(s)");
    if (!ZELKSceneManager().activeMainCamera)
        co_return Skip("budget-t3-section-skipped",
                       "no ZELK_SceneManager with an active main camera — every vehicle reads as on screen by design, so no vehicle is "
                       "ever eligible for the memory pass in this scene");

    co_await lane.ParkAtLaneStart();
    const Vector3 point = Nose();
    Strike(point, 4);
    co_await WaitSteps(6);
    const int meshIndex = DeepestDentMeshIndex(*damage);
    if (meshIndex < 0)
        co_return Skip("budget-t3-section-skipped",
                       "the solver produced no measurable dent to carry across a dispose (deepestDentMeshIndex=", meshIndex,
                       ") — no further budget-t3-* assertion emitted");
    // Measured while the solver still runs at Full, then handed to CheckRelease to show that the
    // mesh carried a real dent into the release.
    const float dentDepth = DentDepth(*damage, meshIndex);

    ZELK_Undo undo;
    BorrowBudget(undo);
    undo.Add([] { Budget::SetMemoryCapOverride(kAsShipped); });
    StandDown(kNoTimeMs);
    // With the cap off, the budget in milliseconds is the only pressure left, which is what
    // CheckCpuPressure wants to test alone.
    Budget::SetMemoryCapOverride(kNoCap);
    co_await NextPhysicsStep();
    // The step before has demoted the car and put its islands to sleep, so it is struck once more
    // to stay awake at Legacy.
    Strike(point, 4);
    co_await NextPhysicsStep();

    undo.SetEnabled(World::Find<ZELK_Camera>(Inactive::Include), false);  // it would follow the car
    const Ref<Camera> camera = ZELKSceneManager().activeMainCamera;
    const Vector3 behind = camera->Host().Position() - camera->Host().Forward() * kBehindCamera;
    // Only x and z come from the camera; the height is the lane's, whatever the camera's pitch. A
    // camera at (0, 3, 10) looking along +z puts the car at x = 0, z = -15.
    lane.Place({behind.x, lane.launchLanePos.y, behind.z});
    co_await NextPhysicsStep();
    const bool offScreenConfirmed = IsVehicleOutsideFrustum(*car->Rigid(), *camera);

    // The order matters, as each check takes over the state the last one left: CheckRelease needs
    // the car at Legacy past the dwell, and CheckReadmission needs it Dormant.
    co_await CheckCpuPressure(offScreenConfirmed);
    if (ZELK_Settings::Instance()) co_await CheckMasterSwitch();
    co_await CheckRelease(meshIndex, dentDepth, builtBytes, offScreenConfirmed);
    co_await CheckReadmission();

    undo.Restore();
    co_await lane.ParkAtLaneStart();
    damage->MarkDamaged();
    co_await Repair();
}

Routine ZELK_DamageProbe::HoldStill(std::function<bool()> condition) {
    // Halts the car in each frame until the condition turns false. Running out of time is not
    // reported, so callers must test the outcome themselves. The time spent goes into the shared
    // field waited, where the next hold overwrites it.
    Patience wait(kLongestWait);
    for (; wait.While(condition()); co_await NextFrame()) lane.Halt();
    waited = wait.waited;
}

Routine ZELK_DamageProbe::HoldOffScreen() {
    constexpr float kPastTheDwell = 6.5f;  // s
    // The start time is captured when the routine is created, and the hold is counted in physics
    // time.
    return HoldStill([start = Time::PhysicsNow()] { return PhysicsSecondsSince(start) < kPastTheDwell; });
}

Routine ZELK_DamageProbe::CheckCpuPressure(bool offScreenConfirmed) {
    const double start = Time::PhysicsNow();
    co_await HoldOffScreen();
    Check("budget-t3-not-reached-by-cpu-pressure",
          solver->CurrentTier() == Legacy && solver->IslandsBuilt() && solver->EstimatedIslandBytes() > 0,
          "CPU pressure alone must never reach Dormant — off screen (confirmed=", offScreenConfirmed, "), non-exempt, awake, ",
          F1(PhysicsSecondsSince(start)),
          " s at tier, under a 0.001 ms budget, with the memory cap disabled: tier=", TierAndReason(*solver),
          " islandsBuilt=", solver->IslandsBuilt(), " bytes=", solver->EstimatedIslandBytes());
}

Routine ZELK_DamageProbe::CheckMasterSwitch() {
    ZELK_Undo switchedOff;
    // The cap is made impossible to meet at the same time, so that the switch alone stands between
    // the islands and their release. A separate undo keeps this apart from the caller's overrides.
    switchedOff.Set(Budget::enabledOverride, false);
    switchedOff.Set(Budget::memoryCapOverrideMB, kNoMemoryMB);
    co_await WaitSteps(2);
    Check("budget-t3-honours-master-switch",
          solver->IslandsBuilt() && solver->EstimatedIslandBytes() >= 1 && !solver->AllBuffersDisposed() && Budget::totalIslandBytes == 0 &&
              solver->CurrentTier() == Full,
          "with deformationBudgetEnabled off, a vehicle one step from a dispose must keep every byte and read Full: islandsBuilt=",
          solver->IslandsBuilt(), " islands=", solver->IslandCount(), " bytes=", solver->EstimatedIslandBytes(),
          " brokerTotal=", Budget::totalIslandBytes, " (must be 0 — the pass returns before summing) tier=", solver->CurrentTier());

    switchedOff.Restore();
    // While the switch was off the car went back to Full, so it has to lose its tier again and sit
    // out a new dwell before CheckRelease can expect anything.
    co_await StrikeTwice(1);
    co_await HoldOffScreen();
}

Routine ZELK_DamageProbe::CheckRelease(int meshIndex, float dentDepth, std::int64_t builtBytes, bool offScreenConfirmed) {
    const std::vector<Vector3> before = damage->damagedMeshData[meshIndex].meshVerts;
    // Puts motion into the particles that the mesh has not received. The drift is measured before
    // the cap is lowered, so movement by these steps can be told from movement by the release.
    const int steppedByHand = StepByHand(*solver, meshIndex, damage->maximumDamage);
    const float unwrittenDrift = MaxVertexDrift(before, damage->damagedMeshData[meshIndex].meshVerts);
    // About a kilobyte, which any built set of islands exceeds. The car has already served its
    // dwell, so one physics step has to be enough.
    Budget::SetMemoryCapOverride(kNoMemoryMB);
    co_await NextPhysicsStep();

    const auto isReleased = [this] {
        return solver->CurrentTier() == Dormant && solver->IslandCount() == 0 && solver->EstimatedIslandBytes() == 0;
    };
    const float drift = MaxVertexDrift(before, damage->damagedMeshData[meshIndex].meshVerts);
    Check("budget-t3-releases-over-cap", isReleased() && solver->AllBuffersDisposed() && !damage->SolverOwnsMeshes(),
          "an off-screen vehicle held at Legacy past the dwell must release its islands once the scene is over the memory cap: tier=",
          TierAndReason(*solver), " disposed=", solver->AllBuffersDisposed(), " islands=", solver->IslandCount(), " bytes ", builtBytes,
          " -> ", solver->EstimatedIslandBytes(), " ownsMeshes=", damage->SolverOwnsMeshes(), " offScreenConfirmed=", offScreenConfirmed);
    Check("budget-t3-mesh-state-preserved", steppedByHand >= 1 && unwrittenDrift == 0 && dentDepth > kRealDent,
          "a stood-down solver must not write the mesh, however far its particles are driven: ", steppedByHand,
          " hand-driven island step(s) moved the mesh by ", F9(unwrittenDrift), " m on mesh ", meshIndex, " carrying a ", F4(dentDepth),
          " m dent (must be exactly 0)");
    // Reads together with the check above: no drift before the release and some after it means
    // that the motion was held by the particles alone and was written out in time. The limit of 1
    // m rejects a mesh that the bake has torn apart.
    Check("budget-t3-bakes-before-dispose", steppedByHand >= 1 && drift > 0 && drift <= 1,
          "the dispose must bake first, or the un-written particle motion is lost: drift = ", F9(drift), " m on mesh ", meshIndex,
          " across the release (must be > 0 — it reads exactly 0 without BakeAndSleepAll), from ", steppedByHand,
          " hand-driven step(s) the stopped solve never wrote back");

    // The release is tested again after ten steps, because a rebuild would only show up in the
    // steps that follow it.
    co_await WaitSteps(10);
    Check("budget-t3-no-rebuild-while-dormant", isReleased() && !solver->IslandsBuilt(),
          "a Dormant solver must not rebuild the islands the memory pass just released: tier=", solver->CurrentTier(),
          " islandsBuilt=", solver->IslandsBuilt(), " islands=", solver->IslandCount(), " bytes=", solver->EstimatedIslandBytes(),
          " after 10 fixed steps");
}

Routine ZELK_DamageProbe::CheckReadmission() {
    constexpr float kTimeout = 12;  // s of physics
    const std::int64_t releasedBytes = solver->EstimatedIslandBytes();
    const double start = Time::PhysicsNow();
    Budget::SetMemoryCapOverride(kAsShipped);
    // Bounded twice: by 12 s of physics in the condition and by the unscaled limit in HoldStill.
    // Whichever ends it, the check looks at the tier itself.
    co_await HoldStill([this, start] { return solver->CurrentTier() == Dormant && PhysicsSecondsSince(start) < kTimeout; });
    Check("budget-t3-releases-back-under-cap", solver->CurrentTier() != Dormant,
          "restoring the cap must hand the memory back — Dormant is not an absorbing state: tier=", TierAndReason(*solver), " after ",
          F1(PhysicsSecondsSince(start)), " s");

    // Leaving Dormant only permits the build, which comes later, so it gets a wait of its own. The
    // seconds in the message below cover this second wait alone.
    co_await HoldStill([this] { return !solver->IslandsBuilt(); });
    Check("budget-t3-rebuilds-after-release", solver->IslandsBuilt() && solver->IslandCount() > 0 && solver->EstimatedIslandBytes() > 0,
          "the deferred build must resume once the tier leaves Dormant: islandsBuilt=", solver->IslandsBuilt(),
          " islands=", solver->IslandCount(), " bytes ", releasedBytes, " -> ", solver->EstimatedIslandBytes(), " in ", F1(waited), " s");
}
