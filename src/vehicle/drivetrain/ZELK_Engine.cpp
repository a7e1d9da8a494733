/*
 * Turns the throttle into fuel and the fuel into engine speed, step by step. Fuel lifts a raw
 * wanted speed, friction and cuts lower it, the driven wheels pull it toward their own, and
 * engineRPM follows it smoothly. The torque made from the same fuel then leaves through
 * outputEvent. Fuel limits, torque multipliers and auxiliary requests gather between steps and are
 * used up by the next one. Starting runs in a delayed routine, while vibration and changes of the
 * top speed are handled per frame.
 */
#include "vehicle/drivetrain/ZELK_Engine.h"

#include <cmath>
#include <numbers>

#include "damage/ZELK_DamageMechanics.h"
#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "engine/math/Smoothing.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Clutch.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using engine::Clamp;
using engine::Clamp01;
using engine::Fraction;
using engine::Mix;
using engine::Time;

void ZELK_Engine::OnCreate() {
    ZELK_Component::OnCreate();
    // Noted here so that the first frame does not take the starting value for a change.
    maximumSpeed_Old = maximumSpeed;
    if (autoCalculateDifferentialRatio) UpdateMaximumSpeed();
}

void ZELK_Engine::OnStart() {
    // UpdateLoad overwrites engineAccelerationRate in each step, so the authored rate has to be
    // kept aside as its base.
    if (enableDynamicAcceleration) baseEngineAccelerationRate = engineAccelerationRate;
    CheckAndCreateNMCurve();
}

void ZELK_Engine::Reload() {
    engineStarting = false;
    engineRPM = wantedEngineRPMRaw = engineRunning ? minEngineRPM : 0;
    engineVelocity = 0;
    multiplier = damageTorqueMultiplier = 1;
    auxiliaryRPMRequest = auxiliaryLoadRequest = auxiliaryLoad = 0;
    fuelInput = idleInput = producedTorqueAsNM = 0;
    cutFuel = launchControlActive = turboBlowOut = false;
    revLimiterTimer = launchControlTimer = 0;
    if (turboCharged) turboChargePsi = 0;
    if (simulateEngineTemperature) engineTemperature = ambientTemperature + 20;
    engineLoad = engineVibrationPhase = knockFactor = 0;
    sensitiveEngineInertia = engineInertia;
    outputEvent.Raise({0});  // what comes next must not go on with the last one
}

// The order matters: RPM needs the fuel from Inputs, and GenerateKW needs the knock from RPM, the
// boost from TurboCharger and the new temperature.
void ZELK_Engine::OnPhysicsStep() {
    if (!CarController()) return;
    Inputs();
    RPM();
    TurboCharger();
    EngineTemperature();
    GenerateKW();
    NegativeFeedback();
    outputEvent.Raise({producedTorqueAsNM});
}

void ZELK_Engine::OnFrame() {
    if (autoCalculateDifferentialRatio && maximumSpeed != maximumSpeed_Old) UpdateMaximumSpeed();
    maximumSpeed_Old = maximumSpeed;
    UpdateEngineVibration(Time::Delta());
}

void ZELK_Engine::Inputs() {
    // Taken and reset before the early return, so that a limit does not outlast its step even
    // while the speed is overridden.
    const float limit = fuelLimit;
    fuelLimit = 1;
    if (overrideEngineRPM && !replayOverrideKeepsInputs) return;

    // The idle controller fades out around idle: with 750 rpm the band is 75, so it gives full
    // fuel at 675, half at 750 and none at 825.
    const float band = minEngineRPM / 10;
    idleInput = engineRPM <= minEngineRPM + band ? 1 - Fraction(minEngineRPM - band, minEngineRPM + band, engineRPM) : 0;
    fuelInput = Clamp01(CarController()->throttleInput_P + idleInput);

    // The recorded cut replaces both limiters here, so their timers stand still during such a
    // replay.
    if (replayOverrideKeepsInputs) {
        cutFuel = replayCutFuel;
        if (cutFuel) fuelInput = 0;
    } else {
        RevLimiter();
        LaunchControl();
    }

    // Comes after idle fuel was added, so the limit holds for that too, and it caps the load of a
    // winch or pump as well.
    fuelInput = std::min(fuelInput, limit);
    auxiliaryLoadRequest = std::min(auxiliaryLoadRequest, limit);
    if (!engineRunning) fuelInput = idleInput = 0;
}

// At a limit the fuel is cut during the first 30 % of each period.
bool ZELK_Engine::CutsNow(float& timer) const {
    timer += Time::Delta();
    // At 15 cuts per second a period lasts about 67 ms, of which the first 20 ms are without fuel.
    const float period = 1 / revLimiterCutFrequency;
    return std::fmod(timer, period) < 0.3f * period;
}

