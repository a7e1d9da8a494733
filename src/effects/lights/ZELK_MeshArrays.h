#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "engine/math/Vector.h"

// The shape of a beam, a pool of light or a shadow: white, and fading by the alpha of its vertices.
struct ZELK_MeshArrays {
    std::vector<engine::Vector3> vertices, normals;
    std::vector<engine::Color> colors;
    std::vector<std::uint32_t> triangles;

    void AddVertex(engine::Vector3 position, engine::Vector3 normal, float alpha);
    void AddTriangle(int a, int b, int c);

    // A level square grid about the origin, row by row along z. Alpha is asked at -0.5..0.5 across and along.
    static ZELK_MeshArrays Grid(float width, float length, int segments, const std::function<float(engine::Vector2)>& alphaAt);
};
