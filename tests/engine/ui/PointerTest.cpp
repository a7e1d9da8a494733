/*
 * Drives the canvas input through simulated devices and checks which components hear of it. Tests
 * place boxes on a 1000 by 600 canvas, set device controls, run frames, then compare the text the
 * witnesses gathered or the state of a control. That text is one static string shared by both
 * witnesses and emptied by each reading, so an expectation covers what happened since the reading
 * before it. The tests go from single hooks through scrolling lists, groups and text fields to
 * gamepad navigation and events built by hand.
 */
#include "engine/core/Log.h"
#include "engine/ui/Button.h"
#include "engine/ui/ClipBox.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/PointerTrigger.h"
#include "engine/ui/ScrollArea.h"
#include "engine/ui/Slider.h"
#include "engine/ui/TextField.h"
#include "tests/engine/ui/Screen.h"

using namespace engine;

namespace {

// Writes down what it is told.
struct Witness : Component {
    // Static, so hooks on different objects write into one string and their order across objects
    // can be compared.
    inline static std::string told;
    void Tell(const char* what) { told += Host().name + " " + what + "; "; }

    void OnPointerEnter(PointerEvent&) override { Tell("enter"); }
    void OnPointerExit(PointerEvent&) override { Tell("exit"); }
    void OnPointerDown(PointerEvent&) override { Tell("down"); }
    void OnPointerUp(PointerEvent&) override { Tell("up"); }
};
struct ClickWitness : Component {
    void OnPointerClick(PointerEvent&) override { Witness::told += Host().name + " click; "; }
};

// Hands out the text and empties it in one go; a reading whose result is dropped serves as a
// reset.
std::string Told() { return std::exchange(Witness::told, {}); }

}

struct Pointers : Interface {
    // The string outlives a test, so what the previous one left unread has to go first.
    Pointers() { Told(); }

    SceneObject& Box(SceneObject& parent, const char* name, float x, float y, float width, float height) {
        SceneObject& object = Add(parent, name, x, y, width, height).Host();
        object.Add<Image>();
        return object;
    }
};

// Both fingers land within one frame and are told in the order of their numbers. The finger's
// number is also the id that OverCanvas takes; an id that never touched the screen is over
// nothing.
TEST_F(Pointers, EachFingerHoldsItsOwnPedal) {
    InputDevice& screen = Input::AddDevice("Touchscreen");
    Box(canvas, "Throttle", 0, 0, 100, 600).Add<Witness>();
    Box(canvas, "Steering", 500, 0, 100, 600).Add<Witness>();
    screen.Set("finger0/position", {50, 50});
    screen.Set("finger0/press", 1);
    screen.Set("finger1/position", {550, 50});
    screen.Set("finger1/press", 1);
    app.RunFrame();
    EXPECT_EQ(Told(), "Throttle enter; Throttle down; Steering enter; Steering down; ");
    EXPECT_TRUE(input->OverCanvas(1));
    EXPECT_FALSE(input->OverCanvas(7));

    screen.Set("finger0/position", {300, 50});  // slides off, and keeps the pedal
    app.RunFrame();
    // There is no "up" here: leaving the box ends the hover but not the press.
    EXPECT_EQ(Told(), "Throttle exit; ");
    screen.Set("finger1/press", 0.0f);
    app.RunFrame();
    EXPECT_EQ(Told(), "Steering up; Steering exit; ");
    // Losing the focus releases at once, without a frame. No second "exit" follows, as this finger
    // had left the box already.
    app.SetFocused(false);  // nothing stays pressed behind another window
    EXPECT_EQ(Told(), "Throttle up; ");
}

