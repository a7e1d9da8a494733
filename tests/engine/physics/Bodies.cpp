/*
 * A crate dropped with its underside 2.5 m above the ground gets 200 steps, four seconds, to land
 * and lie still, and its host object must end at the same position.
 */
#include <gtest/gtest.h>

#include "engine/core/World.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "tests/engine/physics/PhysicsLoop.h"

using namespace engine;

TEST(Bodies, FallsAndComesToRest) {
    PhysicsLoop loop;
    AddBox("Ground", {0, -0.5f, 0}, {100, 1, 100});
    RigidBody& crate = AddBody("Crate", {0, 3, 0}, Vector3(1), 20);
    loop.Steps(200);
    EXPECT_NEAR(crate.Position().y, 0.5f, 0.005f);
    EXPECT_LT(glm::length(crate.Velocity()), 0.01f);
    EXPECT_EQ(crate.Host().Position(), crate.Position());
}
