// What a body tells those who hang modules on it: where its panels turn, and what its lamps are for.
#pragma once

#include "engine/math/Vector.h"

namespace content {

struct Hinge {
    enum class Kind { Hood, Trunk, Door, FrontBumper, RearBumper, Other };

    Kind kind = Kind::Other;
    engine::Vector3 position;  // m, in the vehicle's frame
    engine::Vector3 axis;      // of length 1
    float low = 0, high = 0;   // degrees about the axis; at 0 the panel is shut
};

enum class Lamp { LowBeam, HighBeam, Brake, Tail, Reverse, IndicatorLeft, IndicatorRight };

}