constexpr float kCutRate = 20000;  // rpm/s that the engine speed is pulled down during a cut

void ZELK_Engine::RevLimiter() {
    cutFuel = false;
    // This compares the speed the wheels ask for, not engineRPM, which is clamped just above the
    // red line and could not show how far they overrun it.
    if (engineRevLimiter && WheelDrivenRPM() >= maxEngineRPM) {
        cutFuel = true;  // the wheels turn it too fast: no fuel at all
        fuelInput = 0;
        revLimiterTimer = 0;
    } else if (engineRevLimiter && engineRPM >= maxEngineRPM - 100) {
        cutFuel = CutsNow(revLimiterTimer);
        if (!cutFuel) return;
        // Only a driver or idle controller asking for at least half the fuel gets the extra pull;
        // with less, friction brings the speed down. In a step of 0.02 s it takes off 400 rpm.
        if (fuelInput >= 0.5f) wantedEngineRPMRaw -= kCutRate * Time::Delta();
        fuelInput = 0;
    } else {
        revLimiterTimer = 0;
    }
}

void ZELK_Engine::LaunchControl() {
    const ZELK_CarController& car = *CarController();
    launchControlActive = launchControlEnabled && engineRunning && car.throttleInput_P >= launchControlMinThrottle &&
                          car.absoluteSpeed() <= launchControlMaxSpeed && car.direction != -1;
    // Below the launch speed the timer restarts, so each climb back to it begins a new cutting
    // period.
    if (!launchControlActive || engineRPM < launchControlRPM) {
        launchControlTimer = 0;
        return;
    }
    cutFuel = CutsNow(launchControlTimer);
    if (!cutFuel) return;
    fuelInput = 0;
    if (wantedEngineRPMRaw > launchControlRPM) wantedEngineRPMRaw -= kCutRate * Time::Delta();
}

// How the engine revs. Its rates count in thousands of rpm per second.
constexpr float kRpmPerRate = 1000;
constexpr float kFreeRise = 8.5f, kFreeFall = 7.2f;  // times as fast without the car's weight on it
constexpr float kFreeDrag = 200;                     // rpm/s more that it loses at the red line, free and off the throttle
constexpr float kAuxiliaryRise = 1800;               // rpm/s toward the speed that a winch or pump asks for
constexpr float kStalling = 5000;                    // rpm/s that it loses once it is off
constexpr float kInertiaTime = 0.35f;                // s in which the shown speed follows, per unit of inertia

void ZELK_Engine::RPM() {
    // Requests are read and cleared before the override returns, so they never pile up. A cut, a
    // stopped engine or an override grants no load.
    auxiliaryLoad = engineRunning && !cutFuel && !overrideEngineRPM ? auxiliaryLoadRequest : 0;
    const float requestedRPM = auxiliaryRPMRequest;
    auxiliaryRPMRequest = auxiliaryLoadRequest = 0;
    if (overrideEngineRPM) return;

    const float dt = Time::Delta();
    const float before = wantedEngineRPMRaw;
    const float disengagement = GetDrivetrainDisengagement();
    // Runs before UpdateLoad and so works with the load of the previous step.
    UpdateInertia();
    UpdateLoad(disengagement);
    UpdateKnock();

    if (engineRunning) {
        // Free of the wheels, it revs up and down many times faster.
        const float free = engine::SmoothStep(Fraction(0.85f, 0.95f, disengagement));
        // At full fuel and a rate of 0.75 the speed rises by 750 rpm/s in gear, but by 6375 rpm/s
        // once it is free.
        wantedEngineRPMRaw += dt * fuelInput * Mix(1, kFreeRise, free) * engineAccelerationRate * kRpmPerRate;
        wantedEngineRPMRaw -= dt * CalculateEngineFriction() * Mix(1, kFreeFall, free) * engineDecelerationRate * kRpmPerRate;
        if (fuelInput <= 0.1f) wantedEngineRPMRaw -= dt * free * kFreeDrag * SpeedShare();
        WheelFeedback();
        // Needs a fully open drivetrain, since a winch or pump must not drive the car. It only
        // raises the speed, by at most 1800 rpm/s counted from the start of the step.
        if (auxiliaryLoad > 0 && disengagement >= 1)
            wantedEngineRPMRaw = std::max(wantedEngineRPMRaw, std::min(requestedRPM, before + kAuxiliaryRise * dt));
    } else {
        wantedEngineRPMRaw -= kStalling * dt;
    }
    // The 100 rpm above the red line leave room for the limiter, which starts 100 rpm below it, to
    // swing around it.
    wantedEngineRPMRaw = Clamp(wantedEngineRPMRaw, 0, maxEngineRPM + 100);
    // An inertia of 0.2 makes a following time of 0.07 s.
    engineRPM = engine::Follow(engineRPM, wantedEngineRPMRaw, engineVelocity, kInertiaTime * sensitiveEngineInertia, dt);
}

