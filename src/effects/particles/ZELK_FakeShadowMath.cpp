/*
 * Computes the shapes of a contact shadow from plain numbers and keeps no state between calls. The
 * body's grid takes its darkness from the distance to a rounded box, the wheel's disc from the
 * distance to its middle. ProfileHeight gives the height of the ground along the shadow from a few
 * samples.
 */
#include "effects/particles/ZELK_FakeShadowMath.h"

#include <algorithm>
#include <numbers>

using namespace engine;
using ProfileSample = ZELK_FakeShadowMath::ProfileSample;

namespace {

float OnTangent(const ProfileSample& sample, float z) { return sample.height + (z - sample.z) * sample.slope; }

}

// By the signed distance to a rounded box.
float ZELK_FakeShadowMath::RoundedRectAlpha(float x, float z, float width, float length, float softness, float cornerRadius) {
    const Vector2 half = Vector2(width, length) / 2.0f;
    const float shorter = std::min(half.x, half.y);
    if (shorter <= 0) return 0;

    // The corner gets only what the edge leaves over: with a half width of 1 m and a softness of
    // 0.6 the radius is at most 0.4.
    const float soft = Clamp(softness, 1e-4f, shorter), radius = Clamp(cornerRadius, 0, std::max(shorter - soft, 0.0f));
    // The box is shrunk by soft, so the fade ends on the outline. For 2 by 4 m, softness 0.6 and
    // radius 0.3, the point x 0.7, z 0 has q.x 0.6 and distance 0.3, half way through the fade.
    const Vector2 q = glm::abs(Vector2(x, z)) - (half - soft) + radius;
    const float distance = std::min(std::max(q.x, q.y), 0.0f) + glm::length(glm::max(q, 0.0f)) - radius;
    return 1 - SmoothStep(distance / soft);
}

int ZELK_FakeShadowMath::GridSide(int gridSegments) { return std::clamp(gridSegments, 2, 64) + 1; }

ZELK_MeshArrays ZELK_FakeShadowMath::BuildBodyShadow(float width, float length, float softness, float cornerRadius, int gridSegments) {
    return ZELK_MeshArrays::Grid(width, length, GridSide(gridSegments) - 1, [&](Vector2 share) {
        return RoundedRectAlpha(share.x * width, share.y * length, width, length, softness, cornerRadius);
    });
}

ZELK_MeshArrays ZELK_FakeShadowMath::BuildSpot(int radialSegments) {
    constexpr int kRings = 3;
    const int around = std::clamp(radialSegments, 6, 48);
    // Vertex 0 is the middle. The modulo closes each ring: with 6 around, i = 6 on ring 2 gives 7,
    // the first vertex of that ring.
    const auto vertex = [around](int ring, int i) { return 1 + (ring - 1) * around + i % around; };

    ZELK_MeshArrays spot;
    spot.AddVertex({}, kUp, 1);
    for (int ring = 1; ring <= kRings; ++ring)
        for (int i = 0; i < around; ++i) {
            const float t = static_cast<float>(ring) / kRings;
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(around);
            spot.AddVertex(Vector3(std::cos(angle), 0, std::sin(angle)) * (t / 2), kUp, 1 - SmoothStep(t));
            if (ring == 1) {
                spot.AddTriangle(0, vertex(ring, i + 1), vertex(ring, i));
            } else {
                spot.AddTriangle(vertex(ring - 1, i), vertex(ring - 1, i + 1), vertex(ring, i));
                spot.AddTriangle(vertex(ring - 1, i + 1), vertex(ring, i + 1), vertex(ring, i));
            }
        }
    return spot;
}

float ZELK_FakeShadowMath::ProfileHeight(float z, std::span<const ProfileSample> samples) {
    if (samples.empty()) return 0;
    if (z <= samples.front().z) return OnTangent(samples.front(), z);
    if (z >= samples.back().z) return OnTangent(samples.back(), z);

    std::size_t next = 1;
    while (next + 1 < samples.size() && samples[next].z < z) ++next;
    const ProfileSample &a = samples[next - 1], &b = samples[next];
    if (std::abs(a.slope - b.slope) > 1e-4f) {
        // Here both tangents have the same height. Flat ground at z 0 and a slope of 0.5 with
        // height 0.5 at z 2 meet at z 1, so z 1.5 gives 0.25.
        const float crease = (b.height - a.height + a.z * a.slope - b.z * b.slope) / (a.slope - b.slope);
        if (a.z <= crease && crease <= b.z) return OnTangent(z < crease ? a : b, z);
    }
    // Without a crease between them the two are joined by a straight line; samples at the same z
    // would divide by zero.
    return b.z - a.z <= 1e-6f ? a.height : Mix(a.height, b.height, Fraction(a.z, b.z, z));
}
