#include "engine/physics/geometry/SphereFan.h"

#include <bit>

namespace engine {

void SphereFan::Start(int index, Vector3 origin, Vector3 direction, float radius, float length) {
    count = index + 1;
    sweeps[index].Start(origin, direction, radius, length);
    Four& four = fours[index / 4];
    const int lane = index % 4;
    if (lane == 0) four.limit = All<Floats>(-1);  // lanes without a sphere find nothing
    for (int i = 0; i < 3; ++i) {
        four.origin[i][lane] = origin[i];
        four.direction[i][lane] = direction[i];
    }
    four.radius[lane] = radius;
    four.limit[lane] = length;
}

void SphereFan::Add(const Triangle& triangle) {
    const Sides sides{triangle};
    for (int first = 0; first < count; first += 4) {
        Four& four = fours[first / 4];
        const PlaneContact<Floats> contact = MeetPlane(triangle, sides, four.origin, four.direction, four.radius);
        const Flags near =
            (contact.approach > SphereSweep::kParallel) & (contact.height >= -four.radius) & (contact.distance <= four.limit);
        for (unsigned mask = Mask(near); mask; mask &= mask - 1) {
            const int lane = std::countr_zero(mask);
            SphereSweep& sweep = sweeps[first + lane];
            sweep.AddNear(triangle, {contact.approach[lane], contact.height[lane], contact.distance[lane], contact.beside[lane]});
            four.limit[lane] = sweep.nearest.distance;
        }
    }
}

}
