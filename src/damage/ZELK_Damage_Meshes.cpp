// The body's meshes: their undamaged state, dents, normals, and the vertex nearest to a point.

#include <algorithm>
#include <utility>

#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DentMath.h"
#include "damage/ZELK_Octree.h"
#include "damage/ZELK_SkinnedVertexDamage.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/core/Log.h"
#include "engine/core/Tasks.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

constexpr float kDentDepth = 0.1f;  // m per unit of scaled impulse, in the middle of a dent

Mesh* MeshOf(const Ref<MeshVisual>& visual) { return visual ? visual->mesh.get() : nullptr; }

// Returns a view, which holds only while the mesh keeps its vertices in place; CopyOf is for what
// must outlast that.
std::span<const Vector3> VerticesOf(const MeshVisual& visual) {
    return visual.mesh ? visual.mesh->Positions() : std::span<const Vector3>();
}

std::vector<Vector3> CopyOf(std::span<const Vector3> values) { return {values.begin(), values.end()}; }

}

// Takes the vertices as they are now for the undamaged state, so it must run before any dent.
// Visuals without a mesh go first, which keeps one index valid for meshFilters, the mesh data and
// authoredNormals.
void ZELK_Damage::CheckMeshData() {
    std::erase_if(meshFilters, [](const Ref<MeshVisual>& visual) { return !MeshOf(visual); });
    std::vector<OriginalMeshVerts> undamaged;
    authoredNormals.clear();
    for (const Ref<MeshVisual>& visual : meshFilters) {
        const Mesh& mesh = *visual->OwnMesh();
        undamaged.push_back({CopyOf(mesh.Positions())});
        // An empty list stands for normals that do not fit the vertices; RecalculateMeshNormals
        // then keeps the recomputed ones.
        authoredNormals.push_back(mesh.Normals().size() == mesh.Positions().size() ? CopyOf(mesh.Normals()) : std::vector<Vector3>());
        normalArray.reserve(mesh.Positions().size());
    }
    AdoptMeshData(undamaged, undamaged);

    // Both were built from the former vertices and are built anew when needed.
    octrees.clear();
    seamNormalGroups.clear();
    if (recalculateNormals && preserveAuthoredNormals && weldSeamNormals) BuildAllSeamNormalGroups();
}

void ZELK_Damage::AdoptMeshData(std::vector<OriginalMeshVerts> original, std::vector<OriginalMeshVerts> damaged) {
    originalMeshData = std::move(original);
    damagedMeshData = std::move(damaged);
    ++meshDataRevision;

    // No mesh is marked after the exchange though any may have changed, so the restriction to
    // marked ones is lifted as well.
    meshDirty.assign(originalMeshData.size(), false);
    pushDirtyOnly = false;
    originalBounds.assign(originalMeshData.size(), {});
    for (std::size_t i = 0; i < originalMeshData.size(); ++i)
        for (const Vector3& vertex : originalMeshData[i].meshVerts) originalBounds[i].Include(vertex);
}

// Dents

bool ZELK_Damage::SolverOwnsMeshes() {
    ZELK_DeformationSolver* const solver = CarController() ? CarController()->DeformationSolver() : nullptr;
    return solver && solver->ActiveAndEnabled() && solver->OwnsMeshes();
}

bool ZELK_Damage::DamageSkinnedMeshes(float impulse) {
    const float amount = impulse * deformationMultiplier * kDentDepth;
    bool dented = false;
    // The compound assignment does not stop at the first hit, so each skin gets its dent.
    for (const auto& skin : *skinnedVertexDamage)
        dented |= skin->Dent(contactPointWorld, contactNormalWorld, amount, deformationRadius, maximumDamage, recalculateNormals);
    return dented;
}

void ZELK_Damage::DamageMesh(float impulse) {
    ZELK_CarController& car = *CarController();
    if (originalMeshData.empty()) CheckMeshData();
    // An active solver that owns the meshes takes the blow instead, without kDentDepth in its
    // impulse.
    if (SolverOwnsMeshes())
        return car.DeformationSolver()->InjectImpact(contactPointWorld, contactNormalWorld, deformationMultiplier * impulse);
    // The negated comparison also turns away NaN, and Finite an infinite radius.
    if (!(deformationRadius > 0) || !Finite(deformationRadius)) return;

    constexpr float kRounding = 1.001f;  // the box must not turn away what the vertices would accept
    const float radiusSqr = deformationRadius * deformationRadius, depth = impulse * deformationMultiplier * kDentDepth;
    const Vector3 towardOrigin = -NormalizedOrZero(car.Host().PointToLocal(contactPointWorld));
    for (std::size_t i = 0; i < std::min(meshFilters.size(), originalMeshData.size()); ++i) {
        if (!MeshOf(meshFilters[i]) || !meshFilters[i]->Host().Active()) continue;
        const SceneObject& panel = meshFilters[i]->Host();
        const Vector3 point = panel.PointToLocal(contactPointWorld);
        // The box is a cheap first test and may only err toward letting a panel through: with a
        // radius of 0.5 the limit is 0.25025 instead of 0.25. The vertex test after it uses
        // undamaged positions, so a panel already pushed in is still hit by a second blow there.
        if (originalBounds[i].SquaredDistance(point) > radiusSqr * kRounding) continue;
        if (!ZELK_DentMath::AnyVertexInRadius(originalMeshData[i].meshVerts, point, radiusSqr)) continue;

        const bool alongNormal = deformationDirectionMode == DeformationDirectionMode::Corrected;
        const Vector3 direction = alongNormal ? panel.DirectionToLocal(contactNormalWorld) : towardOrigin;
        meshDirty[i] = true;
        ZELK_DentMath::Push(damagedMeshData[i].meshVerts, originalMeshData[i].meshVerts,
                            {.point = point, .push = direction * depth, .radius = deformationRadius, .limit = maximumDamage});
    }
}

