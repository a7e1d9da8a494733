/*
 * Builds the default bindings for keyboard, mouse and gamepad and stores them in one asset, as
 * three maps. Each map is written as short lists of controls and key pairs, which MapBuilder
 * expands into bindings, with a device group taken from the path and an id made from the names of
 * map, action and label. Renaming any of these three therefore cuts saved rebinds off from their
 * binding, while a new path or another order does not.
 */
#include "content/settings/InputContent.h"

#include <cinttypes>
#include <cstdio>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>

#include "engine/core/Assets.h"
#include "engine/input/InputActions.h"
#include "input/ZELK_InputActions.h"

using engine::InputBinding;

namespace {

// Saved rebinds know a binding by its id. The label makes it, so it stays when others are added or a default changes.
struct Control {
    // A label must be unique within its action, among controls and axes together, or two bindings
    // would share an id.
    std::string_view label, path;
    float scale = 1;
};

// Two keys that act as one signed input. The positive one comes first: for steering that is D,
// then A.
struct Axis {
    std::string_view label, positive, negative;  // paths
};
// Only the name of a part comes from here. The ids use the fixed words "positive" and "negative",
// so this wording can change without harm to saved rebinds.
struct Ends {
    std::string_view positive = "Up", negative = "Down";  // as players are told
};

// A GUID.
std::string IdOf(const std::string& label) {
    // The second start value is the first with its 32-bit halves swapped, so one label gives two
    // different hashes, 128 bits together. Another start value would change every id.
    std::uint64_t halves[] = {0xcbf29ce484222325, 0x84222325cbf29ce4};
    // The cast to unsigned char gives the same id whether char is signed or not on a platform. The
    // product is meant to wrap at 64 bits.
    for (std::uint64_t& half : halves)
        for (const char c : label) half = (half ^ static_cast<unsigned char>(c)) * 0x100000001b3;  // FNV-1a
    // Room for 32 hex digits and the closing zero. The padding keeps leading zeros, so an id has
    // the same length for every label.
    char digits[33];
    std::snprintf(digits, sizeof digits, "%016" PRIx64 "%016" PRIx64, halves[0], halves[1]);
    return digits;
}

class MapBuilder {
public:
    MapBuilder(engine::InputActions& actions, std::string name) : map(actions.AddMap(std::move(name))) {}

