#include "input/touch/ZELK_UIController.h"

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "engine/ui/Button.h"

void ZELK_UIController::OnCreate() { button = Host().Get<engine::Button>(); }

void ZELK_UIController::OnEnable() { Release(); }
void ZELK_UIController::OnDisable() { Release(); }

void ZELK_UIController::Release() {
    input = 0;
    isPressing = false;
}

void ZELK_UIController::OnFrame() {
    if (button && !button->interactable) return Release();
    const float change = isPressing ? sensitivity : -gravity;
    input = engine::Clamp01(input + change * engine::Time::Delta());
}

void ZELK_UIController::OnPointerDown(engine::PointerEvent&) {
    isPressing = true;
    PressChanged.Raise();
}

void ZELK_UIController::OnPointerUp(engine::PointerEvent&) {
    isPressing = false;
    PressChanged.Raise();
}
