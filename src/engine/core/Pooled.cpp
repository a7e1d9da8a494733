#include "engine/core/Pooled.h"

#include <cassert>
#include <memory_resource>
#include <thread>

namespace engine {

namespace {

std::pmr::memory_resource& Memory() {
    [[maybe_unused]] static const std::thread::id owner = std::this_thread::get_id();
    assert(std::this_thread::get_id() == owner);
#ifdef ZELK_SANITIZE
    return *std::pmr::new_delete_resource();  // it tells when one is used after its end
#else
    static auto& pool = *new std::pmr::unsynchronized_pool_resource;  // never destroyed, since objects may outlive everything static
    return pool;
#endif
}

}

void* Pooled::operator new(std::size_t size) { return Memory().allocate(size); }
void Pooled::operator delete(void* memory, std::size_t size) { Memory().deallocate(memory, size); }

}
