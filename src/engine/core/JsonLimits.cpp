#include "engine/core/JsonLimits.h"

#include <cstddef>

namespace engine {

bool WithinJsonLimits(std::string_view text) {
    constexpr std::size_t kMaxSize = std::size_t{256} << 20;  // bytes
    constexpr int kMaxDepth = 64;                             // of arrays and objects
    if (text.size() > kMaxSize) return false;

    int depth = 0;
    bool quoted = false;
    for (std::size_t i = 0; i < text.size() && depth <= kMaxDepth; ++i) {
        const char c = text[i];
        if (c == '"') quoted = !quoted;
        else if (quoted) i += c == '\\';
        else depth += (c == '[' || c == '{') - (c == ']' || c == '}');
    }
    return depth <= kMaxDepth;
}

}
