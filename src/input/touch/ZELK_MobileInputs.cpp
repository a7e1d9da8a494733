/*
 * Decides in each frame whether the touch canvas is shown, and adds up its controls into one set
 * of driving inputs. OnFrame goes through the reasons to hide or freeze the canvas in order of
 * priority; only when none applies does it choose the visible controls and call Compose. Other
 * code reaches the component through Instance, which is filled by OnCreate, by OnEnable or by a
 * single search of the world.
 */
#include "input/touch/ZELK_MobileInputs.h"

#include "camera/ZELK_PhotoMode.h"
#include "engine/core/AtStart.h"
#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "engine/input/Input.h"
#include "engine/math/Scalar.h"
#include "input/touch/ZELK_UIController.h"
#include "input/touch/ZELK_UI_Joystick.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"
#include "input/touch/ZELK_UI_SteeringWheelController.h"
#include "ui/ZELK_UIManager.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/settings/ZELK_Settings.h"

using engine::Clamp;
using engine::Clamp01;
using MobileController = ZELK_Settings::MobileController;

namespace {

const engine::AtStart reset{&ZELK_MobileInputs::ResetInstance};

template <class Control>
void Show(const engine::Ref<Control>& control, bool shown) {
    if (Control* present = control.get()) present->Host().SetActive(shown);
}

template <class Control>
float InputOf(const engine::Ref<Control>& control) {
    // A missing control counts as 0, so Compose can add without checking each one.
    const Control* present = control.get();
    return present ? present->input : 0;
}

}

ZELK_MobileInputs* ZELK_MobileInputs::Instance() {
    // A failed search is not repeated before ResetInstance, but a component created later still
    // registers itself in OnCreate.
    if (!instance && !instanceSearched) {
        instanceSearched = true;
        instance = engine::World::Find<ZELK_MobileInputs>();
    }
    return instance.get();
}

void ZELK_MobileInputs::ResetInstance() {
    instance = nullptr;
    instanceSearched = false;
}

// The newest component takes over here, while OnEnable only fills an empty place.
void ZELK_MobileInputs::OnCreate() { instance = this; }

void ZELK_MobileInputs::OnEnable() {
    if (!instance) instance = this;
}

void ZELK_MobileInputs::OnDestroy() {
    // Destroying a component that is not the registered one must not unregister the one in use.
    if (instance == this) ResetInstance();
}

void ZELK_MobileInputs::OnFrame() {
    const ZELK_Settings& settings = ZELKSettings();
    engine::SceneObject* canvas = mobileCanvas.get();
    if (!canvas) {
        // The flag limits the warning to one per component; without it the log would get one in
        // every frame.
        if (settings.mobileControllerEnabled && !missingCanvasWarned) {
            missingCanvasWarned = true;
            engine::Log::Warning("ZELK: Mobile controller is enabled but no mobile canvas is assigned on '" + Host().name +
                                 "'. Add the ZELK UI Canvas to the scene (Tools > Quorvan Games > ZELK > Add to Scene > UI Canvas) so "
                                 "the touch controls appear.");
        }
        return;
    }

    // Editing the layout needs the controls in view, so it overrides an open menu and a missing
    // player vehicle, but not the setting that turns the touch controls off.
    const bool editing = ZELK_UI_MobileLayoutManager::IsAnyEditing;
    if (MenuOpen() && !editing) {
        canvas->SetActive(false);
        // A pedal held while the menu opens would otherwise keep its last value, since Compose
        // does not run.
        ClearInputs();
        return;
    }
    if (!settings.mobileControllerEnabled) return canvas->SetActive(false);
    // Comes after the menu and the setting, which therefore still hide the canvas in photo mode or
    // a replay.
    if (ZELK_PhotoMode::IsActiveOrReplay()) return;  // everything stays as it was
    if (!editing && ZELKSceneManager().disableUIWhenNoPlayerVehicle && !PlayerReady()) return canvas->SetActive(false);

    canvas->SetActive(true);
    ShowNitrousButton();
    ShowSteeringControls();
    Compose();
}

bool ZELK_MobileInputs::MenuOpen() const {
    // The manager is looked up on the same object; without one the menu counts as closed.
    const ZELK_UIManager* interface = Host().Get<ZELK_UIManager>();
    return interface && interface->IsMenuOpen();
}

bool ZELK_MobileInputs::PlayerReady() const {
    const ZELK_CarController* car = ZELKSceneManager().activePlayerVehicle.get();
    return car && car->canControl && car->ActiveAndEnabled();
}

void ZELK_MobileInputs::ShowNitrousButton() {
    ZELK_CarController* car = ZELKSceneManager().activePlayerVehicle.get();
    // Without a player vehicle the button keeps its present state.
    if (car) Show(nos, car->Addon(&ZELK_OtherAddons::Nos) != nullptr);
}

void ZELK_MobileInputs::ShowSteeringControls() {
    const MobileController kind = ZELKSettings().mobileController;
    // Exactly one kind matches, so the controls of the other kinds are hidden; with Gyro all four
    // are.
    Show(left, kind == MobileController::TouchScreen);
    Show(right, kind == MobileController::TouchScreen);
    Show(steeringWheel, kind == MobileController::SteeringWheel);
    Show(joystick, kind == MobileController::Joystick);
}

// Hidden controls rest at 0, so that all of them can be added up. Nitrous without throttle would be of no use.
void ZELK_MobileInputs::Compose() {
    const ZELK_UI_Joystick* stick = joystick.get();
    float steer = InputOf(steeringWheel) + (stick ? stick->inputHorizontal() : 0);
    // Needs both arrows. Right at 1 and left at 0.25 add 0.75, and both fully pressed cancel out.
    if (left && right) steer += InputOf(right) - InputOf(left);
    if (ZELKSettings().mobileController == MobileController::Gyro)
        if (engine::InputDevice* accelerometer = engine::Input::Device("Accelerometer")) {
            accelerometer->enabled = true;
            steer += engine::Input::Vector("<Accelerometer>/acceleration").x * ZELKSettings().gyroSensitivity;
        }

    // A throttle of 0.4 with nitrous at 1 adds up to 1.4 and is cut to 1.
    throttleInput = Clamp01(InputOf(throttle) + InputOf(nos));
    brakeInput = Clamp01(InputOf(brake));
    ebrakeInput = Clamp01(InputOf(ebrake));
    nosInput = Clamp01(InputOf(nos));
    steerInput = Clamp(steer, -1, 1);
}
