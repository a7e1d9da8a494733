/*
 * Turns presses into a value that ramps between 0 and 1. The pointer events only keep track of the
 * fingers and isPressing, and OnFrame moves the value from there. Enabling, disabling or a button
 * that is not interactable resets it all at once.
 */
#include "input/touch/ZELK_UIController.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "engine/ui/Button.h"
#include "engine/ui/CanvasInput.h"

void ZELK_UIController::OnCreate() { button = Host().Get<engine::Button>(); }

void ZELK_UIController::OnEnable() { Release(); }
void ZELK_UIController::OnDisable() { Release(); }

void ZELK_UIController::Release() {
    input = 0;
    isPressing = false;
    fingers.LetGo();
}

void ZELK_UIController::OnFrame() {
    if (button && !button->interactable) return Release();
    // At a sensitivity of 5, a frame of 0.02 s adds 0.1, so a full press takes 0.2 s.
    const float change = isPressing ? sensitivity : -gravity;
    input = engine::Clamp01(input + change * engine::Time::Delta());
}

void ZELK_UIController::OnPointerEnter(engine::PointerEvent& event) {
    engine::CanvasInput* const pointers = engine::CanvasInput::Current();
    const engine::SceneObject* const held = pointers ? pointers->PressedBy(event.id) : nullptr;
    if (held && held != &Host() && held->Parent() == Host().Parent() && held->Get<ZELK_UIController>())
        pointers->MovePress(event.id, Host());
}

void ZELK_UIController::OnPointerDown(engine::PointerEvent& event) {
    fingers.Touch(event);
    isPressing = true;
    PressChanged.Raise();
}

void ZELK_UIController::OnPointerUp(engine::PointerEvent& event) {
    fingers.Lift(event);
    // Only ever clears the flag: if other code has released the button, lifting one of two fingers
    // must not press it again.
    isPressing &= fingers.Any();
    PressChanged.Raise();
}
