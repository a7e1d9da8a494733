#include "engine/render/Billboards.h"

namespace engine {

void Billboards::Clear() {
    positions.clear();
    colors.clear();
}

void Billboards::Add(Vector3 center, Vector3 across, Vector3 along, Color color) {
    positions.insert(positions.end(), {center - across - along, center - across + along, center + across + along, center + across - along});
    colors.insert(colors.end(), 4, color);
}

Mesh* Billboards::Finish() {
    if (positions.empty()) return nullptr;

    // Corners and texture coordinates are those of the largest number so far; squares that nobody added have no size.
    if (mesh.Uvs().size() < positions.size()) {
        std::vector<Vector2> uvs;
        std::vector<std::uint32_t> corners;
        for (std::uint32_t first = 0; first < positions.size(); first += 4) {
            uvs.insert(uvs.end(), {{0, 0}, {0, 1}, {1, 1}, {1, 0}});
            for (const std::uint32_t corner : {0, 1, 2, 0, 2, 3}) corners.push_back(first + corner);
        }
        mesh.SetUvs(uvs);
        mesh.SetTriangles(corners);
    }
    positions.resize(mesh.Uvs().size());
    colors.resize(mesh.Uvs().size());
    mesh.SetPositions(positions);
    mesh.SetColors(colors);
    return &mesh;
}

}
