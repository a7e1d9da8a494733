// The engine's torque, what heat does to it, and the final drives that follow from its top speed.

#include <cmath>
#include <numbers>
#include <vector>

#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/math/Mean.h"
#include "engine/math/Scalar.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Differential.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using engine::Clamp;
using engine::Clamp01;
using engine::Fraction;
using engine::Mix;
using engine::Ref;
using engine::Time;

// Boost chases a target made from engine speed and fuel, at a limited rate. It has to run after
// Inputs, whose fuel it compares with that of the step before.
void ZELK_Engine::TurboCharger() {
    constexpr float kBlowOffPsi = 5, kThrottleLift = 0.1f;
    constexpr float kFirstBoost = 1.5f, kFullBoost = 0.8f;  // times idle, and share of the red line
    constexpr float kSpoolRate = 10;                        // psi/s, twice that at full fuel

    const float dt = Time::Delta();
    const float fuelBefore = lastFuelInput;
    // Stored before the early return, so that the comparison stays current while the engine is
    // off.
    lastFuelInput = fuelInput;
    turboBlowOut = false;
    if (!engineRunning || !turboCharged) {
        // A stopped engine lets its pressure fade at 10 psi/s instead of dropping it at once.
        turboChargePsi = engine::StepTo(turboChargePsi, 0, kSpoolRate * dt);
        return;
    }
    const float speed = Fraction(kFirstBoost * minEngineRPM, kFullBoost * maxEngineRPM, engineRPM);
    // With 750 and 7000 rpm the boost builds from 1125 to 5600 rpm. Halfway, at full fuel, the
    // target is 0.5 ^ 1.5 * 12, about 4.2 psi.
    const float target = std::pow(speed, 1.5f) * maxTurboChargePsi * fuelInput;
    turboChargePsi = engine::StepTo(turboChargePsi, target, dt * (kSpoolRate + kSpoolRate * Clamp01(fuelInput)));
    // Catches the one step in which the fuel falls through 0.1 with more than 5 psi left; in the
    // next one fuelBefore is already below it.
    turboBlowOut = fuelBefore >= kThrottleLift && fuelInput < kThrottleLift && turboChargePsi > kBlowOffPsi;
}

constexpr float kHottest = 150;  // degrees Celsius

void ZELK_Engine::EngineTemperature() {
    if (!simulateEngineTemperature) return;
    constexpr float kIdleRise = 65, kLoadRise = 30;      // degrees Celsius above ambient, more at full load
    constexpr float kRunningRate = 2, kStoppedRate = 5;  // degrees per second
    // At 20 degrees outside, a running engine heads for 85 without load and for 115 at full load.
    const float target = engineRunning ? ambientTemperature + kIdleRise + kLoadRise * engineLoad : ambientTemperature;
    const float rate = engineRunning ? kRunningRate : kStoppedRate;
    // The clamp also brings a temperature set from outside back into range.
    engineTemperature = Clamp(engine::StepTo(engineTemperature, target, rate * Time::Delta()), ambientTemperature, kHottest);
}

float ZELK_Engine::CalculateEngineFriction() const {
    constexpr float kColdOil = 1.5f, kHotOil = 1.3f;  // times the friction
    constexpr float kHarmless = 20;                   // degrees above the optimum
    constexpr float kBySpeed = 0.3f;                  // more at the red line
    float thickness = 1;                              // of the oil
    if (simulateEngineTemperature)
        thickness = engineTemperature < optimalTemperature
                        ? kColdOil - (kColdOil - 1) * Fraction(ambientTemperature, optimalTemperature, engineTemperature)
                        : Mix(1, kHotOil, Fraction(optimalTemperature + kHarmless, kHottest, engineTemperature));
    // With a friction of 0.2 this gives 0.2 at idle and 0.5 at the red line. Oil at ambient
    // temperature makes it 1.5 times as much, the hottest 1.3 times.
    return (engineFriction + kBySpeed * SpeedShare()) * thickness;
}

