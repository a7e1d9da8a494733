// Components for a host's own panels; none of the program's carries them.
#include <gtest/gtest.h>

#include "content/panels/PanelKit.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/ui/CanvasInput.h"
#include "tests/support/TestUser.h"
#include "tests/support/TestWorld.h"
#include "ui/ZELK_UISliderTextReader.h"
#include "ui/ZELK_UI_3DText.h"
#include "ui/ZELK_UI_ButtonTextHighlighter.h"
#include "ui/ZELK_UI_Dropdown.h"

using namespace engine;
using namespace content;
using Means = TestUser::Means;

namespace {

// Members are built in the order of their declaration: the card lies on the canvas, and the mouse
// runs the world one frame at a time, so both must come after what they use.
class SmallWidgets : public testing::Test {
protected:
    SmallWidgets() { canvas.Add<CanvasInput>(); }

    TestWorld world;
    SceneObject& canvas = kit::AddCanvas(World::Create("Scene"), "Canvas");
    SceneObject& card = kit::Card(canvas, "Card", kit::kTop, 400);
    TestUser mouse{Means::Mouse, [this] { world.Run(1); }};
};

}

TEST_F(SmallWidgets, TheOpenListOfAPointersDropdownIgnoresDirections) {
    Dropdown& plain = kit::AddDropdown(card, {"1", "2", "3"});
    // Takes over caption, list and options while the plain dropdown is still there to be read.
    auto& dropdown = plain.Host().Add<ZELK_UI_Dropdown>();
    dropdown.caption = plain.caption;
    dropdown.listTemplate = plain.listTemplate;
    dropdown.SetOptions(plain.Options());
    World::DestroyNow(&plain);
    world.Run(2);

    mouse.Choose("Dropdown", 2);
    EXPECT_EQ(dropdown.Value(), 2);

    // With the list open again, two steps up and enter would pick another option if directions
    // counted.
    mouse.Press("Dropdown");
    TestUser keys(Means::Keys, [this] { world.Run(1); });
    for (const char* key : {"upArrow", "upArrow", "enter"}) keys.Tap(key);
    EXPECT_EQ(dropdown.Value(), 2);
}

TEST_F(SmallWidgets, AHighlightFadesInRealTimeAndGoesWithItsButton) {
    SceneObject& button = kit::AddButton(card, "Go").Host();
    const Text& label = *button.FindBelow<Text>();
    const Color own = label.color;
    button.Add<ZELK_UI_ButtonTextHighlighter>().targetTextColor = {1, 0, 0, 1};
    world.Run(2);
    // Scaled time now stands still, so only a fade that runs on real time can move.
    Time::scale = 0;

    // Green tells how far the fade is: the target red has none, so it falls from the label's own
    // value to 0.
    const auto greenAfter = [&](Vector2 pixel, int frames) {
        mouse.Point(pixel, false);
        mouse.Wait(frames);
        return label.color.g;
    };
    const Vector2 over = button.Get<Element>()->ToScreen();
    // Two frames in, the fade has to be under way but not finished.
    EXPECT_NEAR(greenAfter(over, 2), 0.55f, 0.15f);
    EXPECT_NEAR(greenAfter({}, 40), own.g, 0.01f);
    EXPECT_NEAR(greenAfter(over, 40), 0, 0.01f);
    // No frame runs after this, so the own colour must be back at once.
    button.SetActive(false);
    EXPECT_EQ(label.color, own);
}

TEST_F(SmallWidgets, AReaderWritesTheSliderAboveItAlsoToANewLabel) {
    Slider& slider = kit::AddSlider(card, 0, 10);
    Text& label = kit::Label(slider.Host(), "?");
    // It gets neither slider nor text here and has to find both by its place.
    auto& reader = label.Host().Add<ZELK_UISliderTextReader>();
    world.Run(1);
    EXPECT_EQ(label.Value(), "0.0");
    slider.Set(2.46f);
    world.Run(1);
    EXPECT_EQ(label.Value(), "2.5");
    // The slider doesn't move now, so the reader can't wait for a change of value before it
    // writes.
    reader.text = &kit::Label(card, "?");
    world.Run(1);
    EXPECT_EQ(reader.text->Value(), "2.5");
}

TEST_F(SmallWidgets, ATextInTheSceneFacesTheScreenWhateverCarriesIt) {
    SceneObject& carrier = World::Create("Carrier");
    // The text has to make up for this turn, as its rotation in the world is compared.
    carrier.SetRotation(TurnAbout(kUp, 70));
    const SceneObject& text = carrier.AddChild("Text").Add<ZELK_UI_3DText>().Host();
    world.Run(1);  // without a camera
    auto& camera = World::Create("Camera").Add<Camera>();
    camera.isMain = true;
    camera.Host().SetRotation(FromEuler({20, -40, 5}));
    world.Run(1);
    EXPECT_LT(AngleBetween(text.Rotation(), camera.Host().Rotation()), 0.1f);
}
