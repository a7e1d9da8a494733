/*
 * Turns the player's devices or touch controls into one shared ZELK_Inputs record per frame and
 * raises a static event for each button press. OnEnable finds the action maps, attaches handlers
 * built from the tables below and then switches the actions on; OnDisable undoes this. Axes are
 * polled in OnFrame, while buttons arrive through callbacks between which only hShifterGear is
 * remembered. Menus, text fields and layout editing silence the driving keys. While another record
 * overrides the player's, no device writes into it.
 */
#include "input/ZELK_InputManager.h"

#include <string>

#include "engine/core/AtStart.h"
#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "engine/input/InputActions.h"
#include "engine/input/InputDevice.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/Menu.h"
#include "input/ZELK_InputActions.h"
#include "input/touch/ZELK_MobileInputs.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"
#include "ui/ZELK_UIManager.h"
#include "vehicle/settings/ZELK_Settings.h"

using engine::ActionChange;
using engine::InputAction;
using engine::InputDevice;

namespace {

using Manager = ZELK_InputManager;

// The events are static and outlive any one manager, so their handlers have to be cleared
// separately.
const engine::AtStart reset{&Manager::ResetEvents};

// Ties an action to the field it fills, so that ReadDevices needs one loop for all the plain axes.
struct Axis {
    std::string_view action;
    float ZELK_Inputs::*value;
};
constexpr Axis kAxes[] = {
    {Manager::ACTION_THROTTLE, &ZELK_Inputs::throttleInput}, {Manager::ACTION_BRAKE, &ZELK_Inputs::brakeInput},
    {Manager::ACTION_STEER, &ZELK_Inputs::steerInput},       {Manager::ACTION_HANDBRAKE, &ZELK_Inputs::handbrakeInput},
    {Manager::ACTION_NOS, &ZELK_Inputs::nosInput},           {Manager::ACTION_CLUTCH, &ZELK_Inputs::clutchInput},
};

// Raises its event on the press alone; the map's name is needed because the buttons are spread
// over three maps.
struct Button {
    std::string_view map, action;
    void (*press)();
};
constexpr Button kButtons[] = {
    {Manager::DRIVING_MAP_NAME, Manager::ACTION_START_ENGINE, Manager::StartEngine},
    {Manager::DRIVING_MAP_NAME, Manager::ACTION_LOW_BEAM, Manager::LowBeamHeadlights},
    {Manager::DRIVING_MAP_NAME, Manager::ACTION_HIGH_BEAM, Manager::HighBeamHeadlights},
    {Manager::DRIVING_MAP_NAME, Manager::ACTION_INDICATOR_RIGHT, Manager::IndicatorRightlights},
    {Manager::DRIVING_MAP_NAME, Manager::ACTION_INDICATOR_LEFT, Manager::IndicatorLeftlights},
    {Manager::DRIVING_MAP_NAME, Manager::ACTION_INDICATORS, Manager::Indicatorlights},
    {Manager::DRIVING_MAP_NAME, Manager::ACTION_GEAR_SHIFT_UP, Manager::GearShiftUp},
    {Manager::DRIVING_MAP_NAME, Manager::ACTION_GEAR_SHIFT_DOWN, Manager::GearShiftDown},
    {Manager::DRIVING_MAP_NAME, Manager::ACTION_TRAIL_DETACH, Manager::TrailDetach},
    {Manager::CAMERA_MAP_NAME, Manager::ACTION_CHANGE_CAMERA, Manager::ChangeCamera},
    {Manager::REPLAY_MAP_NAME, Manager::ACTION_RECORD, Manager::Record},
    {Manager::REPLAY_MAP_NAME, Manager::ACTION_REPLAY, Manager::Replay},
    {Manager::REPLAY_MAP_NAME, Manager::ACTION_FEATURE_LAB, Manager::FeatureLab},
};

// Unlike Button, this reports both edges: true on the press, false on the release.
struct HeldButton {
    std::string_view action;
    void (*change)(bool held);
};
constexpr HeldButton kCameraHeldButtons[] = {
    {Manager::ACTION_LOOK_BACK, Manager::LookBackCamera},
    {Manager::ACTION_ORBIT_CAMERA_HOLD, Manager::HoldOrbitCamera},
};

struct Gate {
    std::string_view action;
    int gear;
};
// Gears count from zero, so Gear_3 stands for 2 and reverse is -1. Neutral is missing because it
// has an event of its own.
constexpr Gate kGates[] = {
    {Manager::ACTION_1ST_GEAR, 0}, {Manager::ACTION_2ND_GEAR, 1}, {Manager::ACTION_3RD_GEAR, 2}, {Manager::ACTION_4TH_GEAR, 3},
    {Manager::ACTION_5TH_GEAR, 4}, {Manager::ACTION_6TH_GEAR, 5}, {Manager::ACTION_R_GEAR, -1},
};

// The lever of a wheel's shifter stays in its gate. Keys and pad buttons are let go at once.
bool IsShifterGate(const engine::InputControl* control) {
    // A control without a device counts as a shifter; no control at all counts as a key.
    return control && (!control->device || control->device->DeviceKind() == InputDevice::Kind::Other);
}

}

