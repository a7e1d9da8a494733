/*
 * Measures how far a damaged body has moved from its authored shape, comparing vertex arrays mesh
 * by mesh under one shared index. The simple metrics reduce the offsets between two arrays to a
 * mean or a maximum, either for the vertices held by the damage module or for those drawn. A
 * profile keeps one such maximum per mesh filter, so that two moments can be compared later. The
 * last two functions look for triangles that have turned over and for vertices of different meshes
 * that have moved apart. Nothing is kept between calls.
 */
#include "selfcheck/damage/ZELK_DentMetrics.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <unordered_map>

#include "damage/ZELK_Damage.h"
#include "engine/render/MeshVisual.h"

using namespace engine;
using ZELK_DentMetrics::Vertices;

namespace {

constexpr float kSeamGapSquared = 2.25e-4f;      // m²: vertices within 15 mm lie on one seam
// The inverse of 15 mm, so a cell is as wide as the largest gap. A cell border still parts close
// vertices: x = 0.0145 m lands in cell 0 and 0.0155 m in cell 1.
constexpr float kSeamCellsPerMetre = 66.66667f;  // only those of one cell are compared
constexpr std::size_t kSamplesPerCell = 24, kExpectedCells = 4096;

struct SeamSample {
    int mesh = 0;
    Vector3 pos, disp;  // in the frame of the car
};

int MeshCount(const ZELK_Damage& damage) {
    return static_cast<int>(std::min(damage.originalMeshData.size(), damage.damagedMeshData.size()));
}

const Mesh* LiveMesh(const ZELK_Damage& damage, int index) {
    const bool present = index >= 0 && index < std::ssize(damage.meshFilters) && damage.meshFilters[index];
    return present ? damage.meshFilters[index]->mesh.get() : nullptr;
}

// Calls visit(index, authored, damaged) for the meshes that are shown and have as many vertices in both shapes.
template <class Visit>
void EachLiveMesh(const ZELK_Damage& damage, Visit visit) {
    for (int i = 0; i < MeshCount(damage); ++i) {
        const Vertices authored = damage.originalMeshData[i].meshVerts, damaged = damage.damagedMeshData[i].meshVerts;
        // Visitors use one vertex number for both arrays, so unequal lengths would read past the
        // shorter.
        if (LiveMesh(damage, i) && authored.size() == damaged.size()) visit(i, authored, damaged);
    }
}

template <class Visit>
void EachOffset(Vertices a, Vertices b, Visit visit) {
    for (std::size_t v = 0; v < std::min(a.size(), b.size()); ++v) visit(a[v] - b[v]);
}

float MaxDistance(Vertices a, Vertices b) {
    float most = 0;
    EachOffset(a, b, [&most](Vector3 offset) { most = std::max(most, glm::length(offset)); });
    return most;
}

Vector3 NormalOf(Vertices vertices, std::span<const std::uint32_t> corners) {
    return glm::cross(vertices[corners[1]] - vertices[corners[0]], vertices[corners[2]] - vertices[corners[0]]);
}

// Packs three 21-bit cell numbers into one key. Floor puts -0.01 m in cell -1 rather than 0, and
// the mask turns that into 2097151. Numbers repeat only after 2097152 cells, about 31 km.
std::uint64_t SeamCellOf(Vector3 point) {
    constexpr int kBits = 21;
    const auto along = [](float metres) {
        return static_cast<std::uint64_t>(RoundToInt(std::floor(metres * kSeamCellsPerMetre))) & ((1u << kBits) - 1);
    };
    return along(point.x) | along(point.y) << kBits | along(point.z) << 2 * kBits;
}

}

