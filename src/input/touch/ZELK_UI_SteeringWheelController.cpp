/*
 * Turns the wheel by the angle a finger sweeps round its centre and derives the steering input
 * from it. Pointer events change only the angle; OnLateFrame returns a free wheel, then draws it
 * and sets input.
 */
#include "input/touch/ZELK_UI_SteeringWheelController.h"

#include <cmath>
#include <utility>

#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/math/Scalar.h"
#include "engine/ui/Element.h"
#include "engine/ui/PointerEvent.h"

void ZELK_UI_SteeringWheelController::OnEnable() { Release(); }
void ZELK_UI_SteeringWheelController::OnDisable() { Release(); }

void ZELK_UI_SteeringWheelController::Release() {
    fingers.LetGo();
    input = 0;
}

void ZELK_UI_SteeringWheelController::OnPointerDown(engine::PointerEvent& event) {
    fingers.Touch(event);
    TakeHold();
}

void ZELK_UI_SteeringWheelController::OnDrag(engine::PointerEvent& event) {
    if (!fingers.Any()) return OnPointerDown(event);  // it was held while the wheel was hidden
    fingers.Touch(event);
    FollowFinger();
}

void ZELK_UI_SteeringWheelController::OnPointerUp(engine::PointerEvent& event) {
    fingers.Lift(event);
    // With another finger left, the reference moves to the new position, so the wheel does not
    // jump.
    if (fingers.Any()) TakeHold();
}

// Turning goes on from where the finger is.
void ZELK_UI_SteeringWheelController::TakeHold() {
    center = Host().Get<engine::Element>()->ToScreen();
    finger = fingers.Position() - center;
}

// Between two events a quick one passes the top, or jumps over the middle.
void ZELK_UI_SteeringWheelController::FollowFinger() {
    const engine::Vector2 before = std::exchange(finger, fingers.Position() - center), way = finger - before;
    // Without movement the division below would be by zero.
    if (way == engine::Vector2()) return;
    const engine::Vector2 nearest = engine::Mix(before, finger, -glm::dot(before, way) / glm::dot(way, way));  // to the centre
    // The finger is already updated, so a skipped move is not made up for later.
    if (glm::length(nearest) <= steeringWheelCenterDeadZoneRadius) return;
    // Angles run clockwise from the top. Crossing the bottom from 170 to -170 gives -340, wrapped
    // to 20.
    const float turned = engine::Wrap180(glm::degrees(std::atan2(finger.x, finger.y) - std::atan2(before.x, before.y)));
    steeringWheelAngle = engine::Clamp(steeringWheelAngle + turned, -steeringWheelMaximumsteerAngle, steeringWheelMaximumsteerAngle);
}

void ZELK_UI_SteeringWheelController::OnLateFrame() {
    if (!fingers.Any()) ReturnToCenter();
    Host().SetLocalRotation(engine::TurnAbout(engine::kForward, -steeringWheelAngle));
    // 100 of 270 degrees is 0.3704, rounded to 0.37.
    input = std::nearbyint(steeringWheelAngle / steeringWheelMaximumsteerAngle * 100) / 100;
}

void ZELK_UI_SteeringWheelController::ReturnToCenter() {
    // At speed 20, anything under 20 degrees snaps to 0; beyond that, a frame of 0.02 seconds
    // takes off 40.
    if (std::abs(steeringWheelAngle) < steeringWheelResetPosSpeed) steeringWheelAngle = 0;
    else steeringWheelAngle = engine::StepTo(steeringWheelAngle, 0, steeringWheelResetPosSpeed * 100 * engine::Time::Delta());
}
