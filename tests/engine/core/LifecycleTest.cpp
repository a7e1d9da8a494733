/*
 * Pins down when components receive their hooks, from creation through steps and frames to
 * destruction. Traced components note each hook in a shared trace and can run a callback inside
 * it, with which the tests switch, move, add or destroy objects at awkward moments. A TestRun
 * comes first in each run, as the world is used within it; Frames moves time on, and TakeTrace
 * hands over the lines noted since it was last called. The last tests cover exceptions,
 * allocations and repeatability.
 */
#include <gtest/gtest.h>

#include "engine/core/Allocations.h"
#include "engine/core/Log.h"
#include "tests/engine/core/Trace.h"

using namespace engine;

TEST(Life, RunsABatchHookByHookInOrder) {
    TestRun run;
    SceneObject& holder = World::Create("Holder");
    holder.SetActive(false);
    holder.AddChild("Waypoints").Add<Traced<0>>();
    holder.AddChild("Car").Add<Traced<-10>>();
    holder.AddChild("AI").Add<Traced<-11>>();
    EXPECT_EQ(TakeTrace(), Lines{});

    holder.SetActive(true);
    EXPECT_EQ(TakeTrace(), (Lines{"AI create", "Car create", "Waypoints create", "AI enable", "Car enable", "Waypoints enable"}));
    run.Frames();
    // Start, step and frame each go through all three components before the next one begins.
    EXPECT_EQ(TakeTrace(), (Lines{"AI start", "Car start", "Waypoints start", "AI step", "Car step", "Waypoints step", "AI frame",
                                  "Car frame", "Waypoints frame"}));
}

TEST(Life, StepsAComponentInTheStepWhoseStartHookAddedIt) {
    TestRun run;
    SceneObject& car = World::Create("Car");
    car.Add<Traced<>>().atStart = [&] { car.AddChild("Solver").Add<Traced<1>>(); };
    TakeTrace();
    run.Frames();
    // Solver joins an active object, so its create and enable run at once, inside Car's start. Its
    // own start still comes before the first step hook, so it misses no step.
    EXPECT_EQ(TakeTrace(), (Lines{"Car start", "Solver create", "Solver enable", "Solver start", "Car step", "Solver step", "Car frame",
                                  "Solver frame"}));
}

TEST(Life, CallsNothingMoreAfterAComponentSwitchedItselfOffInItsCreation) {
    TestRun run;
    SceneObject& object = World::Create("Module");
    object.SetActive(false);
    auto& module = object.Add<Traced<>>();
    module.atCreate = [&] { module.SetEnabled(false); };
    object.SetActive(true);
    run.Frames();
    // Switching itself off during create cancels the enable that would have followed, and with it
    // start, step and frame.
    EXPECT_EQ(TakeTrace(), Lines{"Module create"});

    module.SetEnabled(true);
    module.SetEnabled(false);
    module.SetEnabled(true);
    run.Frames();
    // Enable and disable follow each switch at once. Start waits for the next frame and comes
    // once, although the component was enabled twice.
    EXPECT_EQ(TakeTrace(), (Lines{"Module enable", "Module disable", "Module enable", "Module start", "Module step", "Module frame"}));
}

// A hook switches a neighbour that still waits for its own hooks: it gets each of them once, in order.
TEST(Life, KeepsTheOrderWhenAHookSwitchesItsNeighbours) {
    TestRun run;
    SceneObject& holder = World::Create("Holder");
    holder.SetActive(false);
    auto& car = holder.AddChild("Car").Add<Traced<-10>>();
    SceneObject& module = holder.AddChild("Module");
    auto& part = module.Add<Traced<>>();
    // Runs while Module still waits for its create. Switching it here must neither enable it
    // before its create nor enable it twice.
    car.atCreate = [&] {
        part.SetEnabled(false);
        part.SetEnabled(true);
        module.SetActive(false);
        module.SetActive(true);
    };
    holder.SetActive(true);
    EXPECT_EQ(TakeTrace(), (Lines{"Car create", "Module create", "Car enable", "Module enable"}));

    // The same on the way down: part is switched off while the holder is already disabling it, and
    // must still get a single disable.
    car.atDisable = [&] { part.SetEnabled(false); };
    holder.SetActive(false);
    EXPECT_EQ(TakeTrace(), (Lines{"Car disable", "Module disable"}));
}

