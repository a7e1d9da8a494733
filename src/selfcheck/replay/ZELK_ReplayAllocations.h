// The instrument of the allocation gates: work is repeated many times within a frame, and that frame is compared with a quiet one.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <memory>
#include <vector>

#include "engine/core/Allocations.h"
#include "selfcheck/ZELK_Probe.h"

namespace ZELK_ReplayBench {

constexpr int ALLOC_REPEATS = 5, ALLOC_BASELINE_FRAMES = 12;
constexpr int ALLOC_CONTROL_OBJECTS = 2000;  // in one frame
constexpr int ALLOC_TOLERANCE_BYTES = 1024;
constexpr int CAMERA_ALLOC_TICKS = 1000;  // in one frame

constexpr const char* NO_ALLOC_COUNTER = "allocations are not counted in this program";

// Bytes allocated in each of some frames. The least is free of what the rest of the game does now and then.
struct FrameBytes {
    template <class Work>
    engine::Routine Measure(int frames, Work work) {
        for (int frame = 0; frame < frames; ++frame) {
            work();
            co_await engine::NextFrame();
            Read();
        }
    }
    bool Read() {  // the frame before this one; true: it is the new least
        const std::int64_t bytes = engine::Allocations::LastFrame();
        const bool quietest = bytes < least;
        least = std::min(least, bytes);
        most = std::max(most, bytes);
        return quietest;
    }

    std::int64_t Over(const FrameBytes& quiet) const { return least - quiet.least; }
    bool Zero(const FrameBytes& quiet) const { return Over(quiet) <= ALLOC_TOLERANCE_BYTES; }
    float Each(const FrameBytes& quiet, int count) const { return static_cast<float>(Over(quiet)) / static_cast<float>(count); }

    std::int64_t least = std::numeric_limits<std::int64_t>::max(), most = std::numeric_limits<std::int64_t>::min();
};

// What every measurement begins with: the floor, and the proof that the counter sees allocations at all
struct AllocationBaseline {
    engine::Routine Measure() {
        using Control = std::array<std::int64_t, 2>;  // twice what Alive asks for: a floor that wavers cannot hide it
        std::vector<std::unique_ptr<Control>> controlSink(ALLOC_CONTROL_OBJECTS);
        const auto RunPositiveControl = [&controlSink] {
            for (auto& object : controlSink) object = std::make_unique<Control>();
        };
        co_await ZELK_Probe::WaitFrames(2);
        co_await quiet.Measure(ALLOC_BASELINE_FRAMES, [] {});
        co_await control.Measure(ALLOC_REPEATS, RunPositiveControl);
    }
    float PerObject() const { return control.Each(quiet, ALLOC_CONTROL_OBJECTS); }
    bool Alive() const { return PerObject() >= sizeof(std::int64_t); }

    FrameBytes quiet, control;
};

}
