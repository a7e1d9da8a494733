/*
 * Turns fingers on a stick into a two-axis input. Presses only register the finger with
 * FingerHold; drags, releases, enabling and disabling have handlers defined outside the class.
 */
#pragma once

#include "engine/core/Ref.h"
#include "input/touch/FingerHold.h"
#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Element;
}

// A stick on the screen.
class ZELK_UI_Joystick : public ZELK_UIComponent {
public:
    engine::Ref<engine::Element> backgroundSprite, handleSprite;  // the base and its knob
    engine::Vector2 inputVector;                                  // right and up, length 0..1

    float inputHorizontal() const { return inputVector.x; }
    float inputVertical() const { return inputVector.y; }

    void OnEnable() override;
    void OnDisable() override;
    // Pressing alone leaves inputVector as it is.
    void OnPointerDown(engine::PointerEvent& event) override { fingers.Touch(event); }
    void OnDrag(engine::PointerEvent& event) override;
    void OnPointerUp(engine::PointerEvent& event) override;

private:
    void Follow();
    void Center();

    FingerHold fingers;
};