    engine::InputAction& Add(const std::string& action, std::initializer_list<Control> controls, std::initializer_list<Axis> axes = {},
                             Ends ends = {}) {
        std::vector<InputBinding> bindings;
        using Kind = InputBinding::Kind;
        // The reference is good only until the next call, which may move the vector's elements, so
        // a caller sets its one field at once. A path that does not begin with "<Gamepad>" counts
        // as keyboard and mouse, and so does the empty path of an axis head.
        const auto bind = [&](const std::string& label, std::string_view path, Kind kind = Kind::Control) -> InputBinding& {
            return bindings.emplace_back(InputBinding{.id = IdOf(map.Name() + "/" + action + "/" + label),
                                                      .path = std::string(path),
                                                      .groups = path.starts_with("<Gamepad>") ? "Gamepad" : "Keyboard&Mouse",
                                                      .kind = kind});
        };
        for (const Control& control : controls) bind(std::string(control.label), control.path).scale = control.scale;
        for (const Axis& axis : axes) {
            const std::string label(axis.label);
            // An axis becomes three bindings in a row. For "keys1" of the steering their ids come
            // from "Vehicle/Steering/keys1" and the same with "/negative" and "/positive". Nothing
            // set here ties a part to its head but its place behind it, so keep the three
            // together.
            bind(label, "", Kind::AxisHead);
            bind(label + "/negative", axis.negative, Kind::Part).name = ends.negative;
            bind(label + "/positive", axis.positive, Kind::Part).name = ends.positive;
        }
        return map.Add(action, std::move(bindings));
    }

private:
    // Belongs to the actions given to the constructor. Each builder is done before the next map is
    // added.
    engine::InputMap& map;
};

void BuildVehicleMap(engine::InputActions& actions) {
    MapBuilder map(actions, "Vehicle");

    map.Add("Throttle", {{"key1", "<Keyboard>/w"}, {"key2", "<Keyboard>/upArrow"}, {"pad", "<Gamepad>/rightTrigger"}});
    map.Add("Brake", {{"key1", "<Keyboard>/s"}, {"key2", "<Keyboard>/downArrow"}, {"pad", "<Gamepad>/leftTrigger"}});
    map.Add("Steering", {{"pad", "<Gamepad>/leftStick/x"}},
            {{"keys1", "<Keyboard>/d", "<Keyboard>/a"}, {"keys2", "<Keyboard>/rightArrow", "<Keyboard>/leftArrow"}}, {"Right", "Left"});
    map.Add("Handbrake", {{"key1", "<Keyboard>/space"}, {"pad", "<Gamepad>/buttonSouth"}});
    // A title leaves the ids alone: they are still made from "NOS".
    map.Add("NOS", {{"key1", "<Keyboard>/leftShift"}, {"pad", "<Gamepad>/buttonEast"}}).title = "Nitrous";
    map.Add("Clutch", {{"key1", "<Keyboard>/leftCtrl"}});

    map.Add("Start/Stop Engine", {{"key1", "<Keyboard>/i"}});
    map.Add("Trail Detach", {{"key1", "<Keyboard>/t"}}).title = "Drop the Trailer";
    map.Add("Low Beam Lights", {{"key1", "<Keyboard>/l"}, {"pad", "<Gamepad>/dpad/up"}});
    map.Add("High Beam Lights", {{"key1", "<Keyboard>/k"}});
    map.Add("Indicator Left", {{"key1", "<Keyboard>/q"}, {"pad", "<Gamepad>/dpad/left"}});
    map.Add("Indicator Right", {{"key1", "<Keyboard>/e"}, {"pad", "<Gamepad>/dpad/right"}});
    map.Add("Indicator Hazard", {{"key1", "<Keyboard>/z"}, {"pad", "<Gamepad>/dpad/down"}});

    map.Add("Gear Shift Up", {{"key1", "<Keyboard>/r"}, {"pad", "<Gamepad>/rightShoulder"}});
    map.Add("Gear Shift Down", {{"key1", "<Keyboard>/f"}, {"pad", "<Gamepad>/leftShoulder"}});
    map.Add("Gear_N", {{"key1", "<Keyboard>/0"}}).title = "Neutral";
    map.Add("Gear_R", {{"key1", "<Keyboard>/9"}}).title = "Reverse Gear";
    // For '3' this makes "Gear_3" on key 3 with the title "Gear 3". The path is a view of a
    // temporary string, which lives until the statement ends; Add has copied it by then.
    for (const char gear : {'1', '2', '3', '4', '5', '6'})
        map.Add(std::string("Gear_") + gear, {{"key1", std::string("<Keyboard>/") + gear}}).title = std::string("Gear ") + gear;

    map.Add("Winch Attach", {{"key1", "<Keyboard>/g"}});
    map.Add("Winch Detach", {{"key1", "<Keyboard>/h"}});
    // The list of bindings offers the first pair: that which card and buttons name, and which every laptop has.
    map.Add("Recovery Boom", {}, {{"keys2", "<Keyboard>/period", "<Keyboard>/comma"}, {"keys1", "<Keyboard>/home", "<Keyboard>/end"}});
    // Place and label are independent: "keys2" can stand first in the list and still keep its id.
    map.Add("Recovery Rear Lift", {}, {{"keys2", "<Keyboard>/m", "<Keyboard>/n"}, {"keys1", "<Keyboard>/pageUp", "<Keyboard>/pageDown"}});
    map.Add("Recovery Cable", {}, {{"keys2", "<Keyboard>/j", "<Keyboard>/u"}, {"keys1", "<Keyboard>/insert", "<Keyboard>/delete"}},
            {"Out", "In"});
    // The rig is worked on the handbrake, with the left stick: the right one turns the camera.
    map.Add("Recovery Equipment Modifier", {{"pad", "<Gamepad>/buttonSouth"}});
    // Shares its button with NOS, as the modifier does with the handbrake and the horizontal stick
    // with the steering. The map does not keep them apart; whoever reads the actions has to.
    map.Add("Recovery Winch Button", {{"pad", "<Gamepad>/buttonEast"}});
    map.Add("Recovery Stick Vertical", {{"pad", "<Gamepad>/leftStick/y"}});
    map.Add("Recovery Stick Horizontal", {{"pad", "<Gamepad>/leftStick/x"}});
}

void BuildCameraMap(engine::InputActions& actions) {
    // Applied to the mouse alone: 100 pixels become 15 degrees. The stick keeps a scale of 1, so
    // the two controls feed this action in different measures.
    constexpr float kDegreesPerPixel = 0.15f;
    MapBuilder map(actions, "Camera");
    map.Add("MouseInput", {{"mouse", "<Mouse>/delta", kDegreesPerPixel}, {"pad", "<Gamepad>/rightStick"}}).title = "Look Around";
    map.Add("Change Camera", {{"key1", "<Keyboard>/c"}, {"pad", "<Gamepad>/buttonNorth"}});
    map.Add("Look Back", {{"key1", "<Keyboard>/b"}, {"pad", "<Gamepad>/rightStickPress"}});
    map.Add("Hold", {{"mouse", "<Mouse>/rightButton"}});
}

// The map's name is part of each id, so moving an action from here to another map loses its saved
// rebinds even if its key stays.
void BuildOptionalMap(engine::InputActions& actions) {
    MapBuilder map(actions, "Optional");
    map.Add("Record", {{"key1", "<Keyboard>/o"}});
    map.Add("Replay", {{"key1", "<Keyboard>/p"}, {"pad", "<Gamepad>/buttonWest"}});
    map.Add("Feature Lab", {{"key1", "<Keyboard>/f1"}});
}

}

void content::AddInputActions() {
    engine::Assets::Add<ZELK_InputActions>("ZELK_InputActions", [](ZELK_InputActions& asset) {
        // Has to exist before the three calls below, which fill it by reference.
        asset.inputActions = std::make_shared<engine::InputActions>();
        BuildVehicleMap(*asset.inputActions);
        BuildCameraMap(*asset.inputActions);
        BuildOptionalMap(*asset.inputActions);
    });
}
