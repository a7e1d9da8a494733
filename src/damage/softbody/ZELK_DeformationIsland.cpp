/*
 * Builds the soft body of one mesh, pushes it with impacts, hands its arrays to the step and
 * write-back jobs, and puts it to sleep or back into shape. A build copies the mesh, computes a
 * blueprint from the copy and moves that into a new island, which starts asleep. An impact changes
 * only the previous positions, which carry the velocity, and wakes the island. A step is then a
 * job followed by FinishStep, which reads the job's peak speed and decides on sleep. Code that
 * moves particles must raise positionsVersion, or the spatial hash of the impacts goes stale.
 */
#include "damage/softbody/ZELK_DeformationIsland.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <numeric>
#include <utility>

#include "engine/render/MeshVisual.h"

using namespace engine;

namespace {

// A floor, so that a weldEpsilon of zero or less still gives a positive distance.
constexpr float kMinWeldEpsilon = 1e-6f;  // m

}

// Building and releasing

ZELK_DeformationIsland::MeshBuildInput ZELK_DeformationIsland::Prefetch(const MeshVisual* meshFilter, Vertices authoredVerts,
                                                                        Vertices currentVerts, BuildParams buildParams) {
    const Mesh* const mesh = meshFilter ? meshFilter->mesh.get() : nullptr;
    if (!mesh || !mesh->readable) return {};
    // One vertex index serves the authored shape, the current shape and the mesh, so all three
    // must have the same length. Otherwise the input stays invalid.
    if (currentVerts.empty() || currentVerts.size() != authoredVerts.size() || currentVerts.size() != mesh->Positions().size()) return {};

    MeshBuildInput input{.authoredSnapshot = {authoredVerts.begin(), authoredVerts.end()},
                         .currentSnapshot = {currentVerts.begin(), currentVerts.end()},
                         .vertexCount = static_cast<int>(currentVerts.size()),
                         .weldEpsilon = std::max(kMinWeldEpsilon, buildParams.weldEpsilon),
                         .maxParticlesPerMesh = std::max(1, buildParams.maxParticlesPerMesh),
                         .valid = true};
    for (int submesh = 0; submesh < mesh->SubmeshCount(); ++submesh)
        input.submeshTriangles.emplace_back(mesh->Triangles(submesh).begin(), mesh->Triangles(submesh).end());
    return input;
}

std::shared_ptr<ZELK_DeformationIsland> ZELK_DeformationIsland::FinalizeBuild(MeshVisual* meshFilter,
                                                                              std::optional<IslandBlueprint> blueprint) {
    if (!meshFilter || !blueprint) return nullptr;

    auto island = std::make_shared<ZELK_DeformationIsland>();
    island->meshFilter = meshFilter;
    island->particleCount = blueprint->particleCount;
    island->constraintCount = blueprint->constraintCount;
    island->vertexCount = blueprint->vertexCount;
    island->batchCount = blueprint->batchCount;
    island->particlePositions = std::move(blueprint->particlePositions);
    island->particleAuthored = std::move(blueprint->particleAuthored);
    island->vertexParticles = std::move(blueprint->vertexToParticle);
    island->vertexBuildPositions = std::move(blueprint->vertexBuildPositions);
    island->constraintPairs = std::move(blueprint->sortedPairs);
    island->constraintRestLengths = std::move(blueprint->sortedRestLengths);
    island->batchStarts = std::move(blueprint->batchStarts);
    island->batchCounts = std::move(blueprint->batchCounts);
    island->batchStretchCounts = std::move(blueprint->batchStretchCounts);
    // Needs the counts and the moved arrays above: it keeps their contents and adds the others,
    // filled with zeros. RestInPlace must follow, since a previous position left at zero would
    // count as a huge velocity.
    island->Allocate();
    island->RestInPlace();
    return island;
}

