/*
 * Checks the settings row that asks a player for a new key or gamepad control. Each test builds a
 * row for one binding, starts the question, answers through Player's devices and then looks at the
 * prompt and the binding's effective path. While a row asks, its action is disabled, and it is
 * enabled again when the question ends. A control that is already taken is refused, and the prompt
 * says so a frame later, which is why some tests run an extra frame before reading it.
 */
#include <gtest/gtest.h>

#include "engine/core/World.h"
#include "engine/ui/Element.h"
#include "engine/ui/Text.h"
#include "input/rebinding/ZELK_UI_RebindInput.h"
#include "tests/input/Player.h"

using engine::SceneObject;

namespace {

class RebindRow : public testing::Test {
protected:
    ZELK_UI_RebindInput& AddRow(const char* action, int binding) {
        SceneObject& object = engine::World::Create(action);
        // Kept inactive while it is filled, so that the row first wakes with its action, binding
        // and texts in place.
        object.SetActive(false);
        auto& row = object.Add<ZELK_UI_RebindInput>();
        row.action = action;
        row.bindingId = player.actions.Find(action)->Bindings()[binding].id;
        row.bindingText = &AddText(object);
        row.rebindPrompt = &AddText(object);
        object.SetActive(true);
        return row;
    }
    static engine::Text& AddText(SceneObject& parent) {
        SceneObject& object = parent.AddChild("Text");
        object.Add<engine::Element>();
        return object.Add<engine::Text>();
    }
    std::string PathOf(const char* action, int binding) { return player.actions.Find(action)->Bindings()[binding].EffectivePath(); }

    Player player;
};

}

TEST_F(RebindRow, AsksAgainUntilTheControlIsFree) {
    ZELK_UI_RebindInput& row = AddRow("Vehicle/Throttle", 0);
    EXPECT_EQ(row.bindingText->Value(), "W");
    row.StartInteractiveRebind();
    EXPECT_EQ(row.rebindPrompt->Value(), "Press a key. Esc to cancel.");

    player.gamepad.Set("buttonWest", 1);  // a key stays a key
    // This key belongs to the brake, so the throttle keeps W and the row goes on asking.
    player.Tap("s");
    EXPECT_EQ(PathOf("Vehicle/Throttle", 0), "<Keyboard>/w");
    player.app.RunFrame();
    EXPECT_EQ(row.rebindPrompt->Value(), "Input already used by Brake.\nPress a key to try again. Esc to cancel.");

    player.Tap("y");
    EXPECT_EQ(PathOf("Vehicle/Throttle", 0), "<Keyboard>/y");
    EXPECT_EQ(row.bindingText->Value(), "Y");
    EXPECT_FALSE(row.OngoingRebind());
    // Proves that the new key reaches the manager and does not only change the label.
    player.Press("y");
    EXPECT_EQ(player.manager.inputs->throttleInput, 1);

    row.ResetToDefault();
    EXPECT_EQ(row.bindingText->Value(), "W");
}

TEST_F(RebindRow, AsksForOnePartAfterTheOther) {
    // Index of the composite binding itself; its parts follow it, left at 2 and right at 3, and
    // the row asks for them in that order.
    const int head = 1;
    ZELK_UI_RebindInput& row = AddRow("Vehicle/Steering", head);
    row.StartInteractiveRebind();
    EXPECT_EQ(row.rebindPrompt->Value(), "Left: Press a key. Esc to cancel.");
    player.Tap("v");
    player.app.RunFrame();
    EXPECT_EQ(row.rebindPrompt->Value(), "Right: Press a key. Esc to cancel.");
    player.Tap("escape");
    EXPECT_FALSE(row.OngoingRebind());
    EXPECT_EQ(PathOf("Vehicle/Steering", head + 1), "<Keyboard>/v");  // what was chosen stays
    EXPECT_EQ(PathOf("Vehicle/Steering", head + 2), "<Keyboard>/d");
}

TEST_F(RebindRow, AGamepadCancelsWithStart) {
    // Binding 1 is the gamepad's, so the prompt asks for a gamepad control and names Start for
    // cancelling instead of Esc.
    ZELK_UI_RebindInput& row = AddRow("Vehicle/Gear Shift Up", 1);
    row.StartInteractiveRebind();
    EXPECT_EQ(row.rebindPrompt->Value(), "Use a gamepad control. Start to cancel.");
    player.gamepad.Set("start", 1);
    player.app.RunFrame();
    EXPECT_FALSE(row.OngoingRebind());
    EXPECT_EQ(PathOf("Vehicle/Gear Shift Up", 1), "<Gamepad>/rightShoulder");
}

TEST_F(RebindRow, OnlyOneAsksAtATime) {
    ZELK_UI_RebindInput& throttle = AddRow("Vehicle/Throttle", 0);
    ZELK_UI_RebindInput& brake = AddRow("Vehicle/Brake", 0);
    throttle.StartInteractiveRebind();
    // Starting the second question has to end the first and give the throttle back, or its action
    // would stay disabled.
    brake.StartInteractiveRebind();
    EXPECT_FALSE(throttle.OngoingRebind());
    EXPECT_TRUE(player.actions.Find("Vehicle/Throttle")->Enabled());
    EXPECT_FALSE(player.actions.Find("Vehicle/Brake")->Enabled());
    // A row that is hidden while asking must end its question, as nobody could answer it any more.
    brake.Host().SetActive(false);
    EXPECT_TRUE(player.actions.Find("Vehicle/Brake")->Enabled());
}
