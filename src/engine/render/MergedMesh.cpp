#include "engine/render/MergedMesh.h"

#include <algorithm>
#include <cassert>

namespace engine {

MergedMesh::Key::Key(const Part& part)
    : serial(part.mesh->serial->number),
      triangleWrites(part.mesh->triangleWrites.count),
      extraWrites(part.mesh->extraWrites.count),
      vertexCount(part.mesh->positions.size()),
      submesh(part.submesh),
      submeshCount(part.submeshCount),
      level(part.level) {}

// What a kernel did to the vertices would be missing. Where a coarse level will do, it is too little to be seen.
bool MergedMesh::CanHold(const Mesh& mesh, int level) { return !*mesh.computed || level > 0; }

bool MergedMesh::Holds(std::span<const Part> parts) const {
    return std::ranges::equal(parts, copies, [](const Part& part, const Copy& copy) { return Key(part) == copy.key; });
}

Mesh& MergedMesh::Show(std::span<const Part> parts) {
    if (!Holds(parts)) Merge(parts);
    for (std::size_t i = 0; i < parts.size(); ++i)
        if (copies[i].vertexWrites != parts[i].mesh->vertexWrites.count) CopyVertices(*parts[i].mesh, copies[i]);
    return mesh;
}

void MergedMesh::Merge(std::span<const Part> parts) {
    copies.clear();
    sources.clear();
    mesh.parts.clear();
    mesh.uvs.clear();
    mesh.colors.clear();
    mesh.triangles.resize(1);
    mesh.triangles.front().clear();
    for (const Part& part : parts) Append(part);
    ++mesh.extraWrites;
    ++mesh.triangleWrites;
}

// With the vertices that its triangles use. An array that does not fit the positions counts as absent.
void MergedMesh::Append(const Part& part) {
    constexpr std::uint32_t kUnused = ~0u;
    static std::vector<std::uint32_t> placeOf;
    const Mesh& from = *part.mesh;
    const std::size_t count = from.positions.size(), begin = sources.size();
    placeOf.assign(count, kUnused);
    for (int submesh = part.submesh; submesh < part.submesh + part.submeshCount; ++submesh) {
        const std::span<const std::uint32_t> indices = from.Triangles(submesh, part.level);
        for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
            if (std::max({indices[i], indices[i + 1], indices[i + 2]}) >= count) continue;
            for (const std::uint32_t vertex : indices.subspan(i, 3)) {
                if (placeOf[vertex] == kUnused) {
                    placeOf[vertex] = static_cast<std::uint32_t>(sources.size());
                    sources.push_back(vertex);
                }
                mesh.triangles.front().push_back(placeOf[vertex]);
            }
        }
    }

    const std::size_t end = sources.size();
    for (std::size_t i = begin; i < end; ++i) {
        mesh.uvs.push_back(from.uvs.size() == count ? from.uvs[sources[i]] : Vector2{0});
        mesh.colors.push_back(from.colors.size() == count ? from.colors[sources[i]] : Color{1});
    }
    mesh.parts.resize(end, static_cast<std::uint8_t>(copies.size()));
    copies.push_back({Key(part), begin, end});
    CopyVertices(from, copies.back());
}

void MergedMesh::CopyVertices(const Mesh& from, Copy& copy) {
    assert(from.positions.size() == copy.key.vertexCount && copy.end <= sources.size());  // else a merge was due
    const auto gather = [&]<class T>(std::vector<T>& to, const std::vector<T>& values, T absent) {
        const bool present = values.size() == from.positions.size();
        to.resize(sources.size());
        for (std::size_t i = copy.begin; i < copy.end; ++i) to[i] = present ? values[sources[i]] : absent;
    };
    gather(mesh.positions, from.positions, Vector3{0});
    gather(mesh.normals, from.normals, kUp);
    gather(mesh.tangents, from.tangents, Vector4(kRight, 1));
    copy.vertexWrites = from.vertexWrites.count;
    ++mesh.vertexWrites;
}

}
