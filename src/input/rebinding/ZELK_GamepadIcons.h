#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_UI_RebindInput;

namespace engine {
class Texture;
}

// Shows pictures instead of names for the controls of a gamepad, in the rows below it.
class ZELK_GamepadIcons : public ZELK_GenericComponent {
public:
    struct GamepadIcons {
        using Picture = std::shared_ptr<engine::Texture>;

        Picture buttonSouth, buttonNorth, buttonEast, buttonWest, startButton, selectButton;
        Picture leftTrigger, rightTrigger, leftShoulder, rightShoulder;
        Picture dpad, dpadUp, dpadDown, dpadLeft, dpadRight;
        Picture leftStick, rightStick, leftStickPress, rightStickPress;

        Picture GetSprite(std::string_view controlPath) const;  // null: none for it
    };

    GamepadIcons xbox, ps4;

    void OnUpdateBindingDisplay(ZELK_UI_RebindInput& row, const std::string& displayString, const std::string& deviceLayoutName,
                                const std::string& controlPath);

    void OnEnable() override;
    void OnDisable() override;
};
