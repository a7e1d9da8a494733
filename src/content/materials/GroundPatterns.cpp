/*
 * Computes three square textures that repeat without a seam. The two grounds layer several noise
 * fields from Bumps and have Tile turn them into pixels, while leaves are stamped one after
 * another straight into a pixel array. Each texture is made at the first call of its function and
 * kept in a static; the seeds are fixed, so the random numbers are the same in every run.
 */
#include "content/materials/GroundPatterns.h"

#include <array>
#include <cmath>
#include <random>
#include <vector>

#include "engine/math/Scalar.h"
#include "engine/render/Texture.h"

using namespace engine;

namespace {

constexpr int kSize = 512;  // texels on a side of the tile

// Wraps past the upper edges, as x = 512 gives column 0, but coordinates must not be negative.
int IndexOf(int x, int y) { return y % kSize * kSize + x % kSize; }

// Value noise that repeats with the tile: smooth random values, 0..1, so many bumps to a side. By texel.
std::vector<float> Bumps(int count) {
    struct Place {
        int before, after;
        float share;
    };
    std::array<Place, kSize> places;
    for (int i = 0; i < kSize; ++i) {
        const float place = (static_cast<float>(i) + 0.5f) * static_cast<float>(count) / kSize, cell = std::floor(place);
        // The last cell leads back to corner 0. With count 16, texel 511 lies at 511.5 * 16 / 512
        // = 15.98, between corners 15 and 0 and almost at 0, which is where texel 0 carries on.
        places[i] = {static_cast<int>(cell), (static_cast<int>(cell) + 1) % count, SmoothStep(place - cell)};
    }

    std::vector<float> corners(static_cast<std::size_t>(count) * count), bumps;
    // Seeded by the count, so two fields of equal count would be identical: layers that should
    // differ need different counts.
    std::mt19937 random(static_cast<unsigned>(count));
    for (float& corner : corners) corner = static_cast<float>(random()) / static_cast<float>(std::mt19937::max());
    bumps.reserve(kSize * kSize);
    for (const Place& y : places) {
        const float *const before = &corners[y.before * count], *const after = &corners[y.after * count];
        for (const Place& x : places)
            bumps.push_back(Mix(Mix(before[x.before], before[x.after], x.share), Mix(after[x.before], after[x.after], x.share), y.share));
    }
    return bumps;
}

std::shared_ptr<Texture> Tile(auto colorAt) {
    std::vector<Color> pixels;
    pixels.reserve(kSize * kSize);
    for (int y = 0; y < kSize; ++y)
        for (int x = 0; x < kSize; ++x) pixels.push_back(colorAt(x, y));
    return Texture::FromPixels(kSize, kSize, pixels);
}

}

const std::shared_ptr<Texture>& content::GroundPatterns::Asphalt() {
    static const auto texture = [] {
        constexpr float kGrain = 0.0015f, kStone = 0.002f, kTexel = 3.2f / kSize;  // m: heights, and the size of a texel on the ground
        const auto grains = Bumps(512), stones = Bumps(240), patches = Bumps(16), spots = Bumps(91);
        const auto height = [&](int x, int y) { return kGrain * grains[IndexOf(x, y)] + kStone * stones[IndexOf(x, y)]; };
        return Tile([&](int x, int y) {
            const int i = IndexOf(x, y);
            // Fall in height per metre towards the next texel in x and y, stored around 0.5 for
            // level ground. A drop of 1 mm over a texel of 6.25 mm is 0.16 and becomes 0.66. At
            // the last column x + 1 wraps to the first, so the tilt fits across the seam.
            const Vector2 slope = (height(x, y) - Vector2(height(x + 1, y), height(x, y + 1))) / kTexel;
            return Color(Mix(stones[i], grains[i], 0.55f), 0.5f + slope, Mix(spots[i], patches[i], 0.6f));
        });
    }();
    return texture;
}

const std::shared_ptr<Texture>& content::GroundPatterns::Meadow() {
    static const auto texture = [] {
        const auto tufts = Bumps(18), blades = Bumps(102), fineBlades = Bumps(213), clumps = Bumps(218), land = Bumps(10),
                   patches = Bumps(51);
        // 0 where a bump crosses 0.5 and 1 at its extremes, so 1 - ridge draws bright lines along
        // the crossings: the blades.
        const auto ridge = [](float bump) { return std::abs(2 * bump - 1); };
        return Tile([&](int x, int y) {
            const int i = IndexOf(x, y), bent = static_cast<int>(17 * tufts[i]);  // the blades of a tuft lean together
            const float blade = 1 - ridge(blades[IndexOf(x + bent, y + bent)]) - 0.5f * ridge(fineBlades[i]);
            return Color(0.72f + 0.3f * (tufts[i] - 0.5f) + 0.55f * (blade - 0.5f), clumps[i], 0, Mix(patches[i], land[i], 0.6f));
        });
    }();
    return texture;
}

// Strewn one over the other. How far out a leaf hangs is spread evenly over the tile, so a gap of any share can be cut.
const std::shared_ptr<Texture>& content::GroundPatterns::Leaves() {
    static const auto texture = [] {
        constexpr int kLeaves = 2400;
        constexpr float kLength = 20, kWidth = 9;                                                          // texels, of half a leaf
        // A leaf covers 8 / 3 * 20 * 9 = 480 texels, so 2400 of them lie about 4.4 deep.
        constexpr float kLayers = kLeaves * kLength * kWidth * 8 / 3 / static_cast<float>(kSize * kSize);  // between two parabolas
        std::vector<Color> pixels(kSize * kSize, Color{0.2f, 0.5f, 0.5f, 0});
        std::mt19937 random;
        for (int leaf = 1; leaf <= kLeaves; ++leaf) {
            const int left = static_cast<int>(random() % kSize), low = static_cast<int>(random() % kSize);
            const float angle = glm::radians(static_cast<float>(random() % 360)), tone = static_cast<float>(random() % 256) / 255;
            // Share of the tile that the later leaves leave free, and so the share where this leaf
            // or a lower one ends up on top. Leaf 1200 gets exp(-2.2) = 0.11, the last one 1.
            // Cutting away alpha below 0.3 thus opens about 30% of the tile.
            const float out = std::exp(kLayers * (static_cast<float>(leaf) / kLeaves - 1));
            const Vector2 along(std::cos(angle), std::sin(angle)), across(-along.y, along.x);
            for (int y = 0; y < 2 * kLength; ++y)
                for (int x = 0; x < 2 * kLength; ++x) {
                    const Vector2 fromMiddle = Vector2(x, y) - kLength;
                    const float u = glm::dot(fromMiddle, along) / kLength, v = glm::dot(fromMiddle, across) / kWidth;
                    // Beyond the tips u * u exceeds 1 and the limit turns negative, so those
                    // texels are skipped whatever v is.
                    if (std::abs(v) > 1 - u * u) continue;
                    const Vector2 tilt = (0.35f * tone - 0.1f) * along + (v < 0 ? -0.2f : 0.2f) * across;  // folded along its middle
                    // Overwrites the leaves below, so the order of the loop has to match the
                    // growing value of out.
                    pixels[IndexOf(left + x, low + y)] = Color(0.25f + 0.55f * out + 0.2f * tone, 0.5f + tilt, out);
                }
        }
        return Texture::FromPixels(kSize, kSize, pixels);
    }();
    return texture;
}
