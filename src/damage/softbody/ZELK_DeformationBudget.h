// Shares time and memory among the soft bodies of a scene. Once in each physics step it scores the vehicles, estimates what each
// would cost, from a line that it fits to the measured solves, and gives each a tier. The player's vehicle is never degraded.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

class ZELK_DeformationSolver;

// From best to cheapest
enum class ZELK_DeformationTier {
    Full,
    Softened,  // the normals of a panel wait until it has come to rest
    Legacy,    // the islands sleep, and the damage module pushes the vertices itself
    Dormant,   // the same, and the islands are released
};

struct ZELK_DeformationCandidate {
    float score = 0;  // higher is served first
    int awakeParticles = 0;
    ZELK_DeformationTier currentTier = ZELK_DeformationTier::Full;
    bool exempt = false;  // the player's vehicle
    bool onScreen = false;
    float secondsAtCurrentTier = 0;
};

class ZELK_DeformationBudget {
public:
    using Tier = ZELK_DeformationTier;

    // Tiers
    static constexpr std::array<float, 4> TierCostMultiplier{1, 0.368f, 0, 0};
    static constexpr Tier GreedyFloorTier = Tier::Legacy;  // lack of time pushes no vehicle lower
    static constexpr float PromoteFraction = 0.75f;        // of the budget; above it nobody is promoted
    static constexpr float PromoteDwellSeconds = 0.5f;     // at a tier before a promotion

    // Memory
    static constexpr float DormantDwellSeconds = 5;           // at Legacy before a release, and at Dormant before readmission
    static constexpr float MemoryReleaseFraction = 0.75f;     // of the cap; above it nobody is readmitted
    static constexpr float MemoryReleaseIntervalSeconds = 1;  // between two readmissions

    // Score
    static constexpr float OnScreenScoreBonus = 1000;
    static constexpr float ProximityScoreScale = 1000;     // divided by the metres to the camera + 1
    static constexpr float MaxRecencyBonus = 10;           // right after an impact
    static constexpr float RecencyWindowSeconds = 2;       // in which that fades
    static constexpr float VehicleBoundsExtentMeters = 3;  // half size of the box that must touch the frustum
    static constexpr float SceneManagerProbeIntervalSeconds = 1;

    // Cost model
    static constexpr float SeedFixedOverheadMs = 1.2f, MinFixedOverheadMs = 0, MaxFixedOverheadMs = 5;
    static constexpr float SeedMarginalCostPerParticleMs = 0.00027f;
    static constexpr float MinMarginalCostPerParticleMs = 2e-6f, MaxMarginalCostPerParticleMs = 0.005f;
    static constexpr int CalibrationParticleFloor = 500;   // smaller solves teach nothing
    static constexpr float CalibrationSmoothing = 0.02f;   // share of the past that each sample forgets
    static constexpr float CalibrationMinSamples = 8;      // by weight, before the fit counts
    static constexpr float MinRelativeXVariance = 0.001f;  // of the particle counts, against their squared mean

    // For the solvers. None may be given for a solver.

    static void Register(ZELK_DeformationSolver* solver);
    static void Deregister(ZELK_DeformationSolver* solver);
    static void TickIfNeeded();  // the first call of a physics step recomputes
    static void RecomputeNow();
    static Tier GetTier(ZELK_DeformationSolver* solver);  // Full for one that has none yet
    static std::string GetTierReason(ZELK_DeformationSolver* solver);
    static int TryClaimBuildSlots(int requested);  // how many islands the caller may finish in this physics step
    static void SubmitSolveSample(float milliseconds, int awakeParticles, Tier tier);

    // The arithmetic

    static float CandidateCostMs(int awakeParticles, Tier tier, float fixedOverheadMs, float marginalCostPerParticleMs);
    static void Allocate(std::span<const ZELK_DeformationCandidate> candidates, int count, float budgetMs, float fixedOverheadMs,
                         float marginalCostPerParticleMs, std::span<Tier> results);

    // The limits: those of the shipped settings, unless they are overridden

    static bool IsEnabled();  // off: tiers are still given, but every solver runs at Full and nothing is released
    static float EffectiveBudgetMs();
    static std::int64_t MemoryCapBytes();  // 0: no cap
    static void SetEnabledOverride(std::optional<bool> enabled) { enabledOverride = enabled; }
    static void SetBudgetOverride(float milliseconds) { budgetOverrideMs = milliseconds < 0 ? -1 : milliseconds; }
    static void SetMemoryCapOverride(float megabytes) { memoryCapOverrideMB = megabytes < 0 ? -1 : megabytes; }

    inline static std::optional<bool> enabledOverride;
    inline static float budgetOverrideMs = -1;     // -1: none
    inline static float memoryCapOverrideMB = -1;  // -1: none

    // What it has learnt, and what the last recompute found

    static int RegisteredCount();
    static int TrackedTierEntryCount();
    static int TierCount(Tier tier);
    static bool OverMemoryCapWithNothingToRelease() { return MemoryCapBytes() > 0 && totalIslandBytes > MemoryCapBytes(); }

    inline static float fixedOverheadMs = SeedFixedOverheadMs;  // of one vehicle's solve
    inline static float marginalCostPerParticleMs = SeedMarginalCostPerParticleMs;
    inline static float lastMeasuredSolveMs = 0;
    inline static int awakeIslandCount = 0, awakeParticleCount = 0;
    inline static std::int64_t totalIslandBytes = 0;  // 0 while the budget is off
    inline static bool overBudgetWithNothingToDemote = false;
    inline static bool exemptCostExceedsBudget = false;

    static void ResetStatics();  // at the start of the application
};
