/*
 * Copies five sliders into newInputs each frame and, while overrideNow is set, hands that object
 * to the input component of the target vehicle. EnableOverride and DisableOverride change the flag
 * and also act at once, without waiting for the next frame. The status text follows what the input
 * component reports, not the flag.
 */
#include "challenges/demo/ZELK_UI_OverrideVehicleExample.h"

#include "engine/ui/Slider.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"

ZELK_Input* ZELK_UI_OverrideVehicleExample::TargetInputs() const { return targetVehicle ? targetVehicle->Inputs() : nullptr; }

void ZELK_UI_OverrideVehicleExample::OnFrame() {
    const auto read = [](const engine::Ref<engine::Slider>& slider) { return slider ? slider->Value() : 0.0f; };
    newInputs->throttleInput = read(throttle);
    newInputs->brakeInput = read(brake);
    newInputs->steerInput = read(steering);
    newInputs->handbrakeInput = read(handbrake);
    newInputs->nosInput = read(nos);
    // While takePlayerVehicle is set, a target assigned by hand is overwritten here in each frame.
    if (takePlayerVehicle) targetVehicle = ZELKSceneManager().activePlayerVehicle;

    ZELK_Input* const inputs = TargetInputs();
    if (inputs && overrideNow) inputs->OverrideInputs(newInputs);
    widgets::Write(statusText, !inputs ? "Status: Disabled" : inputs->overridePlayerInputs ? "Status: Enabled" : "Status: False");
}

void ZELK_UI_OverrideVehicleExample::EnableOverride() {
    overrideNow = true;
    if (ZELK_Input* inputs = TargetInputs()) inputs->OverrideInputs(newInputs);
}

void ZELK_UI_OverrideVehicleExample::DisableOverride() {
    overrideNow = false;
    if (ZELK_Input* inputs = TargetInputs()) inputs->DisableOverrideInputs();
}
