/*
 * Turns the time scale into two outputs each frame: the listener's pause and two mixer parameters.
 * Both are borrowed, and pausedAudio and mixerApplied record what is held at the moment. Resume
 * and ClearMixer give back just that, so they may be called at any time; Release calls both when
 * the component is disabled or the setting is off.
 */
#include "effects/audio/ZELK_AudioTimeScale.h"

#include "camera/ZELK_CrashCamera.h"
#include "effects/audio/ZELK_Audio.h"
#include "engine/audio/Audio.h"
#include "engine/audio/AudioMixer.h"
#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

void WriteIfChanged(AudioMixer& mixer, const char* parameter, float value, float& last) {
    // After a reset `last` is not a number and close to nothing, so the next value is written
    // whatever it is.
    if (NearlyEqual(value, last)) return;
    mixer.SetParameter(parameter, value);
    last = value;
}

bool ReplayRewinds() {
    const ZELK_ReplayDirector* const director = ZELK_ReplayDirector::Current();
    return director && director->IsRewinding();
}

}

void ZELK_AudioTimeScale::OnEnable() {
    ZELK_Events::BeforeSceneTimeOverride.Add(*this, &ZELK_AudioTimeScale::Resume);  // or it would be noted there as the state before
    ZELK_Events::OnZELKCrashCamEnded.Add(*this, &ZELK_AudioTimeScale::ZELK_Events_OnZELKCrashCamEnded);
}

void ZELK_AudioTimeScale::OnDisable() {
    ZELK_Events::BeforeSceneTimeOverride.Remove(*this, &ZELK_AudioTimeScale::Resume);
    ZELK_Events::OnZELKCrashCamEnded.Remove(*this, &ZELK_AudioTimeScale::ZELK_Events_OnZELKCrashCamEnded);
    Release();
}

// Even a shot that was over before the next frame has cleared the pitch.
void ZELK_AudioTimeScale::ZELK_Events_OnZELKCrashCamEnded(ZELK_CarController&) { lastPitch = kNotWritten; }

void ZELK_AudioTimeScale::OnFrame() {
    if (!ZELKSettings().audioFollowsTimeScale) return Release();
    FollowWithPause(Time::scale);
    FollowWithMixer(Time::scale);
}

// A pause that somebody else began, as photo mode does, is theirs to end.
void ZELK_AudioTimeScale::FollowWithPause(float timeScale) {
    if (timeScale > 0) return Resume();
    if (!Audio::paused) pausedAudio = Audio::paused = true;
}

void ZELK_AudioTimeScale::FollowWithMixer(float timeScale) {
    AudioMixer* const mixer = ZELK_Audio::PackageMixer();
    if (!mixer) return;
    // mixerApplied stays as it is, so the authored values noted earlier are still the base once
    // the camera lets go.
    if (ZELK_CrashCamera::OwnsTimeNow()) {
        lastPitch = kNotWritten;  // the crash camera writes a pitch of its own
        return;
    }
    // At 0 the listener's pause does the work, and the mixer keeps its last values.
    if (timeScale <= 0) return;

    const ZELK_Settings& settings = ZELKSettings();
    const bool muted = settings.muteWhileRewinding && ReplayRewinds();
    // At normal speed the parameters are handed back instead of being written with neutral values.
    // Muting goes on at this speed, since a rewind may run at it.
    if (!muted && NearlyEqual(timeScale, 1.0f)) return ClearMixer();
    if (!mixerApplied) TakeOver(*mixer);

    // At a time scale of 0.25 the root gives half the pitch, if the limits allow it. With
    // slowMotionVolumeDb at -8 the volume drops by 6 dB, three quarters of it.
    const float pitchScale = Clamp(std::sqrt(timeScale), settings.timeScalePitchMin, settings.timeScalePitchMax);
    const float slowMotionDb = timeScale < 1 ? settings.slowMotionVolumeDb * (1 - timeScale) : 0;
    WriteIfChanged(*mixer, PITCH_PARAM, authoredPitch * pitchScale, lastPitch);
    WriteIfChanged(*mixer, VOLUME_PARAM, muted ? MUTE_DB : authoredVolumeDb + slowMotionDb, lastVolumeDb);
}

void ZELK_AudioTimeScale::TakeOver(const AudioMixer& mixer) {
    // Has to happen before the first write, or an altered pitch would be read as the authored one
    // and scaled again. A parameter that cannot be read counts as neutral: factor 1, 0 dB.
    if (!mixer.GetParameter(PITCH_PARAM, authoredPitch)) authoredPitch = 1;
    if (!mixer.GetParameter(VOLUME_PARAM, authoredVolumeDb)) authoredVolumeDb = 0;
    mixerApplied = true;
    lastPitch = lastVolumeDb = kNotWritten;
}

void ZELK_AudioTimeScale::Resume() {
    if (pausedAudio) pausedAudio = Audio::paused = false;
}

void ZELK_AudioTimeScale::ClearMixer() {
    // If the mixer is not there, mixerApplied stays set and a later call tries again.
    AudioMixer* const mixer = mixerApplied ? ZELK_Audio::PackageMixer() : nullptr;
    if (!mixer) return;
    mixer->ClearParameter(PITCH_PARAM);
    mixer->ClearParameter(VOLUME_PARAM);
    mixerApplied = false;
    lastPitch = lastVolumeDb = kNotWritten;
}

void ZELK_AudioTimeScale::Release() {
    Resume();
    ClearMixer();
}
