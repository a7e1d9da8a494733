#pragma once

#include <limits>

#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class AudioMixer;
}

class ZELK_CarController;

// Lets the sound of all vehicles follow the time scale: lower and softer in slow motion, higher when time runs fast, paused at 0.
// It works on the mixer and the listener's pause, never on a source, and leaves both alone while somebody else holds them.
class ZELK_AudioTimeScale : public ZELK_GenericComponent {
public:
    static constexpr const char* PITCH_PARAM = "ZELK_Pitch";  // factor
    static constexpr const char* VOLUME_PARAM = "volume";     // dB
    static constexpr float MUTE_DB = -80;

    bool PausedAudio() const { return pausedAudio; }    // it holds the listener's pause
    bool MixerApplied() const { return mixerApplied; }  // it overrides the two parameters

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    static constexpr float kNotWritten = std::numeric_limits<float>::quiet_NaN();

    void ZELK_Events_OnZELKCrashCamEnded(ZELK_CarController&);
    void FollowWithPause(float timeScale);
    void FollowWithMixer(float timeScale);
    void TakeOver(const engine::AudioMixer& mixer);
    void Resume();
    void ClearMixer();
    void Release();

    bool pausedAudio = false, mixerApplied = false;
    float authoredPitch = 1, authoredVolumeDb = 0;  // the mixer's own values when it was taken over
    float lastPitch = kNotWritten, lastVolumeDb = kNotWritten;
};
