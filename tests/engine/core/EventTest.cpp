/*
 * Checks how an event keeps and calls its handlers. Listeners add up what they hear in one number,
 * so each expected sum tells which handlers ran and how often. Event is tested for duplicates, for
 * changes to the list during a raise, for destroyed listeners and for exceptions; WiredEvent adds
 * a second group of handlers that Clear leaves alone.
 */
#include <gtest/gtest.h>

#include "engine/core/WiredEvent.h"
#include "tests/engine/core/Trace.h"

using namespace engine;

namespace {

class Listener : public Component {
public:
    float heard = 0;
    Event<float>* event = nullptr;

    virtual void Hear(float value) { heard += value; }
    void HearNothing() { heard += 1000; }
    void HearText(const char* text, int count) { heard += static_cast<float>(text[0] - 'a' + count); }
    // Changes the list from inside a raise; event must be set first.
    void AddAnother(float) { event->Add(*this, &Listener::Hear); }
};

class LoudListener : public Listener {
public:
    void Hear(float value) override { heard += 10 * value; }
};

}

TEST(Event, CallsAsOftenAsAHandlerIsInTheList) {
    TestRun run;
    auto& listener = World::Create("Listener").Add<LoudListener>();
    Event<float> event;
    event.Add(listener, &Listener::Hear);
    event.Add(listener, &Listener::Hear);
    event.Raise(1);
    // Two entries times 10 * 1. The override runs although the handler was given as
    // &Listener::Hear.
    EXPECT_EQ(listener.heard, 20);

    // Takes out one of the two equal entries. The next Remove names a handler that was not added
    // and changes nothing, so the second raise adds 10 once: 30.
    event.Remove(listener, &Listener::Hear);
    event.Remove(listener, &Listener::AddAnother);
    event.Raise(1);
    EXPECT_EQ(listener.heard, 30);
}

TEST(Event, RaisesTheListAsItStood) {
    TestRun run;
    auto& listener = World::Create("Listener").Add<Listener>();
    Event<float> event;
    listener.event = &event;
    event.Add(listener, &Listener::AddAnother);
    event.Add(listener, [&](float) { event.Clear(); });
    event.Add(listener, &Listener::Hear);
    event.Raise(1);
    // Hear runs once: Clear did not cut it from the running raise, and the entry that AddAnother
    // appended was not called. The second raise finds an empty list.
    EXPECT_EQ(listener.heard, 1);
    event.Raise(1);
    EXPECT_EQ(listener.heard, 1);
}

TEST(Event, SkipsTheDestroyedAndPassesExceptionsToTheRaiser) {
    TestRun run;
    auto& gone = World::Create("Gone").Add<Listener>();
    auto& there = World::Create("There").Add<Listener>();
    Event<float> event;
    bool called = false;
    event.Add(gone, [&](float) { called = true; });
    event.Add(there, &Listener::Hear);
    event.Add(there, [](float) { throw std::runtime_error("rolled back"); });
    event.Add(there, &Listener::Hear);
    World::DestroyNow(&gone);
    EXPECT_THROW(event.Raise(1), std::runtime_error);
    EXPECT_FALSE(called);
    // Only the Hear before the throwing handler ran; the exception ended the raise before the last
    // entry.
    EXPECT_EQ(there.heard, 1);
}

TEST(WiredEvent, CallsWiredListenersFirstAndKeepsThemWhenCleared) {
    TestRun run;
    auto& listener = World::Create("Listener").Add<Listener>();
    WiredEvent<float> event;
    std::vector<float> seen;
    event.Add(listener, [&](float) { seen.push_back(listener.heard); });
    event.Wire(listener, &Listener::Hear);
    event.Wire(listener, &Listener::HearNothing);
    event.Wire(listener, &Listener::HearText, "c", 5);
    event.Raise(1);
    // The handler added first still sees the wired results: 1 from Hear, 1000 from HearNothing and
    // 'c' - 'a' + 5 = 7 from HearText.
    EXPECT_EQ(seen, std::vector<float>{1008});

    event.Clear();
    event.Raise(1);
    EXPECT_EQ(seen.size(), 1u);
    // The wired handlers ran a second time, 2 * 1008, while seen did not grow.
    EXPECT_EQ(listener.heard, 2016);
}
