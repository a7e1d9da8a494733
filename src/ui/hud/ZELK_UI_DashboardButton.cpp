/*
 * Turns a click into the action for the button's type and shows in imageOn whether that feature is
 * on. Perform maps types to actions, mostly calls to the input manager, and StateOf maps types to
 * the vehicle field that tells the state. CheckImage joins the two sides. It runs on enable, after
 * a click and when the vehicle changes, not each frame, so a feature switched elsewhere shows up
 * only at the next such call.
 */
#include "ui/hud/ZELK_UI_DashboardButton.h"

#include "effects/lights/ZELK_Lights.h"
#include "effects/rig/ZELK_BodyShellToggle.h"
#include "engine/ui/Button.h"
#include "input/ZELK_InputManager.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/trailer/ZELK_TrailerAttacher.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using Inputs = ZELK_InputManager;
using Type = ZELK_UI_DashboardButton::ButtonType;
using Transmission = ZELK_Gearbox::TransmissionType;
using Gear = ZELK_Gearbox::SemiAutomaticDNRPGear;

namespace {

// This only lets a trailer go and never couples one. Without a vehicle, a coupling or an attached
// trailer it does nothing.
void DetachTrailer(ZELK_CarController* car) {
    const ZELK_TrailerAttacher* coupling = car ? car->Addon(&ZELK_OtherAddons::TrailAttacher) : nullptr;
    if (coupling && coupling->attachedTrailer) coupling->attachedTrailer->DetachTrailer();
}

void ToggleShell(const ZELK_CarController* car) {
    auto* shell = car ? car->Host().FindBelow<ZELK_BodyShellToggle>(engine::Inactive::Include) : nullptr;
    // The search takes in inactive objects, but a toggle that is itself off is left alone.
    if (shell && shell->ActiveAndEnabled()) shell->ToggleShell();
}

// Gives nothing when the module is absent, which differs from "off". Owner is a separate parameter
// because a pointer to an inherited field has the type of the base class that declares it. The
// default for wanted suits bool fields; other types pass the value that counts as on.
template <class Module, class Owner, class Value>
std::optional<bool> Is(const Module* module, Value Owner::*field, Value wanted = true) {
    return module ? std::optional(module->*field == wanted) : std::nullopt;
}

}

void ZELK_UI_DashboardButton::OnEnable() {
    ZELK_Events::OnVehicleChanged.Add(*this, &ZELK_UI_DashboardButton::ZELK_SceneManager_OnVehicleChanged);
    // Vehicle changes aren't heard while disabled, so the image is caught up here.
    CheckImage();
}

void ZELK_UI_DashboardButton::OnDisable() {
    ZELK_Events::OnVehicleChanged.Remove(*this, &ZELK_UI_DashboardButton::ZELK_SceneManager_OnVehicleChanged);
}

void ZELK_UI_DashboardButton::OnPointerClick(engine::PointerEvent&) {
    // A Button that isn't interactable blocks the click; an object without a Button accepts it.
    if (const auto* button = Host().Get<engine::Button>(); button && !button->interactable) return;
    // The action comes first so that the image is set from the state after it.
    Perform();
    CheckImage();
}

