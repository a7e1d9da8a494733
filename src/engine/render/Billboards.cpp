#include "engine/render/Billboards.h"

namespace engine {

void Billboards::Clear() {
    positions.clear();
    normals.clear();
    tangents.clear();
    colors.clear();
}

void Billboards::Add(const Billboard& billboard) {
    const auto& [center, across, along, color, ground] = billboard;
    for (const Vector3& corner : {center - across - along, center - across + along, center + across + along, center + across - along}) {
        positions.push_back(corner);
        normals.push_back(along);
        tangents.emplace_back(across, HeightAbove(ground, corner));
        colors.push_back(color);
    }
}

Mesh* Billboards::Finish() {
    if (positions.empty()) return nullptr;
    for (auto first = static_cast<std::uint32_t>(uvs.size()); first < positions.size(); first += 4) {
        uvs.insert(uvs.end(), {{0, 0}, {0, 1}, {1, 1}, {1, 0}});
        for (const std::uint32_t corner : {0, 1, 2, 0, 2, 3}) indices.push_back(first + corner);
    }
    mesh.SetPositions(positions);
    mesh.SetNormals(normals);
    mesh.SetTangents(tangents);
    mesh.SetColors(colors);
    mesh.SetUvs({uvs.data(), positions.size()});
    mesh.SetTriangles({indices.data(), positions.size() / 4 * 6});
    return &mesh;
}

}
