/*
 * Shares a time budget for deformation among the registered solvers, and a memory cap among their
 * islands. The first TickIfNeeded of a physics step scores each solver by visibility, distance and
 * recent impacts, has Allocate choose the tiers, records them, and then lets the memory pass send
 * solvers to Dormant or bring one back. Callers read the outcome through GetTier and claim build
 * slots, which each recompute refills. Measured solve times flow back through SubmitSolveSample
 * into the cost line that the next allocation uses. The registry, tiers and fit live in one
 * file-wide state, which ResetStatics clears.
 */
#include "damage/softbody/ZELK_DeformationBudget.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/core/AtStart.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

using Budget = ZELK_DeformationBudget;
using Candidate = ZELK_DeformationCandidate;
using Solver = ZELK_DeformationSolver;
using Tier = ZELK_DeformationTier;

constexpr float kBudgetWithoutSettingsMs = 6;

enum class TierReasonKind { Disabled, ExemptPlayer, RepairFloored, RankedOnScreen, RankedOffScreen, MemoryCap };

// Times are those of the physics clock, in s.
struct TierState {
    Tier tier = Tier::Full;
    double since = 0;
    TierReasonKind reason = TierReasonKind::Disabled;
    int rank = 0, rankTotal = 0;  // from 1, among all but the player's vehicle
    float lastImpactEnergy = 0;   // the solver's, as last seen
    double lastImpactTime = 0;    // when that changed
    std::int64_t releasedBytes = 0;

    void MoveTo(Tier next, double now) {
        // The time moves only when the tier does, so a solver that is given the same tier again
        // goes on dwelling.
        if (next != tier) since = now;
        tier = next;
    }
};

// The sums of a least-squares line through (x: particles, y: ms), with exponential forgetting.
struct CostFit {
    float sN = 0, sX = 0, sY = 0, sXX = 0, sXY = 0;

    void Add(float x, float y) {
        constexpr float kKeep = 1 - Budget::CalibrationSmoothing;
        // Old samples fade, so sN levels off at 1 / CalibrationSmoothing. Were that 0.1, sN would
        // go 1, 1.9, 2.71 and on towards 10.
        sN = kKeep * sN + 1;
        sX = kKeep * sX + x;
        sY = kKeep * sY + y;
        sXX = kKeep * sXX + x * x;
        sXY = kKeep * sXY + x * y;
    }
    float Determinant() const { return sN * sXX - sX * sX; }
    bool Trustworthy() const {
        const float mean = sX / sN;
        // The determinant is sN squared times the variance of x, so this asks for a variance above
        // a fraction of the squared mean. Two equally weighted samples at 100 and 300 particles
        // give 40000 against 160000 times that fraction. With nearly equal counts, slope and
        // intercept could not be told apart, and the division in Slope would blow up.
        return Determinant() > mean * (sN * sN * mean) * Budget::MinRelativeXVariance && sN >= Budget::CalibrationMinSamples;
    }
    float Slope() const { return (sN * sXY - sX * sY) / Determinant(); }
    float Intercept() const { return (sY - sX * Slope()) / sN; }
};

// Whose vehicle is exempt, and from where the scene is seen.
struct Viewer {
    const ZELK_CarController* playerVehicle = nullptr;
    std::optional<Frustum> frustum;  // none without a camera
    Vector3 position;
};

// A registered solver during a recompute.
struct Entrant {
    Solver* solver;
    // Points into state.tiers. An unordered_map keeps its values in place when it grows, so adding
    // later solvers does no harm, but erasing the entry would leave this dangling.
    TierState* state;
};

struct State {
    std::vector<Ref<Solver>> registered;
    std::unordered_map<Ref<Solver>, TierState> tiers;
    std::array<int, 4> tierCounts{};
    CostFit fit;
    Ref<ZELK_SceneManager> sceneManager;
    // Starting below the first clock reading lets the first recompute, search and readmission go
    // ahead even at time 0.
    double lastRecomputeTime = -1, nextSceneManagerProbeTime = -1, nextMemoryReleaseTime = -1;
    int buildSlotsRemaining = 0;
} state;

// All three in the order of the registry
std::vector<Entrant> entrants;
std::vector<Candidate> candidateScratch;
std::vector<Tier> resultScratch;

const AtStart resetAtStart{&Budget::ResetStatics};

int BuildBudget() {
    const auto settings = ZELK_Settings::Instance();
    return settings ? settings->deformationBuildBudget : 0;
}

