#pragma once

#include <string>

#include "engine/core/Component.h"

namespace engine {
class Control;
class Text;
}

// A row of the settings that belongs to a feature of the lab.
class ZELK_UI_FeatureControl : public engine::Component {
public:
    std::string featureId;  // in the catalog
    engine::Ref<engine::Control> control;
    engine::Ref<engine::Text> valueLabel;         // optional
    engine::Ref<engine::Text> availabilityLabel;  // optional, under the row: why the feature is unavailable

    void RefreshRowHeight() {}
};
