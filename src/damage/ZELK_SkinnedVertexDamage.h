#pragma once

// Dents a body that blend shapes move. The dent goes into the base vertices of a copy of its mesh, so that the shapes go on working
// on top of it; which vertices are hit is decided on the body as it is shaped now.

#include <memory>
#include <string>
#include <vector>

#include "damage/ZELK_Damage.h"
#include "engine/render/Mesh.h"

class ZELK_SkinnedVertexDamage {
public:
    using SkinnedMeshState = ZELK_Damage::DamageData::SkinnedMeshState;

    static bool Suits(const engine::SkinVisual& skin);  // it has a readable mesh and no bones

    explicit ZELK_SkinnedVertexDamage(engine::SkinVisual* target);  // throws std::invalid_argument unless it suits
    ~ZELK_SkinnedVertexDamage() { Dispose(); }
    ZELK_SkinnedVertexDamage(const ZELK_SkinnedVertexDamage&) = delete;
    ZELK_SkinnedVertexDamage& operator=(const ZELK_SkinnedVertexDamage&) = delete;

    // In the world, in metres: pushes by `amount` at the point and by nothing at the radius. True: a vertex moved.
    bool Dent(engine::Vector3 point, engine::Vector3 normal, float amount, float radius, float limit, bool recalculateNormals);
    void Repair();
    void Dispose();  // the visual shows its authored mesh again

    SkinnedMeshState Capture(const engine::SceneObject& carRoot) const;
    bool Matches(const SkinnedMeshState& data, const engine::SceneObject& carRoot) const;
    void Restore(const SkinnedMeshState& data);  // one that matches

private:
    bool Shown() const;  // the visual exists, and shows the copy
    bool AnyShapeActive() const;
    float ShapeReach(int shape, float weight);  // m that it moves a vertex at most
    bool WithinReach(engine::Vector3 point, float radius);
    void ShowVertices();
    std::string RendererPath(const engine::SceneObject& carRoot) const;  // empty: not below it

    engine::Ref<engine::SkinVisual> renderer;
    std::shared_ptr<engine::Mesh> source, mesh;  // authored, and the copy
    engine::Mesh posedMesh;                      // scratch
    std::vector<engine::Vector3> originalVertices, originalNormals, vertices;
    engine::Bounds originalBounds;  // of the visual
    std::vector<float> shapeReach;  // m, by blend shape; empty until needed
};
