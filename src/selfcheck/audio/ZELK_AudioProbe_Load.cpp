// The load that crossfades the engine's clips must follow its torque, not the pedal; overrun sounds only while the wheels turn the engine.
#include <algorithm>
#include <cmath>

#include "engine/math/Scalar.h"
#include "selfcheck/ZELK_Undo.h"
#include "selfcheck/audio/ZELK_AudioProbe.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;
using namespace ZELK_BenchText;

namespace {

// The bar for silence under load, and also the level that a signal must fall to for FallingEdges
// to count it.
constexpr float LoadLowThreshold = 0.05f;
constexpr float kDrivetrainTime = 12;  // s in which the vehicle must reach the state that a check needs

constexpr const char* kWhatFailsIdle =
    ". This is what fails if idle enrichment is not stripped as (fuel - idle)/(1 - idle): no stripping leaves the full ratio, a bare "
    "(1 - idleInput) multiplier leaves most of it, and neither would be caught by the 0.05 bar alone.";
constexpr const char* kWhatFailsCoast =
    ". WHAT FAILS THIS: a drive axis that keeps reading the pedal, or one whose idle-enrichment strip leaves a residue at closed "
    "throttle - either way the on-clip stays up while coasting and the overrun clip never takes over.";
constexpr const char* kWhatFailsPartThrottle =
    ". WHAT FAILS THIS: multiplying the idle-stripped pedal onto a torque ratio that already carries fuelInput. That squares the pedal, "
    "so at half throttle the axis reads about half the raw ratio and this deviation grows to roughly half of it, biasing the blend "
    "toward the overrun clip across the whole part-throttle range.";
constexpr const char* kAboutControls =
    " || NEGATIVE CONTROLS, each reporting the value a form with the 'coupled' gate DELETED would have read ('ungated'); a window whose "
    "ungated value is itself ~0 is NOT ARMED and proves nothing about the gate. ";
constexpr const char* kUncovered =
    " STILL UNCOVERED by any window: the engineRunning and currentGearRatio terms of 'coupled', and the clutch < 0.9 threshold — "
    "inspection only.";

// What the module's overrun would be if it did not ask whether the wheels turn the engine. The probe's own copy of the formula.
float UngatedOverrun(const ZELK_CarController& car, ZELK_Engine& engine) {
    // A product of four factors, any of which can silence the overrun. It stands in for the
    // module's formula without the gate, so a change there has to be repeated here or the controls
    // arm wrongly.
    const float cutoff = engine.engineBrakingThrottleCutoff, minRPM = engine.engineBrakingMinRPMFactor * engine.maxEngineRPM;
    // Fades out as the pedal nears the cutoff: 0.05 against a cutoff of 0.1 gives 0.5. Without a
    // cutoff only a fully closed pedal lets the overrun through.
    const float throttleFade = cutoff > 0 ? Clamp01(1 - car.throttleInput_P / cutoff) : car.throttleInput_P <= 0 ? 1.0f : 0.0f;
    const float rpmFade = engine.maxEngineRPM > minRPM ? Fraction(minRPM, engine.maxEngineRPM, engine.engineRPM) : 0;
    // An effective clutch input of 1 removes the overrun, and a coefficient of 0.15 or more gives
    // it full strength. With a closed pedal, rpmFade 0.5, no clutch and a coefficient of 0.075 the
    // result is 0.25.
    return throttleFade * rpmFade * (1 - engine.GetEffectiveClutchInput()) * Clamp01(engine.engineBrakingCoefficient / 0.15f);
}

std::string TorqueText(const ZELK_Engine& engine) {
    return Join(" producedNm=", F1(engine.producedTorqueAsNM), "/", F1(engine.maximumTorqueAsNM));
}

void Raise(float& peak, float value) { peak = std::max(peak, value); }

// Counts each drop from above the threshold to it or below. It starts low, so the first sample
// cannot count: 1, 0, 0, 1, 0 makes two edges. The test must come before high is updated.
struct FallingEdges {
    void Take(float value) {
        if (high && value <= LoadLowThreshold) ++count;
        high = value > LoadLowThreshold;
    }

