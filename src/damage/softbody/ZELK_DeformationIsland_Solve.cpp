// The step of an island: extended position-based dynamics (XPBD; Macklin, Müller and Chentanez 2016) with particles of unit mass,
// and plastic flow into anchors and rest lengths. The constraints of a colour batch share no particle, so projecting four at a time
// gives the bits of plain Gauss-Seidel.

#include <algorithm>
#include <cassert>

#include "damage/softbody/ZELK_DeformationIsland.h"
#include "engine/math/VectorLanes.h"

using namespace engine;

namespace {

using Job = ZELK_DeformationIsland::IslandStepJob;
using ConstraintPair = ZELK_DeformationIsland::ConstraintPair;

// Below this length an offset has no usable direction, so the projections and YieldAnchors leave
// out the division by it.
constexpr float kNoDirection = ZELK_DeformationIsland::MINIMUM_PROJECTION_LENGTH;

// For Gather and Scatter: one end of the constraints from `pairs` on.
auto Ends(Vector3* positions, const ConstraintPair* pairs, int ConstraintPair::*end) {
    // The accessor returns a reference, so the same one serves to read the ends and to write them
    // back. It holds bare pointers, and both arrays must outlive it.
    return [=](int lane) -> Vector3& { return positions[pairs[lane].*end]; };
}

// Verlet without forces.
void Integrate(const Job& job) {
    for (int i = 0; i < job.particleCount; ++i) {
        // Velocity is not stored: it is the way from previousPositions to positions. With previous
        // 1.00, x 1.02 and damping 0.9, the particle goes on to 1.038 and 1.02 becomes the
        // previous position.
        const Vector3 x = job.positions[i];
        job.positions[i] = x + (x - job.previousPositions[i]) * job.damping;
        job.previousPositions[i] = x;
    }
}

// Lambdas add up over the iterations of one substep, so they are cleared once before the first
// iteration. Clearing them between iterations would make the stiffness depend on the iteration
// count.
void ClearLambdas(const Job& job) {
    std::ranges::fill(job.anchorLambdas, 0.0f);
    std::ranges::fill(job.constraintLambdas, 0.0f);
}

// Each is a distance constraint of length 0 to a fixed point.
void ProjectAnchors(const Job& job) {
    Vector3* const positions = job.positions.data();
    const Vector3* const anchors = job.anchors.data();
    float* const lambdas = job.anchorLambdas.data();
    InLanes(0, job.particleCount, [=, alpha = job.anchorAlpha]<class Lanes>(Lanes, int i) {
        using Real = typename Lanes::Real;
        const Triple<Real> x = Lanes::Load(positions + i), offset = x - Lanes::Load(anchors + i);
        const Real d = Length(offset), lambda = Lanes::Load(lambdas + i);
        // Select evaluates both of its sides, so a skipped lane also needs a harmless divisor: it
        // divides by 1 and moves by 0.
        const auto skip = d < kNoDirection;
        // With d 0.01, alpha 1 and lambda 0 the change is -0.005, and the particle goes half way
        // to its anchor. The next pass finds d 0.005 and lambda -0.005, which gives 0: the
        // compliance is balanced and repeating adds nothing.
        const Real deltaLambda = Select(skip, Real{}, (-d - alpha * lambda) / (1 + alpha));
        Lanes::Store(lambdas + i, lambda + deltaLambda);
        Lanes::Store(positions + i, x + offset * deltaLambda / Select(skip, All<Real>(1), d));
    });
}

// Constraints first..last - 1, which must be of one batch.
void ProjectDistanceConstraints(const Job& job, int first, int last, float alpha) {
    // An empty range is allowed, as for a batch with no bend constraints.
    assert(0 <= first && first <= last && last <= job.constraintCount);
    Vector3* const positions = job.positions.data();
    const ConstraintPair* const pairs = job.pairs.data();
    const float* const restLengths = job.restLengths.data();
    float* const lambdas = job.constraintLambdas.data();
    InLanes(first, last, [=]<class Lanes>(Lanes, int j) {
        using Real = typename Lanes::Real;
        const auto a = Ends(positions, pairs + j, &ConstraintPair::particleA), b = Ends(positions, pairs + j, &ConstraintPair::particleB);
        const Triple<Real> xa = Lanes::Gather(a), xb = Lanes::Gather(b);
        const Real d = Length(xa - xb), lambda = Lanes::Load(lambdas + j);
        const auto skip = d < kNoDirection;
        // The 2 is the sum of two unit masses' inverses. At distance 1.2, rest length 1.0, alpha 0
        // and lambda 0 the change is -0.1, and each end moves 0.1 towards the other.
        const Real deltaLambda = Select(skip, Real{}, (-(d - Lanes::Load(restLengths + j)) - alpha * lambda) / (2 + alpha));
        const Triple<Real> correction = (xa - xb) / Select(skip, All<Real>(1), d) * deltaLambda;
        Lanes::Store(lambdas + j, lambda + deltaLambda);
        // Both ends were gathered before either is written. That is right only because no other
        // lane holds the same particle; otherwise one lane's correction would overwrite another's.
        Lanes::Scatter(a, xa + correction);
        Lanes::Scatter(b, xb - correction);
    });
}

// Batches run one after another, so each starts from the positions that the one before it left.
void ProjectStretchBatches(const Job& job) {
    for (int batch = 0; batch < job.batchCount; ++batch) {
        const int start = job.batchStarts[batch];
        ProjectDistanceConstraints(job, start, start + job.batchStretchCounts[batch], job.stretchAlpha);
    }
}

// Bend constraints fill the rest of each batch after the stretch ones. With start 10, count 6 and
// stretch count 4, stretch takes 10 to 13 and bend 14 and 15.
void ProjectBendBatches(const Job& job) {
    for (int batch = 0; batch < job.batchCount; ++batch) {
        const int start = job.batchStarts[batch];
        ProjectDistanceConstraints(job, start + job.batchStretchCounts[batch], start + job.batchCounts[batch], job.bendAlpha);
    }
}

// Beyond the yield the anchor follows its particle; within it the particle loses its velocity.
void YieldAnchors(const Job& job, float yield) {
    for (int i = 0; i < job.particleCount; ++i) {
        const Vector3 offset = job.positions[i] - job.anchors[i];
        const float d = glm::length(offset);
        // Equal positions mean no velocity for the next Integrate. Otherwise only the excess
        // flows: at d 0.010, yield 0.002 and rate 0.9 the anchor moves 0.0072. The second test
        // guards the division when the yield is 0.
        if (d <= yield || d < kNoDirection) job.previousPositions[i] = job.positions[i];
        else job.anchors[i] += offset / d * (d - yield) * job.plasticRate;
    }
}

// This may run across batch borders, since it only reads positions and each constraint writes its
// own rest length.
void YieldRestLengths(const Job& job, float yield) {
    Vector3* const positions = job.positions.data();
    const ConstraintPair* const pairs = job.pairs.data();
    float* const restLengths = job.restLengths.data();
    InLanes(0, job.constraintCount, [=, rate = job.plasticRate]<class Lanes>(Lanes, int j) {
        using Real = typename Lanes::Real;
        const auto a = Ends(positions, pairs + j, &ConstraintPair::particleA), b = Ends(positions, pairs + j, &ConstraintPair::particleB);
        const Real rest = Lanes::Load(restLengths + j), error = Length(Lanes::Gather(a) - Lanes::Gather(b)) - rest;
        // WithSign lets the rest length grow or shrink. From rest 0.100, yield 0.002 and rate 0.5,
        // a length of 0.110 gives 0.104 and one of 0.090 gives 0.096.
        Lanes::Store(restLengths + j, Select(Abs(error) > yield, rest + WithSign(Abs(error) - yield, error) * rate, rest));
    });
}

void ApplyPlasticity(const Job& job) {
    if (!job.applyPlasticity || !(job.plasticRate > 0)) return;
    // A negative yield would make the excess larger than the offset itself.
    const float yield = std::max(job.plasticYield, 0.0f);
    YieldAnchors(job, yield);
    YieldRestLengths(job, yield);
}

// True when the point was beyond the limit.
bool PullWithin(Vector3& point, Vector3 center, float limit) {
    const Vector3 offset = point - center;
    // Written as a negation so that a NaN offset counts as within the limit and the point stays
    // untouched; MeasurePeakSpeedAndRecover deals with it later.
    if (!(glm::dot(offset, offset) > limit * limit)) return false;
    point = center + NormalizedOrZero(offset) * limit;
    return true;
}

// A maximumDamage of 0 or less means no limit.
void ClampToAuthored(const Job& job) {
    if (!(job.maximumDamage > 0)) return;
    for (int i = 0; i < job.particleCount; ++i) {
        // The anchor is held to the same limit, or it would go on pulling its particle outwards.
        PullWithin(job.anchors[i], job.authored[i], job.maximumDamage);
        // A clamped particle also loses its velocity; otherwise the jump of the clamp would count
        // as motion in the next Integrate.
        if (PullWithin(job.positions[i], job.authored[i], job.maximumDamage)) job.previousPositions[i] = job.positions[i];
    }
}

// A particle that has run away, or is no number any more, starts again at its authored position.
float MeasurePeakSpeedAndRecover(const Job& job) {
    float longestSquared = 0;
    for (int i = 0; i < job.particleCount; ++i) {
        const Vector3 x = job.positions[i], way = x - job.previousPositions[i];
        // Comparisons with NaN are false, so a broken position takes the else branch. A reset
        // particle adds nothing to the peak.
        if (glm::dot(x, x) < ZELK_DeformationIsland::MAXIMUM_SANE_SQR_DISTANCE)
            longestSquared = std::max(longestSquared, glm::dot(way, way));
        else job.positions[i] = job.previousPositions[i] = job.anchors[i] = job.authored[i];
    }
    // The way covers one substep, hence its time as divisor: 0.0005 m in 0.01 s is 0.05 m/s.
    return std::sqrt(longestSquared) / job.subDeltaTime;
}

}

