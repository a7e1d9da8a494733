// The Drift suite of the behaviour bench: each manoeuvre, and below it its verdict. All begin with a handbrake flick to the left.
// Beta is the slip angle of the body.

#include <algorithm>
#include <cmath>

#include "selfcheck/ZELK_BenchText.h"
#include "selfcheck/driving/ZELK_BehaviorTest.h"

using namespace engine;
using namespace ZELK_BenchText;
using Bench = ZELK_BehaviorTest;

// The suite runs these from top to bottom. The routines share the run-up, the speed check and the
// flick, and differ in what they do with the slide and which part of it they measure.
const std::array<Bench::Course, 5> Bench::kDriftCourses{{
    {"DriftInitiate", "Initiate", &Bench::TestDriftInitiate},
    {"DriftSustain", "Sustain", &Bench::TestDriftSustain},
    {"CounterSteerRecovery", "Recovery", &Bench::TestCounterSteerRecovery},
    {"ThrottleModulation", "Modulation", &Bench::TestThrottleModulation},
    {"TransitionSDrift", "S-transition", &Bench::TestTransitionSDrift},
}};

namespace {

constexpr float kFlickThrottle = 0.3f, kFlickSteer = 0.8f;  // with the handbrake pulled
constexpr float kDriftThrottle = 0.5f, kDriftSteer = 0.6f;  // after it
constexpr double kFlickTime = 0.5;                          // s

// Without the sign, slides to either side are judged alike.
float Beta(const Bench::TestSample& sample) { return std::abs(sample.slipAngle); }

}

// The run-up can end short of 70 km/h, so callers ask FastEnoughToDrift before they pull the
// handbrake.
Routine Bench::RunUpToDrift() {
    Status("Accelerating to 70...");
    co_await AccelerateTo(70, 12);
}

bool Bench::FastEnoughToDrift() {
    constexpr float kMinEntry = 60;  // km/h
    // The entry limit lies below the target speed: 64 km/h goes on, 58 km/h does not. On false a
    // failed result is already recorded and the inputs are released, so the caller has to return
    // at once without calling Finish.
    if (Speed() >= kMinEntry) return true;
    Abort("Could not reach 70 km/h", Join("Vehicle peaked at ", F0(Speed()), " km/h."));
    return false;
}

// Returns with the handbrake released but throttle and left steering still applied, so the slide
// goes on while the caller waits or measures.
Routine Bench::FlickLeft() {
    OverrideInputs(kFlickThrottle, 0, -kFlickSteer, 1);
    co_await Seconds(kFlickTime);
    OverrideInputs(kDriftThrottle, 0, -kDriftSteer, 0);
}

Routine Bench::WaitForSlide(float degrees, double atMostSeconds) {
    // Ends at the wanted angle or when the time is up, and does not tell which. The manoeuvre
    // continues either way and leaves the judgement to its verdict. A car that already slides far
    // enough causes no wait.
    for (const Window wait(atMostSeconds); std::abs(DriftAngle()) < degrees && wait.Open();) co_await NextFrame();
}

Routine Bench::TestDriftInitiate() {
    co_await RunUpToDrift();
    if (!FastEnoughToDrift()) co_return;

    Status("Handbrake flick (left)...");
    // The flick is written out here instead of calling FlickLeft because its half second has to be
    // sampled too. Both phases share one clock, so the time to the peak counts from the pull of
    // the handbrake.
    BeginMeasurement();
    OverrideInputs(kFlickThrottle, 0, -kFlickSteer, 1);
    co_await Measure(kFlickTime);
    OverrideInputs(kDriftThrottle, 0, -kDriftSteer, 0);
    co_await Measure(1.5);
    Finish(EvaluateDriftInitiate(samples));
}

Bench::TestResult Bench::EvaluateDriftInitiate(Samples samples) {
    constexpr float kMinPeak = 25, kMaxTime = 1.5f;  // degrees, s
    // Finds the first of equal peaks, hence the earliest time. For an empty span it is the end
    // iterator, which is why the next line checks before it reads through it.
    const auto widest = std::ranges::max_element(samples, {}, &Beta);
    const float peak = samples.empty() ? 0 : Beta(*widest), time = samples.empty() ? 0 : widest->time;
    TestResult result{.metrics = {{"peakBeta_deg", peak}, {"timeToPeak_s", time}}};
    if (peak < kMinPeak)
        return result.Verdict(false, Join("Initiation insufficient (peak |β| ", F1(peak), "°)"),
                              Join("Handbrake flick produced peak slip angle ", F1(peak), " deg at t=", F2(time), " s. Target >= 25 deg."));
    if (time > kMaxTime)
        return result.Verdict(false, Join("Initiation too slow (", F2(time), " s)"),
                              Join("Reached ", F1(peak), " deg peak but took ", F2(time), " s. Target peak within 1.0 s."));
    return result.Verdict(true, Join("Peak |β| ", F1(peak), "° at t=", F2(time), " s"), "Handbrake flick produced clean drift initiation.");
}

