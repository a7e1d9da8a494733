/*
 * Runs the soft-body islands of one vehicle and passes their dents on to its damage module. Each
 * physics step continues an unfinished build, follows the tier that the budget grants, solves the
 * awake islands in parallel and then uploads their meshes one by one. Impacts, lost parts and
 * repairs change the islands between steps, and repairMode alters the parameters of the next
 * solve. While the tier does not solve, the damage module has the meshes, so islands are baked
 * before that and bound again after it. Disabling keeps the islands asleep, and enabling decides
 * whether they still fit or must be rebuilt.
 */
#include "damage/softbody/ZELK_DeformationSolver.h"

#include <algorithm>
#include <utility>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "engine/core/Log.h"
#include "engine/core/Stopwatch.h"
#include "engine/core/Strings.h"
#include "engine/core/Tasks.h"
#include "engine/core/Time.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

using Preset = ZELK_DeformationSolver::BodyStiffnessPreset;

// The tolerance of IsFullySettled when there is no damage module to supply one.
constexpr float kSettledWithoutDamageModule = 0.002f;  // m

// The five numbers of the material, and their values for Soft, Standard and Stiff.
struct PresetValue {
    // A pointer to the member lets one table serve both to compare the values and to write them.
    float ZELK_DeformationSolver::*field;
    std::array<float, 3> byPreset;

    // The preset's number is the column, so ask only for a preset that HasValues accepts.
    float Of(Preset preset) const { return byPreset[static_cast<int>(preset)]; }
};
// From Soft to Stiff the compliances fall, the yield rises and the plastic rate falls: a stiffer
// body gives less, dents later and keeps less of each dent.
constexpr PresetValue kPresetValues[] = {
    {&ZELK_DeformationSolver::anchorCompliance, {0.004f, 0.002f, 0.001f}},  //
    {&ZELK_DeformationSolver::stretchCompliance, {2e-6f, 1e-6f, 5e-7f}},   {&ZELK_DeformationSolver::bendCompliance, {2e-4f, 1e-4f, 5e-5f}},
    {&ZELK_DeformationSolver::plasticYield, {0.0012f, 0.002f, 0.004f}},    {&ZELK_DeformationSolver::plasticRate, {0.95f, 0.9f, 0.8f}},
};

bool HasValues(Preset preset) { return preset >= Preset::Soft && preset <= Preset::Stiff; }

// The tolerance is relative, one part in ten thousand, because the values range from about 1e-7 to
// 1. A fixed 1e-4 would take a stretch compliance of 2e-6 for one of 5e-7. The floor of 1e-12 only
// matters near zero.
bool ApproximatelyMatches(float a, float b) { return std::abs(a - b) <= std::max({std::abs(a), std::abs(b), 1e-12f}) * 1e-4f; }

template <class List>
bool Holds(const List& list, int index) {
    return index >= 0 && index < std::ssize(list);
}

// The write-back goes vertex by vertex, so the shown mesh, the authored vertices and the damaged
// ones must all still have the island's vertex count. Only meshFilters is tested against the
// index; the two data lists must be as long.
bool IsBoundTo(const ZELK_DeformationIsland& island, const ZELK_Damage& damage) {
    const int index = island.meshDataIndex;
    if (!island.IsCreated() || !Holds(damage.meshFilters, index) || !island.meshFilter || !island.meshFilter->mesh) return false;
    return std::ssize(island.meshFilter->mesh->Positions()) == island.vertexCount &&
           std::ssize(damage.originalMeshData[index].meshVerts) == island.vertexCount &&
           std::ssize(damage.damagedMeshData[index].meshVerts) == island.vertexCount;
}

// What the island's last write-back made goes into the damage module's vertices, and from there into the mesh.
void ShowWriteBack(const ZELK_DeformationIsland& island, ZELK_Damage& damage, bool normalsDue) {
    const int index = island.meshDataIndex;
    if (!Holds(damage.damagedMeshData, index) || !Holds(damage.meshFilters, index)) return;
    // Nothing is uploaded when the island has no write-back to copy.
    if (island.CopyWriteBackTo(damage.damagedMeshData[index].meshVerts)) damage.UploadMesh(index, normalsDue);
}

}

