#pragma once

#include <utility>

namespace engine {

// One thing on the graphics device. It may be let go on any thread: it is deleted later, on the main thread.
// A device that was opened anew knows nothing of older ones.
class DeviceName {
public:
    enum class Kind { Buffer, VertexArray, Texture, Renderbuffer, Framebuffer, Program };

    DeviceName() = default;
    explicit DeviceName(Kind kind);             // makes it
    DeviceName(DeviceName&& other) noexcept { *this = std::move(other); }
    DeviceName& operator=(DeviceName&& other) noexcept;
    ~DeviceName();

    unsigned operator*() const { return name; }
    explicit operator bool() const;             // made, and its device is still open

    static int DeviceOpened();                  // returns its number; what is made from now on belongs to it
    static void DeviceClosed();                 // and all its things are gone
    static void DeleteAllLetGo();

private:
    Kind kind = Kind::Buffer;
    unsigned name = 0;
    int device = 0;
};

}
