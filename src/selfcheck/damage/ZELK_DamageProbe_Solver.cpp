// The soft body from end to end: dents that stay, wrecks that hold together, saving, three kinds of repair, and switching it off and on.

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/core/Log.h"
#include "engine/render/MeshVisual.h"
#include "selfcheck/ZELK_Undo.h"
#include "selfcheck/damage/ZELK_DamageProbe.h"
#include "selfcheck/damage/ZELK_DentMetrics.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace ZELK_BenchText;
using namespace ZELK_DentMetrics;

namespace {

using Solver = ZELK_DeformationSolver;
using EnableRoute = Solver::EnableRoute;
using RepairRoute = ZELK_Damage::RepairRoute;

// Limit for "nothing moved", applied to mean dents and vertex drift alike; it leaves room for
// rounding but not for a solver still at work.
constexpr float kUnmoved = 1e-6f;  // m

// The index checks come first because the later terms read the lists, and -1 for "no mesh" is
// turned away there too. A mesh must be shown, or hiding it would change nothing, and must have
// vertices, since SurfacePointOf takes a minimum over them.
bool IsHiddenMeshCandidate(const ZELK_Damage& damage, int index) {
    const auto holds = [index](const auto& list) { return index >= 0 && index < std::ssize(list); };
    return holds(damage.meshFilters) && holds(damage.originalMeshData) && holds(damage.damagedMeshData) && damage.meshFilters[index] &&
           damage.meshFilters[index]->Host().ActiveInTree() && !damage.damagedMeshData[index].meshVerts.empty();
}

// The one with the deepest dent, else the first that is shown; -1: none.
int ChooseMeshToHide(const ZELK_Damage& damage) {
    if (const int deepest = DeepestDentMeshIndex(damage); IsHiddenMeshCandidate(damage, deepest)) return deepest;
    for (int index = 0; index < std::ssize(damage.meshFilters); ++index)
        if (IsHiddenMeshCandidate(damage, index)) return index;
    return -1;
}

// In the world: the vertex that is nearest to the middle of the mesh.
Vector3 SurfacePointOf(const ZELK_Damage& damage, int index) {
    const MeshVisual& visual = *damage.meshFilters[index];
    // The vertices are in the mesh's own space while the bounds are in the world, so the middle is
    // brought into local space for the search and the winner is taken back at the end. The vertex
    // list must not be empty.
    const Vector3 middle = visual.Host().PointToLocal(visual.WorldBounds().Center());
    const auto squaredDistance = [middle](Vector3 vertex) { return SquaredDistance(vertex, middle); };
    return visual.Host().PointToWorld(std::ranges::min(damage.damagedMeshData[index].meshVerts, {}, squaredDistance));
}

// Compares squares, so a radius of 0.5 m means 0.25. The distance goes to the neighbor's bounds,
// not to its vertices, and is 0 for a point inside them.
bool HasNeighborInRange(const ZELK_Damage& damage, int index, Vector3 point, float radius) {
    return std::ranges::any_of(damage.meshFilters, [&](const Ref<MeshVisual>& other) {
        return other && other != damage.meshFilters[index] && other->Host().ActiveInTree() &&
               other->WorldBounds().SquaredDistance(point) <= radius * radius;
    });
}

// An island as it is now. The pointer keeps its address from being used again.
struct IslandRecord {
    // Must stay the first member: the initializers below read through it, in order of declaration,
    // and it must not be null. They copy the numbers, so a later change in the island leaves the
    // record as it was.
    std::shared_ptr<ZELK_DeformationIsland> island;
    int particleCount = island->particleCount, constraintCount = island->constraintCount;
    bool awake = island->awake;
};

std::vector<IslandRecord> IslandsOf(const Solver& solver) {
    std::vector<IslandRecord> records;
    for (int index = 0; index < solver.IslandCount(); ++index) records.push_back({solver.GetIsland(index)});
    return records;
}

auto CountAwake(const Solver& solver) { return std::ranges::count(IslandsOf(solver), true, &IslandRecord::awake); }

}

