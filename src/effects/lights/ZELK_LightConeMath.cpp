/*
 * Computes the cutoff and the fades of headlight beams and builds the meshes of cone and pool,
 * keeping no state between calls. The mesh builders first raise lengths, radii, segment counts or
 * powers that are too small to usable ones. The fall of brightness along a beam is stored in its
 * vertices as alpha.
 */
#include "effects/lights/ZELK_LightConeMath.h"

#include <algorithm>
#include <numbers>

using namespace engine;

namespace {

constexpr float kMinFalloffPower = 0.01f;
constexpr int kMinGridSegments = 2;

}

float ZELK_LightConeMath::CutoffDistance(std::span<float> distances, int count, int cap) {
    if (distances.empty() || count <= 0) return kNoLimit;
    // Lies below every distance, so whoever hides what is beyond the cutoff hides everything.
    if (cap < 1) return -kNoLimit;
    const int reports = std::min(count, static_cast<int>(distances.size()));
    if (cap >= reports) return kNoLimit;

    // Only the nearest `cap` need sorting: 30, 10, 20 with a cap of 2 starts with 10, 20
    // afterwards, and the cutoff is 20.
    std::partial_sort(distances.begin(), distances.begin() + cap, distances.begin() + reports);
    return distances[cap - 1];
}

float ZELK_LightConeMath::DistanceFade01(float distance, float fadeStart, float cullDistance) {
    if (distance >= cullDistance) return 0;
    // A start at or past the cull leaves no range to divide by. With 45 and 70, a distance of 57.5
    // gives 0.5.
    return fadeStart >= cullDistance ? 1 : 1 - Fraction(fadeStart, cullDistance, distance);
}

float ZELK_LightConeMath::FrontFade01(float forwardDotToCamera, float frontFade) { return Mix(1, Clamp01(frontFade), forwardDotToCamera); }

float ZELK_LightConeMath::PoolFalloff(float radius01, float falloffPower) {
    // A power of 0 would make even the rim fully bright, as 0 to the power of 0 is 1; hence the
    // minimum.
    return std::pow(Clamp01(1 - radius01), std::max(falloffPower, kMinFalloffPower));
}

ZELK_MeshArrays ZELK_LightConeMath::BuildCone(float length, float startRadius, float endRadius, int radialSegments, int lengthSegments,
                                              float falloffPower) {
    length = std::max(length, 0.0f);
    startRadius = std::max(startRadius, 0.0f);
    endRadius = std::max(endRadius, 0.0f);
    const int around = std::max(radialSegments, MinRadialSegments), gaps = std::max(lengthSegments, 1);
    // Stands in for a length of 0 in the normals, which would otherwise lose their outward part.
    const float run = NearlyEqual(length, 0) ? 1 : length;

    ZELK_MeshArrays cone;
    for (int ring = 0; ring <= gaps; ++ring) {
        const float t = static_cast<float>(ring) / static_cast<float>(gaps);
        const float radius = Mix(startRadius, endRadius, t), alpha = std::pow(1 - t, std::max(falloffPower, kMinFalloffPower));
        for (int i = 0; i < around; ++i) {
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(around);
            const Vector2 outward{std::cos(angle), std::sin(angle)};
            cone.AddVertex({radius * outward, length * t}, NormalizedOrZero({run * outward, startRadius - endRadius}), alpha);
            if (ring == gaps) continue;
            // The remainder closes the ring: with 16 around, vertex 15 joins vertex 0 of the same
            // ring, and no seam vertex is doubled.
            const int vertex = ring * around + i, next = ring * around + (i + 1) % around;
            cone.AddTriangle(vertex, next, vertex + around);
            cone.AddTriangle(next, next + around, vertex + around);
        }
    }
    return cone;
}

ZELK_MeshArrays ZELK_LightConeMath::BuildPool(float width, float length, int gridSegments, float falloffPower) {
    // A share of 0.5 from the middle is radius 1, where the falloff reaches 0; corners beyond it
    // are clamped to 0.
    return ZELK_MeshArrays::Grid(width, length, std::max(gridSegments, kMinGridSegments),
                                 [&](Vector2 share) { return PoolFalloff(2 * glm::length(share), falloffPower); });
}
