// The verdicts of the ESP bench, from its samples alone. Beta is the body's sideslip angle.

#include <algorithm>
#include <cmath>

#include "engine/math/Mean.h"
#include "selfcheck/ZELK_BenchText.h"
#include "selfcheck/driving/ZELK_ESPDetailedTest.h"

using namespace engine;
using namespace ZELK_BenchText;
using Bench = ZELK_ESPDetailedTest;
using Sample = Bench::Sample;
using Samples = Bench::Samples;
using Type = Bench::DetailedTestType;

namespace {

// Moose wants a peak above this, spin recovery only a peak not below it, so exactly 10 deg/s
// counts as a spin but not as a lane change.
constexpr float kTurning = 10;       // deg/s, a manoeuvre with less yaw did not take place
// Shared by two verdicts: Moose tolerates a few samples beyond it, while the skidpad fails once
// either of its judged thirds reaches it.
constexpr float kOutOfControl = 20;  // degrees of beta

// The condition may be a lambda or a pointer to a bool member, because count_if calls it through
// std::invoke. CountEspOn relies on this.
template <class Condition>
int Count(Samples samples, Condition holds) {
    return static_cast<int>(std::ranges::count_if(samples, holds));
}

// Oversteer counts only while ESP is engaged, which makes this a subset of CountEspOn. The skidpad
// can therefore subtract the two without going negative, and Share(oversteer, espOn) cannot exceed
// 1.
int CountOversteer(Samples samples) {
    return Count(samples, [](const Sample& s) { return s.espEngaged && s.isOversteer; });
}

// Takes the field as a member pointer and returns its largest magnitude, so -12 beats 9. No
// samples give 0, and a NaN is passed over because std::max keeps its first argument when the
// comparison is false.
float Peak(Samples samples, float Sample::*value) {
    float peak = 0;
    for (const Sample& sample : samples) peak = std::max(peak, std::abs(sample.*value));
    return peak;
}

// Keeps the sign of the speed, unlike Peak. With no samples the start value 9999 comes back, so
// callers that may hold an empty span go through GetSpeedRangeString.
float LowestSpeed(Samples samples) {
    float lowest = 9999;
    for (const Sample& sample : samples) lowest = std::min(lowest, sample.speed);
    return lowest;
}

std::string SpeedRange(Samples samples) { return Join(F0(LowestSpeed(samples)), "-", F0(Peak(samples, &Sample::speed))); }

// A whole of 0 is divided by as 1, so 0 of 0 gives 0 rather than NaN.
float Share(int part, int whole) { return static_cast<float>(part) / static_cast<float>(std::max(1, whole)); }

}

// Looks only at the samples where espEngaged flips. Each switch-on is held against the activation
// band, each switch-off against the deactivation band and the minimum hold, and the three kinds of
// violation are counted apart.
Bench::TestResult Bench::EvaluateHysteresis(Samples samples, float activationBand, float deactivationBand, float minimumHold) {
    constexpr float kBandSlack = 0.5f, kHoldSlack = 0.02f;  // deg/s, s
    int activations = 0, earlyStarts = 0, earlyStops = 0, shortHolds = 0;
    // A recording that begins engaged has no switch-on to time, so its first switch-off is
    // measured from this -1.
    float onTime = -1;
    // Starts at 1 because a flip needs a predecessor. An empty or single-sample recording skips
    // the loop and ends as too few activations.
    for (std::size_t i = 1; i < samples.size(); ++i) {
        const Sample& now = samples[i];
        if (now.espEngaged == samples[i - 1].espEngaged) continue;
        const float error = std::abs(now.yawErrorDegS);
        if (now.espEngaged) {
            ++activations;
            onTime = now.time;
            // Too early means the yaw error was more than the slack below the band. With a band of
            // 4, an error of 3.4 counts (4 > 3.9) and 3.6 does not (4 > 4.1 is false).
            earlyStarts += activationBand > error + kBandSlack;
        } else {
            // The slack forgives a hold that the sampling cut short: for a minimum of 0.20 s, 0.19
            // s is accepted (0.20 > 0.21 is false) and 0.15 s is counted.
            shortHolds += minimumHold > now.time - onTime + kHoldSlack;
            // Here the error must still lie more than the slack above the band. With a band of 2,
            // switching off at 2.6 counts (2 < 2.1), at 2.4 it does not.
            earlyStops += deactivationBand < error - kBandSlack;
        }
    }

    const std::string bands = Join("Activation band ", F1(activationBand), " deg/s, deactivation ", F1(deactivationBand), " deg/s");
    if (activations < 3)
        return {Type::Hysteresis, false, Join("Insufficient transitions (", activations, " activations, need >=3)"),
                Join("Hysteresis band cannot be validated from ", activations,
                     " activation(s). Need at least 3 clean on/off cycles to exercise the hysteresis zone. ", bands, ".")};
    // The worst category decides, not the sum: one early start, one early stop and one short hold
    // together still pass, but two of the same kind fail.
    const bool passed = std::max({earlyStarts, earlyStops, shortHolds}) < 2;
    return {Type::Hysteresis, passed,
            Join(passed ? "Hysteresis respected (" : "Hysteresis violated (", activations, " activations, ", earlyStarts, " act-viol, ",
                 earlyStops, " deact-viol, ", shortHolds, " hold-viol)"),
            Join(bands, ", min hold ", F2(minimumHold), "s. 1 violation per category tolerated for sample aliasing.")};
}

