/*
 * Paints a body's inlays and wheel arch lips on its unrolled skin, into one texture of colour and
 * one of half the size for metal, roughness and clear coat. Painter turns each shape into a Frame
 * in metres and gives both canvases a brush; the brush asks SpotOf how deep a texel lies in the
 * frame, and Canvas makes a soft edge of that depth. Brightness and SheenOf go by the coatings in
 * FinishOf. Later shapes cover earlier ones, so the lips come first and a plate's characters after
 * its ground.
 */
#include "content/shape/Livery.h"

#include <algorithm>
#include <cmath>
#include <glm/packing.hpp>
#include <map>

#include "engine/math/Scalar.h"
#include "engine/render/Texture.h"

using namespace engine;

namespace {

using namespace content;
using Frame = Livery::Frame;

constexpr int kWidth = 2048, kHeight = 256;  // texels of about 3 mm
constexpr float kCornerRadius = 0.022f;      // m, of inlays

// A point of an inlay
struct Spot {
    Vector2 fromMiddle, half;  // m
    float depth;               // m within its edge
};

// The edges may slope, so the box is measured at this place's own x. Unless round, depth is the
// signed distance to a rounded box, negative outside. With half 0.1 by 0.05 m the radius is 0.3 *
// 0.05 = 0.015; in the middle beyond is (-0.085, -0.035) and the depth 0.015 + 0.035 = 0.05 m.
Spot SpotOf(const Frame& frame, Vector2 place) {
    const float along = Fraction(frame.from, frame.to, place.x);
    const Vector2 low(std::min(frame.from, frame.to), Mix(frame.low, frame.lowEnd, along));
    const Vector2 high(std::max(frame.from, frame.to), Mix(frame.high, frame.highEnd, along));
    const Vector2 fromMiddle = place - (low + high) / 2.0f, half = (high - low) / 2.0f;
    const float least = std::min(half.x, half.y);
    if (frame.round) return {fromMiddle, half, (1 - glm::length(fromMiddle / half)) * least};

    const float radius = std::min(kCornerRadius, 0.3f * least);
    const Vector2 beyond = glm::abs(fromMiddle) - half + radius;
    return {fromMiddle, half, radius - glm::length(glm::max(beyond, Vector2(0))) - std::min(std::max(beyond.x, beyond.y), 0.0f)};
}

// A triangle wave: 1 at whole periods, 0 halfway between. fract rounds down, so it runs on evenly
// through negative metres.
float Wave(float metres, float period) { return std::abs(2 * glm::fract(metres / period) - 1); }

// 0..1, the pattern of an inlay and the shade of its edge: what makes a flat picture look deep.
float Brightness(BodyPart part, const Spot& spot, bool round) {
    const float up = spot.fromMiddle.y / spot.half.y, edge = Mix(0.45f, 1, spot.depth / 0.006f);
    if (part == kGrille) {
        // Two sets of slanting bars cross, and the greater wave wins, so that they join into
        // diamonds. Brightness climbs from 0.12 where the lattice is 0.6 to 1 where it is 0.85;
        // the second factor darkens the outer 3 cm.
        const float lattice =
            std::max(Wave(spot.fromMiddle.x + 1.7f * spot.fromMiddle.y, 0.05f), Wave(spot.fromMiddle.x - 1.7f * spot.fromMiddle.y, 0.05f));
        return Mix(0.12f, 1, (lattice - 0.6f) * 4) * Mix(0.3f, 1, spot.depth / 0.03f);
    }
    if (part == kChrome) return 0.88f + 0.12f * up;
    if (part == kPlate) return spot.depth < 0.004f ? 0.15f : 1;
    if (FinishOf(part).coating != Coating::Lens) return 1;
    if (!round) return edge * (0.86f + 0.14f * Wave(spot.fromMiddle.x, 0.018f) * Wave(spot.fromMiddle.y, 0.018f) - 0.08f * up * up);

    const float radius = glm::length(spot.fromMiddle / spot.half);  // a bowl that mirrors the sky in its lower half, round a bulb
    // A ring at 0.45 of the radius is darkest, and 0.2 away from it the full value is back. The
    // blend toward 0.6 has a share of 0 at the lowest point of the rim and 1 at the highest.
    return edge * Mix(0.55f + 0.45f * SmoothStep(std::abs(radius - 0.45f) * 5), 0.6f, 0.5f * radius * (1 + up)) *
           (0.92f + 0.08f * Wave(radius, 0.2f));
}

// Metal, roughness and clear coat
Vector3 SheenOf(BodyPart part) {
    switch (FinishOf(part).coating) {
        case Coating::OwnPaint: return {0.45f, 0.38f, 1};
        case Coating::Polished: return {0.8f, 0.25f, 0};
        case Coating::Lens: return {0.1f, 0.4f, 1};
        case Coating::Matt: return {0, 0.85f, 0};
        default: return {0, 0.45f, 0};
    }
}

// Texels over a rectangle of the unrolled skin.
class Canvas {
public:
    Canvas(int width, int height, Vector2 low, Vector2 high)
        : size(width, height), low(low), texel((high - low) / Vector2(size)), texels(static_cast<std::size_t>(width) * height) {}