TEST_F(Pointers, AListRowTellsTapsFromDragsAndFromItsSlider) {
    SceneObject& window = Box(canvas, "Window", 0, 0, 400, 200);
    window.Add<ClipBox>();
    auto& area = window.Add<ScrollArea>();
    Element& list = Add(window, "List", 0, 0, 400, 600);
    area.viewport = window.Get<Element>();
    area.content = &list;
    SceneObject& row = Box(list.Host(), "Row", 0, 0, 400, 50);
    row.Add<Button>();
    row.Add<ClickWitness>();
    SceneObject& bar = Box(row, "Slider", 200, 0, 200, 50);
    auto& slider = bar.Add<Slider>();

    Press({300, 575});
    Move({360, 575});
    // The bar spans 200 to 400, so letting go at 360 gives (360 - 200) / 200 = 0.8. The row around
    // the bar must not take this as a click.
    Release();
    EXPECT_NEAR(slider.Value(), 0.8f, 0.001f);
    EXPECT_EQ(Told(), "");

    Press({50, 575});
    Move({50, 580});  // it trembles
    Release();
    EXPECT_EQ(Told(), "Row click; ");

    const float before = list.ToScreen().y;
    Press({50, 575});
    Move({50, 605});
    // Thirty pixels are a drag, where the five above still counted as a tap. The list follows the
    // pointer one to one, including the distance it took to recognise the drag.
    EXPECT_EQ(list.ToScreen().y, before + 30);
    Release();
    EXPECT_EQ(Told(), "");

    area.Set(0);  // the row is out of view now
    app.RunFrame();
    // Aims at the place the row has scrolled to, outside the window, where it may no longer be
    // clicked.
    Click(row.Get<Element>()->ToScreen());
    EXPECT_EQ(Told(), "");
}

TEST_F(Pointers, APressOnAThrownListStopsItAndTheNextOneClicks) {
    SceneObject& window = Box(canvas, "Window", 0, 0, 400, 400);
    window.Add<ClipBox>();
    auto& area = window.Add<ScrollArea>();
    Element& list = Add(window, "List", 0, 0, 400, 9000);
    area.viewport = window.Get<Element>();
    area.content = &list;
    SceneObject& row = Box(list.Host(), "Row", 0, 0, 400, 9000);
    row.Add<Button>();
    row.Add<ClickWitness>();
    Box(canvas, "Beside", 500, 0, 100, 100).Add<ClickWitness>();

    // Drags in nine even steps, one a frame, and lets go while still moving: a step of 20 covers
    // 180 pixels, a step of 1.5 only 13.5. Returning the told text also clears it for the next
    // check.
    const auto throwList = [&](float step) {
        Press({50, 250});
        for (int i = 1; i < 10; ++i) Move({50, 250 + step * static_cast<float>(i)});
        Release();
        return Told();
    };
    // Runs a frame itself, so each call also lets the list glide on.
    const auto moves = [&] {
        const float before = list.ToScreen().y;
        app.RunFrame();
        return list.ToScreen().y != before;
    };
    throwList(20);
    Click({550, 550});  // not on the list
    EXPECT_EQ(Told(), "Beside click; ");
    EXPECT_TRUE(moves());
    // Pressing the fast list stops it, and that press is used up: its release clicks nothing. Only
    // the next click, on a list at rest, reaches the row.
    Press({50, 300});
    EXPECT_FALSE(moves());
    Release();
    EXPECT_EQ(Told(), "");
    Click({50, 300});
    EXPECT_EQ(Told(), "Row click; ");

    throwList(20);
    Press({50, 300});
    const float before = list.ToScreen().y;
    Move({50, 305});  // is in the hand already
    // A touch that caught a moving list drags from the first pixel. On a resting list the same
    // five pixels would pass as a tremble.
    EXPECT_EQ(list.ToScreen().y, before + 5);
    Release();

    throwList(1.5f);
    EXPECT_TRUE(moves());
    Click({50, 300});  // slow enough to be aimed at
    EXPECT_EQ(Told(), "Row click; ");
    EXPECT_FALSE(moves());
}

TEST_F(Pointers, ComeThroughGroupsThatLetThem) {
    SceneObject& below = Box(canvas, "Below", 0, 0, 100, 100);
    below.Add<ClickWitness>();
    SceneObject& above = Box(canvas, "Above", 0, 0, 100, 100);
    above.Add<ClickWitness>();
    auto& group = above.Add<FadeGroup>();
    group.alpha = 0;
    Click({50, 550});
    EXPECT_EQ(Told(), "Above click; ");  // not seen, but there
    // Above was added last and lies on top. Only this flag, not its alpha of 0, lets the click
    // through to Below.
    group.blocksPointer = false;
    Click({50, 550});
    EXPECT_EQ(Told(), "Below click; ");
}

