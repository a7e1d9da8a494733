#pragma once

#include "engine/core/Ref.h"
#include "vehicle/base/ZELK_UIComponent.h"

class ZELK_ShowroomCamera;

// A panel on which a finger turns the showroom camera.
class ZELK_UI_MobileDrag : public ZELK_UIComponent {
public:
    engine::Ref<ZELK_ShowroomCamera> showroomCamera;  // found at creation

    void OnCreate() override;
    void OnDrag(engine::PointerEvent& event) override;
};
