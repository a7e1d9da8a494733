#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
struct PointerEvent;
}

// Circles a vehicle that is shown, also while the game stands still.
class ZELK_ShowroomCamera : public ZELK_GenericComponent {
public:
    engine::Ref<engine::SceneObject> target;
    float distance = 8;       // m
    bool orbitingNow = true;  // turns by itself
    float orbitSpeed = 5;     // degrees/s
    bool smooth = true;
    float minY = 5, maxY = 35;  // degrees above the target
    bool draggingNow = false;
    float dragSpeed = 10;          // degrees per 50 pixels
    float orbitX = 0, orbitY = 0;  // degrees

    void OnDrag(engine::PointerEvent& event) override;
    void SetDrag(bool state) { draggingNow = state; }
    void ToggleAutoRotation(bool state) { orbitingNow = state; }

    void OnFrame() override;
    void OnLateFrame() override;
};
