#pragma once

#include <limits>

#include "engine/core/Strings.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Text.h"
#include "vehicle/base/ZELK_UIComponent.h"

// Writes the value of a slider, with one decimal.
class ZELK_UISliderTextReader : public ZELK_UIComponent {
public:
    engine::Ref<engine::Slider> slider;  // none: the next one above
    engine::Ref<engine::Text> text;      // none: the first one below

    void OnCreate() override {
        if (!slider) slider = Host().FindAbove<engine::Slider>();
        if (!text) text = Host().FindBelow<engine::Text>();
    }

    void OnFrame() override {
        if (!slider || !text || (text == displayedText && slider->Value() == displayedValue)) return;
        displayedText = text;
        displayedValue = slider->Value();
        text->Set(engine::ToText(displayedValue, "F1"));
    }

private:
    engine::Ref<engine::Text> displayedText;
    float displayedValue = std::numeric_limits<float>::quiet_NaN();
};
