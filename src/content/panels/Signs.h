#pragma once

#include <memory>

namespace engine {
class Texture;
}

namespace content {

// clang-format off
enum class Sign {
    None,
    Plate, Disc, Ring,  // for backgrounds; themes swap the plate
    Menu, Close, Check, Up, Down, Left, Right, Plus, Minus, Play, Pause, Rewind, Save, Home, Retry,
    Photo, Film, Wrench, Display, Speaker, Gamepad, Gears, Shield, Person, Chart, Car,
    Headlight, TurnLeft, TurnRight, Hazard, Power, Hitch, Fuel, Bolt, Flame, Heat, Tyre,
    Count
};
// clang-format on

const std::shared_ptr<engine::Texture>& PictureOf(Sign sign);  // white; drawn when it is first asked for

}