// Judges only the samples beyond the sideslip limit. Fewer than three of them means the manoeuvre
// was not provoked, which is a failure of its own with its own text.
Bench::TestResult Bench::EvaluateSideslipSpinRisk(Samples samples, float sideslipMaxAngle) {
    constexpr int kMinSamples = 3;
    int overLimit = 0, espOn = 0;
    bool oversteer = false;
    for (const Sample& sample : samples) {
        if (!(std::abs(sample.sideslipDeg) > sideslipMaxAngle)) continue;
        ++overLimit;
        // ESP activity below the limit is left out, so it cannot earn a pass. Oversteer needs one
        // sample over the limit, and that sample need not be one with ESP on.
        espOn += sample.espEngaged;
        oversteer |= sample.isOversteer;
    }

    const std::string peakBeta = F1(Peak(samples, &Sample::sideslipDeg));
    if (overLimit < kMinSamples)
        return {Type::SideslipSpinRisk, false, Join("Failed to exceed sideslipMaxAngle (", F1(sideslipMaxAngle), " deg)"),
                Join("Peak |beta| ", peakBeta, " deg. Forward speed range ", SpeedRange(samples), " km/h.")};
    const bool passed = oversteer && espOn >= kMinSamples;
    return {Type::SideslipSpinRisk, passed,
            Join(passed ? "ESP engaged on sideslip trigger" : "ESP bailed (forward-speed gate)", " (peak beta ", peakBeta, " deg, ESP-on ",
                 espOn, "/", overLimit, ")"),
            Join("sideslipMaxAngle = ", F1(sideslipMaxAngle), " deg. Oversteer classified: ", oversteer,
                 ". Forward speed range during slide: ", SpeedRange(samples), " km/h (gate=14 km/h).")};
}

// Reduces one run to the figures that EvaluateSportVsNormal compares. The drive counts as cut in a
// sample when ESP is on, the pedal is at least half down and the mean torque of the powered wheels
// is below 50.
Bench::ModeRun Bench::CountSportVsNormalMetrics(Samples samples, bool frontPowered, bool rearPowered) {
    constexpr float kOnThrottle = 0.5f, kCutTorque = 50;  // of the pedal; N m a wheel
    const auto driveIsCut = [&](const Sample& s) {
        Mean torque;
        // Unpowered wheels must stay out of the mean: 80 and 80 at the front with 0 and 0 at the
        // rear would give 40 and look like a cut. Magnitudes are used so that opposite signs do
        // not cancel.
        if (frontPowered)
            for (const float motor : {s.frontLeftMotor, s.frontRightMotor}) torque.Add(std::abs(motor));
        if (rearPowered)
            for (const float motor : {s.rearLeftMotor, s.rearRightMotor}) torque.Add(std::abs(motor));
        // With neither axle powered no torque is added, and the count test keeps such a sample
        // from being taken for a cut.
        return s.espEngaged && s.throttleInput >= kOnThrottle && torque.count > 0 && torque.Value() < kCutTorque;
    };
    return {CountEspOn(samples), Count(samples, driveIsCut), Peak(samples, &Sample::maxBrakeNm), GetSpeedRangeString(samples)};
}