// The step

void ZELK_DeformationSolver::OnPhysicsStep() {
    // IsNormalRecalcDue divides by this, and it can be changed at run time without passing through
    // SetUpForAuthoring.
    normalRecalcInterval = std::max(normalRecalcInterval, 1);
    if (!CarController()) return;
    CheckStalePreset();
    ZELK_Damage* const damage = RequireDamage();
    if (!damage) return;

    // A dormant vehicle does not go on building; an unfinished build waits for a better tier.
    if (!built && CurrentTier() != ZELK_DeformationTier::Dormant) ContinueBuild(*damage);
    CheckMeshDeformationGate(*damage);
    ZELK_DeformationBudget::TickIfNeeded();
    // This must come after the budget's tick and before the solve: it stores the current tier in
    // previousTier, which the next line reads.
    FollowTier();
    if (Solves(previousTier)) SolveAwakeIslands(*damage);
    // A repair is over once no island is live any more, and plastic flow comes back with the next
    // solve.
    if (repairMode && !HasLiveIslands()) repairMode = false;
}

void ZELK_DeformationSolver::CheckStalePreset() {
    // The exchange makes this run once for each change of preset, not in each step. A preset
    // without values of its own has nothing to compare.
    if (std::exchange(checkedStalePreset, stiffnessPreset) == stiffnessPreset || !HasValues(stiffnessPreset)) return;
    const auto matches = [this](const PresetValue& value) { return ApproximatelyMatches(this->*value.field, value.Of(stiffnessPreset)); };
    if (std::ranges::all_of(kPresetValues, matches)) return;
    Log::Warning(OnVehicle() + "has Material Feel values that do not match its selected '" + ToText(stiffnessPreset) +
                 "' preset — either this component was saved before those defaults were retuned, or 'stiffnessPreset' was assigned from "
                 "script instead of calling ApplyStiffnessPreset(preset), which is the only thing that writes the five values. Stale "
                 "compliances can deform far too little (or not at all). Call ApplyStiffnessPreset(preset) (or re-select the preset in the "
                 "inspector) to apply the current values, or switch it to Custom to keep yours.");
}

ZELK_Damage* ZELK_DeformationSolver::RequireDamage() {
    ZELK_Damage* const damage = Damage();
    if (!damage && !warnedNoDamage) Log::Warning(OnVehicle() + "needs an ZELK_Damage component — idling.");
    // The flag follows the present state, so the warning comes once for each time the module goes
    // missing.
    warnedNoDamage = !damage;
    return damage;
}

void ZELK_DeformationSolver::CheckMeshDeformationGate(const ZELK_Damage& damage) {
    const bool inactive = IslandsBuilt() && !damage.meshDeformation;
    if (inactive && !inactiveMeshDeformationDisabled)
        Log::Warning(OnVehicle() +
                     "built its islands, but ZELK_Damage.meshDeformation is disabled — impacts never reach the solver. Enable 'Mesh "
                     "Deformation' on ZELK_Damage, or remove this component.");
    // As with the missing module, storing the state gives one warning each time the condition
    // begins.
    inactiveMeshDeformationDisabled = inactive;
}

// Hands the meshes over to the damage module, or takes them back with the dents that it made meanwhile.
void ZELK_DeformationSolver::FollowTier() {
    const ZELK_DeformationTier tier = CurrentTier();
    // Only a change between solving and not solving matters here; a move from one solving tier to
    // another leaves the islands running.
    if (Solves(previousTier) && !Solves(tier)) BakeAndSleepAll();
    else if (!Solves(previousTier) && Solves(tier) && IslandsBuilt()) RebindToLoadedState();
    previousTier = tier;
}

