/*
 * Fits the element's anchors to the safe part of the screen when enabled and on each frame, so a
 * turned screen is followed. The offsets captured in OnCreate are put back on the new anchors.
 */
#include "input/touch/ZELK_UI_MobileSafeArea.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Screen.h"
#include "engine/ui/Element.h"

using engine::Element;
using engine::Screen;
using engine::Vector2;

void ZELK_UI_MobileSafeArea::OnCreate() {
    if (const Element* element = Host().Get<Element>()) {
        authoredOffsetMin = element->OffsetMin();
        authoredOffsetMax = element->OffsetMax();
    }
}

void ZELK_UI_MobileSafeArea::Apply() {
    Element* element = Host().Get<Element>();
    const Vector2 screen(Screen::width, Screen::height);
    if (!element || screen.x <= 0 || screen.y <= 0) return;

    engine::Rectangle safe = Screen::SafeArea();
    // An empty safe area counts as the whole screen.
    if (safe.width <= 0 || safe.height <= 0) safe = {0, 0, screen.x, screen.y};
    const Vector2 size(safe.width, safe.height);
    // At least one pixel stays between the edges: a width of 101 allows 50 on each side. Negative
    // padding counts as 0.
    const Vector2 padding = glm::clamp(Vector2(extraPadding), Vector2(), glm::max(Vector2(), (size - 1.0f) / 2.0f));

    const Vector2 min = (Vector2(safe.x, safe.y) + padding) / screen;
    const Vector2 max = (Vector2(safe.x, safe.y) + size - padding) / screen;
    element->anchorMin = {applyHorizontal ? min.x : 0, applyVertical ? min.y : 0};
    element->anchorMax = {applyHorizontal ? max.x : 1, applyVertical ? max.y : 1};
    element->SetOffsets(authoredOffsetMin, authoredOffsetMax);
}