    // The brush gives a colour for each place in the rectangle, and in place of its alpha the metres within the shape's edge.
    void Paint(Vector2 from, Vector2 to, auto brush) {
        // The corners may come in either order, as those of mirrored frames do. A texel more on
        // each side leaves room for the soft edge; a shape wholly off the canvas gives an empty
        // loop.
        const glm::ivec2 first = glm::max(glm::ivec2((glm::min(from, to) - low) / texel) - 1, 0);
        const glm::ivec2 last = glm::min(glm::ivec2((glm::max(from, to) - low) / texel) + 1, size - 1);
        for (int y = first.y; y <= last.y; ++y)
            for (int x = first.x; x <= last.x; ++x) {
                const Vector4 stroke = brush(low + (Vector2(x, y) + 0.5f) * texel);
                // Cover is 0.5 on the edge itself, 1 half a texel within it and 0 half a texel
                // outside.
                const float cover = 0.5f + stroke.w / texel.x;
                std::uint32_t& painted = texels[y * size.x + x];
                // Texels start at 0, alpha included. Blending toward alpha 1 keeps them
                // premultiplied: half cover on a bare texel leaves half the colour and an alpha of
                // about 0.5.
                if (cover > 0) painted = glm::packUnorm4x8(Mix(glm::unpackUnorm4x8(painted), Color(Vector3(stroke), 1), cover));
            }
    }

    std::shared_ptr<Texture> Finish() const {
        auto texture = Texture::FromPixels(size.x, size.y, {}, Texture::Wrap::Clamp);
        texture->SetPixels(texels);
        return texture;
    }

private:
    const glm::ivec2 size;
    const Vector2 low, texel;  // m
    std::vector<std::uint32_t> texels;
};

class Painter {
public:
    Painter(const BodySpec& spec, const BodySurface& skin) : spec(spec), skin(skin) {}

    Livery Paint() {
        for (const BodySurface::Arch& arch : skin.arches) PaintLip(arch);
        for (const Inlay& inlay : spec.inlays) PaintInlay(inlay.part, Frame::Of(inlay, skin.outline));
        // The factors and offsets take low to 0 and high to 1.
        return {color.Finish(), finish.Finish(), Vector4(1.0f / (high - low), -low / (high - low))};
    }

private:
    void PaintLip(const BodySurface::Arch& arch) {
        const float middle = skin.outline.Metres(skin.outline.Around({RingPoint::Side, arch.z}));
        // A full disc is painted round the hub, of which only the outer 7 cm, or 12 mm without
        // cladding, reach past the arch's radius.
        const float reach = arch.radius + (spec.cladding ? 0.07f : 0.012f), bottom = arch.hub - reach, top = arch.hub + reach;
        PaintShape(kTrim, {middle - reach, middle + reach, bottom, top, bottom, top, true});
    }

    void PaintInlay(BodyPart part, Frame frame) {
        PaintShape(part, frame);
        if (part == kPlate) PaintNumber(frame);
        if (frame.from < 0 || frame.to > length) return;  // it crosses the middle
        // Both ends of the outline act as mirrors: 0.1 to 0.4 m becomes -0.1 to -0.4, which lies
        // in the margin. The image keeps from as the end where low and high hold, so slopes turn
        // round with it. A plate's image gets no characters, as they would read backward.
        for (const float mirror : {0.0f, length}) {
            Frame image = frame;
            image.from = 2 * mirror - frame.from;
            image.to = 2 * mirror - frame.to;
            PaintShape(part, image);
        }
    }

    void PaintShape(BodyPart part, const Frame& frame) {
        const Vector2 from(frame.from, std::min(frame.low, frame.lowEnd)), to(frame.to, std::max(frame.high, frame.highEnd));
        const Vector3 tint = FinishOf(part, spec.secondPaint).color, sheen = SheenOf(part);
        color.Paint(from, to, [&](Vector2 place) {
            const Spot spot = SpotOf(frame, place);
            return Vector4(tint * Brightness(part, spot, frame.round), spot.depth);
        });
        finish.Paint(from, to, [&](Vector2 place) { return Vector4(sheen, SpotOf(frame, place).depth); });
    }