// The checks build on each other's state, so their order matters. The dent that
// CheckSaveRepairLoad loads is the one whose repair CheckPreemptedRepair interrupts, and
// CheckSpringBack then repairs it. CheckDentWithoutSolver has to run before a solver is added. The
// dent made in CheckDentWhileDisabled is the base for CheckDentAfterRebind.
Routine ZELK_DamageProbe::XpbdSolverSection() {
    if (!damage->meshDeformation || damage->meshFilters.empty() || damage->originalMeshData.empty()) {
        const std::string reason = Join("nothing buildable on this vehicle (meshDeformation=", damage->meshDeformation,
                                        " meshFilters=", damage->meshFilters.size(), " originalMeshData=", damage->originalMeshData.size(),
                                        ") — no other xpbd-* assertion emitted");
        Log::Warning("ZELK_DamageProbe: XPBD section SKIPPED — " + reason + ".");
        co_return Skip("xpbd-section-skipped", reason);
    }
    solver = car->DeformationSolver();
    co_await Repair();
    co_await WaitWhile([this] { return damage->repairPending || damage->repairNow; }, 3);

    ZELK_Undo undo;
    undo.SetEnabled(solver.get(), false);  // whatever the gates below do with it, it ends as it was
    co_await CheckDentWithoutSolver();
    // A car that has no solver of its own gets one on a child object, which undo owns. It is bound
    // to the car by hand before the wait for its islands.
    if (!solver) {
        solver = &undo.Own(car->Host().AddChild("ZELK_DamageProbe_DeformationSolver")).Add<Solver>();
        solver->Initialize(car.get());
    }
    co_await WaitForBuild();
    // Without islands the gates that follow have nothing to measure, so they are reported as
    // failed, one by one, instead of missing from the results.
    if (!solver->IslandsBuilt())
        co_return FailRemainingXpbd(Join("islands never built after ", F1(waited), " s wall clock — islandCount=", solver->IslandCount(),
                                         " meshFilters=", damage->meshFilters.size(), " enabled=", solver->ActiveAndEnabled()));
    co_await Repair();

    co_await CheckDentSleepsAndStays();
    const int hiddenIndex = ChooseMeshToHide(*damage);
    // With no mesh to hide, the nose serves as the target, so CheckHeavyImpact still has a point
    // to strike though CheckHiddenMesh fails.
    const Vector3 point = hiddenIndex >= 0 ? SurfacePointOf(*damage, hiddenIndex) : Nose();
    co_await CheckHiddenMesh(hiddenIndex, point);
    co_await CheckHeavyImpact(hiddenIndex, point);
    co_await CheckSaveRepairLoad();
    co_await CheckPreemptedRepair();
    co_await CheckSpringBack();
    co_await CheckRebind();
    co_await CheckDentWhileDisabled();
    co_await CheckDentAfterRebind();
    co_await CheckChangedBuildParams();
    co_await CheckFrozenIslands();
    co_await RunBudgetIntegration();

    undo.Restore();
    co_await WaitFrames(2);
}

// The list has to match the gates emitted once the islands are built; a name left out would vanish
// from the results. xpbd-legacy-liveness is not here because it has already been reported by then.
void ZELK_DamageProbe::FailRemainingXpbd(const std::string& reason) {
    for (const char* const name :
         {"xpbd-dent-persists", "xpbd-plasticity-survives-sleep", "xpbd-hidden-mesh-unmutated", "xpbd-foldover-bounded",
          "xpbd-seam-separation-bounded", "xpbd-sleep-reached", "xpbd-repair-springback-settles", "xpbd-repair-preempted-by-damage",
          "xpbd-saveload-rebind", "xpbd-load-writes-mesh", "xpbd-repair-instant-same-frame", "xpbd-reenable-same-frame",
          "xpbd-reenable-topology-retained", "xpbd-reenable-dent-preserved", "xpbd-reenable-absorbs-legacy-dent",
          "xpbd-reenable-dents-after-rebind", "xpbd-reenable-params-force-rebuild", "xpbd-reenable-frozen-falls-back"})
        Check(name, false, reason);
}

float ZELK_DamageProbe::Tolerance() const { return damage->minimumVertDistanceForDamagedMesh; }

Routine ZELK_DamageProbe::SwitchSolverOff() {
    solver->SetEnabled(false);
    co_await WaitFrames(2);
}

// Dents

