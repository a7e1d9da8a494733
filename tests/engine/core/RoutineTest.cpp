/*
 * Checks coroutines that a component runs alongside its hooks: where in the frame each kind of
 * wait resumes, how nested routines end, and how exceptions travel outwards. Outer awaits Middle,
 * which awaits Inner, and each holds a guard that notes its end, so the shared trace shows the
 * order of unwinding. Most tests start routines on a component and let TestRun move the frames;
 * the last two advance a Routine by hand.
 */
#include <gtest/gtest.h>

#include "engine/core/Allocations.h"
#include "engine/core/Finally.h"
#include "tests/engine/core/Trace.h"

using namespace engine;

namespace {

void Note(std::string line) { trace.push_back(std::move(line)); }

Routine Inner(Wait wait, bool fails) {
    // Runs however the coroutine ends: by returning, by an exception or by being destroyed at its
    // wait.
    Finally guard{[] { Note("inner ends"); }};
    co_await wait;
    if (fails) throw std::runtime_error("inner fault");
}

Routine Middle(Wait wait, bool fails) {
    Finally guard{[] { Note("middle ends"); }};
    co_await Inner(wait, fails);
}

Routine Outer(Wait wait, bool fails) {
    Finally guard{[] { Note("outer ends"); }};
    try {
        co_await Middle(wait, fails);
        Note("done");
    } catch (const std::exception& error) {
        Note(error.what());
    }
}

// Has no end of its own and keeps a reference to count, so the counter must outlive the routine.
Routine Forever(Wait wait, int& count) {
    while (true) {
        co_await wait;
        ++count;
    }
}

}

TEST(Routine, EndsInnermostFirst) {
    TestRun run;
    auto& component = World::Create("Owner").Add<Traced<>>();
    RoutineHandle routine = component.StartRoutine(Outer(NextFrame(), false));
    TakeTrace();
    EXPECT_TRUE(routine.Running());
    routine.Stop();
    EXPECT_FALSE(routine.Running());
    // All three guards exist already, because StartRoutine runs at once up to the innermost wait.
    EXPECT_EQ(TakeTrace(), (Lines{"inner ends", "middle ends", "outer ends"}));

    component.StartRoutine(Outer(NextFrame(), false));
    World::DestroyNow(&component.Host());
    // Routines end after the disable hook and before the destroy hook, so their guards run before
    // the component's last hook.
    EXPECT_EQ(TakeTrace(), (Lines{"Owner disable", "inner ends", "middle ends", "outer ends", "Owner destroy"}));
}

TEST(Routine, PassesExceptionsToWhoWaits) {
    TestRun run;
    auto& component = World::Create("Owner").Add<Traced<>>();
    // A disabled component still drives its routines, and its own hooks stay out of the trace.
    component.SetEnabled(false);
    component.StartRoutine(Outer(NextFrame(), true));
    TakeTrace();
    run.Frames();
    // Inner and Middle unwind before the catch in Outer notes the message; Outer then finishes
    // normally.
    EXPECT_EQ(TakeTrace(), (Lines{"inner ends", "middle ends", "inner fault", "outer ends"}));
}

TEST(Routine, GoesOnWhereItsWaitEnds) {
    Loop loop;
    // simulate and draw leave their own marks, so the trace shows on which side of them each wait
    // resumes.
    loop.simulate = [] { Note("notices"); };
    loop.draw = [] { Note("picture"); };
    TestRun run{loop};
    Time::frameLength = 2 * Time::stepLength;
    auto& component = World::Create("Owner").Add<Traced<>>();
    run.Frames();

    // Captures nothing and takes its arguments by value, so the coroutine keeps its own copies
    // over all its waits.
    const auto noteEach = [](Wait wait, std::string line) -> Routine {
        while (true) {
            co_await wait;
            Note(line);
        }
    };
    component.StartRoutine(noteEach(NextFrame(), "after hooks"));
    component.StartRoutine(noteEach(NextPhysicsStep(), "after step"));
    component.StartRoutine(noteEach(EndOfFrame(), "end"));
    component.StartRoutine(noteEach(Seconds(0.07), "seconds"));
    TakeTrace();
    const Lines frame{"Owner step", "notices",     "after step",  "Owner step", "notices",
                      "after step", "Owner frame", "after hooks", "picture",    "end"};
    run.Frames();
    EXPECT_EQ(TakeTrace(), frame);
    run.Frames();
    Lines later = frame;
    // The wait of 0.07 seconds ends in the second frame. Position 8 is right after "after hooks"
    // and before "picture".
    later.insert(later.begin() + 8, "seconds");
    EXPECT_EQ(TakeTrace(), later);

    Time::scale = 0;
    run.Frames();
    // With time standing still there are no steps and no game seconds, but frames go on and so do
    // the waits for them.
    EXPECT_EQ(TakeTrace(), (Lines{"Owner frame", "after hooks", "picture", "end"}));
}