void ZELK_DeformationSolver::SolveAwakeIslands(ZELK_Damage& damage) {
    // With a step length of 0 there is no time to solve for, and the speeds would be divided by
    // zero.
    if (!HasLiveIslands() || !(Time::stepLength > 0)) return;
    const Stopwatch stopwatch;
    const Island::SolveParams params = CurrentSolveParams(damage.maximumDamage);

    // The list is kept between steps so that its memory is reused.
    std::vector<PendingIsland>& pending = *pendingIslands;
    pending.clear();
    int awakeParticles = 0;
    for (int index = 0; index < IslandCount(); ++index) {
        Island& island = *(*islands)[index];
        PendingIsland jobs{index};
        // An island that cannot supply both jobs sits this step out and is not counted in the
        // budget's sample.
        if (!island.TryBuildStepJob(params, jobs.step) || !island.TryBuildWriteBackJob(jobs.writeBack)) continue;
        pending.push_back(jobs);
        awakeParticles += island.particleCount;
    }

    // Each slot works on one island, so the slots need no locks. Within a slot the write-back must
    // follow the step, whose new positions it reads.
    Tasks::ForEach(static_cast<int>(pending.size()), 1, [&pending](int slot, int) {
        pending[slot].step.Execute();
        pending[slot].writeBack.Execute();
    });

    for (const PendingIsland& done : pending) {
        Island& island = *(*islands)[done.index];
        // FinishStep comes first because it may put the island to sleep, and the next line reads
        // awake. An island that has just fallen asleep gets its normals at once, since no later
        // step would upload them.
        island.FinishStep(params);
        ShowWriteBack(island, damage, !island.awake || IsNormalRecalcDue(done.index));
    }
    ++solveStepCount;
    // The time includes the uploads and normals, not just the solving.
    ZELK_DeformationBudget::SubmitSolveSample(static_cast<float>(stopwatch.Milliseconds()), awakeParticles, CurrentTier());
}

// A repair changes three things: the anchors get another compliance, plastic flow stops so that
// the way back leaves no new dents, and the limit on awake time is lifted so that the repair is
// not cut short.
ZELK_DeformationIsland::SolveParams ZELK_DeformationSolver::CurrentSolveParams(float maximumDamage) const {
    return {.deltaTime = Time::stepLength,
            .substeps = substeps,
            .iterations = solverIterations,
            .velocityDamping = velocityDamping,
            .anchorCompliance = anchorCompliance,
            .anchorComplianceScale = repairMode ? RepairAnchorComplianceScale : 1,
            .stretchCompliance = stretchCompliance,
            .bendCompliance = bendCompliance,
            .plasticYield = plasticYield,
            .plasticRate = plasticRate,
            .maximumDamage = maximumDamage,
            .sleepVelocity = SleepVelocity,
            .settleTime = settleTime,
            .maxAwakeTime = maxAwakeTime,
            .suspendPlasticity = repairMode,
            .suspendAwakeTimeout = repairMode};
}

// Normals are the dearest part on the main thread, so the panels take turns.
bool ZELK_DeformationSolver::IsNormalRecalcDue(int islandIndex) {
    // In the Softened tier no turns are given, and normals wait until the island falls asleep.
    if (CurrentTier() == ZELK_DeformationTier::Softened) return false;
    // Adding the island's index staggers the turns. With interval 3 and step count 7, islands 2
    // and 5 are due, and islands 0 and 3 follow two steps later.
    return normalRecalcInterval < 2 || (islandIndex + solveStepCount) % normalRecalcInterval == 0;
}

// For changes outside the solve, so it runs at once on the calling thread and always asks for
// normals.
void ZELK_DeformationSolver::WriteIslandToMesh(Island& island) {
    ZELK_Damage* const damage = Damage();
    Island::IslandWriteBackJob writeBack;
    if (!damage || !island.TryBuildWriteBackJob(writeBack)) return;
    writeBack.Execute();
    ShowWriteBack(island, *damage, true);
}

// Impacts and lost parts

