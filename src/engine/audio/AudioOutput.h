#pragma once

// Draws the stereo mix from OpenAL: the sound card's thread when it needs more, or the engine frame by frame.
// OpenAL never opens the card itself. So a run without one takes the same way, and all that is written
// while the output is held begins to sound at the same instant.

#include <cstdint>
#include <mutex>
#include <span>

namespace engine {

class AudioOutput {
public:
    static void Start(bool useSoundCard, int rateWithoutCard);
    static void Stop();
    static bool Started();
    static void SetAsleep(bool asleep);

    static std::unique_lock<std::mutex> Hold();          // nothing is drawn meanwhile
    static double Advance(double seconds, bool paused);  // while held; returns the seconds drawn since the last call
    static std::int64_t FramesDrawn();                   // while held; since the program began
    static std::span<const float> LastMix();
};

}
