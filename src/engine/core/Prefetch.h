#pragma once

#include <cstddef>

namespace engine {

// Has the processor fetch what will be read soon, without waiting for it. Returns the pointer.
template <class T>
const T* Prefetch(const T* object, std::size_t bytes = sizeof(T)) {
    constexpr std::size_t kCacheLine = 64;  // bytes
    for (std::size_t offset = 0; offset < bytes; offset += kCacheLine) __builtin_prefetch(reinterpret_cast<const char*>(object) + offset);
    return object;
}

}