void ZELK_DeformationSolver::InjectImpact(Vector3 worldPoint, Vector3 worldNormal, float impulse) {
    // The first test also refuses NaN. A single such value would spread from the struck particles
    // through their constraints.
    if (!(impulse > 0) || !Finite(impulse) || !Finite(worldPoint) || !Finite(worldNormal)) return;
    lastImpactEnergy = impulse;

    const float speed = std::max(impactEnergyScale, 0.0f) * impulse;
    // Particles keep their velocity as the way of one substep, so the substep's time goes along
    // with the speed: a step of 0.02 s with 2 substeps gives 0.01 s.
    const float substepTime = Time::stepLength / static_cast<float>(std::max(substeps, 1));
    for (const auto& island : *islands)
        if (island->meshFilter && island->meshFilter->Host().ActiveInTree())
            island->InjectImpact(worldPoint, worldNormal, resolvedImpactRadius, speed, substepTime);
}

void ZELK_DeformationSolver::OnPartDetached(ZELK_CarController& vehicle, ZELK_DetachablePart& part) {
    // The event reports the parts of other vehicles too.
    if (&vehicle != CarController()) return;
    for (const auto& island : *islands) {
        if (island->frozen || !island->meshFilter || !island->meshFilter->Host().Inside(part.Host())) continue;
        // The last solved shape goes into the mesh before the freeze, but only while the solver
        // has the meshes; otherwise it would overwrite the damage module's dents.
        if (OwnsMeshes()) WriteIslandToMesh(*island);
        island->Freeze();
    }
}

// Repair

void ZELK_DeformationSolver::BeginRepair() {
    for (const auto& island : *islands) {
        island->Unfreeze();
        island->BeginRepair();
        // Set inside the loop so that a vehicle without islands does not enter repair mode.
        repairMode = true;
    }
}

// Ends a repair, and shows the islands for which change(island) is true.
template <class Change>
bool ZELK_DeformationSolver::ReshapeIslands(Change change) {
    // Repair mode ends even if no island changes. Islands that report no change cost no upload.
    repairMode = false;
    bool changed = false;
    for (const auto& island : *islands) {
        if (!change(*island)) continue;
        WriteIslandToMesh(*island);
        changed = true;
    }
    return changed;
}

bool ZELK_DeformationSolver::RestoreRepairSnapshot() {
    return ReshapeIslands([](Island& island) { return island.RestoreRepairSnapshot(); });
}

// Binding anew brings back each vertex exactly, also where one particle stands for several that were dented apart.
bool ZELK_DeformationSolver::SnapToAuthored() {
    return ReshapeIslands([damage = Damage()](Island& island) {
        island.Unfreeze();
        // Without authored vertices to bind to, the island falls back on its own way of snapping.
        if (!damage || !Holds(damage->originalMeshData, island.meshDataIndex)) return island.SnapToAuthored();
        const std::vector<Vector3>& authored = damage->originalMeshData[island.meshDataIndex].meshVerts;
        // The authored shape is passed as the current one too, so the vertices start from it with
        // no displacement.
        return island.RebindToLoadedState(authored, authored);
    });
}

bool ZELK_DeformationSolver::RebindToLoadedState() {
    return ReshapeIslands([damage = Damage()](Island& island) { return damage && Rebind(island, *damage); });
}

bool ZELK_DeformationSolver::Rebind(Island& island, const ZELK_Damage& damage) {
    const int index = island.meshDataIndex;
    return Holds(damage.originalMeshData, index) && Holds(damage.damagedMeshData, index) &&
           island.RebindToLoadedState(damage.originalMeshData[index].meshVerts, damage.damagedMeshData[index].meshVerts);
}

void ZELK_DeformationSolver::BakeAndSleepAll() {
    ReshapeIslands([](Island& island) {
        // Read before ForceSleep, which ends the motion. Only islands that were awake have a shape
        // the mesh may not show yet.
        const bool moving = island.awake;
        island.ForceSleep();
        // Once the meshes are handed over they can be dented without the island, so a snapshot
        // from before would no longer fit.
        island.InvalidateRepairSnapshot();
        return moving;
    });
}

// Coming and going

