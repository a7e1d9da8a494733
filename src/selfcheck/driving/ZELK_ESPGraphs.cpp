/*
 * Keeps the latest ESP samples in a ring buffer and paints them as charts, one texture per graph.
 * PushGraphSample only stores a sample. UpdateGraphTextures repaints everything from the buffer:
 * it clears the pixels, draws the zero lines, joins neighbouring samples through Plot and uploads
 * the result, so new samples stay invisible until it runs. The curves come from the kSeries table,
 * while Plot draws the engagement bars itself.
 */
#include "selfcheck/driving/ZELK_ESPGraphs.h"

#include <algorithm>
#include <cmath>
#include <glm/packing.hpp>
#include <span>

#include "engine/render/Texture.h"

using namespace engine;

namespace {

constexpr int kWidth = ZELK_ESPGraphs::GraphW, kHeight = ZELK_ESPGraphs::GraphH;
constexpr int kMinCapacity = 100;
constexpr Color kBackground{0.06f, 0.06f, 0.08f, 0.9f}, kZeroLine{0.2f, 0.2f, 0.25f, 1};

// One curve: the field it reads, the graph it goes to and the function that turns a value into a
// row. The scale is the value at which the curve reaches its limit and goes flat.
struct Series {
    ZELK_ESPGraphs::Graph graph;
    float ZELK_ESPSample::*value;
    int (*toRow)(float v, float scale);
    float scale;
    Color color;
};

// clang-format off
constexpr Series kSeries[] = {
    {ZELK_ESPGraphs::Yaw,      &ZELK_ESPSample::yawActualDegS,    &ZELK_ESPGraphs::SignedToY,     80, {1, 0.95f, 0.2f, 1}},
    {ZELK_ESPGraphs::Yaw,      &ZELK_ESPSample::yawRefDegS,       &ZELK_ESPGraphs::SignedToY,     80, {1, 0.5f, 0.1f, 1}},
    {ZELK_ESPGraphs::Yaw,      &ZELK_ESPSample::yawErrorDegS,     &ZELK_ESPGraphs::SignedToY,     80, {1, 0.2f, 0.2f, 1}},
    {ZELK_ESPGraphs::Sideslip, &ZELK_ESPSample::sideslipDeg,      &ZELK_ESPGraphs::SignedToY,     30, {0.2f, 0.9f, 0.95f, 1}},
    {ZELK_ESPGraphs::Sideslip, &ZELK_ESPSample::sideslipRateDegS, &ZELK_ESPGraphs::SignedToY,     60, {0.95f, 0.2f, 0.95f, 1}},
    {ZELK_ESPGraphs::Brake,    &ZELK_ESPSample::maxBrakeNm,       &ZELK_ESPGraphs::UnsignedToY, 4000, {1, 0.3f, 0.3f, 1}},
};
// clang-format on

// Bresenham (1965), both ends included. They lie within the graph.
void DrawLine(std::span<std::uint32_t> pixels, int x0, int y0, int x1, int y1, Color color) {
    const std::uint32_t packed = glm::packUnorm4x8(color);
    const int dx = std::abs(x1 - x0), dy = std::abs(y1 - y0);
    const int stepX = x0 < x1 ? 1 : -1, stepY = y0 < y1 ? 1 : -1;
    for (int error = dx - dy;;) {
        pixels[y0 * kWidth + x0] = packed;
        if (x0 == x1 && y0 == y1) return;
        // Both tests use this one value, so a single pass can step in x and y and move diagonally.
        // For dx 4 and dy 2 the line visits (0,0), (1,0), (2,1).
        const int twice = 2 * error;
        if (twice > -dy) {
            error -= dy;
            x0 += stepX;
        }
        if (twice < dx) {
            error += dx;
            y0 += stepY;
        }
    }
}

void FillColumn(std::span<std::uint32_t> pixels, int x, int y0, int y1, Color color) { DrawLine(pixels, x, y0, x, y1, color); }

// Of a car whose motion is no longer a number, the lowest row.
int Row(float height) { return std::clamp(RoundToInt(std::floor(height)), 0, kHeight - 1); }

}

ZELK_ESPGraphs::ZELK_ESPGraphs(int capacity) : graphBuffer(std::max(kMinCapacity, capacity)) {
    const std::vector<Color> blank(kWidth * kHeight, kBackground);
    for (auto& texture : textures)
        texture = Texture::FromPixels(kWidth, kHeight, blank, Texture::Wrap::Clamp, Texture::Filter::Nearest, false);
}

void ZELK_ESPGraphs::PushGraphSample(const ZELK_ESPSample& sample) {
    const int length = static_cast<int>(graphBuffer.size());
    graphBuffer[graphHead] = sample;
    // The head is the next slot to write, which in a full buffer holds the oldest sample.
    graphHead = (graphHead + 1) % length;
    graphCount = std::min(graphCount + 1, length);
}

const ZELK_ESPSample& ZELK_ESPGraphs::FromOldest(int k) const {
    const int length = static_cast<int>(graphBuffer.size());
    // Adding the length keeps the index from going negative. With 100 slots, 100 samples and the
    // head at 5, k = 0 gives slot 5, and k must stay below graphCount.
    return graphBuffer[(graphHead + length - graphCount + k) % length];
}

void ZELK_ESPGraphs::UpdateGraphTextures() {
    if (graphCount == 0) return;
    for (auto& graph : pixels) graph.assign(kWidth * kHeight, glm::packUnorm4x8(kBackground));
    for (const Graph graph : {Yaw, Sideslip}) DrawLine(pixels[graph], 0, kHeight / 2, kWidth - 1, kHeight / 2, kZeroLine);

    // Spreads the samples over the full width, the oldest at column 0 and the newest at the last.
    // A single sample would divide by zero, but then the loop below does not run.
    const auto column = [this](int k) { return k * (kWidth - 1) / (graphCount - 1); };
    for (int k = 0; k + 1 < graphCount; ++k) Plot(FromOldest(k), FromOldest(k + 1), column(k), column(k + 1));
    for (int graph = 0; graph < kGraphCount; ++graph) textures[graph]->SetPixels(pixels[graph]);
}

void ZELK_ESPGraphs::Plot(const ZELK_ESPSample& older, const ZELK_ESPSample& newer, int x0, int x1) {
    for (const auto& [graph, value, toRow, scale, color] : kSeries)
        DrawLine(pixels[graph], x0, toRow(older.*value, scale), x1, toRow(newer.*value, scale), color);
    // The bars take their flags from the newer sample of the pair, so the oldest one's are not
    // drawn.
    if (newer.espEngaged) FillColumn(pixels[Engagement], x1, 5, 13, {0.3f, 1, 0.3f, 1});
    if (newer.espIndicator) FillColumn(pixels[Engagement], x1, 23, 31, {1, 0.6f, 0.1f, 1});
    if (newer.espEngaged && newer.isOversteer) FillColumn(pixels[Engagement], x1, 41, 49, {0.4f, 0.5f, 1, 1});
}

// Zero falls on row kHeight / 2, the same as the zero line, and full scale reaches 45% of the
// height to either side, which leaves a margin. At scale 80, a value of 40 sits at 72.5% of the
// height.
int ZELK_ESPGraphs::SignedToY(float v, float scale) { return Row(Clamp(v / scale, -1, 1) * kHeight * 0.45f + kHeight / 2.0f); }

// Uses the whole height from row 0 up, and negative values are drawn as 0.
int ZELK_ESPGraphs::UnsignedToY(float v, float scale) { return Row(Clamp01(v / scale) * (kHeight - 1)); }
