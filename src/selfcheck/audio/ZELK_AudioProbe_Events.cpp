// What happens in one physics step must be heard once in a frame: no blow-off is dropped, and no gear change sounds twice.
#include <algorithm>

#include "engine/audio/AudioSource.h"
#include "selfcheck/ZELK_Undo.h"
#include "selfcheck/audio/ZELK_AudioProbe.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;
using namespace ZELK_BenchText;
using GearState = ZELK_Gearbox::GearState;

namespace {

// The texts of both checks name this window as 0.5 s and must change with it.
constexpr float kListenTime = 0.5f;  // s after an event in which it must sound
constexpr float kPause = 0.5f;       // s between events

constexpr const char* kWhatFailsBlowOff =
    ". WHAT FAILS THIS: the audio module's blow-off flag is true for exactly one physics step, so reading it once per frame sees it only "
    "when it was set on the last physics step before the frame, about half the time at this frame rate; latching the event in the "
    "physics step is deterministic; the sample is 10 lifts rather than 5 because an 80 % bar over 5 attempts leaves a once-per-frame "
    "reading a chance of about 19 % to survive a single run, while over 10 it is low single digits.";
constexpr const char* kWhyFromFirstGear =
    " (required — a Neutral start would let leg 1 pass for a detector with no shiftingNow gate, since there would be no forced-Neutral "
    "transition to double-fire on)";
constexpr const char* kWhatFailsShift =
    " WHAT FAILS THIS: the legacy 'lastGear != currentGear' detector reads 0 on both, because ShiftTo clamps reverse to gear index 0; a "
    "gearState detector without the shiftingNow gate reads 2 on both, because a shift in flight parks gearState in Neutral and restores "
    "it on completion.";

}

// What the vehicle reached before the two checks
struct ZELK_AudioProbe::Arming {
    // Each flag is read again after its wait, because a wait may also end by running out of time.
    // The checks demand stopped and, for the shifts, inFirst; gearZero is only reported.
    bool stopped = false, gearZero = false, inFirst = false;
};

// Sums over all lifts. An attempt that did not spool up can still be heard, so the two counts are
// independent and the check sets a bar for each.
struct ZELK_AudioProbe::Lifts {
    int spooled = 0, heard = 0;
    float worstLatency = 0;  // s
    float listened = 0;      // s ...
    int frames = 0;          // ... in so many frames
    std::string firstMiss;
};

struct ZELK_AudioProbe::ShiftLeg {
    // Silence and a double sound both fail, and so does a shift that never reached its target
    // gear, even if it made exactly one sound.
    bool SoundedOnce() const { return arrived && oneShots == 1 && latency >= 0; }
    std::string Text() const {
        return Join(": pooled one-shots +", oneShots, " (must be exactly 1), reached ", target, "=", arrived, ", first play at ",
                    F3(latency), " s. ");
    }

    GearState target;
    bool arrived = false;
    int oneShots = 0;
    float latency = -1;  // s, -1: nothing played
};

Routine ZELK_AudioProbe::RunEventOneShots() {
    if (!carEngine || !gearbox)
        co_return Skip("audio-events-section-skipped",
                       "Vehicle has no ZELK_Engine and/or ZELK_Gearbox, so the fixed-step event latch has nothing to observe. engine=",
                       static_cast<bool>(carEngine), " gearbox=", static_cast<bool>(gearbox));
    // Held by the whole section, so that both checks run with automatic reverse off. Coming to
    // rest has to precede them, since they rely on what it records in arming.
    ZELK_Undo undo;
    undo.Set(*input, &ZELK_Input::autoReverse, false);  // the brake at rest would engage reverse
    Arming arming;
    co_await ComeToRestInFirst(arming);

    undo.Set(*carEngine, &ZELK_Engine::turboCharged, true);
    co_await RunBlowOffCheck(arming);
    co_await RunReverseShiftCheck(arming);
}

Routine ZELK_AudioProbe::ComeToRestInFirst(Arming& arming) {
    const auto stopped = [this] { return car->absoluteSpeed() < 1; };
    const auto gearZero = [this] { return gearbox->currentGear == 0 && !gearbox->shiftingNow; };
    const auto forward = [this] { return gearbox->currentGearState.gearState == GearState::InForwardGear; };
    // The index alone is not enough: it is 0 in reverse as well, so the state must also say
    // forward.
    const auto inFirst = [&] { return gearZero() && forward(); };

    Hold(*input, {.brakeInput = 1, .handbrakeInput = 1});
    co_await WaitUntil(stopped, 15);
    arming.stopped = stopped();

    // The brake is let go while the handbrake still holds the vehicle in place for the shifts that
    // follow.
    Hold(*input, {.handbrakeInput = 1});
    co_await WaitUntil(gearZero, 12);
    arming.gearZero = gearZero();

    if (!forward()) gearbox->ShiftToGear(0);
    co_await WaitUntil(inFirst, 5);
    arming.inFirst = inFirst();
    co_await WaitReal(kPause);
}

