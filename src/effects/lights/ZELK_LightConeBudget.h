#pragma once

#include <array>
#include <cstdint>

#include "engine/core/AtStart.h"
#include "engine/math/Scalar.h"

// Lets only the vehicles nearest to the camera draw headlight beams. The reports of one frame set the cutoff of the next.
class ZELK_LightConeBudget {
public:
    static constexpr int Capacity = 64;  // reports that count in a frame
    static constexpr int DefaultMaxVehicles = 8;

    static int MaxVehicles() { return _maxVehicles; }
    static void SetMaxVehicles(int count) { _maxVehicles = std::max(0, count); }
    static float CutoffDistance() { return _cutoff; }  // m; infinite while all fit
    static int CandidateCount() { return _count; }

    static void Report(float distance);  // m from the camera; once a frame by each vehicle that would draw
    static void Reset();

private:
    static void ResetAtStart();

    inline static std::array<float, Capacity> _distances{};  // m
    inline static int _count = 0;
    inline static std::int64_t _frame = -1;  // of those reports
    inline static int _maxVehicles = DefaultMaxVehicles;
    inline static float _cutoff = engine::kNoLimit;
    inline static const engine::AtStart resetAtStart{&ResetAtStart};
};