void ZELK_UI_DashboardButton::Perform() const {
    // There is no default label, so compilers that check switches over enums can point out a type
    // added later but not handled here.
    switch (buttonType) {
        case Type::StartEngine: return Inputs::StartEngine();
        case Type::StopEngine: return Inputs::StopEngine();
        case Type::ABS: return Inputs::ABS();
        case Type::ESP: return Inputs::ESP();
        case Type::TCS: return Inputs::TCS();
        case Type::Headlights: return Inputs::LowBeamHeadlights();
        case Type::LeftIndicator: return Inputs::IndicatorLeftlights();
        case Type::RightIndicator: return Inputs::IndicatorRightlights();
        case Type::HazardLights: return Inputs::Indicatorlights();
        case Type::GearUp: return Inputs::GearShiftUp();
        case Type::GearDown: return Inputs::GearShiftDown();
        case Type::ChangeCamera: return Inputs::ChangeCamera();
        case Type::SH:
        case Type::SteeringHelper: return Inputs::SteeringHelper();
        case Type::TractionHelper: return Inputs::TractionHelper();
        case Type::AngularDragHelper: return Inputs::AngularDragHelper();
        case Type::AutomaticGear_D: return Inputs::AutomaticGear(Gear::D);
        case Type::AutomaticGear_N: return Inputs::AutomaticGear(Gear::N);
        case Type::AutomaticGear_R: return Inputs::AutomaticGear(Gear::R);
        case Type::AutomaticGear_P: return Inputs::AutomaticGear(Gear::P);
        // Both types ask for the automatic gearbox, but only GearToggleAutomatic has a state in
        // StateOf.
        case Type::GearToggle:
        case Type::GearToggleAutomatic: return Inputs::ToggleGear(Transmission::Automatic);
        case Type::GearToggleDNRP: return Inputs::ToggleGear(Transmission::Automatic_DNRP);
        case Type::GearToggleManual: return Inputs::ToggleGear(Transmission::Manual);
        case Type::Options: return Inputs::Options();
        // This case and the next act on the vehicle directly instead of going through the input
        // manager, so they have to cope with a null vehicle.
        case Type::TrailAttachDetach: return DetachTrailer(ZELKSceneManager().activePlayerVehicle.get());
        case Type::MechanicalRigVisibility: return ToggleShell(ZELKSceneManager().activePlayerVehicle.get());
        case Type::Low:
        case Type::Med:
        case Type::High:
        case Type::TurnHelper: return;
    }
}

void ZELK_UI_DashboardButton::CheckImage() {
    ZELK_CarController* car = imageOn ? ZELKSceneManager().activePlayerVehicle.get() : nullptr;
    // Without an image, a vehicle or a known state the image keeps what it last showed; it isn't
    // switched off.
    if (const std::optional<bool> on = car ? StateOf(*car) : std::nullopt) imageOn->SetActive(*on);
}

std::optional<bool> ZELK_UI_DashboardButton::StateOf(ZELK_CarController& car) const {
    switch (buttonType) {
        case Type::ABS: return Is(car.Stability(), &ZELK_Stability::ABS);
        case Type::ESP: return Is(car.Stability(), &ZELK_Stability::ESP);
        case Type::TCS: return Is(car.Stability(), &ZELK_Stability::TCS);
        case Type::SH:
        case Type::SteeringHelper: return Is(car.Stability(), &ZELK_Stability::steeringHelper);
        case Type::TractionHelper: return Is(car.Stability(), &ZELK_Stability::tractionHelper);
        case Type::AngularDragHelper: return Is(car.Stability(), &ZELK_Stability::angularDragHelper);
        case Type::Headlights: return Is(car.Lights(), &ZELK_Lights::lowBeamHeadlights);
        // The three gearbox types compare one field with their own value: in Manual,
        // GearToggleManual is on and the other two are off.
        case Type::GearToggleAutomatic: return Is(car.Gearbox(), &ZELK_Gearbox::transmissionType, Transmission::Automatic);
        case Type::GearToggleDNRP: return Is(car.Gearbox(), &ZELK_Gearbox::transmissionType, Transmission::Automatic_DNRP);
        case Type::GearToggleManual: return Is(car.Gearbox(), &ZELK_Gearbox::transmissionType, Transmission::Manual);
        // On means that a trailer is attached. A vehicle without a coupling gives nothing rather
        // than false.
        case Type::TrailAttachDetach:
            if (const ZELK_TrailerAttacher* coupling = car.Addon(&ZELK_OtherAddons::TrailAttacher))
                return static_cast<bool>(coupling->attachedTrailer);
            return {};
        // Types such as the gear shifts, indicators and engine buttons report no state, so
        // CheckImage leaves their images alone.
        default: return {};
    }
}
