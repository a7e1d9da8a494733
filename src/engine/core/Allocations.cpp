#include "engine/core/Allocations.h"

#include <malloc.h>

#include <atomic>
#include <cstdlib>
#include <new>

#if defined(__SANITIZE_ADDRESS__)
#define ENGINE_COUNTS_ALLOCATIONS 0
#elif defined(__has_feature)
#define ENGINE_COUNTS_ALLOCATIONS !__has_feature(address_sanitizer)
#else
#define ENGINE_COUNTS_ALLOCATIONS 1
#endif

namespace engine {

namespace {

constinit thread_local std::int64_t askedByThisThread = 0;
constinit std::atomic<std::int64_t> inUse = 0;
std::int64_t askedBeforeFrame = -1, askedInLastFrame = -1;

}

std::int64_t Allocations::ThisThread() { return askedByThisThread; }
std::int64_t Allocations::LastFrame() { return askedInLastFrame; }
std::int64_t Allocations::InUse() { return inUse.load(std::memory_order_relaxed); }

void Allocations::BeginFrame() {
    if (!ENGINE_COUNTS_ALLOCATIONS) return;
    if (askedBeforeFrame >= 0) askedInLastFrame = askedByThisThread - askedBeforeFrame;
    askedBeforeFrame = askedByThisThread;
}

}

#if ENGINE_COUNTS_ALLOCATIONS

namespace {

void* Counted(void* memory, std::size_t size) {
    if (!memory) throw std::bad_alloc();
    engine::askedByThisThread += static_cast<std::int64_t>(size);
    engine::inUse.fetch_add(static_cast<std::int64_t>(malloc_usable_size(memory)), std::memory_order_relaxed);
    return memory;
}

void Release(void* memory) {
    engine::inUse.fetch_sub(static_cast<std::int64_t>(malloc_usable_size(memory)), std::memory_order_relaxed);
    std::free(memory);
}

}

// All other forms of new and delete end in these.
void* operator new(std::size_t size) { return Counted(std::malloc(size), size); }
void* operator new(std::size_t size, std::align_val_t alignment) {
    const auto step = static_cast<std::size_t>(alignment);
    return Counted(std::aligned_alloc(step, (size + step - 1) / step * step), size);
}
void operator delete(void* memory) noexcept { Release(memory); }
void operator delete(void* memory, std::align_val_t) noexcept { Release(memory); }
void operator delete(void* memory, std::size_t) noexcept { Release(memory); }
void operator delete(void* memory, std::size_t, std::align_val_t) noexcept { Release(memory); }

#endif
