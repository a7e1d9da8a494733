#pragma once

#include <memory>

namespace engine {
class InputActions;
}

// The asset that holds the player's actions and their bindings.
class ZELK_InputActions {
public:
    std::shared_ptr<engine::InputActions> inputActions;

    static std::shared_ptr<ZELK_InputActions> Instance();  // the asset "ZELK_InputActions", or null
};
