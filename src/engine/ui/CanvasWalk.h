// Visits what canvases show, from the back to the front.
#pragma once

#include <functional>
#include <span>

#include "engine/ui/Placement.h"

namespace engine {

// What an element's place in the tree says about it.
struct Showing {
    Placement placement;
    Edges clip{-kNoLimit, kNoLimit, kNoLimit, -kNoLimit};  // pixels from the lower left; in a world canvas, units
    float alpha = 1;
    bool operable = true;   // as far as the FadeGroups say
    bool touchable = true;  // seen by pointers
};

class CanvasWalk {
public:
    using Visit = std::function<void(const Element&, const Showing&)>;

    static std::span<Canvas* const> Roots();                   // all that are active, from the back to the front
    static void Walk(const Canvas& root, const Visit& visit);  // active elements; nested canvases after the rest
};

}
