/*
 * Takes one car through four drives at different time scales and then a freeze, and judges what is
 * heard of it. Each phase fills its own PhaseResult: samplers add to it frame by frame, a grading
 * step sets pass and note, and Tell hands a summary to results. SetUp must have succeeded first,
 * since the samplers use car without a check. During a drive the note is also state: once it holds
 * text, skid sampling has failed and stays off until the next phase.
 */
#include "selfcheck/audio/ZELK_TimeScaleProbe.h"

#include <algorithm>
#include <array>

#include "damage/ZELK_Damage.h"
#include "effects/audio/ZELK_AudioSourceAutoDestroy.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/Json.h"
#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "selfcheck/ZELK_Undo.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/settings/ZELK_GroundMaterials.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace ZELK_BenchText;
using PhaseResult = ZELK_TimeScaleProbe::PhaseResult;

namespace {

constexpr std::array kDriveScales{1.0f, 2.0f, 0.2f, 0.02f};
// driveSeconds has to be longer than this, or no frame of a drive is sampled.
constexpr float kSettleTime = 2;   // s of a drive before its first sample
constexpr float kAudible = 0.01f;  // volume

// Counts in the whole world, not only on the car.
int CountOneShots() {
    int count = 0;
    World::Each<ZELK_AudioSourceAutoDestroy>([&count](const ZELK_AudioSourceAutoDestroy&) { ++count; });
    return count;
}

// The peak is for the report only; grading looks at what is left over.
void SampleOneShots(PhaseResult& phase) { phase.oneShotMax = std::max(phase.oneShotMax, CountOneShots()); }

}

Routine ZELK_TimeScaleProbe::RunAllRoutine() {
    if (const char* const refusal = SetUp()) co_return Log::Error(Join("ZELK_TimeScaleProbe: ", refusal));
    ZELK_Damage* const damage = car->Host().FindBelow<ZELK_Damage>(Inactive::Include);
    // Everything that the phases change is noted here, before the first of them runs.
    ZELK_Undo undo;
    undo.KeepGear(car->Gearbox());
    undo.KeepEngine(*car);
    undo.SetEnabled(damage, false);
    undo.KeepInputs(carInput.get());
    undo.Keep(Time::scale);
    Log::Info(Join("ZELK_TimeScaleProbe: target vehicle '", car->Host().name, "', input=", carInput ? "ok" : "MISSING",
                   ", damage disabled=", damage != nullptr));

    ProbeReport report{.vehicleName = car->Host().name};
    // The drives need a running engine: SampleEngineAudio counts no frame below 1200 rpm.
    car->SetEngine(true);
    if (car->Gearbox()) car->Gearbox()->ShiftToGear(0);
    // The phase writes through a reference into the vector, which the next emplace_back may move.
    // So each phase has to finish before the next one is added.
    for (const float scale : kDriveScales) co_await DrivePhase(scale, report.phases.emplace_back());
    co_await FreezePhase(report.phases.emplace_back());

    report.allPass = std::ranges::all_of(report.phases, &PhaseResult::pass);
    WriteReport(Json::Write(report, Json::Layout::Indented), report.allPass);
}

// Changes nothing on the car, so a refused run has nothing to put back. Null means ready.
const char* ZELK_TimeScaleProbe::SetUp() {
    car = World::Find<ZELK_CarController>();
    if (!car) return "no ZELK_CarController in the scene.";
    carInput = car->Host().FindBelow<ZELK_Input>(Inactive::Include);
    if (carInput && carInput->IsControlled()) return "release the existing input control owner before running the probe.";
    if (car->Gearbox() && car->Gearbox()->shiftingNow) return "wait for the current gear change before running the probe.";
    return nullptr;
}

// Phases

