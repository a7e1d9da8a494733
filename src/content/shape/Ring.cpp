/*
 * Converts between one number for the way round a superellipse and places on it. Front and rear
 * are run through by x and the sides by z, and the other coordinate follows from the curve's
 * equation. At, Around and Metres share this split at kCorner, so they must change together.
 * Columns measures real lengths through At to space its stations.
 */
#include "content/shape/Ring.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Scalar.h"

using engine::Clamp;
using engine::Vector2;

namespace {

constexpr float kCorner = 0.93f;  // share of the half width at which front and rear end

// Keeps the sign apart, since pow gives NaN for a negative base with a fractional exponent.
float SignedPower(float base, float exponent) { return std::copysign(std::pow(std::abs(base), exponent), base); }

// The other coordinate of a point on |x|^a + |z|^b = 1
float Partner(float share, float own, float others) { return std::pow(std::max(0.0f, 1 - std::pow(std::abs(share), own)), 1 / others); }

// The stations in order, with evenly spaced ones between them.
std::vector<float> Filled(const content::Ring& ring, std::vector<float> stations, float spacing) {
    constexpr int kSamples = 32;
    std::ranges::sort(stations);
    stations.erase(std::unique(stations.begin(), stations.end(), [](float a, float b) { return b - a < 1e-4f; }), stations.end());
    std::vector<float> filled{stations.front()};
    for (std::size_t i = 1; i < stations.size(); ++i) {
        const auto around = [&](float sample) { return engine::Mix(stations[i - 1], stations[i], sample / kSamples); };
        // Running length of the chords between samples, since equal steps in around are not equal
        // in metres.
        float way[kSamples + 1] = {};  // m
        for (int j = 1; j <= kSamples; ++j)
            way[j] = way[j - 1] + glm::distance(ring.At(around(static_cast<float>(j - 1))), ring.At(around(static_cast<float>(j))));
        // Rounded up, so no gap exceeds the spacing: 1 m at 0.3 gives 4 steps, hence three new
        // stations.
        const float steps = std::ceil(way[kSamples] / spacing);
        for (float step = 1; step < steps; ++step) {
            // The goal lies above 0 and below the total, so past[-1] and *past both exist.
            const float goal = way[kSamples] * step / steps, *const past = std::ranges::lower_bound(way, goal);
            filled.push_back(around(static_cast<float>(past - way - 1) + engine::Fraction(past[-1], *past, goal)));
        }
        filled.push_back(stations[i]);
    }
    return filled;
}

}

float content::Ring::CornerAlong() const { return Partner(kCorner, frontBow, sideBow); }

Vector2 content::Ring::At(float around) const {
    const float side = around < 0 || around > 3 ? -1.0f : 1.0f;
    // The left side is folded onto the right: -0.5 becomes 0.5, and 3.5 becomes 2.5.
    const float way = around < 0 ? -around : around > 3 ? 6 - around : around;
    float x, z;
    if (way >= 1 && way <= 2) {
        z = CornerAlong() * (3 - 2 * way);
        x = Partner(z, sideBow, frontBow);
    } else {
        x = kCorner * (way < 1 ? way : 3 - way);
        z = std::copysign(Partner(x, frontBow, sideBow), 1.5f - way);
    }
    return {side * x * halfWidth, Middle() + z * HalfLength()};
}

// The gradient of the curve's equation; dividing by the half sizes once more accounts for the
// stretching.
Vector2 content::Ring::Normal(float around) const {
    const Vector2 place = At(around);
    const float x = place.x / halfWidth, z = (place.y - Middle()) / HalfLength();
    return glm::normalize(
        Vector2(SignedPower(x, frontBow - 1) * frontBow / halfWidth, SignedPower(z, sideBow - 1) * sideBow / HalfLength()));
}

float content::Ring::Around(RingPoint place) const {
    float x = Clamp(place.at / halfWidth, -1, 1), z = Clamp((place.at - Middle()) / HalfLength(), -1, 1);
    if (place.face == RingPoint::Side) x = Partner(z, sideBow, frontBow);
    else z = std::copysign(Partner(x, frontBow, sideBow), place.face == RingPoint::Front ? 1.0f : -1.0f);

    // The place decides, not the face given: a side point beyond the corner is numbered on the
    // front or rear. Here z at the front corner gives 1, the middle 1.5.
    if (std::abs(x) >= kCorner) return (3 - Clamp(z / CornerAlong(), -1, 1)) / 2;
    return z > 0 ? x / kCorner : 3 - x / kCorner;
}

float content::Ring::Metres(float around) const {
    const float end = kCorner * halfWidth, side = 2 * CornerAlong() * HalfLength();
    return around < 1 ? around * end : around < 2 ? end + (around - 1) * side : end + side + (around - 2) * end;
}

bool content::Ring::Holds(Vector2 place, float scale) const {
    return std::pow(std::abs(place.x) / (halfWidth * scale), frontBow) +
               std::pow(std::abs(place.y - Middle()) / (HalfLength() * scale), sideBow) <
           1;
}

std::vector<float> content::Ring::Columns(const std::vector<float>& cuts, float spacing) const {
    std::vector<float> end{0, 1}, side{1, 2};
    // A rear cut is mirrored to the front, so 2.4 joins as 0.6 and later yields both.
    for (const float cut : cuts) (cut > 1 && cut < 2 ? side : end).push_back(cut >= 2 ? 3 - cut : cut);
    end = Filled(*this, end, spacing);
    side = Filled(*this, side, spacing);

    std::vector<float> columns;
    for (const float around : end) columns.push_back(3 - around);
    // Leaves out 2 and 1, which the ends already supply; the result falls from 3 to 0 without
    // duplicates.
    columns.insert(columns.end(), side.rbegin() + 1, side.rend() - 1);
    columns.insert(columns.end(), end.rbegin(), end.rend());
    return columns;
}
