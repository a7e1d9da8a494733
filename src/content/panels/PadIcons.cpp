/*
 * Draws the round buttons and the direction pad of a gamepad from formulas, once with letters and
 * once with figures, and hands both sets to the icons. A shape maps a point, with y upwards, to a
 * distance that is negative inside its lines. The smaller of two distances joins shapes, the
 * larger keeps their overlap, and Coverage turns the result into opacity.
 */
#include "content/panels/PadIcons.h"

#include "content/panels/Drawing.h"
#include "content/panels/PanelKit.h"
#include "input/rebinding/ZELK_GamepadIcons.h"

using namespace engine;
using namespace content::drawing;
using Pictures = ZELK_GamepadIcons::GamepadIcons;

namespace {

constexpr int kSize = 64;       // pixels
constexpr float kPen = 0.075f;  // half the width of a line
constexpr Color kGreen = content::kit::kGood, kRed = content::kit::kBad, kBlue = content::kit::kCool;
constexpr Color kYellow{1, 0.82f, 0.2f, 1}, kPink{0.95f, 0.55f, 0.85f, 1};

float LetterA(Vector2 p) {
    // Folding the plane at x = 0 lets one leg and half a bar draw both sides.
    const Vector2 half{std::abs(p.x), p.y};
    return std::min(Stroke(half, {0, 0.46f}, {0.36f, -0.42f}, kPen), Stroke(half, {0, -0.15f}, {0.24f, -0.15f}, kPen));
}

float LetterB(Vector2 p) {
    const Vector2 half{p.x, std::abs(p.y)};
    // The ring reaches from y = 0 to 0.44 and so meets the strokes at both ends. The second term
    // cuts off what lies left of x = 0.08, and the fold in y adds the lower bow.
    const float bow = std::max(Ring(half - Vector2(0.08f, 0.22f), 0.22f, kPen), 0.08f - p.x);
    return std::min(bow, Line(half, {{0.08f, 0.44f}, {-0.26f, 0.44f}, {-0.26f, 0}, {0.08f, 0}}, kPen));
}

float LetterX(Vector2 p) { return Stroke(glm::abs(p), {0, 0}, {0.32f, 0.44f}, kPen); }
float LetterY(Vector2 p) { return Line({std::abs(p.x), p.y}, {{0.33f, 0.42f}, {0, -0.04f}, {0, -0.46f}}, kPen); }

float Cross(Vector2 p) { return Stroke(glm::abs(p), {0, 0}, {0.38f, 0.38f}, kPen); }
float Circle(Vector2 p) { return Ring(p, 0.44f, kPen); }
// The absolute value turns the filled box into its edge, and taking off kPen gives that edge a
// width of 0.15.
float Square(Vector2 p) { return std::abs(Box(p, Vector2(0.38f), 0)) - kPen; }
float Triangle(Vector2 p) { return Line({std::abs(p.x), p.y}, {{0, 0.5f}, {0.46f, -0.3f}, {0, -0.3f}}, kPen); }

Pictures::Picture RoundButton(float (*mark)(Vector2), Color color) {
    return Draw(kSize, [=](Vector2 p) { return Color(Vector3(color), Coverage(std::min(Ring(p, 0.9f, 0.05f), mark(p)), kSize)); });
}

// A dim cross, of which one arm is lit
Pictures::Picture DirectionPad(Vector2 arm) {
    return Draw(kSize, [=](Vector2 p) {
        const float cross = std::min(Box(p, {0.95f, 0.3f}, 0.1f), Box(p, {0.3f, 0.95f}, 0.1f));
        // Negative beyond 0.3 along the arm. For the arm {0, 1} the point {0, 0.6} gives -0.3 and
        // is fully lit, while the middle gives 0.3 and stays at 0.25.
        const float lit = Coverage(0.3f - glm::dot(p, arm), kSize);
        return Color(1, 1, 1, Coverage(cross, kSize) * Mix(0.25f, 1, lit));
    });
}

Pictures Lettered() {
    return {.buttonSouth = RoundButton(LetterA, kGreen),
            .buttonNorth = RoundButton(LetterY, kYellow),
            .buttonEast = RoundButton(LetterB, kRed),
            .buttonWest = RoundButton(LetterX, kBlue),
            .dpadUp = DirectionPad({0, 1}),
            .dpadDown = DirectionPad({0, -1}),
            .dpadLeft = DirectionPad({-1, 0}),
            .dpadRight = DirectionPad({1, 0})};
}

Pictures WithFigures(Pictures pictures) {
    pictures.buttonSouth = RoundButton(Cross, kBlue);
    pictures.buttonNorth = RoundButton(Triangle, kGreen);
    pictures.buttonEast = RoundButton(Circle, kRed);
    pictures.buttonWest = RoundButton(Square, kPink);
    return pictures;
}

}

void content::GivePadPictures(ZELK_GamepadIcons& icons) {
    // Drawn on the first call and kept for later ones. The figures start from the lettered set,
    // whose direction pad they keep, so that set must be initialised first.
    static const Pictures lettered = Lettered(), figured = WithFigures(lettered);
    icons.xbox = lettered;
    icons.ps4 = figured;
}
