/*
 * Builds simple houses out of flat shapes and boxes in a shared batch. A Facade is one wall with
 * coordinates of its own, x to the right and y up from the middle of its foot, as seen from
 * outside; At turns these into places in the world. Windows, doors and other shapes go through
 * Shape, on layers a little before the wall. Building makes the facades with Wall and uses them
 * itself for the gables and the roof.
 */
#include "content/scenery/Building.h"

#include <array>
#include <cmath>
#include <vector>

using namespace engine;
using content::Building;
using content::Facade;

namespace {

constexpr float kLayer = 0.04f;        // m, so that the depth buffer tells them apart from afar
constexpr Vector2 kPane{0.55f, 0.6f};  // m, about
constexpr Color kWoodwork = With(content::Pattern::Plaster, {0.93f, 0.92f, 0.88f});

// Clockwise from the top: 0 gives (0, 1) and 90 gives (1, 0). Arch and Disc rely on it for the
// clockwise order that Shape expects.
Vector2 OnClock(float degrees) { return {std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees))}; }

std::array<Vector2, 4> Rectangle(Vector2 center, Vector2 size) {
    const Vector2 low = center - size / 2.0f, high = center + size / 2.0f;
    return {low, {low.x, high.y}, high, {high.x, low.y}};
}

}

// Facade

Vector3 Facade::At(Vector2 place, float before) const { return foot + glm::cross(kUp, inward) * place.x + kUp * place.y - inward * before; }

void Facade::Shape(std::span<const Vector2> clockwise, Color color, int layer, Vector2 pane) const {
    std::vector<Vector3> corners;
    std::vector<Vector2> uvs;
    for (const Vector2& place : clockwise) {
        corners.push_back(At(place, kLayer * static_cast<float>(layer)));
        // Measured from the first corner, so the pattern starts there and repeats once for each
        // pane.
        uvs.push_back((place - clockwise.front()) / pane);
    }
    batch.Flat(corners, color, uvs);
}

void Facade::Patch(Vector2 center, Vector2 size, Color color, int layer) const {
    // Stretches the panes so that a whole number fits. A width of 1.3 holds 2.4 of them, rounded
    // to 2 of 0.65 each; the max leaves one pane where the rounding gives 0.
    Shape(Rectangle(center, size), color, layer, size / glm::max(glm::round(size / kPane), 1.0f));
}

void Facade::Arch(float x, float bottom, Vector2 size, Color color, int layer) const {
    // The height includes the round top, so it should be at least half the width. A size of 2 by 3
    // rises straight for 2 m and ends in a half circle of radius 1.
    const float radius = size.x / 2;
    std::vector<Vector2> outline{{x - radius, bottom}};
    for (float degrees = -90; degrees <= 90; degrees += 30)
        outline.push_back(Vector2(x, bottom + size.y - radius) + OnClock(degrees) * radius);
    outline.emplace_back(x + radius, bottom);
    Shape(outline, color, layer, Vector2(size.x / 3, kPane.y));
}

void Facade::Disc(Vector2 center, float radius, Color color, int layer) const {
    std::vector<Vector2> outline;
    for (float degrees = 0; degrees < 360; degrees += 22.5f) outline.push_back(center + OnClock(degrees) * radius);
    Shape(outline, color, layer, kPane);
}

void Facade::Ledge(Vector2 center, Vector3 size, Color color) const {
    // Half its depth before the wall, so that its back touches it. On walls that face along x,
    // width and depth change places, as the box is measured along the world's axes.
    batch.Box(At(center, size.z / 2), inward.x == 0 ? size : Vector3(size.z, size.y, size.x), color);
}

void Facade::Window(Vector2 center, Vector2 size, bool lit) const {
    // Leaves 11 cm of woodwork showing on each side of the panes.
    Patch(center, size + 0.22f, kWoodwork);
    Patch(center, size, With(lit ? Pattern::LitWindow : Pattern::Window, kWoodwork), 2);
}

void Facade::Door(float x, float threshold, Color color) const {
    Patch({x, threshold + 1.25f}, {1.35f, 2.5f}, kWoodwork);
    Patch({x, threshold + 1}, {1.05f, 2}, With(Pattern::Planks, color), 2);
    Patch({x, threshold + 2.22f}, {1.05f, 0.32f}, With(Pattern::LitWindow, kWoodwork), 2);
}

// Building

Facade Building::Wall(Side side) const {
    // Indexed by Side, so the order has to follow that enum.
    constexpr Vector3 kInward[]{{0, 0, 1}, {1, 0, 0}, {0, 0, -1}, {-1, 0, 0}};
    return {batch, foot - kInward[side] * size / 2.0f, kInward[side], side == kFront || side == kBack ? size.x : size.z};
}

void Building::AddWalls() const { batch.Box(foot + kUp * size.y / 2.0f, size, walls); }

// Each gable's end of the roof is built as seen from there, with the slope to its right.
void Building::AddRoof(float rise, float eaves, Color color) const {
    constexpr float kVerge = 0.4f, kThick = 0.24f;  // m
    const float half = size.x / 2;
    // The eaves carry on down the slope. With a half width of 4, a rise of 3 and eaves of 0.4, the
    // roof ends at x = 4.4 and 0.3 below the top of the wall.
    const Vector2 ridge(0, size.y + rise), right(half + eaves, size.y - eaves * rise / half), left(-right.x, right.y), thick(0, kThick);
    for (const Side side : {kFront, kBack}) {
        const Facade gable = Wall(side);
        const auto near = [&](Vector2 place) { return gable.At(place, kVerge); };
        // Through the whole house and out beyond the other gable by the same verge.
        const auto far = [&](Vector2 place) { return gable.At(place, -size.z - kVerge); };
        gable.Shape(std::array{Vector2(-half, size.y), ridge, Vector2(half, size.y)}, walls, 0);
        batch.Flat(std::array{near(ridge + thick), far(ridge + thick), far(right + thick), near(right + thick)},
                   With(Pattern::Tiles, color));
        // The underside, with its corners in the reverse order so that it faces down.
        batch.Flat(std::array{near(right), far(right), far(ridge), near(ridge)}, Shaded(kWoodwork, 0.6f));
        batch.Flat(std::array{near(left), near(left + thick), near(ridge + thick), near(ridge)}, kWoodwork);
        batch.Flat(std::array{near(ridge), near(ridge + thick), near(right + thick), near(right)}, kWoodwork);
        if (eaves > 0) batch.Flat(std::array{near(right), near(right + thick), far(right + thick), far(right)}, kWoodwork);
    }
}

void Building::AddChimney(float rise) const {
    constexpr Color kBrick = With(Pattern::Tiles, {0.55f, 0.31f, 0.24f});
    // At 0.15 of the width from the middle, the slope still has 0.7 of its rise. The box is 2.2
    // high and its middle lies 0.6 above that point, so it starts 0.5 below the slope and leaves
    // no gap. The rise has to be the one given to AddRoof.
    batch.Box(foot + Vector3(0.15f * size.x, size.y + 0.7f * rise + 0.6f, 0.2f * size.z), {0.7f, 2.2f, 0.7f}, kBrick);
}
