/*
 * Picks the gear and turns the clutch's torque into torque for the differentials. Each physics
 * step first settles the gear state, unless an override holds it, and then sends the torque on,
 * multiplied by the ratio and gearInput. A shift is a routine that waits: while shiftingNow is set
 * the state is held in neutral and no torque passes, until FinishShift puts the target gear in.
 * Requests from the driver and from the automatic both end in StartShift, which takes one at a
 * time.
 */
#include "vehicle/drivetrain/ZELK_Gearbox.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Clutch.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using engine::Clamp01;
using engine::Time;

void ZELK_Gearbox::Reload() {
    // A routine left running could end a later shift too early, since FinishShift looks only at
    // shiftingNow.
    shift.Stop();
    shiftingNow = false;
    currentGearState.gearState = defaultGearState;
    chosenBySelector = false;
    lastTimeShifted = 0;
    currentGear = TargetGear = 0;
    gearInput = 0;
    receivedTorqueAsNM = producedTorqueAsNM = 0;
    shiftEntryThrottle = shiftEntryRPM = 0;
    shiftStartTime = 0;
    outputEvent.Raise({0});  // what comes next must not go on with the last one
}

void ZELK_Gearbox::OnPhysicsStep() {
    if (!CarController()) return;
    if (!overrideGear) ChooseGearState();
    Output();
}

void ZELK_Gearbox::OnFrame() { lastTimeShifted = engine::Clamp(lastTimeShifted - Time::Delta(), 0, 10); }

void ZELK_Gearbox::ChooseGearState() {
    currentGear = InRange(currentGear);  // an override, or a longer table, may have left any number
    GearState& state = currentGearState.gearState;
    const bool hasSelector = transmissionType == TransmissionType::Automatic_DNRP;
    if (hasSelector) FollowSelector();
    else if (chosenBySelector && !IsInReverseGear()) state = GearState::InForwardGear;  // its neutral and park go with it
    // Kept for the next step, so that leaving Automatic_DNRP puts the state back to forward just
    // once and a neutral chosen later stays.
    chosenBySelector = hasSelector;
    if (transmissionType != TransmissionType::Manual) AutomaticShifts();

    // The order sets the priority: a forced reverse beats a forced neutral, and a running shift
    // beats both. The neutral of a shift overwrites the old state, which is why FinishShift has to
    // write the new one.
    if (forceToNGear) state = GearState::Neutral;
    if (forceToRGear) state = GearState::InReverseGear;
    if (shiftingNow) state = GearState::Neutral;
    gearInput = state == GearState::InReverseGear || state == GearState::InForwardGear ? 1 : 0;
}

void ZELK_Gearbox::FollowSelector() {
    GearState& state = currentGearState.gearState;
    switch (automaticGearSelector) {
        case SemiAutomaticDNRPGear::D: state = GearState::InForwardGear; break;
        case SemiAutomaticDNRPGear::N: state = GearState::Neutral; break;
        case SemiAutomaticDNRPGear::P: state = GearState::Park; break;
        case SemiAutomaticDNRPGear::R:
            // The speed counts only on the way into reverse. With a limit of 20, a car at 25 km/h
            // gets neutral and is asked again in each step until it has slowed to 20.
            if (state != GearState::InReverseGear)
                state = CarController()->speed <= maxSpeedToShiftReverse ? GearState::InReverseGear : GearState::Neutral;
            break;
    }
}

void ZELK_Gearbox::AutomaticShifts() {
    // This call also fills targetSpeeds, which the two checks below index, so it has to come
    // before them.
    if (TargetSpeeds().empty()) return;
    const bool up = WantsShiftUp();
    const int lower = DownshiftGear();

    if (!dontShiftTimer) lastTimeShifted = 0;
    // FinishShift sets the timer to 1 and OnFrame counts it down, so the next automatic shift
    // comes about a second later.
    if (shiftingNow || lastTimeShifted > 0.02f) return;
    // A wanted downshift goes before an upshift.
    if (lower < currentGear) ShiftToGear(lower);
    else if (up) ShiftUp();
}

