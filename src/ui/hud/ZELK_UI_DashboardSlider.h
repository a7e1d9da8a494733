#pragma once

#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Slider;
}

// The selector of an automatic gearbox: 0 D, 1 N, 2 R, 3 P.
class ZELK_UI_DashboardSlider : public ZELK_UIComponent {
public:
    engine::Ref<engine::Slider> slider;  // none: the one on this object

    void OnCreate() override;
    void OnFrame() override;

private:
    int sliderValue = 0;
};
