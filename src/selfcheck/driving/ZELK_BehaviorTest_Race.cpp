// The Race suite of the behaviour bench: each manoeuvre, and below it its verdict.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/math/Mean.h"
#include "selfcheck/ZELK_BenchText.h"
#include "selfcheck/driving/ZELK_BehaviorTest.h"
#include "selfcheck/driving/ZELK_StabilityTest.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Stability.h"

using namespace engine;
using namespace ZELK_BenchText;
using Bench = ZELK_BehaviorTest;
using Measures = ZELK_StabilityTest;

// Each row ties a manoeuvre's names to the member coroutine that drives it. The array size is
// written out: a sixth row without raising it does not compile, and a row too few leaves a default
// course at the end.
const std::array<Bench::Course, 5> Bench::kRaceCourses{{
    {"Accel_0_100", "Accel 0-100", &Bench::TestAccel_0_100},
    {"Brake_100_0", "Brake 100-0", &Bench::TestBrake_100_0},
    {"Skidpad", "Skidpad", &Bench::TestSkidpad},
    {"Slalom", "Slalom", &Bench::TestSlalom},
    {"ThrottleOnCorner", "ThrottleOnCorner", &Bench::TestThrottleOnCorner},
}};

namespace {

// Both the goal of the launch test and the speed that the brake test accelerates to.
constexpr float kHundred = 100;  // km/h

// How the driven wheels spun in a launch
struct LaunchSlip {
    float peak = 0;       // longitudinal peak units, filtered
    int overBar = 0;      // samples in which a wheel spun too much
    std::string invalid;  // names the first driven wheel that could not be measured

    // Replays the recorded samples in order, with one running filter value per wheel. The order
    // matters, as each filtered value builds on the one before.
    explicit LaunchSlip(Bench::Samples samples) {
        Bench::PerWheel<float> filtered{};
        for (const Bench::TestSample& sample : samples) {
            bool spins = false;
            // The |= calls Spins for each wheel even after one has been found spinning. A
            // short-circuiting || would skip the filter step of the remaining wheels and leave
            // their values behind.
            for (const Bench::WheelSlot slot : Bench::kWheelSlots) spins |= Spins(sample, slot, filtered[slot]);
            // A sample adds at most one, however many wheels spin in it, and the samples need not
            // be adjacent: 4 spinning samples early and 7 later make 11.
            overBar += spins;
        }
    }

    bool Spins(const Bench::TestSample& sample, Bench::WheelSlot slot, float& filtered) {
        const bool solverWheel = sample.solverDriven[slot];
        float raw = 0;
        // The filter runs before the torque check, so it also follows a wheel while no power
        // reaches it and is up to date when torque returns.
        const bool usable = Measures::TryFilterTcsPeakUnits(solverWheel, sample.slipRatio[slot], sample.peakSlipRatio[slot], filtered, raw);
        // Written as a negated comparison so that a NaN torque also counts as unpowered.
        if (!(std::abs(sample.motorTorque[slot]) > Measures::kPoweredTorque)) return false;
        if (!usable) {
            // Only the first problem is kept. The wheel then returns false and adds nothing to
            // peak or overBar, which is why EvaluateAccel must look at this text before trusting
            // either.
            if (invalid.empty()) invalid = Join(slot, solverWheel ? " has an invalid tire peak or slip ratio" : " is not solver-driven");
            return false;
        }
        peak = std::max(peak, filtered);
        return !Measures::TcsPeakWithinBar(true, filtered, sample.peakSlipRatio[slot]);
    }
};

float MeanYawRate(Bench::Samples samples) {
    Mean mean;
    // Magnitudes are averaged, so left and right turns count alike and a swing from one to the
    // other does not cancel out.
    for (const Bench::TestSample& sample : samples) mean.Add(std::abs(sample.yawRate));
    return mean.Value();
}

}

Routine Bench::TestAccel_0_100() {
    Status("Full throttle...");
    OverrideInputs(1, 0, 0, 0);
    BeginMeasurement();
    // The sample is taken inside the condition, so the one that reaches 100 km/h is still recorded
    // before the loop ends. EvaluateAccel relies on this when it looks at the last sample alone.
    for (const Window window(12); window.Open() && TakeSample().speed < kHundred;) co_await NextPhysicsStep();
    Finish(EvaluateAccel(samples));
}

