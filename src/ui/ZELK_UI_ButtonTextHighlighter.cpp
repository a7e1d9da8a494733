/*
 * Moves the label's colour a share of the way to its goal in each frame, so it slows as it gets
 * near.
 */
#include "ui/ZELK_UI_ButtonTextHighlighter.h"

#include "engine/animation/AnimationPlayer.h"
#include "engine/core/Time.h"
#include "ui/Widgets.h"

using namespace engine;

void ZELK_UI_ButtonTextHighlighter::OnCreate() {
    text = Host().FindBelow<Text>();
    animator = Host().FindBelow<AnimationPlayer>();
    if (text) defaultTextColor = text->color;
}

// Sets the colour at once, because no frames run while disabled to finish a fade.
void ZELK_UI_ButtonTextHighlighter::Rest() {
    hovering = false;
    widgets::Paint(text, defaultTextColor);
}

void ZELK_UI_ButtonTextHighlighter::OnFrame() {
    if (text) text->color = Mix(text->color, hovering ? targetTextColor : defaultTextColor, Time::UnscaledDelta() * speed);
}

void ZELK_UI_ButtonTextHighlighter::OnPointerEnter(PointerEvent&) {
    hovering = true;
    if (animator) animator->PlayFromStart();
}
