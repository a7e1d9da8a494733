#pragma once

#include "input/touch/FingerHold.h"
#include "vehicle/base/ZELK_UIComponent.h"

// A steering wheel on the screen, turned by a finger that moves round its centre. Sits on the wheel's picture.
class ZELK_UI_SteeringWheelController : public ZELK_UIComponent {
public:
    float input = 0;                              // -1 left .. 1 right, in steps of 0.01
    float steeringWheelAngle = 0;                 // degrees, positive to the right
    float steeringWheelMaximumsteerAngle = 270;   // degrees, lock
    float steeringWheelResetPosSpeed = 20;        // 100 degrees per second, when let go
    float steeringWheelCenterDeadZoneRadius = 5;  // pixels round the centre where a finger does not turn it

    bool IsPressed() const { return fingers.Any(); }

    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;
    void OnPointerDown(engine::PointerEvent& event) override;
    void OnDrag(engine::PointerEvent& event) override;
    void OnPointerUp(engine::PointerEvent& event) override;

private:
    void Release();
    void TakeHold();
    void FollowFinger();
    void ReturnToCenter();

    FingerHold fingers;
    engine::Vector2 center;  // pixels
    engine::Vector2 finger;  // pixels from it, as last followed
};