Routine ZELK_TimeScaleProbe::DrivePhase(float scale, PhaseResult& phase) {
    constexpr float kRingOutTime = 3;  // s in which all one-shots must end

    Time::scale = phase.timescale = scale;
    for (Patience drive(driveSeconds); drive.While(true); co_await NextFrame()) {
        Drive({.throttleInput = 1, .steerInput = probeSteer});
        // The car is already driven in these first seconds, but nothing is counted.
        if (drive.waited <= kSettleTime) continue;
        ++phase.ticks;
        SampleEngineAudio(phase);
        SampleOneShots(phase);
        SampleSkid(phase);
    }

    // Back to normal time before the wait, so that leftovers are counted under the same conditions
    // whatever the scale of the drive was.
    Time::scale = 1;
    Drive({});
    co_await WaitReal(kRingOutTime);
    phase.oneShotResidue = CountOneShots();
    // Needs the residue from the line above, and must come before Tell, which reads pass and note.
    GradeDrive(phase);
    Tell(phase);
}

void ZELK_TimeScaleProbe::GradeDrive(PhaseResult& phase) const {
    constexpr int kMinLightSlipTicks = 50;
    constexpr float kAudibleSkid = 0.005f;  // volume

    // With 8 s of driving, 6 s are sampled. At scale 0.2 that is 1.2 s of scaled time, enough for
    // the skid check; at 0.02 it is 0.12 s, and the check is skipped.
    const float scaledDriving = (driveSeconds - kSettleTime) * phase.timescale;  // s
    // Has to be read before anything is appended to the note below, since only a failed skid
    // sample has written to it so far.
    const bool skidSampled = phase.note.empty();
    const bool slipped = phase.lightSlipTicks >= kMinLightSlipTicks, skidHeard = phase.maxSkidVolume > kAudibleSkid;
    // Without an eligible frame the ratio keeps its initial 0, which also avoids a division by
    // zero.
    if (phase.engineAudibleEligibleTicks > 0)
        phase.silentRatio = static_cast<float>(phase.engineSilentTicks) / static_cast<float>(phase.engineAudibleEligibleTicks);
    phase.recoverySeconds = 0;
    phase.skidCheckSkipped = scaledDriving < 1;
    // A failed skid sample fails the phase even where the check itself is skipped.
    const bool skidOk = skidSampled && (phase.skidCheckSkipped || (slipped && skidHeard));
    // There is no tolerance: one silent frame or one leftover one-shot is enough to fail.
    phase.pass = phase.silentRatio <= 0 && phase.oneShotResidue == 0 && skidOk;

    if (phase.skidCheckSkipped)
        phase.note += Join("skid check skipped (", ToText(scaledDriving, "0.##"), " s of scaled driving, need 1 s); ");
    else if (!slipped) phase.note += Join("too few light-slip samples (n=", phase.lightSlipTicks, ", need ", kMinLightSlipTicks, "); ");
    else if (skidSampled && !skidHeard) phase.note += "SKID MUTED DURING LIGHT SLIP (TS-01); ";
    if (phase.silentRatio > 0) phase.note += "ENGINE SILENCE (regression); ";
}

Routine ZELK_TimeScaleProbe::FreezePhase(PhaseResult& phase) {
    constexpr float kMaxRecovery = 2, kLongestWait = 5;  // s

    Time::scale = 0;
    const int atFreeze = CountOneShots();
    for (Patience freeze(freezeSeconds); freeze.While(true); co_await NextFrame()) {
        ++phase.ticks;
        SampleOneShots(phase);
    }
    // Negative if one-shots that were there at the start have ended meanwhile: 2 before and 1
    // after give -1. The note shows that figure, while the residue is held at 0.
    const int accumulated = CountOneShots() - atFreeze;

    Time::scale = 1;
    Drive({.throttleInput = 1});
    // The wait goes on past the 2 s that pass allows, so a slow recovery is reported with its real
    // length; one that never comes fails after about 5 s.
    Patience recovery(kLongestWait);
    while (recovery.While(true) && MaxVehicleVolume() <= kAudible) co_await NextFrame();

    phase.recoverySeconds = recovery.waited;
    phase.oneShotResidue = std::max(accumulated, 0);
    phase.pass = phase.recoverySeconds <= kMaxRecovery && phase.oneShotResidue == 0;
    phase.note = Join(phase.pass ? "" : "freeze phase failed: ", "recovery=", F2(recovery.waited), "s, accumulatedOneShots=", accumulated);
    Tell(phase);
}

