/*
 * Keeps recent values per series and draws them as lines. PushSample writes into the ring of a
 * series, and OnBuild reads it back from the oldest sample on, scaled to Range, and adds
 * background, grid and lines in that order, so that the lines lie on top. Whatever alters samples
 * here ends in Changed.
 */
#include "ui/telemetry/ZELK_UIGraph.h"

#include <algorithm>

#include "engine/math/Curve.h"
#include "engine/ui/Element.h"

using namespace engine;

namespace {

float Share(int part, int whole) { return static_cast<float>(part) / static_cast<float>(whole); }

// Needs two samples or more, which OnBuild checks, since the positions divide by count - 1. A ring
// that is partly filled is stretched over the full width.
void AddLine(Quads& quads, const ZELK_UIGraph::GraphSeries& line, Rectangle area, Vector2 range) {
    const auto point = [&](int i) {
        return Vector2{area.x + area.width * Share(i, line.count - 1), area.y + area.height * Fraction(range.x, range.y, line[i])};
    };
    Vector2 from = point(0);
    for (int i = 1; i < line.count; ++i) {
        const Vector2 to = point(i), way = to - from;
        if (const float length = glm::length(way); length > 0.001f) {
            // The direction turned by 90 degrees, at half the line width: for a way of (3, 4) and
            // width 2 it is (-0.8, 0.6). Very short ways are skipped, as the division needs a
            // length.
            const Vector2 side = Vector2{-way.y, way.x} * (line.lineWidth / 2 / length);
            quads.Add(from - side, from + side, to + side, to - side, line.color);
        }
        from = to;
    }
}

}

// By its own length: maxSamples may have changed since it was written.
float ZELK_UIGraph::GraphSeries::operator[](int age) const {
    // In a full ring of 4 with head 1, age 0 gives 1 - 4 = -3, which wraps to 1, the slot that is
    // overwritten next.
    const int index = head - count + age;
    return samples[index < 0 ? index + std::ssize(samples) : index];
}

void ZELK_UIGraph::PushSample(int seriesIndex, float value) {
    if (seriesIndex < 0 || seriesIndex >= std::ssize(series)) return;
    GraphSeries& line = series[seriesIndex];
    const int capacity = std::max(maxSamples, 1);
    if (std::ssize(line.samples) != capacity) {
        line.samples.assign(capacity, 0);
        line.head = line.count = 0;
    }
    line.samples[line.head] = value;
    line.head = (line.head + 1) % capacity;
    line.count = std::min(line.count + 1, capacity);
    Changed();
}

void ZELK_UIGraph::PushSamples(std::span<const float> values) {
    for (int i = 0; i < std::ssize(values); ++i) PushSample(i, values[i]);
}

void ZELK_UIGraph::SetStaticCurve(int seriesIndex, const Curve& curve, float xMin, float xMax, int resolution) {
    if (seriesIndex < 0 || seriesIndex >= std::ssize(series) || curve.keys.empty()) return;
    resolution = std::max(resolution, 2);
    // Raised before the pushes, so that the ring holds the whole curve. The limit is shared: other
    // series of another length start afresh at their next push.
    maxSamples = std::max(maxSamples, resolution);
    // An empty ring differs from the capacity, so the first push resets head and count.
    series[seriesIndex].samples.clear();
    for (int i = 0; i < resolution; ++i) PushSample(seriesIndex, curve.At(Mix(xMin, xMax, Share(i, resolution - 1))));
}

void ZELK_UIGraph::Clear() {
    for (GraphSeries& line : series) {
        std::ranges::fill(line.samples, 0.0f);
        line.head = line.count = 0;
    }
    Changed();
}

Vector2 ZELK_UIGraph::Range() const {
    if (!autoRange) return fixedRange;
    float min = kNoLimit, max = -kNoLimit;
    for (const GraphSeries& line : series)
        for (int i = 0; i < line.count; ++i) {
            min = std::min(min, line[i]);
            max = std::max(max, line[i]);
        }
    // A constant 3 gets the range 2.5 to 3.5 and runs through the middle, instead of a range
    // without height.
    if (min >= max) return {min - 0.5f, max + 0.5f};
    const float air = 0.05f * (max - min);
    return {min - air, max + air};
}

void ZELK_UIGraph::OnBuild(Quads& quads) {
    const Rectangle area = Host().Get<Element>()->Area();
    if (area.width <= 0 || area.height <= 0) return;
    if (backgroundColor.a > 0) quads.Add(area, backgroundColor);
    if (showGrid) AddGrid(quads, area);
    const Vector2 range = Range();
    for (const GraphSeries& line : series)
        if (line.count >= 2) AddLine(quads, line, area, range);
}

void ZELK_UIGraph::AddGrid(Quads& quads, Rectangle area) const {
    const int rows = gridLinesY == 0 ? 1 : gridLinesY, columns = gridLinesX == 0 ? 1 : gridLinesX;
    for (int i = 0; i <= rows; ++i) quads.Add({area.x, area.y + area.height * Share(i, rows) - 0.5f, area.width, 1}, gridColor);
    for (int i = 0; i <= columns; ++i) quads.Add({area.x + area.width * Share(i, columns) - 0.5f, area.y, 1, area.height}, gridColor);
}
