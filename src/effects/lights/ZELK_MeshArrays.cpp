/*
 * Gathers vertices and triangles in plain arrays. Position, normal and colour are appended
 * together, so one index fits all three, and triangles refer to vertices by that index.
 */
#include "effects/lights/ZELK_MeshArrays.h"

using namespace engine;

void ZELK_MeshArrays::AddVertex(Vector3 position, Vector3 normal, float alpha) {
    vertices.push_back(position);
    normals.push_back(normal);
    colors.emplace_back(1, 1, 1, alpha);
}

void ZELK_MeshArrays::AddTriangle(int a, int b, int c) {
    for (const int vertex : {a, b, c}) triangles.push_back(static_cast<std::uint32_t>(vertex));
}

ZELK_MeshArrays ZELK_MeshArrays::Grid(float width, float length, int segments, const std::function<float(Vector2)>& alphaAt) {
    // A negative width or length is taken as zero and gives a flat, empty shape.
    const Vector2 size = glm::max(Vector2(width, length), 0.0f);
    const int side = segments + 1;
    ZELK_MeshArrays grid;
    for (int row = 0; row < side; ++row)
        for (int column = 0; column < side; ++column) {
            // Segments must be above zero, as they divide here.
            const Vector2 share = Vector2(column, row) / static_cast<float>(segments) - 0.5f;
            grid.AddVertex({size.x * share.x, 0, size.y * share.y}, kUp, alphaAt(share));
            // The last row and column only close the cells before them.
            if (row == segments || column == segments) continue;
            const int vertex = row * side + column;
            // With 2 segments a row has 3 vertices, so cell 0 gives 0, 3, 1 and 1, 3, 4.
            grid.AddTriangle(vertex, vertex + side, vertex + 1);
            grid.AddTriangle(vertex + 1, vertex + side, vertex + side + 1);
        }
    return grid;
}