TEST_F(Pointers, APressSelectsControlsAndGivesFieldsTheFocus) {
    auto& button = Box(canvas, "Button", 0, 0, 100, 100).Add<Button>();
    auto& field = Box(canvas, "Field", 200, 0, 100, 100).Add<TextField>();
    // Taking the field out of navigation must not keep a click from selecting it.
    field.navigation = Control::Navigation::None;
    InputDevice& keyboard = Input::AddDevice("Keyboard");

    Click({50, 550});
    EXPECT_EQ(input->Selected(), &button.Host());
    Click({250, 550});
    EXPECT_EQ(input->Selected(), &field.Host());
    EXPECT_TRUE(CanvasInput::Typing());

    keyboard.Type("a€c");
    for (const char* key : {"leftArrow", "backspace"}) keyboard.Set(key, 1);
    // Text and keys arrive in one frame and must be applied in order: the caret steps back before
    // the c, backspace removes the whole € though it is three bytes long, then b goes in. The line
    // break stays out of the value.
    keyboard.Type("b\n");
    app.RunFrame();
    EXPECT_EQ(field.Value(), "abc");

    keyboard.Set("enter", 1);
    app.RunFrame();
    EXPECT_FALSE(CanvasInput::Typing());
    Click({250, 550});
    EXPECT_TRUE(CanvasInput::Typing());
    field.Host().SetActive(false);
    EXPECT_FALSE(CanvasInput::Typing());
    // Switching the field off ends the typing but leaves it selected. A click on an empty spot is
    // what clears the selection.
    EXPECT_EQ(input->Selected(), &field.Host());
    Click({600, 100});
    EXPECT_EQ(input->Selected(), nullptr);
}

TEST_F(Pointers, DirectionsMoveTheSelectionOnly) {
    InputDevice& pad = Input::AddDevice("Gamepad");
    int clicks = 0;
    SceneObject* buttons[3];
    for (int i = 0; i < 3; ++i) {
        // Each button sits 10 lower than the one before, so the neighbour to the right is not
        // exactly level.
        buttons[i] = &Box(canvas, "Button", 100.0f * i, 10.0f * i, 80, 40);
        buttons[i]->Add<Button>().clicked.Add(*input, [&] { ++clicks; });
    }
    const auto press = [&](const char* control) {
        pad.Set(control, 1);
        // Pressed and let go before the frame runs; such a short press still has to count.
        pad.Set(control, 0.0f);
        app.RunFrame();
    };
    press("buttonSouth");
    press("dpad/right");
    EXPECT_EQ(input->Selected(), nullptr);  // driving never moves a menu

    input->Select(buttons[0]);
    press("dpad/right");
    EXPECT_EQ(input->Selected(), buttons[1]);
    // Explicit navigation goes by assigned neighbours only. None is assigned, so the selection
    // stays although a third button lies to the right.
    buttons[1]->Get<Button>()->navigation = Control::Navigation::Explicit;
    press("dpad/right");
    EXPECT_EQ(input->Selected(), buttons[1]);  // has no neighbour there
    press("buttonSouth");
    // The very first buttonSouth came with nothing selected and must not have counted.
    EXPECT_EQ(clicks, 1);
}

TEST_F(Pointers, AnExceptionEndsOnlyItsOwnHook) {
    struct Broken : Component {
        void OnPointerDown(PointerEvent&) override { throw std::runtime_error("broken hook"); }
    };
    SceneObject& box = Box(canvas, "Box", 0, 0, 100, 100);
    // Added before the witness, so the throwing hook comes first and the witness shows that the
    // others still get their turn.
    box.Add<Broken>();
    box.Add<Witness>();
    std::string logged;
    struct Listener : Object {
    } listener;
    Log::written.Add(listener, [&](const std::string& text, const std::string&, Log::Kind) { logged += text; });
    Press({50, 550});
    EXPECT_EQ(Told(), "Box enter; Box down; ");
    EXPECT_NE(logged.find("broken hook"), std::string::npos);
}

TEST_F(Pointers, EventsCanBeMadeByCode) {
    PointerEvent event{.id = 3, .position = {10, 20}};
    SceneObject& bare = World::Create("Bare");
    bare.Add<Witness>();
    // Bare has no element and is not on the canvas; the call goes straight to the hooks of its
    // components.
    bare.Call<&Component::OnPointerDown>(event);
    EXPECT_EQ(Told(), "Bare down; ");

    auto& button = Box(canvas, "Button", 0, 0, 10, 10).Add<Button>();
    button.Host().SetActive(false);
    auto& trigger = bare.Add<PointerTrigger>();
    trigger.down.Wire(button, &Button::Click);
    button.clicked.Add(*input, [] { Witness::told += "clicked"; });
    trigger.OnPointerDown(event);
    // The hook was called on the trigger alone, so the witness beside it stays silent. The wired
    // click goes through although the button's object is inactive.
    EXPECT_EQ(Told(), "clicked");
}
