// The soft body of one body panel: particles, held by anchors and by distance constraints, that yield and stay bent.
// It never writes to the mesh: it makes vertex positions, and the solver uploads them. Positions are in m, in the mesh's own frame.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/core/Ref.h"
#include "engine/math/Vector.h"

namespace engine {
class MeshVisual;
}

class ZELK_DeformationIsland {
public:
    static constexpr float MINIMUM_REST_LENGTH = 1e-7f;        // m; particles closer than this get no constraint
    static constexpr float MINIMUM_PROJECTION_LENGTH = 1e-9f;  // m; a shorter vector has no direction
    static constexpr float MAXIMUM_SANE_SQR_DISTANCE = 1e12f;  // m², from the origin; beyond it a particle has run away
    static constexpr int MINIMUM_HASH_BUCKETS = 16;
    static constexpr int MAXIMUM_HASH_BUCKETS = 65536;

    struct BuildParams {
        float weldEpsilon = 1e-4f;       // m within which vertices become one particle
        int maxParticlesPerMesh = 6000;  // a mesh with more is decimated

        bool operator==(const BuildParams&) const = default;
    };

    struct ConstraintPair {
        int particleA = 0, particleB = 0;
    };

    // A cell of a uniform grid, with the hash of Teschner et al. 2003.
    struct CellKey {
        int x = 0, y = 0, z = 0;

        static CellKey Of(engine::Vector3 point, float inverseCellSize);
        std::uint32_t Hash() const {
            return static_cast<std::uint32_t>(x) * 73856093u ^ static_cast<std::uint32_t>(y) * 19349663u ^
                   static_cast<std::uint32_t>(z) * 83492791u;
        }
        template <class Visit>
        void EachAround(Visit visit) const {  // the 27 cells that touch it, itself included
            for (int dx = -1; dx <= 1; ++dx)
                for (int dy = -1; dy <= 1; ++dy)
                    for (int dz = -1; dz <= 1; ++dz) visit(CellKey{x + dx, y + dy, z + dz});
        }
        bool operator==(const CellKey&) const = default;
    };

    // Copies of all that a build reads, so that a worker may have it while the mesh changes.
    struct MeshBuildInput {
        std::vector<engine::Vector3> authoredSnapshot;  // the undamaged shape
        std::vector<engine::Vector3> currentSnapshot;   // the shape that the mesh has now
        std::vector<std::vector<std::uint32_t>> submeshTriangles;
        int vertexCount = 0;
        float weldEpsilon = 0;  // m
        int maxParticlesPerMesh = 0;
        bool valid = false;
    };

    // The topology and the starting shape; the members mean what those of the island do.
    struct IslandBlueprint {
        std::vector<int> vertexToParticle;
        std::vector<ConstraintPair> sortedPairs;
        std::vector<float> sortedRestLengths;
        std::vector<int> batchStarts, batchCounts, batchStretchCounts;
        std::vector<engine::Vector3> particlePositions, particleAuthored, vertexBuildPositions;
        int particleCount = 0, constraintCount = 0, vertexCount = 0, batchCount = 0;
    };

    struct SolveParams {
        float deltaTime = 0;              // s, of the physics step
        int substeps = 1;                 // at least 1
        int iterations = 1;               // passes over all constraints in each substep, at least 1
        float velocityDamping = 0;        // 0..1, share of the velocity that a substep keeps
        float anchorCompliance = 0;       // m/N, for particles of 1 kg
        float anchorComplianceScale = 1;  // 0 or less counts as 1
        float stretchCompliance = 0;      // m/N
        float bendCompliance = 0;         // m/N
        float plasticYield = 0;           // m of deviation that stay elastic
        float plasticRate = 0;            // 0..1, share of the rest that a substep makes permanent
        float maximumDamage = 0;          // m from the authored position, 0: no limit
        float sleepVelocity = 0;          // m/s below which the island counts as still
        float settleTime = 0;             // s that it must be still to fall asleep
        float maxAwakeTime = 0;           // s after which it sleeps anyway
        bool suspendPlasticity = false;
        bool suspendAwakeTimeout = false;
    };

    // One physics step over the arrays of one island. Any thread may run it.
    struct IslandStepJob {
        std::span<engine::Vector3> positions, previousPositions, anchors;
        std::span<const engine::Vector3> authored;
        std::span<const ConstraintPair> pairs;
        std::span<float> restLengths;
        std::span<const int> batchStarts, batchCounts, batchStretchCounts;
        std::span<float> anchorLambdas, constraintLambdas;
        std::span<float> results;  // one entry: the peak speed, m/s
        int particleCount = 0, constraintCount = 0, batchCount = 0;
        int substeps = 1, iterations = 1;
        float subDeltaTime = 0;  // s
        float damping = 0;
        float anchorAlpha = 0, stretchAlpha = 0, bendAlpha = 0;  // compliance / subDeltaTime²
        float plasticYield = 0, plasticRate = 0, maximumDamage = 0;
        bool applyPlasticity = false;

        void Execute() const;
    };

    // Moves each vertex as far as its particle has moved since the two were bound. Any thread may run it.
    struct IslandWriteBackJob {
        std::span<const engine::Vector3> positions, buildPositions;
        std::span<const int> vertexParticles;
        std::span<const engine::Vector3> vertexBuildPositions;
        std::span<engine::Vector3> output;

        void Execute() const;
    };

    using Vertices = std::span<const engine::Vector3>;

