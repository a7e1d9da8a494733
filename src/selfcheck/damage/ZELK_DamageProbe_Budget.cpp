// The deformation budget without a vehicle: its allocator on made-up candidates, its registry, and its pool of build slots.

#include <algorithm>
#include <span>
#include <vector>

#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/core/World.h"
#include "selfcheck/ZELK_Undo.h"
#include "selfcheck/damage/ZELK_DamageProbe.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

using Budget = ZELK_DeformationBudget;
using Candidate = ZELK_DeformationCandidate;
using Candidates = std::vector<Candidate>;
using Tier = ZELK_DeformationTier;
using Tiers = std::vector<Tier>;
using enum ZELK_DeformationTier;

// kParticlesPerMs is the inverse: 10000 particles at 0.0001 ms each cost 1 ms. Change the two
// together, or the costs quoted in the gates' messages no longer hold.
constexpr float kMsPerParticle = 0.0001f;
constexpr int kParticlesPerMs = 10000;

// A vehicle that costs 1 ms at Full, and has been at its tier for `dwell` seconds.
Candidate Awake(float score, Tier tier = Full, float dwell = 0) {
    return {.score = score, .awakeParticles = kParticlesPerMs, .currentTier = tier, .secondsAtCurrentTier = dwell};
}

// awakeParticles is left out, so it keeps the struct's default. The gates rely on such a candidate
// costing nothing.
Candidate Settled(float score, Tier tier = Full, float dwell = 0) {
    return {.score = score, .currentTier = tier, .secondsAtCurrentTier = dwell};
}

Candidate Player(Tier tier, float dwell = 0) {
    Candidate player = Awake(10, tier, dwell);
    player.exempt = true;
    return player;
}

// Runs the allocator once on plain values. The result vector is sized first because the allocator
// writes into it, one tier per candidate at the same index. The 0 is the fixed overhead, so a cost
// here comes from particles alone.
Tiers Allocate(const Candidates& candidates, float budgetMs) {
    Tiers tiers(candidates.size());
    Budget::Allocate(candidates, static_cast<int>(candidates.size()), budgetMs, 0, kMsPerParticle, tiers);
    return tiers;
}

bool All(std::span<const Tier> tiers, Tier wanted) { return std::ranges::count(tiers, wanted) == std::ssize(tiers); }

std::string Listed(std::span<const Tier> tiers) {
    std::string text;
    for (const Tier tier : tiers) text += (text.empty() ? "" : "/") + ToText(tier);
    return text;
}

// The member initializers query the budget, so merely creating a Census takes a snapshot. One kept
// from earlier holds its old numbers while the budget moves on.
struct Census {
    int registered = Budget::RegisteredCount();
    int tracked = Budget::TrackedTierEntryCount();
    int full = Budget::TierCount(Full);
};

// The tick comes first so that the empty braces, which run the initializers of Census, read the
// counters after it.
Census TickAndCount() {
    Budget::TickIfNeeded();
    return {};
}

}

// The allocator

void ZELK_DamageProbe::RunBudgetArithmetic() {
    CheckDemotions();
    CheckPromotionsAndCosts();
    CheckSettledAtLegacy();
}

void ZELK_DamageProbe::CheckDemotions() {
    Candidates three{Awake(10), Awake(9), Awake(8)};
    Tiers t = Allocate(three, 6);
    Check("budget-under-budget-all-full", All(t, Full), "3 x 1.0 ms against a 6 ms budget: ", Listed(t));

    // Three times 1 ms exceeds 2.5 ms. Softened costs 0.368 of Full, so softening the last vehicle
    // alone gives 1 + 1 + 0.368 = 2.368 ms, which fits. The gate asks less: the middle one may be
    // demoted too, so long as the lowest score fares no better.
    t = Allocate(three, 2.5f);
    Check("budget-demotes-lowest-score-first", t[0] == Full && t[2] != Full && t[2] >= t[1], "3 x 1.0 ms against 2.5 ms: ", Listed(t));

    // Raises the exempt candidate to 10 ms while the other two keep their 1 ms each. No demotion
    // can then reach 2 ms, yet both others must still give way.
    three[0] = Player(Full);
    three[0].awakeParticles = 10 * kParticlesPerMs;
    t = Allocate(three, 2);
    Check("budget-exempt-pinned-full", t[0] == Full, "exempt candidate costing 10 ms against a 2 ms budget: ", t[0]);
    Check("budget-exempt-overrun-reported", t[1] != Full && t[2] != Full,
          "everything demotable must be demoted when the exempt set alone exceeds budget: ", t[1], "/", t[2]);

    t = Allocate({Settled(10), Settled(9), Settled(8)}, 0.01f);
    Check("budget-settled-never-demoted", All(t, Full), "3 settled vehicles against a 0.01 ms budget must all stay Full: ", Listed(t));
}

