#include "engine/physics/geometry/SphereFan.h"

#include <algorithm>
#include <bit>

namespace engine {

// Lanes without a sphere of their own repeat the last one.
void SphereFan::Four::Start(std::span<const SphereSweep> sweeps) {
    const auto sweep = [&](std::size_t lane) -> const SphereSweep& { return sweeps[std::min(lane, sweeps.size() - 1)]; };
    const SphereSweep &a = sweep(0), &b = sweep(1), &c = sweep(2), &d = sweep(3);
    for (int i = 0; i < 3; ++i) {
        origin[i] = Floats{a.origin[i], b.origin[i], c.origin[i], d.origin[i]};
        direction[i] = Floats{a.direction[i], b.direction[i], c.direction[i], d.direction[i]};
    }
    radius = Floats{a.radius, b.radius, c.radius, d.radius};
    limit = Floats{a.nearest.distance, b.nearest.distance, c.nearest.distance, d.nearest.distance};
}

Flags SphereFan::Four::Approaches(const PlaneContact<Floats>& contact) const {
    return (contact.approach > SphereSweep::kParallel) & (contact.height >= -radius) & (contact.distance <= limit);
}

void SphereFan::Four::MeetFace(const Triangle& triangle, const Sides& sides, PlaneContact<Floats>& contact) {
    contact = MeetPlane(triangle, sides, origin, direction, radius);
    limit = Select(Approaches(contact) & (contact.distance >= 0) & (contact.beside <= 0), contact.distance, limit);
}

// Each sphere gets the triangles that it may touch no later than its nearest face.
void SphereFan::Four::HandOver(std::span<const Triangle* const> triangles, std::span<SphereSweep> sweeps) const {
    Flags wanted{};  // a bit for each triangle
    for (std::size_t t = 0; t < triangles.size(); ++t) {
        const auto& [approach, height, distance, beside] = contacts[t];
        const Flags apart =
            (distance >= 0) & (beside > kSweepRounding) & FallsShort(limit - distance + kSweepRounding, approach, beside, radius);
        wanted |= Approaches(contacts[t]) & ~apart & (1 << t);
    }
    for (std::size_t lane = 0; lane < std::min<std::size_t>(sweeps.size(), 4); ++lane) {
        for (auto bits = static_cast<unsigned>(wanted[lane]); bits; bits &= bits - 1) {
            const int t = std::countr_zero(bits);
            const auto& [approach, height, distance, beside] = contacts[t];
            sweeps[lane].AddNear(*triangles[t], {approach[lane], height[lane], distance[lane], beside[lane]});
        }
    }
}

[[gnu::flatten]] void SphereFan::Sweep(std::span<SphereSweep> sweeps, std::span<const Triangle* const> triangles) {
    const std::span<Four> used = std::span(fours).first((sweeps.size() + 3) / 4);
    for (std::size_t i = 0; i < used.size(); ++i) used[i].Start(sweeps.subspan(4 * i));

    for (std::size_t first = 0; first < triangles.size(); first += kMaxTriangles) {
        const auto atHand = triangles.subspan(first, std::min(triangles.size() - first, kMaxTriangles));
        for (std::size_t t = 0; t < atHand.size(); ++t) {
            const Sides sides{*atHand[t]};
            for (Four& four : used) four.MeetFace(*atHand[t], sides, four.contacts[t]);
        }
        for (std::size_t i = 0; i < used.size(); ++i) used[i].HandOver(atHand, sweeps.subspan(4 * i));
    }
    for (SphereSweep& sweep : sweeps)
        if (sweep.openCount > 0) sweep.FinishEdges();
}

}