    // Building, in three stages or at once. An unusable mesh gives an input that is not valid, no blueprint and no island.

    static MeshBuildInput Prefetch(const engine::MeshVisual* meshFilter, Vertices authoredVerts, Vertices currentVerts,
                                   BuildParams buildParams);
    static std::optional<IslandBlueprint> BuildBlueprint(const MeshBuildInput& input);  // on any thread
    static std::shared_ptr<ZELK_DeformationIsland> FinalizeBuild(engine::MeshVisual* meshFilter, std::optional<IslandBlueprint> blueprint);
    static std::shared_ptr<ZELK_DeformationIsland> Build(engine::MeshVisual* meshFilter, Vertices authoredVerts, Vertices currentVerts,
                                                         BuildParams buildParams);

    void Dispose();  // frees the arrays; afterwards every operation fails or does nothing
    bool IsCreated() const { return !particlePositions.empty(); }
    bool IsDisposed() const { return !IsCreated(); }
    bool IsLive() const { return awake && !frozen; }

    // Stepping

    bool TryBuildStepJob(const SolveParams& solveParams, IslandStepJob& job);  // false: disposed, asleep, frozen, or no time passes
    void FinishStep(const SolveParams& solveParams);                           // after the job: decides on sleep
    bool Step(const SolveParams& solveParams);                                 // both, on the calling thread
    void Wake();
    void ForceSleep();

    bool TryBuildWriteBackJob(IslandWriteBackJob& job);
    bool CopyWriteBackTo(std::span<engine::Vector3> targetVerts) const;  // what the last write-back job made
    bool WriteBack(std::span<engine::Vector3> targetVerts);              // both, on the calling thread

    // Gives the particles within the radius (m) a velocity along the normal, up to speed (m/s) at the point. stepTime: s of a substep.
    // False when none was reached.
    bool InjectImpact(engine::Vector3 worldPoint, engine::Vector3 worldNormal, float radius, float speed, float stepTime);

    // Repair

    void BeginRepair();            // the following steps pull the panel back to its authored shape
    bool RestoreRepairSnapshot();  // the dents are as before BeginRepair
    bool SnapToAuthored();
    void InvalidateRepairSnapshot() { hasRepairSnapshot = false; }
    void Freeze();
    void Unfreeze() { frozen = false; }
    bool RebindToLoadedState(Vertices authoredVerts, Vertices currentVerts);  // at rest in a shape that somebody else made
    bool IsWithinAuthored(float tolerance) const;                             // m
    float MaxDisplacementFromAuthored() const;                                // m

    engine::Ref<engine::MeshVisual> meshFilter;
    int meshDataIndex = -1;  // into the mesh lists of the damage module

    // By particle
    std::vector<engine::Vector3> particlePositions;
    std::vector<engine::Vector3> particlePreviousPositions;  // a substep ago; the difference is the velocity
    std::vector<engine::Vector3> particleAnchors;            // where it is pulled to; moves as the metal yields
    std::vector<engine::Vector3> particleAuthored;           // in the undamaged shape
    std::vector<engine::Vector3> particleBuildPositions;     // when the vertices were bound

    // By constraint, in batches of one graph colour: no two of a batch share a particle. Stretch comes first, then bend.
    std::vector<ConstraintPair> constraintPairs;
    std::vector<float> constraintRestLengths;  // m
    std::vector<int> batchStarts, batchCounts, batchStretchCounts;

    // By vertex
    std::vector<int> vertexParticles;
    std::vector<engine::Vector3> vertexBuildPositions;  // when it was bound
    std::vector<engine::Vector3> vertexOutput;          // of the last write-back

    // The dents at the beginning of a repair
    std::vector<engine::Vector3> anchorSnapshot, positionSnapshot;
    std::vector<float> restLengthSnapshot;

    int particleCount = 0, constraintCount = 0, vertexCount = 0, batchCount = 0;
    bool awake = false;
    bool frozen = false;  // its part has come off: it takes no steps, impacts or repairs
    bool hasRepairSnapshot = false;
    float maxVelocity = 0;            // m/s, of the fastest particle in the last step
    std::int64_t estimatedBytes = 0;  // of all arrays

private:
    static std::vector<engine::Vector3> AccumulateCentroids(Vertices vertices, std::span<const int> particleOf, int particles);

    template <class Visit>
    void EachArray(Visit visit);
    void Allocate();
    void RestInPlace();
    void SleepInNewShape();
    void TakeRestLengthsFrom(Vertices particles);
    void EnsureSpatialHash(float cellSize);
    void BuildSpatialHash(float cellSize);
    int BucketOf(CellKey cell) const { return static_cast<int>(cell.Hash() & static_cast<std::uint32_t>(hashBucketCount - 1)); }
    int NextVisitStamp();

    std::vector<float> anchorLambdas, constraintLambdas;  // Lagrange multipliers, summed over a substep
    std::vector<float> stepResults;
    float settleAccumulator = 0, awakeAccumulator = 0;  // s of stillness, s awake
    std::uint32_t positionsVersion = 0;                 // grows when particles have moved

    // The particles sorted by bucket, for impacts
    std::vector<int> hashBucketStarts, hashBucketCursors, hashParticleIndices;
    std::vector<int> hashVisitStamps;  // by particle: the last impact that looked at it
    int hashBucketCount = 0, hashVisitCounter = 0;
    float hashCellSize = 0;  // m
    std::uint32_t hashPositionsVersion = 0;
    bool hashBuilt = false;
};
