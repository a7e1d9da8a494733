/*
 * Sorts vertices into boxes that split into eight when overfull, and looks for the one nearest to
 * a point by passing over each box that is no closer than the best vertex so far.
 */
#include "damage/ZELK_Octree.h"

#include <algorithm>
#include <utility>

using namespace engine;

namespace {

struct Nearest {
    Vector3 vertex;
    float distanceSqr = kNoLimit;
};

void Search(const ZELK_OctreeNode& node, Vector3 point, Nearest& best) {
    for (const ZELK_OctreeNode& child : node.children)
        if (child.bounds.SquaredDistance(point) < best.distanceSqr) Search(child, point, best);
    for (const Vector3& vertex : node.vertices)
        if (const float distanceSqr = SquaredDistance(vertex, point); distanceSqr < best.distanceSqr) best = {vertex, distanceSqr};
}

}

Vector3 ZELK_Octree::FindNearestVertex(Vector3 point) const {
    Nearest best;
    Search(root, point, best);
    return best.vertex;
}

void ZELK_Octree::Insert(ZELK_OctreeNode& node, Vector3 vertex, int depth) {
    if (!node.IsLeaf()) {
        // The first child that holds the vertex is also the first of the nearest.
        const auto distanceSqr = [&](const ZELK_OctreeNode& child) { return child.bounds.SquaredDistance(vertex); };
        return Insert(*std::ranges::min_element(node.children, {}, distanceSqr), vertex, depth + 1);
    }
    node.vertices.push_back(vertex);
    if (std::ssize(node.vertices) <= maxVerticesPerNode || depth >= maxDepth) return;
    Subdivide(node);
    // The node has children by now, so each held vertex moves one level down. Equal vertices land
    // in the same child each time, and only maxDepth stops their splitting.
    for (const Vector3& held : std::exchange(node.vertices, {})) Insert(node, held, depth);
}

void ZELK_Octree::Subdivide(ZELK_OctreeNode& node) {
    const Vector3 quarter = node.bounds.Half() / 2.0f;
    for (int i = 0; i < 8; ++i) {
        // Index 5 has bits 0 and 2 set: upper half in x and z, lower in y.
        const Vector3 side(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1);
        node.children.push_back({.bounds = {node.bounds.Center() + side * quarter, quarter}});
    }
}
