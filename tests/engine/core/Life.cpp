/*
 * Checks that components activated together get their hooks in rounds: each hook runs for the
 * entire batch, sorted by execution order, before the next hook begins. Traced writes its object's
 * name and the hook into a shared list, which the test compares with the expected lines.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/core/Application.h"
#include "engine/core/World.h"

using namespace engine;

namespace {

std::vector<std::string> trace;

// The order is a template argument because it is a static constant of the type, so each order
// needs a type of its own.
template <int Order> class Traced : public Component {
public:
    static constexpr int kExecutionOrder = Order;

    void OnCreate() override { Note("create"); }
    void OnEnable() override { Note("enable"); }
    void OnStart() override { Note("start"); }
    void OnPhysicsStep() override { Note("step"); }
    void OnDisable() override { Note("disable"); }
    void OnDestroy() override { Note("destroy"); }

private:
    void Note(const char* hook) { trace.push_back(Host().name + " " + hook); }
};

}

TEST(Life, RunsABatchHookByHookInOrder) {
    trace.clear();
    Application app{{.simulatedClock = true}};
    SceneObject& holder = World::Create("Holder");
    // An inactive parent holds back the hooks of its children, so all three parts can be added
    // before any of them is created.
    holder.SetActive(false);
    holder.AddChild("Waypoints").Add<Traced<0>>();
    holder.AddChild("Car").Add<Traced<-10>>();
    holder.AddChild("AI").Add<Traced<-11>>();
    EXPECT_TRUE(trace.empty());

    holder.SetActive(true);
    // Sorted by order, -11, -10, 0, which is the reverse of the order in which they were added.
    EXPECT_EQ(trace, (std::vector<std::string>{"AI create", "Car create", "Waypoints create", "AI enable", "Car enable", "Waypoints enable"}));
    trace.clear();
    app.RunFrame();
    EXPECT_EQ(trace, (std::vector<std::string>{"AI start", "Car start", "Waypoints start"}));
}