// To whoever started the run; the log has no line for a phase.
void ZELK_TimeScaleProbe::Tell(const PhaseResult& phase) {
    const std::string figures =
        Join("silent in ", phase.engineSilentTicks, " of ", phase.engineAudibleEligibleTicks, " frames, light slip in ",
             phase.lightSlipTicks, ", loudest skid ", F3(phase.maxSkidVolume), ", one-shots left ", phase.oneShotResidue);
    // The freeze leaves timescale at 0, which is how it is told from a drive here. Its engine and
    // skid counts were never sampled, so they are left out.
    results.push_back({Join("timescale-", phase.timescale), phase.pass, phase.timescale > 0 ? phase.note + figures : phase.note});
}

void ZELK_TimeScaleProbe::Drive(const ZELK_Inputs& controls) {
    if (carInput) Hold(*carInput, controls);
}

// Samples

void ZELK_TimeScaleProbe::SampleEngineAudio(PhaseResult& phase) const {
    constexpr float kMustBeHeard = 1200;  // rpm
    // Frames at low revs are not eligible, so a quiet idle is not taken for silence.
    if (!car->Engine() || car->Engine()->engineRPM < kMustBeHeard) return;
    ++phase.engineAudibleEligibleTicks;
    if (MaxVehicleVolume() < kAudible) ++phase.engineSilentTicks;
}

// What keeps it from sampling goes into the note, once.
void ZELK_TimeScaleProbe::SampleSkid(PhaseResult& phase) const {
    constexpr float kLightSlipFrom = 0.02f, kLightSlipTo = 0.35f;  // above the slip at which the ground's skid begins

    if (!phase.note.empty()) return;
    // Writing the note has two effects: the check above ends sampling for the rest of the drive,
    // and GradeDrive fails the phase.
    const auto fail = [&phase](const auto&... reason) { phase.note = Join("SKID CHECK FAIL: ", reason..., "; "); };
    const std::shared_ptr<ZELK_GroundMaterials> grounds = ZELK_GroundMaterials::Instance();
    if (!grounds) return fail("ground friction table is missing");

    float excess = 0, loudest = 0;
    for (const Ref<ZELK_WheelCollider>& wheel : car->AllWheelColliders()) {
        if (!wheel || !wheel->Host().ActiveInTree()) continue;
        const std::string& name = wheel->Host().name;
        // With four entries in the table, indices 0 to 3 pass; -1 and 4 end the sampling before
        // the table is read.
        if (wheel->groundIndex < 0 || wheel->groundIndex >= std::ssize(grounds->frictions))
            return fail("wheel '", name, "' groundIndex=", wheel->groundIndex, " outside frictions (length=", grounds->frictions.size(),
                        ")");
        if (!wheel->skidAudioSource) return fail("wheel '", name, "' has null skidAudioSource");
        // The wheel furthest above its ground's threshold decides. With a threshold of 0.25, a
        // slip of 0.4 gives 0.15, which is light; a slip of 0.65 gives 0.4, which is too much to
        // count.
        excess = std::max(excess, wheel->TotalSlip() - grounds->frictions[wheel->groundIndex].slip);
        loudest = std::max(loudest, wheel->skidAudioSource->volume);
    }
    // Taken before the filter below, so it covers every fully sampled frame, whatever the slip.
    phase.maxSkidVolume = std::max(phase.maxSkidVolume, loudest);
    if (excess <= kLightSlipFrom || excess >= kLightSlipTo) return;
    ++phase.lightSlipTicks;
    if (loudest <= 0) ++phase.skidMutedDuringLightSlipTicks;
}

float ZELK_TimeScaleProbe::MaxVehicleVolume() const {
    float loudest = 0;
    car->Host().Each<AudioSource>([&loudest](const AudioSource& source) {
        // A volume counts only if the source is playing and has a clip, since otherwise it makes
        // no sound.
        if (source.Playing() && source.Clip()) loudest = std::max(loudest, source.volume);
    });
    return loudest;
}
