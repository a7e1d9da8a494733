/*
 * Turns the collected corners into a mesh, and leaves the collection as it was.
 */
#include "content/scenery/ColoredMesh.h"

#include "engine/render/Mesh.h"

std::shared_ptr<engine::Mesh> content::ColoredMesh::Finish() const {
    auto mesh = std::make_shared<engine::Mesh>();
    mesh->SetPositions(positions);
    mesh->SetNormals(normals);
    mesh->SetColors(colors);
    if (!uvs.empty()) {
        std::vector<engine::Vector2> all = uvs;
        // Corners without a uv get a filler, so that there is one for each position.
        all.resize(positions.size());
        mesh->SetUvs(all);
    }
    mesh->SetTriangles(triangles);
    mesh->RecalculateBounds();
    return mesh;
}
