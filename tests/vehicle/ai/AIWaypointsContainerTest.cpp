/*
 * Checks what a container does with its path: round it into a curve, leave it alone if that cannot
 * be done, and set it down above the ground. The fixture builds a fresh path of four corners for
 * each test and gathers it with GetAllWaypoints, as the tests work on the gathered list. Three
 * corners are 5 m high and the last 30 m.
 */
#include <gtest/gtest.h>

#include "engine/core/World.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ai/ZELK_AIWaypointsContainer.h"
#include "vehicle/ai/ZELK_Waypoint.h"

using namespace engine;

class AIWaypointsContainer : public testing::Test {
protected:
    AIWaypointsContainer() : path(World::Create("Path").Add<ZELK_AIWaypointsContainer>()) {
        const Vector3 corners[]{{0, 5, 0}, {0, 5, 40}, {40, 5, 40}, {40, 30, 0}};
        for (const Vector3& corner : corners) {
            SceneObject& object = path.Host().AddChild("Waypoint");
            object.SetPosition(corner);
            // The new child is already counted, so the speeds run 10, 20, 30, 40.
            object.Add<ZELK_Waypoint>().targetSpeed = static_cast<float>(path.Host().Children().size()) * 10;
        }
        path.GetAllWaypoints();
    }
    Vector3 At(int index) const { return path.waypoints.at(index)->Host().Position(); }

    TestWorld world;
    ZELK_AIWaypointsContainer& path;
};

TEST_F(AIWaypointsContainer, SmoothsItsPathIntoAClosedCurve) {
    path.SmoothWaypoints();
    ASSERT_EQ(path.waypoints.size(), 20u);
    EXPECT_EQ(path.Host().Children().size(), 20u);
    for (int i = 0; i < 20; ++i) {
        EXPECT_EQ(path.waypoints[i]->Host().name, "ZELK_Waypoint_" + std::to_string(i));
        // Each corner hands its speed to the five points that start with it: point 7 has 7 / 5 + 1
        // = 2, so 20.
        EXPECT_EQ(path.waypoints[i]->targetSpeed, static_cast<float>(i / 5 + 1) * 10);
        EXPECT_LT(glm::distance(At(i), At((i + 1) % 20)), 15);
    }
    EXPECT_EQ(At(5), Vector3(0, 5, 40));
    EXPECT_GT(At(7).z, 42);  // round, not straight on to the next corner
}

TEST_F(AIWaypointsContainer, KeepsAPathThatItCannotSmooth) {
    path.smoothingSubdivisions = 0;
    path.SmoothWaypoints();
    path.smoothingSubdivisions = 5;
    // The destroyed waypoint leaves its entry in the list, so the size stays 4 and the last corner
    // keeps index 3.
    World::DestroyNow(&path.waypoints[2]->Host());
    path.SmoothWaypoints();
    EXPECT_EQ(path.waypoints.size(), 4u);
    EXPECT_EQ(At(3), Vector3(40, 30, 0));
    EXPECT_EQ(TestWorld::Logged("were not smoothed"), 2);
}

TEST_F(AIWaypointsContainer, PutsWaypointsAboveTheGroundThatIsNear) {
    path.PlaceWaypointsAboveGround();
    EXPECT_NEAR(At(0).y, 1, 0.001f);
    // From 30 m up the ground counts as too far away, and the waypoint keeps its height.
    EXPECT_EQ(At(3).y, 30);
}
