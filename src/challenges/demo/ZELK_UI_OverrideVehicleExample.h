/*
 * Declares a panel that can replace the inputs of one vehicle with the values of its sliders.
 */
#pragma once

#include "engine/core/Shared.h"
#include "input/ZELK_Inputs.h"
#include "vehicle/base/ZELK_UIComponent.h"

namespace engine {
class Slider;
class Text;
}
class ZELK_CarController;
class ZELK_Input;

// An example of overridden inputs: a panel whose sliders drive a vehicle.
class ZELK_UI_OverrideVehicleExample : public ZELK_UIComponent {
public:
    engine::Ref<ZELK_CarController> targetVehicle;
    // Set to false to keep a targetVehicle chosen by hand.
    bool takePlayerVehicle = true;
    // OnFrame rewrites its fields in place, whether or not the override is on.
    engine::Shared<ZELK_Inputs> newInputs;
    bool overrideNow = false;
    engine::Ref<engine::Text> statusText;
    engine::Ref<engine::Slider> throttle, brake, steering, handbrake, nos;

    void EnableOverride();
    void DisableOverride();

    void OnFrame() override;

private:
    // Null without a target vehicle.
    ZELK_Input* TargetInputs() const;
};
