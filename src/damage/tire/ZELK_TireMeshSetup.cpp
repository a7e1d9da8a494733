// The tyres of a wheel are the large connected components of its rubber, found by union-find with path halving (Tarjan and van
// Leeuwen 1984). Lengths are in wheel radii, in the frame of the wheel model.

#include "damage/tire/ZELK_TireMeshSetup.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <stdexcept>

#include "engine/core/SceneObject.h"
#include "engine/core/Strings.h"
#include "engine/render/MeshVisual.h"

using namespace engine;

namespace {

using MeshProfile = ZELK_TireMeshSetup::MeshProfile;

// Vertices doubled along a seam share a place but not an index. On a radius of 0.35 m a cell
// measures 3.5 micrometres, so little more than rounding errors is welded.
constexpr float kWeldCells = 100000;  // to a radius
constexpr int kMinTireVertices = 32;
// On a radius of 0.35 m, a tyre reaches at least 0.315 m from the axle and is at least 0.07 m
// wide.
constexpr float kMinTireReach = 0.9f, kMinTireWidth = 0.2f;
constexpr float kSameTire = 0.1f;  // between the middles of two pieces
constexpr float kMaxRigidReach = 0.95f;
constexpr float kBeadMargin = 0.016f, kMinBeadRatio = 0.05f;

// A connected piece of rubber.
struct Group {
    int count = 0;
    // Start beyond all values, so that the first vertex sets both.
    float min = kNoLimit, max = -kNoLimit;  // along the axle
    float radial = 0;                       // its farthest from the axle
    std::optional<float> center;            // of the tyre that it makes; none for a detail

    bool IsTire() const { return count >= kMinTireVertices && radial >= kMinTireReach && max - min >= kMinTireWidth; }
};

// All vertices of a wheel, numbered mesh after mesh.
class WheelVertices {
public:
    float rigidReach = 0;
    std::vector<float> tireCenters;

    void Add(const MeshProfile& profile, const SceneObject& model, float radius) {
        // Corners count from zero in their own mesh; the base turns them into numbers for the
        // whole wheel.
        const int base = static_cast<int>(vertices.size());
        for (std::size_t i = 0; i < profile.rest.size(); ++i) {
            const Vector3 world = profile.filter->Host().PointToWorld(profile.rest[i]);
            // Offset and radius are both in metres of the world, so meshes under differently
            // scaled objects can be compared.
            AddVertex(model.DirectionToLocal(world - model.Position()) / radius, profile.weights[i] > 0);
        }
        const Mesh& mesh = *profile.filter->mesh;
        const auto rubber = [&](std::uint32_t corner) { return corner < profile.weights.size() && profile.weights[corner] > 0; };
        for (int submesh = 0; submesh < mesh.SubmeshCount(); ++submesh)
            for (auto corners = mesh.Triangles(submesh); corners.size() >= 3; corners = corners.subspan(3)) {
                // A triangle with a rigid corner joins nothing, so pieces of rubber are not linked
                // through the rim.
                if (!std::ranges::all_of(corners.first(3), rubber)) continue;
                // Two edges are enough: joining 0 with 1 and 1 with 2 puts the three corners into
                // one group.
                for (const int edge : {0, 1}) Union(base + static_cast<int>(corners[edge]), base + static_cast<int>(corners[edge + 1]));
            }
    }

    // Has to follow the last Add, since a later Union could change the roots by which the groups
    // are stored.
    void FindTires() {
        for (const int root : GroupRubber()) {
            Group& group = groups[root];
            if (!group.IsTire()) continue;
            const float middle = (group.min + group.max) / 2;
            // A tyre may be made of several large pieces. With middles at 0.02 and 0.05 the second
            // takes over 0.02, so one tyre is counted and the load is not divided in two.
            const auto known = std::ranges::find_if(tireCenters, [middle](float center) { return std::abs(center - middle) < kSameTire; });
            group.center = known != tireCenters.end() ? *known : tireCenters.emplace_back(middle);
        }
    }

    // Details follow the nearest tyre.
    float TireCenterOf(int vertex) {
        if (const std::optional<float> center = groups[Find(vertex)].center) return *center;
        // With tyres at -0.4 and 0.4, a detail at 0.3 goes with the second. There has to be at
        // least one centre, which Build checks before it asks.
        return std::ranges::min(tireCenters, {}, [axial = vertices[vertex].axial](float center) { return std::abs(center - axial); });
    }

private:
    struct Vertex {
        float axial, radial;
        bool rubber;
        int parent;
    };

    void AddVertex(Vector3 place, bool rubber) {
        const int index = static_cast<int>(vertices.size());
        const float radial = std::sqrt(place.y * place.y + place.z * place.z);
        // Starts as its own parent, thus as a group of one.
        vertices.push_back({place.x, radial, rubber, index});
        if (rubber) {
            const std::array cell{RoundToInt(place.x * kWeldCells), RoundToInt(place.y * kWeldCells), RoundToInt(place.z * kWeldCells)};
            // try_emplace keeps the vertex that came first in the cell, and later ones join it.
            // The first joins itself, which changes nothing.
            Union(firstInCell.try_emplace(cell, index).first->second, index);
        } else {
            rigidReach = std::max(rigidReach, radial);
        }
    }