Bench::TestResult Bench::EvaluateSportVsNormal(const ModeRun& normal, const ModeRun& sport) {
    const std::string detail = Join("Max brake Normal=", F0(normal.maxBrake), "Nm, Sport=", F0(sport.maxBrake),
                                    "Nm. Forward speed range (Normal): ", normal.speedRange, " | (Sport): ", sport.speedRange,
                                    ". ESP's 14 km/h forward-speed gate can bail during heavy slides.");
    // Normal mode is the yardstick. If it hardly engaged ESP, a quiet Sport run would prove
    // nothing, so this check comes before the comparison.
    if (normal.espOnCount < 10)
        return {Type::SportVsNormal, false, Join("Normal-mode provocation failed (ESP samples=", normal.espOnCount, ", need >=10)"),
                detail};

    // Sport must stay under a quarter of Normal's cuts, or under 3 if that is more. Normal 40
    // allows up to 9, Normal 8 up to 2. Without the floor, 0 against 0 would fail, since 0 < 0 is
    // false.
    const bool keepsDrive = static_cast<float>(sport.motorCutCount) < std::max(3.0f, 0.25f * static_cast<float>(normal.motorCutCount));
    const bool passed = keepsDrive && sport.espOnCount <= normal.espOnCount;
    return {Type::SportVsNormal, passed,
            Join(passed ? "Sport widened & engine cut suppressed" : "Sport did not relax intervention", " (Normal ESP=", normal.espOnCount,
                 " cut=", normal.motorCutCount, " | Sport ESP=", sport.espOnCount, " cut=", sport.motorCutCount, ")"),
            detail};
}

bool Bench::PreserveSpeedEngaged(int espZero, int sampleCountZero, int espOne, int sampleCountOne) {
    // Doubling avoids the rounding of an integer division: 5 of 11 fails (10 >= 11 is false),
    // though 11 / 2 is also 5. The count test is needed because any esp above 4 would pass against
    // 0 samples.
    const auto engaged = [](int esp, int count) { return esp > 4 && count > 0 && 2 * esp >= count; };
    return engaged(espZero, sampleCountZero) && engaged(espOne, sampleCountOne);
}

// Compares the speed lost in two weaves. Entry speeds are checked first, then ESP activity, and
// only when both hold does the loss decide. The activity and the settings are appended whichever
// branch was taken.
Bench::TestResult Bench::EvaluatePreserveSpeed(const Weave& weave, const WeaveRun& a, const WeaveRun& b) {
    constexpr float kMinEntry = 55, kMaxEntryDifference = 15, kMinGain = 2;  // km/h
    // A positive delta means B lost less. A going from 80 to 60 and B from 78 to 62 lose 20 and
    // 16, so delta is 4 and clears the bar of 2.
    const float lossA = a.startSpeed - a.endSpeed, lossB = b.startSpeed - b.endSpeed, delta = lossA - lossB;

    TestResult result{Type::PreserveSpeed, false};
    // Stated as the negation of what must hold, so that a NaN speed, which fails every comparison,
    // also lands in this branch.
    if (!(a.startSpeed > kMinEntry && b.startSpeed > kMinEntry && std::abs(a.startSpeed - b.startSpeed) < kMaxEntryDifference)) {
        result.summary = Join("Entry speed mismatch (A start=", F0(a.startSpeed), ", B start=", F0(b.startSpeed), " km/h)");
        result.detail = "Vehicle did not reach comparable entry speed in both runs.";
    } else if (PreserveSpeedEngaged(a.espOnCount, a.sampleCount, b.espOnCount, b.sampleCount)) {
        result.passed = delta >= kMinGain;
        result.summary = Join(result.passed ? "preserveSpeedFactor effective" : "preserveSpeedFactor ineffective", " (loss A: ", F1(lossA),
                              " km/h, B: ", F1(lossB), " km/h)");
        result.detail = Join("Entry speeds: A ", F0(a.startSpeed), ", B ", F0(b.startSpeed), " km/h. Delta in loss = ", F1(delta),
                             " km/h. Arcade factor should bleed less (threshold 2 km/h).");
    } else {
        result.summary = "ESP activity below 50% in one or both runs";
        result.detail = "Corner provocation must engage ESP in at least 50% of samples in each run.";
    }

    const auto activity = [](const WeaveRun& run) {
        return Join(run.espOnCount, "/", run.sampleCount, " (", F1(100 * Share(run.espOnCount, run.sampleCount)), "%)");
    };
    result.summary += Join(" ESP-on fraction: A ", activity(a), ", B ", activity(b), ".");
    result.detail +=
        Join(" Factors: A=0, B=", F0(weave.comparisonFactor), ". Entry target ", F1(weave.entrySpeed), " km/h, window ",
             F2(weave.sampleInterval * static_cast<float>(weave.sampleCount - 1)), " s, throttle ", F2(weave.throttle), ", steer +/-",
             F2(weave.amplitude), ", hold ", F2(weave.hold), " s. Loss difference ", F2(delta), " km/h (bar >=2).");
    return result;
}