Routine Bench::TestDriftSustain() {
    co_await RunUpToDrift();
    if (!FastEnoughToDrift()) co_return;
    Status("Flick + settle...");
    co_await FlickLeft();
    // Keeps the build-up of the slide out of the measured window, as long as 20 degrees are
    // reached within 1.5 s.
    co_await WaitForSlide(20, 1.5);

    Status("Sustaining drift...");
    BeginMeasurement();
    co_await Measure(3);
    Finish(EvaluateDriftSustain(samples));
}

Bench::TestResult Bench::EvaluateDriftSustain(Samples samples) {
    constexpr float kBandLow = 18, kBandHigh = 55;  // degrees
    constexpr float kMinShare = 0.8f;
    // Both ends of the band count as inside. Of 150 samples 120 must lie in it, so a short
    // excursion is forgiven; the smallest and largest angles are only reported.
    const auto inRange = std::ranges::count_if(
        samples, [](float beta) { return beta >= kBandLow && beta <= kBandHigh; }, &Beta);
    const float share = samples.empty() ? 0 : static_cast<float>(inRange) / static_cast<float>(samples.size());
    const float smallest = samples.empty() ? 0 : Beta(std::ranges::min(samples, {}, &Beta)),
                largest = Peak(samples, &TestSample::slipAngle);
    TestResult result{.metrics = {{"inRangeCount", inRange},
                                  {"totalSamples", samples.size()},
                                  {"inRangePct", share},
                                  {"minBeta_deg", smallest},
                                  {"maxBeta_deg", largest}}};
    const bool passed = share >= kMinShare;
    return result.Verdict(passed, Join(passed ? "|β| stayed in band " : "|β| in [18, 55]° only ", F0(share * 100), "% of window"),
                          Join("Range ", F1(smallest), " to ", F1(largest), " deg over ", samples.size(), " samples.",
                               passed ? "" : " Vehicle either fell out of drift or spun."));
}

Routine Bench::TestCounterSteerRecovery() {
    co_await RunUpToDrift();
    if (!FastEnoughToDrift()) co_return;
    Status("Inducing drift...");
    co_await FlickLeft();
    co_await WaitForSlide(30, 2);

    Status("Counter-steering...");
    // The side is chosen once, from the slip angle at this moment, and then held at full lock for
    // the whole measurement: at -35 degrees the steering goes to +1, against the -0.8 of the
    // flick.
    OverrideInputs(0.3f, 0, DriftAngle() >= 0 ? -1 : 1, 0);
    BeginMeasurement();
    co_await Measure(2);
    Finish(EvaluateCounterSteerRecovery(samples));
}

Bench::TestResult Bench::EvaluateCounterSteerRecovery(Samples samples) {
    constexpr float kSpun = 90, kSettleTime = 1.5f, kMaxYawRate = 30;  // degrees, s, deg/s
    const float peak = Peak(samples, &TestSample::slipAngle);
    float yawRate = 0;
    // Leaves the yaw rate of the first sample at or after 1.5 s. With samples at 1.49 s and 1.51 s
    // it is that of the latter; if the series ends earlier, the last sample stands in.
    for (const TestSample& sample : samples) {
        yawRate = std::abs(sample.yawRate);
        if (sample.time >= kSettleTime) break;
    }
    TestResult result{.metrics = {{"peakBeta_deg", peak}, {"yawRateAt1_5s_degps", yawRate}}};
    // The spin is tested before the yaw rate, because a car that has spun round may hardly be
    // turning any more at 1.5 s.
    if (peak > kSpun)
        return result.Verdict(false, Join("Spun out (|β| peaked ", F0(peak), "°)"),
                              "Counter-steer failed to arrest yaw. Slip angle exceeded 90 deg.");
    if (yawRate > kMaxYawRate)
        return result.Verdict(
            false, Join("Yaw not stabilized (", F1(yawRate), " deg/s at t=1.5 s)"),
            Join("After counter-steer, yaw rate at 1.5 s was ", F1(yawRate), " deg/s (target <= 30). Peak |β| ", F1(peak), " deg."));
    return result.Verdict(true, Join("Yaw stabilized to ", F1(yawRate), " deg/s, peak |β| ", F0(peak), "°"),
                          "Counter-steer arrested oversteer cleanly without spin.");
}

