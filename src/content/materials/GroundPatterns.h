#pragma once

#include <memory>

namespace engine {
class Texture;
}

// Tiles of ground and leaves, computed once: working them out for each pixel would keep a phone busy. Those of ground hold fine detail,
// read at a scale of metres, and patches in alpha, read at one of many metres.
namespace content::GroundPatterns {

const std::shared_ptr<engine::Texture>& Asphalt();  // red: the brightness of its stones; green, blue: how they tilt the surface
const std::shared_ptr<engine::Texture>& Meadow();   // red: the brightness of blades; green: clumps, as large as the patches
const std::shared_ptr<engine::Texture>& Leaves();   // red: their brightness; green, blue: their tilt; alpha: how far out they hang

}
