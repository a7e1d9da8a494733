/*
 * Feeds keys and sticks to the input manager through simulated devices and checks the two ways in
 * which it passes them on. Continuous values such as throttle and steering land in a shared record
 * that is refreshed with the frames, while buttons such as gears and replay raise events. Player
 * supplies the running program and steps a frame after each key. Listeners write into one string,
 * so a test can check the order and number of events in a single comparison.
 */
#include <gtest/gtest.h>

#include <string>

#include "Player.h"
#include "engine/core/World.h"
#include "engine/ui/Menu.h"

using Manager = ZELK_InputManager;

namespace {

// Global because the listeners are turned into plain function pointers with a leading plus, and
// those cannot capture. Tests that listen clear it first.
std::string heard;  // what the events of a test said

}

TEST(InputManager, ReadsKeysAndSticksIntoOneRecord) {
    Player player;
    // Fetched once and read throughout: the manager has to update this same record in place.
    const engine::Shared<ZELK_Inputs> record = player.manager.GetInputs();
    player.Press("w");
    player.Press("a");
    EXPECT_EQ(record->throttleInput, 1);
    EXPECT_EQ(record->steerInput, -1);
    player.Release("w");
    player.Release("a");
    EXPECT_EQ(record->throttleInput, 0);

    player.gamepad.Set("leftStick", engine::Vector2(1, 0));
    player.gamepad.Set("rightStick", engine::Vector2(0, 1));
    player.app.RunFrame();
    EXPECT_EQ(record->steerInput, 1);
    EXPECT_EQ(record->mouseInput.y, 1);
    EXPECT_FALSE(player.manager.OrbitInputIsPointer());
}

TEST(InputManager, KeysLatchAGearButALeverThatLeavesItsGateSelectsNeutral) {
    Player player;
    heard.clear();
    Manager::OnGearShiftedTo.Add(+[](int gear) { heard += std::to_string(gear); });
    Manager::OnGearShiftedToN.Add(+[] { heard += "N"; });

    player.Tap("3");
    player.Tap("9");
    // Gears count from zero, so key 3 reports 2, and key 9 reports -1 for reverse. Letting the
    // keys go adds no N.
    EXPECT_EQ(heard, "2-1");
    heard.clear();

    engine::InputDevice& shifter = engine::Input::AddDevice("Joystick");
    player.actions.Find("Vehicle/Gear_3")->OverridePath(0, "<Joystick>/button2");
    player.actions.Find("Vehicle/Gear_4")->OverridePath(0, "<Joystick>/button3");
    // A lever passing from third to fourth, with the new gate closing before the old one opens: 2,
    // then 3, then silence, and N only when the last button is let go.
    for (const auto& [button, value] : {std::pair("button2", 1), {"button3", 1}, {"button2", 0}, {"button3", 0}}) {
        shifter.Set(button, value);
        player.app.RunFrame();
    }
    EXPECT_EQ(heard, "23N");  // letting the third go means nothing while the fourth is held
}

TEST(InputManager, HearsTheButtonsOfExchangedActionsOnce) {
    Player player;
    heard.clear();
    Manager::OnReplay.Add(+[] { heard += "R"; });
    const auto first = ZELK_InputActions::Instance()->inputActions;
    const auto use = [&](const std::shared_ptr<engine::InputActions>& actions) {
        // The actions are exchanged while the manager is disabled, so it lets go of the old ones
        // and hears the new ones from the moment it is enabled.
        player.manager.SetEnabled(false);
        ZELK_InputActions::Instance()->inputActions = actions;
        player.manager.SetEnabled(true);
        // Both keys are tapped, but each set binds replay to only one of them, so a second R would
        // mean that the other set is still heard or that a listener was added twice.
        player.Tap("p");
        player.Tap("u");
    };
    const auto other = std::make_shared<engine::InputActions>();
    other->AddMap("Optional").Add("Replay", {{.id = "0123456789abcdef0123456789abcdef", .path = "<Keyboard>/u"}});
    use(other);
    EXPECT_EQ(heard, "R");
    use(first);
    EXPECT_EQ(heard, "RR");

    engine::World::Create("Settings").Add<engine::Menu>();
    player.Tap("p");
    EXPECT_EQ(heard, "RR") << "a replay began below an open menu";
}

TEST(InputManager, LetsGoOfEverythingWhenTheAppGoesToTheBackground) {
    Player player;
    heard.clear();
    Manager::OnLookBackCamera.Add(+[](bool back) { heard += back ? "back " : "ahead "; });
    player.Press("w");
    player.Press("b");

    // Both keys are still down, yet the pause must clear the throttle and report the end of
    // looking back.
    player.app.SetPaused(true);
    EXPECT_EQ(player.manager.inputs->throttleInput, 0);
    EXPECT_EQ(heard, "back ahead ");

    player.app.SetPaused(false);
    player.app.RunFrame();
    // A held value is simply read again, unlike the button below, which raises its event on a new
    // press.
    EXPECT_EQ(player.manager.inputs->throttleInput, 1);
    EXPECT_EQ(heard, "back ahead ");  // the key must be pressed anew
}

TEST(InputManager, HandsOutAnOverridingRecordUntouched) {
    Player player;
    engine::Shared<ZELK_Inputs> record;
    record->brakeInput = 0.5f;
    // Null must not switch the override on, or there would be no record to hand out.
    player.manager.OverrideInputs(nullptr);
    EXPECT_FALSE(player.manager.overrideInputs);

    player.manager.OverrideInputs(record);
    player.Press("s");
    EXPECT_EQ(player.manager.GetInputs(), record);
    EXPECT_EQ(record->brakeInput, 0.5f);

    player.manager.DisableOverrideInputs();
    player.app.RunFrame();
    // The same record is now filled by the manager, so the brake key held since before raises it
    // from 0.5 to 1.
    EXPECT_EQ(record->brakeInput, 1);
}
