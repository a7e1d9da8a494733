// From a mesh to the topology of its soft body: welding on a hash grid, decimation by vertex clustering (Rossignac and Borrel 1993),
// stretch and bend constraints from the triangles, and greedy graph colouring into batches. Nothing here touches the scene.

#include <algorithm>
#include <bit>
#include <cassert>
#include <cmath>
#include <numeric>
#include <utility>

#include "damage/softbody/ZELK_DeformationIsland.h"

using namespace engine;

namespace {

using CellKey = ZELK_DeformationIsland::CellKey;
using ConstraintPair = ZELK_DeformationIsland::ConstraintPair;
using IslandBlueprint = ZELK_DeformationIsland::IslandBlueprint;
using Vertices = ZELK_DeformationIsland::Vertices;

constexpr int kNone = -1;
constexpr int kMaxResolution = 2048;  // cells along the longest edge of a mesh that is decimated
constexpr float kPointSize = 1e-6f;   // m; a smaller mesh is one point

struct EdgeKey {
    int low = 0, high = 0;

    static EdgeKey Of(int a, int b) { return {std::min(a, b), std::max(a, b)}; }
    std::uint32_t Hash() const { return CellKey{low, high}.Hash(); }
    bool operator==(const EdgeKey&) const = default;
};

// A hash map from keys to numbers from 0 up, by open addressing: a build asks it half a million times for each vehicle.
template <class Key>
class IndexTable {
public:
    explicit IndexTable(std::size_t maxKeys) : slots(std::bit_ceil(2 * maxKeys + 1)) {}

    // kNone for a key that has no number yet; writing one enters the key.
    int& operator[](const Key& key) {
        constexpr std::uint64_t kGoldenRatio = 0x9E3779B97F4A7C15u;
        for (std::size_t at = key.Hash() * kGoldenRatio >> 32;; ++at) {
            Slot& slot = slots[at & (slots.size() - 1)];
            if (slot.value == kNone) slot.key = key;
            if (slot.key == key) return slot.value;
        }
    }

private:
    struct Slot {
        Key key;
        int value = kNone;
    };
    std::vector<Slot> slots;
};

// Points in groups, which are numbered in the order of their first point.
struct Grouping {
    std::vector<int> groupOf;
    int count = 0;
};

// A vertex joins the first particle whose founding vertex lies within epsilon, or founds one.
Grouping WeldVertices(Vertices vertices, float epsilon) {
    struct Particle {
        Vector3 position;
        int nextInCell = kNone;
    };
    std::vector<Particle> particles;
    IndexTable<CellKey> firstInCell(2 * vertices.size());  // roomy, since most questions are about empty cells
    Grouping weld;
    for (const Vector3& vertex : vertices) {
        const CellKey home = CellKey::Of(vertex, 1 / epsilon);
        int found = kNone;
        home.EachAround([&](CellKey cell) {
            if (found != kNone) return;
            for (found = firstInCell[cell]; found != kNone; found = particles[found].nextInCell) {
                const Vector3 gap = particles[found].position - vertex;
                if (glm::dot(gap, gap) <= epsilon * epsilon) return;
            }
        });
        if (found == kNone) {
            found = weld.count++;
            particles.push_back({vertex});
            int* last = &firstInCell[home];
            while (*last != kNone) last = &particles[*last].nextInCell;
            *last = found;
        }
        weld.groupOf.push_back(found);
    }
    return weld;
}

Grouping GroupByCell(Vertices points, Vector3 origin, float inverseCellSize) {
    IndexTable<CellKey> groups(points.size());
    Grouping cells;
    for (const Vector3& point : points) {
        int& group = groups[CellKey::Of(point - origin, inverseCellSize)];
        if (group == kNone) group = cells.count++;
        cells.groupOf.push_back(group);
    }
    return cells;
}

// One cluster for each occupied cell, on the finest grid that doubling and bisection find to have no more than allowed.
Grouping BuildDecimationClusters(Vertices particles, int maxClusters) {
    Vector3 low = particles.front(), high = low;
    for (const Vector3& particle : particles) {
        low = glm::min(low, particle);
        high = glm::max(high, particle);
    }
    const float size = std::max({high.x - low.x, high.y - low.y, high.z - low.z});
    if (size <= kPointSize) return {std::vector<int>(particles.size()), 1};

    const auto clusters = [&](int resolution) { return GroupByCell(particles, low, static_cast<float>(resolution) / size); };
    int fits = 1, tooFine = 2;
    while (tooFine <= kMaxResolution && clusters(tooFine).count <= maxClusters) {
        fits = tooFine;
        tooFine *= 2;
    }
    tooFine = std::min(tooFine, kMaxResolution + 1);
    while (fits + 1 < tooFine) {
        const int middle = std::midpoint(fits, tooFine);
        (clusters(middle).count > maxClusters ? tooFine : fits) = middle;
    }
    return clusters(fits);
}

struct Constraint {
    ConstraintPair pair;
    bool bend = false;
    int color = 0;
};

// A stretch constraint along each edge, and a bend constraint between the far corners of the first two triangles on it.
class ConstraintCollector {
public:
    std::vector<Constraint> constraints;

