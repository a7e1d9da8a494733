#pragma once

#include <string>
#include <vector>

#include "selfcheck/ZELK_Probe.h"

class ZELK_CarController;

// Drives a vehicle in a circle at several time scales, then stops the clock. Its sound must never fall silent while the engine
// turns, lightly slipping tyres must be heard, and one-shots must not pile up. All durations are real time.
class ZELK_TimeScaleProbe : public ZELK_Probe {
public:
    struct PhaseResult {
        float timescale = 0;
        int ticks = 0;  // sampled frames
        int engineAudibleEligibleTicks = 0, engineSilentTicks = 0;
        float silentRatio = 0;
        int oneShotMax = 0, oneShotResidue = 0;  // at once, and left over
        int lightSlipTicks = 0, skidMutedDuringLightSlipTicks = 0;
        float maxSkidVolume = 0;
        float recoverySeconds = -1;  // until it is heard after the freeze
        bool pass = false, skidCheckSkipped = false;
        std::string note;

        ENGINE_FIELDS(timescale, ticks, engineAudibleEligibleTicks, engineSilentTicks, silentRatio, oneShotMax, oneShotResidue,
                      lightSlipTicks, skidMutedDuringLightSlipTicks, maxSkidVolume, recoverySeconds, pass, skidCheckSkipped, note)
    };
    struct ProbeReport {
        std::string vehicleName;
        std::vector<PhaseResult> phases;
        bool allPass = false;

        ENGINE_FIELDS(vehicleName, phases, allPass)
    };

    float driveSeconds = 8;   // s at each time scale; the first two are not sampled
    float freezeSeconds = 5;  // s
    float probeSteer = 0.5f;  // -1..1

private:
    engine::Routine RunAllRoutine() override;
    const char* SetUp();  // why it cannot run; null: it can
    engine::Routine DrivePhase(float scale, PhaseResult& phase);
    engine::Routine FreezePhase(PhaseResult& phase);
    void GradeDrive(PhaseResult& phase) const;
    void Tell(const PhaseResult& phase);
    void Drive(const ZELK_Inputs& controls);

    void SampleEngineAudio(PhaseResult& phase) const;
    void SampleSkid(PhaseResult& phase) const;
    float MaxVehicleVolume() const;

    engine::Ref<ZELK_CarController> car;
    engine::Ref<ZELK_Input> carInput;  // absent: the vehicle drives as it likes
};
