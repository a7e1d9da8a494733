#pragma once

#include "content/sound/EngineKind.h"
#include "content/sound/Signal.h"

namespace content {

// All that is heard of one kind of engine.
struct EngineClips {
    struct Layer {
        Clip on, off;  // under load, coasting
    };
    Layer low, medium, high, idle;  // at the speeds of the audio module's default layers

    Clip tailpipe, intake;
    float tailpipeRPM = 0, intakeRPM = 0;  // at which these two were made
    Clip start, stop;
};

const EngineClips& ClipsOf(EngineKind kind);  // the same clips for all vehicles of a kind

}
