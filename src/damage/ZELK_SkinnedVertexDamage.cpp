/*
 * Gives a visual its own copy of its mesh and moves the base vertices of that copy where a hit
 * lands. Dent picks the vertices by their posed place in the world but writes to the unposed ones,
 * then ShowVertices passes them on to the mesh and widens the visual's box. The authored vertices,
 * normals and box are kept for Repair, for the dent limit and for recognising a saved state. Once
 * the visual shows another mesh, Dent and Repair do nothing and Matches refuses.
 */
#include "damage/ZELK_SkinnedVertexDamage.h"

#include <algorithm>
#include <stdexcept>

#include "engine/core/Strings.h"
#include "engine/render/SkinVisual.h"

using namespace engine;

namespace {

bool Readable(const SkinVisual& skin) { return skin.mesh && skin.mesh->readable; }

bool AllFinite(std::span<const Vector3> values) {
    return std::ranges::all_of(values, [](const Vector3& value) { return Finite(value); });
}

float LongestOffset(const BlendShape& shape) {
    float longest = 0;
    for (const BlendShape::Frame& frame : shape.frames)
        for (const Vector3& offset : frame.offsets) longest = std::max(longest, glm::length(offset));
    return longest;
}

}

bool ZELK_SkinnedVertexDamage::Suits(const SkinVisual& skin) {
    return Readable(skin) && skin.bones.empty() && skin.mesh->bindPoses.empty();
}

ZELK_SkinnedVertexDamage::ZELK_SkinnedVertexDamage(SkinVisual* target) : renderer(target) {
    if (!target || !Readable(*target)) throw std::invalid_argument("target: A readable skinned mesh is required.");
    if (!Suits(*target)) throw std::invalid_argument("target: The vertex-damage pilot supports meshes without bones.");

    source = target->mesh;
    originalVertices.assign(source->Positions().begin(), source->Positions().end());
    originalNormals.assign(source->Normals().begin(), source->Normals().end());
    originalBounds = target->localBounds;
    vertices = originalVertices;

    mesh = std::make_shared<Mesh>(*source);
    mesh->name += " (Runtime Vertex Damage)";
    mesh->RecalculateBounds();
    target->mesh = mesh;
}

// A mesh that something else has put on the visual since is left alone. Dropping the copy makes
// Shown false, so a second call changes nothing.
void ZELK_SkinnedVertexDamage::Dispose() {
    if (Shown()) {
        renderer->mesh = source;
        renderer->localBounds = originalBounds;
    }
    mesh.reset();
}

bool ZELK_SkinnedVertexDamage::Shown() const { return mesh && renderer && renderer->mesh == mesh; }

// Dents

bool ZELK_SkinnedVertexDamage::Dent(Vector3 point, Vector3 normal, float amount, float radius, float limit, bool recalculateNormals) {
    constexpr float kMinNormalSqr = 1e-6f, kMinMoveSqr = 1e-12f;
    if (!Shown() || !renderer->ActiveAndEnabled()) return false;
    if (!Finite(point) || !Finite(normal) || !Finite(amount) || !Finite(radius) || !Finite(limit)) return false;
    if (radius <= 0 || amount <= 0 || glm::dot(normal, normal) < kMinNormalSqr || !WithinReach(point, radius)) return false;

    const bool shaped = AnyShapeActive();
    if (shaped) renderer->Bake(posedMesh);
    const std::span<const Vector3> posed = shaped ? posedMesh.Positions() : vertices;
    // The loop pairs posed and base vertices by index, so both lists must be equally long.
    if (posed.size() != vertices.size()) return false;

    const SceneObject& body = renderer->Host();
    const Vector3 push = body.VectorToLocal(glm::normalize(normal) * amount);
    bool moved = false;
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        const float distance = glm::distance(body.PointToWorld(posed[i]), point);
        if (distance >= radius) continue;
        // The push fades linearly: with a radius of 0.5 m, a vertex 0.1 m from the point takes 0.8
        // of it.
        Vector3 dented = vertices[i] + push * (1 - distance / radius);
        const Vector3 offset = body.VectorToWorld(dented - originalVertices[i]);
        // The limit is measured in the world from the authored vertex, so repeated hits cannot add
        // up beyond it, and a scaled body is still held to metres. A limit of 0 or less means
        // none.
        if (limit > 0 && glm::length(offset) > limit) dented = originalVertices[i] + body.VectorToLocal(glm::normalize(offset) * limit);
        if (SquaredDistance(dented, vertices[i]) < kMinMoveSqr) continue;
        vertices[i] = dented;
        moved = true;
    }
    if (!moved) return false;
    ShowVertices();
    if (recalculateNormals) mesh->RecalculateNormals();
    return true;
}