TierState* FindTierState(Solver* solver) {
    const auto found = state.tiers.find(solver);
    return solver && found != state.tiers.end() ? &found->second : nullptr;
}

void DropDestroyedSolvers() {
    if (std::erase(state.registered, nullptr) > 0) std::erase_if(state.tiers, [](const auto& entry) { return !entry.first; });
}

const ZELK_SceneManager* ResolveSceneManager(double now) {
    // Searching the world is limited to one try per interval while no manager is known; a found
    // one is kept until its reference goes null.
    if (!state.sceneManager && now >= state.nextSceneManagerProbeTime) {
        state.nextSceneManagerProbeTime = now + Budget::SceneManagerProbeIntervalSeconds;
        state.sceneManager = World::Find<ZELK_SceneManager>();
    }
    return state.sceneManager.get();
}

Viewer FindViewer(double now) {
    const ZELK_SceneManager* const manager = ResolveSceneManager(now);
    if (!manager) return {};
    const Camera* const camera = manager->activeMainCamera.get();
    // Without a frustum, Score takes each vehicle to be on screen at distance 0, so only recent
    // impacts set them apart.
    if (!camera) return {manager->activePlayerVehicle.get()};
    return {manager->activePlayerVehicle.get(), camera->Planes(), camera->Host().Position()};
}

Candidate Score(Solver& solver, const TierState& tierState, const Viewer& viewer, double now) {
    ZELK_CarController* const car = solver.CarController();
    const Vector3 position = car && car->Rigid() ? car->Rigid()->WorldCenterOfMass() : solver.Host().Position();
    const bool onScreen = !viewer.frustum || Bounds(position, Vector3(Budget::VehicleBoundsExtentMeters)).Touches(*viewer.frustum);
    const float distance = viewer.frustum ? glm::distance(viewer.position, position) : 0;
    const float impactAge = Clamp01(static_cast<float>(now - tierState.lastImpactTime) / Budget::RecencyWindowSeconds);
    // The proximity share is full at 0 m, half at 1 m and a tenth at 9 m. The recency bonus is
    // halved after half a window and gone after a whole one.
    return {.score = (onScreen ? Budget::OnScreenScoreBonus : 0) + Budget::ProximityScoreScale / (distance + 1) +
                     (1 - impactAge) * Budget::MaxRecencyBonus,
            .awakeParticles = solver.AwakeParticleCount(),
            .currentTier = tierState.tier,
            .exempt = car && car == viewer.playerVehicle,
            .onScreen = onScreen,
            .secondsAtCurrentTier = static_cast<float>(now - tierState.since)};
}

void GatherCandidates(double now) {
    entrants.clear();
    candidateScratch.clear();
    const Viewer viewer = FindViewer(now);
    for (const Ref<Solver>& solver : state.registered) {
        // A newcomer starts with the energy its solver has now, so the comparison below sees no
        // change, and with the full recency bonus, as if just hit.
        const TierState fresh{.since = now, .lastImpactEnergy = solver->lastImpactEnergy, .lastImpactTime = now};
        TierState& tierState = state.tiers.try_emplace(solver, fresh).first->second;
        // The exchange hands back the energy seen last time and stores the present one; a
        // difference either way counts as a new impact.
        if (std::exchange(tierState.lastImpactEnergy, solver->lastImpactEnergy) != solver->lastImpactEnergy) tierState.lastImpactTime = now;

        entrants.push_back({solver.get(), &tierState});
        candidateScratch.push_back(Score(*solver, tierState, viewer, now));
        Budget::awakeParticleCount += candidateScratch.back().awakeParticles;
        Budget::awakeIslandCount += solver->AwakeIslandCount();
    }
    resultScratch.resize(entrants.size());
}

TierReasonKind RankedReason(const Candidate& candidate) {
    return candidate.onScreen ? TierReasonKind::RankedOnScreen : TierReasonKind::RankedOffScreen;
}

int CountRankedAbove(float score) {
    // Only higher scores count, so equals share a rank: 9, 7, 7 and 3 rank 1, 2, 2 and 4.
    return static_cast<int>(
        std::ranges::count_if(candidateScratch, [score](const Candidate& one) { return !one.exempt && one.score > score; }));
}

// A repair in flight never loses its soft body.
Tier FloorOf(const Solver& solver) { return solver.repairMode ? Tier::Softened : Budget::GreedyFloorTier; }

