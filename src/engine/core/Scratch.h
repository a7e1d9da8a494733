#pragma once

#include <cassert>
#include <cstddef>
#include <span>
#include <vector>

namespace engine {

// A list on a stack allocator, for the length of one call and without allocations once warm: the lists of nested calls lie behind each other.
// Fill it before anything is called that might need one, too.
template <class T>
class Scratch {
public:
    Scratch() : first(memory.size()) {}
    ~Scratch() { memory.resize(first); }
    Scratch(const Scratch&) = delete;

    void Add(const T& item) {
        assert(first + count == memory.size());  // no later list is open
        memory.push_back(item);
        ++count;
    }
    std::size_t Size() const { return count; }
    T operator[](std::size_t index) const {
        assert(index < count);
        return memory[first + index];
    }
    std::span<T> Items() { return {memory.data() + first, count}; }  // until the next call that may need a list

private:
    inline static std::vector<T> memory;
    std::size_t first, count = 0;
};

}