    int count = 0;
    bool high = false;
};

}

// What was seen in some physics steps in a row
struct ZELK_AudioProbe::LoadWindow {
    void Sample(ZELK_Audio& audio, const ZELK_CarController& car, ZELK_Engine& engine, bool secondHalf) {
        const float load = audio.CurrentEngineLoad();
        // The floor keeps the division defined for an engine without torque.
        const float torqueRatio = engine.producedTorqueAsNM / std::max(engine.maximumTorqueAsNM, 0.001f);
        // The first step sets the minimum, which would otherwise stay at its initial 0. This must
        // come before the count goes up.
        minLoad = steps == 0 ? load : std::min(minLoad, load);
        ++steps;
        Raise(maxLoad, load);
        if (secondHalf) Raise(lateMaxLoad, load);
        // Only above idle and with fuel flowing is the load expected to equal the plain torque
        // ratio. Other steps are left out and not counted as deviations.
        if (engine.idleInput <= 0 && !engine.cutFuel) {
            Raise(maxTorqueAxisDeviation, std::abs(load - Clamp01(torqueRatio)));
            ++torqueAxisSamples;
        }
        Raise(maxRawTorqueRatio, torqueRatio);
        Raise(maxOverrun, audio.EngineOverrun01());
        // Taken in the same step as the module's own value, so that the two peaks describe the
        // same stretch of driving.
        Raise(maxUngatedOverrun, UngatedOverrun(car, engine));
        Raise(maxRPM, car.engineRPM);
        Raise(maxGearInput, car.gearInput_V);
        loadEdges.Take(load);
        pedalEdges.Take(car.throttleInput_V);
    }

    // Time in physics steps, not on the clock, so slow frames do not distort the rates.
    float Seconds() const { return static_cast<float>(steps) * Time::stepLength; }
    // Forty edges in two seconds make 20 Hz. An empty window gives 0 and avoids the division.
    float Rate(FallingEdges edges) const { return steps > 0 ? static_cast<float>(edges.count) / Seconds() : 0; }  // Hz
    bool WouldOverrun() const { return maxUngatedOverrun > 0.05f; }                                               // but for the gate
    std::string LengthText() const { return Join(steps, " fixed steps (", F2(Seconds()), " s)"); }
    std::string OverrunText() const { return Join("peak=", F5(maxOverrun), " ungated=", F5(maxUngatedOverrun)); }

    int steps = 0;
    float minLoad = 0, maxLoad = 0, lateMaxLoad = 0;
    float maxTorqueAxisDeviation = 0;  // of the load from the torque ratio, in the steps above idle and without a fuel cut ...
    int torqueAxisSamples = 0;         // ... of which there were so many
    float maxRawTorqueRatio = 0;
    float maxOverrun = 0, maxUngatedOverrun = 0;
    float maxRPM = 0, maxGearInput = 0;
    FallingEdges loadEdges, pedalEdges;
};

// One roll with closed throttle: in gear, then with each of two reasons for which overrun must be 0.
struct ZELK_AudioProbe::Coast {
    bool upToSpeed = false, neutralReached = false;
    float speed = 0;  // km/h at the end of the first window
    // All three come from a single coast, one after the other, so the later ones start at a lower
    // speed and may no longer be armed.
    LoadWindow inGear, withoutEngineBraking, inNeutral;
};

Routine ZELK_AudioProbe::RunTorqueLoad() {
    if (!carEngine)
        co_return Skip("audio-load-torque-section-skipped",
                       "Vehicle has no ZELK_Engine; the torque-ratio load axis has nothing to sample.");
    ZELK_Undo undo;
    undo.Set(*audio, &ZELK_Audio::engineLoadSource, ZELK_Audio::EngineLoadSource::TorqueRatio);
    undo.Set(*audio, &ZELK_Audio::engineLoadBlend, 1);

    // Outlives RunRevLimiter because GradeOverrun uses it as its first control. If the limiter
    // check is skipped it stays empty, and its overrun of 0 then passes with measured=false.
    LoadWindow fullThrottle;
    Coast coast;
    co_await RunIdle();
    co_await RunRevLimiter(fullThrottle);
    co_await RunCoast(coast);
    GradeOverrun(coast, fullThrottle);
    GradeCoastLoad(coast);
    co_await RunPartThrottle();
}

