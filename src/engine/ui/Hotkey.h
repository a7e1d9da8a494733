#pragma once

#include <string>

#include "engine/render/Registered.h"

namespace engine {

// Lets a key or a button of the gamepad press, release and click its object like a pointer, while that is active and
// no Menu covers it. An object may have several.
class Hotkey : public Registered<Hotkey> {
public:
    std::string key, pad;  // "escape", "buttonEast"; empty: none
};

}