Routine ZELK_DamageProbe::CheckDentWithoutSolver() {
    if (solver) co_await SwitchSolverOff();
    if (lane.crashEnvironmentSupported) {
        // Two measures: the stored damaged vertices and the mesh on show. A dent that reached the
        // data but not the live mesh would pass the first and fail the second.
        const float meanBefore = DentMean(*damage), liveBefore = LiveMeshDeltaMax(*damage);
        co_await lane.Relaunch();
        const float mean = DentMean(*damage), live = LiveMeshDeltaMax(*damage);
        Check("xpbd-legacy-liveness", mean > meanBefore && live > liveBefore + Tolerance() && damage->deformed,
              "solver=", solver ? "pre-existing, disabled for this impact" : "absent (natural state)", " dmgMeshMean ", F6(meanBefore),
              " -> ", F6(mean), " liveMeshMax ", F5(liveBefore), " -> ", F5(live), " deformed=", damage->deformed);
    } else {
        Skip("xpbd-legacy-liveness",
             "SKIPPED (recorded, not asserted) — no usable crash lane (no consistent ground for the runway), so the legacy-path launch "
             "cannot be delivered in this scene");
    }
    if (!solver) co_return;
    solver->SetEnabled(true);
    co_await WaitFrames(2);
}

Routine ZELK_DamageProbe::CheckDentSleepsAndStays() {
    const float meanBefore = DentMean(*damage);
    // The step count is what shows that the solver itself worked on the dent; a dent from the
    // legacy path would leave it unchanged.
    const int stepsBefore = solver->solveStepCount;
    co_await lane.Relaunch();
    // The car goes back to the lane start before the wait, so that it no longer rests against the
    // wall while its islands settle.
    co_await lane.ParkAtLaneStart();
    co_await WaitForSleep();

    const int stepsAtSleep = solver->solveStepCount;
    const float meanAtSleep = DentMean(*damage), deepest = DentMax(*damage), energy = solver->lastImpactEnergy;
    const bool solved = stepsBefore < stepsAtSleep;
    Check("xpbd-sleep-reached", !solver->HasLiveIslands() && solver->AwakeIslandCount() == 0 && solved,
          "awake=", solver->AwakeIslandCount(), "/", solver->IslandCount(), " frozen=", solver->FrozenIslandCount(), " solveSteps ",
          stepsBefore, " -> ", stepsAtSleep, " lastImpactEnergy=", F3(energy), " afterSeconds=", F1(waited),
          " (maxAwakeTime=", F1(solver->maxAwakeTime), ")");
    Check("xpbd-dent-persists", meanBefore < meanAtSleep && deepest > Tolerance() && damage->deformed && solved && energy > 0,
          "dmgMeshMean ", F6(meanBefore), " -> ", F6(meanAtSleep), " deepest=", F4(deepest), " m (tolerance ", F4(Tolerance()),
          ") deformed=", damage->deformed, " solveSteps ", stepsBefore, " -> ", stepsAtSleep,
          " (solver-routed) lastImpactEnergy=", F3(energy));

    // Sixty frames after sleep, neither the step count nor the mean may have moved. A slow return
    // toward the original shape would show as a drop in the mean.
    co_await WaitFrames(60);
    const float mean = DentMean(*damage);
    Check("xpbd-plasticity-survives-sleep", solver->solveStepCount == stepsAtSleep && std::abs(mean - meanAtSleep) < kUnmoved && mean > 0,
          "solveSteps ", stepsAtSleep, " -> ", solver->solveStepCount, " (must not move) dmgMeshMean ", F7(meanAtSleep), " -> ", F7(mean),
          " over 60 frames, awake=", solver->AwakeIslandCount());
}

