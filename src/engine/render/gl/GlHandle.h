#pragma once

#include <utility>

namespace engine {

// Owns one OpenGL object. It may be released on any thread: the object is deleted later, on the main thread.
// Handles made before the device was opened anew read as empty.
class GlHandle {
public:
    enum class Kind { Buffer, VertexArray, Texture, Renderbuffer, Framebuffer, Program };

    GlHandle() = default;
    explicit GlHandle(Kind kind);  // makes it
    GlHandle(GlHandle&& other) noexcept { *this = std::move(other); }
    GlHandle& operator=(GlHandle&& other) noexcept;
    ~GlHandle();

    unsigned operator*() const { return name; }
    explicit operator bool() const;  // made, and its device is still open

    static int DeviceOpened();   // returns its number; what is made from now on belongs to it
    static void DeviceClosed();  // and all its objects are gone
    static void DeleteAllLetGo();

private:
    Kind kind = Kind::Buffer;
    unsigned name = 0;
    int device = 0;
};

}