Routine ZELK_AudioProbe::SampleLoadWindow(LoadWindow& window, int targetSteps, float realtimeCap) {
    // Ends after the wanted steps or when the real time is up, whichever comes first, so the
    // window may be shorter than asked.
    for (const Timer timer; window.steps < targetSteps && timer.Elapsed() < realtimeCap;) {
        co_await NextPhysicsStep();
        // The half is measured by the target and not by the steps reached: of 75 steps, numbers 38
        // to 75 belong to it. A window cut short before then has no late peak.
        window.Sample(*audio, *car, *carEngine, 2 * (window.steps + 1) > targetSteps);
    }
}

Routine ZELK_AudioProbe::RunIdle() {
    // Nearly at rest and within 20 % above the idle speed: with a minimum of 800 the engine may
    // turn at up to 960.
    const auto idles = [this] { return car->absoluteSpeed() < 2 && car->engineRPM <= carEngine->minEngineRPM * 1.2f; };
    StartEngine();
    Hold(*input, {.handbrakeInput = 1});
    co_await WaitUntil(idles, kDrivetrainTime);
    const bool settled = idles();

    LoadWindow window;
    co_await SampleLoadWindow(window, 50, 5);

    // The control asks for at most half of the raw ratio. A raw peak of 0.06 demands a load of
    // 0.03 or less, which is stricter than the fixed bar of 0.05.
    const float bar = window.maxRawTorqueRatio * 0.5f;
    // At a raw ratio of 0.005 or less there is next to nothing to strip, so the control is not
    // armed and counts as met.
    const bool armed = window.maxRawTorqueRatio > 0.005f, stripped = !armed || window.maxLoad <= bar;
    Check("audio-load-torque-limiter-idle", window.maxLoad < LoadLowThreshold && settled && stripped,
          "parked at idle on TorqueRatio: peak load over ", window.LengthText(), " = ", F5(window.maxLoad),
          " (must be < 0.05). settledToIdle=", settled, " engineRPM=", F0(car->engineRPM), " (idle ", F0(carEngine->minEngineRPM),
          ") speed=", F1(car->speed), " idleInput=", F3(carEngine->idleInput), " fuelInput=", F3(carEngine->fuelInput),
          TorqueText(*carEngine), ". CONTROL: peak UNSTRIPPED torque ratio over the same window = ", F5(window.maxRawTorqueRatio),
          ", armed=", armed, " -> load must be <= ", F5(bar), ", ok=", stripped, kWhatFailsIdle);
}

Routine ZELK_AudioProbe::RunRevLimiter(LoadWindow& window) {
    if (!carEngine->engineRevLimiter)
        co_return Skip(
            "audio-load-torque-limiter-skipped",
            "engineRevLimiter is disabled on this vehicle, so there is no duty cycle to observe. The oscillation assertion is not armed.");
    // Being within 100 rpm of the maximum counts as having reached the limiter, as the engine need
    // not touch the maximum itself.
    const float cutThreshold = carEngine->maxEngineRPM - 100;
    const auto atLimiter = [&] { return car->engineRPM >= cutThreshold; };
    Hold(*input, {.throttleInput = 1, .handbrakeInput = 1});
    co_await WaitUntil(atLimiter, kDrivetrainTime);
    const bool reachedLimiter = atLimiter();

    co_await SampleLoadWindow(window, 100, 10);

    const float frequency = carEngine->revLimiterCutFrequency, bar = frequency * 0.5f;
    const float loadRate = window.Rate(window.loadEdges), pedalRate = window.Rate(window.pedalEdges);
    // Both rates are held against one bar, half the cut frequency: at 20 Hz the load needs at
    // least 10 falling edges a second and the pedal must show fewer. That proves that the edges
    // come from the torque.
    Check("audio-load-torque-limiter", pedalRate < bar && loadRate >= bar && reachedLimiter,
          "WOT against the limiter on TorqueRatio: ", window.loadEdges.count, " falling edges over ", window.LengthText(), " = ",
          F2(loadRate), " Hz, required >= ", F2(bar), " (revLimiterCutFrequency ", F1(frequency),
          " x 0.5). reachedLimiter=", reachedLimiter, " peakRPM=", F0(window.maxRPM), " cutThreshold=", F0(cutThreshold), " load range ",
          F3(window.minLoad), "..", F3(window.maxLoad), ". CONTROL: the pedal-derived load (throttleInput_V) over the same window shows ",
          window.pedalEdges.count, " falling edges (", F2(pedalRate),
          " Hz), which must stay BELOW the same bar — the pedal is held at 1 throughout, so a load that still listened to it could not "
          "produce these edges. NOTE the sample rate is the fixed step (",
          F0(1 / std::max(Time::stepLength, 0.0001f)), " Hz) against a cut window of only ", F1(300 / frequency),
          " ms, so some cuts fall between samples and the observed rate is legitimately below revLimiterCutFrequency; the 0.5 factor in "
          "the bar is what absorbs that.");
}

