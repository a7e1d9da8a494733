// Casts through the tree against a slow search in double precision.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "engine/physics/geometry/TriangleTree.h"

using namespace engine;

namespace {

using Wide = glm::dvec3;

// Gives each triangle three corners of its own, so indices simply count 0, 1, 2 and so on.
// SlowCast relies on this when it reads corners by triangle position without looking at the
// indices.
struct Soup {
    std::vector<Vector3> corners;
    std::vector<std::uint32_t> indices;

    void AddTriangle(Vector3 a, Vector3 b, Vector3 c) {
        for (const Vector3& corner : {a, b, c}) {
            indices.push_back(static_cast<std::uint32_t>(corners.size()));
            corners.push_back(corner);
        }
    }
};

// Waves far from the origin, steep in places, with a wall across.
Soup BumpyGround(int cells, Vector3 offset) {
    Soup soup;
    const auto height = [](float x, float z) { return 0.4f * std::sin(x * 1.7f) * std::cos(z * 1.3f) + 0.1f * std::sin(x * 9 + z * 7); };
    for (int x = 0; x < cells; ++x)
        for (int z = 0; z < cells; ++z) {
            // Neighbouring cells compute a shared corner from the same sums, so its floats come
            // out identical and the ground has no cracks.
            const auto at = [&](int i, int k) {
                const float px = static_cast<float>(x + i) * 0.31f, pz = static_cast<float>(z + k) * 0.37f;
                return offset + Vector3{px, height(px, pz), pz};
            };
            soup.AddTriangle(at(0, 0), at(0, 1), at(1, 1));
            soup.AddTriangle(at(0, 0), at(1, 1), at(1, 0));
        }
    const float end = static_cast<float>(cells) * 0.31f;
    // The wall is added last, as two triangles facing towards negative z. Its six corners
    // therefore end the list, where the ray test can leave them out.
    const Vector3 wall = offset + Vector3{0, -1, 3};
    soup.AddTriangle(wall, wall + Vector3{0, 3, 0}, wall + Vector3{end, 3, 0});
    soup.AddTriangle(wall, wall + Vector3{end, 3, 0}, wall + Vector3{end, 0, 0});
    return soup;
}

double Gap(const std::array<Wide, 3>& corner, Wide p) {
    const Wide normal = glm::normalize(glm::cross(corner[1] - corner[0], corner[2] - corner[0]));
    bool above = true;
    double best = 1e30;
    for (int i = 0; i < 3; ++i) {
        const Wide start = corner[i], edge = corner[(i + 1) % 3] - start;
        above &= glm::dot(normal, glm::cross(edge, p - start)) >= 0;
        best = std::min(best, glm::length(p - start - edge * std::clamp(glm::dot(p - start, edge) / glm::dot(edge, edge), 0.0, 1.0)));
    }
    return above ? std::abs(glm::dot(normal, p - corner[0])) : best;
}

// The gap is convex on the way: the first contact lies before its lowest place.
double SlowCast(const Soup& soup, Wide origin, Wide direction, double radius, double length, bool strict) {
    // Stays at 1e30 when nothing is hit, so callers can compare it like a very late contact.
    double nearest = 1e30;
    for (std::size_t i = 0; i < soup.indices.size(); i += 3) {
        const std::array<Wide, 3> corner{soup.corners[i], soup.corners[i + 1], soup.corners[i + 2]};
        const Wide normal = glm::normalize(glm::cross(corner[1] - corner[0], corner[2] - corner[0]));
        const double approach = -glm::dot(normal, direction), height = glm::dot(normal, origin - corner[0]);
        // Skips triangles seen from behind or edge on; strict also drops grazing approaches.
        if (approach <= (strict ? 2e-3 : 0.0)) continue;
        const auto gap = [&](double t) { return Gap(corner, origin + direction * t); };
        // Direction has length 1, so the gap can shrink by no more than length along the way.
        if (gap(0) > radius + length) continue;
        // The sphere already overlaps at the start. That counts as a hit at 0 if its centre is
        // behind the plane or the gap is still shrinking; a sphere on its way out is let go.
        if (gap(0) < radius) {
            const double slope = (gap(1e-6) - gap(0)) / 1e-6;
            if (height < (strict ? -1e-5 : 1e-5) || slope < (strict ? -2e-3 : 0.0)) return 0;
            continue;
        }
        double low = 0, high = length;
        // Each round keeps two thirds of the interval, so 80 rounds narrow it to about 1e-14 of
        // its length around the lowest gap.
        for (int k = 0; k < 80; ++k) {
            const double a = low + (high - low) / 3, b = high - (high - low) / 3;
            (gap(a) < gap(b) ? high : low) = gap(a) < gap(b) ? b : a;
        }
        if (gap(low) > radius) continue;
        double free = 0, touching = low;
        // Up to the lowest place the gap only falls, so halving between a free and a touching
        // point closes in on first contact.
        for (int k = 0; k < 60; ++k) (gap((free + touching) / 2) > radius ? free : touching) = (free + touching) / 2;
        nearest = std::min(nearest, touching);
    }
    return nearest;
}

// Takes the sweep by value, since adding triangles changes its nearest hit. FinishEdges has to run
// after the last triangle and before the result is read.
SweepHit Cast(const TriangleTree& tree, SphereSweep sweep) {
    tree.EachAlong(sweep.origin, sweep.direction, Vector3(sweep.radius), sweep.nearest.distance, [&](const Triangle& triangle) {
        sweep.Add(triangle);
        return true;
    });
    sweep.FinishEdges();
    return sweep.nearest;
}

// Three independent normal values have no preferred direction, so normalising them spreads
// directions evenly over the sphere.
Vector3 RandomDirection(std::mt19937& random) {
    std::normal_distribution<float> normal;
    return glm::normalize(Vector3{normal(random), normal(random), normal(random)});
}

}

