#pragma once

#include "engine/core/Ref.h"
#include "engine/math/Vector.h"
#include "ui/ZELK_UIComponent.h"

namespace engine {
class Element;
class FadeGroup;
class Image;
struct PointerEvent;
}

// A steering wheel on the screen, turned by a finger that moves round its centre.
class ZELK_UI_SteeringWheelController : public ZELK_UIComponent {
public:
    float input = 0;                                    // -1 left .. 1 right, in steps of 0.01
    float steeringWheelAngle = 0;                       // degrees, positive to the right
    float steeringWheelMaximumsteerAngle = 270;         // degrees, lock
    float steeringWheelResetPosSpeed = 20;              // 100 degrees per second, when let go
    float steeringWheelCenterDeadZoneRadius = 5;        // pixels round the centre where a finger does not turn it

    bool IsPressed() const { return pressed; }

    void OnCreate() override;
    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    void Press(engine::PointerEvent& event);
    void Drag(engine::PointerEvent& event);
    void Release();

    engine::Ref<engine::Image> picture;
    engine::Ref<engine::Element> element;
    engine::Ref<engine::FadeGroup> group;               // without it the wheel hides
    bool pressed = false;
    engine::Vector2 center, finger;                     // pixels
    float fingerAngle = 0;                              // degrees from straight up, 0..180
};
