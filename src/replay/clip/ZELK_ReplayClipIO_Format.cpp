// The clip file. Little-endian and packed; Transfer lists its fields once, for writing and reading alike.
//
//     "ZELKRPLY" · version, 16 bits · the clip · in version 2: panel weights, no longer used · the offset of these last 64 bits
//
// A list is a 32-bit count and its items. A text is its length in bytes as an unsigned LEB128, and UTF-8.

#include <bit>
#include <cstring>
#include <stdexcept>

#include "engine/core/Strings.h"
#include "engine/ui/TextLayout.h"
#include "replay/clip/ZELK_ReplayClipIO.h"

using namespace engine;

// Numbers are copied byte for byte, so the machine's byte order has to be that of the file.
static_assert(std::endian::native == std::endian::little);

namespace {

constexpr int MAX_LEGACY_PANEL_COUNT = 256;

// Ignores const, because Transfer gets constant values when writing and mutable ones when reading.
template <class T, class Plain>
concept Is = std::is_same_v<std::remove_const_t<T>, Plain>;

template <class T>
concept Scalar = std::is_arithmetic_v<T> || std::is_enum_v<T>;

// The order of the fields here is the file format: moving, adding or removing one makes existing
// files unreadable. `io` is a Writer or a Reader, which comes back here for every member that is
// neither a scalar, a text nor a list.
template <class Stream, class T>
void Transfer(Stream& io, T& v) {
    if constexpr (Is<T, Vector3>) {
        io(v.x, v.y, v.z);
    } else if constexpr (Is<T, Quaternion>) {
        io(v.x, v.y, v.z, v.w);
    } else if constexpr (Is<T, ZELK_ReplayVehicleFrame>) {
        io(v.position, v.rotation, v.velocity, v.angularVelocity);
        io(v.throttleP, v.brakeP, v.steerP, v.handbrakeP, v.clutchP, v.nosP);
        io(v.throttleV, v.brakeV, v.steerV, v.handbrakeV, v.clutchV, v.gearInputV, v.fuelV, v.nosV);
        io(v.gear, v.gearState, v.engineRPM, v.turboPsi, v.flags);
    } else if constexpr (Is<T, ZELK_ReplayWheelFrame>) {
        io(v.rpm, v.forwardSlip, v.sidewaysSlip, v.temperature, v.flags);
    } else if constexpr (Is<T, ZELK_ReplayPropFrame>) {
        io(v.position, v.rotation, v.present);
    } else if constexpr (Is<T, ZELK_ReplayEvent>) {
        io(v.frame, v.slot, v.localPoint, v.localNormal, v.localImpulse, v.relativeVelocity, v.filterFlags, v.snapshotId);
    } else {
        // A type without a branch of its own stops the build here.
        static_assert(Is<T, ZELK_ReplayClip>);
        io(v.name, v.sceneName, v.createdUtcTicks, v.fixedDeltaTime, v.frameCount);
        io(v.vehicleNames, v.vehicleWheelCounts, v.vehicleFirstFrame, v.vehicleLastFrame, v.propPaths);
        io(v.vehicleFrames, v.wheelFrames, v.propFrames, v.events);
    }
}

// Hands its bytes to a sink, which keeps them or only counts them.
template <class Sink>
struct Writer {
    Sink sink;

    // The comma fold runs from left to right, so the values are written in the order of the
    // arguments.
    void operator()(const auto&... values) { (Put(values), ...); }

    template <class T>
    void Put(const T& value) {
        if constexpr (Scalar<T>) sink(&value, sizeof value);
        else Transfer(*this, value);
    }
    template <class T>
    void Put(const std::vector<T>& list) {
        Put(static_cast<std::int32_t>(list.size()));
        for (const T& item : list) Put(item);
    }
    // Seven bits of the length go into each byte, the lowest first, and the top bit says that more
    // follow. 300 is written as AC 02.
    void Put(const std::string& text) {
        std::size_t length = text.size();
        for (; length >= 0x80; length >>= 7) Put(static_cast<std::uint8_t>(length | 0x80));
        Put(static_cast<std::uint8_t>(length));
        sink(text.data(), text.size());
    }
};
template <class Sink>
Writer(Sink) -> Writer<Sink>;

// Runs the real Writer with a sink that counts, so the size cannot drift from what Encode writes.
template <class T>
std::size_t BytesOf(const T& value) {
    std::size_t bytes = 0;
    Writer{[&](const void*, std::size_t size) { bytes += size; }}(value);
    return bytes;
}

// Valid characters are copied unchanged and damaged ones become U+FFFD. That takes three bytes, so
// a text can come out longer than it was in the file; Validate later measures the result.
std::string ValidUtf8(std::string_view bytes) {
    std::string text;
    while (!bytes.empty()) {
        const std::string_view rest = bytes;
        const bool damaged = TakeCharacter(bytes) == U'\uFFFD';
        text += damaged ? "\uFFFD" : rest.substr(0, rest.size() - bytes.size());
    }
    return text;
}

// Holds every length against the bytes that are left, before it allocates.
struct Reader {
    // The bytes not yet read. Decode works out its position in the file from their number.
    std::string_view left;

    void operator()(auto&... values) { (Get(values), ...); }