void ZELK_Engine::UpdateInertia() {
    // Speed counts for 70 % and load for 30 %; both at their highest take a quarter off the
    // inertia, so the engine answers faster.
    const float liveliness = Clamp01(0.7f * SpeedShare() + 0.3f * Clamp01(engineLoad));
    sensitiveEngineInertia = Mix(engineInertia, 0.75f * engineInertia, liveliness);
}

void ZELK_Engine::UpdateLoad(float disengagement) {
    engineLoad = CarController()->throttleInput_P;
    // A mostly closed clutch adds the weight of the car: half throttle and a fully tied engine
    // give 0.5 + 0.3 = 0.8. With dynamic acceleration the rate is then 0.8 times its base.
    if (CarController()->Clutch() && disengagement < 0.5f) engineLoad += 0.3f * (1 - disengagement);
    engineLoad = Clamp01(engineLoad);
    if (enableDynamicAcceleration) engineAccelerationRate = baseEngineAccelerationRate * Mix(1.2f, 0.7f, engineLoad);
}

void ZELK_Engine::UpdateKnock() {
    knockFactor = 0;
    if (!enableKnockDetection) return;
    // Knock belongs to high load at low speed: with a red line of 7000 it is strongest up to 2100
    // rpm and gone by 4200. Heat can add to it from 10 degrees above the optimum.
    const float fast = Fraction(0.3f * maxEngineRPM, 0.6f * maxEngineRPM, engineRPM);
    knockFactor = Clamp01((1 - fast) * engineLoad * 0.8f);
    const float tooHot = engineTemperature - optimalTemperature - 10;
    if (simulateEngineTemperature && tooHot > 0) knockFactor = Clamp01(knockFactor + tooHot / 40);
}

// The driven wheels pull the engine speed toward their own, the less the more they spin or lock.
void ZELK_Engine::WheelFeedback() {
    const float clutch = GetEffectiveClutchInput();
    if (clutch >= 0.95f || EngagedRatio() == 0) return;

    ZELK_CarController& car = *CarController();
    const float slip = ZELK_CarController::GetAverageWheelSlip(car.PoweredAxles());
    // Slip and throttle both count squared, so light slip hardly loosens the tie: 0.5 at full
    // throttle gives 2 * 0.25 = 0.5.
    const float spinning = Clamp01(2 * slip * car.throttleInput_V * slip * car.throttleInput_V);
    const float locking = car.brakeInput_V > 0 && slip < 0 ? Clamp01(-slip * car.brakeInput_V) : 0;
    // Closed clutch, no slip and a rate of 1.5 give 2.7 * 1.5 = 4.05 per second, so a step of 0.02
    // s closes about 8 % of the gap.
    const float pull = Mix(2.7f, 1, std::max(spinning, locking)) * (1 - clutch) * engineCouplingToWheelsRate;

    const float wheels = WheelDrivenRPM();
    // Wheels slower than idle would drag the engine down, so while driving off it is held to the
    // launch speed instead.
    const bool launching = wheels <= minEngineRPM && car.throttleInput_P > 0.1f;
    const float target = launching ? GetLaunchRPM() : std::max(wheels, minEngineRPM);
    if (launching && target >= wantedEngineRPMRaw) return;  // it may still rev up
    wantedEngineRPMRaw += (target - wantedEngineRPMRaw) * Clamp01(pull * Time::Delta());
}

// The engine speed that a car is driven off with.
float ZELK_Engine::GetLaunchRPM() {
    const ZELK_Clutch* const clutch = CarController()->Clutch();
    // With engageRPM 1200 and peakRPM 4000, half throttle aims at 2600 rpm. The inner maximum
    // keeps the range from turning round when the peak lies lower.
    const float lowest = std::max(minEngineRPM, clutch ? clutch->engageRPM : 2 * minEngineRPM);
    const float rpm = Mix(lowest, std::max(lowest, peakRPM), CarController()->throttleInput_P);
    return launchControlActive ? std::max(rpm, launchControlRPM) : rpm;
}

