#include "content/shape/WheelMesh.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "content/shape/MeshBuilder.h"
#include "engine/math/Rotation.h"
#include "engine/render/Mesh.h"

using engine::Vector2;
using engine::Vector3;

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr float kSmooth = 32;  // degrees
constexpr int kSteps = 36;

// Turns a line of (x, radius) about the axle. It is seen from the side to which its left looks when it runs outward.
void Lathe(content::MeshBuilder& mesh, int part, const std::vector<Vector2>& line, int steps) {
    const auto point = [&](int column, int row) {
        const float angle = kTurn * static_cast<float>(column % steps) / static_cast<float>(steps);
        return Vector3(line[row].x, line[row].y * std::cos(angle), line[row].y * std::sin(angle));
    };
    mesh.Grid(steps, static_cast<int>(line.size()) - 1, point, [part](int, int) { return part; });
}

// Within a rim of that radius, whose edge lies at x = face.
void AddSpokes(content::MeshBuilder& mesh, const content::WheelShape& shape, float rim, float face) {
    using content::kRim;
    Lathe(mesh, kRim, {{0.01f, rim * 0.43f}, {0.012f, rim * 0.72f}}, 24);  // brake disc

    const float hub = face - shape.dish;
    Lathe(mesh, kRim, {{hub + 0.012f, 0}, {hub + 0.01f, rim * 0.17f}, {hub - 0.02f, rim * 0.26f}}, 14);

    // Each spoke parts into two on its way out. They lean away from each other, so that one takes the light.
    for (int branch = 0; branch < 2 * shape.spokes; ++branch) {
        const float middle = kTurn * (static_cast<float>(branch / 2) + 0.5f) / static_cast<float>(shape.spokes);
        const auto at = [&](float x, float radius, float aside) {
            return Vector3(x, radius * std::cos(middle) - aside * std::sin(middle), radius * std::sin(middle) + aside * std::cos(middle));
        };
        constexpr float kThick = 0.035f, kLean = 0.01f;  // m
        const float nave = rim * 0.15f, outer = rim - 0.012f, edge = face - 0.006f,
                    scale = rim / std::sqrt(static_cast<float>(shape.spokes));
        const float side = branch % 2 ? 1 : -1, root = side * scale * 0.13f, end = side * scale * 0.42f, half = scale * 0.14f;
        const float left = side > 0 ? kLean : 0, right = kLean - left;
        const Vector3 a = at(hub + left, nave, root - half), b = at(edge + left, outer, end - half),
                      c = at(edge + right, outer, end + half), d = at(hub + right, nave, root + half), back(kThick, 0, 0);
        mesh.Quad(kRim, a, b, c, d);
        mesh.Quad(kRim, a - back, b - back, b, a);
        mesh.Quad(kRim, d, c, c - back, d - back);
    }
}

// The same in sheet steel: a dished disc with hand holes, and nuts round the hub.
void AddPressedDisc(content::MeshBuilder& mesh, float rim, float face) {
    using namespace content;
    constexpr int kHoles = 8, kSides = 24;
    const float flange = face - 0.02f;
    Lathe(mesh, kBrake, {{face + 0.004f, 0}, {face, 0.2f * rim}, {flange, 0.25f * rim}}, kSides / 2);
    Lathe(mesh, kRim, {{flange, 0.2f * rim}, {flange, 0.78f * rim}, {flange - 0.035f, rim - 0.02f}}, kSides);
    for (int i = 0; i < kHoles; ++i) {
        MeshBuilder hole, nut;
        Lathe(hole, kBrake, {{0, 0}, {0, 0.1f * rim}}, 8);
        Lathe(nut, kBrake, {{0.014f, 0}, {0, 0.045f * rim}}, 5);
        const Vector3 out = engine::TurnAbout(engine::kRight, 360.0f * static_cast<float>(i) / kHoles) * engine::kUp * rim;
        hole.Move({}, engine::kRight * (flange + 0.002f) + 0.63f * out);
        nut.Move({}, engine::kRight * flange + 0.37f * out);
        mesh.Add(hole);
        mesh.Add(nut);
    }
}

// The inner one of a pair needs no rim: nobody sees it.
content::MeshBuilder OneWheel(const content::WheelShape& shape, bool inner = false) {
    using namespace content;
    const float R = shape.radius, half = shape.width / 2, rim = R * shape.rim, face = half - 0.018f;
    MeshBuilder mesh;

    // Tyre: from the outer bead over the tread to the inner one.
    Lathe(mesh, kTyre,
          {{half - 0.012f, rim - 0.004f},
           {half, rim + 0.2f * (R - rim)},
           {half + 0.004f, rim + 0.5f * (R - rim)},
           {half - 0.006f, R - 0.022f},
           {half - 0.028f, R - 0.003f},
           {0, R},
           {-half + 0.028f, R - 0.003f},
           {-half + 0.006f, R - 0.022f},
           {-half, rim + 0.4f * (R - rim)},
           {-half + 0.012f, rim}},
          kSteps);

    // Rim: a dark disc that closes the far end, seen from both sides, the barrel before it, and a bright edge.
    Lathe(mesh, kBrake, {{-half * 0.5f, 0}, {-half * 0.5f, rim - 0.03f}}, kSteps);
    Lathe(mesh, kBrake, {{-half + 0.012f, rim}, {-half * 0.5f - 0.005f, 0}}, kSteps);
    if (inner) return mesh;
    Lathe(mesh, kBrake, {{-half * 0.5f, rim - 0.03f}, {face - 0.03f, rim - 0.022f}}, kSteps);
    Lathe(mesh, kRim, {{face - 0.03f, rim - 0.022f}, {face, rim - 0.016f}, {face + 0.006f, rim - 0.004f}, {face + 0.004f, rim + 0.002f}},
          kSteps);
    if (shape.spokes > 0) AddSpokes(mesh, shape, rim, face);
    else AddPressedDisc(mesh, rim, face);
    return mesh;
}

content::MeshBuilder TwinWheel(content::WheelShape shape) {
    shape.width = std::min(shape.width, 0.46f * shape.radius);  // so that a gap stays between them
    content::MeshBuilder pair;
    for (const float side : {-1.0f, 1.0f}) {
        content::MeshBuilder one = OneWheel(shape, side < 0);
        one.Move({}, {side * shape.radius / 4, 0, 0});
        pair.Add(one);
    }
    return pair;
}

// As seen along the axle. That leaves no seam, which would show as a crease once a flattened tyre gets new normals.
void MapFromTheSide(engine::Mesh& mesh, float radius) {
    std::vector<Vector2> uvs;
    for (const Vector3& position : mesh.Positions()) uvs.push_back(0.5f + Vector2(position.z, position.y) / (2 * radius));
    mesh.SetUvs(uvs);
    mesh.RecalculateTangents();
}

}

std::shared_ptr<engine::Mesh> content::BuildWheelMesh(const WheelShape& shape) {
    const auto mesh = (shape.twin ? TwinWheel(shape) : OneWheel(shape)).Finish(kSmooth);
    mesh->name = "Wheel";
    MapFromTheSide(*mesh, shape.radius);
    return mesh;
}
