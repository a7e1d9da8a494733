#include "engine/physics/SphereFan.h"

#include <bit>

namespace engine {

SphereFan::SphereFan(std::span<SphereSweep> members) : sweeps(members) {
    for (std::size_t i = 0; i < sweeps.size(); ++i) {
        Group& group = groups[i / 4];
        for (int axis = 0; axis < 3; ++axis) {
            group.origin[axis][i % 4] = sweeps[i].origin[axis];
            group.direction[axis][i % 4] = sweeps[i].direction[axis];
        }
        group.radius[i % 4] = sweeps[i].radius;
        group.nearest[i % 4] = sweeps[i].nearest.distance;
    }
}

void SphereFan::Add(const Triangle& triangle) {
    const Vector3 &n = triangle.normal, &corner = triangle.corner, &e1 = triangle.edge1, &e2 = triangle.edge2, e3 = e2 - e1;
    const Vector3 in1 = glm::cross(n, e1), in2 = glm::cross(e2, n);
    const float area = glm::dot(in1, e2);

    for (Group& group : groups) {
        const auto& [origin, direction, radius, nearest, face] = group;
        const Floats x = origin[0] - corner.x, y = origin[1] - corner.y, z = origin[2] - corner.z;
        const Floats approach = -(n.x * direction[0] + n.y * direction[1] + n.z * direction[2]), height = n.x * x + n.y * y + n.z * z;
        const Floats distance = (height - radius) / approach;
        const Flags near = (approach > SphereSweep::kParallel) & (height >= -radius) & (distance <= nearest);
        if (Mask(near) == 0) continue;

        // Where it meets the plane, as areas toward the three edges: all positive inside the triangle.
        const Floats way = AtLeast(distance, 0), fx = x + direction[0] * way, fy = y + direction[1] * way, fz = z + direction[2] * way;
        const Floats a = in1.x * fx + in1.y * fy + in1.z * fz, b = in2.x * fx + in2.y * fy + in2.z * fz, c = area - a - b;
        const Flags inside = (a >= 0.0f) & (b >= 0.0f) & (c >= 0.0f) & (distance >= 0.0f) & (height >= radius);
        for (unsigned mask = Mask(near & inside); mask; mask &= mask - 1) {
            const int i = std::countr_zero(mask);
            if (face[i] && distance[i] == nearest[i] && face[i]->face < triangle.face) continue;
            group.nearest[i] = distance[i];
            group.face[i] = &triangle;
        }

        // Beside it an edge may still be met, if that is within reach while the sphere passes the plane.
        const Floats reach = radius * radius * (8.0f / (approach * approach) - 6.0f);
        const auto beyond = [&](Floats side, Vector3 edge) { return (side < 0.0f) & (side * side > reach * glm::dot(edge, edge)); };
        const Flags far = beyond(a, e1) | beyond(b, e2) | beyond(c, e3);
        for (unsigned mask = Mask(near & ~inside & ~far); mask; mask &= mask - 1) {
            const int i = std::countr_zero(mask);
            SphereSweep& sweep = sweeps[(&group - groups.data()) * 4 + i];
            sweep.AddNear(triangle, approach[i], height[i], distance[i]);
            group.nearest[i] = std::min(nearest[i], sweep.nearest.distance);
        }
    }
}

void SphereFan::Finish() {
    for (std::size_t i = 0; i < sweeps.size(); ++i) {
        SphereSweep& sweep = sweeps[i];
        if (const Triangle* face = groups[i / 4].face[i % 4]) {
            const float distance = groups[i / 4].nearest[i % 4];
            const Vector3 foot = (sweep.origin - face->corner) + sweep.direction * distance - face->normal * sweep.radius;
            sweep.nearest.Improve({distance, 0, face->corner + foot, face->normal, face->face, true});
        }
        sweep.FinishEdges();
    }
}

}