// The checks go from cause to effect: the car must have spun, ESP must have answered in at least 5
// samples, and only then are the braked wheel and the classification judged.
Bench::TestResult Bench::EvaluateSpinRecovery(Samples samples) {
    const float peakYaw = Peak(samples, &Sample::yawActualDegS);
    const int espOn = CountEspOn(samples), oversteer = CountOversteer(samples);
    const int frontRight = Count(samples, [](const Sample& s) { return s.espEngaged && s.activeWheelIndex == FR; });

    if (peakYaw < kTurning)
        return {Type::SpinRecovery, false, Join("Yaw injection didn't persist (peak ", F1(peakYaw), " deg/s)"),
                "Stabilizers damped injected yaw before ESP could react."};
    if (espOn < 5)
        return {Type::SpinRecovery, false, Join("ESP did not engage (peak yaw ", F1(peakYaw), " deg/s, ", espOn, " ESP samples)"),
                Join("Despite injected yaw of ", F1(peakYaw), " deg/s, ESP did not intervene.")};
    // Both shares are of the ESP-on samples and both bounds are strict. Of 20 such samples, at
    // least 6 must brake the front right and at least 11 be oversteer.
    const bool passed = Share(frontRight, espOn) > 0.25f && Share(oversteer, espOn) > 0.5f;
    return {Type::SpinRecovery, passed,
            Join(passed ? "Spin recovery braked actual-outer front" : "Wrong wheel for spin direction", " (peak yaw ", F0(peakYaw),
                 " deg/s, ESP ", espOn, ", oversteer ", oversteer, ", FR brake ", frontRight, ")"),
            "Left spin with 0 steer -> yawRef=0 branch -> oversteer classification -> brake FR (index 1) as outer of actual yaw."};
}

Bench::TestResult Bench::EvaluateMoose(Samples samples) {
    const float peakYaw = Peak(samples, &Sample::yawActualDegS);
    // Also catches an empty recording, whose peak is 0, so samples.back() below is reached only
    // when there is a sample. Keep this return ahead of it.
    if (!(peakYaw > kTurning))
        return {Type::MooseTest, false, Join("Moose maneuver not registered (peak yaw ", F1(peakYaw), " deg/s)"),
                Join("Yaw rate stayed below 10 deg/s across ", samples.size(), " samples. Lane change didn't execute.")};

    const float endSpeed = samples.back().speed;
    const int overCap = Count(samples, [](const Sample& s) { return std::abs(s.sideslipDeg) > kOutOfControl; });
    // Up to four samples beyond the angle are tolerated, but the car must also still be moving at
    // more than 15 km/h, so one that slid to a halt fails.
    const bool passed = overCap < 5 && endSpeed > 15;
    return {Type::MooseTest, passed,
            Join(passed ? "Moose completed within envelope" : "Moose exceeded envelope", " (peak beta ",
                 F1(Peak(samples, &Sample::sideslipDeg)), " deg, peak yaw ", F1(peakYaw), " deg/s, end ", F0(endSpeed), " km/h)"),
            Join("Beta > ", F0(kOutOfControl), " deg samples = ", overCap,
                 " (cap = 20 deg, real ISO 3888-2 fails at >15). Passing requires < 5 over-cap and end speed > 15 km/h.")};
}

