#include "content/shape/MeshBuilder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <unordered_map>
#include <utility>

#include "engine/render/Mesh.h"

using engine::Vector3;

namespace {

using Key = std::array<int, 3>;

struct Hash {
    template <std::size_t N>
    std::size_t operator()(const std::array<int, N>& key) const {
        std::size_t hash = 0;
        for (const int part : key) hash = (hash ^ std::size_t(part)) * 0x9E3779B97F4A7C15u, hash ^= hash >> 32;
        return hash;
    }
};

Key KeyOf(Vector3 v, float unit) {
    return {static_cast<int>(std::lround(v.x / unit)), static_cast<int>(std::lround(v.y / unit)),
            static_cast<int>(std::lround(v.z / unit))};
}

constexpr float kSamePlace = 1e-4f;  // m
constexpr float kSameNormal = 0.01f;

}

void content::MeshBuilder::Triangle(int part, Vector3 a, Vector3 b, Vector3 c) {
    const Key ka = KeyOf(a, kSamePlace), kb = KeyOf(b, kSamePlace), kc = KeyOf(c, kSamePlace);
    if (part >= 0 && ka != kb && kb != kc && kc != ka) faces.push_back({{a, b, c}, part});
}

void content::MeshBuilder::Quad(int part, Vector3 a, Vector3 b, Vector3 c, Vector3 d) {
    Triangle(part, a, b, c);
    Triangle(part, a, c, d);
}

void content::MeshBuilder::Grid(int columns, int rows, const Point& point, const PartOf& partOf) {
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            Quad(partOf(column, row), point(column, row), point(column, row + 1), point(column + 1, row + 1), point(column + 1, row));
}

void content::MeshBuilder::Box(int part, Vector3 center, Vector3 size, float bevel) {
    // Each face is shrunk by the bevel; strips along the edges and corners close the rest.
    const Vector3 half = size / 2.0f;
    const auto corner = [&](int x, int y, int z, int face) {
        Vector3 p = half - Vector3(bevel);
        p[face] = half[face];
        return center + p * Vector3(x, y, z);
    };
    for (int axis = 0; axis < 3; ++axis)
        for (const int side : {-1, 1}) {
            const auto at = [&](int u, int v) {
                int signs[3];
                signs[axis] = side;
                signs[(axis + 1) % 3] = u;
                signs[(axis + 2) % 3] = v * side;
                return corner(signs[0], signs[1], signs[2], axis);
            };
            Quad(part, at(-1, -1), at(1, -1), at(1, 1), at(-1, 1));
        }
    if (bevel <= 0) return;
    for (int axis = 0; axis < 3; ++axis) {
        const int first = (axis + 1) % 3, second = (axis + 2) % 3;
        for (const int u : {-1, 1})
            for (const int v : {-1, 1}) {
                const auto at = [&](int along, int face) {
                    int signs[3];
                    signs[axis] = -along * u * v;
                    signs[first] = u;
                    signs[second] = v;
                    return corner(signs[0], signs[1], signs[2], face);
                };
                Quad(part, at(-1, first), at(1, first), at(1, second), at(-1, second));
            }
    }
    for (const int x : {-1, 1})
        for (const int y : {-1, 1})
            for (const int z : {-1, 1}) {
                const bool even = x * y * z > 0;
                Triangle(part, corner(x, y, z, 0), corner(x, y, z, even ? 1 : 2), corner(x, y, z, even ? 2 : 1));
            }
}

void content::MeshBuilder::Pebble(int part, Vector3 center, Vector3 size, float roundness) {
    constexpr int kAround = 12, kRows = 6;
    constexpr float kHalfTurn = std::numbers::pi_v<float>;
    const auto power = [roundness](float base) { return std::copysign(std::pow(std::abs(base), roundness), base); };
    Grid(
        kAround, kRows,
        [&](int column, int row) {
            const float angle = 2 * kHalfTurn * (static_cast<float>(column % kAround) + 0.5f) / kAround,
                        up = kHalfTurn * (static_cast<float>(row) / kRows - 0.5f);
            const float wide = row % kRows ? power(std::cos(up)) : 0;
            return center + size / 2.0f * Vector3(wide * power(std::cos(angle)), power(std::sin(up)), wide * power(std::sin(angle)));
        },
        [part](int, int) { return part; });
}

void content::MeshBuilder::Add(const MeshBuilder& other) { faces.insert(faces.end(), other.faces.begin(), other.faces.end()); }

void content::MeshBuilder::Move(engine::Quaternion turn, Vector3 to) {
    for (Face& face : faces)
        for (Vector3& corner : face.corners) corner = turn * corner + to;
}

void content::MeshBuilder::Flip() {
    for (Face& face : faces) std::swap(face.corners[1], face.corners[2]);
}

void content::MeshBuilder::Mirror() {
    const std::size_t count = faces.size();
    for (std::size_t i = 0; i < count; ++i) {
        Face face = faces[i];
        for (Vector3& corner : face.corners) corner.x = -corner.x;
        std::swap(face.corners[1], face.corners[2]);
        faces.push_back(face);
    }
}

std::shared_ptr<engine::Mesh> content::MeshBuilder::Finish(float smoothUpTo) const {
    std::vector<Vector3> areas;  // normals as long as twice the area
    std::unordered_map<Key, std::vector<int>, Hash> facesAt;
    for (std::size_t i = 0; i < faces.size(); ++i) {
        const auto& [a, b, c] = faces[i].corners;
        areas.push_back(glm::cross(b - a, c - a));
        for (const Vector3& corner : faces[i].corners) facesAt[KeyOf(corner, kSamePlace)].push_back(static_cast<int>(i));
    }

    const float smooth = std::cos(glm::radians(smoothUpTo));
    std::vector<Vector3> positions, normals;
    std::vector<std::vector<std::uint32_t>> triangles;
    std::unordered_map<std::array<int, 6>, std::uint32_t, Hash> known;  // vertex by place and normal
    for (std::size_t i = 0; i < faces.size(); ++i) {
        const float size = glm::length(areas[i]);
        if (size <= 0) continue;
        const std::size_t part = std::size_t(faces[i].part);
        if (triangles.size() <= part) triangles.resize(part + 1);
        for (const Vector3& corner : faces[i].corners) {
            const Key place = KeyOf(corner, kSamePlace);
            Vector3 normal;
            for (const int other : facesAt[place])
                if (glm::dot(areas[i], areas[other]) >= smooth * size * glm::length(areas[other])) normal += areas[other];
            normal = glm::normalize(normal);
            const Key way = KeyOf(normal, kSameNormal);
            const auto [vertex, isNew] =
                known.try_emplace({place[0], place[1], place[2], way[0], way[1], way[2]}, std::uint32_t(positions.size()));
            if (isNew) {
                positions.push_back(corner);
                normals.push_back(normal);
            }
            triangles[part].push_back(vertex->second);
        }
    }

    auto mesh = std::make_shared<engine::Mesh>();
    mesh->SetPositions(positions);
    mesh->SetNormals(normals);
    for (std::size_t part = 0; part < triangles.size(); ++part) mesh->SetTriangles(triangles[part], static_cast<int>(part));
    mesh->RecalculateBounds();
    return mesh;
}
