// Paths of cars that drive themselves. Without a path such a car brakes at once, so most cases are about keeping one.
#include <gtest/gtest.h>

#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/World.h"
#include "engine/navigation/Navigation.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/navigation/NavigationArea.h"

using namespace engine;

namespace {

// The box is 1 m thick and sunk by half of that, so its upper face lies at the height of the given
// middle.
NavigationGround::Box Floor(Vector3 middle, float x, float z) { return {middle - Vector3{0, 0.5f, 0}, {}, {x, 1, z}}; }

// Two yards of 20 x 20 m, joined by an L-shaped road 8 m wide; a third yard lies behind a gap of 6 m.
class Yards : public testing::Test {
protected:
    Yards() {
        NavigationGround ground;
        ground.boxes = {Floor({0, 0, 0}, 20, 20), Floor({0, 0, 30}, 8, 48), Floor({30, 0, 50}, 60, 8), Floor({60, 0, 50}, 20, 20),
                        Floor({-26, 0, 0}, 20, 20)};
        // Centre and half size: x runs from -70 to 90 and z from -30 to 90, which takes in the
        // three yards and the road.
        mesh = NavigationMesh::Build(ground, Bounds({10, 0, 30}, {80, 10, 60}), {});
        mesh->Add();
        agent.SetPosition({0, 0.5f, -5});
    }

    std::vector<Vector3> Corners(int space = 16) const {
        // The agent fills at most the given space and returns how many corners it wrote; the
        // vector is then cut to that number.
        std::vector<Vector3> corners(space);
        corners.resize(agent.Corners(corners));
        return corners;
    }

    // Declared first, so that it exists before the agent below is created in the world and goes
    // after the mesh has been released.
    Application application{{.simulatedClock = true}};
    std::unique_ptr<NavigationMesh> mesh;
    NavigationAgent& agent = World::Create("Agent").Add<NavigationAgent>();
};

// Asks within its creation hook, as an arena does that places its cars.
class Arena : public NavigationArea {
public:
    // Ground and bounds are filled in before the base hook runs. OnEnable is then called by hand,
    // so that the query at the end already finds the area while the object is still being created.
    void OnCreate() override {
        ground.boxes = {Floor({0, 0, 0}, 40, 40)};
        bounds = Bounds({}, {30, 5, 30});
        NavigationArea::OnCreate();
        OnEnable();
        found = Navigation::NearestPoint({0, 0.6f, 0}, 2, point);
    }
    bool found = false;
    Vector3 point;
};

}

TEST(NavigationArea, CountsWhileEnabled) {
    Application application{{.simulatedClock = true}};
    Arena& arena = World::Create("Arena").Add<Arena>();
    EXPECT_TRUE(arena.found);
    EXPECT_LE(glm::distance(arena.point, Vector3{0, 0, 0}), 0.15f);

    Vector3 point;
    // The ground ends at x = 20, so this point is 5 m off it, more than the search distance of 2.
    EXPECT_FALSE(Navigation::NearestPoint({25, 0.6f, 0}, 2, point));
    arena.SetEnabled(false);
    EXPECT_FALSE(Navigation::NearestPoint({0, 0.6f, 0}, 2, point));
    arena.SetEnabled(true);
    EXPECT_TRUE(Navigation::NearestPoint({0, 0.6f, 0}, 2, point));
}

TEST(NavigationMesh, LeavesOutWallsAndSteepGround) {
    const auto drivable = [](float slope) {
        NavigationGround ground;
        ground.boxes = {{{}, glm::angleAxis(glm::radians(slope), kRight), {40, 1, 40}}};
        // Build returns null when nothing drivable is left, so the steepest slope allowed lies
        // between 40 and 50 degrees. No boxes at all give null as well.
        return NavigationMesh::Build(ground, Bounds({}, {30, 30, 30}), {}) != nullptr;
    };
    EXPECT_TRUE(drivable(40));
    EXPECT_FALSE(drivable(50));
    EXPECT_FALSE(NavigationMesh::Build({}, Bounds({}, {30, 30, 30}), {}));
}