void ZELK_Engine::GenerateKW() {
    constexpr float kColdTorque = 0.85f;                 // share that a cold engine gives
    constexpr float kLostToHeat = 0.3f, kHarmless = 15;  // share that the hottest one loses; degrees above the optimum before it does
    constexpr float kLostToKnock = 0.3f;                 // share
    constexpr float kMostTorque = 1.8f;                  // times maximumTorqueAsNM, whatever boosts it

    // Used up before the check for a stopped engine, so that a multiplier does not wait for a
    // later start.
    const float stepMultiplier = multiplier;
    multiplier = 1;
    producedTorqueAsNM = 0;
    if (!engineRunning) return;

    // With an ambient temperature of 20 and an optimum of 85, it climbs from 0.85 to 1 between the
    // two, stays there up to 100 degrees and falls to 0.7 at 150.
    float warmth = 1;
    if (simulateEngineTemperature)
        warmth = engineTemperature < optimalTemperature
                     ? Mix(kColdTorque, 1, Fraction(ambientTemperature, optimalTemperature, engineTemperature))
                     : 1 - kLostToHeat * Fraction(optimalTemperature + kHarmless, kHottest, engineTemperature);
    const bool inValveRange = enableVVT && engineRPM >= vvtOptimalRange.x && engineRPM <= vvtOptimalRange.y;
    const float valves = inValveRange ? vvtTorqueMultiplier : 1;
    // The check of maxTurboChargePsi also guards the division below.
    const bool boosted = turboCharged && turboChargePsi > 0 && maxTurboChargePsi > 0;
    // Half the full pressure brings half the gain: 6 of 12 psi with a factor of 1.25 make 1.125.
    const float boost = boosted ? 1 + turboChargePsi / maxTurboChargePsi * (turboChargerCoEfficient - 1) : 1;

    const float health = Clamp01(damageTorqueMultiplier) * (1 - kLostToKnock * knockFactor);
    // All influences multiply, so a single zero, such as cut fuel or full damage, leaves no
    // torque.
    const float torque = NMCurve.At(engineRPM) * maximumTorqueAsNM * fuelInput * warmth * valves * boost * health *
                         GetNegativeFeedbackTorqueScale() * stepMultiplier;
    const float most = kMostTorque * maximumTorqueAsNM;
    // The limit works both ways because the step multiplier may be negative. With 200 N m it lies
    // at 360.
    producedTorqueAsNM = Clamp(torque, -most, most);
}

// Less torque while the wheels turn against the gear, or much slower than the engine.
float ZELK_Engine::GetNegativeFeedbackTorqueScale() {
    constexpr float kBackwards = -50, kNoTorqueAt = 500;         // rpm of wheels that turn against the gear
    constexpr float kTurning = 100;                              // rpm
    constexpr float kTooFast = 1.2f, kLost = 0.5f, kGap = 2000;  // times the wheels' speed; share lost once it is so many rpm above it

    ZELK_CarController& car = *CarController();
    const float wheels = car.GetAverageDrivenWheelRPMSigned();
    // Neutral and standing wheels take nothing away, or the car could not drive off.
    if (EngagedRatio() == 0 || wheels == 0) return 1;

    float scale = 1;
    // In a forward gear, wheels at -250 rpm leave half the torque and at -500 rpm none.
    if (wheels * static_cast<float>(car.direction) < kBackwards) scale = 1 - std::min(1.0f, std::abs(wheels) / kNoTorqueAt);
    const float equivalent = WheelDrivenRPM();
    // An engine at 3000 rpm over wheels worth 2000 is 1000 ahead and loses a quarter; from 2000
    // ahead it loses half.
    if (equivalent > kTurning && engineRPM > kTooFast * equivalent) scale *= 1 - kLost * Clamp01((engineRPM - equivalent) / kGap);
    return Clamp01(scale);
}

float ZELK_Engine::BrakingShare() {
    constexpr float kOpenClutch = 0.9f;
    const float clutch = GetEffectiveClutchInput();
    if (!engineBraking || !engineRunning || clutch >= kOpenClutch) return 0;
    const float throttle = CarController()->throttleInput_P;
    // A throttle of 0.025 against a cutoff of 0.05 leaves half the braking. A cutoff of 0 would
    // divide by zero, so it becomes a plain switch.
    const float lift = engineBrakingThrottleCutoff > 0 ? 1 - throttle / engineBrakingThrottleCutoff : throttle <= 0 ? 1 : 0;
    // With 0.15 and a red line of 7000, braking begins at 1050 rpm and reaches half its strength
    // at 4025.
    const float lowest = engineBrakingMinRPMFactor * maxEngineRPM;
    const float speed = maxEngineRPM > lowest ? (engineRPM - lowest) / (maxEngineRPM - lowest) : 0;
    return (1 - clutch) * Clamp01(lift) * Clamp01(speed);
}

// Engine braking: the wheels turn an engine that gets no fuel.
void ZELK_Engine::NegativeFeedback() {
    constexpr float kMostOverrevving = 1.8f;  // times the red line
    ZELK_CarController& car = *CarController();
    const float ratio = EngagedRatio();
    if (!car.Clutch() || ratio == 0) return;

    // At its fullest this is 0.15 * 200 = 30 N m at the engine, before overrevving and gearing.
    float torque = BrakingShare() * engineBrakingCoefficient * maximumTorqueAsNM;
    // Uses the speed the wheels ask for, as engineRPM is capped near the red line. At 1.4 times
    // the red line the factor is halfway, 1.75.
    if (maxEngineRPM > 0 && overRevEngineBrakingMultiplier > 1)
        torque *= Mix(1, overRevEngineBrakingMultiplier, Fraction(maxEngineRPM, kMostOverrevving * maxEngineRPM, WheelDrivenRPM()));
    if (torque <= 0) return;

    const std::vector<Ref<ZELK_Axle>>& axles = car.PoweredAxles();
    int wheels = 0;
    for (const Ref<ZELK_Axle>& axle : axles)
        for (const ZELK_WheelCollider* wheel : axle->Wheels())
            if (wheel && wheel->ActiveAndEnabled()) ++wheels;
    // Leaves before the division below, which needs at least one wheel.
    if (wheels == 0) return;

    for (const Ref<ZELK_Axle>& axle : axles) {
        // Stays at 1 for an axle without a differential of positive ratio; otherwise the first
        // match counts.
        float finalDrive = 1;
        for (const Ref<ZELK_Differential>& differential : car.Differentials())
            if (differential && differential->connectedAxle == axle && differential->finalDriveRatio > 0) {
                finalDrive = differential->finalDriveRatio;
                break;
            }
        // Each wheel's part is geared like the drive: 30 N m in a gear of 2 over four wheels with
        // 3.73 make about 56 N m apiece.
        for (ZELK_WheelCollider* wheel : axle->Wheels())
            if (wheel) wheel->AddEngineBrakeTorque(ratio * torque / static_cast<float>(wheels) * finalDrive);
    }
}

