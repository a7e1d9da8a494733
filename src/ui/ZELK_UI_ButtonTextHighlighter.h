/*
 * Keeps the hover state and the label's original colour, which OnCreate samples and each fade
 * returns to. Enabling and disabling both reset the label, so a button hidden under the pointer
 * does not come back highlighted.
 */
#pragma once

#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class AnimationPlayer;
class Text;
}

// Fades the label of one button to another colour under the pointer.
class ZELK_UI_ButtonTextHighlighter : public ZELK_UIComponent {
public:
    engine::Color targetTextColor{0, 0, 0, 1};
    float speed = 10;  // 1/s

    void OnCreate() override;
    void OnEnable() override { Rest(); }
    void OnDisable() override { Rest(); }
    void OnFrame() override;
    void OnPointerEnter(engine::PointerEvent&) override;
    void OnPointerExit(engine::PointerEvent&) override { hovering = false; }

private:
    void Rest();

    engine::Ref<engine::Text> text;
    engine::Ref<engine::AnimationPlayer> animator;  // optional
    engine::Color defaultTextColor{1};
    bool hovering = false;
};