bool ZELK_Gearbox::WantsShiftUp() {
    if (currentGearState.gearState != GearState::InForwardGear) return false;  // also who rolls in neutral stays there
    ZELK_CarController& car = *CarController();
    const ZELK_Engine* const engine = car.Engine();
    const float reachable = engine ? 0.95f * engine->maxEngineRPM : shiftUpRPM;  // the limiter holds the engine near its red line
    // With a target speed of 100 km/h and a threshold of 0.8, the gear is kept below 80. Both the
    // wheels and the car must reach that, so wheels that merely spin do not cause an upshift.
    const float enough = targetSpeeds[currentGear] * shiftThreshold;
    return car.engineRPM >= std::min(shiftUpRPM, reachable) && car.wheelRPM2Speed >= enough && car.speed >= enough;
}

// Gives the gear to drop to, or the current one if there is nothing to do. It may skip gears: with
// targets of 39, 68, 102 and 138 km/h, a car at 60 in the fourth gear at low engine speed goes
// straight to index 1.
int ZELK_Gearbox::DownshiftGear() {
    const bool driving = currentGearState.gearState == GearState::InForwardGear && !forceToNGear && !forceToRGear && !shiftingNow;
    if (!driving || currentGear < 1) return currentGear;

    ZELK_CarController& car = *CarController();
    // The minimum keeps a downshift from ever asking for a higher gear.
    const int eligible = std::min(EligibleGear(), currentGear);
    if (car.engineRPM <= shiftDownRPM) return eligible;

    // Nearly at rest the clutch slips: the engine is fast, but a high gear would not move the car.
    const ZELK_Clutch* const clutch = car.Clutch();
    const bool slipping = clutch && clutch->automaticClutch && !clutch->overrideClutch && car.absoluteSpeed() <= 10;
    if (!slipping || eligible == currentGear) return currentGear;
    const ZELK_Engine* const engine = car.Engine();
    const float rpm = car.GetAverageDrivenWheelEngineRPM(gearRatios[eligible]);
    // The lower gear is taken only if the wheels would not turn the engine past the upshift speed
    // or the red line there; otherwise the next shift would go straight up again.
    return rpm < shiftUpRPM && (!engine || rpm < engine->maxEngineRPM) ? eligible : currentGear;
}

// The lowest gear that reaches the car's speed.
int ZELK_Gearbox::EligibleGear() {
    const auto fast = std::ranges::find_if(targetSpeeds, [speed = CarController()->speed](float target) { return speed < target; });
    return fast == targetSpeeds.end() ? 0 : static_cast<int>(fast - targetSpeeds.begin());
}

// The last gear belongs to the maximum speed and the others follow by ratio. At 200 km/h and the
// default ratios the first gear gets 200 * 0.85 / 4.35, about 39 km/h. The list is rebuilt in each
// call, so changed ratios count at once.
const std::vector<float>& ZELK_Gearbox::TargetSpeeds() {
    const ZELK_CarController* const car = CarController();
    const float maximumSpeed = car ? car->maximumSpeed : 0;
    targetSpeeds.resize(gearRatios.size());
    for (std::size_t gear = 0; gear < gearRatios.size(); ++gear)
        targetSpeeds[gear] = gearRatios[gear] != 0 ? maximumSpeed * gearRatios.back() / gearRatios[gear] : 0;
    return targetSpeeds;
}

std::vector<float> ZELK_Gearbox::GearRPMs() {
    ZELK_CarController* const car = CarController();
    const ZELK_Engine* const engine = car ? car->Engine() : nullptr;
    std::vector<float> rpms(gearRatios.size());
    for (std::size_t gear = 0; gear < gearRatios.size(); ++gear)
        if (engine && gearRatios[gear] != 0) rpms[gear] = engine->maxEngineRPM / gearRatios[gear];
    return rpms;
}

float ZELK_Gearbox::CurrentGearRatio() const {
    if (gearRatios.empty()) return 0;
    return IsInReverseGear() ? -ReverseGearRatio() : gearRatios[InRange(currentGear)];
}