TEST(Life, BeginsNothingMoreOfWhatDestroysItselfInItsCreation) {
    for (const bool now : {false, true}) {
        TestRun run;
        SceneObject& second = World::Create("Second");
        second.SetActive(false);
        // The order -1 makes this component the first of the batch, so the other two are still
        // waiting when it destroys their object.
        second.Add<Traced<-1>>().atCreate = [&] { now ? World::DestroyNow(&second) : World::Destroy(&second); };
        second.Add<Traced<0>>();
        second.AddChild("Child").Add<Traced<1>>();
        const Ref<SceneObject> ref = &second;

        second.SetActive(true);
        // DestroyNow has removed the object by the time SetActive returns; Destroy leaves it in
        // place until later in the run.
        EXPECT_EQ(ref == nullptr, now);
        run.Frames(2);
        // What was created gets its destroy, but no disable as it was never enabled. The second
        // component and the child were never created and get nothing.
        EXPECT_EQ(TakeTrace(), (Lines{"Second create", "Second destroy"}));
        EXPECT_FALSE(ref);
    }
}

TEST(Life, ReplacesACarBeforeTheNextStep) {
    TestRun run;
    // Two steps for each frame, so a leftover step of Old would show between those of New.
    Time::frameLength = 2 * Time::stepLength;
    SceneObject& old = World::Create("Old");
    old.Add<Traced<>>().atFrame = [&] {
        World::Destroy(&old);
        World::Create("New").Add<Traced<>>();
    };
    run.Frames();
    TakeTrace();
    run.Frames();
    // Old is gone before the steps of the next frame, and New starts before the first of them, so
    // no step runs with both or with neither.
    EXPECT_EQ(TakeTrace(), (Lines{"New start", "New step", "New step", "New frame"}));
}

// Everything reads as present until the last hook ran; a part that moves out in time survives.
TEST(Life, LetsADyingTreeSayGoodbye) {
    TestRun run;
    SceneObject& rig = World::Create("Rig");
    SceneObject& camera = rig.AddChild("Camera");
    SceneObject& arm = rig.AddChild("Arm");
    auto& script = rig.Add<Traced<>>();
    const Ref<Traced<1>> view = &camera.Add<Traced<1>>();
    const Ref<Traced<2>> joint = &arm.Add<Traced<2>>();
    // Moves the camera out while the tree is still being disabled, which is early enough to save
    // it.
    script.atDisable = [&] { camera.SetParent(nullptr); };
    script.atDestroy = [&] { EXPECT_TRUE(joint); };
    TakeTrace();

    World::Destroy(&rig);
    // A second request for the same object changes nothing; its hooks still run once.
    World::Destroy(&rig);
    // Destroy only marks the tree; it is still there until a frame runs.
    EXPECT_TRUE(joint);
    run.Frames(2);
    EXPECT_FALSE(joint);
    ASSERT_TRUE(view);
    EXPECT_EQ(World::FindObject("/Camera"), &camera);
    const Lines goodbye = TakeTrace();
    // All disables come before the first destroy. Only four lines are compared, since the
    // surviving camera adds its own afterwards.
    EXPECT_EQ(Lines(goodbye.begin(), goodbye.begin() + 4), (Lines{"Rig disable", "Arm disable", "Rig destroy", "Arm destroy"}));
    EXPECT_EQ(goodbye.back(), "Camera frame");
}

TEST(Life, EndsWhatAHookMovesIntoADyingTreeOrOutOfItTooLate) {
    TestRun run;
    SceneObject& truck = World::Create("Truck");
    SceneObject& crate = World::Create("Crate");
    SceneObject& wheel = truck.AddChild("Wheel");
    auto& driver = truck.Add<Traced<1>>();
    crate.Add<Traced<>>();
    wheel.Add<Traced<>>();
    // Crate joins a tree that is already ending, so it ends too, in a round of its own after the
    // others.
    driver.atDisable = [&] { crate.SetParent(&truck); };
    // By now the wheel has had its own destroy, as the driver's order of 1 puts it last. Moving
    // out no longer helps.
    driver.atDestroy = [&] { wheel.SetParent(nullptr); };
    TakeTrace();
    World::DestroyNow(&truck);
    run.Frames();
    // The frame after the destruction adds no line, so none of the three lived on.
    EXPECT_EQ(TakeTrace(), (Lines{"Wheel disable", "Truck disable", "Wheel destroy", "Truck destroy", "Crate disable", "Crate destroy"}));
}

