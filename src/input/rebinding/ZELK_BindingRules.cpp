/*
 * Decides which control a binding may take and whether another binding uses it already. Before a
 * rebind, DevicePathOf tells which device to ask for; afterwards PreserveDevicePath fits the
 * chosen path to that device, and FindBindingConflict compares it with the bindings of all maps.
 * Two paths clash when their texts are equal or when the controls they find overlap. Nothing here
 * changes a binding.
 */
#include "input/rebinding/ZELK_BindingRules.h"

#include <vector>

#include "engine/core/Strings.h"
#include "engine/input/Input.h"
#include "engine/input/InputActions.h"

using engine::Input;
using engine::InputAction;
using engine::InputBinding;
using engine::InputControl;
using engine::SameIgnoringCase;

namespace ZELK_BindingRules {

namespace {

using Kind = InputBinding::Kind;
using Controls = std::vector<const InputControl*>;

// Ranges are half open: bits 0 to 7 and a control starting at bit 8 do not meet. This means
// something only within one device.
bool BitsMeet(const InputControl& a, const InputControl& b) {
    return a.firstBit < b.firstBit + b.bitCount && b.firstBit < a.firstBit + a.bitCount;
}

const InputControl* StickOf(const InputControl& part) { return part.parent && part.parent->layout == "Stick" ? part.parent : nullptr; }

// Whether using one of them uses the other, too.
bool ControlsOverlap(const InputControl& a, const InputControl& b) {
    if (&a == &b) return true;
    if (a.device != b.device) return false;
    // On a keyboard shared bits alone decide.
    if (a.device->DeviceKind() == engine::InputDevice::Kind::Keyboard) return BitsMeet(a, b);
    const InputControl* const stickOfA = StickOf(a);
    const InputControl* const stickOfB = StickOf(b);
    if (stickOfA == &b || stickOfB == &a) return true;
    // Opposite directions can be cut from the same axis bits without being the same input, so up
    // and down do not clash, while up and the y axis do.
    return stickOfA && stickOfA == stickOfB && a.synthetic != b.synthetic && BitsMeet(a, b);
}

// An empty list meets nothing, so a path that finds no controls can clash only by equal text.
bool AnyOverlap(const Controls& some, const Controls& others) {
    for (const InputControl* a : some)
        for (const InputControl* b : others)
            if (ControlsOverlap(*a, *b)) return true;
    return false;
}

// "<Gamepad>/buttonSouth" gives "Gamepad"; a path without a leading bracket gives nothing.
std::string_view DeviceLayoutOf(std::string_view path) {
    return path.starts_with('<') ? path.substr(1, path.find('>') - 1) : std::string_view();
}

}

std::string DevicePathOf(const InputAction& action, int index) {
    const auto bindings = action.Bindings();
    std::string_view path = bindings[index].path;
    if (path.empty() && bindings[index].kind == Kind::Part) {
        // A part of a composite that is bound to nothing takes the devices of the other parts.
        int sister = index;
        while (sister > 0 && bindings[sister - 1].kind == Kind::Part) --sister;
        // Starts at the composite's first part and takes the first bound one of the same groups,
        // so a keyboard part is not given a gamepad.
        for (; path.empty() && sister < std::ssize(bindings) && bindings[sister].kind == Kind::Part; ++sister)
            if (bindings[sister].groups == bindings[index].groups) path = bindings[sister].path;
    }
    if (path.starts_with('/')) path.remove_prefix(1);
    const std::size_t end = path.find('/');
    return path.starts_with('<') && end != path.npos ? std::string(path.substr(0, end)) : std::string();
}

std::string PreserveDevicePath(const std::string& path, std::string_view devicePath) {
    const std::size_t end = path.find('/');
    if (devicePath.empty() || !path.starts_with('<') || end == path.npos) return path;
    // With "<MyPad>" based on Gamepad, "<Gamepad>/buttonSouth" becomes "<MyPad>/buttonSouth"; an
    // unrelated device leaves the path alone.
    const bool narrower = Input::BasedOn(DeviceLayoutOf(devicePath), DeviceLayoutOf(path));
    return narrower ? std::string(devicePath) + path.substr(end) : path;
}

bool IsGamepadStickDirection(const InputBinding& binding) {
    const std::string path = engine::Lower(binding.path);
    // The layout test rules out whole axes such as leftStick/x, which lie under the same prefix.
    return binding.kind == Kind::Part && (path.starts_with("<gamepad>/leftstick/") || path.starts_with("<gamepad>/rightstick/")) &&
           Input::LayoutOf(path) == "Button";
}

std::string FindBindingConflict(const InputAction& action, int index, const std::string& path) {
    const InputBinding& target = action.Bindings()[index];
    Controls wanted, used;
    Input::FindControls(path, wanted);

    for (const auto& map : action.Map().Owner().Maps()) {
        for (const auto& other : map->Actions()) {
            for (const InputBinding& binding : other->Bindings()) {
                const std::string& current = binding.EffectivePath();
                const bool head = binding.kind == Kind::AxisHead || binding.kind == Kind::VectorHead;
                // Heads of composites have no control of their own; their parts are compared
                // instead.
                if (&binding == &target || head || current.empty()) continue;

                const bool same = SameIgnoringCase(current, path);
                const bool bothDefaults = SameIgnoringCase(target.path, path) && SameIgnoringCase(binding.path, path);
                // Only other actions are excused; the same control twice within one action is
                // still a conflict.
                if (other.get() != &action && same && bothDefaults) continue;  // the actions share it from the start

                used.clear();
                // Equal texts need no search for controls.
                if (!same) Input::FindControls(current, used);
                if (!same && !AnyOverlap(wanted, used)) continue;
                const bool namedPart = binding.kind == Kind::Part && !binding.name.empty();
                // The first clash found ends the search, and a named part is added in brackets.
                return "Input already used by " + other->title + (namedPart ? " (" + binding.name + ")" : "") + ".";
            }
        }
    }
    return {};
}

}