// Also 0 during a shift, because ChooseGearState has then set gearInput to 0.
float ZELK_Gearbox::EngagedRatio() const { return gearInput > 0 ? std::abs(CurrentGearRatio()) : 0; }

float ZELK_Gearbox::ReverseGearRatio() const {
    if (gearRatios.empty()) return 0;
    return useDedicatedReverseRatio && reverseGearRatio > 0 ? reverseGearRatio : gearRatios.front();
}

float ZELK_Gearbox::LastForwardGearRatio() const { return gearRatios.empty() ? 0 : gearRatios.back(); }

// Without gears this still gives 0, so whoever indexes gearRatios with it must test for an empty
// list first.
int ZELK_Gearbox::InRange(int gear) const { return std::clamp(gear, 0, std::max(0, static_cast<int>(gearRatios.size()) - 1)); }

bool ZELK_Gearbox::SelectorAllows(SemiAutomaticDNRPGear needed) const {
    return transmissionType != TransmissionType::Automatic_DNRP || automaticGearSelector == needed;
}

void ZELK_Gearbox::ShiftUp() {
    if (forceToNGear || !SelectorAllows(SemiAutomaticDNRPGear::D)) return;
    if (IsInReverseGear()) StartShift(0);
    else if (currentGear + 1 < std::ssize(gearRatios)) StartShift(currentGear + 1);
}

void ZELK_Gearbox::ShiftDown() {
    if (forceToNGear || !SelectorAllows(SemiAutomaticDNRPGear::D)) return;
    // With a selector this point is reached only in D, where ShiftReverse refuses, so the first
    // gear is the lowest there.
    if (currentGear > 0) StartShift(currentGear - 1);
    else ShiftReverse();
}

void ZELK_Gearbox::ShiftReverse() {
    if (SelectorAllows(SemiAutomaticDNRPGear::R)) ShiftToGear(-1);
}

// Does not ask the selector, so the callers do that where it matters. The speed is checked for
// reverse only.
void ZELK_Gearbox::ShiftToGear(int gear) {
    const ZELK_CarController* const car = CarController();
    const bool tooFast = gear < 0 && car && car->speed > maxSpeedToShiftReverse;
    if (!tooFast) StartShift(gear);
}

void ZELK_Gearbox::ShiftToN() {
    if (shiftingNow) return;
    GearState& state = currentGearState.gearState;
    state = state == GearState::Neutral ? GearState::InForwardGear : GearState::Neutral;
    // Otherwise the first step after a change away from Automatic_DNRP would undo the neutral
    // chosen here.
    chosenBySelector = false;
}

void ZELK_Gearbox::StartShift(int gear) {
    // A request during a shift is dropped, not queued.
    if (!shiftingNow) shift = StartRoutine(Shift(gear));
}

engine::Routine ZELK_Gearbox::Shift(int gear) {
    const ZELK_CarController* const car = CarController();
    shiftingNow = true;
    TargetGear = gear;
    // Throttle, engine speed and time at the start are what TryGetShiftThrottle measures the shift
    // against.
    shiftEntryThrottle = car ? car->throttleInput_P : 0;
    shiftEntryRPM = car ? car->engineRPM : 0;
    shiftStartTime = Time::Now();

    co_await engine::Seconds(shiftingTime);
    FinishShift();
}

void ZELK_Gearbox::FinishShift() {
    if (!shiftingNow) return;
    lastTimeShifted = 1;
    currentGearState.gearState = TargetGear < 0 ? GearState::InReverseGear : GearState::InForwardGear;
    // Reverse has the target -1, which becomes index 0; only the gear state tells it from the
    // first gear.
    currentGear = InRange(TargetGear);
    shiftingNow = false;
}