void ZELK_DeformationIsland::IslandStepJob::Execute() const {
    assert(std::ssize(positions) == particleCount && std::ssize(anchors) == particleCount && std::ssize(anchorLambdas) == particleCount);
    assert(std::ssize(previousPositions) == particleCount && std::ssize(authored) == particleCount);
    assert(std::ssize(pairs) >= constraintCount && restLengths.size() == pairs.size() && constraintLambdas.size() == pairs.size());
    for (int substep = 0; substep < substeps; ++substep) {
        Integrate(*this);
        ClearLambdas(*this);
        for (int iteration = 0; iteration < iterations; ++iteration) {
            ProjectAnchors(*this);
            ProjectStretchBatches(*this);
            ProjectBendBatches(*this);
        }
        // Plastic flow waits until the iterations are done, so it acts on what the constraints
        // could not pull back. The clamp comes after it because the flow moves anchors.
        ApplyPlasticity(*this);
        ClampToAuthored(*this);
    }
    results[0] = MeasurePeakSpeedAndRecover(*this);
}

void ZELK_DeformationIsland::IslandWriteBackJob::Execute() const {
    assert(vertexParticles.size() == output.size() && vertexBuildPositions.size() == output.size());
    assert(buildPositions.size() == positions.size());
    for (std::size_t vertex = 0; vertex < output.size(); ++vertex) {
        const int particle = vertexParticles[vertex];
        // Adding the particle's displacement keeps each vertex's own offset from it: a particle
        // moved from 1.00 to 0.97 takes a vertex built at 1.01 to 0.98. An unmoved particle gives
        // exactly 0, and the vertex returns unchanged.
        output[vertex] = (positions[particle] - buildPositions[particle]) + vertexBuildPositions[vertex];
    }
}