Routine ZELK_DamageProbe::CheckHiddenMesh(int index, Vector3 point) {
    if (index < 0) co_return Check("xpbd-hidden-mesh-unmutated", false, "there is no mesh object at index ", index, " to hide");
    // The solver's own radius wins when it is positive; otherwise the damage module's radius
    // applies.
    const float radius = solver->impactRadius > 0 ? solver->impactRadius : damage->deformationRadius;
    const bool neighborInRange = HasNeighborInRange(*damage, index, point, radius);
    const std::vector<Vector3> before = damage->damagedMeshData[index].meshVerts;
    const int stepsBefore = solver->solveStepCount;

    ZELK_Undo hidden;
    hidden.SetActive(&damage->meshFilters[index]->Host(), false);
    co_await WaitFrames(2);
    Strike(point, 2);
    co_await WaitForSleep();
    // Shown again before the comparison, with two frames to spare, so a dent held back while the
    // mesh was hidden and written on its return would count as drift as well.
    hidden.Restore();
    co_await WaitFrames(2);

    const float drift = MaxVertexDrift(before, damage->damagedMeshData[index].meshVerts);
    // An unmoved mesh proves nothing if the strike had no effect. With a neighbor in range, the
    // solver must therefore have stepped; without one, or with a single mesh, no step can be
    // demanded.
    const bool impactWasLive = solver->solveStepCount > stepsBefore || !neighborInRange || damage->meshFilters.size() < 2;
    Check("xpbd-hidden-mesh-unmutated", drift < kUnmoved && impactWasLive, "mesh ", index,
          " hidden during a direct InjectImpact(2) at its nearest surface point; drift=", Exact(drift), " m (tolerance 1e-6) solveSteps ",
          stepsBefore, " -> ", solver->solveStepCount, " neighborInRange=", neighborInRange,
          " (neighbors must dent when in range, proving the impact was live) settleWait=", F1(waited), " s");
}

Routine ZELK_DamageProbe::CheckHeavyImpact(int index, Vector3 point) {
    const FoldOver before = CountFlippedTriangles(*damage);
    const float meanBefore = DentMean(*damage);
    const int stepsBefore = solver->solveStepCount;
    Strike(point, 4);
    co_await WaitForSleep();

    const FoldOver after = CountFlippedTriangles(*damage);
    // A tenth of the triangles, but no less than 500: 20000 triangles allow 2000 new flips, 3000
    // allow 500. Flips present before the strike are subtracted.
    const int allowance = std::max(500, after.total / 10);
    const float mean = DentMean(*damage);
    const bool impactWasLive = solver->solveStepCount > stepsBefore && std::abs(mean - meanBefore) > kUnmoved;
    Check("xpbd-foldover-bounded", impactWasLive && after.flipped - before.flipped <= allowance, "flipped ", before.flipped, " -> ",
          after.flipped, " of ", after.total, " triangles (allowance +", allowance, ") after InjectImpact(4) at mesh ", index,
          " bounds center; dmgMeshMean ", F6(meanBefore), " -> ", F6(mean), " solveSteps ", stepsBefore, " -> ", solver->solveStepCount,
          " (impact must be live: solver stepped AND mesh moved, either direction) settleWait=", F1(waited), " s");

    // Has to come before the repair, which would wipe out the displacements it measures.
    CheckSeams();
    co_await Repair();
}

void ZELK_DamageProbe::CheckSeams() {
    constexpr const char* kCheck = "xpbd-seam-separation-bounded";
    constexpr float kSeamBound = 1.4f;  // times maximumDamage
    const Seams seams = MaxSeamDisplacementMismatch(*damage, car->Host());
    // With maximumDamage at 0.5 m the bound is 0.7 m. Two sides of a seam pushed 0.5 m in opposite
    // directions would be 1 m apart, so the bound is stricter than the clamp alone.
    const float limit = damage->maximumDamage, bound = limit * kSeamBound;
    // 0 means no clamp; the bound would be 0 too and could not be met, so the figure is recorded
    // without a verdict.
    if (limit <= 0)
        return Skip(kCheck,
                    "unclamped vehicle (maximumDamage=0) — no structural ceiling to enforce; measured mismatch=", F4(seams.mismatch),
                    " m over ", seams.pairs, " pairs (recorded, not asserted)");

    const bool paired = seams.pairs > 0;
    Check(kCheck, seams.mismatch < bound,
          "worst cross-mesh seam displacement mismatch=", paired ? F4(seams.mismatch) + " m" : "n/a (no seam pairs)", " over ", seams.pairs,
          " seam pairs (ratio ", paired ? F3(seams.mismatch / limit) : "n/a", " x maximumDamage vs bound ", F2(kSeamBound),
          " x = ", F2(bound), " m, structural cap 2.00 x; maximumDamage=", F2(limit),
          "; -1/no-pairs passes — a single-mesh body has no seams)");
}

// Saving and repair