void ZELK_DamageProbe::CheckPromotionsAndCosts() {
    Tiers t = Allocate({Awake(10, Softened, 0.1f)}, 10);
    Check("budget-promote-requires-dwell", t[0] == Softened, "promotion before the 0.5 s dwell elapsed: ", t[0]);

    t = Allocate({Awake(10, Softened, 1)}, 10);
    Check("budget-promotes-after-dwell", t[0] == Full, "no promotion after 1 s at 10 % of budget: ", t[0]);

    t = Allocate({Awake(10, Legacy, 1)}, 10);
    Check("budget-promotes-one-rung-at-a-time", t[0] == Softened, "Legacy must step to Softened, not jump to Full: ", t[0]);

    // The third argument is a fixed overhead of 1 ms. It goes into the next call as well, where a
    // result of 1 instead of 0 would show that a vehicle with no awake particles was charged for
    // it.
    float cost = Budget::CandidateCostMs(1000, Full, 1, kMsPerParticle);
    Check("budget-charges-fixed-overhead", NearlyEqual(cost, 1.1f),
          "1000 particles at 1.0 ms fixed + 0.0001 ms/particle must cost 1.1 ms, got ", cost);

    cost = Budget::CandidateCostMs(0, Full, 1, kMsPerParticle);
    Check("budget-settled-costs-nothing-not-even-overhead", cost == 0, "a settled vehicle must cost exactly zero, got ", cost);

    t = Allocate({Player(Legacy), Settled(5, Softened)}, 10);
    Check("budget-exempt-promotes-straight-to-full", t[0] == Full,
          "an exempt vehicle at Legacy with zero dwell must reach Full in ONE recompute, got ", t[0]);
    Check("budget-settled-promotes-straight-to-full", t[1] == Full,
          "a settled vehicle at Softened with zero dwell must reach Full in ONE recompute — the one-rung-plus-dwell rule alone would have "
          "held it at Softened, got ",
          t[1]);

    t = Allocate({Player(Dormant)}, 10);
    Check("budget-exempt-dormant-routes-via-legacy", t[0] == Legacy,
          "an exempt vehicle at Dormant must be raised to Legacy, never force-woken to Full, got ", t[0]);

    // Legacy counts as 0 ms, so the sum grows by 0.368 ms per climb: 0.368, 0.736, 1.104, 1.472.
    // It stays below 2.25 ms, which is 75 % of the budget. Awake vehicles may climb together in
    // one pass, unlike the settled ones throttled further down.
    t = Allocate({Awake(10, Legacy, 1), Awake(9, Legacy, 1), Awake(8, Legacy, 1), Awake(7, Legacy, 1)}, 3);
    Check(
        "budget-promotes-out-of-a-fully-demoted-scene", All(t, Softened),
        "4 x Legacy (spending 0) against a 3 ms budget must all climb one rung — 4 x 0.368 = 1.472 ms, under the 2.25 ms threshold — got ",
        Listed(t));
}

