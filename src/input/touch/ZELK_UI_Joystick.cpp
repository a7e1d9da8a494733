/*
 * Turns the position of the first finger into a vector of length 1 at most and moves the handle to
 * match. When that finger lifts, the next one takes over; with none left the stick centers.
 */
#include "input/touch/ZELK_UI_Joystick.h"

#include "engine/ui/Element.h"
#include "engine/ui/PointerEvent.h"

void ZELK_UI_Joystick::OnEnable() { Center(); }
void ZELK_UI_Joystick::OnDisable() { Center(); }

void ZELK_UI_Joystick::OnDrag(engine::PointerEvent& event) {
    fingers.Touch(event);
    Follow();
}

void ZELK_UI_Joystick::OnPointerUp(engine::PointerEvent& event) {
    fingers.Lift(event);
    if (fingers.Any()) Follow();
    else Center();
}

void ZELK_UI_Joystick::Follow() {
    engine::Vector2 finger;
    if (!backgroundSprite || !backgroundSprite->FromScreen(fingers.Position(), finger)) return;
    const engine::Rectangle base = backgroundSprite->Area();
    const float radius = base.width / 2;
    if (radius <= 0) return;

    const engine::Vector2 offset = (finger - engine::Vector2(base.x + radius, base.y + base.height / 2)) / radius;
    const float length = glm::length(offset);
    // With a radius of 100, a finger 50 to the right of the middle gives 0.5. One 200 away gives
    // 2, which is shortened to 1 in the same direction.
    inputVector = length <= 1 ? offset : offset / length;
    if (handleSprite) handleSprite->position = inputVector * radius;
}

void ZELK_UI_Joystick::Center() {
    fingers.LetGo();
    inputVector = {};
    if (handleSprite) handleSprite->position = {};
}
