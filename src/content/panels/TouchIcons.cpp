/*
 * Draws the pictures of the touch controls once and keeps them together. Most are distance
 * formulas, negative inside, drawn in white; the signs among them are joined with a common ring.
 * The wheel has colours of its own, so Wheel gives a colour for each point instead of a distance.
 */
#include "content/panels/TouchIcons.h"

#include "content/panels/Drawing.h"

using namespace engine;
using namespace content::drawing;

namespace {

constexpr int kSize = 256;  // pixels

float Inside(float distance) { return Coverage(distance, kSize); }

template <class Shape>
std::shared_ptr<Texture> DrawWhite(Shape shape) {
    return DrawShape(kSize, shape);
}

float Frame(Vector2 place) { return Ring(place, 0.95f, 0.022f); }

template <class Shape>
std::shared_ptr<Texture> DrawSign(Shape shape) {
    return DrawWhite([&](Vector2 place) { return std::min(Frame(place), shape(place)); });
}

float Chevron(Vector2 place) { return Stroke({place.x, std::abs(place.y)}, {0.2f, 0}, {-0.14f, 0.34f}, 0.085f); }

// With a tread of three grooves
float Pedal(Vector2 place, Vector2 half) {
    // Finds the nearest of three grooves at -apart, 0 and apart. With half.y = 0.5 they are 0.25
    // apart: y = 0.2 rounds to 1 and belongs to the groove at 0.25, and y = 0.45 rounds to 2,
    // which the clamp brings back to 1.
    const float apart = half.y * 0.5f, nearest = Clamp(std::nearbyint(place.y / apart), -1, 1) * apart;
    const float groove = Box(place - Vector2(0, nearest), {half.x - 0.1f, 0.03f}, 0.03f);
    return std::max(Box(place, half, 0.12f), -groove);
}

// The lamp in the instruments, but for its letter
float Handbrake(Vector2 place) {
    // The last term keeps the outer ring where |y| is below 0.36, as an arc on either side.
    return std::min(Ring(place, 0.44f, 0.04f), std::max(Ring(place, 0.64f, 0.04f), std::abs(place.y) - 0.36f));
}

Color Wheel(Vector2 place) {
    constexpr Color kLeather{0.07f, 0.08f, 0.1f, 0.85f}, kEdge{1, 1, 1, 0.75f}, kMark{1, 0.58f, 0, 1};
    const float rim = Ring(place, 0.85f, 0.115f), hub = Disc(place, 0.25f);
    const float across = Box(place - Vector2(0, 0.02f), {0.8f, 0.09f}, 0), down = Box(place + Vector2(0, 0.4f), {0.09f, 0.4f}, 0);
    const float shape = std::min({rim, hub, across, down});
    // Adding 1 pushes the lower half of the rim outside, so the mark is left at the top alone.
    const float mark = std::max(rim + 0.03f, std::abs(place.x) - 0.06f) + (place.y > 0 ? 0 : 1);  // up when it is straight
    // Leather begins 0.03 inside the shape, which leaves a light edge around it. The alpha is
    // multiplied last, so that it cuts the edge, the leather and the mark alike.
    Color color = glm::mix(kEdge, kLeather, Inside(shape + 0.03f));
    color = glm::mix(color, kMark, Inside(mark));
    color.a *= Inside(shape);
    return color;
}

}

const content::TouchIcons& content::TouchIcons::Drawn() {
    // The initialisers have to keep the order of the fields in the struct.
    static const TouchIcons pictures{
        .disc = DrawWhite([](Vector2 place) { return Disc(place, 0.95f); }),
        .ring = DrawWhite(Frame),
        .left = DrawSign([](Vector2 place) { return Chevron(-place); }),
        .right = DrawSign(Chevron),
        .throttle = DrawSign([](Vector2 place) {
            return Pedal(place, {0.27f, 0.5f});
        }),
        .brake = DrawSign([](Vector2 place) {
            return Pedal(place, {0.48f, 0.33f});
        }),
        .handbrake = DrawSign(Handbrake),
        .wheel = Draw(kSize, Wheel),
    };
    return pictures;
}
