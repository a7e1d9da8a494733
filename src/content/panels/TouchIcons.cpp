#include "content/panels/TouchIcons.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/math/Scalar.h"
#include "engine/render/Texture.h"

using namespace engine;

namespace {

constexpr int kSize = 256;  // pixels; places reach from -1 to 1

// Shapes are distances to their edge, negative inside. The lesser of two is both together, the greater what they share.
float Disc(Vector2 place, float radius) { return glm::length(place) - radius; }
float Ring(Vector2 place, float radius, float half) { return std::abs(glm::length(place) - radius) - half; }

float Box(Vector2 place, Vector2 half, float corner) {
    const Vector2 beyond = glm::abs(place) - half + corner;
    return glm::length(glm::max(beyond, Vector2())) + std::min(std::max(beyond.x, beyond.y), 0.0f) - corner;
}

float Stroke(Vector2 place, Vector2 from, Vector2 to, float half) {
    const Vector2 way = to - from;
    return glm::length(place - from - way * Clamp01(glm::dot(place - from, way) / glm::dot(way, way))) - half;
}

float Inside(float distance) { return Clamp01(0.5f - distance * (kSize / 2)); }  // 0..1, with a soft edge of a pixel

template <class ColorAt>
std::shared_ptr<Texture> Draw(ColorAt colorAt) {
    std::vector<Color> pixels;
    pixels.reserve(kSize * kSize);
    for (int y = 0; y < kSize; ++y)
        for (int x = 0; x < kSize; ++x) pixels.push_back(colorAt((Vector2(x, y) + 0.5f) / (kSize / 2.0f) - 1.0f));
    return Texture::FromPixels(kSize, kSize, pixels, Texture::Wrap::Clamp);
}

template <class Shape>
std::shared_ptr<Texture> DrawWhite(Shape shape) {
    return Draw([&](Vector2 place) { return Color(1, 1, 1, Inside(shape(place))); });
}

float Frame(Vector2 place) { return Ring(place, 0.95f, 0.022f); }

template <class Shape>
std::shared_ptr<Texture> DrawSign(Shape shape) {
    return DrawWhite([&](Vector2 place) { return std::min(Frame(place), shape(place)); });
}

float Chevron(Vector2 place) { return Stroke({place.x, std::abs(place.y)}, {0.2f, 0}, {-0.14f, 0.34f}, 0.085f); }

// With a tread of three grooves
float Pedal(Vector2 place, Vector2 half) {
    const float apart = half.y * 0.5f, nearest = Clamp(std::nearbyint(place.y / apart), -1, 1) * apart;
    const float groove = Box(place - Vector2(0, nearest), {half.x - 0.1f, 0.03f}, 0.03f);
    return std::max(Box(place, half, 0.12f), -groove);
}

// The lamp in the instruments, but for its letter
float Handbrake(Vector2 place) {
    return std::min(Ring(place, 0.44f, 0.04f), std::max(Ring(place, 0.64f, 0.04f), std::abs(place.y) - 0.36f));
}

// Four arrows
float Move(Vector2 place) {
    const Vector2 a = glm::abs(place), arrow(std::max(a.x, a.y), std::min(a.x, a.y));
    return std::min(Stroke(arrow, {0, 0}, {0.6f, 0}, 0.055f), Stroke(arrow, {0.6f, 0}, {0.42f, 0.18f}, 0.055f));
}

Color Wheel(Vector2 place) {
    constexpr Color kLeather{0.07f, 0.08f, 0.1f, 0.85f}, kEdge{1, 1, 1, 0.75f}, kMark{1, 0.58f, 0, 1};
    const float rim = Ring(place, 0.85f, 0.115f), hub = Disc(place, 0.25f);
    const float across = Box(place - Vector2(0, 0.02f), {0.8f, 0.09f}, 0), down = Box(place + Vector2(0, 0.4f), {0.09f, 0.4f}, 0);
    const float shape = std::min({rim, hub, across, down});
    const float mark = std::max(rim + 0.03f, std::abs(place.x) - 0.06f) + (place.y > 0 ? 0 : 1);  // up when it is straight
    Color color = glm::mix(kEdge, kLeather, Inside(shape + 0.03f));
    color = glm::mix(color, kMark, Inside(mark));
    color.a *= Inside(shape);
    return color;
}

}

const content::TouchIcons& content::TouchIcons::Drawn() {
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
        .move = DrawSign(Move),
        .wheel = Draw(Wheel),
    };
    return pictures;
}
