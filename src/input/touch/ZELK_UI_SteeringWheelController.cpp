#include "input/touch/ZELK_UI_SteeringWheelController.h"

#include <cmath>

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
    if (fingers.Any()) fingers.Touch(event);
    else OnPointerDown(event);  // it was held while the wheel was hidden
}

void ZELK_UI_SteeringWheelController::OnPointerUp(engine::PointerEvent& event) {
    fingers.Lift(event);
    if (fingers.Any()) TakeHold();
}

// Turning goes on from where the finger is.
void ZELK_UI_SteeringWheelController::TakeHold() {
    center = Host().Get<engine::Element>()->ToScreen();
    fingerAngle = FingerAngle();
}

// From straight up, whichever side the finger is on.
float ZELK_UI_SteeringWheelController::FingerAngle() const {
    return engine::AngleBetween(engine::kUp, engine::Vector3(fingers.Position() - center, 0));
}

void ZELK_UI_SteeringWheelController::OnLateFrame() {
    if (fingers.Any()) FollowFinger();
    else ReturnToCenter();
    Host().SetLocalRotation(engine::TurnAbout(engine::kForward, -steeringWheelAngle));
    input = std::nearbyint(steeringWheelAngle / steeringWheelMaximumsteerAngle * 100) / 100;
}

void ZELK_UI_SteeringWheelController::FollowFinger() {
    const float previous = fingerAngle;
    fingerAngle = FingerAngle();
    const engine::Vector2 finger = fingers.Position() - center;
    if (glm::length(finger) <= steeringWheelCenterDeadZoneRadius) return;
    const float turned = finger.x > 0 ? fingerAngle - previous : previous - fingerAngle;
    steeringWheelAngle = engine::Clamp(steeringWheelAngle + turned, -steeringWheelMaximumsteerAngle, steeringWheelMaximumsteerAngle);
}

void ZELK_UI_SteeringWheelController::ReturnToCenter() {
    if (std::abs(steeringWheelAngle) < steeringWheelResetPosSpeed) steeringWheelAngle = 0;
    else steeringWheelAngle = engine::StepTo(steeringWheelAngle, 0, steeringWheelResetPosSpeed * 100 * engine::Time::Delta());
}