// At a frame rate at which a frame holds several physics steps
Routine ZELK_AudioProbe::RunBlowOffCheck(const Arming& arming) {
    constexpr int kLifts = 10, kRequired = 8;
    // An undo of its own, so that the frame rate is back to normal before the shift check begins.
    ZELK_Undo undo;
    // With vertical sync on, the display could set the pace in place of the target rate. At 25 fps
    // a frame lasts 40 ms, which would hold two physics steps of 20 ms.
    undo.Set(Time::verticalSync, 0);
    undo.Set(Time::targetFrameRate, 25);

    Lifts lifts;
    for (int attempt = 0; attempt < kLifts; ++attempt) co_await SpoolAndLift(attempt, lifts);

    // The measured frame time goes into the text, since the pinned rate is a request. Both
    // divisions are guarded, against no frames here and against a step of 0 below.
    const float meanFrame = lifts.frames > 0 ? lifts.listened / static_cast<float>(lifts.frames) : 0, step = Time::stepLength;
    Check("audio-blowoff-not-dropped", arming.stopped && lifts.spooled >= kRequired && lifts.heard >= kRequired, "turbo blow-off heard on ",
          lifts.heard, " of ", kLifts, " lifts at a pinned 25 fps (measured mean frame ", F1(meanFrame * 1000), " ms against a ",
          F1(step * 1000), " ms fixed step, i.e. ", step > 0 ? F2(meanFrame / step) : "?",
          " fixed steps per rendered frame). Required >= ", kRequired, ". worstLatency=", F3(lifts.worstLatency),
          " s. ARMING: spooled to >= 7 psi on ", lifts.spooled, " of ", kLifts, " attempts (required >= ", kRequired,
          "), carStopped=", arming.stopped, kWhatFailsBlowOff, lifts.firstMiss.empty() ? "" : " | FIRST MISS: ", lifts.firstMiss);
}

Routine ZELK_AudioProbe::SpoolAndLift(int attempt, Lifts& lifts) {
    const auto spooled = [this] { return car->engineRPM >= 5500 && carEngine->turboChargePsi >= 7; };
    const auto blowing = [this] { return audio->blowSound.audioSource && audio->blowSound.audioSource->Playing(); };
    // The old sound must have ended too, or the next lift would find it still playing and count it
    // as its own.
    const auto calm = [&] { return car->engineRPM < 2500 && carEngine->turboChargePsi < 1 && !blowing(); };

    Hold(*input, {.throttleInput = 1, .handbrakeInput = 1});
    co_await WaitUntil(spooled, 8);
    // Asked again because the wait may have timed out. The attempt goes on either way, but without
    // ready it does not count as spooled.
    const bool ready = spooled();
    if (ready) ++lifts.spooled;

    Hold(*input, {.handbrakeInput = 1});
    const Timer lift;
    // At least one frame passes before the first look, and the loop ends with the frame in which
    // the sound is found. The latency is therefore rounded up to whole frames.
    do {
        co_await NextFrame();
        ++lifts.frames;
    } while (!blowing() && lift.Elapsed() < kListenTime);
    lifts.listened += lift.Elapsed();

    if (blowing()) {
        ++lifts.heard;
        lifts.worstLatency = std::max(lifts.worstLatency, lift.Elapsed());
    } else if (lifts.firstMiss.empty()) {
        lifts.firstMiss = Join("attempt ", attempt, ": nothing played within 0.5 s of the lift (spooled=", ready,
                               " rpm=", F0(car->engineRPM), " psi=", F2(carEngine->turboChargePsi), ")");
    }
    co_await WaitUntil(calm, 6);
}

// Reverse has the index of the first gear, and a shift passes through neutral: neither may deceive the module.
Routine ZELK_AudioProbe::RunReverseShiftCheck(const Arming& arming) {
    Hold(*input, {.handbrakeInput = 1});
    co_await WaitReal(kPause);
    ZELK_Undo undo;
    // Taken before the first shift, so that the gear held now is the one to return to.
    undo.KeepGear(gearbox.get());

    ShiftLeg toReverse{GearState::InReverseGear}, toFirst{GearState::InForwardGear};
    gearbox->ShiftReverse();
    co_await ListenToShift(toReverse);
    co_await WaitReal(kPause);
    gearbox->ShiftToGear(0);
    co_await ListenToShift(toFirst);

    const std::size_t gearClips = audio->gearboxSound.audioClips.size();
    // Without clips there is nothing to hear. The flag gearZero is left out because inFirst
    // already includes a gear index of 0.
    const bool armed = gearClips > 0 && arming.stopped && arming.inFirst;
    Check("audio-shift-reverse-audible", armed && toReverse.SoundedOnce() && toFirst.SoundedOnce(), "1st -> R", toReverse.Text(),
          "R -> 1st", toFirst.Text(), "Window 0.5 s each, shiftingTime=", F2(gearbox->shiftingTime),
          " s. ARMING: carStopped=", arming.stopped, " reachedGearIndex0=", arming.gearZero, " startedInForwardGear=", arming.inFirst,
          kWhyFromFirstGear, " gearClips=", gearClips, ", autoReverse forced off for the section.", kWhatFailsShift);
}

Routine ZELK_AudioProbe::ListenToShift(ShiftLeg& leg) {
    // Read before the first frame of the window, so that one-shots from earlier events drop out of
    // the difference.
    const int baseline = audio->PooledOneShotCount();
    for (const Timer timer; timer.Elapsed() < kListenTime;) {
        co_await NextFrame();
        // Latched: once the target state has been seen, a later change of state does not take it
        // back.
        leg.arrived |= gearbox->currentGearState.gearState == leg.target;
        // Overwritten in every frame, not added up. The loop does not stop at the first sound, as
        // only the full window can show a second one.
        leg.oneShots = audio->PooledOneShotCount() - baseline;
        if (leg.latency < 0 && leg.oneShots > 0) leg.latency = timer.Elapsed();
    }
}