Routine ZELK_DamageProbe::CheckSaveRepairLoad() {
    co_await lane.Relaunch();
    co_await lane.ParkAtLaneStart();
    co_await WaitForSleep();
    damage->Save();
    const int deepestIndex = DeepestDentMeshIndex(*damage), islandsBefore = solver->IslandCount(), eventsBefore = repairedEvents;
    const Profile savedProfile = LiveMeshDeltaProfile(*damage);
    const float savedMean = DentMean(*damage), savedLive = ProfileMax(savedProfile), tolerance = Tolerance();

    // Makes this one repair snap back at once. The flag is restored before Load, because
    // CheckSpringBack later expects the gradual route.
    ZELK_Undo instant;
    instant.Set(*solver, &Solver::instantRepair, true);
    // Sets the request directly in place of calling Repair, so that the five frames are the whole
    // time allowed.
    damage->repairNow = true;
    co_await WaitFrames(5);
    instant.Restore();
    const float repairedMean = DentMean(*damage), repairedLive = LiveMeshDeltaMax(*damage);
    Check("xpbd-repair-instant-same-frame",
          damage->repaired && !damage->repairPending && damage->lastRepairRoute == RepairRoute::InstantSnap &&
              repairedEvents > eventsBefore && savedMean > 0 && repairedMean < savedMean && repairedLive < tolerance,
          "route=", damage->lastRepairRoute, " repaired=", damage->repaired, " pending=", damage->repairPending, " dmgMeshMean ",
          F6(savedMean), " -> ", F6(repairedMean), " liveMeshMax=", F6(repairedLive), " repairedEvents ", eventsBefore, " -> ",
          repairedEvents, " (5 fixed frames, no polling)");

    damage->Load();
    co_await WaitFrames(5);
    // One thousandth of the saved mean, but at least 0.00001: a mean of 0.02 allows 0.00002, while
    // 0.004 would give 0.000004 and is raised to the floor.
    const float mean = DentMean(*damage), meanTolerance = std::max(savedMean * 0.001f, 1e-5f);
    Check("xpbd-saveload-rebind",
          solver->IslandsBuilt() && solver->IslandCount() == islandsBefore && std::abs(mean - savedMean) < meanTolerance &&
              !solver->HasLiveIslands(),
          "islands=", solver->IslandCount(), "/", islandsBefore, " dmgMeshMean saved=", F6(savedMean), " loaded=", F6(mean), " (tolerance ",
          F7(meanTolerance), ") awake=", solver->AwakeIslandCount());

    // The gate also asks for a flat body before Load, so a dent on the live mesh afterwards must
    // come from it. Comparing mesh by mesh catches a dent that returns on the wrong one; drift >=
    // 0 turns away a negative result, which would otherwise slip under the upper limit.
    const Profile profile = LiveMeshDeltaProfile(*damage);
    const float live = ProfileMax(profile), drift = ProfileMaxDrift(savedProfile, profile);
    Check("xpbd-load-writes-mesh",
          repairedLive < tolerance && savedLive > tolerance && live > tolerance && drift >= 0 && drift < tolerance &&
              std::abs(live - savedLive) < tolerance,
          "liveMeshMax saved=", F6(savedLive), " before load=", F6(repairedLive), " after load=", F6(live), " (tolerance ", F4(tolerance),
          "); per-mesh maxDrift saved-vs-loaded=", Exact(drift), " over ", profile.size(),
          " meshes; dented meshes saved=", ProfileDentedCount(savedProfile, tolerance), " loaded=", ProfileDentedCount(profile, tolerance),
          "; meshFilters[0] after load=", F6(LiveMeshDelta(*damage, 0)), ", deepest dent mesh index=", deepestIndex);
}

Routine ZELK_DamageProbe::CheckPreemptedRepair() {
    const int index = DeepestDentMeshIndex(*damage), eventsBefore = repairedEvents, stampBefore = damage->damageStamp;
    const auto dented = damage->damagedMeshData;
    damage->repairNow = true;
    // After three frames the repair must be under way but not done; sawPending records that, as
    // the deflation has to interrupt a repair in progress to test anything.
    co_await WaitFrames(3);
    const bool sawPending = damage->repairPending;
    Wheel().Deflate();  // new damage
    co_await WaitFrames(5);

    const float drift = index < 0 ? -1 : MaxAxisDrift(dented[index].meshVerts, damage->damagedMeshData[index].meshVerts);
    Check("xpbd-repair-preempted-by-damage",
          sawPending && !damage->repaired && !damage->repairPending && damage->lastRepairRoute == RepairRoute::Preempted &&
              repairedEvents == eventsBefore && drift == 0,
          "sawPending=", sawPending, " repaired=", damage->repaired, " pending=", damage->repairPending, " route=", damage->lastRepairRoute,
          " repairedEvents ", eventsBefore, " -> ", repairedEvents, " (must not move) damageStamp ", stampBefore, " -> ",
          damage->damageStamp, " maxVertDrift=", Exact(drift), " m on mesh ", index,
          " (bitwise, must be exactly 0: a snapshot restore and one write-back are deterministic)");
    Wheel().Inflate();
    co_await WaitFrames(3);
}