    // Returns the roots, in the order in which they are met.
    std::vector<int> GroupRubber() {
        std::vector<int> roots;
        groups.resize(vertices.size());
        for (int index = 0; index < std::ssize(vertices); ++index) {
            const Vertex& vertex = vertices[index];
            if (!vertex.rubber) continue;
            const int root = Find(index);
            Group& group = groups[root];
            // A count of zero marks a root met for the first time, so no root is listed twice.
            if (group.count++ == 0) roots.push_back(root);
            group.min = std::min(group.min, vertex.axial);
            group.max = std::max(group.max, vertex.axial);
            group.radial = std::max(group.radial, vertex.radial);
        }
        return roots;
    }

    int Find(int vertex) {
        while (vertices[vertex].parent != vertex) {
            int& parent = vertices[vertex].parent;
            // Each step hangs the vertex on its grandparent. In the chain 4-3-2-1-0, a search from
            // 4 links 4 to 2 and 2 to 0, so the next one takes two steps instead of four.
            parent = vertices[parent].parent;
            vertex = parent;
        }
        return vertex;
    }

    void Union(int a, int b) {
        // If both are in one group already, the root becomes its own parent again, which is
        // harmless.
        const int root = Find(a);
        vertices[Find(b)].parent = root;
    }

    std::vector<Vertex> vertices;
    std::map<std::array<int, 3>, int> firstInCell;  // closes the seams
    std::vector<Group> groups;                      // by root
};

// A vertex that a rigid submesh uses stays rigid, even if a rubber one uses it too.
template <class IsRubber>
MeshProfile ProfileOf(MeshVisual& filter, IsRubber isRubber) {
    const Mesh* const mesh = filter.mesh.get();
    // Throws instead of passing over the mesh, as its vertices count for the rigid reach and the
    // numbering.
    if (!mesh || !mesh->readable) throw std::runtime_error("Tire deformation requires readable LOD0 wheel meshes: " + filter.Host().name);
    for (int submesh = 0; submesh < mesh->SubmeshCount(); ++submesh)
        if (submesh >= std::ssize(filter.materials) || !filter.materials[submesh])
            throw std::runtime_error("Missing wheel material: " + filter.Host().name);

    const std::vector<float> zeros(mesh->Positions().size());
    MeshProfile profile{
        .filter = &filter, .rest = {mesh->Positions().begin(), mesh->Positions().end()}, .weights = zeros, .centers = zeros};
    // Rubber goes first, so that the rigid pass can overwrite a shared vertex with 0. The other
    // order would let the rim bend.
    for (const bool rubber : {true, false})
        for (int submesh = 0; submesh < mesh->SubmeshCount(); ++submesh) {
            if (isRubber(filter.materials[submesh]) != rubber) continue;
            for (const std::uint32_t corner : mesh->Triangles(submesh))
                if (corner < zeros.size()) profile.weights[corner] = rubber ? 1 : 0;
        }
    // A mesh without rubber gets no copy, but its vertices still count for the rigid reach.
    profile.deform = profile.weights != zeros;
    return profile;
}

}

ZELK_TireMeshSetup::WheelProfile ZELK_TireMeshSetup::Build(const SceneObject* model, std::span<MeshVisual* const> filters, float radius,
                                                           std::span<const std::shared_ptr<Material>> rubberMaterials,
                                                           bool useMaterialNames) {
    // Written as a negation so that NaN is refused as well.
    if (!model || !(radius > 0)) throw std::invalid_argument("A wheel model and positive radius are required.");
    const auto isRubber = [&](const std::shared_ptr<Material>& material) {
        // A null in the list matches nothing, as ProfileOf has refused submeshes without a
        // material by then.
        return std::ranges::count(rubberMaterials, material) > 0 || (useMaterialNames && IsRubber(material.get()));
    };

    WheelProfile wheel;
    WheelVertices vertices;
    for (MeshVisual* const filter : filters) vertices.Add(wheel.meshes.emplace_back(ProfileOf(*filter, isRubber)), *model, radius);

    vertices.FindTires();
    // Tested before the centres are shared out below, since TireCenterOf needs one to choose from.
    if (vertices.tireCenters.empty())
        throw std::runtime_error("No complete rubber tire surface found under " + model->name +
                                 ". Check Rubber Materials and the tire material slots.");
    if (vertices.rigidReach >= kMaxRigidReach) throw std::runtime_error("Rigid wheel geometry reaches the tire tread under " + model->name);
    // A rim that reaches 0.62 gives 0.636, so the rubber starts to move a little outside it. With
    // no rigid vertex the sum is 0.016, and the lower bound of 0.05 applies.
    wheel.beadRatio = std::max(kMinBeadRatio, vertices.rigidReach + kBeadMargin);
    wheel.tireCount = static_cast<int>(vertices.tireCenters.size());

    // Runs through the meshes in the order in which Add numbered them, and counts rigid vertices
    // too. Skipping those would give the rubber the centres of other vertices.
    int vertex = 0;
    for (MeshProfile& mesh : wheel.meshes)
        for (std::size_t i = 0; i < mesh.rest.size(); ++i, ++vertex)
            if (mesh.weights[i] > 0) mesh.centers[i] = vertices.TireCenterOf(vertex);
    return wheel;
}

bool ZELK_TireMeshSetup::IsRubber(const Material* material) { return material && HasRubberName(material->name); }

bool ZELK_TireMeshSetup::HasRubberName(std::string_view name) {
    // Sought anywhere in the lowered name, so a new word has to be in lower case.
    constexpr std::array kWords{"tire", "tyre", "rubber", "_side_deepdish"};
    return std::ranges::any_of(kWords, [lower = Lower(name)](const char* word) { return lower.find(word) != lower.npos; });
}
