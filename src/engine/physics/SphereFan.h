// Spheres that sweep through the same triangles side by side, like the fan of a wheel. Gives what each sweep alone would find.
#pragma once

#include <array>
#include <span>

#include "engine/math/Lanes.h"
#include "engine/physics/Sweeps.h"

namespace engine {

class SphereFan {
public:
    static constexpr int kMost = 8;

    explicit SphereFan(std::span<SphereSweep> members);
    void Add(const Triangle& triangle);
    void Finish();                              // writes what was found into the sweeps

private:
    struct Group {
        Floats origin[3]{}, direction[3]{}, radius{};       // an unused lane goes nowhere and meets nothing
        Floats nearest{};                       // m, the limit while nothing was found
        std::array<const Triangle*, 4> face{};  // that was met there
    };

    std::span<SphereSweep> sweeps;
    std::array<Group, kMost / 4> groups;
};

}
