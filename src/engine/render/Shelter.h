#pragma once

#include "engine/render/Registered.h"

namespace engine {

// A box about its object that daylight enters only at the two ends along z, as in a tunnel. It stands in for ambient occlusion, and
// for the sun's shadow beyond the reach of the shadow map. The one nearest to the eye counts.
class Shelter : public Registered<Shelter> {
public:
    Vector3 size{1};   // m
    float depth = 10;  // m from an end, in which the daylight falls to 1/e
    Color ambient{0};  // the light from all sides that takes its place
};

}