void ZELK_DeformationSolver::OnEnable() {
    ZELK_Component::OnEnable();
    repairMode = false;
    lastEnableRoute = ChooseEnableRoute();
    // Only Rebound keeps the islands. Each other route disposes of them, and the physics steps
    // then build new ones.
    if (lastEnableRoute == EnableRoute::Rebound) KeepIslands();
    else DisposeIslands();

    ZELK_Events::OnZELKPartDetached.Add(*this, &ZELK_DeformationSolver::OnPartDetached);
    ZELK_DeformationBudget::Register(this);
    // Starting from Full makes the first FollowTier bake and sleep the islands if the budget
    // grants a tier that does not solve.
    previousTier = ZELK_DeformationTier::Full;
}

// The order matters: the module must exist before its data is examined, and IsBoundTo relies on
// that data. When several reasons hold, the first one is reported.
ZELK_DeformationSolver::EnableRoute ZELK_DeformationSolver::ChooseEnableRoute() {
    if (!IslandsBuilt()) return EnableRoute::FirstBuild;
    const ZELK_Damage* const damage = Damage();
    if (!damage) return EnableRoute::RigUnavailable;
    if (!HasMeshData(*damage)) return EnableRoute::RebuiltRigReshaped;
    if (CurrentBuildParams() != builtParams) return EnableRoute::RebuiltBuildParamsChanged;
    if (FrozenIslandCount() > 0) return EnableRoute::RebuiltFrozenIslands;
    const bool bound = std::ranges::all_of(*islands, [damage](const auto& island) { return IsBoundTo(*island, *damage); });
    return bound ? EnableRoute::Rebound : EnableRoute::RebuiltBindingInvalid;
}

void ZELK_DeformationSolver::KeepIslands() {
    // Damage() can be dereferenced because ChooseEnableRoute returns Rebound only when the module
    // is there. The radius is resolved again, as either source may have changed while disabled.
    ResolveImpactRadius(*Damage());
    RebindToLoadedState();
    if (ZELKSettings().verboseLog)
        Log::Info(OnVehicle() + "rebound " + ToText(IslandCount()) + " island(s) in place on enable, impact radius " +
                  ToText(resolvedImpactRadius, "F3") + " m.");
}

void ZELK_DeformationSolver::ResolveImpactRadius(const ZELK_Damage& damage) {
    // A negative impactRadius means the damage module's own radius: -1 with a deformationRadius of
    // 0.5 gives 0.5.
    resolvedImpactRadius = impactRadius >= 0 ? impactRadius : damage.deformationRadius;
}

void ZELK_DeformationSolver::OnDisable() {
    ZELK_DeformationBudget::Deregister(this);
    ZELK_Component::OnDisable();
    ZELK_Events::OnZELKPartDetached.Remove(*this, &ZELK_DeformationSolver::OnPartDetached);
    AbortBuild();
    // The islands stay in memory, asleep and with their shape in the meshes, so that OnEnable can
    // bind them again.
    BakeAndSleepAll();
}

void ZELK_DeformationSolver::ReleaseIslandsForMemoryBudget() {
    if (!IslandsBuilt()) return;
    // Baking comes first, since the write-back reads buffers that Dispose gives up.
    BakeAndSleepAll();
    DisposeIslands();
}

void ZELK_DeformationSolver::DisposeIslands() {
    AbortBuild();
    for (const auto& island : *islands) island->Dispose();
    islands->clear();
    // The jobs of the last step still refer to the islands' buffers, so they must go with them.
    pendingIslands->clear();
    built = false;
}

// Settings

void ZELK_DeformationSolver::ApplyStiffnessPreset(BodyStiffnessPreset preset) {
    stiffnessPreset = preset;
    // A preset without values is only noted as selected; the five numbers and lastAppliedPreset
    // stay as they are.
    if (!HasValues(preset)) return;
    for (const PresetValue& value : kPresetValues) this->*value.field = value.Of(preset);
    lastAppliedPreset = preset;
}

