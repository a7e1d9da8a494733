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
    // A gain or a pitch on its way. If it jumped once a frame, it would be heard as a warble.
    struct Glide {
        unsigned source;  // OpenAL's
        int value;        // AL_GAIN or AL_PITCH
        float from, to;
        double end;  // frames drawn when it is there
    };

    static void Start(bool useSoundCard, int rateWithoutCard);
    static void Stop();
    static bool Started();
    static void FindCard();  // one that was lost or has not been there yet
    static void SetAsleep(bool asleep);

    static std::unique_lock<std::mutex> Hold();            // nothing is drawn meanwhile
    static double Advance(double seconds, bool paused);    // while held; returns the seconds drawn since the last call
    static double EndOfFrame(double seconds);              // while held; frames drawn when the coming frame has been heard
    static void SetGlides(std::span<const Glide> moving);  // while held; from now on, in place of all earlier ones
    static std::span<const float> LastMix();
};

}
