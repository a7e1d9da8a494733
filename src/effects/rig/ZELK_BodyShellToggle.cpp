/*
 * Switches the visuals of a vehicle body off and on again. A key press on the player's vehicle or
 * a call of SetShellHidden leads to HideShell, which gathers the roots to keep, disables the other
 * enabled meshes and skins, and remembers them. ShowShell enables exactly those remembered, and
 * disabling the component goes the same way.
 */
#include "effects/rig/ZELK_BodyShellToggle.h"

#include <algorithm>
#include <utility>

#include "effects/rig/ZELK_MechanicalVisualRig.h"
#include "engine/input/Input.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/SkinVisual.h"
#include "input/ZELK_InputManager.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// Roots may be null, as for a wheel without a model, and are passed over.
bool IsKept(const SceneObject& object, const std::vector<const SceneObject*>& keptRoots) {
    return std::ranges::any_of(keptRoots, [&](const SceneObject* root) { return root && object.Inside(*root); });
}

}

void ZELK_BodyShellToggle::OnCreate() { carController = Host().FindAbove<ZELK_CarController>(); }

void ZELK_BodyShellToggle::OnFrame() {
    if (IsPlayerVehicle() && KeyPressed()) ToggleShell();
}

bool ZELK_BodyShellToggle::KeyPressed() const {
    return !toggleKey.empty() && !ZELK_InputManager::IsTypingInInputField() && Input::PressedNow(toggleKey);
}

bool ZELK_BodyShellToggle::IsPlayerVehicle() const {
    // Without the first test, a missing car would equal a missing player vehicle.
    return carController && carController == ZELK_SceneManager::Instance().activePlayerVehicle;
}

void ZELK_BodyShellToggle::SetShellHidden(bool hide) {
    // Asking for the present state changes nothing, so a second hide can't add to the list and
    // OnDisable may call this at any time.
    if (std::exchange(shellHidden, hide) == hide) return;
    if (hide) HideShell();
    else ShowShell();
}

std::vector<const SceneObject*> ZELK_BodyShellToggle::KeptRoots() const {
    std::vector<const SceneObject*> roots;
    Host().Each<ZELK_WheelCollider>([&](ZELK_WheelCollider& wheel) { roots.push_back(wheel.wheelModel.get()); }, Inactive::Include);
    Host().Each<ZELK_MechanicalVisualRig>([&](ZELK_MechanicalVisualRig& rig) { roots.push_back(rig.visualRoot.get()); }, Inactive::Include);
    for (const Ref<SceneObject>& part : keepVisible) roots.push_back(part.get());
    return roots;
}

void ZELK_BodyShellToggle::HideShell() {
    const std::vector<const SceneObject*> keptRoots = KeptRoots();
    const auto hide = [&](Visual& visual) {
        // A visual that is already off isn't remembered, or ShowShell would turn on something that
        // was off before the shell was hidden.
        if (!visual.Enabled() || IsKept(visual.Host(), keptRoots)) return;
        visual.SetEnabled(false);
        hiddenRenderers.push_back(&visual);
    };
    Host().Each<MeshVisual>(hide, Inactive::Include);
    Host().Each<SkinVisual>(hide, Inactive::Include);
}

void ZELK_BodyShellToggle::ShowShell() {
    for (const Ref<Visual>& visual : hiddenRenderers)
        if (visual) visual->SetEnabled(true);
    // The next hide starts with an empty list and searches the vehicle anew.
    hiddenRenderers.clear();
}
