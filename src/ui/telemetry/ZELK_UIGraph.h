#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/ui/Drawable.h"

namespace engine {
struct Curve;
}

// A line chart of any number of series, each a ring buffer with its oldest sample at the left edge.
class ZELK_UIGraph : public engine::Drawable {
public:
    struct GraphSeries {
        std::string label = "Series";
        engine::Color color{0, 1, 0, 1};
        float lineWidth = 1.5f;  // units
        std::vector<float> samples;
        int head = 0, count = 0;  // where the next one goes; how many are held

        float operator[](int age) const;  // 0: the oldest
    };

    int maxSamples = 256;  // of each series; another number drops its history
    bool autoRange = true;
    engine::Vector2 fixedRange{0, 1};  // else the values at the bottom and at the top
    bool showGrid = true;
    engine::Color gridColor{1, 1, 1, 0.1f};
    int gridLinesX = 4, gridLinesY = 4;  // columns, rows; negative: no lines
    engine::Color backgroundColor{0, 0, 0, 0.5f};
    std::vector<GraphSeries> series;

    // An index outside the list is ignored.
    void PushSample(int seriesIndex, float value);
    void PushSamples(std::span<const float> values);  // one for each series
    void SetStaticCurve(int seriesIndex, const engine::Curve& curve, float xMin, float xMax, int resolution);
    void Clear();

    engine::Vector2 Range() const;  // bottom, top

protected:
    void OnBuild(engine::Quads& quads) override;

private:
    void AddGrid(engine::Quads& quads, engine::Rectangle area) const;
};