std::shared_ptr<ZELK_DeformationIsland> ZELK_DeformationIsland::Build(MeshVisual* meshFilter, Vertices authoredVerts, Vertices currentVerts,
                                                                      BuildParams buildParams) {
    return FinalizeBuild(meshFilter, BuildBlueprint(Prefetch(meshFilter, authoredVerts, currentVerts, buildParams)));
}

// Calls visit(array, its length) for all that the island holds.
template <class Visit>
void ZELK_DeformationIsland::EachArray(Visit visit) {
    // Allocate and Dispose both go through this list. An array that is missing here would be
    // neither sized, counted nor freed.
    const auto each = [&](int length, auto&... arrays) { (visit(arrays, length), ...); };
    each(particleCount, particlePositions, particlePreviousPositions, particleAnchors, particleAuthored, particleBuildPositions);
    each(particleCount, anchorLambdas, hashParticleIndices, hashVisitStamps, anchorSnapshot, positionSnapshot);
    // At least one entry even without constraints, so loops must go by constraintCount and not by
    // the size of the array.
    each(std::max(1, constraintCount), constraintPairs, constraintRestLengths, constraintLambdas, restLengthSnapshot);
    each(std::max(1, batchCount), batchStarts, batchCounts, batchStretchCounts);
    each(vertexCount, vertexParticles, vertexBuildPositions, vertexOutput);
    // One more than there are buckets, so that the end of the last one can be read as the start of
    // the next.
    each(hashBucketCount + 1, hashBucketStarts);
    each(hashBucketCount, hashBucketCursors);
    each(1, stepResults);
}

void ZELK_DeformationIsland::Allocate() {
    const auto buckets = static_cast<unsigned>(std::clamp(particleCount, MINIMUM_HASH_BUCKETS, MAXIMUM_HASH_BUCKETS));
    // A power of two, because BucketOf masks the hash with the count - 1. 1000 particles give 1024
    // buckets, 5 give 16.
    hashBucketCount = static_cast<int>(std::bit_ceil(buckets));
    EachArray([this]<class T>(std::vector<T>& array, int length) {
        array.resize(length);
        estimatedBytes += static_cast<std::int64_t>(length * sizeof(T));
    });
}

void ZELK_DeformationIsland::Dispose() {
    // Assigning an empty vector gives the memory back, which clear() would not. The counts keep
    // their values, so IsCreated() is the test for a disposed island, not particleCount.
    EachArray([]<class T>(std::vector<T>& array, int) { array = std::vector<T>(); });
    ForceSleep();
    estimatedBytes = 0;
    hasRepairSnapshot = hashBuilt = false;
    hashBucketCount = 0;
    hashCellSize = 0;
}

// Anchors the particles where they are, and binds the vertices to them there.
void ZELK_DeformationIsland::RestInPlace() { particlePreviousPositions = particleAnchors = particleBuildPositions = particlePositions; }

void ZELK_DeformationIsland::TakeRestLengthsFrom(Vertices particles) {
    // The given shape becomes the one without strain: the authored shape lets the constraints pull
    // dents out, the current one keeps them.
    assert(std::ssize(particles) == particleCount);
    for (int j = 0; j < constraintCount; ++j)
        constraintRestLengths[j] = glm::distance(particles[constraintPairs[j].particleA], particles[constraintPairs[j].particleB]);
}

// Stepping

