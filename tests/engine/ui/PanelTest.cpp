/*
 * Tests panels that components describe anew in each frame, inside OnPanels. The fixture's
 * application reads devices, serves the canvas, lays it out and draws the panels; its helpers set
 * the mouse and run a frame per step, so a click takes three frames. Scale, skin, box, row and
 * enabled state are held in local variables and end with their scope. A button answers true in the
 * call that draws it, and text and scroll offsets live in the component, which the panels write
 * to.
 */
#include "engine/core/Log.h"
#include "engine/ui/Button.h"
#include "engine/ui/Panels.h"
#include "tests/engine/ui/Screen.h"

using namespace engine;

struct PanelTests : testing::Test {
    Application app{{.simulatedClock = true,
                     .readDevices = &Input::Read,
                     .handlePointers = &CanvasInput::HandleEvents,
                     .layout = &Canvas::LayOutAll,
                     .draw = &Panels::CallAll}};
    InputDevice& mouse = Input::AddDevice("Mouse");

    void Move(Vector2 fromUpperLeft) {
        // Devices count from the lower left, the panels from the upper left.
        mouse.Set("position", {fromUpperLeft.x, Screen::height - fromUpperLeft.y});
        app.RunFrame();
    }
    void Hold(bool down) {
        mouse.Set("leftButton", down ? 1.0f : 0.0f);
        app.RunFrame();
    }
    void Click(Vector2 fromUpperLeft) {
        Move(fromUpperLeft);
        Hold(true);
        Hold(false);
    }
};

TEST_F(PanelTests, AnExceptionEndsOnlyItsOwnPanelAndRestoresTheSkin) {
    struct Broken : Component {
        PanelSkin skin;
        void OnPanels(Panels& panels) override {
            const auto scale = panels.Scale(2);
            const auto dress = panels.UseSkin(skin);
            const auto box = panels.Box(0, 0, 200, 100);
            const auto row = panels.Row();
            // Thrown while four scopes are open, so unwinding them is what must restore the state
            // for the next panel.
            throw std::runtime_error("broken panel");
        }
    };
    struct Next : Component {
        const PanelSkin* skin = nullptr;
        int clicks = 0;
        bool on = false;
        void OnPanels(Panels& panels) override {
            skin = &panels.Skin();
            // If the scale of 2 had leaked out of the broken panel, this box would start at 800
            // and the click at 500 would miss it.
            const auto box = panels.Box(400, 0, 200, 200);
            if (panels.Button("<", 180, 40)) ++clicks;
            const auto off = panels.Enabled(false);
            if (panels.Button("<", 180, 40)) ++clicks;
        }
    };
    SceneObject& object = World::Create("Bench");
    object.Add<Broken>();
    auto& next = object.Add<Next>();
    int exceptions = 0;
    struct Listener : Object {
    } listener;
    Log::written.Add(listener, [&](const std::string&, const std::string&, Log::Kind kind) { exceptions += kind == Log::Kind::Exception; });

    Click({500, 30});  // the enabled one
    Click({500, 75});  // the other
    EXPECT_EQ(next.clicks, 1);
    EXPECT_NE(next.skin, &object.Get<Broken>()->skin);
    // Two clicks of three frames, with one exception a frame. Each is logged and does not stop the
    // frame.
    EXPECT_EQ(exceptions, 6);
}

TEST_F(PanelTests, APressOnAPanelDoesNotReachTheCanvasBelow) {
    struct Bench : Component {
        void OnPanels(Panels& panels) override { const auto box = panels.Box(0, 0, 100, 100); }
    };
    World::Create("Bench").Add<Bench>();
    SceneObject& canvas = World::Create("Canvas");
    canvas.Add<Canvas>();
    canvas.Add<CanvasInput>();
    canvas.Add<Element>();
    canvas.Add<Image>();
    int clicks = 0;
    canvas.Add<Button>().clicked.Add(*canvas.Get<Element>(), [&] { ++clicks; });
    Click({50, 50});
    EXPECT_EQ(clicks, 0);
    // Still on the canvas but beside the box, which ends at 100.
    Click({150, 50});
    EXPECT_EQ(clicks, 1);
}

TEST_F(PanelTests, OfOverlappingBoxesTheLastOneAnswers) {
    struct Bench : Component {
        std::string clicks;
        void OnPanels(Panels& panels) override {
            for (const char* name : {"1", "2"}) {
                const auto box = panels.Box(*name == '1' ? 0 : 50, 0, 200, 100);
                if (panels.Button(name, -1, 80)) clicks += name;
            }
        }
    };
    auto& bench = World::Create("Bench").Add<Bench>();
    Click({30, 50});
    // Lies in both boxes, 0 to 200 and 50 to 250, so the one described later gets the click.
    Click({100, 50});
    Move({30, 50});
    Hold(true);
    Move({220, 50});
    Hold(false);  // not where it went down
    EXPECT_EQ(bench.clicks, "12");
}

