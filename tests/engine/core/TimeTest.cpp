/*
 * Checks how frames, physics steps and the scaled and unscaled clocks relate. TestRun supplies a
 * simulated clock, so the counts are exact; one test uses the machine's clock and allows a margin.
 * The settings in Time are shared by the whole program and are changed after the run is made,
 * since its constructor sets the frame length.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <thread>

#include "tests/engine/core/Trace.h"

using namespace engine;

TEST(Time, RunsOneStepPerFrameOfItsLength) {
    int steps = 0;
    Loop loop;
    loop.simulate = [&] { ++steps; };
    TestRun run{loop};
    // So many frames are run because summed rounding errors would sooner or later give a frame no
    // step or two.
    for (int frame = 1; frame <= 10'000; ++frame) {
        run.Frames();
        ASSERT_EQ(steps, frame);
    }
    EXPECT_EQ(Time::Now(), Time::PhysicsNow());
}

TEST(Time, StandsStillForTheGameAtScaleZero) {
    int steps = 0, pictures = 0;
    Loop loop;
    loop.simulate = [&] { ++steps; };
    loop.draw = [&] { ++pictures; };
    TestRun run{loop};
    Time::scale = 0;
    run.Frames(100);
    EXPECT_EQ(steps, 0);
    EXPECT_EQ(pictures, 100);
    EXPECT_EQ(Time::Now(), 0);
    EXPECT_EQ(Time::Delta(), 0);
    EXPECT_NEAR(Time::UnscaledNow(), 2, 1e-6);

    Time::scale = 2;
    run.Frames(100);
    EXPECT_EQ(steps, 200);
}

TEST(Time, TellsStepsTheirOwnTime) {
    TestRun run;
    // Two frames of 0.05 make 0.1 seconds, which holds five steps of 0.02. Within a step, Now and
    // Delta follow the step and not the frame.
    Time::frameLength = 0.05f;
    std::vector<double> times;
    auto& component = World::Create("Object").Add<Traced<>>();
    component.atStep = [&] {
        times.push_back(Time::Now());
        EXPECT_EQ(Time::Delta(), Time::stepLength);
        EXPECT_EQ(Time::UnscaledDelta(), 0.05f);
    };
    component.atFrame = [&] { EXPECT_EQ(Time::Delta(), 0.05f); };
    run.Frames(2);
    ASSERT_EQ(times.size(), 5u);
    for (int i = 0; i < 5; ++i) EXPECT_NEAR(times[i], 0.02 * (i + 1), 1e-6);
}

TEST(Time, FollowsTheTargetFrameRateInASimulatedRun) {
    TestRun run;
    // With no fixed frame length the target rate decides: 25 frames at 25 per second make one
    // second. At -1, 60 frames make the next.
    Time::frameLength = 0;
    Time::targetFrameRate = 25;
    run.Frames(25);
    EXPECT_NEAR(Time::UnscaledNow(), 1, 1e-9);
    Time::targetFrameRate = -1;
    run.Frames(60);
    EXPECT_NEAR(Time::UnscaledNow(), 2, 1e-9);
}

TEST(Application, RunsNoFrameWhilePaused) {
    struct Pausing : Component {
        Lines heard;
        void OnPause(bool paused) override { heard.push_back(paused ? "paused" : "back"); }
    };
    TestRun run;
    auto& component = World::Create("Object").Add<Pausing>();
    run.app.SetPaused(true);
    // Repeating the same state must not call the hook again.
    run.app.SetPaused(true);
    run.Frames(10);
    EXPECT_EQ(Time::FrameCount(), 0);
    run.app.SetPaused(false);
    run.Frames();
    EXPECT_EQ(Time::FrameCount(), 1);
    EXPECT_EQ(component.heard, (Lines{"paused", "back"}));
}

TEST(Time, DoesNotCatchUpAfterAStall) {
    int steps = 0;
    Application app{{.simulate = [&] { ++steps; }}};  // on the machine's clock
    Time::stepLength = 0.01f;
    app.RunFrame();
    // The stall is worth 20 steps of 0.01, but only about 10 are run and the rest is dropped.
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    steps = 0;
    app.RunFrame();
    EXPECT_NEAR(steps, 10, 1);
}

TEST(Time, EndsEachFrameWhateverItsScaleAndStep) {
    TestRun run;
    // Values with which a loop that simply catches up might never end; the test passes that point
    // only if each frame returns.
    for (const auto& [scale, step] : {std::pair{kNoLimit, 0.02f}, {std::nanf(""), 0.02f}, {1.0f, 1e-30f}}) {
        Time::scale = scale;
        Time::stepLength = step;
        run.Frames();
    }
    EXPECT_NEAR(Time::Now(), Time::PhysicsNow(), 0.02);
}
