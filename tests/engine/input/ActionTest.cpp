// Actions, their bindings and overrides, with devices made by code.

#include <gtest/gtest.h>

#include "engine/core/Allocations.h"
#include "engine/input/Input.h"
#include "engine/input/InputActions.h"

using namespace engine;

namespace {

// Drives input actions through hand-made devices and compares what their handlers report. The
// fixture builds one map of four actions, hooks handlers that append to the shared text seen, and
// enables the actions last. A test then changes controls with Set, lets Input::Read carry the
// changes to the actions, and takes the text. Input is static and seen is a global, so both are
// cleared around each test: seen in the constructor, Input in the destructor.
std::string Guid(int number) { return "00000000-0000-4000-8000-00000000000" + std::to_string(number); }

// Guid appends the number to eleven zeros, so ids must stay between 0 and 9 to keep twelve digits
// in the last group.
InputBinding Part(int id, std::string path, std::string name) {
    return {.id = Guid(id), .path = std::move(path), .name = std::move(name), .kind = InputBinding::Kind::Part};
}

// What the handlers saw, as one text: "+Look Back(b) -Look Back(b)".
std::string seen;

// The brackets around sign + Name() matter: without them the char would be added to the string
// literal's pointer as an offset.
void Note(char sign, const ActionChange& change) {
    seen += (seen.empty() ? "" : " ") + (sign + change.action.Name()) + "(" + (change.control ? change.control->path : "nothing") + ")";
}

class Actions : public testing::Test {
public:
    Actions() {
        seen.clear();
        InputMap& vehicle = actions.AddMap("Vehicle");
        // The addresses are kept while further actions are added, so a map must not move its
        // actions as it grows.
        throttle = &vehicle.Add("Throttle", {{.id = Guid(1), .path = "<Keyboard>/w"}, {.id = Guid(2), .path = "<Gamepad>/rightTrigger"}});
        // The head has no path of its own; the two parts behind it supply its value. The stick is
        // a separate binding with index 3.
        steering = &vehicle.Add("Steering", {{.id = Guid(3), .kind = InputBinding::Kind::AxisHead},
                                             Part(4, "<Keyboard>/a", "negative"),
                                             Part(5, "<Keyboard>/d", "positive"),
                                             {.id = Guid(6), .path = "<Gamepad>/leftStick/x", .scale = -1}});
        lookBack = &vehicle.Add("Look Back", {{.id = Guid(7), .path = "<Keyboard>/b"}});
        vehicle.Add("Start/Stop Engine", {{.id = Guid(8), .path = "<Keyboard>/i"}});
        // Runs after the last Add, because actions added later would get no handlers.
        for (const auto& action : vehicle.Actions()) {
            action->pressed.Add([](const ActionChange& change) { Note('+', change); });
            action->released.Add([](const ActionChange& change) { Note('-', change); });
        }
        actions.SetEnabled(true);
    }
    ~Actions() override { Input::Reset(); }

    // Empties the text as it returns it, so each check sees what happened since the last one.
    static std::string TakeSeen() { return std::exchange(seen, {}); }

    InputActions actions;
    InputAction *throttle = nullptr, *steering = nullptr, *lookBack = nullptr;
    InputDevice& keyboard = Input::AddDevice("Keyboard");
};

}

// Set alone reaches no handler. One reading delivers both changes, so PressedNow is true although
// the key is already up, and the next reading clears it.
TEST_F(Actions, HearAPressAndReleaseBetweenTwoReadings) {
    keyboard.Set("b", 1);
    keyboard.Set("b", 0);
    EXPECT_EQ(TakeSeen(), "");
    Input::Read();
    EXPECT_EQ(TakeSeen(), "+Look Back(b) -Look Back(b)");
    EXPECT_TRUE(lookBack->PressedNow());
    EXPECT_FALSE(lookBack->Held());
    Input::Read();
    EXPECT_FALSE(lookBack->PressedNow());
}

TEST_F(Actions, LetGoWhenDisabledAndWaitForANewPress) {
    keyboard.Set("b", 1);
    keyboard.Set("w", 1);
    Input::Read();
    TakeSeen();
    actions.SetEnabled(false);
    // Disabling releases at once, without a reading, and in the order of the map: Throttle comes
    // first although b was pressed first.
    EXPECT_EQ(TakeSeen(), "-Throttle(w) -Look Back(b)");
    EXPECT_EQ(throttle->Value(), 0);

    actions.SetEnabled(true);
    Input::Read();
    EXPECT_EQ(throttle->Value(), 1);  // a held pedal is there again, a held button is not
    EXPECT_FALSE(lookBack->Held());
    keyboard.Set("b", 0);
    keyboard.Set("b", 1);
    Input::Read();
    // Covers everything since the disabling: the throttle's value came back without a new press
    // being told.
    EXPECT_EQ(TakeSeen(), "+Look Back(b)");
}

