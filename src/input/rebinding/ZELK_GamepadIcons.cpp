/*
 * Replaces the text of gamepad bindings with pictures in the rows of the controls list. While
 * enabled it listens to every row it found, and each update brings the device's layout and the
 * control's path, from which a picture set and a picture are chosen. Where no picture fits, the
 * row's text stays visible.
 */
#include "input/rebinding/ZELK_GamepadIcons.h"

#include "engine/core/SceneObject.h"
#include "engine/input/Input.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"
#include "input/rebinding/ZELK_UI_RebindInput.h"

// Compares the whole path, case included, so "dpad" and "dpad/up" are different entries. Null
// means there is no picture, either because the path is unknown or because its field is empty.
ZELK_GamepadIcons::GamepadIcons::Picture ZELK_GamepadIcons::GamepadIcons::GetSprite(std::string_view controlPath) const {
    struct Entry {
        std::string_view path;
        Picture GamepadIcons::*picture;
    };
    static constexpr Entry kPictures[] = {
        {"buttonSouth", &GamepadIcons::buttonSouth},
        {"buttonNorth", &GamepadIcons::buttonNorth},
        {"buttonEast", &GamepadIcons::buttonEast},
        {"buttonWest", &GamepadIcons::buttonWest},
        {"start", &GamepadIcons::startButton},
        {"select", &GamepadIcons::selectButton},
        {"leftTrigger", &GamepadIcons::leftTrigger},
        {"rightTrigger", &GamepadIcons::rightTrigger},
        {"leftShoulder", &GamepadIcons::leftShoulder},
        {"rightShoulder", &GamepadIcons::rightShoulder},
        {"dpad", &GamepadIcons::dpad},
        {"dpad/up", &GamepadIcons::dpadUp},
        {"dpad/down", &GamepadIcons::dpadDown},
        {"dpad/left", &GamepadIcons::dpadLeft},
        {"dpad/right", &GamepadIcons::dpadRight},
        {"leftStick", &GamepadIcons::leftStick},
        {"rightStick", &GamepadIcons::rightStick},
        {"leftStickPress", &GamepadIcons::leftStickPress},
        {"rightStickPress", &GamepadIcons::rightStickPress},
    };
    for (const Entry& entry : kPictures)
        if (entry.path == controlPath) return this->*entry.picture;
    return nullptr;
}

void ZELK_GamepadIcons::OnEnable() {
    Host().Each<ZELK_UI_RebindInput>([this](ZELK_UI_RebindInput& row) {
        row.updateBindingUIEvent.Add(*this, &ZELK_GamepadIcons::OnUpdateBindingDisplay);
        // The row may have shown its binding before anyone listened, so it is asked to report
        // again.
        row.UpdateBindingDisplay();
    });
}

// Includes inactive rows, since one may have been hidden after it was subscribed.
void ZELK_GamepadIcons::OnDisable() {
    Host().Each<ZELK_UI_RebindInput>(
        [this](ZELK_UI_RebindInput& row) { row.updateBindingUIEvent.Remove(*this, &ZELK_GamepadIcons::OnUpdateBindingDisplay); },
        engine::Inactive::Include);
}

void ZELK_GamepadIcons::OnUpdateBindingDisplay(ZELK_UI_RebindInput& row, const std::string&, const std::string& deviceLayoutName,
                                               const std::string& controlPath) {
    if (!row.bindingText) return;
    engine::SceneObject& text = row.bindingText->Host();
    // The icon is found by name beside the text, so both need the same parent; without an image
    // the row keeps its text.
    engine::SceneObject* icon = text.Parent() ? text.Parent()->FindChild("ActionBindingIcon") : nullptr;
    engine::Image* image = icon ? icon->Get<engine::Image>() : nullptr;
    if (!image) return;

    GamepadIcons::Picture picture;
    // The narrower layout is tested first, because such a pad is a Gamepad too and would get the
    // other set.
    if (engine::Input::BasedOn(deviceLayoutName, "DualSenseGamepadHID")) picture = ps4.GetSprite(controlPath);
    else if (engine::Input::BasedOn(deviceLayoutName, "Gamepad")) picture = xbox.GetSprite(controlPath);

    // Text and icon exclude each other, and both are set each time because a rebind can switch
    // either way.
    text.SetActive(!picture);
    icon->SetActive(picture != nullptr);
    if (picture) image->texture = picture;
}
