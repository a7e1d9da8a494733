/*
 * Saves, loads and rejects replay clips on the disk, starting from one small clip whose encoded
 * size is known byte by byte. Good bytes are made by saving that clip; Refusal writes altered
 * copies to a file of its own and returns the reason Load gives. The remaining tests cover file
 * names and how ToBuffer repairs values.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "engine/core/Files.h"
#include "replay/ZELK_ReplayBuffer.h"
#include "replay/clip/ZELK_ReplayClipIO.h"

using namespace engine;
using IO = ZELK_ReplayClipIO;

namespace {

ZELK_ReplayClip SmallClip() {
    ZELK_ReplayClip clip{.name = "Lap",
                         .sceneName = std::string(200, 's'),
                         .createdUtcTicks = 123456789012,
                         .fixedDeltaTime = 0.02f,
                         .frameCount = 2,
                         .vehicleNames = {"Sedan"},
                         .vehicleWheelCounts = {4},
                         .vehicleFirstFrame = {0},
                         .vehicleLastFrame = {1},
                         .propPaths = {"Yard/Crate"}};
    clip.vehicleFrames.assign(2, {.position = {1, 2, 3}, .nosV = 1, .gear = -1, .turboPsi = 7, .flags = ZELK_ReplayVehicleFlags::Present});
    // Eight wheel rows are kept for each vehicle frame even though the car has four wheels: 2 * 1
    // * 8 = 16.
    clip.wheelFrames.assign(16, {.rpm = 300, .flags = 3});
    clip.propFrames.assign(2, {.position = {4, 5, 6}, .present = true});
    clip.events = {{.frame = 1, .localImpulse = {0, 0, -9000}, .filterFlags = 7}};
    return clip;
}

std::string Saved(const ZELK_ReplayClip& clip) {
    std::string path, error;
    EXPECT_TRUE(IO::Save(&clip, path, error)) << error;
    return path;
}

// Why these bytes are refused; nothing when they load.
std::string Refusal(const std::string& bytes) {
    const std::string path = IO::Folder() + "/other.zelkreplay";
    std::filesystem::remove(path);
    Files::WriteNew(path, bytes);
    std::unique_ptr<ZELK_ReplayClip> clip;
    std::string error;
    const bool loaded = IO::Load(path, clip, error);
    EXPECT_EQ(loaded, clip != nullptr);
    return error;
}

}

TEST(ClipFile, ComesBackAsItWasAndNeverReplacesAnother) {
    std::filesystem::remove_all(IO::Folder());
    const ZELK_ReplayClip clip = SmallClip();
    const std::string first = Saved(clip), second = Saved(clip);
    EXPECT_EQ(second, IO::Folder() + "/Lap (2).zelkreplay");

    // Strings carry their length in front, seven bits a byte, so 200 letters take 202 bytes. The
    // 16 behind them are the ticks, the time step and the frame count, which puts the frame count
    // at 228 and the tables at 232.
    constexpr int kHeader = 10 + 4 + 202 + 16, kTables = 10 + 3 * 8 + 15, kRecords = 4 * 4 + 2 * 120 + 16 * 17 + 2 * 29 + 60;
    EXPECT_EQ(std::filesystem::file_size(first), kHeader + kTables + kRecords + 8);

    std::unique_ptr<ZELK_ReplayClip> loaded;
    std::string error;
    ASSERT_TRUE(IO::Load(first, loaded, error)) << error;
    EXPECT_EQ(*loaded, clip);
    EXPECT_TRUE(IO::Delete(first));
    EXPECT_EQ(IO::List(), std::vector{second});
}

TEST(ClipFile, BrokenFilesAreRefusedWithTheReason) {
    const std::string good = Files::ReadText(Saved(SmallClip()));
    for (std::size_t length = 0; length < good.size(); ++length) ASSERT_NE(Refusal(good.substr(0, length)), "") << length;

    const auto with = [&](std::size_t offset, const std::string& bytes) { return std::string(good).replace(offset, bytes.size(), bytes); };
    // The zero byte is given as a list, since as a literal it would end the string at once. The
    // bytes 0x81 0x20 read as 1 + 32 * 128 = 4097.
    const std::pair<std::string, const char*> cases[] = {
        {with(0, "X"), "unknown header"},
        {with(8, "\3"), "newer format"},
        {with(8, {'\0'}), "format version 0"},
        {good + "!", "length check failed"},
        {with(10, "\xff\xff\xff\xff\xff"), "longer than 5 bytes"},
        {with(10, "\x81\x20"), "string length 4097"},
        {with(232, "\xff\xff\xff\x7f"), "does not fit the file"},
        {with(228, "\3"), "do not match 3 frames"},
    };
    for (const auto& [bytes, reason] : cases) EXPECT_NE(Refusal(bytes).find(reason), std::string::npos) << Refusal(bytes);

    // The second version has a list of panel weights for each vehicle frame before the last eight bytes.
    std::string second = with(8, "\2").substr(0, good.size() - 8) + std::string(2 * 4, '\0');
    // The trailer holds the number of bytes ahead of it, so it is measured before it is appended:
    // 927 + 8 = 935.
    const std::int64_t trailer = std::ssize(second);
    EXPECT_EQ(Refusal(second.append(reinterpret_cast<const char*>(&trailer), sizeof trailer)), "");
}

TEST(ClipFile, NamesStayInTheFolder) {
    // Outer spaces and trailing dots go, forbidden characters turn into underscores, and a name
    // left empty, as with two dots, becomes Replay. com3 is a device name on Windows even with an
    // extension.
    const std::pair<std::string, std::string> cases[] = {
        {"  a/b\1. ", "a_b_"}, {"../../up", ".._.._up"},    {"..", "Replay"},
        {"", "Replay"},        {"com3.test", "_com3.test"}, {std::string(150, 'x'), std::string(100, 'x')}};
    for (const auto& [name, stem] : cases) EXPECT_EQ(IO::SanitizeFileName(name), stem);
}

TEST(ClipFile, WhatValidationPassesOverCannotReachAVehicle) {
    ZELK_ReplayClip clip = SmallClip();
    clip.vehicleFrames[1].rotation = {0, 0, 0, 0};
    // Row 8 is the first wheel of frame 1. A rotation of zeros is no rotation, so the previous
    // frame's is used; NaN becomes 0 and 1e30 is limited to 1.
    clip.vehicleFrames[1].turboPsi = clip.wheelFrames[8].forwardSlip = NAN;
    clip.vehicleFrames[1].throttleP = 1e30f;

    const ZELK_ReplayBuffer buffer = IO::ToBuffer(clip);
    EXPECT_EQ(buffer.Vehicle(0, 0), clip.vehicleFrames[0]);
    EXPECT_EQ(buffer.Vehicle(1, 0).rotation, clip.vehicleFrames[0].rotation);
    EXPECT_EQ(buffer.Vehicle(1, 0).turboPsi, 0);
    EXPECT_EQ(buffer.Vehicle(1, 0).throttleP, 1);
    EXPECT_EQ(buffer.Wheel(1, 0, 0).forwardSlip, 0);
}