// The car coasts down in a circle: its first third is the fast one, its last third the slow one.
Bench::TestResult Bench::EvaluateSkidpad(Samples samples) {
    // Guarantees at least 10 samples in each third, and a last sample to read the end speed from.
    if (samples.size() < 30)
        return {Type::Skidpad, false, "Skidpad too short", Join("Only ", samples.size(), " samples. Vehicle may be too slow.")};

    // The division rounds down: of 100 samples each part takes 33, and the 34 between them belong
    // to neither.
    const Samples high = samples.first(samples.size() / 3), low = samples.last(samples.size() / 3);
    const int highOver = CountOversteer(high), highUnder = CountEspOn(high) - highOver;
    const int lowOver = CountOversteer(low), lowUnder = CountEspOn(low) - lowOver;
    const float peakBeta = std::max(Peak(high, &Sample::sideslipDeg), Peak(low, &Sample::sideslipDeg)), endSpeed = samples.back().speed;
    // Oversteer may outnumber understeer threefold plus 5 in the fast third: with no understeer
    // samples 5 are allowed, with 4 of them 17. The slow third's counts are only reported.
    const bool passed = peakBeta < kOutOfControl && endSpeed > 10 && highOver <= 3 * highUnder + 5;
    return {Type::Skidpad, passed,
            Join(passed ? "Skidpad coast stable — car held the circle" : "Skidpad coast lost control", " (peak beta ", F1(peakBeta),
                 " deg, end ", F0(endSpeed), " km/h)"),
            Join("Coast test: accel to 85 km/h, then 0 throttle + 0.7 steer for 6s. Speed: high-third peak ",
                 F0(Peak(high, &Sample::speed)), " km/h, low-third min ", F0(LowestSpeed(low)), " km/h. ESP engagement — high: ", highUnder,
                 " under / ", highOver, " over | low: ", lowUnder, " under / ", lowOver,
                 " over. On dry mu=0.9, tires deliver the friction-capped yawRef so understeer rarely dominates; lower estimatedMu to "
                 "force it.")};
}

Bench::TestResult Bench::EvaluateLiftOff(Samples samples) {
    // Finds the first engaged sample. The end iterator also stands for an empty recording, so
    // after the return below both front() and a nonzero espOn are assured.
    const auto engaged = std::ranges::find(samples, true, &Sample::espEngaged);
    if (engaged == samples.end())
        return {Type::LiftOffOversteer, false, "ESP did not engage on lift-off",
                Join("Lift-off transient was not detected. Forward speed range ", SpeedRange(samples),
                     " km/h. If low, ESP's speed gate (14 km/h forward) may have bailed during heavy slide.")};

    const float engageTime = engaged->time - samples.front().time;
    const int espOn = CountEspOn(samples), oversteer = CountOversteer(samples);
    // One second is still in time, but the oversteer share must exceed 0.4: 2 of 5 fails, 3 of 7
    // passes.
    const bool passed = engageTime <= 1 && Share(oversteer, espOn) > 0.4f;
    return {Type::LiftOffOversteer, passed,
            Join(passed ? "ESP caught lift-off transient" : "ESP caught lift-off (late or wrong class)", " (engage in ",
                 F0(engageTime * 1000), " ms, oversteer ", oversteer, "/", espOn, ")"),
            Join("Forward speed ", SpeedRange(samples), " km/h. D-gain should respond within 500-1000 ms with oversteer classification.")};
}

// Measures

int Bench::CountEspOn(Samples samples) { return Count(samples, &Sample::espEngaged); }

std::string Bench::GetSpeedRangeString(Samples samples) { return samples.empty() ? "no samples" : SpeedRange(samples) + " km/h"; }

// Averages the speed over the last half second by timestamp, not by sample count, so the sampling
// rate does not change the window. For a run ending at 6.0 s it takes the samples from 5.5 s on.
float Bench::ComputeCorneringSpeedRetention(Samples samples) {
    constexpr float kTail = 0.5f;  // s
    Mean speed;
    for (const Sample& sample : samples)
        if (samples.back().time - sample.time <= kTail) speed.Add(sample.speed);
    return speed.Value();
}