TEST_F(Actions, TakeTheStrongestOfTheirBindings) {
    InputDevice& pad = Input::AddDevice("Gamepad");
    pad.Set("rightTrigger", 0.325f);
    Input::Read();
    // With 0.525 read as 0.5 in the device tests, this lies on a line of slope 1.25 from 0 at
    // 0.125 to 1 at 0.925: (0.325 - 0.125) * 1.25 = 0.25.
    EXPECT_FLOAT_EQ(throttle->Value(), 0.25f);
    EXPECT_EQ(throttle->ActiveControl()->path, "rightTrigger");
    EXPECT_EQ(TakeSeen(), "");  // not far enough for a press

    keyboard.Set("w", 1);
    keyboard.Set("d", 1);
    // Reads as about 0.97, just below the key's 1, so w wins without a tie.
    pad.Set("rightTrigger", 0.9f);
    Input::Read();
    EXPECT_EQ(throttle->ActiveControl()->path, "w");
    EXPECT_EQ(steering->Value(), 1);
    EXPECT_EQ(TakeSeen(), "+Throttle(w) +Steering(d)");

    // Both parts held cancel out, 1 - 1 = 0, which counts as a release and names d, the control
    // that had pressed it.
    keyboard.Set("a", 1);
    keyboard.Set("w", 0);
    Input::Read();
    EXPECT_EQ(steering->Value(), 0);
    EXPECT_EQ(TakeSeen(), "-Steering(d)");  // the trigger still holds the throttle

    keyboard.Set("a", 0);
    keyboard.Set("d", 0);
    pad.Set("leftStick", Vector2{1, 0});
    Input::Read();
    EXPECT_EQ(steering->Value(), -1);  // by its scale
}

TEST_F(Actions, AreReleasedWhenTheirDeviceIsUnplugged) {
    // Static, because a lambda must capture nothing to become a plain function pointer; the named
    // pointer lets Remove take out the same handler that was added.
    static int changes;
    changes = 0;
    InputDevice& pad = Input::AddDevice("Gamepad");
    pad.Set("rightTrigger", 1);
    Input::Read();
    TakeSeen();
    void (*const count)(const InputActions&, const InputAction*) = [](const InputActions&, const InputAction*) { ++changes; };
    // Added after the pad, so that the count of 1 belongs to the unplugging alone.
    InputActions::bindingsChanged.Add(count);
    Input::RemoveDevice(pad);
    Input::Read();
    InputActions::bindingsChanged.Remove(count);
    EXPECT_EQ(TakeSeen(), "-Throttle(rightTrigger)");
    EXPECT_EQ(throttle->Value(), 0);
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(Input::Device("Gamepad"), nullptr);
}

// The exception stops neither the second handler of the same action nor the next action. Here the
// order follows the presses, b before w, not the map.
TEST_F(Actions, GoOnAfterAHandlerThatThrows) {
    lookBack->pressed.Clear();
    lookBack->pressed.Add([](const ActionChange&) { throw std::runtime_error("broken handler"); });
    lookBack->pressed.Add([](const ActionChange& change) { Note('+', change); });
    keyboard.Set("b", 1);
    keyboard.Set("w", 1);
    Input::Read();
    EXPECT_EQ(TakeSeen(), "+Look Back(b) +Throttle(w)");
}

TEST_F(Actions, AllocateNothingOnceWarm) {
    // The handlers of the fixture append to a string, which could allocate and spoil the count.
    for (const auto& action : throttle->Map().Actions()) {
        action->pressed.Clear();
        action->released.Clear();
    }
    InputDevice& mouse = Input::AddDevice("Mouse");
    std::int64_t before = 0;
    for (int frame = 0; frame < 20; ++frame) {
        // The first ten frames may fill buffers; the ten from here on, with key, mouse and lookup
        // by path, must allocate nothing.
        if (frame == 10) before = Allocations::ThisThread();
        keyboard.Set("w", static_cast<float>(frame % 2));
        mouse.Set("position", Vector2{1, frame});
        Input::Read();
        EXPECT_EQ(throttle->Value(), frame % 2);
        EXPECT_EQ(Input::Held("<Keyboard>/w"), throttle->Held());
    }
    EXPECT_EQ(Allocations::ThisThread() - before, 0);
}

