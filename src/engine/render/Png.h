#pragma once

#include <cstddef>
#include <memory>
#include <span>

namespace engine {

class Texture;

std::shared_ptr<Texture> TextureFromPng(std::span<const std::byte> file);  // null: it is no picture

}