// Needs the dent that the broken-off repair put back; meanBefore > 0 fails the gate if there is
// none.
Routine ZELK_DamageProbe::CheckSpringBack() {
    const float meanBefore = DentMean(*damage);
    const int eventsBefore = repairedEvents;
    co_await Repair();

    const float live = LiveMeshDeltaMax(*damage);
    Check("xpbd-repair-springback-settles",
          meanBefore > 0 && damage->repaired && !damage->repairPending && damage->lastRepairRoute == RepairRoute::SettledClean &&
              repairedEvents > eventsBefore && live < Tolerance(),
          "route=", damage->lastRepairRoute, " seconds=", F2(damage->lastRepairSeconds), " dmgMeshMean ", F6(meanBefore), " -> ",
          F6(DentMean(*damage)), " liveMeshMax=", F6(live), " (tolerance ", F4(Tolerance()), ") repairedEvents ", eventsBefore, " -> ",
          repairedEvents);
    co_await NextFrame();
    co_await Repair();
}

// Off and on again

Routine ZELK_DamageProbe::CheckRebind() {
    const std::vector<IslandRecord> before = IslandsOf(*solver);
    const float meanBefore = DentMean(*damage);
    co_await SwitchSolverOff();
    solver->SetEnabled(true);

    const std::vector<IslandRecord> after = IslandsOf(*solver);
    Check("xpbd-reenable-same-frame",
          solver->IslandsBuilt() && after.size() == before.size() && solver->lastEnableRoute == EnableRoute::Rebound,
          "route=", solver->lastEnableRoute, " islandsBuilt=", solver->IslandsBuilt(), " islandCount ", before.size(), " -> ", after.size(),
          " (no polling: a rebind completes while the solver is being enabled)");

    std::size_t same = 0, sameCounts = 0;
    // Walks the common length, so a changed island count cannot index out of range. Identity is
    // compared by pointer: with three islands of which one was rebuilt, `same` is 2 and the gate
    // fails.
    for (std::size_t i = 0; i < std::min(before.size(), after.size()); ++i) {
        same += after[i].island == before[i].island;
        sameCounts += after[i].particleCount == before[i].particleCount && after[i].constraintCount == before[i].constraintCount;
    }
    Check("xpbd-reenable-topology-retained", !before.empty() && same == before.size() && sameCounts == same, "sameIslandObjects=", same,
          "/", before.size(), " sameParticleAndConstraintCounts=", sameCounts, "/", before.size());

    const float mean = DentMean(*damage);
    Check("xpbd-reenable-dent-preserved", std::abs(mean - meanBefore) < Tolerance(), "dmgMeshMean ", F6(meanBefore), " -> ", F6(mean),
          " (tolerance ", F4(Tolerance()), ")");
}

// The crash falls while the solver is off, so the dent is made without it. Once it is enabled, the
// mean must stay at the legacy value to within Tolerance: a drop would mean that the solver wrote
// an older shape over the dent.
Routine ZELK_DamageProbe::CheckDentWhileDisabled() {
    co_await SwitchSolverOff();
    const float meanBefore = DentMean(*damage);
    co_await lane.Relaunch();
    const float meanLegacy = DentMean(*damage), liveLegacy = LiveMeshDeltaMax(*damage);
    solver->SetEnabled(true);

    const float mean = DentMean(*damage), live = LiveMeshDeltaMax(*damage);
    Check("xpbd-reenable-absorbs-legacy-dent", meanLegacy > meanBefore && std::abs(mean - meanLegacy) < Tolerance() && live > Tolerance(),
          "route=", solver->lastEnableRoute, " dmgMeshMean ", F6(meanBefore), " -> (legacy impact) ", F6(meanLegacy), " -> (after rebind) ",
          F6(mean), " liveMeshMax ", F5(liveLegacy), " -> ", F5(live));
}

