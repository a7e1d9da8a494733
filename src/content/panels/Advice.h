// Words on the controls that no button shows, for the device at hand.
#pragma once

#include <string_view>

namespace engine {
class SceneObject;
}

namespace content {

struct Advice {
    std::string_view keys, gamepad, touch;  // with keys as in "Press {P}"

    std::string_view ForDeviceAtHand() const;  // holds until the next call
};

// A line below the top row of the screen, which asks in each frame what to say. It is gone while there is nothing.
void AddAdviceLine(engine::SceneObject& screen, Advice (*ask)());

}