    template <class T>
    T Take() {
        if (left.size() < sizeof(T)) throw std::runtime_error("the file ends too early");
        T value;
        // Packed fields may lie at any address, so the value is copied out instead of being read
        // through a cast pointer.
        std::memcpy(&value, left.data(), sizeof value);
        left.remove_prefix(sizeof value);
        return value;
    }
    // An empty item is the smallest one the file can hold: 1 byte for a text, 4 for a 32-bit
    // number. With 100 bytes left, a list of such numbers can have 25 items at most. Dividing
    // avoids the overflow that multiplying by a huge count could cause.
    template <class T>
    int TakeCount() {
        const auto count = Take<std::int32_t>();
        if (count < 0 || left.size() / BytesOf(T()) < static_cast<std::size_t>(count))
            throw std::runtime_error("array length " + ToText(count) + " does not fit the file");
        return count;
    }
    // Undoes the Writer's prefix: AC 02 gives 44 + (2 << 7) = 300. A fifth byte can reach the sign
    // bit, so the result may be negative, which the caller refuses.
    std::int32_t TakeLength() {
        std::uint32_t length = 0;
        for (int shift = 0; shift < 5 * 7; shift += 7) {
            const auto group = Take<std::uint8_t>();
            length |= (group & 0x7Fu) << shift;
            if (group < 0x80) return static_cast<std::int32_t>(length);
        }
        throw std::runtime_error("string length prefix is longer than 5 bytes");
    }

    template <class T>
    void Get(T& value) {
        // A bool holding a byte other than 0 or 1 would be undefined behaviour, so the byte is
        // compared instead of copied.
        if constexpr (std::is_same_v<T, bool>) value = Take<std::uint8_t>() != 0;
        else if constexpr (Scalar<T>) value = Take<T>();
        else Transfer(*this, value);
    }
    template <class T>
    void Get(std::vector<T>& list) {
        list.resize(TakeCount<T>());
        for (T& item : list) Get(item);
    }
    void Get(std::string& text) {
        const std::int32_t length = TakeLength();
        if (length < 0 || length > ZELK_ReplayClipIO::MaxStringBytes || length > std::ssize(left))
            throw std::runtime_error("string length " + ToText(length) + " is over the " + ToText(ZELK_ReplayClipIO::MaxStringBytes) +
                                     "-byte limit or past the end of the file");
        text = ValidUtf8(left.substr(0, length));
        // Advances by the length in the file, not by that of the repaired text, which can differ.
        left.remove_prefix(length);
    }

    // The numbers are thrown away but still have to be read, since the offset after them is
    // checked against the position reached.
    void SkipPanelWeights() {
        const int count = TakeCount<Vector3>();
        if (count > MAX_LEGACY_PANEL_COUNT) throw std::runtime_error("panel count exceeds " + ToText(MAX_LEGACY_PANEL_COUNT));
        for (int i = 0; i < 3 * count; ++i)
            if (!Finite(Take<float>())) throw std::runtime_error("non-finite legacy panel weight");
    }
};

}

// Measures first, then writes into a buffer of exactly that size. The offset equals the number of
// bytes before it: a clip of 1000 bytes gives 8 + 2 + 1000 = 1010, and a file of 1018.
std::string ZELK_ReplayClipIO::Encode(const ZELK_ReplayClip& clip) {
    const std::uint16_t version = ZELK_ReplayClip::WriteVersion;
    const auto trailer = static_cast<std::int64_t>(MAGIC.size() + sizeof version + BytesOf(clip));

    std::string bytes(MAGIC);
    bytes.resize(trailer + sizeof trailer);
    char* next = bytes.data() + MAGIC.size();
    // memcpy returns its destination, so adding the size moves `next` behind what was just
    // written.
    Writer{[&](const void* data, std::size_t size) { next = static_cast<char*>(std::memcpy(next, data, size)) + size; }}(version, clip,
                                                                                                                         trailer);
    return bytes;
}

// The header is judged before the body, so a foreign or newer file gets a message of its own. On a
// refusal or an exception `clip` may be partly filled.
std::string ZELK_ReplayClipIO::Decode(std::string_view bytes, ZELK_ReplayClip& clip) {
    if (bytes.size() < MAGIC.size() + sizeof(std::uint16_t)) return "is not an ZELK replay clip (the file is too short).";
    if (!bytes.starts_with(MAGIC)) return "is not an ZELK replay clip (unknown header).";

    Reader read{bytes.substr(MAGIC.size())};
    const int version = read.Take<std::uint16_t>();
    if (version > ZELK_ReplayClip::FormatVersion)
        return "was saved in a newer format (version " + ToText(version) + "); this version of Tavrill 2 reads clip format version " +
               ToText(ZELK_ReplayClip::FormatVersion) + " or older. Update Tavrill 2 to play it.";
    if (version == 0) return "is corrupt (format version 0).";

    read(clip);
    // Version 2 has one list for every vehicle row, absent vehicles included.
    for (std::size_t i = 0; version == 2 && i < clip.vehicleFrames.size(); ++i) read.SkipPanelWeights();
    const std::int64_t offset = std::ssize(bytes) - std::ssize(read.left);
    // The stored offset must name the place where it stands, and nothing may follow it.
    if (read.Take<std::int64_t>() != offset || !read.left.empty()) return "is corrupt (length check failed).";

    std::string reason;
    // The contents are checked last, once the structure has proved whole.
    return Validate(&clip, reason) ? "" : "is corrupt: " + reason + ".";
}
