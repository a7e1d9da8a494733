#include "engine/physics/SphereFan.h"

#include <bit>

namespace engine {

SphereFan::SphereFan(std::span<SphereSweep> members) : sweeps(members.data()), count(static_cast<int>(members.size())) {
    for (int i = 0; i < count; ++i) {
        for (int axis = 0; axis < 3; ++axis) {
            origin[axis][i] = sweeps[i].origin[axis];
            direction[axis][i] = sweeps[i].direction[axis];
        }
        radius[i] = sweeps[i].radius;
        nearest[i] = sweeps[i].nearest.distance;
    }
}

void SphereFan::Add(const Triangle& triangle) {
    const Vector3 &n = triangle.normal, &corner = triangle.corner, &e1 = triangle.edge1, &e2 = triangle.edge2;
    const Floats x = origin[0] - corner.x, y = origin[1] - corner.y, z = origin[2] - corner.z;
    const Floats approach = -(n.x * direction[0] + n.y * direction[1] + n.z * direction[2]), height = n.x * x + n.y * y + n.z * z;
    const Floats distance = (height - radius) / approach;
    const Flags near = (approach > SphereSweep::kParallel) & (height >= -radius) & (distance <= nearest);
    if (Mask(near) == 0) return;

    // Where it meets the plane, as areas toward the three edges: all positive inside the triangle.
    const Floats way = AtLeast(distance, 0), fx = x + direction[0] * way, fy = y + direction[1] * way, fz = z + direction[2] * way;
    const Vector3 in1 = glm::cross(n, e1), in2 = glm::cross(e2, n), e3 = e2 - e1;
    const Floats a = in1.x * fx + in1.y * fy + in1.z * fz, b = in2.x * fx + in2.y * fy + in2.z * fz, c = glm::dot(in1, e2) - a - b;
    const Flags inside = (a >= 0.0f) & (b >= 0.0f) & (c >= 0.0f) & (distance >= 0.0f) & (height >= radius);
    for (unsigned mask = Mask(near & inside); mask; mask &= mask - 1) {
        const int i = std::countr_zero(mask);
        if (face[i] && distance[i] == nearest[i] && face[i]->face < triangle.face) continue;
        nearest[i] = distance[i];
        face[i] = &triangle;
    }

    // Beside it an edge may still be met, if that is within reach while the sphere passes the plane.
    const Floats reach = radius * radius * (8.0f / (approach * approach) - 6.0f);
    const auto beyond = [&](Floats area, Vector3 edge) { return (area < 0.0f) & (area * area > reach * glm::dot(edge, edge)); };
    const Flags far = beyond(a, e1) | beyond(b, e2) | beyond(c, e3);
    for (unsigned mask = Mask(near & ~inside & ~far); mask; mask &= mask - 1) {
        const int i = std::countr_zero(mask);
        sweeps[i].AddNear(triangle, approach[i], height[i], distance[i]);
        nearest[i] = std::min(nearest[i], sweeps[i].nearest.distance);
    }
}

void SphereFan::Finish() {
    for (int i = 0; i < count; ++i) {
        SphereSweep& sweep = sweeps[i];
        if (face[i]) {
            const Vector3 foot = (sweep.origin - face[i]->corner) + sweep.direction * nearest[i] - face[i]->normal * sweep.radius;
            sweep.nearest.Improve({nearest[i], 0, face[i]->corner + foot, face[i]->normal, face[i]->face, true});
        }
        sweep.FinishEdges();
    }
}

}
