/*
 * Declares the function that paints the program's icon into a texture.
 */
#pragma once

#include <memory>

namespace engine {
class Texture;
}

namespace content {

std::shared_ptr<engine::Texture> DrawProgramIcon();

}
