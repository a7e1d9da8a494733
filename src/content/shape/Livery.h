#pragma once

#include <memory>

#include "content/shape/BodySurface.h"

namespace engine {
class Texture;
}

namespace content {

// How the body's shader treats a face; the numbers are those of Body.glsl.
enum class Coating { Paint, LinedPaint, OwnPaint, Plastic, Polished, Lens, Matt, Upholstery };

struct Finish {
    Coating coating;
    engine::Color color{1};
};
Finish FinishOf(BodyPart part, engine::Color secondPaint = engine::Color{1});

// The inlays of a body, painted on its unrolled skin: x is Ring::Metres of its outline, y the height above the road.
// The left side repeats the right one, but for a margin on both ends, in which number plates can be read.
struct Livery {
    static constexpr float kMargin = 0.5f;  // m

    // Where an inlay lies on it
    struct Frame {
        float from, to;                    // m
        float low, high, lowEnd, highEnd;  // m
        bool round;

        static Frame Of(const Inlay& inlay, const Ring& outline);
    };

    std::shared_ptr<engine::Texture> color;   // premultiplied by the alpha, which is 0 where the paint shows
    std::shared_ptr<engine::Texture> finish;  // metal, roughness, clear coat; likewise
    engine::Vector4 toTexture;                // factors and offsets of x and y
};

Livery PaintLivery(const BodySpec& spec, const BodySurface& skin);

}
