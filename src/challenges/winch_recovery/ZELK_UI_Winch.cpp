/*
 * Turns four touch controls into calls on the winch of the vehicle that the player drives now.
 * Each late frame follows the active vehicle, shows or hides the controls, and allows either
 * attaching or detaching, by whether there is a load. Spooling comes by press events instead, and
 * a change of vehicle, an unusable winch, lost focus, a pause or disabling ends it through
 * ResetSpool.
 */
#include "challenges/winch_recovery/ZELK_UI_Winch.h"

#include "challenges/winch_recovery/IZELK_Winch.h"
#include "engine/ui/Button.h"
#include "input/touch/ZELK_UIController.h"
#include "ui/Widgets.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

void ZELK_UI_Winch::OnCreate() {
    if (attach) attach->clicked.Add(*this, &ZELK_UI_Winch::Attach);
    if (detach) detach->clicked.Add(*this, &ZELK_UI_Winch::Detach);
    for (ZELK_UIController* button : {payout.get(), reel.get()})
        if (button) button->PressChanged.Add(*this, &ZELK_UI_Winch::UpdateSpool);
}

IZELK_Winch* ZELK_UI_Winch::Winch() const { return vehicle ? vehicle->Host().Get<IZELK_Winch>() : nullptr; }

bool ZELK_UI_Winch::IsUsable() const {
    // Null, or a winch that is no Component, gives null here. A winch found also proves that
    // vehicle is set, so the tests below may use it.
    const auto* winch = dynamic_cast<const Component*>(Winch());
    return winch && winch->ActiveAndEnabled() && vehicle->ActiveAndEnabled() && vehicle->IsControllableByPlayer() && IsPlayerFreeToWinch();
}

void ZELK_UI_Winch::OnLateFrame() {
    if (ZELK_CarController* const driven = ZELKSceneManager().activePlayerVehicle.get(); driven != vehicle.get()) {
        // Must come before the new vehicle is stored: ResetSpool reaches only the winch of the
        // stored one.
        ResetSpool();
        vehicle = driven;
    }
    const bool usable = IsUsable();
    widgets::Show(controls, usable);
    if (!usable) return ResetSpool();
    widgets::Allow(attach, !Winch()->HasWinchLoad());
    widgets::Allow(detach, Winch()->HasWinchLoad());
}

void ZELK_UI_Winch::Attach() {
    if (IZELK_Winch* winch = Winch()) winch->TryAttachWinchLoad();
}

void ZELK_UI_Winch::Detach() {
    if (IZELK_Winch* winch = Winch()) winch->DetachWinchLoad();
}

void ZELK_UI_Winch::UpdateSpool() {
    // Payout alone gives 1, reel alone -1, both or neither 0.
    if (widgets::Seen(controls) && Winch())
        Winch()->SetWinchSpool(static_cast<float>((payout && payout->isPressing) - (reel && reel->isPressing)));
}

void ZELK_UI_Winch::ResetSpool() {
    for (ZELK_UIController* button : {payout.get(), reel.get()})
        if (button) button->isPressing = false;
    if (IZELK_Winch* winch = Winch()) winch->SetWinchSpool(0);
}

void ZELK_UI_Winch::OnFocus(bool focused) {
    if (!focused) ResetSpool();
}

void ZELK_UI_Winch::OnPause(bool paused) {
    if (paused) ResetSpool();
}
