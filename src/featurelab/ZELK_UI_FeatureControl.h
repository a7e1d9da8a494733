#pragma once

#include <string>
#include <string_view>

#include "engine/core/Component.h"

namespace engine {
class Control;
class Text;
class Toggle;
}
struct ZELK_FeatureLabContext;
class ZELK_FeatureLabEntry;
class ZELK_UI_FeatureSettings;

// A row of the settings that works one entry of the lab's catalog, or says why it can't.
class ZELK_UI_FeatureControl : public engine::Component {
public:
    std::string featureId;                        // in the catalog
    engine::Ref<engine::Control> control;         // a toggle, a slider or a button; none for a readout
    engine::Ref<engine::Text> valueLabel;         // optional
    engine::Ref<engine::Text> availabilityLabel;  // optional, under the row: why the feature is unavailable
    std::string unavailableMessage = "This vehicle does not have the required module.";

    // The page keeps entry and context. Null: the id names no entry.
    void Bind(ZELK_UI_FeatureSettings& settings, const ZELK_FeatureLabEntry* feature, const ZELK_FeatureLabContext& featureContext);
    void Refresh();
    void RefreshRowHeight();  // makes room for the reason
    static void RefreshToggleVisual(engine::Toggle& toggle);

    bool CanApply() const { return owner && Reason().empty(); }
    void SetToggle(bool value);
    void SetSlider(float value);
    void InvokeAction();

    void OnEnable() override { Refresh(); }

private:
    template <class Kind, class Change>
    void Apply(Change change);
    template <class Kind>
    Kind* ControlAs() const;
    std::string_view Reason() const;  // empty: it can be used
    void ShowValue();

    engine::Ref<ZELK_UI_FeatureSettings> owner;
    const ZELK_FeatureLabEntry* entry = nullptr;
    const ZELK_FeatureLabContext* context = nullptr;
};
