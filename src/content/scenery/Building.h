// What houses are made of. All is given in the frame that the batch stands in.
#pragma once

#include <span>

#include "content/scenery/StaticBatch.h"

namespace content {

// A wall as it is seen from outside. Places on it are metres from the middle of its foot: to the right, and up.
// Later layers lie before earlier ones.
struct Facade {
    using Color = engine::Color;
    using Vector2 = engine::Vector2;
    using Vector3 = engine::Vector3;

    StaticBatch& batch;
    Vector3 foot, inward;  // inward lies along an axis of the frame
    float width;           // m

    Vector3 At(Vector2 place, float before = 0) const;  // m before the wall

    void Shape(std::span<const Vector2> clockwise, Color color, int layer, Vector2 pane = Vector2(1)) const;  // m, if it is a window
    void Patch(Vector2 center, Vector2 size, Color color, int layer = 1) const;
    void Arch(float x, float bottom, Vector2 size, Color color, int layer = 1) const;  // round at the top
    void Disc(Vector2 center, float radius, Color color, int layer = 1) const;
    void Ledge(Vector2 center, Vector3 size, Color color) const;  // stands out by its z

    void Window(Vector2 center, Vector2 size, bool lit) const;  // in a white frame
    void Door(float x, float threshold, Color color) const;     // with a fanlight
};

// A box of walls. Its front looks toward -z, and its ridge runs along z.
struct Building {
    enum Side { kFront, kLeft, kBack, kRight };
    static constexpr Side kSides[]{kFront, kLeft, kBack, kRight};

    StaticBatch& batch;
    engine::Vector3 foot, size;  // m; the middle of its floor, and up to the eaves
    engine::Color walls;

    Facade Wall(Side side) const;

    void AddWalls() const;
    void AddRoof(float rise, float eaves, engine::Color color) const;  // with its gables; m up to the ridge, and beyond the side walls
    void AddChimney(float rise) const;
};

}
