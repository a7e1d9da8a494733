#include "featurelab/ZELK_UI_FeatureControl.h"

#include <algorithm>
#include <cmath>
#include <exception>

#include "engine/ui/Button.h"
#include "engine/ui/Element.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"
#include "featurelab/ZELK_UI_FeatureSettings.h"
#include "ui/Widgets.h"
#include "ui/settings/SheetParts.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;
using namespace widgets;
using FeatureControl = ZELK_UI_FeatureControl;

template <class Kind>
Kind* FeatureControl::ControlAs() const {
    return dynamic_cast<Kind*>(control.get());
}

void FeatureControl::Bind(ZELK_UI_FeatureSettings& settings, const ZELK_FeatureLabEntry* feature,
                          const ZELK_FeatureLabContext& featureContext) {
    owner = &settings;
    entry = feature;
    context = &featureContext;

    const auto* range = entry ? entry->As<ZELK_FeatureLabSlider>() : nullptr;
    if (auto* toggle = ControlAs<Toggle>()) {
        toggle->changed.Add(*this, &FeatureControl::SetToggle);
    } else if (auto* slider = ControlAs<Slider>(); slider && range) {
        slider->SetRange(range->min, range->max);
        slider->changed.Add(*this, &FeatureControl::SetSlider);
    } else if (auto* button = ControlAs<Button>()) {
        button->clicked.Add(*this, &FeatureControl::InvokeAction);
    }
    if (Host().ActiveInTree()) Refresh();
}

// Showing

std::string_view FeatureControl::Reason() const {
    if (!entry) return ZELK_UI_FeatureSettings::kNotConfigured;
    if (const std::string_view blocked = owner->BlockReason(featureId); !blocked.empty()) return blocked;
    if (entry->IsAvailable(*context)) return {};
    return context->V() ? std::string_view(unavailableMessage) : "Spawn a vehicle to use this control.";
}

void FeatureControl::Refresh() {
    if (!owner) return;
    const std::string_view reason = Reason();
    Allow(control, reason.empty());
    Write(availabilityLabel, reason);
    ShowHost(availabilityLabel, !reason.empty() && !owner->TellsReason(featureId, reason));
    RefreshRowHeight();

    if (reason.empty()) ShowValue();
    else Write(valueLabel, "—");
    if (auto* toggle = ControlAs<Toggle>()) RefreshToggleVisual(*toggle);
}

void FeatureControl::ShowValue() {
    auto* const toggle = ControlAs<Toggle>();
    auto* const slider = ControlAs<Slider>();
    if (const auto* flag = entry->As<ZELK_FeatureLabToggle>(); flag && toggle) {
        toggle->SetSilently(flag->get(*context));
    } else if (const auto* range = entry->As<ZELK_FeatureLabSlider>(); range && slider) {
        const float value = range->get(*context);
        slider->SetSilently(value);
        Write(valueLabel, range->Text(value));
    } else if (const auto* readout = entry->As<ZELK_FeatureLabReadout>()) {
        Write(valueLabel, readout->read(*context));
    } else if (const auto* action = entry->As<ZELK_FeatureLabAction>()) {
        Write(valueLabel, action->status ? action->status(*context) : "");
    }
}

void FeatureControl::RefreshToggleVisual(Toggle& toggle) {
    if (toggle.check) toggle.check->SetEnabled(toggle.Value());
    Show(toggle.Host().FindChild("Track/OffThumb"), !toggle.Value());
}

void FeatureControl::RefreshRowHeight() {
    constexpr float kLeastReasonHeight = 32;
    const Element *label = sheet_parts::Child(Host(), "Label"), *value = sheet_parts::Child(Host(), "Value");
    auto* hints = Host().Get<LayoutHints>();
    if (!availabilityLabel || !hints || !label || !value) return;

    float height = std::max(label->Size().y, value->Size().y - value->position.y);
    if (availabilityLabel->Host().Active()) {
        Element& reason = Element::On(availabilityLabel->Host());
        reason.sizeDelta.y = std::max(kLeastReasonHeight, sheet_parts::HeightAt(*availabilityLabel, reason.Size().x, 0));
        height += reason.sizeDelta.y;
    }
    hints->min.y = hints->preferred.y = height;
}

// Writing

template <class Kind, class Change>
void FeatureControl::Apply(Change change) {
    const Kind* feature = CanApply() ? entry->As<Kind>() : nullptr;
    if (!feature) return;
    try {
        change(*feature);
    } catch (const std::exception& refusal) {
        ZELK_Events::Event_OnZELKUIInformer(refusal.what());
    }
    owner->ControlApplied(featureId);
}

void FeatureControl::SetToggle(bool value) {
    Apply<ZELK_FeatureLabToggle>([&](const auto& toggle) { toggle.set(*context, value); });
}

void FeatureControl::SetSlider(float value) {
    Apply<ZELK_FeatureLabSlider>([&](const auto& slider) { slider.set(*context, Clamp(value, slider.min, slider.max)); });
}

void FeatureControl::InvokeAction() {
    Apply<ZELK_FeatureLabAction>([&](const auto& action) { action.invoke(*context); });
}