TEST_F(PanelTests, ATextFieldIsEditedLikeAnyOther) {
    struct Bench : Component {
        std::string text = "Race";
        bool enabled = true;
        void OnPanels(Panels& panels) override {
            const auto box = panels.Box(0, 0, 200, 100);
            const auto state = panels.Enabled(enabled);
            panels.TextField(text);
        }
    };
    auto& bench = World::Create("Bench").Add<Bench>();
    InputDevice& keyboard = Input::AddDevice("Keyboard");
    // The key goes down and up before the frame runs, so even a tap shorter than a frame has to
    // count.
    const auto press = [&](const char* key) {
        keyboard.Set(key, 1);
        keyboard.Set(key, 0.0f);
        app.RunFrame();
    };
    const auto type = [&](const char* text) {
        keyboard.Type(text);
        app.RunFrame();
    };
    constexpr Vector2 kBegin{12, 18}, kEnd{180, 18}, kBeside{300, 300};

    type("no focus yet");
    Click(kEnd);
    // Gives "Racer€s". The arrow steps back over the s, and the backspace must remove the whole €,
    // which is three bytes in UTF-8.
    type("r€s");
    press("leftArrow");
    press("backspace");
    EXPECT_EQ(bench.text, "Racers");
    Click(kBegin);
    type("A ");
    EXPECT_EQ(bench.text, "A Racers");

    Move(kBegin);
    Hold(true);
    Move(kEnd);  // selects all of it
    Hold(false);
    type("Drift");
    EXPECT_EQ(bench.text, "Drift");
    // Brings back the text from when the field got the focus. The click on its beginning did not
    // start a new edit, so that is "Race" and not "A Racers". The focus is gone afterwards.
    press("escape");
    type("ignored");
    EXPECT_EQ(bench.text, "Race");

    Click(kEnd);
    Click(kEnd);  // twice quickly: all again
    press("delete");
    EXPECT_EQ(bench.text, "");
    // The component may change its text during an edit. The caret is still at 0 from the deletion,
    // so the next character goes in front.
    bench.text = "Set by the bench";
    type("!");
    EXPECT_TRUE(Panels::Typing());
    Click(kBeside);
    EXPECT_FALSE(Panels::Typing());
    type("ignored");
    EXPECT_EQ(bench.text, "!Set by the bench");

    Click(kEnd);
    // Disabling the field takes its focus away but leaves the text as it is.
    bench.enabled = false;
    type("ignored");
    EXPECT_EQ(bench.text, "!Set by the bench");
    EXPECT_FALSE(Panels::Typing());
}

TEST_F(PanelTests, AScrollAreaMovesByWheelBarAndOffset) {
    struct Bench : Component {
        Vector2 offset;
        int rows = 20, clicked = -1;
        void OnPanels(Panels& panels) override {
            const auto scale = panels.Scale(0.5f);
            // At half scale this covers 200 by 108 pixels. Of its 216 units, 200 show rows.
            const auto box = panels.Box(0, 0, 400, 216);
            const auto area = panels.Scroll(offset);
            for (int row = 0; row < rows; ++row)
                if (panels.Button("Row", 400, 46)) clicked = row;  // too wide, but never over the bar
        }
    };
    auto& bench = World::Create("Bench").Add<Bench>();
    // Twenty rows of 46 with gaps of 4, no gap after the last, less the 200 that are visible.
    constexpr float kHidden = 20 * 50 - 4 - 200;
    const auto turn = [&](float notches) {
        mouse.Set("scroll", {0, notches * 120});
        app.RunFrame();
        app.RunFrame();
    };

    Click({100, 10});
    EXPECT_EQ(bench.clicked, 0);
    Click({100, 107});  // the next row, but for the box
    EXPECT_EQ(bench.clicked, 0);
    turn(-1);
    EXPECT_EQ(bench.offset.y, 0);  // beside it
    Move({100, 50});
    turn(-1);
    EXPECT_GT(bench.offset.y, 50);
    // Far more than there is to scroll, so it must stop exactly at the end.
    turn(-100);
    EXPECT_EQ(bench.offset.y, kHidden);
    Click({100, 100});
    EXPECT_EQ(bench.clicked, 19);

    bench.offset.y = 100;
    app.RunFrame();
    // Pixel 10 is unit 20, which is 12 into the area. With the offset that makes 112, inside the
    // third row, from 100 to 146.
    Click({100, 10});
    EXPECT_EQ(bench.clicked, 2);

    bench.offset.y = 1e9f;
    app.RunFrame();
    EXPECT_EQ(bench.offset.y, kHidden);

    bench.offset.y = 0;
    Move({192, 8});
    Hold(true);
    // Far below the box: the drag holds on outside it, and the offset stops at its limit.
    Move({192, 300});
    EXPECT_EQ(bench.offset.y, kHidden);
    Move({192, 8});
    Hold(false);
    EXPECT_EQ(bench.offset.y, 0);

    bench.offset.y = 100;
    // Two rows need 96 of the 200, so an offset left over from the longer list has to return to 0.
    bench.rows = 2;  // they fit
    app.RunFrame();
    EXPECT_EQ(bench.offset.y, 0);
}