void RecordTiers(double now) {
    const int rankTotal = static_cast<int>(std::ranges::count(candidateScratch, false, &Candidate::exempt));
    for (std::size_t i = 0; i < entrants.size(); ++i) {
        const Candidate& candidate = candidateScratch[i];
        TierState& tierState = *entrants[i].state;
        // Score tells Allocate nothing of a repair, so a lower tier is lifted back to Softened
        // here. The total can then exceed what Allocate planned, which ReportOverruns picks up
        // from the recorded tiers.
        const bool floored = entrants[i].solver->repairMode && resultScratch[i] > Tier::Softened;
        tierState.MoveTo(floored ? Tier::Softened : resultScratch[i], now);
        tierState.reason = floored            ? TierReasonKind::RepairFloored
                           : candidate.exempt ? TierReasonKind::ExemptPlayer
                                              : RankedReason(candidate);
        tierState.rank = candidate.exempt ? 0 : 1 + CountRankedAbove(candidate.score);
        tierState.rankTotal = rankTotal;
    }
}

void ReportOverruns(float budgetMs) {
    float totalMs = 0, exemptMs = 0;
    int demotable = 0, atFloor = 0;
    for (std::size_t i = 0; i < entrants.size(); ++i) {
        const Candidate& candidate = candidateScratch[i];
        const auto cost = [&](Tier tier) {
            return Budget::CandidateCostMs(candidate.awakeParticles, tier, Budget::fixedOverheadMs, Budget::marginalCostPerParticleMs);
        };
        const Tier tier = entrants[i].state->tier;
        totalMs += cost(tier);
        if (candidate.exempt) exemptMs += cost(Tier::Full);
        else if (candidate.awakeParticles > 0) ++(tier >= FloorOf(*entrants[i].solver) ? atFloor : demotable);
    }
    // The player's vehicle alone is over the budget here, so no demotion of others could help.
    Budget::exemptCostExceedsBudget = exemptMs > budgetMs;
    Budget::overBudgetWithNothingToDemote = atFloor > 0 && demotable == 0 && totalMs > budgetMs;
}

bool HasDwelt(const TierState& tierState, Tier tier, double now) {
    return tierState.tier == tier && now - tierState.since >= Budget::DormantDwellSeconds;
}

// Of those that nobody sees, the longest at Legacy; one that has lost parts goes last. Null: there is none.
const Entrant* ChooseVictim(double now) {
    // False sorts before true and an earlier time before a later one, so (false, 40) goes before
    // (false, 60), and that before (true, 10).
    const auto order = [](const Entrant& entrant) { return std::pair(entrant.solver->FrozenIslandCount() > 0, entrant.state->since); };
    const Entrant* victim = nullptr;
    for (std::size_t i = 0; i < entrants.size(); ++i) {
        const Entrant& entrant = entrants[i];
        if (candidateScratch[i].exempt || candidateScratch[i].onScreen || !HasDwelt(*entrant.state, Tier::Legacy, now)) continue;
        // Releasing one of these would free nothing, yet would still cost it its tier.
        if (!entrant.solver->IslandsBuilt() || entrant.solver->EstimatedIslandBytes() < 1) continue;
        if (!victim || order(entrant) < order(*victim)) victim = &entrant;
    }
    return victim;
}

void ReleaseOverCap(std::int64_t cap, double now) {
    // Ends even if the cap cannot be met: each victim leaves Legacy and so cannot be chosen twice,
    // and without a victim the loop gives up. A cap of 0 means none.
    while (cap > 0 && Budget::totalIslandBytes > cap) {
        const Entrant* const victim = ChooseVictim(now);
        if (!victim) return;
        const std::int64_t bytes = victim->solver->EstimatedIslandBytes();
        victim->solver->ReleaseIslandsForMemoryBudget();
        victim->state->MoveTo(Tier::Dormant, now);
        victim->state->reason = TierReasonKind::MemoryCap;
        victim->state->releasedBytes = bytes;
        // The solver is asked again, since it may keep some memory: a total of 100 with 30 before
        // and 5 after becomes 75.
        Budget::totalIslandBytes += victim->solver->EstimatedIslandBytes() - bytes;
    }
}

