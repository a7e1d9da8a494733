#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/physics/geometry/TriangleTree.h"

class btCollisionShape;

namespace engine {

class Mesh;
struct TerrainData;

// The triangles of a mesh at one scale, ready for queries and for the solver. All colliders that look alike share one.
class MeshSurface {
public:
    static std::shared_ptr<const MeshSurface> Of(const std::shared_ptr<Mesh>& mesh, Vector3 scale, bool convex);
    static std::shared_ptr<const MeshSurface> Of(const std::shared_ptr<TerrainData>& terrain, Vector3 scale);

    MeshSurface(std::vector<Vector3> vertices, std::vector<std::uint32_t> indices, bool convex);
    ~MeshSurface();

    const TriangleTree& Triangles() const { return tree; }
    btCollisionShape* ForSolver(bool asHull) const;  // made when first asked for; none without triangles

private:
    struct Solids;

    std::vector<Vector3> vertices;
    std::vector<std::uint32_t> indices;  // three per triangle
    bool convex;
    TriangleTree tree;
    std::unique_ptr<Solids> solids;
};

}