    explicit ConstraintCollector(std::size_t maxEdges) : known(maxEdges + maxEdges / 2), opposites(maxEdges) {}

    void AddTriangle(int a, int b, int c) {
        TryAddPair(a, b, false);
        TryAddPair(b, c, false);
        TryAddPair(c, a, false);
        if (a == b || b == c || c == a) return;
        TryAddBend(a, b, c);
        TryAddBend(b, c, a);
        TryAddBend(c, a, b);
    }

private:
    static constexpr int kUsedUp = std::numeric_limits<int>::max();

    void TryAddPair(int a, int b, bool bend) {
        if (a == b) return;
        int& index = known[EdgeKey::Of(a, b)];
        if (index != kNone) return;
        index = static_cast<int>(constraints.size());
        constraints.push_back({{a, b}, bend});
    }

    void TryAddBend(int from, int to, int opposite) {
        int& first = opposites[EdgeKey::Of(from, to)];
        if (first == kNone) first = opposite;
        else if (first != kUsedUp) TryAddPair(std::exchange(first, kUsedUp), opposite, true);
    }

    IndexTable<EdgeKey> known;      // by pair: its constraint
    IndexTable<EdgeKey> opposites;  // by edge: the far corner of its first triangle
};

std::vector<Constraint> BuildConstraints(const std::vector<std::vector<std::uint32_t>>& submeshes, std::span<const int> particleOf) {
    std::vector<std::uint32_t> indices;
    for (const auto& submesh : submeshes) indices.insert(indices.end(), submesh.begin(), submesh.end());

    ConstraintCollector collector(indices.size());
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        const std::uint32_t a = indices[i], b = indices[i + 1], c = indices[i + 2];
        if (std::max({a, b, c}) < particleOf.size()) collector.AddTriangle(particleOf[a], particleOf[b], particleOf[c]);
    }
    return std::move(collector.constraints);
}

float LengthIn(Vertices particles, ConstraintPair pair) { return glm::distance(particles[pair.particleA], particles[pair.particleB]); }

// Each constraint takes the lowest colour that neither of its particles has yet. Returns the number of colours.
int ColorConstraints(std::span<Constraint> constraints, int particleCount) {
    std::vector<int> degrees(particleCount);
    for (const Constraint& constraint : constraints) {
        ++degrees[constraint.pair.particleA];
        ++degrees[constraint.pair.particleB];
    }

    // The two particles have at most 2 (degree - 1) other constraints, so one of 2 degree colours is always free.
    const std::size_t words = (2 * std::max(1, std::ranges::max(degrees)) + 63) / 64;
    std::vector<std::uint64_t> used(particleCount * words);
    int colors = 0;
    for (Constraint& constraint : constraints) {
        std::uint64_t* const a = &used[constraint.pair.particleA * words];
        std::uint64_t* const b = &used[constraint.pair.particleB * words];
        int word = 0;
        while (~(a[word] | b[word]) == 0) ++word;
        const int bit = std::countr_one(a[word] | b[word]);
        a[word] |= std::uint64_t{1} << bit;
        b[word] |= std::uint64_t{1} << bit;
        constraint.color = 64 * word + bit;
        colors = std::max(colors, constraint.color + 1);
    }
    return colors;
}

