/*
 * Builds a textured tube mesh along a line's points. Draw converts the points to the visual's
 * frame, drops near-duplicates, puts a ring of vertices at each remaining point and uploads the
 * result. The triangle list is rebuilt only when the number of rings changes. The constructor
 * gives the visual a mesh of its own, which Release takes away again; after that, Draw and Hide do
 * nothing.
 */
#include "challenges/winch_recovery/RecoveryCableTube.h"

#include <array>
#include <numbers>

#include "engine/math/Rotation.h"
#include "engine/render/LineVisual.h"
#include "engine/render/MeshVisual.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::WinchRecovery {

namespace {

const auto Circle = [] {
    constexpr int kSides = RecoveryCableTube::Sides;
    std::array<Vector2, RecoveryCableTube::RingVertices> circle;
    for (int i = 0; i <= kSides; ++i) {
        // The remainder gives the thirteenth vertex angle 0 again, so it matches the first exactly
        // and rounding can't open the seam.
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i % kSides) / kSides;
        circle[i] = {std::cos(angle), std::sin(angle)};
    }
    return circle;
}();

}

RecoveryCableTube::RecoveryCableTube(MeshVisual& visual) : visual(&visual), mesh(std::make_shared<Mesh>()) {
    mesh->name = "Recovery Winch Cable";
    visual.mesh = mesh;
}

void RecoveryCableTube::Hide() {
    if (visual) visual->SetEnabled(false);
}

void RecoveryCableTube::Release() {
    // The visual may have been given another mesh since, and that one must stay.
    if (visual && visual->mesh == mesh) visual->mesh = nullptr;
    visual = nullptr;
    mesh = nullptr;
}

void RecoveryCableTube::Draw(const LineVisual& path) {
    if (!visual) return;
    TakePoints(path);
    // BuildRings reads the first two points without checking.
    if (points.size() < 2) return Hide();
    BuildRings();
    mesh->SetPositions(vertices);
    mesh->SetNormals(normals);
    mesh->SetTangents(tangents);
    mesh->SetUvs(uv);
    if (points.size() != ringCount) SetTopology();
    mesh->RecalculateBounds();
    visual->SetEnabled(true);
}

void RecoveryCableTube::TakePoints(const LineVisual& path) {
    constexpr float kLeastApart = 1e-4f;  // m
    points.clear();
    for (const Vector3& given : path.points) {
        const Vector3 point = visual->Host().PointToLocal(path.inWorld ? given : path.Host().PointToWorld(given));
        // Compares with the last point kept, not the last one given, so that each segment has a
        // length and thus a direction.
        if (points.empty() || glm::distance(point, points.back()) > kLeastApart) points.push_back(point);
    }
}

void RecoveryCableTube::BuildRings() {
    vertices.clear();
    normals.clear();
    tangents.clear();
    uv.clear();

    Vector3 incoming = NormalizedOrZero(points[1] - points[0]), lastTangent = incoming;
    // Turning the right axis along with the forward axis gives a starting normal at right angles
    // to the first segment, whichever way it points.
    Vector3 normal = TurnFromTo(kForward, incoming) * kRight;
    float along = 0;
    for (std::size_t k = 0; k < points.size(); ++k) {
        const bool last = k + 1 == points.size();
        const Vector3 outgoing = last ? incoming : NormalizedOrZero(points[k + 1] - points[k]), bisector = incoming + outgoing;
        // A ring at a bend faces halfway between its two segments. Where the line turns straight
        // back, their sum is almost zero and can't be normalized, so the outgoing direction is
        // used.
        const Vector3 tangent = glm::dot(bisector, bisector) > 1e-4f ? glm::normalize(bisector) : outgoing;  // it may double back
        // The previous normal is carried over by the smallest turn between tangents; the two cross
        // products then square the frame up, so small errors don't build up along the cable.
        const Vector3 binormal = NormalizedOrZero(glm::cross(tangent, TurnFromTo(lastTangent, tangent) * normal));
        normal = glm::cross(binormal, tangent);
        AddRing(points[k], normal, binormal, along);

        incoming = outgoing;
        lastTangent = tangent;
        if (!last) along += glm::distance(points[k], points[k + 1]);
    }
}

void RecoveryCableTube::AddRing(Vector3 center, Vector3 normal, Vector3 binormal, float along) {
    for (int j = 0; j < RingVertices; ++j) {
        const Vector3 outward = normal * Circle[j].x + binormal * Circle[j].y;
        vertices.push_back(center + outward * Radius);
        normals.push_back(outward);
        // Points round the ring the way the texture's u grows, at right angles to the outward
        // normal.
        tangents.emplace_back(binormal * Circle[j].x - normal * Circle[j].y, 1);
        // The texture repeats by length, not per segment, so moving points don't stretch it: 0.314
        // m along the cable, v is 2.
        uv.emplace_back(static_cast<float>(j) / Sides, along / TextureRepeat);
    }
}

void RecoveryCableTube::SetTopology() {
    ringCount = points.size();
    indices.clear();
    for (std::uint32_t ring = 0; ring + 1 < ringCount; ++ring)
        for (std::uint32_t side = 0; side < Sides; ++side) {
            // Matching vertices on neighbouring rings: side 2 of ring 1 has a = 13 + 2 = 15 and b
            // = 28. Two triangles fill each side, so three rings need 2 × 12 × 6 = 144 indices.
            const std::uint32_t a = RingVertices * ring + side, b = a + RingVertices;
            indices.insert(indices.end(), {a, a + 1, b, a + 1, b + 1, b});
        }
    mesh->SetTriangles(indices);
}

}