Routine ZELK_DamageProbe::CheckDentAfterRebind() {
    const auto awakeBefore = CountAwake(*solver);
    const float meanBefore = DentMean(*damage), deeper = meanBefore + Tolerance();
    const MeshVisual* const first = damage->meshFilters[0].get();
    const Bounds target = first && first->mesh ? first->WorldBounds() : Bounds(car->Host().Position(), Vector3(0.5f));
    // Aims ahead of the middle of the first mesh by half its depth, along the car's forward
    // direction. Without a mesh, a small box at the car's position stands in.
    Strike(target.Center() + car->Host().Forward() * target.Half().z, 6);
    // Counted straight after the strike, so the impact has to wake an island within the call. The
    // dent itself may take longer, up to 10 s.
    const auto awakeAfter = CountAwake(*solver);
    co_await WaitWhile([this, deeper] { return DentMean(*damage) <= deeper; }, 10);

    const float mean = DentMean(*damage);
    Check("xpbd-reenable-dents-after-rebind", awakeBefore < awakeAfter && mean > deeper, "awakeIslands ", awakeBefore, " -> ", awakeAfter,
          " dmgMeshMean ", F6(meanBefore), " -> ", F6(mean), " after ", F2(waited), " s wall clock");
}

Routine ZELK_DamageProbe::CheckChangedBuildParams() {
    constexpr int kCap = 500;  // particles
    co_await SwitchSolverOff();
    ZELK_Undo coarse;
    coarse.SetEnabled(solver.get(), false);  // off again after the restore, so that it builds anew with its own cap
    coarse.Set(*solver, &Solver::maxParticlesPerMesh, kCap);
    solver->SetEnabled(true);
    // Read right after enabling. A changed particle cap rules out a rebind, so the old islands
    // must already be gone, and the new ones arrive during the wait.
    const EnableRoute route = solver->lastEnableRoute;
    const bool builtCleared = !solver->IslandsBuilt();
    co_await WaitForBuild();

    int worst = 0;
    for (const IslandRecord& record : IslandsOf(*solver)) worst = std::max(worst, record.particleCount);
    Check("xpbd-reenable-params-force-rebuild",
          route == EnableRoute::RebuiltBuildParamsChanged && builtCleared && worst <= kCap && solver->IslandsBuilt(), "route=", route,
          " builtCleared=", builtCleared, " rebuilt in ", F1(waited), " s, worstIslandParticles=", worst, " (cap ", kCap, ")");

    coarse.Restore();
    co_await WaitFrames(2);
    // Builds a second time, now with the restored cap, so that the next check does not work on the
    // coarse islands.
    solver->SetEnabled(true);
    co_await WaitForBuild();
}

Routine ZELK_DamageProbe::CheckFrozenIslands() {
    if (damage->parts.empty())
        co_return Skip("xpbd-reenable-frozen-falls-back",
                       "SKIPPED (recorded, not asserted) — vehicle has no detachable parts, so no island can be frozen");
    // With no strength left, the blow is meant to tear the part off, which freezes an island; the
    // check demands at least one.
    damage->parts[0]->strength = 0;
    damage->parts[0]->OnCollision(1000);
    co_await WaitFrames(3);
    const int frozenBefore = solver->FrozenIslandCount();
    // Holding this pointer keeps the old island alive, so a new one cannot turn up at the same
    // address and pass for it.
    const auto firstBefore = solver->GetIsland(0);

    co_await SwitchSolverOff();
    solver->SetEnabled(true);
    const EnableRoute route = solver->lastEnableRoute;
    const bool builtCleared = !solver->IslandsBuilt();
    co_await WaitForBuild();

    const bool replaced = solver->GetIsland(0) != firstBefore;
    Check("xpbd-reenable-frozen-falls-back", builtCleared && frozenBefore >= 1 && route == EnableRoute::RebuiltFrozenIslands && replaced,
          "frozenIslands=", frozenBefore, " route=", route, " builtCleared=", builtCleared, " islandObjectsReplaced=", replaced,
          " rebuilt in ", F1(waited), " s");
    // The part was broken on purpose, so the car is repaired before RunBudgetIntegration runs on
    // it.
    co_await Repair();
}
