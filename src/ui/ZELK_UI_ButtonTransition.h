#pragma once

#include <vector>

#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Control;
}
class ZELK_UI_ButtonTransitionHandler;

// Lets the controls below a canvas answer to hover, press and selection by their size and the colour of their labels.
// Only those that are still moving cost anything.
class ZELK_UI_ButtonTransition : public ZELK_UIComponent {
public:
    enum class LabelTintMode { Brightness, BlendToColor };

    float hoverScale = 1.02f, pressScale = 0.97f;  // hover: also while selected
    float duration = 0.08f;                        // s, unscaled, about

    bool tintLabels = true;
    LabelTintMode labelTintMode = LabelTintMode::Brightness;
    float hoverLabelBrightness = 1.3f, pressLabelBrightness = 0.75f;
    engine::Color hoverLabelColor{1}, pressLabelColor{1, 0.706f, 0.227f, 1};
    float hoverLabelBlend = 0.5f, pressLabelBlend = 0.6f;  // 0..1
    bool dimLabelsWhenDisabled = true;
    float disabledLabelAlpha = 0.45f;

    bool includeButtons = true, includeToggles = true, includeOtherSelectables = false;
    bool deselectOnPointerClick = true;  // a clicked control does not keep its selected look
    bool autoRescan = true;
    float rescanInterval = 2;  // s, unscaled

    void Refresh();  // gives new controls their handlers
    void ResampleLabelColors();
    void Register(ZELK_UI_ButtonTransitionHandler& handler);  // as moving
    void Unregister(ZELK_UI_ButtonTransitionHandler& handler);

    void OnCreate() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    bool IsTargeted(const engine::Control& control) const;

    std::vector<engine::Ref<ZELK_UI_ButtonTransitionHandler>> allHandlers, activeHandlers;
    double nextRescanTime = 0;  // s, unscaled
};
