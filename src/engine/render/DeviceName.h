#pragma once

#include <utility>

namespace engine {

// One thing on the graphics device. It may be let go on any thread: the painter deletes it later, on the main thread.
// A device that was opened anew knows nothing of older ones.
class DeviceName {
public:
    enum class Kind { Buffer, VertexArray, Texture, Renderbuffer, Framebuffer, Program };

    DeviceName() = default;
    DeviceName(Kind kind, unsigned name);
    DeviceName(DeviceName&& other) noexcept { *this = std::move(other); }
    DeviceName& operator=(DeviceName&& other) noexcept;
    ~DeviceName();

    unsigned operator*() const { return name; }
    explicit operator bool() const;             // made, and its device is still open

private:
    Kind kind = Kind::Buffer;
    unsigned name = 0;
    int device = 0;
};

}