TEST_F(Yards, PathRunsOverTheInnerBend) {
    agent.SetDestination({60, 1, 50});
    std::vector<Vector3> corners = Corners();
    ASSERT_TRUE(corners.size() == 3 || corners.size() == 4) << corners.size();
    EXPECT_EQ(corners[0], Vector3(0, 0.5f, -5));
    // The inner corner of the L is where the road edges x = 4 and z = 46 meet; the path may keep
    // some distance from it.
    EXPECT_LE(glm::distance(corners[1], Vector3(4, 0, 46)), 2.5f);
    EXPECT_LE(glm::distance(corners.back(), Vector3(60, 0, 50)), 0.2f);
    EXPECT_EQ(Corners(2).size(), 2u);

    // From here the road runs straight to the goal, which leaves just the start and the end.
    agent.SetPosition({20, 0.5f, 50});
    EXPECT_EQ(Corners().size(), 2u);
}

TEST_F(Yards, PathStaysWhileTheDestinationMovesAnywhere) {
    for (int i = 0; i < 500; ++i) {
        agent.SetDestination({i * 0.12f, 1, 50 + i % 10});  // up to 5 m beside the road
        ASSERT_TRUE(agent.HasPath()) << i;
    }
    agent.SetDestination({0, 90, 0});  // thrown off the map
    // Nothing can be reached 90 m up, so the path still ends near the last good destination: i =
    // 499 gave x = 499 * 0.12 = 59.88 and z = 50 + 9.
    EXPECT_LE(glm::distance(Corners().back(), Vector3(59.88f, 0, 59)), 1.5f);
    agent.SetPosition(Corners().back());
    EXPECT_TRUE(agent.HasPath());  // arrived
    EXPECT_EQ(Corners().size(), 2u);
}

TEST_F(Yards, PathEndsBeforeAGap) {
    agent.SetDestination({-30, 1, 0});
    const Vector3 end = Corners().back();
    // The yard ends at x = -10, and the path stops a little before that edge instead of being
    // dropped.
    EXPECT_TRUE(end.x < -8 && end.x > -10) << end.x;
}

TEST_F(Yards, NoPathFarFromTheMeshOrAfterClearing) {
    agent.SetDestination({60, 1, 50});
    agent.SetPosition({0, 0, -100});
    EXPECT_FALSE(agent.OnMesh());
    EXPECT_FALSE(agent.HasPath());
    EXPECT_EQ(Corners().size(), 0u);

    // The destination outlives the time off the mesh: coming back is enough to get a path again.
    // After ClearPath a new destination is needed.
    agent.SetPosition({0, 0, 0});
    EXPECT_TRUE(agent.HasPath());
    agent.ClearPath();
    EXPECT_FALSE(agent.HasPath());
    agent.SetDestination({60, 1, 50});
    EXPECT_TRUE(agent.HasPath());
    mesh->Remove();
    EXPECT_FALSE(agent.HasPath());
}

TEST_F(Yards, PathsDoNotCrossToAnotherMesh) {
    NavigationGround far;
    far.boxes = {Floor({0, 0, -60}, 40, 40)};
    const auto other = NavigationMesh::Build(far, Bounds({0, 0, -60}, {30, 5, 30}), {});
    other->Add();
    agent.SetDestination({0, 1, -60});
    ASSERT_TRUE(agent.HasPath());
    // The other ground begins at z = -40, but the path ends by the edge of the agent's own yard at
    // z = -10.
    EXPECT_LE(glm::distance(Corners().back(), Vector3(0, 0, -8.6f)), 1);
}

TEST_F(Yards, PlanningAllocatesNothingWhenWarm) {
    std::int64_t before = 0;
    for (int i = 0; i < 100; ++i) {
        // The first 50 rounds may grow buffers. The goal moves by 0.1 m a round, so the later ones
        // still have to plan.
        if (i == 50) before = Allocations::ThisThread();
        agent.SetDestination({60, 1, 45 + i * 0.1f});
        Vector3 corners[8];
        EXPECT_GE(agent.Corners(corners), 2);
    }
    EXPECT_EQ(Allocations::ThisThread(), before);
}
