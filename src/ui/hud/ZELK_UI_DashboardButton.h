#pragma once

#include <optional>

#include "vehicle/base/ZELK_UIComponent.h"

class ZELK_CarController;

// Does for a click what a key would do for the player's vehicle.
class ZELK_UI_DashboardButton : public ZELK_UIComponent {
public:
    // Low, Med, High and TurnHelper do nothing; they hold their places in the numbering.
    // clang-format off
    enum class ButtonType {
        StartEngine, StopEngine, ABS, ESP, TCS, Headlights, LeftIndicator, RightIndicator, Low, Med,
        High, SH, GearUp, GearDown, HazardLights, ChangeCamera, SteeringHelper, TractionHelper, AngularDragHelper, TurnHelper,
        TrailAttachDetach, GearToggle, AutomaticGear_D, AutomaticGear_N, AutomaticGear_R, AutomaticGear_P,
        GearToggleAutomatic, GearToggleDNRP, GearToggleManual, Options, MechanicalRigVisibility
    };
    // clang-format on

    ButtonType buttonType = ButtonType::StartEngine;
    engine::Ref<engine::SceneObject> imageOn;  // shown while the feature is on

    void CheckImage();

    void OnEnable() override;
    void OnDisable() override;
    void OnPointerClick(engine::PointerEvent&) override;

private:
    void ZELK_SceneManager_OnVehicleChanged() { CheckImage(); }
    void Perform() const;
    std::optional<bool> StateOf(ZELK_CarController& car) const;  // nothing: the feature has none, or the vehicle lacks it
};
