#pragma once

#include <array>
#include <cstddef>
#include <span>

#include "engine/math/Lanes.h"
#include "engine/physics/geometry/Sweeps.h"

namespace engine {

// Sweeps spheres that start close together, like those of a wheel, against the same triangles. Four at a time they find out which
// triangles can matter to them; for most that is a single one.
class SphereFan {
public:
    static constexpr std::size_t kMaxSpheres = 16;

    void Sweep(std::span<SphereSweep> sweeps, std::span<const Triangle* const> triangles);  // to the end, edges included

private:
    static constexpr std::size_t kMaxTriangles = 32;  // at a time: as many as a lane has bits

    struct Four {
        Floats origin[3], direction[3], radius;
        Floats limit;                                              // m: the nearest face so far
        std::array<PlaneContact<Floats>, kMaxTriangles> contacts;  // with the triangles at hand

        void Start(std::span<const SphereSweep> sweeps);
        Flags Approaches(const PlaneContact<Floats>& contact) const;
        void MeetFace(const Triangle& triangle, const Sides& sides, PlaneContact<Floats>& contact);
        void HandOver(std::span<const Triangle* const> triangles, std::span<SphereSweep> sweeps) const;
    };
    std::array<Four, kMaxSpheres / 4> fours;
};

}
