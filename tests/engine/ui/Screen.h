// A canvas on a screen, with devices made by code.
#pragma once

#include <gtest/gtest.h>

#include "engine/core/Application.h"
#include "engine/core/Screen.h"
#include "engine/core/World.h"
#include "engine/input/Input.h"
#include "engine/render/Graphics.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/Element.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"

namespace engine {

// Members are built in the order they stand: the application first, then canvas and mouse, and all
// of them before the constructor body or a derived fixture's members. They go in reverse, so the
// application outlasts the rest.
struct Interface : testing::Test {
    Application app{{.simulatedClock = true,
                     .readDevices = &Input::Read,
                     .handlePointers = &CanvasInput::HandleEvents,
                     .layout = &Canvas::LayOutAll,
                     .draw = &Graphics::DrawFrame}};
    SceneObject& canvas = World::Create("Canvas");
    CanvasInput* input = nullptr;
    InputDevice& mouse = Input::AddDevice("Mouse");

    Interface() {
        Screen::width = 1000;
        Screen::height = 600;
        Screen::dpi = 0;
        canvas.Add<Canvas>();
        input = &canvas.Add<CanvasInput>();
    }
    ~Interface() override {
        // The screen size is shared by all tests in the program, so the small one must not leak
        // into the next.
        Screen::width = 1920;
        Screen::height = 1080;
    }

    static Element& Add(SceneObject& parent, const char* name, float x, float y, float width, float height) {
        auto& element = parent.AddChild(name).Add<Element>();
        element.Place(x, y, width, height);
        return element;
    }

    // Pixels count from the bottom while Place counts from the top: on this 600 high screen, y =
    // 550 hits a box placed at 0 to 100.
    void Press(Vector2 pixel) {
        mouse.Set("position", pixel);
        mouse.Set("leftButton", 1);
        app.RunFrame();
    }
    void Move(Vector2 pixel) {
        mouse.Set("position", pixel);
        app.RunFrame();
    }
    void Release() {
        mouse.Set("leftButton", 0.0f);
        app.RunFrame();
    }
    void Click(Vector2 pixel) {
        Press(pixel);
        Release();
    }
};

}
