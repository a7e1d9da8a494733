/*
 * Takes pointer events on three kinds of widget and passes them to the replay panel, to listeners
 * or to the timeline's slider. The drag surface keeps up to two fingers, A and B: with both held a
 * drag becomes a change of zoom, otherwise it goes to the panel as a plain drag. The other two
 * classes remember a running press or drag, so that its end is passed on once, even when the
 * object is disabled in the middle of it.
 */
#include "replay/panel/ZELK_UI_ReplaySurfaces.h"

#include "engine/ui/CanvasInput.h"
#include "engine/ui/Slider.h"
#include "replay/panel/ZELK_UI_ReplayPanel.h"

using namespace engine;

// The drag surface

void ZELK_UI_ReplayDragSurface::OnPointerDown(PointerEvent& event) {
    if (event.id < 0) return;  // a mouse never pinches
    if (!hasA) return TakeAsA(event);
    if (IsA(event) || IsB(event)) return;
    if (hasB) return ReplaceLostFinger(event);
    TakeAsB(event);
    // Measured as the second finger lands, so that the first drag reports only the movement since
    // then.
    pinchDistance = glm::distance(positionA, positionB);
}

void ZELK_UI_ReplayDragSurface::TakeAsA(const PointerEvent& event) {
    hasA = true;
    pointerA = event.id;
    positionA = event.position;
}

void ZELK_UI_ReplayDragSurface::TakeAsB(const PointerEvent& event) {
    hasB = true;
    pointerB = event.id;
    positionB = event.position;
}

// A third finger counts only when the release of another was never heard of.
void ZELK_UI_ReplayDragSurface::ReplaceLostFinger(const PointerEvent& event) {
    // Without a current input both fingers count as lost, and the new one starts afresh as A.
    const CanvasInput* const input = CanvasInput::Current();
    hasA = input && input->OverCanvas(pointerA);
    hasB = input && input->OverCanvas(pointerB);
    if (hasA && hasB) return;

    pinchDistance = -1;
    // A finger that remains moves to slot A before the new one takes slot B, which would overwrite
    // it.
    if (hasB) TakeAsA({.id = pointerB, .position = positionB});
    if (hasA) TakeAsB(event);
    else TakeAsA(event);
}

void ZELK_UI_ReplayDragSurface::OnPointerUp(PointerEvent& event) {
    if (IsA(event)) hasA = false;
    else if (IsB(event)) hasB = false;
    else if (hasA && hasB) return;
    pinchDistance = -1;
}

void ZELK_UI_ReplayDragSurface::OnDrag(PointerEvent& event) {
    if (!panel) return;
    if (IsA(event)) positionA = event.position;
    if (IsB(event)) positionB = event.position;
    if (!hasA || !hasB) return panel->OnSurfaceDrag(event);

    const float distance = glm::distance(positionA, positionB);
    // Fingers going from 200 to 230 pixels apart report +30. After -1 this drag only stores the
    // distance, so the zoom doesn't jump.
    if (pinchDistance > 0) panel->OnSurfacePinch(distance - pinchDistance);
    pinchDistance = distance;
}

void ZELK_UI_ReplayDragSurface::OnEndDrag(PointerEvent&) {
    if (panel) panel->OnSurfaceEndDrag();
}

void ZELK_UI_ReplayDragSurface::OnScroll(PointerEvent& event) {
    if (panel) panel->OnSurfaceScroll(event.scroll.y);
}

void ZELK_UI_ReplayDragSurface::OnDisable() {
    hasA = hasB = false;
    pinchDistance = -1;
}

// The press relay

void ZELK_UI_ReplayScrubHandler::OnPointerDown(PointerEvent&) {
    pressed = true;
    onDown.Raise();
}

void ZELK_UI_ReplayScrubHandler::Release() {
    // The flag is cleared before the event is raised, so a release followed by a disable raises it
    // once.
    if (std::exchange(pressed, false)) onUp.Raise();
}

// The drag from a marker

void ZELK_UI_ReplayMarkerDrag::OnBeginDrag(PointerEvent& event) {
    if (!timeline) return;
    event.eligibleForClick = false;
    pointer = event;
    // The slider sees the drag's beginning as a press on itself.
    timeline->Host().Call<&Component::OnPointerDown>(event);
}

void ZELK_UI_ReplayMarkerDrag::OnDrag(PointerEvent& event) {
    if (pointer && timeline) timeline->Host().Call<&Component::OnDrag>(event);
}

void ZELK_UI_ReplayMarkerDrag::OnEndDrag(PointerEvent& event) {
    if (std::exchange(pointer, std::nullopt) && timeline) timeline->Host().Call<&Component::OnPointerUp>(event);
}

void ZELK_UI_ReplayMarkerDrag::OnDisable() {
    // Works on a copy, because OnEndDrag empties the member while the event is still in use.
    if (std::optional<PointerEvent> last = pointer) OnEndDrag(*last);
}