void ZELK_Engine::CheckAndCreateNMCurve() {
    if (!autoCreateNMCurve) return;
    NMCurve.keys = {{minEngineRPM, 0.38f},
                    {Mix(minEngineRPM, peakRPM, 0.55f), 0.82f},
                    {peakRPM, 1},
                    {Mix(peakRPM, maxEngineRPM, 0.45f), 0.82f},
                    {maxEngineRPM, 0.5f}};
    NMCurve.Smooth();
}

// What ties the engine's speed to the car's in the highest gear.
struct ZELK_Engine::FinalDrives {
    std::vector<ZELK_Differential*> differentials;
    float speedAtRedLine = 0;  // km/h with a final drive of 1; 0: not known
};

ZELK_Engine::FinalDrives ZELK_Engine::CollectFinalDrives() {
    FinalDrives drives;
    ZELK_CarController* const car = CarController();
    const ZELK_Gearbox* const gearbox = car ? car->Gearbox() : nullptr;
    const float top = gearbox ? gearbox->LastForwardGearRatio() : 0;
    // Without a gearbox or a usable forward gear the speed stays 0, on which both callers give up
    // and change nothing.
    if (top <= 0) return drives;

    engine::Mean radius;  // without axles that have lost both wheels
    for (const Ref<ZELK_Differential>& differential : car->Differentials()) {
        if (!differential || !differential->Host().ActiveInTree() || !differential->connectedAxle) continue;
        drives.differentials.push_back(differential.get());
        const float ofAxle = ZELK_CarController::GetAverageWheelRadius(differential->connectedAxle.get());
        if (ofAxle > 0) radius.Add(ofAxle);
    }
    // Wheel circumference times wheel turns per minute, brought to km/h: a radius of 0.35 m, 7000
    // rpm and a top gear of 1 give about 924.
    drives.speedAtRedLine = 2 * std::numbers::pi_v<float> * radius.Value() * maxEngineRPM / top * 60 / 1000;
    return drives;
}

void ZELK_Engine::UpdateMaximumSpeed() {
    const FinalDrives drives = CollectFinalDrives();
    if (drives.speedAtRedLine <= 0 || maximumSpeed <= 0) return;
    // All collected differentials get this one ratio: 924 km/h at a final drive of 1 and a wanted
    // 240 make 3.85.
    const float ratio = drives.speedAtRedLine / maximumSpeed;
    for (ZELK_Differential* differential : drives.differentials) {
        // Has to come before the assignment, which replaces the old ratio it reports.
        TellFinalDrive(differential->finalDriveRatio, ratio);
        differential->finalDriveRatio = ratio;
    }
}

void ZELK_Engine::RetrieveMaximumSpeed() {
    const FinalDrives drives = CollectFinalDrives();
    float sum = 0;
    for (const ZELK_Differential* differential : drives.differentials) sum += differential->finalDriveRatio;
    // A sum of 0 also covers an empty list, so the mean below never divides by zero.
    if (drives.speedAtRedLine <= 0 || sum <= 0) return;
    // The inverse of UpdateMaximumSpeed, using the mean ratio. Writing the old value too keeps
    // OnFrame from seeing a change and overwriting the final drives.
    maximumSpeed = maximumSpeed_Old = drives.speedAtRedLine / (sum / static_cast<float>(drives.differentials.size()));
}

void ZELK_Engine::TellFinalDrive(float before, float after) {
    if (_maxSpeedLoggedOnce || std::abs(after - before) <= 0.01f || !Host().InScene()) return;
    const std::shared_ptr<ZELK_Settings> settings = ZELK_Settings::Instance();
    if (!settings || !settings->verboseLog) return;
    // Set only once a message really goes out, so one that was held back by the settings can still
    // appear later.
    _maxSpeedLoggedOnce = true;
    engine::Log::Info("[ZELK] autoCalculateDifferentialRatio on '" + CarController()->Host().name + "': finalDriveRatio " +
                      engine::ToText(before, "0.00") + "→" + engine::ToText(after, "0.00") + " (maximumSpeed=" +
                      engine::ToText(maximumSpeed) + "). Disable the flag on ZELK_Engine to author finalDriveRatio manually.");
}
