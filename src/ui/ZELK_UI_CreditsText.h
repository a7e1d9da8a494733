/*
 * Writes a fixed text each time it is enabled, looking for a text on its own object when none is
 * assigned.
 */
#pragma once

#include "ui/Widgets.h"
#include "vehicle/base/ZELK_UIComponent.h"

class ZELK_UI_CreditsText : public ZELK_UIComponent {
public:
    engine::Ref<engine::Text> text;  // none: the one on this object

    void OnEnable() override {
        if (!text) text = Host().Get<engine::Text>();
        widgets::Write(text, "ZELK vehicle simulation\nEvery car, road and sound is made in code");
    }
};
