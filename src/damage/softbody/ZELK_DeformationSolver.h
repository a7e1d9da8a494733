// The soft body of a vehicle: one island for each body mesh of the damage module. It builds them over several physics steps, hands
// impacts to them, steps those that are awake and writes their shape into the meshes, as far as the deformation budget allows.
#pragma once

#include <cstdint>
#include <exception>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "damage/softbody/ZELK_DeformationBudget.h"
#include "damage/softbody/ZELK_DeformationIsland.h"
#include "engine/core/Transient.h"
#include "vehicle/base/ZELK_Component.h"

class ZELK_Damage;
class ZELK_DetachablePart;

class ZELK_DeformationSolver : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = 10;
    static constexpr float SleepVelocity = 0.001f;              // m/s below which a panel counts as still
    static constexpr float RepairAnchorComplianceScale = 0.1f;  // anchors pull harder during a repair

    enum class BodyStiffnessPreset { Soft, Standard, Stiff, Custom };

    // What became of the islands when the solver was last enabled. All but Rebound build new ones.
    enum class EnableRoute {
        FirstBuild,
        Rebound,
        RigUnavailable,  // no damage module
        RebuiltRigReshaped,
        RebuiltBuildParamsChanged,
        RebuiltFrozenIslands,
        RebuiltBindingInvalid,
    };

    struct IslandStats {
        int particleCount = 0, constraintCount = 0;
        bool awake = false;
        float maxVelocity = 0;  // m/s
    };

    // Solving

    int solverIterations = 6;       // 2..12
    int substeps = 1;               // 1..3
    float velocityDamping = 0.94f;  // 0.85..0.999, share of the velocity that a substep keeps
    float settleTime = 0.5f;        // s that a panel must be still to fall asleep
    float maxAwakeTime = 3;         // s after a hit at which it sleeps anyway
    int normalRecalcInterval = 3;   // steps between the normals of a moving panel

    // The material; ApplyStiffnessPreset writes the five numbers

    BodyStiffnessPreset stiffnessPreset = BodyStiffnessPreset::Standard;
    float anchorCompliance = 0.002f;  // m/N, for particles of 1 kg
    float stretchCompliance = 1e-6f;  // m/N
    float bendCompliance = 1e-4f;     // m/N
    float plasticYield = 0.002f;      // m that a dent must reach to stay
    float plasticRate = 0.9f;         // 0..1, share of the depth beyond that which a substep makes permanent
    BodyStiffnessPreset lastAppliedPreset = BodyStiffnessPreset::Standard;

    // Impacts, building and repair

    float impactRadius = -1;          // m; -1: the damage module's deformationRadius. Read when islands are built or rebound.
    float impactEnergyScale = 1.75f;  // m/s at the point of impact for each unit of impulse
    float weldEpsilon = 1e-4f;        // m within which vertices become one particle
    int maxParticlesPerMesh = 6000;   // at least 64; a mesh with more is decimated
    bool asyncIslandBuild = true;     // blueprints are made in the background
    int islandsPerBuildStep = 2;      // 0: all that are ready
    bool instantRepair = false;       // the panels snap back instead of springing back
    float repairSettleTimeout = 6;    // s that they may take to spring back

    // State

    bool repairMode = false;          // the panels are springing back
    float resolvedImpactRadius = -1;  // m
    float lastImpactEnergy = 0;       // the last impulse, before scaling
    int solveStepCount = 0;           // physics steps in which an island was awake
    EnableRoute lastEnableRoute = EnableRoute::FirstBuild;
    bool inactiveMeshDeformationDisabled = false;  // there are islands, but the damage module sends no impacts

    void InjectImpact(engine::Vector3 worldPoint, engine::Vector3 worldNormal, float impulse);  // scaled as the damage module does
    void ApplyStiffnessPreset(BodyStiffnessPreset preset);
    void BeginRepair();

    // These end a repair, and write the meshes. True: an island has changed.
    bool RestoreRepairSnapshot();  // the dents are as before the repair
    bool SnapToAuthored();
    bool RebindToLoadedState();  // the islands take the shape that the damage module holds
    void BakeAndSleepAll();      // the panels stay as they are now

    void ReleaseIslandsForMemoryBudget();

    bool IslandsBuilt() const { return built && !islands->empty(); }
    bool OwnsMeshes() { return IslandsBuilt() && Solves(CurrentTier()); }  // else the damage module dents them itself
    ZELK_DeformationTier CurrentTier();
    std::string TierReason() { return ZELK_DeformationBudget::GetTierReason(this); }
    bool IsRepairing() const { return repairMode; }
    bool IsFullySettled();  // every panel that is still on the vehicle has its authored shape
    bool HasLiveIslands() const { return AwakeIslandCount() > 0; }
    bool HasRepairSnapshot() const;
    bool AllBuffersDisposed() const;
    bool IsNormalRecalcDue(int islandIndex);
    ZELK_DeformationIsland::SolveParams CurrentSolveParams(float maximumDamage) const;  // m

    int IslandCount() const { return static_cast<int>(islands->size()); }
    int AwakeIslandCount() const;
    int FrozenIslandCount() const;
    int AwakeParticleCount() const;
    std::int64_t EstimatedIslandBytes() const;                           // also of a build in progress
    std::shared_ptr<ZELK_DeformationIsland> GetIsland(int index) const;  // none when out of range
    IslandStats GetIslandStats(int index) const;

    bool BuildInProgress() const { return *build != nullptr; }
    bool AsyncBuildActive() const;
    int BuildCompletedCount() const;
    int BuildTotalCount() const;
    static bool AsyncIslandBuildSupported();
    static int AsyncIslandWorkerCapacity();  // blueprints at once, of all vehicles together

    void SetUpForAuthoring();  // for content: applies a newly chosen preset, and brings the settings into their ranges

    void OnEnable() override;
    void OnPhysicsStep() override;
    void OnDisable() override;
    void OnDestroy() override { DisposeIslands(); }