Bench::TestResult Bench::EvaluateAccel(Samples samples) {
    constexpr int kMaxSpinningSamples = 10;
    const LaunchSlip slip(samples);
    const bool reached = !samples.empty() && samples.back().speed >= kHundred;
    // A time of 0 stands for a launch that never got there, so the metric has to be read together
    // with reached100.
    const float time = reached ? samples.back().time : 0;
    TestResult result{.metrics = {{"timeTo100_s", time},
                                  {"peakSlip_peakUnits", slip.peak},
                                  {"slipMeasurementValid", slip.invalid.empty()},
                                  {"sustainedSlipCount", slip.overBar},
                                  {"reached100", reached}}};

    const std::string peak = Join(" (peak ", F2(slip.peak), " longitudinal peak units)");
    // This fragment completes sentences in both the failing and the passing verdict. Its limit of
    // 10 is spelled out and has to follow kMaxSpinningSamples.
    const std::string exceeded = Join(" slip exceeded 1.5 longitudinal peak units in ", slip.overBar, " physics steps (maximum 10).");
    // Checked first, because wheels that could not be measured are left out of the count and a
    // launch could otherwise pass for lack of data.
    if (!slip.invalid.empty())
        return result.Verdict(false, Join("Invalid launch wheelspin measurement: ", slip.invalid, peak),
                              "Each powered wheel must use the solver and have a finite slip ratio and a finite, positive tire peak.");
    if (!reached)
        return result.Verdict(false, "Did not reach 100 km/h" + peak,
                              Join("Peak speed ", samples.empty() ? "?" : F0(samples.back().speed), " km/h within 12 s. Peak slip ",
                                   F2(slip.peak), " longitudinal peak units."));
    if (slip.overBar > kMaxSpinningSamples)
        return result.Verdict(false, "Excess wheelspin during launch" + peak,
                              Join("Reached 100 km/h in ", F2(time), " s but filtered", exceeded));
    return result.Verdict(true, Join("0-100 in ", F2(time), " s", peak), "Filtered" + exceeded);
}

Routine Bench::TestBrake_100_0() {
    constexpr float kMinEntry = 90, kStanding = 1;  // km/h
    constexpr float kUsualThreshold = 0.5f;
    Status("Accelerating to 100...");
    co_await AccelerateTo(kHundred, 12);
    // The run-up aims at 100 km/h but 90 is enough to go on. Below that the stopping distance
    // would flatter the car, so the test is aborted without braking.
    if (Speed() < kMinEntry)
        co_return Abort("Could not reach 100 km/h", Join("Vehicle peaked at ", F0(Speed()), " km/h within 12 s; brake test aborted."));

    Status("Full brake...");
    // Position and speed are read before the brake is applied, so the distance covers the whole
    // stop.
    const Vector3 start = vehicle->Host().Position();
    // Only reported with the result; no verdict depends on it. Without a stability component the
    // usual value stands in.
    const float startSpeed = Speed(), lockThreshold = Stability() ? Stability()->engageABSThreshold : kUsualThreshold;
    Measures::LockStreaks lock;
    OverrideInputs(0, 1, 0, 0);
    BeginMeasurement();
    for (const Window window(6); window.Open() && Speed() > kStanding; co_await NextPhysicsStep()) {
        const float speed = TakeSample().speed / kKphPerMps;
        const PerWheel<ZELK_WheelCollider*> wheels = Wheels();
        // A missing wheel is counted as not locked, which also keeps the null pointer from being
        // dereferenced. The vehicle speed is converted to m/s first for the comparison with the
        // wheel surface speed.
        for (const WheelSlot slot : kWheelSlots)
            lock.Count(slot, wheels[slot] && Measures::IsWheelLocked(Measures::WheelSurfaceSpeed(*wheels[slot]), speed));
    }
    // The distance is the straight line between the two positions, not the path driven. If the 6 s
    // run out first, it is the distance covered until then.
    Finish(EvaluateBrake(startSpeed, glm::distance(start, vehicle->Host().Position()), lock.longest, lockThreshold));
}

