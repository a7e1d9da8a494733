/*
 * Follows scene changes through their public calls and reads the order of events from the shared
 * trace. Scenes::Add registers a builder under a path, and Scenes::Load returns a handle, or null
 * for an unknown name, while the change itself waits for a later frame. The tests cover a regular
 * change, objects made during teardown, and a builder that throws.
 */
#include <gtest/gtest.h>

#include "engine/core/Scenes.h"
#include "tests/engine/core/Trace.h"

using namespace engine;

TEST(Scenes, ChangeBetweenTwoFramesInOneExactOrder) {
    TestRun run;
    Scenes::Add("Scenes/Hub", [](SceneObject& scene) {
        auto& hub = scene.AddChild("Hub").Add<Traced<>>();
        // This object is born while its scene is being taken down, so it has to go down with it
        // and not leak into the next scene.
        hub.atDisable = [] { World::Create("Singleton").Add<Traced<>>(); };
    });
    Scenes::Add("Scenes/Track", [](SceneObject& scene) {
        // Track is added first but has the higher execution order, so Car comes ahead of it in the
        // hooks.
        scene.AddChild("Track").Add<Traced<1>>();
        // Shows that the new scene is already the active one when its create hooks run.
        scene.AddChild("Car").Add<Traced<0>>().atCreate = [] { trace.emplace_back(Scenes::ActivePath()); };
    });
    SceneObject& kept = World::Create("Kept");
    kept.Add<Traced<>>();
    World::KeepAcrossScenes(kept);
    EXPECT_EQ(Scenes::Load("Nowhere"), nullptr);
    const auto first = Scenes::Load("Hub");
    run.Frames();
    EXPECT_TRUE(first->done);
    Scenes::changed.Add(*kept.Get<Component>(), [] { trace.push_back("changed"); });

    const auto load = Scenes::Load("Scenes/Track");
    run.Frames();
    // The first frame after the request still belongs to the old scene.
    EXPECT_FALSE(load->done);
    TakeTrace();
    run.Frames();
    EXPECT_TRUE(load->done);
    EXPECT_EQ(TakeTrace(), (Lines{"Hub disable",       "Singleton create", "Singleton enable", "Singleton disable", "Hub destroy",
                                  "Singleton destroy", "Car create",       "Scenes/Track",     "Track create",      "Car enable",
                                  "Track enable",      "changed",          "Car start",        "Track start",       "Kept step",
                                  "Car step",          "Track step",       "Kept frame",       "Car frame",         "Track frame"}));
    EXPECT_EQ(Scenes::ActiveName(), "Track");
    EXPECT_EQ(World::FindObject("Singleton"), nullptr);
    // The object handed to the builder does not remain as a parent; its children end up as roots.
    EXPECT_EQ(World::FindObject("Track")->Parent(), nullptr);
}

// Each looks for the other when it is switched off, and makes it when there is none.
TEST(Scenes, EndWithSingletonsThatAskForEachOther) {
    // The function refers to itself and is called during teardown, so it is declared outside the
    // block and outlives the TestRun.
    std::function<void(std::string, std::string)> ask = [&](std::string name, std::string other) {
        if (World::FindObject(name)) return;
        // Stops an endless exchange, in which each one makes the other anew.
        ASSERT_LT(trace.size(), 100u);
        World::Create(name).Add<Traced<>>().atDisable = [=] { ask(other, name); };
    };
    {
        TestRun run;
        ask("A", "B");
        TakeTrace();
    }
    // A is destroyed only after B has been disabled, so B still finds A and makes no second one.
    EXPECT_EQ(TakeTrace(), (Lines{"A disable", "B create", "B enable", "B disable", "A destroy", "B destroy"}));
}

TEST(Scenes, StayWhenTheNextOneCannotBeBuilt) {
    TestRun run;
    Scenes::Add("Scenes/Broken", [](SceneObject& scene) {
        scene.AddChild("Half");
        throw std::runtime_error("no ground");
    });
    SceneObject& car = World::Create("Car");
    const Ref<SceneObject> ref = &car;
    const auto load = Scenes::Load("Broken");
    run.Frames(2);
    // done means that the attempt is over, not that it succeeded: the old objects and the old path
    // remain.
    EXPECT_TRUE(load->done);
    EXPECT_TRUE(ref);
    EXPECT_EQ(Scenes::ActivePath(), "");
}
