// How the player works the rig. Where an action is missing, fixed keys and buttons stand in.
#include <utility>

#include "camera/ZELK_PhotoMode.h"
#include "challenges/winch_recovery/WinchRecoveryEquipment.h"
#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "engine/input/InputActions.h"
#include "input/ZELK_InputActions.h"
#include "input/ZELK_InputManager.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"
#include "ui/ZELK_UIManager.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

bool IsPlayerFreeToWinch() {
    const ZELK_UIManager* const canvas = ZELK_SceneManager::Instance().activePlayerCanvas.get();
    // Each of these conditions alone takes the winch from the player. Without a canvas no menu
    // counts as open.
    return Time::scale > 0 && !ZELK_InputManager::IsTypingInInputField() && !ZELK_PhotoMode::IsActiveOrReplay() &&
           !ZELK_UI_MobileLayoutManager::IsAnyEditing && !(canvas && canvas->IsMenuOpen());
}

namespace QuorvanGames::Wendmoor::WinchRecovery {

namespace {

float Axis(const InputAction* action, std::string_view positive, std::string_view negative) {
    // An action that exists replaces the keys entirely. Without one, both keys held together
    // cancel out.
    return action ? action->Value() : Input::Value(positive) - Input::Value(negative);
}

bool Held(const InputAction* action, std::string_view button) { return action ? action->Held() : Input::Held(button); }
// Has no fixed button to fall back on: a missing action is simply not pressed.
bool PressedNow(const InputAction* action) { return action && action->PressedNow(); }

}

bool WinchRecoveryEquipment::CanUsePlayerControls() const {
    // The gate for input from devices and panel alike. The physics step asks again, because
    // control may be lost after the frame that read the input.
    return ActiveAndEnabled() && car && car->IsControllableByPlayer() &&
           ZELK_SceneManager::Instance().activePlayerVehicle.get() == car.get() && IsPlayerFreeToWinch();
}

void WinchRecoveryEquipment::ListenToActions() {
    const std::shared_ptr<ZELK_InputActions> asset = ZELK_InputActions::Instance();
    const InputMap* const map = asset && asset->inputActions ? asset->inputActions->FindMap("Vehicle") : nullptr;
    // All actions then stay null, and reading falls back to the fixed keys.
    if (!map) return;
    *actions = {.asset = asset->inputActions,
                .attach = map->Find("Winch Attach"),
                .detach = map->Find("Winch Detach"),
                .boom = map->Find("Recovery Boom"),
                .rearLift = map->Find("Recovery Rear Lift"),
                .cable = map->Find("Recovery Cable"),
                .modifier = map->Find("Recovery Equipment Modifier"),
                .winchButton = map->Find("Recovery Winch Button"),
                .stickVertical = map->Find("Recovery Stick Vertical"),
                .stickHorizontal = map->Find("Recovery Stick Horizontal")};
    if (actions->modifier) actions->modifier->pressed.Add(*this, &WinchRecoveryEquipment::OnModifierPressed);
    if (!actions->winchButton) return;
    actions->winchButton->pressed.Add(*this, &WinchRecoveryEquipment::OnWinchButtonPressed);
    actions->winchButton->released.Add(*this, &WinchRecoveryEquipment::OnWinchButtonReleased);
}

void WinchRecoveryEquipment::ForgetActions() {
    // The local copy still holds the asset while the handlers are removed, so the raw pointers
    // stay valid to the end.
    const Actions old = std::exchange(*actions, {});
    if (old.modifier) old.modifier->pressed.Remove(*this, &WinchRecoveryEquipment::OnModifierPressed);
    if (!old.winchButton) return;
    old.winchButton->pressed.Remove(*this, &WinchRecoveryEquipment::OnWinchButtonPressed);
    old.winchButton->released.Remove(*this, &WinchRecoveryEquipment::OnWinchButtonReleased);
}

void WinchRecoveryEquipment::OnFrame() {
    // Cleared before the check, so losing control stops the devices' input at once. The panel's
    // value is left alone: it holds until the panel sets another or Stop clears it.
    spoolInput = hydraulicDemand = 0;
    // A press begun before control was lost must not hook or unhook anything on its release.
    if (!CanUsePlayerControls() || !IsReady()) return hookPressTime.reset();
    const Command command = ReadInput();
    MoveHydraulics(command);
    spoolInput = command.spool;
    // Detaching wins if both are pressed in the same frame.
    if (PressedNow(actions->detach)) DetachLoad();
    else if (PressedNow(actions->attach)) TryAttachWinchLoad();
}

bool WinchRecoveryEquipment::ModifierHeld() const { return Held(actions->modifier, "<Gamepad>/select"); }

WinchRecoveryEquipment::Command WinchRecoveryEquipment::ReadInput() const {
    if (!ModifierHeld())
        return {.boom = Axis(actions->boom, "<Keyboard>/home", "<Keyboard>/end"),
                .lift = -Axis(actions->rearLift, "<Keyboard>/pageUp", "<Keyboard>/pageDown"),
                .spool = Axis(actions->cable, "<Keyboard>/insert", "<Keyboard>/delete")};

    const Vector2 stick = Input::Vector("<Gamepad>/rightStick");
    // With the modifier held one stick serves everything, and the winch button chooses what it
    // moves.
    const float vertical = actions->stickVertical ? actions->stickVertical->Value() : stick.y;
    // Boom and lift stay 0 here, so the stick never works the cable and the hydraulics together.
    if (Held(actions->winchButton, "<Gamepad>/start")) return {.spool = vertical};
    return {.boom = vertical, .lift = actions->stickHorizontal ? actions->stickHorizontal->Value() : stick.x};
}

void WinchRecoveryEquipment::OnWinchButtonPressed(const ActionChange& change) {
    // With the modifier held this button shifts the stick to the cable, so such a press is not
    // timed as a hook command.
    hookPressTime = !ModifierHeld() && CanUsePlayerControls() ? std::optional(change.time) : std::nullopt;
}

// An action is also released when it is disabled, with the finger still on the button.
void WinchRecoveryEquipment::OnWinchButtonReleased(const ActionChange& change) {
    // Taking the time out makes each press count once, even if this release is then ignored.
    const std::optional<double> pressedAt = std::exchange(hookPressTime, std::nullopt);
    if (!pressedAt || ModifierHeld() || !CanUsePlayerControls() || (change.control && change.control->held)) return;
    // Measured between the two events, not in frames: 0.3 s attaches, 0.6 s detaches, and exactly
    // 0.5 s detaches too.
    if (change.time - *pressedAt >= HookHoldSeconds) DetachLoad();
    else TryAttachWinchLoad();
}

}
