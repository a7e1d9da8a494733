#pragma once

#include <memory>

namespace engine {
class Texture;
}

namespace content {

// What the touch controls look like. All but the wheel are white, for whoever shows them to colour.
struct TouchIcons {
    using Picture = std::shared_ptr<engine::Texture>;

    Picture disc, ring;
    Picture left, right, throttle, brake, handbrake;  // signs in a ring
    Picture wheel;

    static const TouchIcons& Drawn();  // once, at the first call
};

}