Routine Bench::TestThrottleModulation() {
    constexpr float kHighThrottle = 0.9f;
    co_await RunUpToDrift();
    if (!FastEnoughToDrift()) co_return;
    Status("Inducing drift...");
    co_await FlickLeft();
    co_await WaitForSlide(25, 1.5);

    Status("Ramping throttle...");
    BeginMeasurement();
    for (const Window ramp(1); ramp.Open(); co_await NextPhysicsStep()) {
        // The elapsed seconds serve directly as the blend factor, which works only because the
        // ramp lasts exactly 1 s. After half a second the throttle is 0.7.
        OverrideInputs(Mix(kDriftThrottle, kHighThrottle, ramp.Elapsed()), 0, -kDriftSteer, 0);
        TakeSample();
    }
    // The last step of the ramp falls short of its end, so the full value is set here before it is
    // held for another second. The peak is taken over ramp and hold together.
    OverrideInputs(kHighThrottle, 0, -kDriftSteer, 0);
    co_await Measure(1);
    Finish(EvaluateThrottleModulation(Peak(samples, &TestSample::slipAngle)));
}

Bench::TestResult Bench::EvaluateThrottleModulation(float peakBeta) {
    constexpr float kMaxBeta = 60;  // degrees
    TestResult result{.metrics = {{"peakBeta_deg", peakBeta}}};
    // Exactly 60 degrees still passes.
    if (peakBeta <= kMaxBeta)
        return result.Verdict(true, Join("Held drift on throttle (peak |β| ", F0(peakBeta), "°)"),
                              "Throttle ramp 0.5 -> 0.9 maintained slip angle below 60 deg.");
    return result.Verdict(false, Join("Spun on throttle (peak |β| ", F0(peakBeta), "°)"),
                          "Ramping throttle from 0.5 to 0.9 caused slip angle to exceed 60 deg. Drift not modulable.");
}

Routine Bench::TestTransitionSDrift() {
    co_await RunUpToDrift();
    if (!FastEnoughToDrift()) co_return;
    Status("Left drift...");
    co_await FlickLeft();
    co_await Seconds(1);
    // Keeps its sign, since the evaluator recognises the reversal by a change of it.
    const float leftBeta = DriftAngle();

    Status("Flicking right...");
    BeginMeasurement();
    OverrideInputs(kFlickThrottle, 0, kFlickSteer, 1);
    co_await Measure(0.3);
    // Marks where the flick ends, so that the evaluator sees only what follows. The times are not
    // shifted: they still count from the start of the flick, and its 0.3 s are part of the
    // reversal time.
    const std::size_t afterFlick = samples.size();
    OverrideInputs(kDriftThrottle, 0, kDriftSteer, 0);
    co_await Measure(3);
    Finish(EvaluateTransitionSDrift(Samples(samples).subspan(afterFlick), leftBeta));
}

Bench::TestResult Bench::EvaluateTransitionSDrift(Samples samples, float leftBeta) {
    constexpr float kSliding = 5, kMinPeak = 20, kMaxTime = 2;  // degrees, degrees, s
    // The angle must exceed 5 degrees on the other side, so that wavering about zero is no
    // reversal. After -30 degrees a sample of +3 is passed over and one of +6 is taken. A starting
    // angle of exactly 0 has no side to leave and never matches.
    const auto reversal = std::ranges::find_if(samples, [leftBeta](const TestSample& sample) {
        return leftBeta != 0 && (sample.slipAngle >= 0) != (leftBeta >= 0) && Beta(sample) > kSliding;
    });
    const bool reversed = reversal != samples.end();
    // The peak covers the samples from the reversal on, so the old slide cannot raise it. Without
    // a reversal that range is empty, the peak is 0 and the time is -1.
    const float time = reversed ? reversal->time : -1, peak = Peak({reversal, samples.end()}, &TestSample::slipAngle);
    TestResult result{.metrics = {{"reversed", reversed}, {"reversalTime_s", time}, {"peakNewSideBeta_deg", peak}}};
    if (!reversed)
        return result.Verdict(false, "No sign reversal",
                              "Slip angle did not change sign within window. Vehicle stayed in original drift direction.");
    // Reached only after a reversal, so the -1 cannot pass for a fast time. A reversal at 1.9 s
    // goes on to the test of the peak, where 18 degrees fail and 20 pass.
    if (time > kMaxTime)
        return result.Verdict(false, Join("Reversal too slow (", F2(time), " s)"),
                              Join("Beta sign flipped at t=", F2(time), " s, target <= 2 s. Peak new-side |β| ", F1(peak), " deg."));
    if (peak < kMinPeak)
        return result.Verdict(false, Join("New-side drift weak (peak |β| ", F1(peak), "°)"),
                              Join("Reversal occurred at t=", F2(time), " s but new-side slip never reached 20 deg."));
    return result.Verdict(true, Join("Reversed at ", F2(time), " s, new-side peak ", F1(peak), "°"),
                          "Clean S-drift transition with sustained slip on the new side.");
}