bool ZELK_InputManager::IsTypingInInputField() { return engine::CanvasInput::Typing(); }

bool ZELK_InputManager::DrivingKeysSilent() {
    const ZELK_UIManager* canvas = ZELK_UIManager::Instance();
    return IsTypingInInputField() || engine::Menu::Top() || (canvas && canvas->IsMenuOpen()) || ZELK_UI_MobileLayoutManager::IsAnyEditing;
}

// A second manager, as from a newly loaded scene, removes itself; the first one keeps its whole
// root object alive across scenes.
void ZELK_InputManager::OnCreate() {
    if (&Instance() != this) engine::World::Destroy(this);
    else engine::World::KeepAcrossScenes(Host().Root());
}

void ZELK_InputManager::OnEnable() {
    // A duplicate must not listen too, or one press would raise its event twice. Its actions stay
    // null, so its OnDisable cannot switch off the shared ones.
    if (&Instance() != this) return;
    // Must come first: the handlers are looked up in the actions and compared with drivingMap.
    FindActions();
    if (!actions) return;
    ListenToButtons();
    actions->SetEnabled(true);
}

void ZELK_InputManager::OnDisable() {
    if (actions) actions->SetEnabled(false);
    // Destroying the listener detaches the handlers, so enabling again does not double them.
    listener->reset();
}

void ZELK_InputManager::FindActions() {
    const auto asset = ZELK_InputActions::Instance();
    if (!asset) return engine::Log::Warning("ZELK_InputActions.Instance is null. Input system will not be initialized.");
    if (!asset->inputActions) return engine::Log::Warning("InputActions asset is null in ZELK_InputActions.Instance");
    actions = asset->inputActions;

    // A missing map is only logged and stays null; the other maps go on working.
    const auto find = [this](std::string_view name) {
        engine::InputMap* map = actions->FindMap(name);
        if (!map) engine::Log::Error("Could not find action map: " + std::string(name));
        return map;
    };
    drivingMap = find(DRIVING_MAP_NAME);
    cameraMap = find(CAMERA_MAP_NAME);
    // Called just for its error message; ListenToButtons looks this map up again by name.
    find(REPLAY_MAP_NAME);
}

// A release always counts, a press only while its key is not meant for something else.
void ZELK_InputManager::ListenToButtons() {
    *listener = std::make_unique<Listener>();
    const auto listen = [this](std::string_view mapName, std::string_view name, auto press, auto release) {
        engine::InputMap* map = actions->FindMap(mapName);
        InputAction* action = map ? map->Find(name) : nullptr;
        if (!action) return;
        // Camera buttons, Record and Feature Lab therefore still work under an open menu and stop
        // only while text is being typed.
        const bool silentInMenus = map == drivingMap || name == ACTION_REPLAY;  // a replay would begin below the menu
        // The test runs at the moment of the press, not when the handler is attached.
        action->pressed.Add(**listener, [press, silentInMenus](const ActionChange& change) {
            if (silentInMenus ? !DrivingKeysSilent() : !IsTypingInInputField()) press(change.control);
        });
        // Not filtered, because a look-back begun before a menu opened would otherwise never end.
        action->released.Add(**listener, [release](const ActionChange& change) { release(change.control); });
    };
    const auto nothing = [](auto) {};

    for (const Button& button : kButtons)
        listen(
            button.map, button.action, [press = button.press](auto) { press(); }, nothing);
    for (const HeldButton& button : kCameraHeldButtons)
        listen(
            CAMERA_MAP_NAME, button.action, [change = button.change](auto) { change(true); },
            [change = button.change](auto) { change(false); });
    for (const Gate& gate : kGates)
        listen(
            DRIVING_MAP_NAME, gate.action, [this, gear = gate.gear](auto control) { EngageGate(gear, control); },
            [this, gear = gate.gear](auto control) { LeaveGate(gear, control); });
    listen(
        DRIVING_MAP_NAME, ACTION_N_GEAR,
        [this](auto) {
            // Forgetting the gate first means that a later release of the old gate no longer
            // matches and raises no second neutral.
            hShifterGear = kNoGate;
            GearShiftToN();
        },
        nothing);
}

