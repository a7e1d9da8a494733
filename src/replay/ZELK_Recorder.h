#pragma once

#include "vehicle/base/ZELK_Component.h"

// Records and repeats the drive of one vehicle.
class ZELK_Recorder : public ZELK_Component {
public:
    enum class RecorderMode { Neutral, Play, Record };
    class RecordedClip {};

    RecorderMode mode = RecorderMode::Neutral;

    void Record() {}  // starts it, or ends it and saves
    void Play() {}    // the last clip, or ends it
    void Play(const RecordedClip&) {}
    void Stop() {}
};