bool ZELK_SkinnedVertexDamage::AnyShapeActive() const {
    for (int shape = 0; shape < std::ssize(mesh->shapes); ++shape)
        if (renderer->ShapeWeight(shape) != 0) return true;
    return false;
}

// Beyond its frames a shape is extrapolated, and nothing is known of it.
float ZELK_SkinnedVertexDamage::ShapeReach(int shape, float weight) {
    if (shapeReach.empty())
        for (const BlendShape& each : mesh->shapes) shapeReach.push_back(LongestOffset(each));
    const std::vector<BlendShape::Frame>& frames = mesh->shapes[shape].frames;
    // Between its frames a shape blends their offsets, so no vertex moves farther than the longest
    // of them.
    return weight < 0 || frames.empty() || weight > frames.back().weight ? kNoLimit : shapeReach[shape];
}

// Spares a far hit the baking: however the shapes move the body, it stays in this box.
bool ZELK_SkinnedVertexDamage::WithinReach(Vector3 point, float radius) {
    float reach = 0;
    // Shapes can add up, so their reaches do too: active ones of 0.1 and 0.05 grow the box by
    // 0.15.
    for (int shape = 0; shape < std::ssize(mesh->shapes); ++shape)
        if (const float weight = renderer->ShapeWeight(shape); weight != 0) reach += ShapeReach(shape, weight);
    if (reach == kNoLimit) return true;

    Bounds box = mesh->bounds;
    box.Grow(reach);
    return box.Transformed(renderer->Host().LocalToWorld()).SquaredDistance(point) < radius * radius;
}

void ZELK_SkinnedVertexDamage::ShowVertices() {
    mesh->SetPositions(vertices);
    mesh->RecalculateBounds();
    // Starts from the authored box each time, so that a dent can widen it but not shrink it.
    renderer->localBounds = originalBounds;
    renderer->localBounds.Include(mesh->bounds);
}

void ZELK_SkinnedVertexDamage::Repair() {
    if (!Shown()) return;
    vertices = originalVertices;
    ShowVertices();
    mesh->SetNormals(originalNormals);
    // ShowVertices has just joined the authored box with that of the mesh; the exact one is put
    // back.
    renderer->localBounds = originalBounds;
}

// Saving

std::string ZELK_SkinnedVertexDamage::RendererPath(const SceneObject& carRoot) const {
    if (!renderer || !renderer->Host().Inside(carRoot)) return {};
    std::string path = ".";
    // Climbs from the visual to the root, putting each step in front, so the path reads downwards:
    // "/2:4:Body/0:5:Shell." is child 0, Shell, of child 2, Body. The length before each name
    // keeps a slash or colon within it from being taken for a separator.
    for (const SceneObject* object = &renderer->Host(); object != &carRoot; object = object->Parent())
        path.insert(0, "/" + std::to_string(object->SiblingIndex()) + ":" + std::to_string(Utf16Length(object->name)) + ":" + object->name);
    return path;
}

ZELK_SkinnedVertexDamage::SkinnedMeshState ZELK_SkinnedVertexDamage::Capture(const SceneObject& carRoot) const {
    SkinnedMeshState state{RendererPath(carRoot), originalVertices, vertices};
    if (mesh) state.normals.assign(mesh->Normals().begin(), mesh->Normals().end());
    return state;
}

bool ZELK_SkinnedVertexDamage::Matches(const SkinnedMeshState& data, const SceneObject& carRoot) const {
    // An empty path means that the visual is not below the root, so two empty ones must not count
    // as equal.
    if (!Shown() || data.rendererPath.empty() || data.rendererPath != RendererPath(carRoot)) return false;
    if (data.vertices.size() != vertices.size() || (!data.normals.empty() && data.normals.size() != vertices.size())) return false;
    // The authored vertices have to be exactly equal, so a state saved from a mesh that was
    // changed since is refused. The finite checks keep a damaged save from reaching the mesh.
    return data.originalVertices == originalVertices && AllFinite(data.originalVertices) && AllFinite(data.vertices) &&
           AllFinite(data.normals);
}

void ZELK_SkinnedVertexDamage::Restore(const SkinnedMeshState& data) {
    vertices = data.vertices;
    ShowVertices();
    mesh->SetNormals(data.normals);
}
