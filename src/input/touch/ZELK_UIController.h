#pragma once

#include "engine/core/Event.h"
#include "engine/core/Ref.h"
#include "input/touch/FingerHold.h"
#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Button;
}

// A button on the screen that works like a pedal: its value rises while a finger is on it. A finger that rolls on to the next
// one of the same panel presses that instead; one that slides off them all keeps its hold.
class ZELK_UIController : public ZELK_UIComponent {
public:
    static constexpr int kExecutionOrder = -52;

    float input = 0;                     // 0..1
    float sensitivity = 5, gravity = 5;  // 1/s, rise and fall
    bool isPressing = false;             // others may clear it to release the button
    engine::Event<> PressChanged;

    void OnCreate() override;
    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;
    void OnPointerEnter(engine::PointerEvent& event) override;
    void OnPointerDown(engine::PointerEvent& event) override;
    void OnPointerUp(engine::PointerEvent& event) override;

private:
    void Release();

    engine::Ref<engine::Button> button;
    FingerHold fingers;
};
