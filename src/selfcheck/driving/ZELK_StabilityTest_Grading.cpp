// The verdicts of the stability bench, from its samples alone.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "selfcheck/ZELK_BenchText.h"
#include "selfcheck/driving/ZELK_StabilityTest.h"

using namespace engine;
using namespace ZELK_BenchText;
using Bench = ZELK_StabilityTest;

namespace {

constexpr int kMinEngagedSamples = 5;  // an aid that acted in fewer never engaged

// The flag is passed as a member pointer and serves as the projection, so one function counts the
// samples of different aids.
int Count(Bench::Samples samples, bool Bench::TestSample::*flag) { return static_cast<int>(std::ranges::count(samples, true, flag)); }

// What ESP did to the wheel that it should brake, compared with the other wheel of that axle
struct EspBraking {
    int engaged = 0, correct = 0;  // samples
    float peak = 0;                // N m

    // Only samples with ESP engaged are looked at. One is correct when the expected wheel has more
    // than 50 N m and also more than its neighbour, so equal braking of both does not count. The
    // peak is taken from the expected wheel in engaged samples, correct or not.
    EspBraking(Bench::Samples samples, Bench::WheelSlot expected, Bench::WheelSlot other) {
        constexpr float kBraked = 50;  // N m
        for (const Bench::TestSample& sample : samples) {
            if (!sample.espEngaged) continue;
            const float torque = sample.brakeTorque[expected];
            ++engaged;
            correct += torque > kBraked && torque > sample.brakeTorque[other];
            peak = std::max(peak, torque);
        }
    }

    // True when fewer than about 30 percent of the engaged samples were correct: of 40, 11 are too
    // few and 13 are enough. With nothing engaged it is false, which is why the callers check the
    // number of engaged samples first.
    bool WrongWheel() const { return static_cast<float>(engaged) * 0.3f > static_cast<float>(correct); }
    std::string Detail(std::size_t count) const {
        return Join("ESP engaged ", engaged, "/", count, " samples, correct wheel ", correct, "x.");
    }
};

// How the driven wheels spun in a launch. The peak is the worst value: the largest beyond its bar, else the largest of all.
struct Wheelspin {
    bool detected = false, allWithinBar = true;
    float peak = 0;
    Bench::WheelSlot peakSlot = Bench::FL;
    bool peakInPeakUnits = false;

    Wheelspin(Bench::Samples samples, const Bench::PerWheel<Bench::Tyre>& tyres, float threshold) {
        constexpr float kSpinning = 1.1f;  // peak units
        // One running average for each wheel, carried from sample to sample, so the samples must
        // come in the order of time.
        Bench::PerWheel<float> filtered{};
        for (const Bench::TestSample& sample : samples)
            for (const Bench::WheelSlot slot : Bench::kWheelSlots) {
                const Bench::Tyre& tyre = tyres[slot];
                float raw = 0;
                // Runs before the torque check, so that the average also follows the steps in
                // which the wheel is not driven. The result is not needed here, because
                // TcsPeakWithinBar rejects an invalid tyre peak itself.
                Bench::TryFilterTcsPeakUnits(tyre.solverWheel, sample.slipRatio[slot], tyre.peakSlipRatio, filtered[slot], raw);
                // Written as a negation so that a torque that is not a number is skipped too.
                if (!(std::abs(sample.motorTorque[slot]) > Bench::kPoweredTorque)) continue;
                const float value = tyre.solverWheel ? filtered[slot] : std::abs(sample.forwardSlip[slot]);
                // Detection takes the raw value, since the average lags: a single step at 1.2 from
                // rest is wheelspin, but lifts the average only to 0.18. The bar is then applied
                // to the average. The threshold concerns only wheels without the solver.
                detected |= tyre.solverWheel ? raw >= kSpinning : value > threshold;
                Note(value, slot, tyre);
            }
    }

