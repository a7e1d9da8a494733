/*
 * Turns slider movement into changes of the player's vehicle, and holds the save back until the
 * movement stops. Both kinds of slider end in Apply, which runs the change with automatic saving
 * held off and then calls Schedule; OnLateFrame saves once the delay has run out. The suspension
 * slider acts on OnSlider and finds its field and setter through one table, while the colour
 * picker compares its sliders with the last colour on each frame. Both fill their sliders from the
 * vehicle when enabled.
 */
#include "ui/customization/ZELK_UI_CustomizationSliders.h"

#include <array>

#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/ui/Slider.h"
#include "ui/Widgets.h"
#include "ui/customization/Managers.h"
#include "ui/customization/ZELK_UI_Customizer.h"

using namespace engine;
using Data = ZELK_CustomizationData;
using Manager = ZELK_VehicleUpgrade_CustomizationManager;
using Picker = ZELK_ColorPickerBySliders;

namespace {

// Pairs the field that a slider shows with the manager's method that changes it, so one lookup
// serves both ways.
struct Setting {
    float Data::*field;
    void (Manager::*set)(float);
};

const Setting& SettingOf(ZELK_UI_CustomizationSlider::CustomizationClass kind) {
    // The order is that of CustomizationClass, whose value is the index: SuspensionDampers_Front
    // is 6 and takes the seventh entry, suspensionDamperFront. A new enumerator needs its entry at
    // the same place; at() throws for one beyond the table.
    static constexpr std::array<Setting, 10> kSettings{{{&Data::cambersFront, &Manager::SetFrontCambers},
                                                        {&Data::cambersRear, &Manager::SetRearCambers},
                                                        {&Data::suspensionSpringForceFront, &Manager::SetFrontSuspensionsSpringForce},
                                                        {&Data::suspensionSpringForceRear, &Manager::SetRearSuspensionsSpringForce},
                                                        {&Data::suspensionDistanceFront, &Manager::SetFrontSuspensionsDistances},
                                                        {&Data::suspensionDistanceRear, &Manager::SetRearSuspensionsDistances},
                                                        {&Data::suspensionDamperFront, &Manager::SetFrontSuspensionsSpringDamper},
                                                        {&Data::suspensionDamperRear, &Manager::SetRearSuspensionsSpringDamper},
                                                        {&Data::suspensionTargetFront, &Manager::SetFrontSuspensionsTargetPos},
                                                        {&Data::suspensionTargetRear, &Manager::SetRearSuspensionsTargetPos}}};
    return kSettings.at(static_cast<std::size_t>(kind));
}

}

void ZELK_UI_DeferredSave::Schedule(ZELK_Customizer& customizer) {
    pendingSave = &customizer;
    // Each change moves the deadline: changes at 10.00 and 10.10 s give one save at 10.25 s.
    saveAt = Time::UnscaledNow() + kSaveDelay;
}

void ZELK_UI_DeferredSave::OnLateFrame() {
    if (pendingSave && Time::UnscaledNow() >= saveAt) Flush();
}

void ZELK_UI_DeferredSave::Flush() {
    // Emptied before the save, so one schedule gives at most one save. autoSave is asked again
    // because it may have been switched off since Schedule.
    if (ZELK_Customizer* customizer = std::exchange(pendingSave, nullptr).get(); customizer && customizer->autoSave) customizer->Save();
}

// Suspension

float ZELK_UI_CustomizationSlider::ValueIn(const Data& data) const { return data.*SettingOf(customizationClass).field; }

bool ZELK_UI_CustomizationSlider::FindSlider() {
    if (!slider) slider = Host().Get<Slider>();
    return static_cast<bool>(slider);
}

void ZELK_UI_CustomizationSlider::ShowValue() { widgets::Write(sliderValue, ToText(slider->Value(), "F0")); }

void ZELK_UI_CustomizationSlider::OnEnable() {
    ZELK_Customizer* const customizer = ZELK_UI_Customizer::PlayerCustomizer();
    if (!FindSlider() || !customizer) return;
    // Read from the loadout's record, so the slider can show a value even without a customization
    // manager.
    slider->SetSilently(ValueIn(*customizer->GetLoadout().customizationData));
    ShowValue();
}

void ZELK_UI_CustomizationSlider::OnSlider() {
    Manager* const manager = ZELK_UI_Customizer::Player(&ZELK_Customizer::CustomizationManager);
    if (!FindSlider() || !manager) return;
    // The manager was found through the player's customizer, so that one is not null here.
    Apply(*ZELK_UI_Customizer::PlayerCustomizer(), [&] { (manager->*SettingOf(customizationClass).set)(slider->Value()); });
    ShowValue();
}

// Colours

// Unpainted, it has the colour that it came with.
const Color* Picker::PaintOf(ZELK_Customizer& customizer) {
    const ZELK_VehicleUpgrade_PaintManager* const manager = customizer.PaintManager();
    if (!manager) return nullptr;
    // A default colour must both exist and hold a value; otherwise the loadout's paint is returned
    // even for an unpainted vehicle.
    const bool stock = !customizer.GetLoadout().IsPainted() && !manager->defaultColors.empty() && manager->defaultColors.front();
    return stock ? &*manager->defaultColors.front() : &customizer.GetLoadout().paint;
}

Color Picker::Mixed() const { return {redSlider->Value(), greenSlider->Value(), blueSlider->Value(), 1}; }

const Color* Picker::VehicleColor() const {
    ZELK_Customizer* const customizer = ZELK_UI_Customizer::PlayerCustomizer();
    if (!customizer) return nullptr;
    if (colorType == ColorType::Paint) return PaintOf(*customizer);
    if (!customizer->CustomizationManager()) return nullptr;
    const Data& data = *customizer->CustomizationManager()->customizationData;
    return colorType == ColorType::WheelSmoke ? &data.wheelSmokeColor : &data.headlightColor;
}

// What the sliders show counts as applied: only moving one of them changes the vehicle.
void Picker::ShowVehicleColor() {
    if (!HasSliders()) return;
    if (const Color* own = VehicleColor()) {
        redSlider->SetSilently(own->r);
        greenSlider->SetSilently(own->g);
        blueSlider->SetSilently(own->b);
    }
    // Read back from the sliders, not copied from the vehicle: Mixed() has alpha 1 and what the
    // sliders made of the values, and OnFrame would take a difference for a movement.
    color = Mixed();
}

void Picker::OnFrame() {
    if (!HasSliders() || NearlyEqual(color, Mixed())) return;
    // Taken over before the vehicle is looked up, so a movement made without one is not applied to
    // a later vehicle.
    color = Mixed();
    if (ZELK_Customizer* customizer = ZELK_UI_Customizer::PlayerCustomizer()) Apply(*customizer, [&] { Recolor(*customizer); });
}

void Picker::Recolor(ZELK_Customizer& customizer) const {
    if (colorType == ColorType::Paint) {
        if (customizer.PaintManager()) customizer.PaintManager()->Paint(color);
    } else if (Manager* manager = customizer.CustomizationManager()) {
        if (colorType == ColorType::WheelSmoke) manager->SetSmokeColor(color);
        else manager->SetHeadlightsColor(color);
    }
}