private:
    using Island = ZELK_DeformationIsland;
    using Islands = std::vector<std::shared_ptr<Island>>;
    struct IslandBuild;

    // An awake island between the start and the end of a solve
    struct PendingIsland {
        int index = 0;
        Island::IslandStepJob step;
        Island::IslandWriteBackJob writeBack;
    };

    static bool Solves(ZELK_DeformationTier tier) { return tier <= ZELK_DeformationTier::Softened; }
    ZELK_Damage* Damage();    // null: the vehicle has none
    std::string OnVehicle();  // how messages begin
    Island::BuildParams CurrentBuildParams() const { return {weldEpsilon, maxParticlesPerMesh}; }

    // The stages of a step
    void CheckStalePreset();
    ZELK_Damage* RequireDamage();
    void ContinueBuild(const ZELK_Damage& damage);
    void CheckMeshDeformationGate(const ZELK_Damage& damage);
    void FollowTier();
    void SolveAwakeIslands(ZELK_Damage& damage);

    void WriteIslandToMesh(Island& island);
    template <class Change>
    bool ReshapeIslands(Change change);
    static bool HasMeshData(const ZELK_Damage& damage, int index = 0);  // its three lists are equally long, and reach that far
    static bool Rebind(Island& island, const ZELK_Damage& damage);
    void ResolveImpactRadius(const ZELK_Damage& damage);
    EnableRoute ChooseEnableRoute();
    void KeepIslands();
    void OnPartDetached(ZELK_CarController& vehicle, ZELK_DetachablePart& part);
    void DisposeIslands();

    // Building
    void StartBuild(const ZELK_Damage& damage);
    void DispatchAsyncBuild(const ZELK_Damage& damage);
    int IslandsWanted() const;
    void AdvanceSyncBuild(const ZELK_Damage& damage);
    void PollAsyncBuild(const ZELK_Damage& damage);
    void FallBackToSyncBuild(std::string_view reason, const std::exception* error);
    void RecordIsland(std::shared_ptr<Island> island);
    void PublishBuild(const ZELK_Damage& damage);
    void AbortBuild() { *build = nullptr; }

    engine::Transient<Islands> islands;
    engine::Transient<std::vector<PendingIsland>> pendingIslands;
    engine::Transient<std::shared_ptr<IslandBuild>> build;  // none unless one is in progress
    bool built = false;                                     // a build was published, if only without islands
    Island::BuildParams builtParams;                        // of the published islands
    ZELK_DeformationTier previousTier = ZELK_DeformationTier::Full;
    std::optional<BodyStiffnessPreset> checkedStalePreset;
    bool warnedNoDamage = false, warnedAsyncBuildFallback = false;
};