bool ZELK_DeformationIsland::TryBuildStepJob(const SolveParams& solveParams, IslandStepJob& job) {
    job = {};
    const int substeps = std::max(1, solveParams.substeps);
    const float h = solveParams.deltaTime / static_cast<float>(substeps);
    // Written as a negation so that a step time of NaN is refused too. The job is then already
    // empty.
    if (!IsCreated() || !IsLive() || !(h > 0)) return false;

    // Turns compliance into the alpha of a substep. A step of 0.02 s in 4 substeps has h = 0.005
    // and k = 40000, so a compliance of 1e-6 gives 0.04.
    const float k = 1 / (h * h);
    const float anchorScale = solveParams.anchorComplianceScale > 0 ? solveParams.anchorComplianceScale : 1;
    // The spans point into the island's own vectors, so it must not be disposed or moved to
    // another shape until the job has run.
    job = {.positions = particlePositions,
           .previousPositions = particlePreviousPositions,
           .anchors = particleAnchors,
           .authored = particleAuthored,
           .pairs = constraintPairs,
           .restLengths = constraintRestLengths,
           .batchStarts = batchStarts,
           .batchCounts = batchCounts,
           .batchStretchCounts = batchStretchCounts,
           .anchorLambdas = anchorLambdas,
           .constraintLambdas = constraintLambdas,
           .results = stepResults,
           .particleCount = particleCount,
           .constraintCount = constraintCount,
           .batchCount = batchCount,
           .substeps = substeps,
           .iterations = std::max(1, solveParams.iterations),
           .subDeltaTime = h,
           .damping = Clamp01(solveParams.velocityDamping),
           .anchorAlpha = k * anchorScale * std::max(solveParams.anchorCompliance, 0.0f),
           .stretchAlpha = k * std::max(solveParams.stretchCompliance, 0.0f),
           .bendAlpha = k * std::max(solveParams.bendCompliance, 0.0f),
           .plasticYield = solveParams.plasticYield,
           .plasticRate = Clamp01(solveParams.plasticRate),
           .maximumDamage = solveParams.maximumDamage,
           .applyPlasticity = !solveParams.suspendPlasticity};
    return true;
}

void ZELK_DeformationIsland::FinishStep(const SolveParams& solveParams) {
    if (!IsCreated()) return;
    ++positionsVersion;
    // Written by the job, so this must run after Execute and before the next job.
    maxVelocity = stepResults[0];
    awakeAccumulator += solveParams.deltaTime;
    // Stillness has to be unbroken: one step at or above sleepVelocity starts the count again.
    // With a settleTime of 0 the island sleeps after its first step, moving or not.
    settleAccumulator = maxVelocity < solveParams.sleepVelocity ? settleAccumulator + solveParams.deltaTime : 0;

    const bool settled = settleAccumulator >= solveParams.settleTime;
    const bool timedOut = !solveParams.suspendAwakeTimeout && awakeAccumulator >= solveParams.maxAwakeTime;
    if (settled || timedOut) ForceSleep();
}

bool ZELK_DeformationIsland::Step(const SolveParams& solveParams) {
    IslandStepJob job;
    if (!TryBuildStepJob(solveParams, job)) return false;
    job.Execute();
    FinishStep(solveParams);
    return true;
}

void ZELK_DeformationIsland::Wake() {
    if (frozen || !IsCreated()) return;
    awake = true;
    // Waking an island that is already awake restarts its timeout as well. The previous positions
    // are left alone, so the velocity of an impact survives.
    settleAccumulator = awakeAccumulator = 0;
}

void ZELK_DeformationIsland::ForceSleep() {
    awake = false;
    settleAccumulator = awakeAccumulator = maxVelocity = 0;
    particlePreviousPositions = particlePositions;  // so that it wakes without velocity
}

bool ZELK_DeformationIsland::TryBuildWriteBackJob(IslandWriteBackJob& job) {
    job = {particlePositions, particleBuildPositions, vertexParticles, vertexBuildPositions, vertexOutput};
    // Sleeping and frozen islands pass too, so their last shape can still be written.
    return IsCreated();
}

bool ZELK_DeformationIsland::CopyWriteBackTo(std::span<Vector3> targetVerts) const {
    if (!IsCreated() || targetVerts.size() != vertexOutput.size()) return false;
    std::ranges::copy(vertexOutput, targetVerts.begin());
    return true;
}

