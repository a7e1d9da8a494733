#include "engine/core/Allocations.h"

#include <malloc.h>

#include <atomic>
#include <cstdlib>
#include <new>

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
    if (askedBeforeFrame >= 0) askedInLastFrame = askedByThisThread - askedBeforeFrame;
    askedBeforeFrame = askedByThisThread;
}

}

#ifdef ZELK_COUNT_ALLOCATIONS

bool engine::Allocations::Counted() { return true; }

namespace {

void* Count(void* memory, std::size_t size) {
    if (!memory) return nullptr;
    engine::askedByThisThread += static_cast<std::int64_t>(size);
    engine::inUse.fetch_add(static_cast<std::int64_t>(malloc_usable_size(memory)), std::memory_order_relaxed);
    return memory;
}

void* Acquire(std::size_t size) { return Count(std::malloc(size), size); }

void* Acquire(std::size_t size, std::align_val_t alignment) {
    const auto step = static_cast<std::size_t>(alignment);
    return Count(std::aligned_alloc(step, (size + step - 1) / step * step), size);
}

void* OrThrow(void* memory) { return memory ? memory : throw std::bad_alloc(); }

void Release(void* memory) {
    engine::inUse.fetch_sub(static_cast<std::int64_t>(malloc_usable_size(memory)), std::memory_order_relaxed);
    std::free(memory);
}

}

// Every form, since a sanitizer brings its own for each that is left out. It still sees all memory, through malloc and free;
// a hook of its own would also count what drivers ask of malloc, and the builds would disagree.
void* operator new(std::size_t size) { return OrThrow(Acquire(size)); }
void* operator new[](std::size_t size) { return OrThrow(Acquire(size)); }
void* operator new(std::size_t size, std::align_val_t alignment) { return OrThrow(Acquire(size, alignment)); }
void* operator new[](std::size_t size, std::align_val_t alignment) { return OrThrow(Acquire(size, alignment)); }
void* operator new(std::size_t size, const std::nothrow_t&) noexcept { return Acquire(size); }
void* operator new[](std::size_t size, const std::nothrow_t&) noexcept { return Acquire(size); }
void* operator new(std::size_t size, std::align_val_t alignment, const std::nothrow_t&) noexcept { return Acquire(size, alignment); }
void* operator new[](std::size_t size, std::align_val_t alignment, const std::nothrow_t&) noexcept { return Acquire(size, alignment); }

void operator delete(void* memory) noexcept { Release(memory); }
void operator delete[](void* memory) noexcept { Release(memory); }
void operator delete(void* memory, std::size_t) noexcept { Release(memory); }
void operator delete[](void* memory, std::size_t) noexcept { Release(memory); }
void operator delete(void* memory, std::align_val_t) noexcept { Release(memory); }
void operator delete[](void* memory, std::align_val_t) noexcept { Release(memory); }
void operator delete(void* memory, std::size_t, std::align_val_t) noexcept { Release(memory); }
void operator delete[](void* memory, std::size_t, std::align_val_t) noexcept { Release(memory); }
void operator delete(void* memory, const std::nothrow_t&) noexcept { Release(memory); }
void operator delete[](void* memory, const std::nothrow_t&) noexcept { Release(memory); }
void operator delete(void* memory, std::align_val_t, const std::nothrow_t&) noexcept { Release(memory); }
void operator delete[](void* memory, std::align_val_t, const std::nothrow_t&) noexcept { Release(memory); }

#else

bool engine::Allocations::Counted() { return false; }

#endif