TEST_F(Actions, AreFoundByMapAndName) {
    // The action's name contains a slash itself, so the map's name ends at the first slash. Unlike
    // device paths, these names respect case.
    ASSERT_NE(actions.Find("Vehicle/Start/Stop Engine"), nullptr);
    EXPECT_EQ(actions.Find("Vehicle/Start/Stop Engine")->Name(), "Start/Stop Engine");
    for (const char* name : {"Vehicle/Nothing", "Nothing/Throttle", "Vehicle", "vehicle/throttle", ""})
        EXPECT_EQ(actions.Find(name), nullptr) << name;

    const InputBinding* binding = &lookBack->Bindings()[0];
    // Braces and missing hyphens are accepted, and the result is the action's own binding,
    // compared by address.
    EXPECT_EQ(actions.FindBinding("{00000000-0000-4000-8000-000000000007}"), binding);
    EXPECT_EQ(actions.FindBinding("00000000000040008000000000000007"), binding);
    for (const char* id : {"", "7", "00000000-0000-4000-8000-000000000009", "00000000-0000-4000-8000-00000000000g"})
        EXPECT_EQ(actions.FindBinding(id), nullptr) << id;
}

TEST_F(Actions, KeepOverridesThroughTheirText) {
    EXPECT_EQ(actions.OverridesAsJson(), R"({"bindings":[]})");
    lookBack->OverridePath(0, "<Keyboard>/p");
    // An empty path is an override too: it unbinds, and is saved as "path":"". The text lists
    // bindings in map order, not in the order they were overridden.
    throttle->OverridePath(0, "");
    const std::string text = actions.OverridesAsJson();
    EXPECT_EQ(text, R"({"bindings":[{"id":")" + Guid(1) + R"(","path":""},{"id":")" + Guid(7) + R"(","path":"<Keyboard>/p"}]})");

    const auto expectOverridden = [&] {
        keyboard.Set("w", 1);
        keyboard.Set("p", 1);
        Input::Read();
        EXPECT_EQ(throttle->Value(), 0);  // unbound
        EXPECT_TRUE(lookBack->Held());
        // Lets go of both keys so that the check can run a second time from the same state.
        keyboard.Set("w", 0);
        keyboard.Set("p", 0);
        Input::Read();
        EXPECT_EQ(actions.OverridesAsJson(), text);
    };
    expectOverridden();
    // A text that fails must leave the present overrides as they were, so nothing may be applied
    // before all of it is checked.
    for (const char* broken : {"", "no JSON", "{", "[]", "{}", R"({"bindings":[{"path":"<Keyboard>/x"}]})", R"({"bindings":[{"id":7}]})"}) {
        EXPECT_THROW(actions.LoadOverrides(broken), std::invalid_argument) << broken;
        EXPECT_EQ(actions.OverridesAsJson(), text) << broken;
    }

    // Loading replaces rather than merges: an empty list removes both overrides.
    actions.LoadOverrides(R"({"bindings":[]})");
    EXPECT_FALSE(lookBack->Bindings()[0].overridePath);
    actions.LoadOverrides(text);
    expectOverridden();
    throttle->ClearOverride(0);
    EXPECT_EQ(throttle->Bindings()[0].EffectivePath(), "<Keyboard>/w");
}

TEST_F(Actions, AreShownAsThePlayerKnowsThem) {
    std::string layout, path;
    // No gamepad is connected yet, so the general layout answers; once one is there, its own
    // layout is named.
    EXPECT_EQ(throttle->DisplayText(1, &layout, &path), "Right Trigger");
    EXPECT_EQ(layout + " " + path, "Gamepad rightTrigger");
    Input::AddDevice("DualSenseGamepadHID");
    throttle->DisplayText(1, &layout, &path);
    EXPECT_EQ(layout + " " + path, "DualSenseGamepadHID rightTrigger");
    EXPECT_EQ(steering->DisplayText(0), "A/D");
    keyboard.SetLabel("w", "Z");  // as on a French keyboard
    EXPECT_EQ(throttle->DisplayText(0, &layout, &path), "Z");
    EXPECT_EQ(layout + " " + path, "Keyboard w");
    throttle->OverridePath(0, "");
    // Both strings still hold "Keyboard" and "w" from the call before, so an unbound binding has
    // to empty them.
    EXPECT_EQ(throttle->DisplayText(0, &layout, &path), "");
    EXPECT_EQ(layout + path, "");
}
