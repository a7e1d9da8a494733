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
    pressed = false;
    input = 0;
}

void ZELK_UI_SteeringWheelController::OnPointerDown(engine::PointerEvent& event) {
    engine::Element* wheel = Host().Get<engine::Element>();
    if (!wheel) return;
    center = wheel->ToScreen();
    finger = event.position;
    fingerAngle = FingerAngle();
    pressed = true;
}

void ZELK_UI_SteeringWheelController::OnDrag(engine::PointerEvent& event) { finger = event.position; }
void ZELK_UI_SteeringWheelController::OnPointerUp(engine::PointerEvent&) { pressed = false; }

// From straight up, whichever side the finger is on.
float ZELK_UI_SteeringWheelController::FingerAngle() const {
    return engine::AngleBetween(engine::kUp, engine::Vector3(finger - center, 0));
}

void ZELK_UI_SteeringWheelController::OnLateFrame() {
    if (pressed) FollowFinger();
    else ReturnToCenter();
    Host().SetLocalRotation(engine::TurnAbout(engine::kForward, -steeringWheelAngle));
    input = std::nearbyint(steeringWheelAngle / steeringWheelMaximumsteerAngle * 100) / 100;
}

void ZELK_UI_SteeringWheelController::FollowFinger() {
    const float previous = fingerAngle;
    fingerAngle = FingerAngle();
    if (glm::length(finger - center) <= steeringWheelCenterDeadZoneRadius) return;
    const float turned = finger.x > center.x ? fingerAngle - previous : previous - fingerAngle;
    steeringWheelAngle = engine::Clamp(steeringWheelAngle + turned, -steeringWheelMaximumsteerAngle, steeringWheelMaximumsteerAngle);
}

void ZELK_UI_SteeringWheelController::ReturnToCenter() {
    if (std::abs(steeringWheelAngle) < steeringWheelResetPosSpeed) steeringWheelAngle = 0;
    else steeringWheelAngle = engine::StepTo(steeringWheelAngle, 0, steeringWheelResetPosSpeed * 100 * engine::Time::Delta());
}
