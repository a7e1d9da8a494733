#pragma once

#include <array>

#include "engine/math/Lanes.h"
#include "engine/physics/geometry/Sweeps.h"

namespace engine {

// Spheres that start close together, like those of a wheel: each triangle is fetched and prepared once for all.
class SphereFan {
public:
    static constexpr int kMaxSpheres = 16;

    void Start(int index, Vector3 origin, Vector3 direction, float radius, float length);  // from 0, one by one
    void Add(const Triangle& triangle);

    std::array<SphereSweep, kMaxSpheres> sweeps;

private:
    struct Four {
        Floats origin[3], direction[3], radius, limit;
    };
    std::array<Four, kMaxSpheres / 4> fours;
    int count = 0;
};

}
