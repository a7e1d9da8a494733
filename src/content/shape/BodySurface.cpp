/*
 * Gives points and normals on the skin of a car body, for a place round the outline and a height
 * above the road. At takes the outline's point from SpotAt and pulls it inward by Inset, then lets
 * it swell near the arches; Normal takes differences between results of At. The spec is held by
 * reference, so it has to outlive the surface.
 */
#include "content/shape/BodySurface.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Scalar.h"

using engine::Vector2;
using engine::Vector3;

namespace {

constexpr float kFlareWidth = 0.16f;  // m round an arch in which the skin swells

engine::Curve Profile(std::vector<engine::Curve::Key> keys) {
    engine::Curve profile{std::move(keys)};
    profile.Smooth();
    return profile;
}

// Metres behind the outline, from the sill at 0 to the shoulder at 1. Doors bulge below their waist line and lean inward above it.
// Bumpers stand out in the middle.
const engine::Curve kSideProfile = Profile({{0, 0.06f},
                                            {0.06f, 0.03f},
                                            {0.14f, 0.026f},
                                            {0.3f, 0.014f},
                                            {0.52f, 0.004f},
                                            {0.7f, 0},
                                            {0.74f, 0.008f},
                                            {0.86f, 0.024f},
                                            {0.93f, 0.036f},
                                            {0.97f, 0.05f},
                                            {1, 0.075f}});
const engine::Curve kEndProfile =
    Profile({{0, 0.09f}, {0.12f, 0.03f}, {0.3f, 0}, {0.55f, 0.005f}, {0.7f, 0.03f}, {0.88f, 0.08f}, {1, 0.15f}});

}

content::BodySurface::BodySurface(const BodySpec& spec, std::vector<Arch> arches, float originHeight)
    : outline{spec.front, spec.rear, spec.halfWidth, spec.frontBow, spec.sideBow},
      arches(std::move(arches)),
      spec(spec),
      originHeight(originHeight) {}

content::BodySurface::Spot content::BodySurface::SpotAt(float around) const {
    const Vector2 normal = outline.Normal(around);
    return {outline.At(around), normal, normal.y * normal.y};
}

float content::BodySurface::Inset(const Spot& spot, float up) const {
    return engine::Mix(kSideProfile.At(up), kEndProfile.At(up), spot.end) +
           spot.end * (spot.normal.y > 0 ? spec.noseRake : spec.tailRake) * up * up;
}

// Told by where the edge lies at last, so that it runs straight round the nose.
float content::BodySurface::Shoulder(float around) const {
    const Spot spot = SpotAt(around);
    // Share 1 is known beforehand, while the share of another height would itself need the
    // shoulder. In the middle of a nose at z 2.3 with a noseRake of 0.16, the inset is 0.31, so
    // the curve is read at 1.99.
    return spec.shoulder.At(spot.place.y - spot.normal.y * Inset(spot, 1));
}

float content::BodySurface::Sill(float around) const { return spec.sill.At(outline.At(around).y); }

Vector3 content::BodySurface::At(float around, float height) const {
    const Spot spot = SpotAt(around);
    const auto& [place, normal, end] = spot;
    float inset = Inset(spot, engine::Fraction(spec.sill.At(place.y), Shoulder(around), height));
    for (const Arch& arch : arches) {
        // Negative inside the opening, where the max below keeps the flare full. At 0.08 m outside
        // it has sunk to half. The factor 1 - end keeps it off the middle of front and rear.
        const float away = glm::length(Vector2(place.y - arch.z, height - arch.hub)) - arch.radius;
        inset -= (1 - end) * spec.archFlare * engine::SmoothStep(1 - std::max(0.0f, away) / kFlareWidth);
    }
    const Vector2 point = place - normal * inset;
    return {point.x, height - originHeight, point.y};
}

Vector3 content::BodySurface::Normal(float around, float height) const {
    constexpr float kAside = 0.005f, kAbove = 0.012f;  // of the way round; m
    // Keeps the samples on the skin, so at sill and shoulder the difference is one-sided. A height
    // further than kAbove outside them would give two equal samples and thus no direction.
    const auto within = [&](float at, float up) { return At(at, engine::Clamp(up, Sill(at), Shoulder(at))); };
    const Vector3 upward = within(around, height + kAbove) - within(around, height - kAbove);
    return glm::normalize(glm::cross(upward, within(around - kAside, height) - within(around + kAside, height)));
}
