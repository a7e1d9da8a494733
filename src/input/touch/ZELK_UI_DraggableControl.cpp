/*
 * Moves a touch control with the finger in the coordinates of the layout's container. OnBeginDrag
 * notes the finger's offset and the container's size, OnDrag sends each new position to the
 * manager, and LetGo has it commit the result.
 */
#include "input/touch/ZELK_UI_DraggableControl.h"

#include "engine/ui/Element.h"
#include "engine/ui/PointerEvent.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"

using engine::Element;
using engine::PointerEvent;
using engine::Vector2;

void ZELK_UI_DraggableControl::Initialize(ZELK_UI_MobileLayoutManager& editor) { manager = &editor; }

bool ZELK_UI_DraggableControl::Usable() const {
    return manager && manager->IsEditing() && manager->controlsContainer && Host().Get<Element>();
}

// A control that the turned screen has placed anew is no longer under its finger.
bool ZELK_UI_DraggableControl::Grabbed() const { return Usable() && engine::NearlyEqual(manager->controlsContainer->Size(), grabbedIn); }

bool ZELK_UI_DraggableControl::FingerInContainer(const PointerEvent& event, Vector2& point) const {
    return manager->controlsContainer->FromScreen(event.position, point);
}

void ZELK_UI_DraggableControl::OnBeginDrag(PointerEvent& event) {
    if (!Usable()) return;
    grabbedIn = manager->controlsContainer->Size();
    Vector2 finger;
    // Keeps the control from jumping to the finger: with the control at x 100 and the finger at 90
    // the offset is 10, so a finger at 120 puts it at 130.
    grabOffset = FingerInContainer(event, finger) ? Host().Get<Element>()->LocalPosition() - finger : Vector2();
}

void ZELK_UI_DraggableControl::OnDrag(PointerEvent& event) {
    Vector2 finger;
    if (Grabbed() && FingerInContainer(event, finger)) manager->DragTo(*Host().Get<Element>(), finger + grabOffset);
}

void ZELK_UI_DraggableControl::OnEndDrag(PointerEvent&) { LetGo(); }

void ZELK_UI_DraggableControl::LetGo() {
    if (Grabbed()) manager->CommitDrag(*Host().Get<Element>());
    // A size of zero matches no container with an area, so a second LetGo commits nothing.
    grabbedIn = {};
}
