#pragma once

// What a binding may be given when the player chooses a new control for it.

#include <string>
#include <string_view>

namespace engine {
class InputAction;
struct InputBinding;
}

namespace ZELK_BindingRules {

// "<Keyboard>" for a binding of a key: the new control must be on such a device. Empty: any.
std::string DevicePathOf(const engine::InputAction& action, int binding);

// The player pressed a control of any gamepad; a binding for one make of gamepad stays with that make.
std::string PreserveDevicePath(const std::string& path, std::string_view devicePath);

bool IsGamepadStickDirection(const engine::InputBinding& binding);

// Who uses the control already, in words for the player. Empty: nobody.
std::string FindBindingConflict(const engine::InputAction& action, int binding, const std::string& path);

}