Bench::TestResult Bench::EvaluateBrake(float startSpeed, float stopDist, int maxConsecutiveLock, float lockThreshold) {
    // From 100 km/h, or 27.8 m/s, stopping within 60 m takes a mean deceleration of about 6.4 m/s²
    // (27.8² / 120).
    constexpr float kMaxDistance = 60;  // m
    const float lockTime = Time::stepLength * static_cast<float>(maxConsecutiveLock);
    TestResult result{.metrics = {{"startSpeed_kmh", startSpeed},
                                  {"stopDist_m", stopDist},
                                  {"maxConsecutiveLockFrames", maxConsecutiveLock},
                                  {"maxLockDuration_s", lockTime},
                                  {"lockThreshold", lockThreshold}}};
    if (stopDist > kMaxDistance)
        return result.Verdict(false, Join("Stop distance ", F1(stopDist), " m"),
                              Join("From ", F0(startSpeed), " km/h, vehicle covered ", F1(stopDist),
                                   " m before stopping (target < 60 m). Max wheel lock ", F2(lockTime), " s."));
    if (maxConsecutiveLock > Measures::LockStreaks::kTolerated)
        return result.Verdict(false, Join("Wheel locked ", F2(lockTime), " s"),
                              Join("A wheel turned slower than 5 % of the vehicle speed for ", maxConsecutiveLock,
                                   " consecutive frames during ", F1(stopDist), " m stop."));
    return result.Verdict(true, Join("Stopped in ", F1(stopDist), " m"),
                          Join("From ", F0(startSpeed), " km/h. Max lock ", F2(lockTime), " s at threshold ", F2(lockThreshold),
                               ", well within ABS modulation."));
}

Routine Bench::TestSkidpad() {
    Status("Reaching corner speed...");
    co_await AccelerateTo(60, 10);
    Status("Settling in arc...");
    OverrideInputs(0.5f, 0, 0.5f, 0);
    co_await Seconds(1.5);

    Status("Sampling lateral grip...");
    BeginMeasurement();
    co_await Measure(4);
    Finish(EvaluateSkidpad(samples));
}

Bench::TestResult Bench::EvaluateSkidpad(Samples samples) {
    constexpr float kGrip = 0.85f, kMinDuration = 3;      // g, s
    constexpr float kTurningRight = 5, kMinMatch = 0.7f;  // deg/s, share of the samples
    Mean turning;
    int run = 0, longestRun = 0;
    for (const TestSample& sample : samples) {
        turning.Add(sample.yawRate > kTurningRight ? 1 : 0);
        // One sample below the limit starts the count anew, so only unbroken grip counts. With a
        // step of 0.02 s, 3 s would take about 150 samples in a row.
        run = std::abs(sample.lateralG) >= kGrip ? run + 1 : 0;
        longestRun = std::max(longestRun, run);
    }
    // The mean of ones and zeros is the share of samples turning right, the way the positive
    // steering input points: 150 of 200 gives 0.75 and passes, 130 gives 0.65 and fails.
    const float peak = Peak(samples, &TestSample::lateralG), match = turning.Value();
    const float sustained = Time::stepLength * static_cast<float>(longestRun);
    TestResult result{
        .metrics = {{"peakLatG", peak}, {"sustainedDuration_s", sustained}, {"yawMatchPct", match}, {"totalSamples", turning.count}}};

    // Direction is judged before grip, since a spinning car can also show high lateral G.
    if (match < kMinMatch)
        return result.Verdict(
            false, "Yaw direction inconsistent",
            Join("Yaw rate matched steer direction only ", F0(match * 100), "% of samples. Vehicle may be sliding wide or spinning."));
    if (peak < kGrip)
        return result.Verdict(
            false, Join("Insufficient lateral grip (peak ", F2(peak), " g)"),
            Join("Vehicle did not reach 0.85 g sustained. Peak lateral G ", F2(peak), ", sustained ", F2(sustained), " s."));
    if (sustained < kMinDuration)
        return result.Verdict(false, "Grip not sustained",
                              Join("Reached ", F2(peak), " g but only sustained for ", F2(sustained), " s (target >= 3 s)."));
    return result.Verdict(true, Join("Peak ", F2(peak), " g, sustained ", F2(sustained), " s"),
                          Join("Yaw direction matched steer in ", F0(match * 100), "% of samples."));
}

