#pragma once

// A point octree over the vertices of one mesh, for nearest-neighbour queries by branch and bound. All in the frame of the mesh.

#include <vector>

#include "engine/math/Bounds.h"

struct ZELK_OctreeNode {
    engine::Bounds bounds;
    std::vector<engine::Vector3> vertices;  // of a leaf
    std::vector<ZELK_OctreeNode> children;  // none or eight; bits 0, 1 and 2 of the index choose the upper half in x, y and z

    bool IsLeaf() const { return children.empty(); }
};

class ZELK_Octree {
public:
    ZELK_OctreeNode root;
    int maxDepth = 20;              // a leaf this deep is never split
    int maxVerticesPerNode = 5000;  // a leaf with more is split

    explicit ZELK_Octree(const engine::Bounds& meshBounds) : root{.bounds = meshBounds} {}

    void Insert(engine::Vector3 vertex) { Insert(root, vertex, 0); }  // also outside the bounds
    engine::Vector3 FindNearestVertex(engine::Vector3 point) const;   // zero in an empty tree

private:
    void Insert(ZELK_OctreeNode& node, engine::Vector3 vertex, int depth);
    static void Subdivide(ZELK_OctreeNode& node);
};
