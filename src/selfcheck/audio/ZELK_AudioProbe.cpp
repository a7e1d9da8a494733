// The run, and its first section: an engine that was silenced must fade in again at every time scale.
#include "selfcheck/audio/ZELK_AudioProbe.h"

#include <algorithm>
#include <array>

#include "camera/ZELK_CrashCamera.h"
#include "engine/audio/AudioSource.h"
#include "engine/core/World.h"
#include "selfcheck/ZELK_Undo.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;
using namespace ZELK_BenchText;

namespace {

// Normal speed comes first, then ever slower motion; the standing clock has its own method.
constexpr std::array kRunningScales{1.0f, 0.2f, 0.02f};
constexpr float kRecoveryTime = 5;  // s, at most

}

Routine ZELK_AudioProbe::RunSections() {
    // The two gates come before SetUp, so they are judged even in a scene without a suitable
    // vehicle.
    RunLegacyBitwiseGate();
    RunDefaultLadderGate();
    if (!SetUp()) co_return;

    // Lives through all four sections below, and puts the inputs back first, then the engine, then
    // the crash camera.
    ZELK_Undo undo;
    undo.SetEnabled(World::Find<ZELK_CrashCamera>(Inactive::Include), false);  // it would take the time scale over
    undo.KeepEngine(*car);
    undo.KeepInputs(input.get());

    co_await RunSlowMotionSilence();
    co_await RunEqualPowerBlend();
    co_await RunTorqueLoad();
    co_await RunEventOneShots();
}

bool ZELK_AudioProbe::SetUp() {
    car = ZELKSceneManager().activePlayerVehicle;
    // Only audio and inputs are required. The engine and gearbox taken below may be null, so their
    // users must test them.
    const bool hasAudio = car && car->Audio(), hasInputs = car && car->Inputs();
    if (!hasAudio || !hasInputs) {
        Check("setup", false, "No player vehicle with both ZELK_Audio and ZELK_Input in scene. car=", static_cast<bool>(car),
              " audio=", hasAudio, " inputs=", hasInputs);
        return false;
    }
    audio = car->Audio();
    input = car->Inputs();
    carEngine = car->Engine();
    gearbox = car->Gearbox();
    return true;
}

// Slow motion

struct ZELK_AudioProbe::Recoveries {
    void Add(const std::string& summary, bool ok, const std::string& failure) {
        // Every scale adds to the summary, but only the first failure is kept for the verdict.
        perScale += "[" + summary + "] ";
        if (!ok && firstFailure.empty()) firstFailure = failure;
    }

    std::string perScale, firstFailure;
};

// Warms the engine up, then silences it at each time scale and waits for it to be heard again. At
// worst this takes 6 s of warm-up, three times 5 s, 0.5 s frozen and 5 s after it, so about 26.5 s
// of real time.
Routine ZELK_AudioProbe::RunSlowMotionSilence() {
    constexpr const char* kCheck = "audio-slowmo-no-silence";
    constexpr float kWarmUp = 6;  // s

    StartEngine();
    Hold(*input, {.throttleInput = 1});
    co_await WaitUntilAudible(kWarmUp);
    // No sources also means a loudest volume of 0, so this case must be told apart before the next
    // test calls it a failure.
    if (EngineSources().empty())
        co_return Skip("audio-slowmo-skipped",
                       "Vehicle has no instantiated engine audio sources (no engine clips assigned) — nothing to sample.");
    // An engine that was silent from the start could not show whether sound comes back, so the
    // section ends here.
    if (LoudestVolume() == 0)
        co_return Check(kCheck, false, "Engine never became audible during a 6 s warm-up at timeScale 1 with throttle held. sources=",
                        EngineSources().size(), " engineRPM=", car->engineRPM, " throttle_V=", car->throttleInput_V);

    // An undo of its own, so that the clock is put back as this section ends and not after the
    // later ones.
    ZELK_Undo undo;
    undo.Keep(Time::scale);
    undo.Keep(Time::stepLength);
    Recoveries recoveries;
    for (const float scale : kRunningScales) co_await RecoverWhileRunning(scale, recoveries);
    co_await RecoverAfterFreeze(recoveries);

    const bool pass = recoveries.firstFailure.empty();
    Check(kCheck, pass, "semantics: recovers to audible within ", kRecoveryTime,
          " s realtime after being forced to zero AT each timeScale (fade-in repro), not never-silent. sources=", EngineSources().size(),
          " ", recoveries.perScale, pass ? "" : "| FIRST FAILURE: ", recoveries.firstFailure);
}

