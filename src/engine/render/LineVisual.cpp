#include "engine/render/LineVisual.h"

#include "engine/render/View.h"

namespace engine {

Bounds LineVisual::LocalBounds() const {
    Bounds bounds;
    for (const Vector3& point : points) bounds.Include(point);
    if (!points.empty()) bounds.Grow(width / 2);
    return bounds;
}

Matrix4 LineVisual::BoundsToWorld() const { return inWorld && !points.empty() ? Matrix4(1) : Host().LocalToWorld(); }

Mesh* LineVisual::Shape(const View& view, Matrix4& toEye) {
    toEye = Matrix4(1);
    const std::size_t count = points.size();
    if (count < 2) return nullptr;

    edges->resize(2 * count);
    const Matrix4 pointToEye = view.FromEye(BoundsToWorld());
    const auto fromEye = [&](std::size_t i) { return Vector3(pointToEye * Vector4(points[i], 1)); };
    for (std::size_t i = 0; i < count; ++i) {
        const Vector3 point = fromEye(i), along = fromEye(std::min(i + 1, count - 1)) - fromEye(i ? i - 1 : 0);
        const Vector3 side = NormalizedOrZero(glm::cross(along, point)) * (width / 2);
        (*edges)[2 * i] = point - side;
        (*edges)[2 * i + 1] = point + side;
    }
    strip->SetPositions(*edges);

    if (strip->Triangles().size() != 6 * (count - 1)) {
        std::vector<std::uint32_t> corners;
        std::vector<Vector2> uvs;
        for (std::uint32_t i = 0; i < count; ++i) {
            uvs.insert(uvs.end(), {{0, i}, {1, i}});
            if (i + 1 < count)
                for (const std::uint32_t corner : {0, 2, 1, 1, 2, 3}) corners.push_back(2 * i + corner);
        }
        strip->SetTriangles(corners);
        strip->SetUvs(uvs);
    }
    return &*strip;
}

}