TEST(TriangleTree, SphereCastsAreExact) {
    // Floats near 210 are about 1.5e-5 apart, so rounding matters here; the margin of 2e-5 on the
    // radius below is just above that.
    const Vector3 offset{130, 5, -210};
    const Soup soup = BumpyGround(16, offset);
    const TriangleTree tree{soup.corners, soup.indices};

    std::mt19937 random{7};
    std::uniform_real_distribution<float> across{0, 5}, up{0, 2};
    int hits = 0;
    for (int i = 0; i < 3000; ++i) {
        const Vector3 origin = offset + Vector3{across(random), up(random), across(random)}, direction = RandomDirection(random);
        const float radius = 0.05f + 0.1f * static_cast<float>(i % 5), length = i % 9 == 0 ? 8.0f : 0.7f;
        const SweepHit found = Cast(tree, {origin, direction, radius, length});

        // A cast that only just brushes something may go either way.
        const double early = SlowCast(soup, origin, direction, radius + 2e-5, length + 1e-4, false);
        // The larger radius without strict gives the earliest acceptable contact, the smaller one
        // with strict the latest. The tree's answer has to lie between them; on a miss its
        // distance is expected to be the full length, hence the min.
        const double late = SlowCast(soup, origin, direction, radius - 2e-5, length - 1e-4, true);
        ASSERT_GE(found.distance, std::min<double>(early, length) - 1e-4) << i;
        ASSERT_LE(found.distance, late + 1e-4) << i;
        if (!found.found) continue;
        ++hits;
        EXPECT_NEAR(glm::length(found.normal), 1, 1e-5f);
        // At a contact on the way the centre is one radius from the point. A cast that starts in
        // contact reports its own, smaller gap.
        EXPECT_NEAR(glm::length(origin + direction * found.distance - found.point), found.distance > 0 ? radius : found.gap, 1e-4f);
    }
    // Guards against a test that passes because hardly any cast hits.
    EXPECT_GT(hits, 800);
}

TEST(TriangleTree, RaysFindNoSeamAndNoBackFace) {
    const Vector3 offset{130, 5, -210};
    const Soup soup = BumpyGround(24, offset);
    const TriangleTree tree{soup.corners, soup.indices};

    std::mt19937 random{8};
    std::uniform_real_distribution<float> across{0.4f, 7};
    for (int i = 0; i < 20000; ++i) {
        // Half of them aim at corners of the grid, where six triangles meet.
        const Vector3 corner = soup.corners[random() % (soup.corners.size() - 6)];
        const Vector3 aim = i % 2 ? corner : offset + Vector3{across(random), 0, across(random)};
        // The ground spans 7.44 by 8.88, so this keeps rays at least 0.1 off its rim, where a miss
        // would be legitimate.
        const bool inside = aim.x > offset.x + 0.1f && aim.x < offset.x + 7.3f && aim.z > offset.z + 0.1f && aim.z < offset.z + 8.7f;
        if (!inside) continue;
        // A radius of 0 makes the sweep a ray. Heights stay within 0.5 of the offset, so a ray of
        // length 5 from 2 above must cross the ground, and one from 2 below meets only back faces.
        EXPECT_TRUE(Cast(tree, {{aim.x, offset.y + 2, aim.z}, -kUp, 0, 5}).found) << i;
        EXPECT_FALSE(Cast(tree, {{aim.x, offset.y - 2, aim.z}, kUp, 0, 5}).found) << i;
    }
}