Routine ZELK_AudioProbe::RunCoast(Coast& coast) {
    // Fast enough, with the engine turning high enough for overrun, and not in the middle of a
    // shift, which would start the coast with the drive interrupted.
    const auto upToSpeed = [this] { return car->absoluteSpeed() >= 35 && car->engineRPM >= 3800 && !car->shiftingNow; };
    Hold(*input, {.throttleInput = 1});
    co_await WaitUntil(upToSpeed, kDrivetrainTime);
    coast.upToSpeed = upToSpeed();

    // Releases every control, the handbrake included, so that the wheels are free to turn the
    // engine. The window starts at once and so still contains the pedal's decay.
    Hold(*input, {});
    co_await SampleLoadWindow(coast.inGear, 75, 6);
    // Read here, before the two control windows slow the vehicle further.
    coast.speed = car->speed;

    ZELK_Undo undo;
    undo.Set(*carEngine, &ZELK_Engine::engineBraking, false);
    co_await SampleLoadWindow(coast.withoutEngineBraking, 25, 3);
    // Engine braking must be back before neutral is forced, or the last window would have two
    // reasons for silence and prove neither.
    undo.Restore();

    // Without a gearbox the neutral window stays empty. Its ungated overrun is then 0, so that
    // control does not arm and cannot fail the check.
    if (!gearbox) co_return;
    undo.Set(*gearbox, &ZELK_Gearbox::forceToNGear, true);
    // Neutral may take some steps to arrive. Waiting for it keeps steps that are still in gear out
    // of the window.
    for (const Timer timer; timer.Elapsed() < 3 && car->gearInput_V > 0;) co_await NextPhysicsStep();
    coast.neutralReached = car->gearInput_V <= 0;
    co_await SampleLoadWindow(coast.inNeutral, 25, 3);
}

