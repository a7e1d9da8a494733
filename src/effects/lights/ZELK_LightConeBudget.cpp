/*
 * Gathers distances and, at the first report of a new frame, turns those gathered before into the
 * cutoff, so all vehicles of a frame meet the same limit.
 */
#include "effects/lights/ZELK_LightConeBudget.h"

#include "effects/lights/ZELK_LightConeMath.h"
#include "engine/core/Time.h"

using namespace engine;

void ZELK_LightConeBudget::Report(float distance) {
    if (_frame != Time::FrameCount()) {
        _cutoff = ZELK_LightConeMath::CutoffDistance(_distances, _count, _maxVehicles);
        _frame = Time::FrameCount();
        _count = 0;
    }
    // Reports beyond Capacity are dropped.
    if (_count < Capacity) _distances[_count++] = distance;
}

void ZELK_LightConeBudget::Reset() {
    _count = 0;
    _frame = -1;
    _cutoff = kNoLimit;
}

void ZELK_LightConeBudget::ResetAtStart() {
    _maxVehicles = DefaultMaxVehicles;
    Reset();
}
