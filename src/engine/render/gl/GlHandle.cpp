#include "engine/render/gl/GlHandle.h"

#include <epoxy/gl.h>

#include <atomic>
#include <mutex>
#include <vector>

namespace engine {

namespace {

std::atomic<int> openDevice = 0;  // 0: none

struct Bin {
    std::mutex mutex;
    std::vector<std::pair<GlHandle::Kind, unsigned>> names;
};

// Never destroyed: meshes that live until the end of the program let go of their buffers after everything else.
Bin& TheBin() {
    static Bin& bin = *new Bin;
    return bin;
}

}

GlHandle::GlHandle(Kind kind) : kind(kind), device(openDevice) {
    switch (kind) {
        case Kind::Buffer: glGenBuffers(1, &name); break;
        case Kind::VertexArray: glGenVertexArrays(1, &name); break;
        case Kind::Texture: glGenTextures(1, &name); break;
        case Kind::Renderbuffer: glGenRenderbuffers(1, &name); break;
        case Kind::Framebuffer: glGenFramebuffers(1, &name); break;
        case Kind::Program: name = glCreateProgram(); break;
    }
}

GlHandle& GlHandle::operator=(GlHandle&& other) noexcept {
    std::swap(kind, other.kind);
    std::swap(name, other.name);
    std::swap(device, other.device);
    return *this;
}

GlHandle::~GlHandle() {
    if (!*this) return;
    const std::lock_guard lock(TheBin().mutex);
    TheBin().names.emplace_back(kind, name);
}

GlHandle::operator bool() const { return name != 0 && device == openDevice; }

int GlHandle::DeviceOpened() {
    static int devices = 0;
    return openDevice = ++devices;
}

void GlHandle::DeviceClosed() {
    openDevice = 0;
    const std::lock_guard lock(TheBin().mutex);
    TheBin().names.clear();
}

void GlHandle::DeleteAllLetGo() {
    const std::lock_guard lock(TheBin().mutex);
    for (const auto& [kind, name] : TheBin().names) switch (kind) {
            case Kind::Buffer: glDeleteBuffers(1, &name); break;
            case Kind::VertexArray: glDeleteVertexArrays(1, &name); break;
            case Kind::Texture: glDeleteTextures(1, &name); break;
            case Kind::Renderbuffer: glDeleteRenderbuffers(1, &name); break;
            case Kind::Framebuffer: glDeleteFramebuffers(1, &name); break;
            case Kind::Program: glDeleteProgram(name); break;
        }
    TheBin().names.clear();
}

}
