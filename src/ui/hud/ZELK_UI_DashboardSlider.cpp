/*
 * Links a slider and the gear selector both ways: a moved slider requests its gear, then the
 * slider is set to what the gearbox really has.
 */
#include "ui/hud/ZELK_UI_DashboardSlider.h"

#include "engine/ui/Slider.h"
#include "input/ZELK_InputManager.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"

using Gear = ZELK_Gearbox::SemiAutomaticDNRPGear;

void ZELK_UI_DashboardSlider::OnCreate() {
    if (!slider) slider = Host().Get<engine::Slider>();
    if (slider) sliderValue = static_cast<int>(slider->Value());
}

void ZELK_UI_DashboardSlider::OnFrame() {
    // The order must match the numbering of the enum, since the selector is cast back to a slider
    // position below.
    constexpr Gear kGears[] = {Gear::D, Gear::N, Gear::R, Gear::P};
    if (!slider) return;
    // Only a change since the last frame is a request: moving from 1 to 2 asks for R once.
    const int before = std::exchange(sliderValue, static_cast<int>(slider->Value()));
    if (sliderValue != before && sliderValue >= 0 && sliderValue < std::ssize(kGears))
        ZELK_InputManager::AutomaticGear(kGears[sliderValue]);

    // A vehicle that is held refuses, and others than the driver may choose.
    ZELK_CarController* const car = ZELKSceneManager().activePlayerVehicle.get();
    const ZELK_Gearbox* const gearbox = car ? car->Gearbox() : nullptr;
    if (!gearbox) return;
    sliderValue = static_cast<int>(gearbox->automaticGearSelector);
    slider->SetSilently(static_cast<float>(sliderValue));
}