void ZELK_DamageProbe::CheckSettledAtLegacy() {
    // The exempt vehicle stays at Full and commits a steady 1 ms, so the arguments are the only
    // things that vary. Index 1 picks the settled vehicle's result.
    const auto besidePlayer = [](Tier tier, float dwell, float budgetMs) {
        return Allocate({Player(Full, 1), Settled(5, tier, dwell)}, budgetMs)[1];
    };
    Tier tier = besidePlayer(Legacy, 0, 10);
    Check("budget-settled-legacy-stays-legacy", tier == Legacy,
          "a settled vehicle at Legacy with zero dwell must STAY at Legacy — raising it undoes the stand-down one step after it happens — "
          "got ",
          tier);

    tier = besidePlayer(Legacy, 1, 10);
    Check(
        "budget-settled-legacy-exits-on-dwell", tier == Softened,
        "preservation must not be a one-way trap: a settled vehicle at Legacy with the dwell elapsed and the scene committing 1.0 ms of a "
        "7.5 ms promote threshold must climb one rung, got ",
        tier);

    // Differs from the case before in the budget alone. The 1 ms committed still fits 1.2 ms, so
    // nothing is over budget; it is the lower promote threshold, 0.75 x 1.2 = 0.9 ms, that blocks
    // the climb.
    tier = besidePlayer(Legacy, 1, 1.2f);
    Check("budget-settled-legacy-exit-needs-headroom", tier == Legacy,
          "a settled vehicle at Legacy must NOT climb while the scene has already committed 1.0 ms of a 0.9 ms promote threshold, however "
          "long its dwell, got ",
          tier);

    tier = besidePlayer(Dormant, 60, 10);
    Check(
        "budget-settled-dormant-has-no-exit", tier == Dormant,
        "a settled vehicle at Dormant must stay Dormant however much dwell and headroom it has — the stand-down exit is Legacy-only, got ",
        tier);

    Candidates six;
    for (const float score : {10.0f, 9.0f, 8.0f, 7.0f, 6.0f, 5.0f}) six.push_back(Settled(score, Legacy, 1));
    Tiers t = Allocate(six, 10);
    const auto promoted = std::ranges::count(t, Softened);
    Check("budget-settled-legacy-exit-throttled", promoted == 1 && t[0] == Softened,
          "six settled Legacy vehicles clearing the dwell together must yield exactly ONE promotion, and it must be the highest-scored — "
          "each promotion costs a ~9 ms rebind, so an unthrottled pass spends ~54 ms in one fixed step — got ",
          promoted, " promoted, first=", Listed(t));

    // The allocator's input carries the tiers, so the first winner is moved up by hand before the
    // second pass. t[0] stays out of the check because a settled vehicle at Softened goes on to
    // Full. With t[1] promoted, t[2] to t[5] must still be at Legacy.
    six[0].currentTier = Softened;
    t = Allocate(six, 10);
    Check("budget-settled-legacy-exit-serialises", t[1] == Softened && All(std::span(t).subspan(2), Legacy),
          "the throttle must serialise rather than starve: with the winner promoted, the next recompute must take the next-highest-scored "
          "vehicle and still only one — got ",
          Listed(std::span(t).subspan(1)));
}

// The registry

Routine ZELK_DamageProbe::RunBudgetRegistry() {
    ZELK_Undo undo;
    SceneObject& host = undo.Own(World::Create("ZELK_DamageProbe_BudgetSolver"));
    host.SetActive(false);  // so its solver never runs, and never registers itself
    const Ref dummy = &host.Add<ZELK_DeformationSolver>();
    // The lambda asks the Ref for its pointer when the undo runs, not now. That matters because
    // the host is destroyed further down.
    undo.Add([dummy] { Budget::Deregister(dummy.get()); });
    // Starts a new step, since the tier counts are refreshed at most once per step; an earlier
    // tick in this step would otherwise leave its old count as the baseline.
    co_await NextPhysicsStep();

    const Census base = TickAndCount();
    Budget::Register(dummy.get());
    Budget::Register(dummy.get());
    Budget::Register(nullptr);
    Check("budget-register-is-idempotent", Budget::RegisteredCount() == base.registered + 1, "registered ", base.registered, " -> ",
          Budget::RegisteredCount(), " after two Register calls of the same solver plus one null (baseline registry holds ",
          base.registered, " scene solver(s))");

    // Read after Register but before a tick. Registering creates no tier entry, so the reason must
    // still be "not registered"; the next step's tick supplies the tier and a reason that begins
    // with "rank ".
    const std::string reasonBefore = Budget::GetTierReason(dummy.get());
    co_await NextPhysicsStep();
    Census now = TickAndCount();
    const Tier tier = Budget::GetTier(dummy.get());
    const std::string reason = Budget::GetTierReason(dummy.get());
    Check("budget-recompute-assigns-tier",
          tier == Full && now.full == base.full + 1 && now.tracked == base.tracked + 1 && reasonBefore == "not registered" &&
              reason.starts_with("rank "),
          "tier=", tier, " tierCount(Full) ", base.full, " -> ", now.full, " tracked ", base.tracked, " -> ", now.tracked, " reason '",
          reasonBefore, "' -> '", reason, "' budget=", Budget::EffectiveBudgetMs(), "ms overBudget=", Budget::overBudgetWithNothingToDemote,
          " exemptOver=", Budget::exemptCostExceedsBudget);

    // Deregistering between two ticks of one step separates the counters: registry and tier entry
    // drop at once, while the count at Full stays one too high until a new step recounts.
    Budget::Deregister(dummy.get());
    Budget::Deregister(nullptr);
    now = TickAndCount();
    Check("budget-tick-idempotent-within-step", now.full == base.full + 1 && now.registered == base.registered,
          "same-step re-tick must not recompute: tierCount(Full)=", now.full, " (stale by design, baseline ", base.full,
          ") registered=", now.registered, " (baseline ", base.registered, ")");
    Check("budget-deregister-clears-tier-entry", now.tracked == base.tracked, "tracked tier entries after Deregister=", now.tracked,
          " (baseline ", base.tracked, ")");

    co_await NextPhysicsStep();
    now = TickAndCount();
    Check("budget-tick-runs-on-new-step", now.full == base.full, "new-step tick must re-count the registry: tierCount(Full)=", now.full,
          " (baseline ", base.full, ")");

    Budget::Register(dummy.get());
    co_await NextPhysicsStep();
    now = TickAndCount();
    const bool trackedBeforeDestroy = now.registered == base.registered + 1 && now.tracked == base.tracked + 1;
    // The solver goes without a Deregister, so the budget itself has to drop it from both the
    // registry and the tier entries. The tick before has put it in both.
    World::Destroy(&dummy->Host());
    co_await WaitSteps(2);
    now = TickAndCount();
    Check("budget-prunes-destroyed-solver", trackedBeforeDestroy && now.registered == base.registered && now.tracked == base.tracked,
          "tracked before destroy=", trackedBeforeDestroy, " -> registered=", now.registered, " tracked=", now.tracked,
          " (both must return to the baseline ", base.registered, "/", base.tracked, " — a registry-only prune strands the tier entry)");

    CheckOverrideRoundTrip();
}

