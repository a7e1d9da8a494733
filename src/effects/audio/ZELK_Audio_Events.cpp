// Gear changes, blow-offs and backlash: found in the physics step, queued, and played at the start of the next frame.
#include <algorithm>

#include "effects/audio/ZELK_Audio.h"
#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using namespace engine;
using GearState = ZELK_Gearbox::GearState;

// What changed while nobody listened makes no sound.
void ZELK_Audio::SeedEventLatches() {
    // Drops events still queued from before the pause, so DrainEvents cannot play them late.
    pendingEventCount = 0;
    // Shutdown compares this with the present state. Seeding it with the real state keeps an
    // engine that is already off from counting as one that has just stopped.
    wasEngineRunning = cachedEngine && cachedEngine->engineRunning;
    engineStopPending = wasExhaustPopping = false;
    peakBoostPsiBeforeLift = backlashCooldownTimer = 0;
    // Starting at the present load makes the first difference in DetectBacklash about zero.
    // Starting at 0 with the throttle open would look like a jolt.
    smoothedBacklashLoad = cachedEngine ? ResolveEngineLoad() : 0;
    if (cachedGearbox) {
        lastGearState = static_cast<int>(cachedGearbox->currentGearState.gearState);
        lastGearForAudio = cachedGearbox->currentGear;
    }
    audioEventLatchesSeeded = true;
}

void ZELK_Audio::DetectEvents() {
    // The first step after a reset only records the state; comparisons begin with the step after
    // it.
    if (!audioEventLatchesSeeded) return SeedEventLatches();
    DetectBlowOff();
    // The two calls below dereference cachedGearbox without a test of their own. The blow-off
    // needs only the engine, so it comes first.
    if (!cachedGearbox) return;
    DetectGearChange();
    DetectBacklash();
}

// The boost is already falling when the valve opens, so the strength comes from its recent peak.
void ZELK_Audio::DetectBlowOff() {
    constexpr float kPeakDecay = 0.96f;  // in a step
    const ZELK_Engine* const engine = cachedEngine.get();
    if (!engine || !engine->turboCharged) return;
    if (!engine->turboBlowOut) {
        // Keeps the higher of the present pressure and the fading peak. A peak of 20 psi counts as
        // 19.2 after one step and as about 10 after 17.
        peakBoostPsiBeforeLift = std::max(peakBoostPsiBeforeLift * kPeakDecay, engine->turboChargePsi);
        return;
    }
    const float boost = std::max(engine->turboChargePsi, peakBoostPsiBeforeLift);
    // A peak of 15 psi with a maximum of 20 gives strength 0.75; a maximum of 0 gives strength 0
    // instead of a division by zero. While turboBlowOut stays set, further steps queue more
    // events, and PlayBlowOff ignores those that come while its voice is still loud.
    Enqueue(EngineAudioEvent::TurboBlowOff, engine->maxTurboChargePsi > 0 ? Clamp01(boost / engine->maxTurboChargePsi) : 0);
    peakBoostPsiBeforeLift = 0;
}

// Nothing is compared during a shift, so that it sounds once, when the gear is in.
void ZELK_Audio::DetectGearChange() {
    const ZELK_Gearbox& gearbox = *cachedGearbox;
    // The latches keep the gear from before the shift, so the comparison afterwards spans the
    // whole change.
    if (gearbox.shiftingNow) return;
    const GearState state = gearbox.currentGearState.gearState;
    // A change of state outranks a change of number, so going from neutral into a gear queues one
    // GearShift and no upshift besides.
    if (static_cast<int>(state) != lastGearState) {
        Enqueue(state == GearState::InReverseGear ? EngineAudioEvent::GearEngageReverse
                : state == GearState::Neutral     ? EngineAudioEvent::GearEngageNeutral
                                                  : EngineAudioEvent::GearShift);
    } else if (gearbox.currentGear != lastGearForAudio) {
        Enqueue(gearbox.currentGear < lastGearForAudio ? EngineAudioEvent::GearDownshift : EngineAudioEvent::GearUpshift);
    }
    // Both latches are renewed whichever branch ran; otherwise the gear number that came with a
    // change of state would sound as a second shift in the next step.
    lastGearState = static_cast<int>(state);
    lastGearForAudio = gearbox.currentGear;
}

// A sudden change of load throws the teeth of a rolling drivetrain across their play.
void ZELK_Audio::DetectBacklash() {
    constexpr float kLoadSmoothing = 8;  // 1/s
    constexpr float kMaxClutch = 0.4f;
    constexpr float kMinSpeed = 3;     // km/h
    constexpr float kCooldown = 0.3f;  // s

    // Runs down before the early returns, so the pause also passes while the car is out of gear.
    if (backlashCooldownTimer > 0) backlashCooldownTimer -= Time::Delta();
    // Measured against the old average, before the next line moves it. If load jumps from 0.1 to
    // 0.9, change is 0.8.
    const float load = ResolveEngineLoad(), change = std::abs(load - smoothedBacklashLoad);
    // The exponent makes the speed of following independent of the step length. With steps of 0.02
    // s the average closes about 15% of the gap each time.
    smoothedBacklashLoad = Mix(smoothedBacklashLoad, load, 1 - std::exp(-kLoadSmoothing * Time::Delta()));

    if (gearboxSound.backlashAudioClips.empty() || !cachedEngine || !cachedEngine->engineRunning) return;
    const bool inGear = !cachedGearbox->shiftingNow && cachedGearbox->currentGearState.gearState == GearState::InForwardGear;
    const bool rolling = inGear && cachedEngine->GetEffectiveClutchInput() < kMaxClutch && CarController()->absoluteSpeed() > kMinSpeed;
    if (rolling && backlashCooldownTimer <= 0 && change >= gearboxSound.backlashThreshold) {
        // The average lags behind a jump, so change can stay above the threshold for several
        // steps. In 0.3 s it closes about 91% of the gap, which keeps one jolt from being queued
        // repeatedly.
        backlashCooldownTimer = kCooldown;
        Enqueue(EngineAudioEvent::DrivetrainBacklash, std::min(change, 1.0f));
    }
}

void ZELK_Audio::Enqueue(EngineAudioEvent event, float value) {
    // A full queue drops the newcomer and keeps the earlier events; writing on would run past the
    // arrays.
    if (pendingEventCount == kMaxPendingEvents) return;
    pendingEvents[pendingEventCount] = event;
    pendingEventData[pendingEventCount] = value;
    ++pendingEventCount;
}

void ZELK_Audio::DrainEvents() {
    for (int i = 0; i < pendingEventCount; ++i) PlayEvent(pendingEvents[i], pendingEventData[i]);
    pendingEventCount = 0;
}

void ZELK_Audio::PlayEvent(EngineAudioEvent event, float value) {
    const GearboxSound& gears = gearboxSound;
    switch (event) {
        case EngineAudioEvent::GearShift:
        case EngineAudioEvent::GearEngageReverse:
        case EngineAudioEvent::GearEngageNeutral: return PlayGearSound(gears.audioClips, 1);
        case EngineAudioEvent::GearUpshift: return PlayGearSound(gears.audioClips, gears.upshiftPitch);
        case EngineAudioEvent::GearDownshift:
            // Without downshift clips the common ones serve, still at the downshift pitch.
            return PlayGearSound(gears.downshiftAudioClips.empty() ? gears.audioClips : gears.downshiftAudioClips, gears.downshiftPitch);
        case EngineAudioEvent::DrivetrainBacklash: return PlayBacklash(value);
        case EngineAudioEvent::TurboBlowOff: return PlayBlowOff(value);
        case EngineAudioEvent::None: return;
    }
}