    void Note(float value, Bench::WheelSlot slot, const Bench::Tyre& tyre) {
        const bool within = Bench::TcsPeakWithinBar(tyre.solverWheel, value, tyre.peakSlipRatio);
        // Two values on the same side of their bars are compared by size. Otherwise the one beyond
        // its bar wins, even if it is smaller, because the bars differ. After 1.4 peak units (bar
        // 1.5), a forward slip of 1.3 (bar 1.2) becomes the peak, and a later 1.45 peak units does
        // not replace it.
        if (within == allWithinBar ? value > peak : !within) {
            peak = value;
            peakSlot = slot;
            peakInPeakUnits = tyre.solverWheel;
        }
        allWithinBar &= within;
    }
};

// The order of the checks matters. A launch without wheelspin shows nothing about TCS, and low
// slip earns no pass if TCS hardly acted, so the bar is asked last.
Bench::TestResult JudgeLaunch(const Wheelspin& spin, int engaged, std::size_t count) {
    constexpr auto kType = Bench::TestType::TCS;
    if (!spin.detected)
        return {kType, false, "No wheelspin detected",
                "Powered wheels never exceeded TCS threshold. Vehicle may be too heavy or underpowered for this test."};
    if (engaged < kMinEngagedSamples)
        return {kType, false, "TCS never engaged", Join("Wheelspin detected but TCS engaged only ", engaged, " times.")};
    if (spin.allWithinBar)
        return {kType, true, Join("TCS limited slip, peak ", F2(spin.peak), " on ", spin.peakSlot),
                Join("TCS engaged ", engaged, "/", count, " samples. Peak slip controlled.")};
    // The limits in the text repeat the bars of TcsPeakWithinBar and must change with them.
    return {kType, false, Join("Excessive wheelspin on ", spin.peakSlot, " (peak ", F2(spin.peak), ")"),
            Join("TCS engaged ", engaged, "x but failed to limit ",
                 spin.peakInPeakUnits ? "longitudinal peak units below 1.5." : "slip below 1.2.")};
}

}

Bench::TestResult Bench::EvaluateOversteer(Samples samples) {
    constexpr auto kType = TestType::Oversteer;
    // In a slide to the left the front right wheel is on the outside, and it is compared with the
    // front left.
    const EspBraking esp(samples, FR, FL);
    if (esp.engaged < kMinEngagedSamples)
        return {kType, false, "ESP never engaged",
                Join("ESP engaged in only ", esp.engaged, " of ", samples.size(), " samples. Rear slip may not have exceeded threshold.")};
    if (esp.WrongWheel())
        return {kType, false, "ESP braked wrong wheel",
                Join("ESP engaged ", esp.engaged, "x but front-right (outside) braked correctly only ", esp.correct, "x.")};
    return {kType, true, Join("ESP braked front-right (outside), peak ", F0(esp.peak), " Nm"), esp.Detail(samples.size())};
}

Bench::TestResult Bench::EvaluateUndersteer(Samples samples) {
    constexpr auto kType = TestType::Understeer;
    // The course steers to the right, so the rear right wheel is on the inside.
    const EspBraking esp(samples, RR, RL);
    if (esp.engaged < kMinEngagedSamples)
        return {kType, false, "ESP never engaged", Join("ESP engaged in only ", esp.engaged, " of ", samples.size(), " samples.")};
    if (esp.WrongWheel())
        return {kType, false, "ESP braked wrong wheel",
                Join("ESP engaged ", esp.engaged, "x but inside rear braked correctly only ", esp.correct, "x.")};
    return {kType, true, Join("ESP braked rear-right (inside), peak ", F0(esp.peak), " Nm"), esp.Detail(samples.size())};
}

Bench::TestResult Bench::EvaluateABS(Samples samples) {
    LockStreaks lock;
    for (const TestSample& sample : samples)
        for (const WheelSlot slot : kWheelSlots) lock.Count(slot, IsWheelLocked(sample.wheelSurfaceSpeed[slot], sample.speed / kKphPerMps));
    const int engaged = Count(samples, &TestSample::absEngaged);
    // Valid because Measure takes one sample in each physics step. With steps of 0.02 s, a streak
    // of 11 samples reads 0.22 s.
    const std::string lockTime = F2(static_cast<float>(lock.longest) * Time::stepLength);

    constexpr auto kType = TestType::ABS;
    // Asked before the engagement, so a long lock fails the test however often ABS acted. Ten
    // samples on end still pass, eleven do not.
    if (lock.longest > LockStreaks::kTolerated)
        return {kType, false, Join(lock.worst, " locked for ", lockTime, "s"),
                Join("ABS engaged ", engaged, "x but ", lock.worst, " sustained lock for ", lock.longest, " consecutive samples.")};
    if (engaged < kMinEngagedSamples)
        return {kType, false, "ABS never engaged", Join("ABS engaged in only ", engaged, " of ", samples.size(), " samples.")};
    // Without a lock, worst still holds its initial FL, so the text says "none" instead of naming
    // that wheel.
    return {kType, true, Join("ABS modulated brakes, max lock ", lockTime, "s"),
            Join("ABS engaged ", engaged, "/", samples.size(), " samples. Longest lock: ", lock.longest, " samples on ",
                 lock.longest > 0 ? EnumName(lock.worst) : "none", ".")};
}

