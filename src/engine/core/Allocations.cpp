#include "engine/core/Allocations.h"

#include <link.h>
#include <malloc.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <memory_resource>
#include <new>
#include <span>
#include <utility>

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

// Where the program, or one of its libraries, lies in memory
struct Module {
    std::uintptr_t begin = 0, end = 0;

    bool Holds(const void* place) const {
        const auto address = reinterpret_cast<std::uintptr_t>(place);
        return begin <= address && address < end;
    }
};

Module ModuleAt(const void* place) {
    std::pair<const void*, Module> search{place, {}};
    const auto visit = [](dl_phdr_info* info, std::size_t, void* data) {
        Module module{UINTPTR_MAX, 0};
        for (const auto& part : std::span(info->dlpi_phdr, info->dlpi_phnum)) {
            if (part.p_type != PT_LOAD) continue;
            module.begin = std::min(module.begin, info->dlpi_addr + part.p_vaddr);
            module.end = std::max(module.end, info->dlpi_addr + part.p_vaddr + part.p_memsz);
        }
        auto& [place, found] = *static_cast<decltype(search)*>(data);
        if (module.Holds(place)) found = module;
        return 0;
    };
    dl_iterate_phdr(visit, &search);
    return search.second;
}

// All libraries end up here. What the C++ library asks, for its pools and paths, is ours; the others ask for themselves.
bool AsksForUs(const void* caller) {
    static const Module program = ModuleAt(&engine::inUse), cppLibrary = ModuleAt(std::pmr::new_delete_resource());
    return program.Holds(caller) || cppLibrary.Holds(caller);
}

void* Count(void* memory, std::size_t size, const void* caller) {
    if (!memory) return nullptr;
    if (AsksForUs(caller)) engine::askedByThisThread += static_cast<std::int64_t>(size);
    engine::inUse.fetch_add(static_cast<std::int64_t>(malloc_usable_size(memory)), std::memory_order_relaxed);
    return memory;
}

// A default argument belongs to the operator that calls this, so its caller is whoever asks.
void* Acquire(std::size_t size, const void* caller = __builtin_return_address(0)) { return Count(std::malloc(size), size, caller); }

void* Acquire(std::size_t size, std::align_val_t alignment, const void* caller = __builtin_return_address(0)) {
    const auto step = static_cast<std::size_t>(alignment);
    return Count(std::aligned_alloc(step, (size + step - 1) / step * step), size, caller);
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
