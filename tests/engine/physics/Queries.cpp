/*
 * Sphere and box casts are sent down at a crate on the ground, and their distances are checked
 * against plain arithmetic. The poses are made known with Synchronize, with no step run. One test
 * then moves the crate and asks again without that call; the other leaves the crate out through
 * the cast's ignored body.
 */
#include <gtest/gtest.h>

#include <array>

#include "tests/engine/physics/PhysicsLoop.h"

using namespace engine;

TEST(Queries, SphereFindsTheNearestColliderAndSeesWrittenPoses) {
    PhysicsLoop loop;
    AddBox("Ground", {0, -0.5f, 0}, {100, 1, 100});
    RigidBody& crate = AddBody("Crate", {0, 0.5f, 0}, Vector3(1), 20);
    Physics::Synchronize();
    const std::array casts{SphereCast{.origin = {0.2f, 3, 0}, .direction = -kUp, .radius = 0.1f, .length = 5},
                           SphereCast{.origin = {5, 3, 0}, .direction = -kUp, .radius = 0.1f, .length = 5},
                           SphereCast{.origin = {5, 3, 0}, .direction = kUp, .radius = 0.1f, .length = 5}};
    std::array<Hit, 3> hits;
    Physics::SphereCastBatch(casts, hits);
    // From 3 down to the crate's top at 1, less the radius of 0.1. Beside the crate the ground at
    // 0 gives 2.9.
    EXPECT_NEAR(hits[0].distance, 1.9f, 1e-5f);
    EXPECT_EQ(hits[0].collider, crate.Host().Get<BoxCollider>());
    EXPECT_NEAR(hits[1].distance, 2.9f, 1e-5f);
    EXPECT_FALSE(hits[2]);

    // The two distances swap, so the query must see a pose written after the last Synchronize.
    crate.SetPosition({5, 0.5f, 0});
    Physics::SphereCastBatch(casts, hits);
    EXPECT_NEAR(hits[0].distance, 2.9f, 1e-5f);
    EXPECT_NEAR(hits[1].distance, 1.9f, 1e-5f);
}

TEST(Queries, CastsPassThroughTheIgnoredBody) {
    PhysicsLoop loop;
    AddBox("Ground", {0, -0.5f, 0}, {100, 1, 100});
    const RigidBody& crate = AddBody("Crate", {0, 0.5f, 0}, Vector3(1), 20);
    Physics::Synchronize();
    std::array<Hit, 2> hits;
    const SphereCast sphere{.origin = {0, 3, 0}, .direction = -kUp, .radius = 0.1f, .length = 5, .ignored = &crate};
    Physics::SphereCastBatch({&sphere, 1}, hits);
    EXPECT_NEAR(hits[0].distance, 2.9f, 1e-5f);
    EXPECT_EQ(Physics::BoxCastAll({.center = {0, 3, 0}, .half = Vector3(0.1f), .direction = -kUp, .length = 5, .ignored = &crate}, hits), 1);
}
