// Asking the player for a control.

#include <gtest/gtest.h>

#include "engine/input/Input.h"
#include "engine/input/InputActions.h"
#include "engine/input/Rebinding.h"

using namespace engine;

namespace {

// Checks how a question to the player picks a control from what the devices report. Ask starts a
// question for the first binding of horn, and its callbacks append to told, so the text shows
// which were called and in what order. Tap then presses a control, and the reading inside it
// delivers the press to the waiting question. Both actions are enabled, so a test can also see
// whether an answer leaks through to them.
class Questions : public testing::Test {
public:
    Questions() {
        InputMap& map = actions.AddMap("Vehicle");
        horn = &map.Add("Horn", {{.id = "00000000-0000-4000-8000-000000000001", .path = "<Keyboard>/h"}});
        start = &map.Add("Start", {{.id = "00000000-0000-4000-8000-000000000002", .path = "<Keyboard>/w"}});
        actions.SetEnabled(true);
    }
    ~Questions() override { Input::Reset(); }

    // A question that writes down what happens to it.
    std::unique_ptr<Rebinding> Ask() {
        auto question = std::make_unique<Rebinding>(*horn, 0);
        // Writes the path down and leaves the binding alone, so a test that wants the new key sets
        // the override itself.
        question->onApply = [this](Rebinding&, const std::string& path) { told += path; };
        question->onComplete = [this](Rebinding&) { told += " complete"; };
        question->onCancel = [this](Rebinding&) { told += "cancelled"; };
        question->Start();
        return question;
    }
    // Press and release fall into one reading, so a question must notice a press that is already
    // over.
    static void Tap(InputDevice& device, std::string_view control) {
        device.Set(control, 1);
        device.Set(control, 0);
        Input::Read();
    }

    InputActions actions;
    InputAction *horn = nullptr, *start = nullptr;
    InputDevice& keyboard = Input::AddDevice("Keyboard");
    InputDevice& pad = Input::AddDevice("DualSenseGamepadHID");
    std::string told;
};

}

TEST_F(Questions, TakeTheFirstNewPressAndHideItFromActions) {
    keyboard.Set("enter", 1);
    Input::Read();
    const auto question = Ask();
    keyboard.Set("enter", 0);
    Input::Read();
    EXPECT_EQ(told, "");  // the key that opened the question is no answer

    keyboard.Set("w", 1);
    Input::Read();
    EXPECT_EQ(told, "<Keyboard>/w complete");
    EXPECT_EQ(question->Progress(), Rebinding::State::Completed);
    horn->OverridePath(0, "<Keyboard>/w");
    Input::Read();
    // The key that answered is still down and now bound to both actions, but neither may react
    // until it is released and pressed anew.
    EXPECT_FALSE(start->Held() || horn->Held());

    keyboard.Set("w", 0);
    Tap(keyboard, "w");
    EXPECT_TRUE(start->PressedNow() && horn->PressedNow());
    EXPECT_EQ(told, "<Keyboard>/w complete");
}

TEST_F(Questions, OfferWhatTheirFiltersAllow) {
    struct Case {
        const char *device, *layout, *pushed, *answer;
    };
    // A question for a keyboard ignores the pad. Half a stick counts as an answer where a Button
    // is wanted; without that filter the whole axis is offered. Answers name the general
    // <Gamepad>, not the connected model.
    for (const Case& each : {Case{"<Keyboard>", "", "buttonSouth", ""},
                             {"<Gamepad>", "", "buttonSouth", "<Gamepad>/buttonSouth complete"},
                             {"", "Button", "leftStick/up", "<Gamepad>/leftStick/up complete"},
                             {"", "", "leftStick/up", "<Gamepad>/leftStick/y complete"}}) {
        told.clear();
        const auto question = Ask();
        // The filters are set after Start, so they must be looked up when a press arrives.
        question->devicePath = each.device;
        question->controlLayout = each.layout;
        Tap(pad, each.pushed);
        EXPECT_EQ(told, each.answer) << each.device << each.layout;
    }
}

TEST_F(Questions, IgnoreMovementsAndTouches) {
    const auto question = Ask();
    InputDevice& mouse = Input::AddDevice("Mouse");
    mouse.Set("position", Vector2{100, 100});
    mouse.Set("delta", Vector2{5, 5});
    mouse.Set("scroll", Vector2{0, 120});
    // The reading inside Tap delivers the mouse movements together with the touch, and none of
    // them answers.
    Tap(Input::AddDevice("Touchscreen"), "finger0/press");
    EXPECT_EQ(told, "");
    Tap(mouse, "leftButton");
    EXPECT_EQ(told, "<Mouse>/leftButton complete");
}

TEST_F(Questions, CanBeCancelledByAControl) {
    const auto question = Ask();
    question->cancelPath = "<Keyboard>/escape";
    Tap(keyboard, "escape");
    // The cancelling control is not offered as an answer, so no path comes before the word.
    EXPECT_EQ(told, "cancelled");
    EXPECT_EQ(question->Progress(), Rebinding::State::Cancelled);
    Tap(keyboard, "w");
    EXPECT_EQ(told, "cancelled");
}

TEST_F(Questions, MayBeDestroyedInTheirOwnCallbacks) {
    auto question = Ask();
    question->onComplete = [this, &question](Rebinding&) {
        // Destroys the object that holds this lambda, which then still uses its captured this. The
        // caller must keep the callback alive until it returns and not touch the question
        // afterwards.
        question.reset();
        told += " gone";
    };
    Tap(keyboard, "w");
    EXPECT_EQ(told, "<Keyboard>/w gone");

    question = Ask();
    question->onApply = [&question](Rebinding&, const std::string&) { question.reset(); };
    Tap(keyboard, "w");
    EXPECT_EQ(told, "<Keyboard>/w gone");  // nothing is left to complete
}
