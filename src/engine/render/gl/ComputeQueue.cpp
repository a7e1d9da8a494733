#include "engine/render/gl/ComputeQueue.h"

#include <epoxy/gl.h>

#include <algorithm>

#include "engine/render/ComputeBuffer.h"

namespace engine {

namespace {

struct SetUniform {
    int place;

    void operator()(int value) const { glUniform1i(place, value); }
    void operator()(float value) const { glUniform1f(place, value); }
    void operator()(const Vector4& value) const { glUniform4fv(place, 1, &value.x); }
    void operator()(const Matrix4& value) const { glUniformMatrix4fv(place, 1, false, &value[0][0]); }
};

}

void ComputeQueue::Add(unsigned program, int groups) {
    kernels.push_back({program, groups, 0, DebugGroup::Innermost(), uniforms.size(), blocks.size()});
}

// The kernel comes after all that use the buffer already.
void ComputeQueue::Bind(int slot, ComputeBuffer& buffer) {
    Kernel& kernel = kernels.back();
    blocks.push_back({slot, *buffer.buffer});
    if (buffer.run == run && buffer.user != kernels.size()) kernel.stage = std::max(kernel.stage, kernels[buffer.user - 1].stage + 1);
    buffer.run = run;
    buffer.user = kernels.size();
}

void ComputeQueue::Finish() {
    if (kernels.empty()) return;
    const int last = std::ranges::max(kernels, {}, &Kernel::stage).stage;
    kernels.push_back({.firstUniform = uniforms.size(), .firstBlock = blocks.size()});
    for (int stage = 0; stage <= last; ++stage) {
        for (std::size_t i = 0; i + 1 < kernels.size(); ++i)
            if (kernels[i].stage == stage) Run(kernels[i], kernels[i + 1]);
        glMemoryBarrier(GL_SHADER_STORAGE_BARRIER_BIT | GL_VERTEX_ATTRIB_ARRAY_BARRIER_BIT | GL_BUFFER_UPDATE_BARRIER_BIT);
    }
    kernels.clear();
    uniforms.clear();
    blocks.clear();
    ++run;
}

void ComputeQueue::Run(const Kernel& kernel, const Kernel& next) const {
    if (showsNames) glPushDebugGroupKHR(GL_DEBUG_SOURCE_APPLICATION_KHR, 0, -1, kernel.name);
    glUseProgram(kernel.program);
    for (std::size_t i = kernel.firstUniform; i < next.firstUniform; ++i) std::visit(SetUniform{uniforms[i].place}, uniforms[i].value);
    for (std::size_t i = kernel.firstBlock; i < next.firstBlock; ++i)
        glBindBufferBase(GL_SHADER_STORAGE_BUFFER, blocks[i].slot, blocks[i].buffer);
    glDispatchCompute(kernel.groups, 1, 1);
    if (showsNames) glPopDebugGroupKHR();
}

}
