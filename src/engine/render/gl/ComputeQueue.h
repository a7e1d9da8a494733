#pragma once

#include <cstddef>
#include <vector>

#include "engine/render/ComputeShader.h"

namespace engine {

// Kernels that wait for the graphics device. They run in stages: those of one stage share no buffer, so one barrier serves them all.
class ComputeQueue {
public:
    ComputeQueue() { ++run; }
    void Add(unsigned program, int groups);
    void Set(int place, const ComputeShader::Number& value) { uniforms.push_back({place, value}); }  // these two for the last added
    void Bind(int slot, ComputeBuffer& buffer);
    void Finish();

    bool showsNames = false;  // of kernels, in profilers: the device can

private:
    struct Kernel {
        unsigned program;
        int groups, stage;
        const char* name;
        std::size_t firstUniform, firstBlock;
    };
    struct Uniform {
        int place;
        ComputeShader::Number value;
    };
    struct Block {
        int slot;
        unsigned buffer;
    };

    void Run(const Kernel& kernel, const Kernel& next) const;

    inline static int run = 0;  // number of the next one, over all devices
    std::vector<Kernel> kernels;
    std::vector<Uniform> uniforms;
    std::vector<Block> blocks;
};

}
