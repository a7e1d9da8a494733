#pragma once

#include "vehicle/base/ZELK_UIComponent.h"

// A panel on which a finger turns the driving camera.
class ZELK_UI_Drag : public ZELK_UIComponent {
public:
    void OnDrag(engine::PointerEvent& event) override;
    void OnEndDrag(engine::PointerEvent& event) override;
};