namespace ZELK_DentMetrics {

float MaxVertexDrift(Vertices a, Vertices b) { return a.size() == b.size() ? MaxDistance(a, b) : std::numeric_limits<float>::max(); }

float MaxAxisDrift(Vertices a, Vertices b) {
    float most = 0;
    // An offset of (3, 4, 0) gives 4 here and 5 in MaxVertexDrift.
    EachOffset(a, b, [&most](Vector3 offset) { most = std::max({most, std::abs(offset.x), std::abs(offset.y), std::abs(offset.z)}); });
    return most;
}

// The damage module's vertices

float DentMean(const ZELK_Damage& damage) {
    double sum = 0;
    std::int64_t count = 0;
    for (int i = 0; i < MeshCount(damage); ++i)
        EachOffset(damage.damagedMeshData[i].meshVerts, damage.originalMeshData[i].meshVerts, [&](Vector3 offset) {
            sum += glm::length(offset);
            ++count;
        });
    return count > 0 ? static_cast<float>(sum / static_cast<double>(count)) : 0;
}

// Without a dent the index is -1, for which DentDepth returns 0.
float DentMax(const ZELK_Damage& damage) { return DentDepth(damage, DeepestDentMeshIndex(damage)); }

float DentDepth(const ZELK_Damage& damage, int index) {
    if (index < 0 || index >= MeshCount(damage)) return 0;
    return MaxDistance(damage.damagedMeshData[index].meshVerts, damage.originalMeshData[index].meshVerts);
}

int DeepestDentMeshIndex(const ZELK_Damage& damage) {
    int deepest = -1;
    float most = 0;
    for (int i = 0; i < MeshCount(damage); ++i)
        if (const float depth = DentDepth(damage, i); depth > most) {
            deepest = i;
            most = depth;
        }
    return deepest;
}

// What is drawn

float LiveMeshDelta(const ZELK_Damage& damage, int index) {
    const Mesh* const mesh = LiveMesh(damage, index);
    return mesh && index < MeshCount(damage) ? MaxDistance(mesh->Positions(), damage.originalMeshData[index].meshVerts) : 0;
}

float LiveMeshDeltaMax(const ZELK_Damage& damage) { return ProfileMax(LiveMeshDeltaProfile(damage)); }

Profile LiveMeshDeltaProfile(const ZELK_Damage& damage) {
    Profile profile;
    // A missing mesh still adds a 0, so that the place of an entry stays the index of its mesh.
    for (int i = 0; i < std::ssize(damage.meshFilters); ++i) profile.push_back(LiveMeshDelta(damage, i));
    return profile;
}

float ProfileMax(const Profile& profile) { return profile.empty() ? 0 : std::ranges::max(profile); }

float ProfileMaxDrift(const Profile& a, const Profile& b) {
    // Stays -1 for unequal sizes and also for two empty profiles; equal ones with entries give 0.
    float most = -1;
    if (a.size() == b.size())
        for (std::size_t i = 0; i < a.size(); ++i) most = std::max(most, std::abs(a[i] - b[i]));
    return most;
}

int ProfileDentedCount(const Profile& profile, float threshold) {
    return static_cast<int>(std::ranges::count_if(profile, [threshold](float depth) { return depth > threshold; }));
}

// What spoils the look of a wreck

FoldOver CountFlippedTriangles(const ZELK_Damage& damage) {
    FoldOver foldOver;
    EachLiveMesh(damage, [&](int index, Vertices authored, Vertices damaged) {
        const Mesh& mesh = *LiveMesh(damage, index);
        for (int submesh = 0; submesh < mesh.SubmeshCount(); ++submesh)
            for (std::span rest = mesh.Triangles(submesh); rest.size() >= 3; rest = rest.subspan(3)) {
                const std::span corners = rest.first(3);
                // Both shapes are equally long here, so one check covers the lookups in each.
                if (std::ranges::max(corners) >= authored.size()) continue;
                ++foldOver.total;
                // A negative product means that the normal has turned by more than 90 degrees. A
                // triangle without area gives 0 and counts in the total only.
                if (glm::dot(NormalOf(authored, corners), NormalOf(damaged, corners)) < 0) ++foldOver.flipped;
            }
    });
    return foldOver;
}

// Pairs are found in the authored shape but judged by displacement: moves of 50 mm and 20 mm in
// the same direction give a mismatch of 30 mm.
Seams MaxSeamDisplacementMismatch(const ZELK_Damage& damage, const SceneObject& car) {
    Seams seams;
    std::unordered_map<std::uint64_t, std::vector<SeamSample>> cells(kExpectedCells);
    const auto add = [&](const SeamSample& sample) {
        std::vector<SeamSample>& cell = cells[SeamCellOf(sample.pos)];
        for (const SeamSample& other : cell) {
            const Vector3 gap = other.pos - sample.pos;
            if (other.mesh == sample.mesh || glm::dot(gap, gap) > kSeamGapSquared) continue;
            ++seams.pairs;
            seams.mismatch = std::max(seams.mismatch, glm::distance(other.disp, sample.disp));
        }
        // Storing after the comparison counts a pair once. A full cell takes no more samples,
        // which bounds the work, yet later ones are still compared with those in it.
        if (cell.size() < kSamplesPerCell) cell.push_back(sample);
    };
    EachLiveMesh(damage, [&](int index, Vertices authored, Vertices damaged) {
        const Matrix4 toCar = car.WorldToLocal() * damage.meshFilters[index]->Host().LocalToWorld();
        // The fourth component is 1 for the position, which takes the translation, and 0 for the
        // displacement, which must not.
        for (std::size_t v = 0; v < authored.size(); ++v)
            add({index, Vector3(toCar * Vector4(authored[v], 1)), Vector3(toCar * Vector4(damaged[v] - authored[v], 0))});
    });
    return seams;
}

}
