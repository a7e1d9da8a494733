#pragma once

#include "engine/math/Vector.h"

namespace content {

// What is drawn on a surface. It travels in the alpha of the vertex colours, so that all scenery shares two materials.
enum class Pattern {
    Bark = -3,  // up to Leaves by Foliage.glsl, the others by Scenery.glsl
    Clipped,    // hedges and lawns, without gaps between their leaves
    Needles,
    Leaves,
    Weathered,  // of every colour that was given no other
    Plaster,
    Tiles,
    Planks,  // upright; also corrugated iron
    Stone,
    Setts,      // on the ground
    Window,     // the colour is that of the glazing bars, which lie where the texture coordinates are whole
    LitWindow,  // this and what follows shine by night
    Sign,
    Lamp
};

constexpr engine::Color With(Pattern pattern, engine::Vector3 color) { return {color, static_cast<float>(pattern)}; }
constexpr bool Grows(engine::Color color) { return color.a <= static_cast<float>(Pattern::Leaves); }

}
