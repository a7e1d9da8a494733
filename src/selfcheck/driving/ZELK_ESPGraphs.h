#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "selfcheck/driving/ZELK_ESPSample.h"

namespace engine {
class Texture;
}

// The strip charts of the ESP bench: a ring buffer of the latest samples, plotted into four small textures, the newest on the right.
class ZELK_ESPGraphs {
public:
    static constexpr int GraphW = 600, GraphH = 60;  // pixels
    enum Graph { Yaw, Sideslip, Engagement, Brake, kGraphCount };

    explicit ZELK_ESPGraphs(int capacity);  // samples, 100 at least

    void PushGraphSample(const ZELK_ESPSample& sample);
    void UpdateGraphTextures();
    const engine::Texture& TextureOf(Graph graph) const { return *textures[graph]; }

    // The row of a value, from the bottom
    static int SignedToY(float v, float scale);
    static int UnsignedToY(float v, float scale);

private:
    const ZELK_ESPSample& FromOldest(int k) const;
    void Plot(const ZELK_ESPSample& older, const ZELK_ESPSample& newer, int x0, int x1);

    std::vector<ZELK_ESPSample> graphBuffer;
    int graphHead = 0, graphCount = 0;  // the slot to write next; slots that are filled

    std::array<std::vector<std::uint32_t>, kGraphCount> pixels;  // 8 bits a channel, as the textures keep them
    std::array<std::shared_ptr<engine::Texture>, kGraphCount> textures;
};
