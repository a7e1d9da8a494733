// Components that write down their hooks, as "Name hook".
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "engine/core/Application.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"

// One list for the whole program, shared by all Traced components; TestRun clears it at the start.
inline std::vector<std::string> trace;

using Lines = std::vector<std::string>;
// Empties the list as it returns it, so the next expectation sees only newer lines.
inline Lines TakeTrace() { return std::exchange(trace, {}); }

// Each Order makes a type of its own, so one object can carry several with different places in the
// execution order.
template <int Order = 0>
class Traced : public engine::Component {
public:
    static constexpr int kExecutionOrder = Order;

    std::function<void()> atCreate, atEnable, atStart, atStep, atFrame, atDisable, atDestroy;

    void OnCreate() override { Note("create", atCreate); }
    void OnEnable() override { Note("enable", atEnable); }
    void OnStart() override { Note("start", atStart); }
    void OnPhysicsStep() override { Note("step", atStep); }
    void OnFrame() override { Note("frame", atFrame); }
    void OnDisable() override { Note("disable", atDisable); }
    void OnDestroy() override { Note("destroy", atDestroy); }

private:
    // The line is written before the callback runs, so whatever the callback sets off appears
    // after it.
    void Note(const char* hook, const std::function<void()>& then) {
        trace.push_back(Host().name + " " + hook);
        if (then) then();
    }
};

// A loop without devices and pictures, whose frames last one physics step.
class TestRun {
public:
    TestRun() : TestRun(engine::Loop{}) {}
    explicit TestRun(engine::Loop loop) : app(Simulated(std::move(loop))) {
        engine::Time::frameLength = engine::Time::stepLength;
        // Drops what the teardown of an earlier run has written.
        trace.clear();
    }
    void Frames(int count = 1) {
        for (int i = 0; i < count; ++i) app.RunFrame();
    }

    engine::Application app;

private:
    // Switches the simulated clock on whatever loop the test passes in, before the application
    // receives it.
    static engine::Loop Simulated(engine::Loop loop) {
        loop.simulatedClock = true;
        return loop;
    }
};