// A shifter in third stores 2 and raises 2. A key for third raises 2 as well but stores kNoGate,
// so letting the key go leaves the car in gear.
void ZELK_InputManager::EngageGate(int gear, const engine::InputControl* control) {
    hShifterGear = IsShifterGate(control) ? gear : kNoGate;
    OnGearShiftedTo.Raise(gear);
}

void ZELK_InputManager::LeaveGate(int gear, const engine::InputControl* control) {
    // If the lever's press in third (2) arrives before its release from second (1), the release
    // finds 2 stored and is ignored; otherwise the car would drop out of third.
    if (hShifterGear != gear || !IsShifterGate(control)) return;
    hShifterGear = kNoGate;
    GearShiftToN();
}

void ZELK_InputManager::OnFrame() {
    // An overriding record is neither read into nor silenced by menus.
    if (overrideInputs) return;

    if (ZELKSettings().mobileControllerEnabled) ReadTouchControls();
    else ReadDevices();

    // Zeroes every field but the look input, so a camera can still turn. It assigns through the
    // handle, because others hold the same record.
    if (DrivingKeysSilent()) *inputs = {.mouseInput = inputs->mouseInput};
}

void ZELK_InputManager::ReadDevices() {
    if (!drivingMap || !cameraMap) return;

    // A missing or disabled action is skipped, and its field keeps the last value.
    for (const Axis& axis : kAxes)
        if (const InputAction* action = drivingMap->Find(axis.action); action && action->Enabled())
            inputs.get()->*axis.value = action->Value();

    if (const InputAction* look = cameraMap->Find(ACTION_MOUSE_INPUT); look && look->Enabled()) {
        inputs->mouseInput = look->Vector();
        const engine::InputControl* control = look->ActiveControl();
        // With no active control the input passes for a pointer's; a gamepad stick or a control
        // without a device does not.
        orbitInputIsPointer = !control || (control->device && control->device->DeviceKind() == InputDevice::Kind::Pointer);
    }
}

// Copies the touch values as they are; clutchInput and mouseInput keep what they held. Without
// touch controls the record stays unchanged.
void ZELK_InputManager::ReadTouchControls() {
    const ZELK_MobileInputs* touch = ZELK_MobileInputs::Instance();
    if (!touch) return;
    inputs->throttleInput = touch->throttleInput;
    inputs->brakeInput = touch->brakeInput;
    inputs->steerInput = touch->steerInput;
    inputs->handbrakeInput = touch->ebrakeInput;
    inputs->nosInput = touch->nosInput;
}

// Swaps the handle, not the contents: whoever kept the earlier record goes on seeing that one.
// Null is refused and changes nothing, since OnFrame writes through the handle unchecked.
void ZELK_InputManager::OverrideInputs(engine::Shared<ZELK_Inputs> record) {
    if (!record) return engine::Log::Warning("Cannot override inputs with null value");
    inputs = record;
    overrideInputs = true;
}

// The record stays the caller's; from now on the devices write into it.
void ZELK_InputManager::DisableOverrideInputs() { overrideInputs = false; }

void ZELK_InputManager::OnPause(bool paused) {
    if (!actions) return;
    if (!paused) return actions->SetEnabled(true);
    // The record belongs to the caller during an override, so a pause must not clear it.
    if (overrideInputs) return;
    actions->SetEnabled(false);
    // Otherwise a throttle held when the pause began would stay pressed in the record.
    inputs->Clear();
}