// Sets the scale and forces all engine sources to zero. The result comes back through zeroedOk,
// which the caller must keep alive while it awaits this.
Routine ZELK_AudioProbe::SilenceAt(float scale, bool& zeroedOk) {
    Time::scale = scale;
    // A frame passes first, so that the sources are silenced with the new scale already in force.
    co_await NextFrame();
    for (AudioSource* const source : EngineSources()) source->volume = 0;
    zeroedOk = LoudestVolume() == 0;
    Hold(*input, {.throttleInput = 1});
}

Routine ZELK_AudioProbe::RecoverWhileRunning(float scale, Recoveries& recoveries) {
    bool zeroedOk = false;
    co_await SilenceAt(scale, zeroedOk);

    const Timer timer;
    co_await WaitUntilAudible(kRecoveryTime);
    // Asked again, since the wait ends in the same way whether the sound came back or the time ran
    // out.
    const bool regained = LoudestVolume() > 0;
    recoveries.Add(
        Join("ts=", scale, " zeroed=", zeroedOk, " recovered=", regained, " in=", F3(regained ? timer.Elapsed() : 0), "s"),
        zeroedOk && regained,
        Join("ts=", scale, ": zeroedOk=", zeroedOk, " recovered=", regained, " peak=", F5(LoudestVolume()), " — engine stayed silent for ",
             kRecoveryTime, " s after throttle was applied at this timeScale (absorbing zero on fade-in)"));
}

// While the clock stands nothing may fade in.
Routine ZELK_AudioProbe::RecoverAfterFreeze(Recoveries& recoveries) {
    constexpr float kFrozenTime = 0.5f;  // s
    bool zeroedOk = false;
    co_await SilenceAt(0, zeroedOk);

    float maxWhileFrozen = 0;
    int frozenTicks = 0;
    // The timer counts real time, so the loop ends although the scale is 0. The first sample is
    // taken before any frame has passed.
    for (const Timer frozen; frozen.Elapsed() < kFrozenTime; co_await NextFrame()) {
        maxWhileFrozen = std::max(maxWhileFrozen, LoudestVolume());
        ++frozenTicks;
    }

    // The recovery is judged at normal speed. Until here the scale was 0.
    Time::scale = 1;
    const Timer timer;
    co_await WaitUntilAudible(kRecoveryTime);
    const bool regained = LoudestVolume() > 0;
    recoveries.Add(Join("ts=0 frozenTicks=", frozenTicks, " maxWhileFrozen=", F4(maxWhileFrozen), " recoveredOnResume=", regained,
                        " in=", F3(regained ? timer.Elapsed() : 0), "s"),
                   zeroedOk && maxWhileFrozen == 0 && regained,
                   Join("ts=0: zeroedOk=", zeroedOk, " maxWhileFrozen=", maxWhileFrozen, " recoveredAfterResume=", regained,
                        regained ? "" : Join(" (still silent ", kRecoveryTime, " s after the clock resumed)")));
}

// For all sections

Routine ZELK_AudioProbe::WaitUntilAudible(float atMost) {
    return WaitUntil([this] { return LoudestVolume() > 0; }, atMost);
}

// Collected anew on each call, so no plain pointer is kept across a wait. A layer gives up to two
// sources, and empty layers or missing sources are passed over: two full layers and one with only
// its first source give five.
std::vector<AudioSource*> ZELK_AudioProbe::EngineSources() const {
    std::vector<AudioSource*> sources;
    for (const std::optional<Layer>& layer : audio->engineSounds) {
        if (layer && layer->audioSourceOn) sources.push_back(layer->audioSourceOn.get());
        if (layer && layer->audioSourceOff) sources.push_back(layer->audioSourceOff.get());
    }
    return sources;
}

float ZELK_AudioProbe::LoudestVolume() const {
    // Stays 0 without any sources, so silence and absence look alike here.
    float loudest = 0;
    for (const AudioSource* const source : EngineSources()) loudest = std::max(loudest, source->volume);
    return loudest;
}

void ZELK_AudioProbe::StartEngine() {
    // Does nothing without an engine, or with one that runs already.
    if (carEngine && !carEngine->engineRunning) car->StartEngine();
}