    // The characters of a number plate are strokes between nine points, told as the keys of a number pad.
    void PaintNumber(const Frame& plate) {
        static const std::map<char, const char*> strokes{
            {'0', "17931"},    {'1', "482"},    {'2', "796413"},   {'3', "7931 46"}, {'4', "746 93"},  {'5', "974631"},
            {'6', "971364"},   {'7', "792"},    {'8', "17931 46"}, {'9', "647931"},  {'A', "1793 46"}, {'E', "9713 46"},
            {'H', "71 93 46"}, {'K', "71 943"}, {'L', "713"},      {'P', "17964"},   {'Z', "7913"}};
        const float high = 0.6f * (plate.high - plate.low), wide = 0.55f * high, step = 1.75f * wide;  // m
        const float written = step * static_cast<float>(spec.plate.size() - 1) + wide;
        Vector2 corner((plate.from + plate.to + written) / 2, (plate.low + plate.high - high) / 2);  // seen from outside, x runs left
        // Key 1 is at the corner and rows count upward: '6' has column 2 and row 1, so it lies a
        // full width along negative x and half the height up.
        const auto point = [&](char key) { return corner + Vector2(-((key - '1') % 3), (key - '1') / 3) * Vector2(wide, high) / 2.0f; };
        for (const char sign : spec.plate) {
            // Each key is joined to the next, and a space lifts the pen: "7931 46" draws 7-9, 9-3,
            // 3-1, then 4-6. An unknown sign draws nothing but still takes its step.
            const auto known = strokes.find(sign);
            for (const char* key = known == strokes.end() ? "" : known->second; *key; ++key)
                if (*key != ' ' && key[1] != ' ' && key[1]) PaintStroke(point(key[0]), point(key[1]), 0.095f * high);
            corner.x -= step;
        }
    }

    void PaintStroke(Vector2 from, Vector2 to, float radius) {
        color.Paint(glm::min(from, to) - radius, glm::max(from, to) + radius, [&](Vector2 place) {
            // The share of the way at which the line passes closest to the place. The two ends
            // must differ, or this divides by zero.
            const Vector2 nearest = Mix(from, to, glm::dot(place - from, to - from) / glm::dot(to - from, to - from));
            return Vector4(Vector3(FinishOf(kTrim).color), radius - glm::distance(place, nearest));
        });
    }

    const BodySpec& spec;
    const BodySurface& skin;
    // The order of these members matters: high is computed from length, and the canvases from low
    // and high.
    const float length = skin.outline.Metres(3);
    const Vector2 low{-Livery::kMargin, std::ranges::min(spec.sill.keys, {}, &Curve::Key::y).y - 0.02f};
    const Vector2 high{length + Livery::kMargin, std::ranges::max(spec.shoulder.keys, {}, &Curve::Key::y).y + 0.02f};
    Canvas color{kWidth, kHeight, low, high}, finish{kWidth / 2, kHeight / 2, low, high};
};

}

Finish content::FinishOf(BodyPart part, Color secondPaint) {
    switch (part) {
        case kRoofPaint: return {Coating::LinedPaint};
        case kSecondPaint: return {Coating::OwnPaint, secondPaint};
        case kTrim: return {Coating::Plastic, {0.06f, 0.06f, 0.065f, 1}};
        case kGrille: return {Coating::Matt, {0.2f, 0.2f, 0.21f, 1}};
        case kChrome: return {Coating::Polished, {0.8f, 0.81f, 0.83f, 1}};
        case kPlate: return {Coating::Plastic, {0.8f, 0.8f, 0.76f, 1}};
        case kUnderbody: return {Coating::Matt, {0.13f, 0.13f, 0.135f, 1}};
        case kCastMetal: return {Coating::Plastic, {0.33f, 0.34f, 0.35f, 1}};
        case kInterior: return {Coating::Upholstery, {0.26f, 0.26f, 0.27f, 1}};
        case kLining: return {Coating::Upholstery, {0.42f, 0.42f, 0.43f, 1}};
        case kSeat: return {Coating::Upholstery};
        case kDisplay: return {Coating::Lens, {0.1f, 0.24f, 0.36f, 1}};
        case kClearLens:
        case kLowBeamLens:
        case kHighBeamLens:
        case kReverseLens: return {Coating::Lens, {0.82f, 0.85f, 0.9f, 1}};
        case kBrakeLens: return {Coating::Lens, {0.62f, 0.03f, 0.025f, 1}};
        case kTailLens: return {Coating::Lens, {0.74f, 0.04f, 0.03f, 1}};
        case kAmberLens:
        case kIndicatorLens: return {Coating::Lens, {0.8f, 0.38f, 0.04f, 1}};
        case kGlass: return {Coating::Lens, {0.1f, 0.115f, 0.13f, 1}};  // where nobody looks through it
        default: return {Coating::Paint};
    }
}

// An end height of 0 or less counts as not given, and that edge runs level: low 0.6 with lowEnd 0
// gives 0.6 at both ends.
Frame Frame::Of(const Inlay& inlay, const Ring& outline) {
    return {outline.Metres(outline.Around(inlay.from)),  outline.Metres(outline.Around(inlay.to)),       inlay.low,  inlay.high,
            inlay.lowEnd > 0 ? inlay.lowEnd : inlay.low, inlay.highEnd > 0 ? inlay.highEnd : inlay.high, inlay.round};
}

Livery content::PaintLivery(const BodySpec& spec, const BodySurface& skin) { return Painter(spec, skin).Paint(); }