TEST(Life, DestroysAComponentAloneAndAnObjectAfterGameTime) {
    TestRun run;
    SceneObject& object = World::Create("Object");
    auto& joint = object.Add<Traced<>>();
    World::DestroyNow(&joint);
    World::DestroyNow(&joint);
    // Destroying the component leaves its object alive and empty.
    EXPECT_EQ(object.Get<Component>(), nullptr);
    EXPECT_EQ(TakeTrace(), (Lines{"Object create", "Object enable", "Object disable", "Object destroy"}));

    const Ref<SceneObject> ref = &object;
    // The delay is in game time: two frames are not enough to use it up, four are.
    World::Destroy(&object, 0.05);
    run.Frames(2);
    EXPECT_TRUE(ref);
    run.Frames(2);
    EXPECT_FALSE(ref);
}

TEST(Life, LogsWhatAHookThrowsAndGoesOn) {
    TestRun run;
    Lines logged;
    Log::written.Add(World::Create("Listener").Add<Traced<>>(), [&](const std::string& text, const std::string&, Log::Kind kind) {
        if (kind == Log::Kind::Exception) logged.push_back(text);
    });
    World::Create("Faulty").Add<Traced<>>().atStart = [] { throw std::runtime_error("no fuel"); };
    TakeTrace();
    run.Frames(2);
    EXPECT_EQ(logged, Lines{"no fuel"});
    // The failed start does not switch the component off; it still gets its frame hook in both
    // frames.
    EXPECT_EQ(std::ranges::count(trace, "Faulty frame"), 2);
}

TEST(Life, AllocatesNothingOnceWarm) {
    struct Lamp : Component {
        int enabled = 0, selected = 0;
        void OnEnable() override { ++enabled; }
        void OnSelect() override { ++selected; }
    };
    struct Switch : Component {
        Ref<Lamp> lamp;
        int steps = 0;
        void OnPhysicsStep() override {
            // Odd steps switch the object, even steps the component. Starting with both on, steps
            // 1 and 2 turn them off, and 3 and 4 turn them on again, so the lamp is enabled anew
            // at each fourth step.
            if (++steps % 2) lamp->Host().SetActive(!lamp->Host().Active());
            else lamp->SetEnabled(!lamp->Enabled());
            World::Each<Lamp>([](Lamp& other) { other.Host().Call<&Component::OnSelect>(); });
            World::Call<&Component::OnSelect>();
        }
    };
    TestRun run;
    SceneObject& car = World::Create("Car");
    auto& lamp = car.AddChild("Lamp").Add<Lamp>();
    car.Add<Switch>().lamp = &lamp;
    // Lets buffers grow to their working size before the counter is read.
    run.Frames(10);
    const auto before = Allocations::ThisThread();
    run.Frames(100);
    EXPECT_EQ(Allocations::ThisThread(), before);
    // One enable at creation and one for every four of the 110 steps: 1 + 27 = 28.
    EXPECT_EQ(lamp.enabled, 1 + 110 / 4);
    EXPECT_GT(lamp.selected, 0);
}

TEST(Life, GivesTheSameTraceInEachRun) {
    Lines first;
    for (int i = 0; i < 2; ++i) {
        TestRun run;
        SceneObject& car = World::Create("Car");
        car.Add<Traced<3>>();
        car.AddChild("Engine").Add<Traced<-3>>();
        run.Frames(3);
        if (i == 0) first = TakeTrace();
    }
    // The second trace can be longer, as it was not taken before its run ended. Only the surplus
    // is cut; a shorter trace keeps its length and fails the comparison.
    trace.resize(std::min(trace.size(), first.size()));
    EXPECT_EQ(trace, first);
}