void ZELK_Damage::UploadMesh(int meshIndex, bool normalsDue) {
    // Cleared even when the mesh is gone, or the mark would remain.
    meshDirty[meshIndex] = false;
    Mesh* const mesh = meshIndex < std::ssize(meshFilters) ? MeshOf(meshFilters[meshIndex]) : nullptr;
    if (!mesh) return;
    // Positions go in first, since normals and bounds are computed from them.
    mesh->SetPositions(damagedMeshData[meshIndex].meshVerts);
    if (recalculateNormals && normalsDue) RecalculateMeshNormals(*mesh, meshIndex);
    if (recalculateBounds) mesh->RecalculateBounds();
}

// Normals

void ZELK_Damage::RecalculateMeshNormals(Mesh& mesh, int meshIndex) {
    constexpr float kMinBlendRange = 0.0001f;  // m
    mesh.RecalculateNormals();
    if (!preserveAuthoredNormals || meshIndex < 0 || meshIndex >= std::ssize(authoredNormals)) return;

    const std::span<const Vector3> recomputed = mesh.Normals(), authored = authoredNormals[meshIndex];
    const std::span<const Vector3> undamaged = originalMeshData[meshIndex].meshVerts, damaged = damagedMeshData[meshIndex].meshVerts;
    // Leaves the freshly recomputed normals in place when the lists do not pair up vertex by
    // vertex.
    if (authored.size() != recomputed.size() || undamaged.size() != recomputed.size() || damaged.size() != recomputed.size()) return;

    // Works on a copy, in a buffer shared by the meshes, because the recomputed span is a view of
    // the normals that SetNormals replaces.
    normalArray.assign(recomputed.begin(), recomputed.end());
    if (weldSeamNormals) {
        // Built for all meshes at once, so the index below is valid from the first use on.
        if (seamNormalGroups.empty()) BuildAllSeamNormalGroups();
        ZELK_DentMath::WeldSeams(normalArray, seamNormalGroups[meshIndex]);
    }
    ZELK_DentMath::BlendNormals(normalArray, authored, damaged, undamaged, std::max(normalDeformBlendRange, kMinBlendRange));
    mesh.SetNormals(normalArray);
}

void ZELK_Damage::BuildAllSeamNormalGroups() {
    seamNormalGroups.resize(authoredNormals.size());
    for (std::size_t i = 0; i < authoredNormals.size(); ++i)
        seamNormalGroups[i] = ZELK_DentMath::BuildSeamNormalGroups(originalMeshData[i].meshVerts, authoredNormals[i]);
}

// The nearest vertex

Vector3 ZELK_Damage::NearestVertexRaw(const SceneObject& trans, const MeshVisual& mf, Vector3 worldPoint) {
    return ZELK_DentMath::NearestVertex(VerticesOf(mf), trans.PointToLocal(worldPoint));
}

std::future<Vector3> ZELK_Damage::NearestVertex(const SceneObject& trans, const MeshVisual& mf, Vector3 worldPoint) {
    if (!cancellationTokenSource->stop_possible()) *cancellationTokenSource = {};
    // The task gets its own copy of vertices and point, so dents made while it runs cannot reach
    // it.
    return Tasks::Start(cancellationTokenSource->get_token(), [vertices = CopyOf(VerticesOf(mf)), point = trans.PointToLocal(worldPoint)] {
        return ZELK_DentMath::NearestVertex(vertices, point);
    });
}

Vector3 ZELK_Damage::NearestVertexWithOctree(int meshIndex, Vector3 meshPoint) {
    if (meshIndex >= 0 && meshIndex < std::ssize(meshFilters)) {
        octrees.resize(meshFilters.size());
        std::shared_ptr<ZELK_Octree>& octree = octrees[meshIndex];
        // The tree is built on first use from the undamaged vertices, so its answer is an
        // undamaged position, unlike those of the two functions above, which search the mesh as it
        // is.
        if (!octree && MeshOf(meshFilters[meshIndex]) && meshIndex < std::ssize(originalMeshData)) {
            octree = std::make_shared<ZELK_Octree>(meshFilters[meshIndex]->mesh->bounds);
            for (const Vector3& vertex : originalMeshData[meshIndex].meshVerts) octree->Insert(vertex);
        }
        if (octree) return octree->FindNearestVertex(meshPoint);
    }
    Log::Warning("Invalid Octree or mesh index.");
    return {};
}
