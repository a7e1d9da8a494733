/*
 * Draws the signs of the panels from formulas and keeps each as a texture. A formula takes a
 * point, with x to the right, y up and the sign reaching about 1 from the middle, and gives a
 * distance: negative inside the sign, positive outside. Shapes are joined with min, and cut away
 * with max and the negated shape. PictureOf looks for a finished texture first; for a new sign it
 * hands DrawShape a function that calls Shape, which picks the formula.
 */
#include "content/panels/Signs.h"

#include <array>

#include "content/panels/Drawing.h"

using namespace content::drawing;
using content::Sign;

namespace {

constexpr int kSize = 64;      // pixels
constexpr float kPen = 0.09f;  // half the width of a line

// The distance is 0 on the edge of the shape, so the line lies kPen to either side of that edge.
float Outline(float shape) { return std::abs(shape) - kPen; }
// Folds the left half onto the right one, so that a formula describes one side and gets both.
// Flipped does the same with the lower half.
Vector2 Mirrored(Vector2 p) { return {std::abs(p.x), p.y}; }
Vector2 Flipped(Vector2 p) { return {p.x, std::abs(p.y)}; }

float Chevron(Vector2 p) { return Stroke(Flipped(p), {0.3f, 0}, {-0.25f, 0.55f}, 0.11f); }
float Cross(Vector2 p) { return Stroke(glm::abs(p), {0, 0}, {0.58f, 0.58f}, 0.11f); }
float Bar(Vector2 p) { return Stroke(p, {-0.65f, 0}, {0.65f, 0}, 0.11f); }
// The corners at y = -1 carry the polygon across the fold. If it ended at y = 0, the distance
// would be 0 there and a seam would run along the middle of the arrow.
float Arrow(Vector2 p) { return Polygon(Flipped(p), {{0.9f, 0}, {0, 0.72f}, {0, 0.3f}, {-0.8f, 0.3f}, {-0.8f, -1}, {0.9f, -1}}); }

float Home(Vector2 p) {
    return std::min(Stroke(Mirrored(p), {0, 0.78f}, {0.82f, 0.05f}, kPen),
                    Line(Mirrored(p), {{0.56f, 0.2f}, {0.56f, -0.72f}, {0, -0.72f}}, kPen));
}

float Retry(Vector2 p) {
    // The box opens the ring from x = -1 to -0.4 and y = -0.12 to 0.32, so that the arrowhead has
    // a gap beneath it.
    const float arc = std::max(Ring(p, 0.66f, kPen), -Box(p - Vector2(-0.7f, 0.1f), {0.3f, 0.22f}, 0));
    return std::min(arc, Polygon(p, {{-0.85f, 0.8f}, {-0.85f, 0.2f}, {-0.25f, 0.2f}}));
}

float Rewind(Vector2 p) {
    // Taking 0.07 off the distance grows the triangle by that much and rounds its corners. Before
    // that, the two reach from x = -0.84 to -0.12 and from -0.02 to 0.7.
    const auto triangle = [](Vector2 at) { return Polygon(at, {{0, 0.5f}, {0, -0.5f}, {-0.72f, 0}}) - 0.07f; };
    return std::min(triangle(p + Vector2(0.12f, 0)), triangle(p - Vector2(0.7f, 0)));
}

// An arrow into a tray
float Save(Vector2 p) {
    return std::min(Line(Mirrored(p), {{0.4f, 0.16f}, {0, -0.24f}, {0, 0.78f}}, kPen),
                    Line(Mirrored(p), {{0.74f, -0.3f}, {0.74f, -0.72f}, {0, -0.72f}}, kPen));
}

float Photo(Vector2 p) {
    return std::min({Outline(Box(p + Vector2(0, 0.08f), {0.82f, 0.56f}, 0.16f)), Ring(p + Vector2(0, 0.08f), 0.26f, kPen),
                     Box(p - Vector2(0, 0.6f), {0.32f, 0.14f}, 0.08f)});
}

float Film(Vector2 p) {
    return std::min(Outline(Box(p + Vector2(0.25f, 0), {0.58f, 0.5f}, 0.16f)),
                    Polygon(p, {{0.4f, 0.12f}, {0.92f, 0.48f}, {0.92f, -0.48f}, {0.4f, -0.12f}}));
}

float Wrench(Vector2 p) {
    const float solid = std::min(Stroke(p, {-0.66f, -0.66f}, {0.3f, 0.3f}, 0.17f), Disc(p - 0.38f, 0.48f));
    // The jaw is cut beyond the edge of the head, up to (1, 1), so that it is open at its end.
    return std::max(solid, -Stroke(p, {0.42f, 0.42f}, {1, 1}, 0.19f));
}

float Speaker(Vector2 p) {
    // The last term is negative where x exceeds |y|, which leaves the right-hand quarter of both
    // rings.
    const float waves = std::max(std::min(Ring(p, 0.42f, 0.08f), Ring(p, 0.78f, 0.08f)), std::abs(p.y) - p.x);
    return std::min(waves, Polygon(Flipped(p), {{0, 0.7f}, {-0.45f, 0.28f}, {-0.85f, 0.28f}, {-0.85f, -1}, {0, -1}}));
}

float Gamepad(Vector2 p) {
    const Vector2 cross = glm::abs(p + Vector2(0.42f, -0.05f));
    const float body = std::min(Box(p - Vector2(0, 0.06f), {0.85f, 0.46f}, 0.4f), Stroke(Mirrored(p), {0.56f, 0}, {0.68f, -0.38f}, 0.28f));
    return std::max(body,
                    -std::min({Box(cross, {0.24f, 0.08f}, 0), Box(cross, {0.08f, 0.24f}, 0), Disc(p - Vector2(0.44f, 0.05f), 0.16f)}));
}

// The gates of a gear lever
float Gears(Vector2 p) {
    // gate.x is the distance to the nearest of three columns at x = -0.66, 0 and 0.66. For p.x =
    // -0.5, a.x is 0.5 and |0.5 - 0.66| = 0.16 is the smaller. One stroke and one disc thus draw
    // three columns with a knob at both ends.
    const Vector2 a = glm::abs(p), gate(std::min(a.x, std::abs(a.x - 0.66f)), a.y);
    return std::min({Stroke(a, {0, 0}, {0.66f, 0}, kPen), Stroke(gate, {0, 0}, {0, 0.6f}, kPen), Disc(gate - Vector2(0, 0.62f), 0.19f)});
}

float Person(Vector2 p) { return std::min(Disc(p - Vector2(0, 0.42f), 0.38f), std::max(Disc(p + Vector2(0, 0.85f), 0.76f), -0.8f - p.y)); }

float Car(Vector2 p) {
    const Vector2 m = Mirrored(p);
    const float body = std::min(Box(m + Vector2(0, 0.18f), {0.88f, 0.32f}, 0.14f), Box(m - Vector2(0.6f, -0.55f), {0.18f, 0.18f}, 0.08f));
    return std::min(std::max(body, -Disc(m - Vector2(0.56f, -0.16f), 0.14f)), Line(m, {{0.68f, 0.1f}, {0.48f, 0.6f}, {0, 0.6f}}, kPen));
}

float Headlight(Vector2 p) {
    // The disc is cut at x = 0.08 before its outline is taken, so that the line also runs down the
    // flat side.
    float sign = Outline(std::max(Disc(p - Vector2(0.28f, 0), 0.56f), 0.08f - p.x));
    for (const float y : {-0.42f, 0.04f, 0.5f}) sign = std::min(sign, Stroke(p, {-0.26f, y}, {-0.84f, y - 0.16f}, 0.08f));
    return sign;
}

float Hazard(Vector2 p) {
    const float triangle = Polygon(p, {{0, 0.8f}, {0.86f, -0.68f}, {-0.86f, -0.68f}});
    // Adding 0.29 moves the edge that far into the triangle, for a second and thinner line within
    // the first.
    return std::min(std::abs(triangle) - 0.08f, std::abs(triangle + 0.29f) - 0.05f);
}

float Fuel(Vector2 p) {
    const float pump = std::max(Box(p + Vector2(0.2f, 0), {0.48f, 0.82f}, 0.12f), -Box(p - Vector2(-0.2f, 0.4f), {0.3f, 0.22f}, 0.04f));
    return std::min(pump, Line(p, {{0.3f, -0.05f}, {0.5f, -0.5f}, {0.76f, -0.5f}, {0.76f, 0.35f}, {0.52f, 0.62f}}, 0.07f));
}

float Flame(Vector2 p) {
    const auto drop = [](Vector2 at) {
        return std::min(Disc(at + Vector2(0, 0.3f), 0.6f), Polygon(at, {{0.12f, 0.95f}, {0.54f, -0.04f}, {-0.5f, 0.03f}}));
    };
    // Multiplying the point by 2.2 shrinks the drop by as much, and the division brings its
    // distance back to the scale of the outer one. The hollow reaches from y = -0.91 to -0.07
    // while the outer drop ends at -0.9, so the flame is open at its foot.
    return std::max(drop(p), -drop((p + Vector2(0, 0.5f)) * 2.2f) / 2.2f);
}

float Heat(Vector2 p) {
    float sign = std::min(Stroke(p, {-0.15f, 0.78f}, {-0.15f, -0.4f}, 0.14f), Disc(p + Vector2(0.15f, 0.52f), 0.36f));
    for (const float y : {0.1f, 0.38f, 0.66f}) sign = std::min(sign, Stroke(p, {0.2f, y}, {0.55f, y}, 0.07f));
    return sign;
}

// A flat one, cut through
float Tyre(Vector2 p) {
    const float wall = Line(Mirrored(p), {{0.5f, 0.75f}, {0.78f, 0.2f}, {0.8f, -0.25f}, {0.6f, -0.72f}, {0, -0.72f}}, 0.1f);
    return std::min({wall, Stroke(p, {0, 0.55f}, {0, 0.05f}, 0.11f), Disc(p + Vector2(0, 0.32f), 0.13f)});
}

// A sign that gets no case here ends at the last return and comes out blank.
float Shape(Sign sign, Vector2 p) {
    switch (sign) {
        case Sign::Plate:
        case Sign::Disc: return Disc(p, 1);
        case Sign::Ring: return Ring(p, 0.86f, 0.12f);
        // The fold turns the second bar into two, at y = 0.5 and -0.5.
        case Sign::Menu: return std::min(Bar(p), Bar(Flipped(p) - Vector2(0, 0.5f)));
        case Sign::Close: return Cross(p);
        case Sign::Check: return Line(p, {{-0.65f, 0}, {-0.2f, -0.48f}, {0.68f, 0.5f}}, 0.12f);
        // Chevron points right, with its tip at (0.3, 0). Swapping the coordinates puts the tip at
        // (0, 0.3), and the minus in the next case puts it at (0, -0.3).
        case Sign::Up: return Chevron({p.y, p.x});
        case Sign::Down: return Chevron({-p.y, p.x});
        case Sign::Left: return Chevron(-p);
        case Sign::Right: return Chevron(p);
        case Sign::Plus: return std::min(Bar(p), Bar({p.y, p.x}));
        case Sign::Minus: return Bar(p);
        case Sign::Play: return Polygon(p, {{-0.42f, 0.62f}, {0.66f, 0}, {-0.42f, -0.62f}}) - 0.08f;
        case Sign::Pause: return Box(Mirrored(p) - Vector2(0.35f, 0), {0.18f, 0.68f}, 0.08f);
        case Sign::Rewind: return Rewind(p);
        case Sign::Save: return Save(p);
        case Sign::Home: return Home(p);
        case Sign::Retry: return Retry(p);
        case Sign::Photo: return Photo(p);
        case Sign::Film: return Film(p);
        case Sign::Wrench: return Wrench(p);
        case Sign::Display:
            return std::min(Outline(Box(p - Vector2(0, 0.16f), {0.8f, 0.52f}, 0.12f)), Stroke(p, {-0.4f, -0.72f}, {0.4f, -0.72f}, kPen));
        case Sign::Speaker: return Speaker(p);
        case Sign::Gamepad: return Gamepad(p);
        case Sign::Gears: return Gears(p);
        case Sign::Shield: return Line(Mirrored(p), {{0, 0.84f}, {0.68f, 0.58f}, {0.66f, -0.05f}, {0.42f, -0.52f}, {0, -0.85f}}, kPen);
        case Sign::Person: return Person(p);
        case Sign::Chart:
            return Line(p, {{-0.85f, -0.1f}, {-0.45f, -0.1f}, {-0.2f, 0.68f}, {0.2f, -0.68f}, {0.45f, -0.1f}, {0.85f, -0.1f}}, kPen);
        case Sign::Car: return Car(p);
        case Sign::Headlight: return Headlight(p);
        case Sign::TurnLeft: return Arrow(-p);
        case Sign::TurnRight: return Arrow(p);
        case Sign::Hazard: return Hazard(p);
        case Sign::Power:
            return std::min(std::max(Ring(p + Vector2(0, 0.08f), 0.68f, kPen), -Box(p - Vector2(0, 0.6f), Vector2(0.32f), 0)),
                            Stroke(p, {0, 0.8f}, {0, 0.05f}, kPen));
        case Sign::Hitch:
            return std::min(Line(p, {{-0.8f, -0.55f}, {0.15f, -0.55f}, {0.45f, -0.25f}, {0.45f, 0.2f}}, 0.13f),
                            Disc(p - Vector2(0.45f, 0.42f), 0.32f));
        case Sign::Fuel: return Fuel(p);
        case Sign::Bolt:
            return Polygon(p, {{0.28f, 0.92f}, {-0.58f, -0.14f}, {-0.08f, -0.14f}, {-0.28f, -0.92f}, {0.58f, 0.2f}, {0.08f, 0.2f}});
        case Sign::Flame: return Flame(p);
        case Sign::Heat: return Heat(p);
        case Sign::Tyre: return Tyre(p);
        case Sign::None:
        case Sign::Count: break;
    }
    // Outside by a wide margin at every point, so nothing is drawn.
    return 1;
}

}

const std::shared_ptr<engine::Texture>& content::PictureOf(Sign sign) {
    // One slot for each sign before Count, None included. Plate and Disc look alike but have a
    // slot and a texture each. The slots last as long as the program runs, so the returned
    // reference may be kept.
    static std::array<std::shared_ptr<engine::Texture>, static_cast<std::size_t>(Sign::Count)> pictures;
    auto& picture = pictures[static_cast<std::size_t>(sign)];
    if (!picture) picture = DrawShape(kSize, [sign](Vector2 place) { return Shape(sign, place); });
    return picture;
}