void ZELK_DamageProbe::CheckOverrideRoundTrip() {
    constexpr float kOverrideMs = 3.25f;
    const float derived = Budget::EffectiveBudgetMs();
    Budget::SetBudgetOverride(kOverrideMs);
    const float overridden = Budget::EffectiveBudgetMs();
    // -1 withdraws the override, so the budget must fall back to the derived value read at the
    // start.
    Budget::SetBudgetOverride(-1);
    const float cleared = Budget::EffectiveBudgetMs();
    Check("budget-override-round-trip", NearlyEqual(overridden, kOverrideMs) && NearlyEqual(cleared, derived) && derived > 0,
          "derived=", derived, " overridden=", overridden, " cleared=", cleared);
}

// The build slots

Routine ZELK_DamageProbe::RunBudgetBuildRate() {
    Budget::TickIfNeeded();
    const auto settings = ZELK_Settings::Instance();
    // Without settings the cap counts as 0, and with a cap of 0 both build-slot gates pass
    // whatever is granted.
    const int cap = settings ? settings->deformationBuildBudget : 0;
    int granted = 0;
    // Asks for 40 slots in one step. With a cap of 8, say, the grants must add up to 8 or less;
    // the tick above comes first so that the claims draw on this step's pool.
    for (int claimant = 0; claimant < 10; ++claimant) granted += Budget::TryClaimBuildSlots(4);
    Check(
        "budget-build-rate-capped", cap <= 0 || granted <= cap, "10 solvers asking 4 slots each against a cap of ", cap, " granted ",
        granted,
        " (0 disables the cap and grants every request; a grant below the cap means a real solver had already claimed part of this step's "
        "pool — ",
        Budget::RegisteredCount(), " solver(s) registered)");
    co_await RunBudgetFirstClaimantServed(cap);
}

Routine ZELK_DamageProbe::RunBudgetFirstClaimantServed(int cap) {
    // Bounds the drain loop, so a pool that does not run dry cannot hang the probe. The control
    // claim then still gets a slot, and the gate fails.
    constexpr int kMostSlots = 4096;
    ZELK_Undo undo;
    int silenced = 0;  // so that none of them ticks the budget first
    World::Each<ZELK_DeformationSolver>([&](ZELK_DeformationSolver& other) {
        silenced += other.Enabled();
        undo.SetEnabled(&other, false);
    });
    co_await NextPhysicsStep();

    Budget::TickIfNeeded();
    // Empties this step's pool one slot at a time: with a cap of 8, eight claims succeed, and the
    // ninth returns 0 and ends the loop.
    int drained = 0;
    while (cap > 0 && drained < kMostSlots && Budget::TryClaimBuildSlots(1) > 0) ++drained;
    const int drainedGrant = Budget::TryClaimBuildSlots(1);
    // No TickIfNeeded may follow this wait. The claim below has to find a refilled pool by itself,
    // although the last step's was emptied.
    co_await NextPhysicsStep();

    const int grant = Budget::TryClaimBuildSlots(1);
    Check("budget-build-rate-first-claimant-served", cap <= 0 || (drainedGrant == 0 && grant == 1), "drained ", drained,
          " slot(s) from a cap of ", cap, ", then a same-step claim granted ", drainedGrant,
          " (must be 0 — the control) and the first claim of the NEXT step, with no tick of its own and every solver silenced, granted ",
          grant, " (must be 1: a claim ahead of the step's own tick has to refill the pool, or the first solver of each step starves)",
          " [silenced ", silenced, " solver(s); cap 0 disables the pool and grants every request, making this vacuous by design]");
}
