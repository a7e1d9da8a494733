/*
 * Turns a closed polygon into a smooth line that can be asked for its place, directions and bend
 * at any distance. The constructor samples the spline finely, measures it, and stores places at
 * equal distances, so that a distance leads straight to an index. Later questions use these stored
 * places and not the spline: At mixes two neighbours, NearestTo searches them all, and Sweep calls
 * At for each row of its mesh.
 */
#include "content/scenery/RoadLine.h"

#include <algorithm>
#include <cmath>

#include "engine/render/Mesh.h"

using engine::Vector2;
using engine::Vector3;

namespace {

constexpr float kStep = 1;  // m; at 200 km/h, wheels do not feel the corners between two of them
// With points 100 m apart, fine samples lie roughly half a metre apart, close enough to add up
// straight distances.
constexpr int kSamplesPerPoint = 200;

// Position and its first two derivatives, a quarter of the way from p[0] to p[3] and on.
struct Sample {
    // Both derivatives are by the spline's own t, not by metres.
    Vector3 position, speed, change;
};
// The weights add up to 1. At t = 0 the place is (p[0] + 4 * p[1] + p[2]) / 6, so the line passes
// near its points and not through them. Neighbouring pieces agree there in all three values, which
// keeps the bend continuous.
Sample CubicSpline(const Vector3 (&p)[4], float t) {
    const float s = 1 - t;
    return {(s * s * s * p[0] + (3 * t * t * t - 6 * t * t + 4) * p[1] + (3 * s * s * s - 6 * s * s + 4) * p[2] + t * t * t * p[3]) / 6.0f,
            (-s * s * p[0] + (3 * t * t - 4 * t) * p[1] + (4 * s - 3 * s * s) * p[2] + t * t * p[3]) / 2.0f,
            s * p[0] + (3 * t - 2) * p[1] + (3 * s - 2) * p[2] + t * p[3]};
}

// The bend is that of the line seen from above; heights do not count. With a speed of 50 along z
// and a change of 25 along x it is 50 * 25 / 50³ = 0.01, a radius of 100 m to the right. The line
// must never run straight up, where level would be 0.
content::RoadLine::RoadSample SampleOf(const Sample& at) {
    const float level = std::hypot(at.speed.x, at.speed.z);
    return {.position = at.position,
            .forward = glm::normalize(at.speed),
            .right = Vector3(at.speed.z, 0, -at.speed.x) / level,
            .bend = (at.speed.z * at.change.x - at.speed.x * at.change.z) / (level * level * level)};
}

content::RoadLine::RoadSample Between(const content::RoadLine::RoadSample& a, const content::RoadLine::RoadSample& b, float t) {
    return {engine::Mix(a.position, b.position, t), glm::normalize(engine::Mix(a.forward, b.forward, t)),
            glm::normalize(engine::Mix(a.right, b.right, t)), engine::Mix(a.bend, b.bend, t)};
}

}

content::RoadLine::RoadLine(std::span<const Vector3> polygon) {
    // The spline runs at its own pace. Measured finely once, it is cut into equal steps.
    std::vector<RoadSample> fine;
    std::vector<float> measured;
    const std::size_t count = polygon.size();
    for (std::size_t i = 0; i <= count * kSamplesPerPoint; ++i) {
        const std::size_t first = i / kSamplesPerPoint;
        // Indices wrap round, so the last sample falls on the first and closes the line. Distance
        // 0 lies near the second point of the polygon, not the first.
        const Vector3 around[]{polygon[first % count], polygon[(first + 1) % count], polygon[(first + 2) % count],
                               polygon[(first + 3) % count]};
        fine.push_back(SampleOf(CubicSpline(around, static_cast<float>(i % kSamplesPerPoint) / kSamplesPerPoint)));
        if (i > 0) length += glm::distance(fine[i - 1].position, fine[i].position);
        measured.push_back(length);
    }
    // A whole number of steps makes the last place meet the start: 1234.4 m become 1234 steps of
    // about 1.0003 m.
    const auto steps = static_cast<std::size_t>(std::round(length / kStep));
    step = length / static_cast<float>(steps);
    // Distances only grow, so the search goes on from where it stopped, and both lists are walked
    // once.
    for (std::size_t i = 0, at = 1; i <= steps; ++i) {
        const float along = static_cast<float>(i) * step;
        while (at + 1 < measured.size() && measured[at] < along) ++at;
        places.push_back(Between(fine[at - 1], fine[at], engine::Fraction(measured[at - 1], measured[at], along)));
    }
}

content::RoadLine::RoadSample content::RoadLine::At(float along) const {
    // Taking off whole laps also brings negative distances into range: on 1000 m, -10 becomes 990.
    const float laps = along / length, steps = (laps - std::floor(laps)) * static_cast<float>(places.size() - 1);
    // Rounding can bring steps up to the last index, which has no place after it.
    const auto first = std::min(static_cast<std::size_t>(steps), places.size() - 2);
    return Between(places[first], places[first + 1], steps - static_cast<float>(first));
}

float content::RoadLine::NearestTo(Vector3 point) const {
    const auto away = [point](const RoadSample& place) {
        const Vector3 way = place.position - point;
        return way.x * way.x + way.z * way.z;
    };
    // The start is stored twice. The first of equal places wins, so there the answer is 0 and not
    // the length.
    return step * static_cast<float>(std::ranges::min_element(places, {}, away) - places.begin());
}

std::shared_ptr<engine::Mesh> content::RoadLine::Sweep(std::span<const Vector2> profile, float from, float to, float stride,
                                                       const std::function<Vector2(float along)>& shift) const {
    std::vector<Vector3> positions;
    std::vector<Vector2> uvs;
    std::vector<std::uint32_t> triangles;
    const auto width = static_cast<std::uint32_t>(profile.size());
    // Rows are spread evenly, so the first and last lie exactly at both ends whatever the stride:
    // 100 m at stride 3 and a step of 1 m give 33 rows, 3.03 m apart. Meshes of different strides
    // therefore end at the same places.
    const auto rows = static_cast<std::uint32_t>(std::max(1.0f, std::round((to - from) / (stride * step))));
    for (std::uint32_t row = 0; row <= rows; ++row) {
        const float along = from + (to - from) * static_cast<float>(row) / static_cast<float>(rows);
        const RoadSample place = At(along);
        const Vector2 shifted = shift ? shift(along) : Vector2();
        for (std::uint32_t column = 0; column < width; ++column) {
            const Vector2 point = profile[column] + shifted;
            positions.push_back(place.position + place.right * point.x + engine::kUp * point.y);
            // Taken from the profile before the shift, so that the texture does not slide sideways
            // where the shape leaves its line.
            uvs.emplace_back(profile[column].x, along);
            // The last row and column have no neighbour to span a piece to.
            if (row == rows || column + 1 == width) continue;
            const std::uint32_t a = row * width + column, b = a + width;
            triangles.insert(triangles.end(), {a, b, b + 1, a, b + 1, a + 1});
        }
    }
    auto mesh = std::make_shared<engine::Mesh>();
    mesh->SetPositions(positions);
    mesh->SetUvs(uvs);
    mesh->SetTriangles(triangles);
    mesh->RecalculateNormals();
    mesh->RecalculateBounds();
    return mesh;
}