Routine Bench::TestSlalom() {
    // One weave takes 2/3 s, so the window of 4 s holds six full weaves and ends with the steering
    // near the centre.
    constexpr float kOmega = 2 * std::numbers::pi_v<float> * 1.5f;  // rad/s of a weave at 1.5 Hz
    Status("Reaching slalom speed...");
    co_await AccelerateTo(80, 10);

    Status("Sinusoidal weave...");
    BeginMeasurement();
    for (const Window window(4); window.Open(); co_await NextPhysicsStep()) {
        OverrideInputs(0.6f, 0, 0.7f * std::sin(kOmega * window.Elapsed()), 0);
        TakeSample();
    }
    // The forward speed is read right after the last weave and in the car's own frame, so a car
    // that has spun and slides sideways or backwards shows a low or negative value.
    Finish(EvaluateSlalom(Peak(samples, &TestSample::yawRate), LocalVelocity().z));
}

Bench::TestResult Bench::EvaluateSlalom(float peakYaw, float endVx) {
    constexpr float kMinEndSpeed = 5, kMaxYawRate = 110;  // m/s, deg/s
    TestResult result{.metrics = {{"peakYawRate_degps", peakYaw}, {"endLocalVx_mps", endVx}}};
    // Lost speed is reported ahead of a yaw spike, so a car that shows both fails with this text;
    // the peak yaw rate is in the detail.
    if (endVx < kMinEndSpeed)
        return result.Verdict(
            false, "Lost forward momentum",
            Join("End-of-test forward velocity ", F1(endVx), " m/s (vehicle may have spun). Peak yaw rate ", F0(peakYaw), " deg/s."));
    if (peakYaw > kMaxYawRate)
        return result.Verdict(
            false, Join("Yaw spike ", F0(peakYaw), " deg/s"),
            Join("Peak yaw rate exceeded 110 deg/s. Vehicle is unstable in transient input. End vx ", F1(endVx), " m/s."));
    return result.Verdict(true, Join("Peak yaw ", F0(peakYaw), " deg/s, end vx ", F1(endVx), " m/s"),
                          "Vehicle tracked the slalom without spinning. Stable transient response.");
}

Routine Bench::TestThrottleOnCorner() {
    constexpr float kSteer = 0.5f, kPartThrottle = 0.4f, kRampTime = 0.5f;  // the last in s
    Status("Reaching corner speed...");
    co_await AccelerateTo(70, 10);
    Status("Settling in corner...");
    OverrideInputs(kPartThrottle, 0, kSteer, 0);
    co_await Seconds(1.5);
    BeginMeasurement();
    co_await Measure(0.5);
    // Averaged now, while the samples hold nothing but the steady corner; the ramp below adds to
    // the same list.
    const float before = MeanYawRate(samples);

    Status("Ramping throttle...");
    for (const Window ramp(kRampTime); ramp.Open(); co_await NextPhysicsStep()) {
        // Throttle rises linearly with time: halfway, at 0.25 s, it is 0.7.
        OverrideInputs(Mix(kPartThrottle, 1, ramp.Elapsed() / kRampTime), 0, kSteer, 0);
        TakeSample();
    }

    Status("Holding full throttle...");
    // The last ramp step may fall just short of full throttle, so it is set outright here.
    OverrideInputs(1, 0, kSteer, 0);
    // Marks where the hold begins. The subspan from here leaves out both the steady corner and the
    // ramp, so the second mean covers full throttle only.
    const std::size_t first = samples.size();
    co_await Measure(3);
    Finish(EvaluateThrottleOnCorner(before, MeanYawRate(Samples(samples).subspan(first))));
}

Bench::TestResult Bench::EvaluateThrottleOnCorner(float preYawAvg, float postYawAvg) {
    constexpr float kBalanced = 15;  // deg/s more or less than before
    const float delta = postYawAvg - preYawAvg;
    // Both means are magnitudes, so a positive difference means the car turns in faster under
    // power. From 20 to 40 deg/s is +20 and oversteer; from 40 to 20 is -20 and understeer.
    const char* const balance = std::abs(delta) <= kBalanced ? "balanced" : delta < -kBalanced ? "understeer" : "oversteer";
    TestResult result{.metrics = {{"preYawAvg_degps", preYawAvg}, {"postYawAvg_degps", postYawAvg}, {"deltaYaw_degps", delta}}};
    // Only oversteer fails: the test has an upper limit alone, so understeer passes and is merely
    // named in the summary.
    return result.Verdict(delta <= kBalanced, Join(balance, " (Δyaw ", F1(delta), " deg/s)"),
                          Join("Pre-ramp yaw avg ", F1(preYawAvg), " deg/s, post-ramp yaw avg ", F1(postYawAvg), " deg/s."));
}
