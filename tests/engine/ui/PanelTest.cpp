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

    void Click(Vector2 fromUpperLeft) {
        mouse.Set("position", {fromUpperLeft.x, Screen::height - fromUpperLeft.y});
        app.RunFrame();
        mouse.Set("leftButton", 1);
        app.RunFrame();
        mouse.Set("leftButton", 0.0f);
        app.RunFrame();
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
            throw std::runtime_error("broken panel");
        }
    };
    struct Next : Component {
        const PanelSkin* skin = nullptr;
        int clicks = 0;
        bool on = false;
        void OnPanels(Panels& panels) override {
            skin = &panels.Skin();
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
    Click({150, 50});
    EXPECT_EQ(clicks, 1);
}