Bench::TestResult Bench::EvaluateTCS(Samples samples, const PerWheel<Tyre>& tyres, float wheelspinThreshold) {
    const Wheelspin spin(samples, tyres, wheelspinThreshold);
    TestResult result = JudgeLaunch(spin, Count(samples, &TestSample::tcsEngaged), samples.size());
    if (spin.peakInPeakUnits) result.detail += " Peak measured in longitudinal peak units (bar 1.5).";
    // Such a wheel gets a raw value of 0 and yet fails its bar when powered, so the reported peak
    // can look harmless. This note tells why.
    for (const WheelSlot slot : kWheelSlots)
        if (tyres[slot].solverWheel && !IsValidTcsPeak(tyres[slot].peakSlipRatio))
            result.detail += Join(" ", slot, " tire peak is invalid; a powered sample fails the TCS measurement.");
    return result;
}

// Measures

void Bench::LockStreaks::Count(WheelSlot slot, bool locked) {
    // One free sample resets the streak of that wheel. The record moves only for a longer streak,
    // so on a tie the wheel that reached it first stays the worst. Call it once for each wheel and
    // sample, in order.
    current[slot] = locked ? current[slot] + 1 : 0;
    if (current[slot] <= longest) return;
    longest = current[slot];
    worst = slot;
}

// Turns rpm into rad/s and multiplies by the scaled radius: 600 rpm at 0.3 m and scale 1 give
// about 18.8 m/s. The sign of the rpm is kept, that of the scale is dropped.
float Bench::WheelSurfaceSpeed(float rpm, float radius, float scaleY) {
    return std::abs(scaleY) * (2 * rpm * std::numbers::pi_v<float> / 60) * radius;
}

// At 20 m/s a wheel is locked when its surface moves at less than 1 m/s. The signs do not matter,
// so it also works in reverse.
bool Bench::IsWheelLocked(float wheelSurfaceSpeed, float vehicleSpeed) {
    constexpr float kCrawling = 3;         // m/s, up to here no wheel counts as locked
    constexpr float kLockedShare = 0.05f;  // of the vehicle's speed
    return std::abs(vehicleSpeed) > kCrawling && std::abs(wheelSurfaceSpeed) < kLockedShare * std::abs(vehicleSpeed);
}

// The peak is a divisor, so zero, negative, infinite and NaN values are refused.
bool Bench::IsValidTcsPeak(float peakSlipRatio) { return peakSlipRatio > 0 && Finite(peakSlipRatio); }

// An exponential moving average, so that the flare of a single step fails no launch.
bool Bench::TryFilterTcsPeakUnits(bool solverWheel, float slipRatio, float peakSlipRatio, float& filteredPeakUnits, float& rawPeakUnits) {
    constexpr float kWeight = 0.15f;  // of the newest sample
    const bool measurable = solverWheel && IsValidTcsPeak(peakSlipRatio);
    rawPeakUnits = measurable ? std::abs(slipRatio) / peakSlipRatio : 0;
    // From an average of 1, one step at 4 gives 1.45, still within the bar of 1.5, and a second
    // gives about 1.83. Without a usable peak the raw value is 0 and the average decays. A slip
    // ratio that is not finite spoils the average for the samples after it.
    filteredPeakUnits += (rawPeakUnits - filteredPeakUnits) * kWeight;
    return measurable && Finite(rawPeakUnits) && Finite(filteredPeakUnits);
}

// NaN fails both comparisons and so counts as beyond the bar.
bool Bench::TcsPeakWithinBar(bool solverWheel, float value, float peakSlipRatio) {
    constexpr float kPeakUnitsBar = 1.5f, kForwardSlipBar = 1.2f;
    return solverWheel ? IsValidTcsPeak(peakSlipRatio) && value <= kPeakUnitsBar : value <= kForwardSlipBar;
}
