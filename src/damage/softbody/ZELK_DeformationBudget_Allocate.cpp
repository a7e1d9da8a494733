// The greedy allocator of tiers: by score, demotions at once, promotions with hysteresis.

#include <algorithm>
#include <vector>

#include "damage/softbody/ZELK_DeformationBudget.h"

namespace {

using Budget = ZELK_DeformationBudget;
using Candidate = ZELK_DeformationCandidate;
using Tier = ZELK_DeformationTier;

// Kept between calls so that its capacity is reused. Allocate clears and refills it, so two calls
// must not run at the same time.
std::vector<int> rankScratch;  // the awake candidates, by index

// The milliseconds of one physics step, while they are handed out.
struct Allowance {
    float budgetMs, fixedOverheadMs, marginalCostPerParticleMs;
    // Starts at the whole budget. Exempt vehicles are charged without a check, so it can go below
    // zero, and then nothing fits any more.
    float remaining = budgetMs;

    float Cost(const Candidate& candidate, Tier tier) const {
        return Budget::CandidateCostMs(candidate.awakeParticles, tier, fixedOverheadMs, marginalCostPerParticleMs);
    }
    // True while the time already handed out plus the cost stays within 75 % of the budget. With 4
    // ms the limit is 3 ms.
    bool LeavesHeadroom(float cost) const { return (budgetMs - remaining) + cost <= Budget::PromoteFraction * budgetMs; }
};

bool MayBePromoted(const Candidate& candidate) { return candidate.secondsAtCurrentTier >= Budget::PromoteDwellSeconds; }

// Demotes at once, by several tiers if need be, but promotes by one tier only and with headroom.
// Take a budget of 4 ms with 1.5 spent, and a Softened vehicle that would cost 2.28 at Full. That
// fits the remaining 2.5, but 3.78 exceeds the 3 ms for promotions, so it stays Softened.
Tier RankedTier(const Candidate& candidate, const Allowance& allowance) {
    const auto fits = [&](Tier tier) { return allowance.Cost(candidate, tier) <= allowance.remaining; };
    const Tier desired = fits(Tier::Full) ? Tier::Full : fits(Tier::Softened) ? Tier::Softened : Budget::GreedyFloorTier;
    if (desired >= candidate.currentTier) return desired;

    const auto oneUp = static_cast<Tier>(static_cast<int>(candidate.currentTier) - 1);
    return MayBePromoted(candidate) && allowance.LeavesHeadroom(allowance.Cost(candidate, oneUp)) ? oneUp : candidate.currentTier;
}

// An insertion sort: it keeps the order of equal scores, and allocates nothing.
void SortByScore(std::span<int> indices, std::span<const Candidate> candidates) {
    const auto higher = [&](int a, int b) { return candidates[a].score > candidates[b].score; };
    // upper_bound puts each index behind those of equal score, so ties keep the order of the
    // candidates.
    for (auto next = indices.begin(); next != indices.end(); ++next)
        std::rotate(std::upper_bound(indices.begin(), next, *next, higher), next, next + 1);
}

// Only one at a time, since each has to rebind its islands.
void LiftOneIdle(std::span<const Candidate> candidates, std::span<Tier> results) {
    const Candidate* best = nullptr;
    for (const Candidate& candidate : candidates) {
        const bool waits = !candidate.exempt && candidate.awakeParticles <= 0 && candidate.currentTier == Tier::Legacy;
        if (waits && MayBePromoted(candidate) && (!best || candidate.score > best->score)) best = &candidate;
    }
    // Softened is enough: if the vehicle still sleeps at the next call, Allocate raises it from
    // there to Full.
    if (best) results[best - candidates.data()] = Tier::Softened;
}

}

float ZELK_DeformationBudget::CandidateCostMs(int awakeParticles, Tier tier, float fixedOverheadMs, float marginalCostPerParticleMs) {
    const auto index = static_cast<std::size_t>(tier);
    // A vehicle with nothing awake costs nothing, not even the fixed overhead. By the seed values,
    // 1000 particles cost 0.27 + 1.2 = 1.47 ms at Full and about 0.54 at Softened.
    if (awakeParticles <= 0 || index >= TierCostMultiplier.size()) return 0;
    return (static_cast<float>(awakeParticles) * marginalCostPerParticleMs + fixedOverheadMs) * TierCostMultiplier[index];
}

void ZELK_DeformationBudget::Allocate(std::span<const Candidate> candidates, int count, float budgetMs, float fixedOverheadMs,
                                      float marginalCostPerParticleMs, std::span<Tier> results) {
    // Results beyond the shortest of the three lengths are left untouched.
    candidates = candidates.first(std::min({static_cast<std::size_t>(std::max(count, 0)), candidates.size(), results.size()}));
    Allowance allowance{budgetMs, fixedOverheadMs, marginalCostPerParticleMs};

    rankScratch.clear();
    rankScratch.reserve(candidates.size());
    for (int i = 0; i < std::ssize(candidates); ++i) {
        const Candidate& candidate = candidates[i];
        if (candidate.exempt) {
            // Charged before the ranking, so the others share what is left. From Dormant it goes
            // through Legacy first.
            results[i] = candidate.currentTier == Tier::Dormant ? Tier::Legacy : Tier::Full;
            allowance.remaining -= allowance.Cost(candidate, results[i]);
        } else if (candidate.awakeParticles <= 0) {
            // Sleeping vehicles take no time, so Softened rises to Full, while Legacy and Dormant
            // stay until something lifts them.
            results[i] = candidate.currentTier >= Tier::Legacy ? candidate.currentTier : Tier::Full;
        } else {
            rankScratch.push_back(i);
        }
    }

    SortByScore(rankScratch, candidates);
    for (const int i : rankScratch) {
        results[i] = RankedTier(candidates[i], allowance);
        allowance.remaining -= allowance.Cost(candidates[i], results[i]);
    }
    if (allowance.LeavesHeadroom(0)) LiftOneIdle(candidates, results);
}
