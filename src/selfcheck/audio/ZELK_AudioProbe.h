#pragma once

#include <string>
#include <vector>

#include "effects/audio/ZELK_Audio.h"
#include "selfcheck/ZELK_Probe.h"

// Judges the engine sound of the player's vehicle: first the blend laws by themselves, then the module while the probe drives.
// All waits are in real time, since it changes the time scale.
class ZELK_AudioProbe : public ZELK_Probe {
private:
    using Layer = ZELK_Audio::EngineSound;
    using Layers = ZELK_Audio::EngineLayers;
    struct Recoveries;
    struct LoadWindow;
    struct Coast;
    struct Arming;
    struct Lifts;
    struct ShiftLeg;

    // ZELK_AudioProbe.cpp
    engine::Routine RunAllRoutine() override { return Reported(RunSections()); }
    engine::Routine RunSections();
    bool SetUp();  // false: a failed check says why
    engine::Routine RunSlowMotionSilence();
    engine::Routine SilenceAt(float scale, bool& zeroedOk);
    engine::Routine RecoverWhileRunning(float scale, Recoveries& recoveries);
    engine::Routine RecoverAfterFreeze(Recoveries& recoveries);
    engine::Routine WaitUntilAudible(float atMost);           // s
    std::vector<engine::AudioSource*> EngineSources() const;  // of all layers, as they are now
    float LoudestVolume() const;                              // among them, playing or not
    void StartEngine();

    // ZELK_AudioProbe_Gates.cpp
    void RunLegacyBitwiseGate();
    void RunDefaultLadderGate();

    // ZELK_AudioProbe_Blend.cpp
    engine::Routine RunEqualPowerBlend();
    void RunBlendPowerFlat();
    void RunLoadCrossfadeNoDip();
    void RunBlendNoGap();
    void RunBlendGate(int layerCount);  // leaves the layers on the seeded ladder
    void RunPitchTracksRPM();
    void RunLayerUnison();
    std::string CountLiveUnisonOverlap() const;
    void RunVoiceCount();

    // ZELK_AudioProbe_Load.cpp
    engine::Routine RunTorqueLoad();
    engine::Routine RunIdle();
    engine::Routine RunRevLimiter(LoadWindow& window);
    engine::Routine RunCoast(Coast& coast);
    void GradeOverrun(const Coast& coast, const LoadWindow& fullThrottle);
    void GradeCoastLoad(const Coast& coast);
    engine::Routine RunPartThrottle();
    engine::Routine SampleLoadWindow(LoadWindow& window, int targetSteps, float realtimeCap);

    // ZELK_AudioProbe_Events.cpp
    engine::Routine RunEventOneShots();
    engine::Routine ComeToRestInFirst(Arming& arming);
    engine::Routine RunBlowOffCheck(const Arming& arming);
    engine::Routine SpoolAndLift(int attempt, Lifts& lifts);
    engine::Routine RunReverseShiftCheck(const Arming& arming);
    engine::Routine ListenToShift(ShiftLeg& leg);

    // The player's vehicle; engine and gearbox may be absent
    engine::Ref<ZELK_CarController> car;
    engine::Ref<ZELK_Audio> audio;
    engine::Ref<ZELK_Input> input;
    engine::Ref<ZELK_Engine> carEngine;
    engine::Ref<ZELK_Gearbox> gearbox;
};
