#pragma once

#include "ui/ZELK_UIComponent.h"

// The feature lab's rows in the settings.
class ZELK_UI_FeatureSettings : public ZELK_UIComponent {
public:
    bool IsFeatureLabOpen() const { return false; }  // its panel was opened from the settings, and is seen
    void CloseFeatureLab() {}                        // and opens the settings again
};
