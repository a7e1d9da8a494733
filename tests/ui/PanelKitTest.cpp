/*
 * Checks the widget kit by using it: a simulated keyboard, gamepad, mouse or finger operates a
 * sample dialog, and the tests then read what the controls hold or what the layout check reports.
 * The simulated user finds controls by name and runs frames of the sample's world while it waits,
 * so it must not outlive the sample.
 */
#include <gtest/gtest.h>

#include "content/panels/PanelKit.h"
#include "engine/core/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasInput.h"
#include "input/ZELK_InputManager.h"
#include "tests/support/LayoutCheck.h"
#include "tests/support/TestUser.h"
#include "tests/support/TestWorld.h"
#include "ui/ZELK_UI_ButtonTransition.h"
#include "ui/ZELK_UI_PageFader.h"

using namespace engine;
using namespace content;
using Means = TestUser::Means;

namespace {

// A button over the scene opens a dialog with a control of each kind and a long list.
struct Sample {
    TestWorld world;
    SceneObject& canvas = kit::AddCanvas(World::Create("Scene"), "Canvas");
    const kit::DialogParts dialog = kit::Dialog(canvas, "Dialog", "Options");
    Slider& slider = kit::AddSlider(kit::Field(dialog.card, "Volume"));
    Dropdown& dropdown = kit::AddDropdown(kit::Field(dialog.card, "Gear"), {"1", "2", "3", "4", "5", "6"});
    Toggle& toggle = kit::AddToggle(dialog.card, "Lights");
    int chosen = -1;

    Sample() {
        canvas.Add<CanvasInput>();
        SceneObject& list = kit::ScrollList(dialog.card, "List", 150);
        // The callback keeps i by value but the sample by address, so a Sample must stay where it
        // was built.
        for (int i = 0; i < 12; ++i) kit::AddButton(list, "Line " + std::to_string(i)).clicked.Add(canvas, [this, i] { chosen = i; });
        kit::AddButton(dialog.card, "Back", {.keys = kit::kBack}).clicked.Add(canvas, [this] { ZELK_UI_PageFader::Close(&dialog.root); });

        SceneObject& card = kit::Card(kit::SafeArea(canvas), "Card", kit::kUpperLeft, 300);
        card.Parent()->SetSiblingIndex(0);
        kit::AddButton(card, "Open", {.sign = Sign::Menu, .keys = {"escape", "start"}})
            .clicked.Wire(dialog.root, &SceneObject::SetActive, true);
        world.Run(2);
    }

    TestUser User(Means means) {
        return {means, [this] { world.Run(1); }};
    }
};

}

TEST(PanelKit, EveryDeviceOperatesEveryKindOfControl) {
    for (const Means means : {Means::Keys, Means::Gamepad, Means::Mouse, Means::Touch}) {
        SCOPED_TRACE(static_cast<int>(means));
        Sample sample;
        TestUser user = sample.User(means);
        user.Press("Open");
        user.Slide("Slider", 0.75f);
        user.Choose("Dropdown", 5);
        user.Press("Toggle");
        user.Press("Line 11");
        user.Press("Back");

        EXPECT_NEAR(sample.slider.Value(), 0.75f, 0.01f);
        EXPECT_EQ(sample.dropdown.Value(), 5);
        EXPECT_TRUE(sample.toggle.Value());
        EXPECT_EQ(sample.chosen, 11);
        EXPECT_FALSE(sample.dialog.root.Active());
    }
}

TEST(PanelKit, BackClosesAnOpenListBeforeItsDialog) {
    Sample sample;
    TestUser user = sample.User(Means::Keys);
    user.Press("Open");
    user.Press("Dropdown");
    // Nine steps down run past the end of six entries. Escape must then close the list without
    // taking the marked entry, so the value stays 0 and the mark is back on the dropdown.
    for (int i = 0; i < 9; ++i) user.Tap("downArrow");
    user.Tap("escape");
    user.Wait(20);
    EXPECT_FALSE(sample.dropdown.Opened());
    EXPECT_EQ(CanvasInput::Marked(), &sample.dropdown.Host());
    EXPECT_EQ(sample.dropdown.Value(), 0);
}

