// Pictures for panels, drawn from signed distances. Places reach from -1 to 1, y up. A shape gives the distance to its edge,
// negative inside: the lesser of two is both together, the greater what they share.
#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <memory>
#include <vector>

#include "engine/core/Tasks.h"
#include "engine/math/Scalar.h"
#include "engine/render/Texture.h"

namespace content::drawing {

using engine::Vector2;

inline float Disc(Vector2 place, float radius) { return glm::length(place) - radius; }
// half is half the width of the band: radius 0.5 and half 0.1 cover 0.4 to 0.6 from the centre.
inline float Ring(Vector2 place, float radius, float half) { return std::abs(glm::length(place) - radius) - half; }

// The rounded corners lie within half, so corner should not exceed its lesser side. One term
// measures outside, the other the depth inside. With half 0.5, corner 0.1 and place (0.7, 0),
// beyond is (0.3, -0.4) and the distance 0.3 - 0.1 = 0.2.
inline float Box(Vector2 place, Vector2 half, float corner) {
    const Vector2 beyond = glm::abs(place) - half + corner;
    return glm::length(glm::max(beyond, Vector2())) + std::min(std::max(beyond.x, beyond.y), 0.0f) - corner;
}

// Clamping to the segment makes the ends round. The two ends must differ, as their squared
// distance is the divisor.
inline float Stroke(Vector2 place, Vector2 from, Vector2 to, float half) {
    const Vector2 way = to - from;
    return glm::length(place - from - way * engine::Clamp01(glm::dot(place - from, way) / glm::dot(way, way))) - half;
}

inline float Line(Vector2 place, std::initializer_list<Vector2> points, float half) {
    float nearest = engine::kNoLimit;
    for (const Vector2* to = points.begin() + 1; to != points.end(); ++to) nearest = std::min(nearest, Stroke(place, to[-1], *to, half));
    return nearest;
}

inline float Polygon(Vector2 place, std::initializer_list<Vector2> corners) {
    float nearest = engine::kNoLimit, side = 1;
    Vector2 from = corners.end()[-1];
    for (const Vector2& to : corners) {
        nearest = std::min(nearest, Stroke(place, from, to, 0));
        // A ray to the right flips the side at each edge it crosses, so an odd count means inside.
        // The strict test counts a corner at the ray's height once and passes over level edges,
        // which would divide by zero.
        if ((from.y > place.y) != (to.y > place.y) && place.x < from.x + (to.x - from.x) * (place.y - from.y) / (to.y - from.y))
            side = -side;
        from = to;
    }
    return side * nearest;
}

// 0..1, with a soft edge of a pixel
inline float Coverage(float distance, int size) { return engine::Clamp01(0.5f - distance * static_cast<float>(size) / 2); }

template <class ColorAt>
std::shared_ptr<engine::Texture> Draw(int size, ColorAt colorAt) {
    constexpr int kRowsAtOnce = 64;
    std::vector<engine::Color> pixels(static_cast<std::size_t>(size * size));
    // Each band writes only its own rows, but colorAt may serve several bands at once, so it
    // should change nothing shared. It gets the centres of pixels: for size 4, x runs -0.75,
    // -0.25, 0.25, 0.75.
    engine::Tasks::ForEach(size, kRowsAtOnce, [&](int first, int last) {
        for (int y = first; y < last; ++y)
            for (int x = 0; x < size; ++x)
                pixels[y * size + x] = colorAt((Vector2(x, y) + 0.5f) * (2.0f / static_cast<float>(size)) - 1.0f);
    });
    return engine::Texture::FromPixels(size, size, pixels, engine::Texture::Wrap::Clamp);
}

// White, for whoever shows it to colour
template <class Shape>
std::shared_ptr<engine::Texture> DrawShape(int size, Shape shape) {
    return Draw(size, [&](Vector2 place) { return engine::Color(1, 1, 1, Coverage(shape(place), size)); });
}

}