float ZELK_Engine::GetEffectiveClutchInput() {
    ZELK_CarController* const car = CarController();
    ZELK_Clutch* const clutch = car ? car->Clutch() : nullptr;
    // A car without a clutch counts as firmly tied.
    if (!clutch) return 0;
    return clutch->forceToPressClutch || clutch->HeldDown() ? 1 : Clamp01(clutch->clutchInput);
}

float ZELK_Engine::GetDrivetrainDisengagement() {
    ZELK_CarController* const car = CarController();
    const ZELK_Gearbox* const gearbox = car ? car->Gearbox() : nullptr;
    const float clutch = GetEffectiveClutchInput();
    // The looser of the two links decides: a gearInput of 0.3 gives 0.7, even with the clutch
    // closed.
    return gearbox ? std::max(clutch, 1 - Clamp01(gearbox->gearInput)) : clutch;
}

float ZELK_Engine::EngagedRatio() {
    const ZELK_Gearbox* const gearbox = CarController()->Gearbox();
    return gearbox ? gearbox->EngagedRatio() : 0;
}

float ZELK_Engine::WheelDrivenRPM() { return CarController()->GetAverageDrivenWheelEngineRPM(EngagedRatio()); }

float ZELK_Engine::SpeedShare() const { return Fraction(minEngineRPM, maxEngineRPM, engineRPM); }

bool ZELK_Engine::CanStartEngine() {
    ZELK_CarController* const car = CarController();
    const ZELK_DamageMechanics* const damage = car ? car->DamageMechanics() : nullptr;
    const bool burning = damage && damage->ActiveAndEnabled() && damage->fireDamage && damage->IsOnFire();
    // A fire that has not reached full intensity still lets the engine start.
    return !burning || damage->FireIntensity01() < 1;
}

void ZELK_Engine::StartEngine() {
    if (engineRunning || engineStarting || !CanStartEngine()) return;
    startEngineRoutine.Stop();  // one may still be under way after a Reload
    startEngineRoutine = StartRoutine(StartEngineDelayed());
}

engine::Routine ZELK_Engine::StartEngineDelayed() {
    engineStarting = true;
    co_await engine::Seconds(1);
    engineStarting = false;
    // Asked again after the delay, because a fire may have grown meanwhile.
    engineRunning = CanStartEngine();
}

void ZELK_Engine::StopEngine() {
    // Without this, a start under way would switch the engine back on after its second.
    startEngineRoutine.Stop();
    engineRunning = engineStarting = false;
}

void ZELK_Engine::LimitFuel(float maxFuel) { fuelLimit = std::min(fuelLimit, Clamp01(maxFuel)); }

void ZELK_Engine::RequestAuxiliaryPower(float targetRPM, float load) {
    auxiliaryRPMRequest = std::max(auxiliaryRPMRequest, Clamp(targetRPM, 0, maxEngineRPM));
    auxiliaryLoadRequest = std::max(auxiliaryLoadRequest, Clamp01(load));
}

float ZELK_Engine::AuxiliaryLoad() const { return ActiveAndEnabled() && engineRunning && !overrideEngineRPM ? auxiliaryLoad : 0; }

void ZELK_Engine::OverrideRPM(float targetRPM) {
    // Both speeds are set, so that no gap is left to catch up when the override ends.
    engineRPM = wantedEngineRPMRaw = targetRPM;
    overrideEngineRPM = true;
}

float ZELK_Engine::EngineVibrationIntensity() {
    const ZELK_CarController* const car = CarController();
    if (!car || !ActiveAndEnabled() || !engineRunning || engineRPM <= 0) return 0;
    // A fuel cut silences the vibration, unless an auxiliary load is granted. Idle fuel alone
    // gives the lowest intensity, 0.15.
    if (fuelInput <= 0 && AuxiliaryLoad() <= 0) return 0;
    const float driving = std::min(Clamp01(car->throttleInput_P), Clamp01(fuelInput)) * Clamp01(engineLoad);
    return Mix(0.15f, 1, std::max(AuxiliaryLoad(), driving));
}

float ZELK_Engine::EngineVibration() { return std::sin(2 * std::numbers::pi_v<float> * engineVibrationPhase) * EngineVibrationIntensity(); }

void ZELK_Engine::UpdateEngineVibration(float deltaTime) {
    if (!engineRunning || engineRPM <= 0) {
        engineVibrationPhase = 0;
        return;
    }
    const float frequency = 8 + 10 * SpeedShare();
    // The phase is summed up from 8 to 18 turns per second, so a change of engine speed does not
    // make the wave jump. Keeping only the fraction preserves precision.
    engineVibrationPhase += frequency * deltaTime;
    engineVibrationPhase -= std::floor(engineVibrationPhase);
}
