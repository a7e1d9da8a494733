#pragma once

#include <memory>
#include <string_view>

namespace engine {
class Texture;
}

namespace content {

std::shared_ptr<engine::Texture> CardPicture(std::string_view sceneName);  // null: it has none

}