bool ZELK_DeformationIsland::WriteBack(std::span<Vector3> targetVerts) {
    IslandWriteBackJob job;
    if (!TryBuildWriteBackJob(job)) return false;
    job.Execute();
    return CopyWriteBackTo(targetVerts);
}

// Impacts

bool ZELK_DeformationIsland::InjectImpact(Vector3 worldPoint, Vector3 worldNormal, float radius, float speed, float stepTime) {
    // The negated comparison also turns away NaN in time, speed or radius.
    if (!IsCreated() || !meshFilter || frozen || !(stepTime > 0 && speed > 0 && radius > 0)) return false;
    const Vector3 point = meshFilter->Host().PointToLocal(worldPoint), normal = meshFilter->Host().DirectionToLocal(worldNormal);
    const float normalLength = glm::length(normal);
    if (normalLength < MINIMUM_PROJECTION_LENGTH) return false;
    const Vector3 direction = normal / normalLength;

    EnsureSpatialHash(radius);  // cells as large as the radius: all that it reaches lies in the 27 around the point
    const int stamp = NextVisitStamp();
    bool pushed = false;
    CellKey::Of(point, 1 / hashCellSize).EachAround([&](CellKey cell) {
        const int bucket = BucketOf(cell);
        for (int slot = hashBucketStarts[bucket]; slot < hashBucketStarts[bucket + 1]; ++slot) {
            const int particle = hashParticleIndices[slot];
            // Marks and tests in one go. Without it, a particle in a bucket that is visited twice
            // would be pushed twice.
            if (std::exchange(hashVisitStamps[particle], stamp) == stamp) continue;  // cells may share a bucket
            const float distance = glm::distance(particlePositions[particle], point);
            // Cells far apart can share a bucket as well, so a particle found there may be out of
            // reach.
            if (distance > radius) continue;
            // Velocity is the difference to the previous position, so moving that one back adds
            // speed along the direction, on top of what the particle had. At the point itself, 10
            // m/s with a stepTime of 0.005 s shifts it by 0.05 m. The positions stay as they are,
            // so the hash remains valid for further impacts.
            particlePreviousPositions[particle] -= direction * SmoothStep(1 - distance / radius) * speed * stepTime;
            pushed = true;
        }
    });
    if (pushed) Wake();
    return pushed;
}

void ZELK_DeformationIsland::EnsureSpatialHash(float cellSize) {
    // Impacts of the same radius between two steps share one hash; another radius rebuilds it.
    if (!hashBuilt || hashPositionsVersion != positionsVersion || hashCellSize != cellSize) BuildSpatialHash(cellSize);
}

// A counting sort of the particles by bucket.
void ZELK_DeformationIsland::BuildSpatialHash(float cellSize) {
    const auto bucketOf = [&](int particle) { return BucketOf(CellKey::Of(particlePositions[particle], 1 / cellSize)); };
    std::ranges::fill(hashBucketCursors, 0);
    for (int particle = 0; particle < particleCount; ++particle) ++hashBucketCursors[bucketOf(particle)];
    // Turns the counts into the start of each bucket: 2, 0, 3 become 0, 2, 2, 5. The first entry
    // is never written and stays 0 from Allocate.
    std::inclusive_scan(hashBucketCursors.begin(), hashBucketCursors.end(), hashBucketStarts.begin() + 1);
    // The cursors now become the next free slot of each bucket. They are advanced instead of the
    // starts, which InjectImpact reads as limits.
    std::copy_n(hashBucketStarts.begin(), hashBucketCount, hashBucketCursors.begin());
    for (int particle = 0; particle < particleCount; ++particle) hashParticleIndices[hashBucketCursors[bucketOf(particle)]++] = particle;

    hashCellSize = cellSize;
    hashPositionsVersion = positionsVersion;
    hashBuilt = true;
}