// Works out the throttle for a running shift from the engine speed that the wheels will demand in
// the next gear. On false, throttle is 0 and must not be used in place of the pedal.
bool ZELK_Gearbox::TryGetShiftThrottle(float currentEngineRPM, float rawPedal, float& throttle) {
    throttle = 0;
    ZELK_CarController* const car = CarController();
    if (!revMatchOnShift || !shiftingNow || overrideGear || !car || gearRatios.empty()) return false;

    const ZELK_Engine* const engine = car->Engine();
    const float idle = engine ? engine->minEngineRPM : 0;
    const float redLine = engine ? engine->maxEngineRPM : idle + 5000;
    const float ratio = TargetGear < 0 ? ReverseGearRatio() : gearRatios[InRange(TargetGear)];
    const float nextRPM = car->GetAverageDrivenWheelEngineRPM(std::abs(ratio));
    if (nextRPM <= idle) return false;

    // A blip up to the speed of the next gear, or the throttle held while the clutch opens, whichever is more.
    const float blip = Clamp01((nextRPM - currentEngineRPM) * revMatchGain);

    // Share of the shift that has passed; the small minimum avoids a division by zero when
    // shiftingTime is 0.
    const float elapsed = static_cast<float>(Time::Now() - shiftStartTime) / std::max(shiftingTime, 0.0001f);
    const float ceiling = std::min(redLine - revMatchLimiterHeadroom, shiftEntryRPM + revMatchFlareRise);
    const float band = std::max(0.03f * (redLine - idle), 150.0f);
    // Fades the held throttle out below the ceiling instead of cutting it. With idle at 1000, red
    // line at 7000 and a shift begun at 4000 rpm, the ceiling is 4400 and the band 180, so at 4310
    // rpm half of the hold is left.
    const float room = Clamp01((ceiling - currentEngineRPM) / band);
    const float hold = elapsed < shiftThrottleHoldFraction ? room * shiftThrottleHold * shiftEntryThrottle : 0;

    throttle = Clamp01(engine::Mix(rawPedal, std::min(std::max(blip, hold), maxShiftThrottle), revMatchStrength));
    return true;
}

void ZELK_Gearbox::InitGears(int totalGears) {
    static const std::vector<float> kRatios[] = {
        {1},
        {2, 1},
        {2, 1.5f, 1},
        {2.86f, 1.62f, 1, 0.72f},
        {4.23f, 2.52f, 1.66f, 1.22f, 1},
        {4.35f, 2.5f, 1.66f, 1.23f, 1, 0.85f},
        {4.5f, 2.5f, 1.66f, 1.23f, 1, 0.9f, 0.8f},
        {4.6f, 2.5f, 1.86f, 1.43f, 1.23f, 1.05f, 0.9f, 0.72f},
    };
    // A count outside the table gives that many ratios of 0, to be filled in by hand, and a
    // negative one gives an empty list. The other methods test for both before they divide or
    // index.
    const bool known = totalGears >= 1 && totalGears <= std::ssize(kRatios);
    gearRatios = known ? kRatios[totalGears - 1] : std::vector<float>(std::max(0, totalGears));
}

// Stops a running shift first, so that it cannot write its own gear over the one given here.
void ZELK_Gearbox::OverrideGear(int targetGear, float targetGearInput, GearState gearState) {
    shift.Stop();
    shiftingNow = false;
    currentGear = targetGear;
    gearInput = targetGearInput;
    currentGearState.gearState = gearState;
    overrideGear = true;
}

void ZELK_Gearbox::OverrideRecordedGear(int gear, float recordedGearInput, int gearState) {
    // Clamped as a number before the cast, so that no value outside the enum gets in: a recorded 7
    // becomes InForwardGear.
    const int state = std::clamp(gearState, static_cast<int>(GearState::Park), static_cast<int>(GearState::InForwardGear));
    OverrideGear(InRange(gear), engine::Clamp01(recordedGearInput), static_cast<GearState>(state));
}

void ZELK_Gearbox::DisableOverride() {
    overrideGear = false;
    currentGear = InRange(currentGear);
}

void ZELK_Gearbox::Output() {
    // 200 N m in a gear of 4.35 become 870, or 435 for each of two differentials. The ratio is
    // negative in reverse, which turns the torque round.
    producedTorqueAsNM = receivedTorqueAsNM * CurrentGearRatio() * gearInput;
    const int differentials = CarController()->ActiveDifferentials();
    outputEvent.Raise({differentials > 0 ? producedTorqueAsNM / static_cast<float>(differentials) : 0});
}
