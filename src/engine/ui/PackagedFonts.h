#pragma once

#include <cstddef>
#include <span>

namespace engine {

std::span<const std::byte> PackagedFont(bool bold);  // a TrueType file

}
