#pragma once

#include <string_view>

namespace engine {

// Whether a JSON text from outside is small and flat enough to be parsed. Copying and writing a tree are recursive, so deep nesting
// would overflow the stack.
bool WithinJsonLimits(std::string_view text);

}