// A control is armed when only the gate keeps its overrun at 0.
void ZELK_AudioProbe::GradeOverrun(const Coast& coast, const LoadWindow& fullThrottle) {
    const LoadWindow &a = fullThrottle, &b = coast.withoutEngineBraking, &c = coast.inNeutral;
    // For neutral the gear input must also have been 0 throughout the window, since a moment in
    // gear would allow real overrun.
    const bool armedB = b.WouldOverrun(), armedC = c.WouldOverrun() && coast.neutralReached && c.maxGearInput <= 0;
    // The gate must give exactly 0, hence no tolerance. An ungated 0.4 with a real 0 proves it; an
    // ungated 0.02 leaves the control unarmed, and it counts as met.
    const bool okA = a.maxOverrun == 0, okB = !armedB || b.maxOverrun == 0, okC = !armedC || c.maxOverrun == 0;

    const std::string controlA =
        Join("(A) WOT + handbrake: ", a.OverrunText(), " measured=", a.steps > 0,
             " -> WEAK/unarmed by construction, because throttle 1 against cutoff ", F3(carEngine->engineBrakingThrottleCutoff),
             " zeroes thrFade on its own; it catches a constant or throttle-ungated signal, NOT the gate. ");
    const std::string controlB = Join("(B) engineBraking forced false, same coast: ", b.OverrunText(), " armed=", armedB, " ok=", okB,
                                      " -> the only coverage of ruling R4's engineBraking term. ");
    const std::string controlC =
        Join("(C) forced neutral, same coast: ", c.OverrunText(), " armed=", armedC, " ok=", okC, " measured=", c.steps > 0,
             " neutralReached=", coast.neutralReached, " maxGearInput_V during window=", F2(c.maxGearInput),
             " (witness: must be 0 for the whole window or the control disarms)  -> covers the gearInput_V term.");
    const LoadWindow& inGear = coast.inGear;
    // A vehicle that did not get up to speed fails here, since a slow coast cannot show the
    // overrun asked for.
    Check("audio-load-torque-limiter-overrun", coast.upToSpeed && inGear.maxOverrun > 0.3f && okA && okB && okC,
          "closed-throttle coast in gear: peak EngineOverrun01 over ", inGear.steps, " fixed steps = ", F3(inGear.maxOverrun),
          " (must be > 0.3). reachedCoastEntry=", coast.upToSpeed, " peakRPM during coast=", F0(inGear.maxRPM), " speed=", F1(coast.speed),
          " gearInput_V=", F2(car->gearInput_V), " gearRatio=", F2(car->currentGearRatio), " engineBraking=", carEngine->engineBraking,
          " coefficient=", F3(carEngine->engineBrakingCoefficient),
          " (overrun scales as coefficient/0.15, clamped to 1). Peak drive load during the same coast = ", F4(inGear.maxLoad),
          " — coasting reads ~0 drive load, which is the whole point of the axis.", kAboutControls, controlA, controlB, controlC,
          kUncovered);
}

void ZELK_AudioProbe::GradeCoastLoad(const Coast& coast) {
    // A vehicle that did not get up to speed passes here as unarmed; the overrun check already
    // fails for it. The late peak is used because the load may rightly be high just after the
    // lift.
    Check("audio-load-torque-coast-drive-zero", !coast.upToSpeed || coast.inGear.lateMaxLoad < LoadLowThreshold,
          "closed-throttle coast in gear on TorqueRatio: settled drive load (peak over the SECOND HALF of the window) = ",
          F4(coast.inGear.lateMaxLoad), " (must be < 0.05). For contrast the whole-window peak is ", F4(coast.inGear.maxLoad),
          ", which carries the pedal still decaying from the lift and is deliberately NOT what is asserted. armed=", coast.upToSpeed,
          kWhatFailsCoast);
}

Routine ZELK_AudioProbe::RunPartThrottle() {
    const auto pulls = [this] {
        // The fuel has to be clearly partial, because squaring hardly shows near the ends: 0.5
        // becomes 0.25, but 1 stays 1. A fuel cut or a shift would disturb the torque.
        return carEngine->idleInput <= 0 && carEngine->fuelInput > 0.2f && carEngine->fuelInput < 0.9f && !carEngine->cutFuel &&
               !car->shiftingNow;
    };
    Hold(*input, {.throttleInput = 0.5f});
    co_await WaitUntil(pulls, 10);
    const bool armed = pulls();

    LoadWindow window;
    co_await SampleLoadWindow(window, 50, 5);

    // Without a minimum number of samples a window spent at idle or in fuel cuts would leave the
    // deviation at 0 and pass.
    Check("audio-load-torque-axis-not-squared", window.maxTorqueAxisDeviation <= 0.02f && window.torqueAxisSamples >= 10 && armed,
          "part throttle (0.5) on TorqueRatio: max |CurrentEngineLoad - producedTorqueAsNM / maximumTorqueAsNM| over ",
          window.torqueAxisSamples, " above-idle uncut fixed steps = ", F4(window.maxTorqueAxisDeviation),
          " (must be <= 0.02, and at least 10 samples). armed=", armed, " fuelInput=", F3(carEngine->fuelInput),
          " idleInput=", F3(carEngine->idleInput), " engineRPM=", F0(car->engineRPM), " speed=", F1(car->speed), TorqueText(*carEngine),
          kWhatFailsPartThrottle);
}
