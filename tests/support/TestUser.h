// Somebody who operates panels through one kind of device, by the events that a real one sends:
//
//     TestUser user(Input::Means::Gamepad, [&] { world.Run(1); });
//     user.Press("Menu");    // by its hotkey, else by walking the selection there; pointers scroll to it and click
//     user.Choose("Gauge", 2);
//
// Controls are named as their objects are, or by the end of their path. What can't be done fails the test, and so does a
// selection that is not seen inside the open menu.
#pragma once

#include <functional>
#include <string_view>

#include "engine/input/Input.h"

namespace engine {
class SceneObject;
}

class TestUser {
public:
    using Means = engine::Input::Means;

    TestUser(Means means, std::function<void()> runFrame);

    static engine::SceneObject* Find(std::string_view name);  // an active control, rather one inside the top menu; else null

    void Press(std::string_view name);
    void Choose(std::string_view dropdown, int option);
    void Slide(std::string_view slider, float share);  // to about that share of its range

    void Tap(std::string_view control);               // of the device: "escape", "buttonEast"
    void Hold(std::string_view control, bool held);   // takes a frame
    void Point(engine::Vector2 pixel, bool pressed);  // mouse or finger; takes a frame
    void Wait(int frames);

    const Means means;

private:
    bool Points() const { return means == Means::Mouse || means == Means::Touch; }
    engine::SceneObject* Require(std::string_view name) const;
    void Press(engine::SceneObject& object);
    bool Reach(engine::SceneObject& object);
    bool ScrollTo(engine::SceneObject& object);
    bool WalkTo(engine::SceneObject& object);
    void Step(int direction);
    void Drag(engine::Vector2 from, engine::Vector2 to);
    void ExpectSelectionInSight() const;

    engine::InputDevice& device;
    const std::function<void()> runFrame;
};