// The longest dormant one that would fit goes back to Legacy, where it builds its islands again.
void ReadmitOne(std::int64_t cap, double now) {
    if (now < state.nextMemoryReleaseTime) return;
    // Coming back is measured against a fraction of the cap, so that the returning islands do not
    // at once push the total over it. Were the fraction 0.8 and the cap 100, a total of 60 would
    // readmit one that released 15 but not one that released 25.
    const auto threshold = static_cast<std::int64_t>(static_cast<float>(cap) * Budget::MemoryReleaseFraction);
    const Entrant* chosen = nullptr;
    for (const Entrant& entrant : entrants) {
        const bool fits = cap <= 0 || Budget::totalIslandBytes + entrant.state->releasedBytes <= threshold;
        if (fits && HasDwelt(*entrant.state, Tier::Dormant, now) && (!chosen || entrant.state->since < chosen->state->since))
            chosen = &entrant;
    }
    if (!chosen) return;
    chosen->state->MoveTo(Tier::Legacy, now);
    // Entrants and candidates share their order, so the offset into the one is the index into the
    // other.
    chosen->state->reason = RankedReason(candidateScratch[chosen - entrants.data()]);
    chosen->state->releasedBytes = 0;
    // At most one returns per interval, which spreads the rebuilding of islands over time.
    state.nextMemoryReleaseTime = now + Budget::MemoryReleaseIntervalSeconds;
}

void RunMemoryPass(double now) {
    // With the budget off, nothing is released or readmitted, and the total keeps the 0 from
    // ClearFindings.
    if (!Budget::IsEnabled()) return;
    for (const Entrant& entrant : entrants) Budget::totalIslandBytes += entrant.solver->EstimatedIslandBytes();
    const std::int64_t cap = Budget::MemoryCapBytes();
    ReleaseOverCap(cap, now);
    ReadmitOne(cap, now);
}

void CountTiers() {
    for (const Entrant& entrant : entrants) ++state.tierCounts[static_cast<int>(entrant.state->tier)];
}

void ClearFindings() {
    // GatherCandidates, RunMemoryPass and CountTiers add to these figures, so each recompute has
    // to start them from zero.
    Budget::awakeIslandCount = Budget::awakeParticleCount = 0;
    Budget::totalIslandBytes = 0;
    Budget::overBudgetWithNothingToDemote = Budget::exemptCostExceedsBudget = false;
    state.tierCounts = {};
}

}

void ZELK_DeformationBudget::RecomputeNow() {
    state.buildSlotsRemaining = BuildBudget();
    ClearFindings();
    // Has to come before gathering, which dereferences each registered solver and takes pointers
    // into the tiers.
    DropDestroyedSolvers();
    if (state.registered.empty()) return;

    const double now = Time::PhysicsNow();
    const float budgetMs = EffectiveBudgetMs();
    GatherCandidates(now);
    Allocate(candidateScratch, RegisteredCount(), budgetMs, fixedOverheadMs, marginalCostPerParticleMs, resultScratch);
    RecordTiers(now);
    ReportOverruns(budgetMs);
    RunMemoryPass(now);
    // Counted last, because the memory pass may still have changed tiers.
    CountTiers();
}

void ZELK_DeformationBudget::TickIfNeeded() {
    // Many callers may ask within one physics step; the clock has not moved for the later ones, so
    // only the first does the work.
    if (Time::PhysicsNow() <= state.lastRecomputeTime) return;
    state.lastRecomputeTime = Time::PhysicsNow();
    RecomputeNow();
}

void ZELK_DeformationBudget::Register(Solver* solver) {
    // A second registration is ignored. The tier entry is made by the next recompute; until then
    // GetTier answers Full.
    if (solver && std::ranges::find(state.registered, solver) == state.registered.end()) state.registered.emplace_back(solver);
}

void ZELK_DeformationBudget::Deregister(Solver* solver) {
    if (!solver) return;
    std::erase(state.registered, solver);
    // Must not happen in the middle of a recompute, whose entrants point at these entries.
    state.tiers.erase(solver);
}

int ZELK_DeformationBudget::RegisteredCount() { return static_cast<int>(state.registered.size()); }
int ZELK_DeformationBudget::TrackedTierEntryCount() { return static_cast<int>(state.tiers.size()); }

int ZELK_DeformationBudget::TierCount(Tier tier) {
    const auto index = static_cast<std::size_t>(tier);
    return index < state.tierCounts.size() ? state.tierCounts[index] : 0;
}

Tier ZELK_DeformationBudget::GetTier(Solver* solver) {
    const TierState* const tierState = FindTierState(solver);
    return tierState ? tierState->tier : Tier::Full;
}