// A whole step and a whole frame lie between, wherever the wait began.
TEST(Routine, NeverGoesOnInTheStepOrFrameInWhichItWaits) {
    TestRun run;
    int steps = 0, frames = 0;
    SceneObject& object = World::Create("Owner");
    auto& component = object.Add<Traced<>>();
    // Start hooks run before the step and frame hooks of the same frame, so waits begun here could
    // wrongly end within it.
    component.atStart = [&] {
        component.StartRoutine(Forever(NextPhysicsStep(), steps));
        component.StartRoutine(Forever(NextFrame(), frames));
    };
    run.Frames();
    EXPECT_EQ(steps, 0);
    EXPECT_EQ(frames, 0);
    run.Frames();
    EXPECT_EQ(steps, 1);
    EXPECT_EQ(frames, 1);

    object.SetActive(false);
    // An inactive object refuses new routines: the handle comes back as not running.
    EXPECT_FALSE(component.StartRoutine(Forever(NextFrame(), frames)).Running());
    object.SetActive(true);
    run.Frames(2);
    // Switching the object off ended its routines for good; activating it again does not revive
    // them.
    EXPECT_EQ(frames, 1);
}

TEST(Routine, WhoStopsItselfRunsOnToItsNextWait) {
    TestRun run;
    auto& component = World::Create("Owner").Add<Traced<>>();
    const auto suicidal = [](Component& owner) -> Routine {
        Finally guard{[] { Note("ended"); }};
        co_await NextFrame();
        // The routine is running at this moment, so it is not destroyed under its own feet. It
        // goes on to the next co_await and ends there, which is why "never" is not noted.
        owner.StopRoutines();
        Note("still here");
        co_await NextFrame();
        Note("never");
    };
    component.SetEnabled(false);
    component.StartRoutine(suicidal(component));
    TakeTrace();
    run.Frames(3);
    EXPECT_EQ(TakeTrace(), (Lines{"still here", "ended"}));
}

TEST(Routine, WaitsWithoutAllocations) {
    // Has no hooks that note anything, since building trace lines would allocate.
    struct Plain : Component {};
    TestRun run;
    auto& component = World::Create("Owner").Add<Plain>();
    int steps = 0, frames = 0, ends = 0;
    component.StartRoutine(Forever(NextPhysicsStep(), steps));
    component.StartRoutine(Forever(NextFrame(), frames));
    component.StartRoutine(Forever(EndOfFrame(), ends));
    run.Frames(3);
    const auto before = Allocations::ThisThread();
    run.Frames(10'000);
    EXPECT_EQ(Allocations::ThisThread(), before);
    // Each wait resumes once in each of the 3 + 10000 frames. The first frame counts too, because
    // the routines were started before it and not inside one of its hooks.
    EXPECT_EQ(steps + frames + ends, 3 * 10'003);
}

TEST(Routine, AdvancesByHand) {
    int count = 0;
    const auto twice = [](int& counter) -> Routine {
        for (; counter < 2; ++counter) co_await UnscaledSeconds(5);
    };
    Routine routine = twice(count);
    EXPECT_TRUE(routine.Advance());
    EXPECT_EQ(routine.Pending().kind, Wait::Kind::UnscaledTime);
    EXPECT_EQ(routine.Pending().seconds, 5);
    // Advance does not look at the clock; it resumes the routine although five seconds have not
    // passed. The counter goes to 1 and the loop waits a second time.
    EXPECT_TRUE(routine.Advance());
    // The counter reaches 2 and the routine ends. Advancing a finished routine again is allowed
    // and returns false.
    EXPECT_FALSE(routine.Advance());
    EXPECT_FALSE(routine.Advance());
}

TEST(Routine, NestedCallsDoNotPileUpOnTheStack) {
    const auto none = []() -> Routine { co_return; };
    const auto many = [](auto call, int& count) -> Routine {
        // None of these calls waits, so a single Advance runs all million of them. If each return
        // resumed its caller by an ordinary nested call, the stack would grow with every round.
        for (; count < 1'000'000; ++count) co_await call();
    };
    int count = 0;
    Routine routine = many(none, count);
    EXPECT_FALSE(routine.Advance());
    EXPECT_EQ(count, 1'000'000);
}