int ZELK_DeformationIsland::NextVisitStamp() {
    // Before the counter can overflow, all stamps are wiped and it restarts. Stamps are handed out
    // from 1, so 0 means not visited yet.
    if (hashVisitCounter >= std::numeric_limits<int>::max() - 1) {
        std::ranges::fill(hashVisitStamps, 0);
        hashVisitCounter = 0;
    }
    return ++hashVisitCounter;
}

// Repair

void ZELK_DeformationIsland::BeginRepair() {
    if (!IsCreated() || frozen) return;
    // Only the first call takes the snapshot. A second one during the repair would otherwise
    // replace the dents with a half repaired shape.
    if (!hasRepairSnapshot) {
        anchorSnapshot = particleAnchors;
        positionSnapshot = particlePositions;
        restLengthSnapshot = constraintRestLengths;
        hasRepairSnapshot = true;
    }
    // Anchors and rest lengths must change together, or one would hold the dent against the other.
    // The particles do not jump; the following steps move them.
    particleAnchors = particleAuthored;
    TakeRestLengthsFrom(particleAuthored);
    Wake();
}

bool ZELK_DeformationIsland::RestoreRepairSnapshot() {
    if (!IsCreated() || !hasRepairSnapshot) return false;
    particleAnchors = anchorSnapshot;
    particlePositions = positionSnapshot;
    constraintRestLengths = restLengthSnapshot;
    // This also drops the snapshot, so it can be restored only once.
    SleepInNewShape();
    return true;
}

bool ZELK_DeformationIsland::SnapToAuthored() {
    if (!IsCreated() || frozen) return false;
    particlePositions = particleAnchors = particleAuthored;
    TakeRestLengthsFrom(particleAuthored);
    SleepInNewShape();
    return true;
}

bool ZELK_DeformationIsland::RebindToLoadedState(Vertices authoredVerts, Vertices currentVerts) {
    if (!IsCreated() || std::ssize(authoredVerts) != vertexCount || std::ssize(currentVerts) != vertexCount) return false;
    // Each particle goes to the centroid of its vertices. The binding of vertices to particles and
    // the constraint pairs are kept, hence the check of both lengths.
    particleAuthored = AccumulateCentroids(authoredVerts, vertexParticles, particleCount);
    particlePositions = AccumulateCentroids(currentVerts, vertexParticles, particleCount);
    // Vertices and particles must be bound in the same shape. The particles have then not moved
    // since, and a write-back gives exactly currentVerts.
    std::ranges::copy(currentVerts, vertexBuildPositions.begin());
    // Copies particlePositions, so it has to come after they are set.
    RestInPlace();
    TakeRestLengthsFrom(particlePositions);
    SleepInNewShape();
    return true;
}

void ZELK_DeformationIsland::SleepInNewShape() {
    // Callers set the positions first, because ForceSleep copies them into the previous ones. The
    // snapshot goes because it describes dents that the new shape has replaced.
    InvalidateRepairSnapshot();
    ++positionsVersion;
    ForceSleep();
}

void ZELK_DeformationIsland::Freeze() {
    // Without its snapshot the island cannot return to the old dents later. Unfreeze leaves it
    // asleep in the shape it has now.
    InvalidateRepairSnapshot();
    frozen = true;
    ForceSleep();
}

bool ZELK_DeformationIsland::IsWithinAuthored(float tolerance) const {
    // Compares squares to spare the roots, and stops at the first particle that is too far off. A
    // disposed island has no particles and counts as within.
    return std::ranges::equal(particlePositions, particleAuthored, [tolerance](Vector3 now, Vector3 authored) {
        return SquaredDistance(now, authored) <= tolerance * tolerance;
    });
}

float ZELK_DeformationIsland::MaxDisplacementFromAuthored() const {
    // Keeps the largest square and takes one root at the end; a disposed island gives 0.
    float farthest = 0;
    for (std::size_t i = 0; i < particlePositions.size(); ++i)
        farthest = std::max(farthest, SquaredDistance(particlePositions[i], particleAuthored[i]));
    return std::sqrt(farthest);
}
