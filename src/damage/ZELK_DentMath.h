#pragma once

// Dents without a soft body, and the normals of a dented mesh. All in the frame of the mesh.

#include <span>
#include <vector>

#include "engine/math/Vector.h"

struct ZELK_Dent {
    engine::Vector3 point;  // m, its middle
    engine::Vector3 push;   // m that a vertex in the middle moves
    float radius = 0;       // m at which the push has fallen to nothing, linearly
    float limit = 0;        // m that a vertex can be from its undamaged place; 0: no limit
};

struct ZELK_DentMath {
    static constexpr float SEAM_NORMAL_AGREEMENT = 0.999f;  // cosine; two normals that agree so far belong to one smooth surface

    static bool AnyVertexInRadius(std::span<const engine::Vector3> vertices, engine::Vector3 point, float radiusSqr);
    static engine::Vector3 NearestVertex(std::span<const engine::Vector3> vertices,
                                         engine::Vector3 point);  // the first of equals, else zero
    static void Push(std::span<engine::Vector3> vertices, std::span<const engine::Vector3> undamaged, const ZELK_Dent& dent);

    // A mesh repeats a vertex where materials meet. Those that share a place and a normal form a group; a hard edge forms none.
    static std::vector<std::vector<int>> BuildSeamNormalGroups(std::span<const engine::Vector3> verts,
                                                               std::span<const engine::Vector3> normals);
    static void WeldSeams(std::span<engine::Vector3> normals, std::span<const std::vector<int>> groups);

    // Turns recomputed normals back toward the authored ones: wholly where nothing moved, not at all from `range` metres on.
    static void BlendNormals(std::span<engine::Vector3> normals, std::span<const engine::Vector3> authored,
                             std::span<const engine::Vector3> vertices, std::span<const engine::Vector3> undamaged, float range);
    static engine::Vector3 BlendNormal(engine::Vector3 authored, engine::Vector3 recomputed, engine::Vector3 position,
                                       engine::Vector3 undamaged, float rangeSqr, float inverseRange);

    // Spherical interpolation without trigonometry. Only for unit vectors less than 32 degrees apart.
    static bool TrySlerpNormalSeries(engine::Vector3 from, engine::Vector3 to, double t, engine::Vector3& result);
};