// A counting sort by colour, with stretch before bend.
void SortConstraintsByColor(std::span<const Constraint> constraints, IslandBlueprint& blueprint) {
    blueprint.batchCounts.resize(blueprint.batchCount);
    blueprint.batchStretchCounts.resize(blueprint.batchCount);
    for (const Constraint& constraint : constraints) {
        ++blueprint.batchCounts[constraint.color];
        if (!constraint.bend) ++blueprint.batchStretchCounts[constraint.color];
    }
    blueprint.batchStarts.resize(blueprint.batchCount);
    std::exclusive_scan(blueprint.batchCounts.begin(), blueprint.batchCounts.end(), blueprint.batchStarts.begin(), 0);

    std::vector<int> nextStretch = blueprint.batchStarts, nextBend = blueprint.batchStarts;
    for (int color = 0; color < blueprint.batchCount; ++color) nextBend[color] += blueprint.batchStretchCounts[color];
    blueprint.sortedPairs.resize(constraints.size());
    blueprint.sortedRestLengths.resize(constraints.size());
    for (const Constraint& constraint : constraints) {
        const int slot = (constraint.bend ? nextBend : nextStretch)[constraint.color]++;
        blueprint.sortedPairs[slot] = constraint.pair;
        blueprint.sortedRestLengths[slot] = LengthIn(blueprint.particlePositions, constraint.pair);
    }
}

// What solving four constraints at a time counts on.
[[maybe_unused]] bool BatchesShareNoParticle(const IslandBlueprint& blueprint) {
    std::vector<int> lastBatch(blueprint.particleCount, kNone);
    int next = 0;
    for (int batch = 0; batch < blueprint.batchCount; ++batch) {
        if (blueprint.batchStarts[batch] != next || blueprint.batchStretchCounts[batch] > blueprint.batchCounts[batch]) return false;
        for (const int end = next + blueprint.batchCounts[batch]; next < end; ++next)
            for (const int particle : {blueprint.sortedPairs[next].particleA, blueprint.sortedPairs[next].particleB})
                if (std::exchange(lastBatch.at(particle), batch) == batch) return false;
    }
    return next == blueprint.constraintCount;
}

int FloorToCell(float value, float inverseCellSize) {
    constexpr double kFarthest = 1e9;
    const double cell = static_cast<double>(value) * inverseCellSize;
    return std::isnan(cell) ? 0 : static_cast<int>(std::floor(std::clamp(cell, -kFarthest, kFarthest)));
}

}

CellKey CellKey::Of(Vector3 point, float inverseCellSize) {
    return {FloorToCell(point.x, inverseCellSize), FloorToCell(point.y, inverseCellSize), FloorToCell(point.z, inverseCellSize)};
}

std::vector<Vector3> ZELK_DeformationIsland::AccumulateCentroids(Vertices vertices, std::span<const int> particleOf, int particles) {
    assert(particleOf.size() == vertices.size());
    std::vector<Vector3> centroids(particles);
    std::vector<int> counts(particles);
    for (std::size_t vertex = 0; vertex < vertices.size(); ++vertex) {
        centroids[particleOf[vertex]] += vertices[vertex];
        ++counts[particleOf[vertex]];
    }
    for (int i = 0; i < particles; ++i)
        if (counts[i] > 1) centroids[i] /= static_cast<float>(counts[i]);
    return centroids;
}

// The topology follows the authored shape, positions and rest lengths the current one: the island starts at rest, dents and all.
std::optional<IslandBlueprint> ZELK_DeformationIsland::BuildBlueprint(const MeshBuildInput& input) {
    if (!input.valid) return std::nullopt;

    Grouping particles = WeldVertices(input.authoredSnapshot, input.weldEpsilon);
    if (particles.count > input.maxParticlesPerMesh) {
        const std::vector<Vector3> welded = AccumulateCentroids(input.authoredSnapshot, particles.groupOf, particles.count);
        const Grouping clusters = BuildDecimationClusters(welded, input.maxParticlesPerMesh);
        for (int& particle : particles.groupOf) particle = clusters.groupOf[particle];
        particles.count = clusters.count;
    }

    IslandBlueprint blueprint{.vertexToParticle = particles.groupOf,
                              .particlePositions = AccumulateCentroids(input.currentSnapshot, particles.groupOf, particles.count),
                              .particleAuthored = AccumulateCentroids(input.authoredSnapshot, particles.groupOf, particles.count),
                              .vertexBuildPositions = input.currentSnapshot,
                              .particleCount = particles.count,
                              .vertexCount = input.vertexCount};

    std::vector<Constraint> constraints = BuildConstraints(input.submeshTriangles, particles.groupOf);
    std::erase_if(constraints, [&](const Constraint& one) { return LengthIn(blueprint.particleAuthored, one.pair) < MINIMUM_REST_LENGTH; });
    blueprint.constraintCount = static_cast<int>(constraints.size());
    blueprint.batchCount = ColorConstraints(constraints, particles.count);
    SortConstraintsByColor(constraints, blueprint);
    assert(BatchesShareNoParticle(blueprint));
    return blueprint;
}
