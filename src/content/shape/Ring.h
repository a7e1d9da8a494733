#pragma once

#include <vector>

#include "engine/math/Vector.h"

namespace content {

// A place on the way round a body: on the front and rear told by x, on the sides by z. Left is negative x.
struct RingPoint {
    enum Face { Front, Side, Rear } face;
    float at;  // m
};

// A rectangle with bowed sides, seen from above. The way round it begins at 0 in the middle of the front, turns the corners of the
// right side at 1 and 2, and reaches the middle of the rear at 3. The left side lies below 0 and above 3.
struct Ring {
    float front, rear, halfWidth;  // m
    float frontBow, sideBow;       // exponents: the higher, the squarer

    engine::Vector2 At(float around) const;  // x and z
    engine::Vector2 Normal(float around) const;
    float Around(RingPoint place) const;  // on the right side, or on the front and rear
    float Metres(float around) const;     // from the middle of the front: across on front and rear, lengthwise on the sides
    bool Holds(engine::Vector2 place, float scale) const;

    // Places from the middle of the rear round the right side to the middle of the front: the corners, all the given ones, and
    // between them as many as keep the spacing in metres. Front and rear are cut alike, so that a grid can span the ring.
    std::vector<float> Columns(const std::vector<float>& cuts, float spacing) const;

private:
    float Middle() const { return (front + rear) / 2; }
    float HalfLength() const { return (front - rear) / 2; }
    float CornerAlong() const;  // share of the half length at which the sides end
};

}