TEST(PanelKit, AHeldDirectionRepeatsAndDoesNotDrive) {
    Sample sample;
    TestUser user = sample.User(Means::Keys);
    const auto inputs = ZELK_InputManager::Instance().GetInputs();
    user.Press("Open");
    user.Hold("rightArrow", true);
    // Within ten frames the slider has moved a single step of 0.05; more than 0.4 after another 50
    // shows that the held key repeats. Steering stays 0 until the dialog closes, when the same
    // key, still held, counts as full steer.
    user.Wait(10);
    EXPECT_FLOAT_EQ(sample.slider.Value(), 0.05f);
    user.Wait(50);
    EXPECT_GT(sample.slider.Value(), 0.4f);
    EXPECT_EQ(inputs->steerInput, 0);

    user.Press("Back");
    EXPECT_EQ(inputs->steerInput, 1);
    user.Tap("enter");
    EXPECT_FALSE(sample.dialog.root.Active());
}

TEST(PanelKit, FitsEveryScreenAndItsCheckFindsWhatDoesNot) {
    for (const TestScreen::Size& size : TestScreen::kLandscape) {
        const TestScreen screen(size);
        Sample sample;
        EXPECT_EQ(LayoutFaults(), "") << size.name;
        sample.User(Means::Mouse).Press("Open");
        EXPECT_EQ(LayoutFaults(), "") << size.name;

        // An empty fault list means something only if the check can fail, so a caption of 80
        // letters and a stray button now have to bring out the three complaints. The one in
        // millimetres needs a known dpi, so it depends on the screen size.
        sample.dropdown.caption->Set(std::string(80, 'm'));
        kit::Pin(kit::AddButton(sample.dialog.root, "Stray").Host(), kit::kMiddle, {4000, 20});
        const std::string faults = LayoutFaults();
        for (const char* fault : {"needs", "overlaps", "leaves the safe area"}) EXPECT_NE(faults.find(fault), faults.npos) << fault;
        EXPECT_EQ(faults.find("mm to touch") != faults.npos, size.dpi > 0);
    }
}

TEST(PanelKit, AButtonSwellsUnderThePointerSinksWhenPressedAndDimsWhenSwitchedOff) {
    Sample sample;
    sample.canvas.Get<ZELK_UI_ButtonTransition>()->Refresh();
    TestUser user = sample.User(Means::Mouse);
    const SceneObject& button = *TestUser::Find("Open");
    // Twenty frames let the transition finish, as the exact comparisons below need. The button is
    // later switched off while still pressed, and must give up the pressed scale of 0.97 and
    // return to 1.
    const auto scaleAfter = [&](bool pressed) {
        user.Point(button.Get<Element>()->ToScreen(), pressed);
        user.Wait(20);
        return button.LocalScale().x;
    };
    EXPECT_FLOAT_EQ(scaleAfter(false), 1.02f);
    EXPECT_FLOAT_EQ(scaleAfter(true), 0.97f);
    button.Get<Button>()->interactable = false;
    EXPECT_FLOAT_EQ(scaleAfter(true), 1);
    EXPECT_FLOAT_EQ(button.FindBelow<Text>()->color.a, 0.45f);
}

TEST(PanelKit, KeepsTheUnitsThatACanvasIsGiven) {
    TestWorld world;
    SceneObject& panel = World::CreateTemplate("Panel");
    // The reference set on the template has to survive both the kit and the instantiation: 960 by
    // 540 gives a factor of 2, as on a screen of 1920 by 1080.
    kit::AddCanvas(panel, "Canvas").Get<Canvas>()->reference = {960, 540};
    EXPECT_FLOAT_EQ(World::Instantiate(panel).FindBelow<Canvas>()->ScaleFactor(), 2);
}