std::string ZELK_DeformationBudget::GetTierReason(Solver* solver) {
    if (!IsEnabled()) return "budget disabled";
    const TierState* const tierState = FindTierState(solver);
    if (!tierState) return "not registered";

    const std::string rank = "rank " + std::to_string(tierState->rank) + " of " + std::to_string(tierState->rankTotal);
    switch (tierState->reason) {
        case TierReasonKind::ExemptPlayer: return "player vehicle — never degraded";
        case TierReasonKind::RepairFloored: return "repair in flight — floored at softened";
        case TierReasonKind::MemoryCap: return "memory cap — islands released";
        case TierReasonKind::RankedOnScreen: return rank + ", on screen";
        case TierReasonKind::RankedOffScreen: return rank + ", off screen";
        // Just the initial value of an entry; RecordTiers replaces it in the recompute that
        // creates the entry.
        case TierReasonKind::Disabled: break;
    }
    return "budget disabled";
}

int ZELK_DeformationBudget::TryClaimBuildSlots(int requested) {
    if (requested <= 0) return 0;
    // A build budget of 0 or less means no limit, so the whole request is granted.
    if (BuildBudget() <= 0) return requested;
    // Refills the slots if a new physics step has begun. With 4 slots, two requests for 3 get 3
    // and 1, and further ones get 0 until the next recompute.
    TickIfNeeded();
    const int granted = std::min(requested, state.buildSlotsRemaining);
    state.buildSlotsRemaining -= granted;
    return granted;
}

void ZELK_DeformationBudget::SubmitSolveSample(float milliseconds, int awakeParticles, Tier tier) {
    lastMeasuredSolveMs = milliseconds;
    const auto particles = static_cast<float>(awakeParticles);
    // More than the dearest line the clamps below allow. Were those maxima 0.01 ms per particle
    // and 2 ms, 500 particles could take 7 ms, and a longer sample would be left out as a stall.
    const bool hitch = milliseconds > MaxMarginalCostPerParticleMs * particles + MaxFixedOverheadMs;
    // Written as a negation so that NaN is turned away too. The fit describes the cost at Full, so
    // samples from other tiers would bend it.
    if (!(milliseconds > 0) || hitch || awakeParticles < CalibrationParticleFloor || tier != Tier::Full) return;

    state.fit.Add(particles, milliseconds);
    if (!state.fit.Trustworthy()) return;
    // Until the fit can be trusted, the previous costs stay, at first the seeds. The intercept
    // below is worked out from the unclamped slope.
    marginalCostPerParticleMs = Clamp(state.fit.Slope(), MinMarginalCostPerParticleMs, MaxMarginalCostPerParticleMs);
    fixedOverheadMs = Clamp(state.fit.Intercept(), MinFixedOverheadMs, MaxFixedOverheadMs);
}

bool ZELK_DeformationBudget::IsEnabled() {
    if (enabledOverride) return *enabledOverride;
    const auto settings = ZELK_Settings::Instance();
    return settings && settings->deformationBudgetEnabled;
}

float ZELK_DeformationBudget::EffectiveBudgetMs() {
    // Any negative value means no override, so 0 is a real budget of nothing.
    if (budgetOverrideMs >= 0) return budgetOverrideMs;
    const auto settings = ZELK_Settings::Instance();
    return settings ? settings->deformationBudgetMs : kBudgetWithoutSettingsMs;
}

std::int64_t ZELK_DeformationBudget::MemoryCapBytes() {
    constexpr float kMaxBytes = 0x1p62f;  // fits the integer, and is as good as no cap
    const auto settings = ZELK_Settings::Instance();
    const float megabytes = memoryCapOverrideMB >= 0 ? memoryCapOverrideMB : settings ? settings->deformationMemoryCapMB : 0;
    // Limited before the cast, since converting a float that the integer cannot hold is undefined.
    // 512 MB become 536870912 bytes; an override of 0 lifts the cap whatever the settings say.
    return megabytes > 0 ? static_cast<std::int64_t>(std::min(megabytes * 1024 * 1024, kMaxBytes)) : 0;
}

void ZELK_DeformationBudget::ResetStatics() {
    // Empties the registry as well, so a solver counts again only after registering anew.
    state = {};
    ClearFindings();
    enabledOverride.reset();
    budgetOverrideMs = memoryCapOverrideMB = -1;
    fixedOverheadMs = SeedFixedOverheadMs;
    marginalCostPerParticleMs = SeedMarginalCostPerParticleMs;
    lastMeasuredSolveMs = 0;
}