void ZELK_DeformationSolver::SetUpForAuthoring() {
    solverIterations = std::clamp(solverIterations, 2, 12);
    substeps = std::clamp(substeps, 1, 3);
    velocityDamping = Clamp(velocityDamping, 0.85f, 0.999f);
    settleTime = std::max(settleTime, 0.05f);
    maxAwakeTime = std::max(maxAwakeTime, 0.5f);
    normalRecalcInterval = std::max(normalRecalcInterval, 1);

    // Values are written only when the preset differs from the last one applied, so later edits by
    // hand survive. The limits below then hold for both kinds.
    if (stiffnessPreset != lastAppliedPreset) ApplyStiffnessPreset(stiffnessPreset);
    for (float* compliance : {&anchorCompliance, &stretchCompliance, &bendCompliance}) *compliance = std::max(*compliance, 0.0f);
    plasticYield = std::max(plasticYield, 1e-4f);
    plasticRate = Clamp01(plasticRate);

    // 0 becomes -1 here, so it also selects the damage module's radius in ResolveImpactRadius.
    if (impactRadius <= 0) impactRadius = -1;
    impactEnergyScale = std::max(impactEnergyScale, 0.0f);
    // Welding divides by this distance, so it must stay above 0.
    weldEpsilon = std::max(weldEpsilon, 1e-6f);
    maxParticlesPerMesh = std::max(maxParticlesPerMesh, 64);
    islandsPerBuildStep = std::max(islandsPerBuildStep, 0);
    repairSettleTimeout = std::max(repairSettleTimeout, 0.5f);
}

// Read-outs

ZELK_Damage* ZELK_DeformationSolver::Damage() {
    ZELK_CarController* const car = CarController();
    return car ? car->Damage() : nullptr;
}

// Needs a car controller; callers make sure of one before they log.
std::string ZELK_DeformationSolver::OnVehicle() { return "ZELK_DeformationSolver on '" + CarController()->Host().name + "' "; }

ZELK_DeformationTier ZELK_DeformationSolver::CurrentTier() {
    // Without the budget each solver runs at full quality.
    return ZELK_DeformationBudget::IsEnabled() ? ZELK_DeformationBudget::GetTier(this) : ZELK_DeformationTier::Full;
}

bool ZELK_DeformationSolver::IsFullySettled() {
    const ZELK_Damage* const damage = Damage();
    const float tolerance = damage ? damage->minimumVertDistanceForDamagedMesh : kSettledWithoutDamageModule;
    // Frozen islands do not count, as they no longer move towards the authored shape. With no
    // islands at all the answer is true.
    return std::ranges::all_of(*islands, [tolerance](const auto& island) { return island->frozen || island->IsWithinAuthored(tolerance); });
}

bool ZELK_DeformationSolver::HasRepairSnapshot() const { return std::ranges::any_of(*islands, &Island::hasRepairSnapshot); }
// True also when there are no islands, whereas HasRepairSnapshot is then false.
bool ZELK_DeformationSolver::AllBuffersDisposed() const { return std::ranges::all_of(*islands, &Island::IsDisposed); }
int ZELK_DeformationSolver::AwakeIslandCount() const { return static_cast<int>(std::ranges::count_if(*islands, &Island::IsLive)); }
int ZELK_DeformationSolver::FrozenIslandCount() const { return static_cast<int>(std::ranges::count_if(*islands, &Island::frozen)); }

int ZELK_DeformationSolver::AwakeParticleCount() const {
    int particles = 0;
    for (const auto& island : *islands)
        if (island->IsLive()) particles += island->particleCount;
    return particles;
}

// The caller shares ownership, but DisposeIslands still disposes of an island that is held
// elsewhere, so check it before use. An index out of range gives null.
std::shared_ptr<ZELK_DeformationIsland> ZELK_DeformationSolver::GetIsland(int index) const {
    return Holds(*islands, index) ? (*islands)[index] : nullptr;
}

ZELK_DeformationSolver::IslandStats ZELK_DeformationSolver::GetIslandStats(int index) const {
    const auto island = GetIsland(index);
    // An index out of range gives default statistics instead of failing.
    return island ? IslandStats{island->particleCount, island->constraintCount, island->awake, island->maxVelocity} : IslandStats{};
}
