// The eight manoeuvres of the ESP bench.

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/Finally.h"
#include "engine/physics/RigidBody.h"
#include "selfcheck/ZELK_BenchText.h"
#include "selfcheck/driving/ZELK_ESPDetailedTest.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"

using namespace engine;
using namespace ZELK_BenchText;
using Bench = ZELK_ESPDetailedTest;
using ESPMode = ZELK_Stability::ESPMode;

namespace {

constexpr double kPause = 0.75;  // s between two tests, and between the two runs of one

}

void Bench::RunTest(DetailedTestType type) {
    if (testRunning) return;
    if (!vehicle) SpawnVehicle();
    // The vehicle is checked again because SpawnVehicle does nothing when there are no demo
    // vehicles. RequireStability puts its reason in the status.
    if (!vehicle || !RequireStability()) return;
    samples.clear();
    Start(RunOne(type));
}

void Bench::RunAllTests() {
    // Unlike RunTest this spawns nothing: without a vehicle RequireStability fails and no run
    // starts.
    if (!testRunning && RequireStability()) Start(RunAllSequential());
}

Routine Bench::RunAllSequential() {
    results.clear();
    // Counts up to LiftOffOversteer, so that must stay the last enumerator for a new test to be
    // included.
    for (int type = 0; type <= static_cast<int>(DetailedTestType::LiftOffOversteer); ++type) {
        if (type > 0) co_await Seconds(kPause);
        co_await RunOne(static_cast<DetailedTestType>(type));
        // Losing the vehicle ends the series after one failed result, instead of adding one for
        // each test still to come. Supervise then sets the status.
        if (!vehicle) co_return;
    }
    testStatus = "All detailed ESP tests complete";
}

Routine Bench::RunOne(DetailedTestType type) {
    // The order must be that of DetailedTestType, whose value is the index. A value beyond the
    // table makes at() throw rather than call a wrong course.
    static constexpr std::array kCourses{&Bench::TestHysteresis,    &Bench::TestSideslipSpinRisk, &Bench::TestSportVsNormal,
                                         &Bench::TestPreserveSpeed, &Bench::TestSpinRecovery,     &Bench::TestMoose,
                                         &Bench::TestSkidpad,       &Bench::TestLiftOffOversteer};
    // Done before each course, because Finish restores the user's settings and empties the store
    // at the end of the one before.
    SaveStabilitySettings();
    co_await WhileVehicleLasts((this->*kCourses.at(static_cast<std::size_t>(type)))());
    // The course was dropped midway and could not report, so its failure is recorded here.
    if (!vehicle) results.push_back({type, false, kVehicleLost, kVehicleLostDetail});
}

// What courses are made of

Routine Bench::Hold(double seconds, float throttle, float steer, float handbrake) {
    for (const Window window(seconds); window.Open(); co_await NextPhysicsStep()) OverrideInputs(throttle, 0, steer, handbrake);
}

// Adds one sample per physics step and never clears the list, so consecutive calls build one
// record; a course clears samples itself where its measured phase begins. With steps of 0.02 s,
// 0.6 s gives about 30 samples.
Routine Bench::Measure(double seconds, float throttle, float steer) {
    for (const Window window(seconds); window.Open(); co_await NextPhysicsStep()) {
        OverrideInputs(throttle, 0, steer, 0);
        samples.push_back(TakeSample());
    }
}

// The result is an argument, so the grading has read its limits from the module before GiveBack
// restores the user's settings. This is also the only GiveBack of a course that runs to its end.
void Bench::Finish(TestResult result, std::string_view name) {
    results.push_back(std::move(result));
    GiveBack();
    testStatus = Join(name, ": Complete");
}

void Bench::AutoExport(std::string_view label) {
    if (autoExportCsvOnTestComplete) ExportSamplesCSV(label);
}

// Courses

// Four corners with straights between them, so that ESP starts and stops again and again.
Routine Bench::TestHysteresis() {
    co_await ResetAndSettle("Hysteresis: Reset");
    Esp().espMode = ESPMode::Normal;
    Esp().preserveSpeedFactor = 0;
    testStatus = "Hysteresis: Accelerate to 65 km/h";
    co_await AccelerateTo(65, 15);

    testStatus = "Hysteresis: Cycle corners";
    // Drops whatever was recorded before, so that only the corners are graded and not the run-up.
    samples.clear();
    for (int corner = 0; corner < 4; ++corner) {
        // A corner of 0.6 s and a straight of 1.5 s make 2.1 s, so the four cycles record about
        // 8.4 s.
        co_await Measure(0.6, 0.6f, 0.55f);
        co_await Measure(1.5, 0.15f, 0);
    }
    Finish(EvaluateHysteresis(samples, Esp().espDeadband, Esp().espDeactivationDeadband, Esp().espMinInterventionTime), "Hysteresis");
    AutoExport("hysteresis");
}

// A pull at the handbrake throws the tail out beyond the sideslip limit.
Routine Bench::TestSideslipSpinRisk() {
    co_await ResetAndSettle("Sideslip: Reset");
    Esp().espMode = ESPMode::Normal;
    testStatus = "Sideslip: Accelerate to 80 km/h";
    co_await AccelerateTo(80, 18);

    testStatus = "Sideslip: Pulse";
    // The pulse itself is not sampled: Hold only drives. Grading starts once the handbrake is
    // free, with the steering still at 0.5.
    co_await Hold(0.18, 1, 0.5f, 1);
    samples.clear();
    co_await Measure(2.5, 0.9f, 0.5f);
    Finish(EvaluateSideslipSpinRisk(samples, Esp().sideslipMaxAngle), "Sideslip");
    AutoExport("sideslip_spin_risk");
}

Routine Bench::TestSportVsNormal() {
    // Results otherwise pile up from run to run; this comparison and that of PreserveSpeed replace
    // their earlier one.
    std::erase_if(results, [](const TestResult& result) { return result.type == DetailedTestType::SportVsNormal; });
    ModeRun normal, sport;
    co_await SportVsNormalRun(ESPMode::Normal, normal);
    co_await Seconds(kPause);
    // This run clears the samples of the first, whose figures are by then in normal. The export
    // below therefore holds the Sport run alone.
    co_await SportVsNormalRun(ESPMode::Sport, sport);
    Finish(EvaluateSportVsNormal(normal, sport), "Sport vs Normal");
    AutoExport("sport_vs_normal");
}

Routine Bench::SportVsNormalRun(ESPMode mode, ModeRun& run) {
    const std::string name = Join("Sport/Normal [", mode, "]: ");
    Esp().espMode = mode;
    co_await ResetAndSettle(name + "Reset");
    testStatus = name + "Accelerate to 80 km/h";
    co_await AccelerateTo(80, 18);

    testStatus = name + "Provoke";
    samples.clear();
    co_await Measure(3.5, 1, 0.6f);
    // The metrics depend on which axles are driven, so they are counted here, while the vehicle
    // and this run's samples are at hand.
    run = CountSportVsNormalMetrics(samples, FrontPowered(), RearPowered());
}

Routine Bench::TestPreserveSpeed() {
    std::erase_if(results, [](const TestResult& result) { return result.type == DetailedTestType::PreserveSpeed; });
    Esp().espMode = ESPMode::Normal;
    // Both runs share this one plan, with its values already limited, so that nothing but the
    // factor differs between them even if a setting is edited in the meantime.
    const Weave weave{.entrySpeed = preserveSpeedEntrySpeed,
                      .sampleCount = PreserveSpeedSampleCount(preserveSpeedDuration, Time::stepLength),
                      .sampleInterval = Time::stepLength,
                      .throttle = Clamp01(preserveSpeedThrottle),
                      .amplitude = Clamp01(preserveSpeedSteerAmplitude),
                      .hold = std::max(kMinSteerHold, preserveSpeedSteerHold),
                      .comparisonFactor = knownBadSameFactor ? 0.0f : 1.0f};
    WeaveRun a, b;
    co_await PreserveSpeedRun('A', 0, weave, a);
    co_await Seconds(kPause);
    co_await PreserveSpeedRun('B', weave.comparisonFactor, weave, b);
    // No export follows, because PreserveSpeedRun has written a file for each run; by now samples
    // holds only the second.
    Finish(EvaluatePreserveSpeed(weave, a, b), "PreserveSpeed");
}

// Counted in steps, not by the clock, so that both runs are steered exactly alike.
Routine Bench::PreserveSpeedRun(char letter, float factor, const Weave& weave, WeaveRun& run) {
    const std::string label(1, letter), name = Join("PreserveSpeed [", label, ": factor=", F0(factor), "]: ");
    Esp().preserveSpeedFactor = factor;
    co_await ResetAndSettle(name + "Reset");
    testStatus = Join(name, "Accelerate to ", F0(weave.entrySpeed), " km/h");
    co_await AccelerateTo(weave.entrySpeed, 18);

    testStatus = name + "Alternating steering holds";
    samples.clear();
    // Held as a Ref and not as a plain pointer, so that it can be tested again after each wait.
    const Ref<ZELK_Input> driver = Inputs();
    if (!driver) co_return;
    const bool limiter = std::exchange(driver->steeringLimiter, false);
    // GiveBack knows nothing of the limiter, so it is restored here, also when the routine is
    // dropped in the middle of a wait. The inputs are released too, so the car is not steered
    // through the pause before the next run.
    const Finally restore{[&] {
        if (driver) driver->steeringLimiter = limiter;
        ReleaseInputs();
    }};
    // AccelerateTo resumes on a frame; waiting for a physics step puts the first sample on the
    // same beat as the others.
    co_await NextPhysicsStep();

    const float startSpeed = Speed();
    samples.push_back(TakeSample());
    // One sample is already taken, so sampleCount - 1 steps follow: a count of 181 means 180
    // steps. If the input module disappears, the loop ends early with fewer samples.
    for (int step = 0; step + 1 < weave.sampleCount && driver; ++step) {
        OverrideInputs(weave.throttle, 0, PreserveSpeedSteer(weave.sampleInterval * static_cast<float>(step), weave.amplitude, weave.hold),
                       0);
        co_await NextPhysicsStep();
        samples.push_back(TakeSample());
    }
    // Filled in only at the end, so a run without an input module leaves its zeros for the
    // grading.
    run = {startSpeed, ComputeCorneringSpeedRetention(samples), CountEspOn(samples), static_cast<int>(samples.size())};
    if (driver) AutoExport("preserve_speed_" + label);
}

float Bench::PreserveSpeedSteer(float elapsedSeconds, float amplitude, float holdSeconds) {
    // Whole holds are counted, and even ones steer right. With an amplitude of 0.65 and holds of
    // 0.6 s, 0.3 s is hold 0 and gives 0.65, 0.7 s is hold 1 and gives -0.65. The lower limit also
    // prevents a division by zero.
    const int holds = RoundToInt(std::floor(elapsedSeconds / std::max(holdSeconds, kMinSteerHold)));
    return holds % 2 == 0 ? Clamp01(amplitude) : -Clamp01(amplitude);
}

int Bench::PreserveSpeedSampleCount(float duration, float sampleInterval) {
    constexpr float kMinDuration = 2;  // s
    // The extra one is the sample at the start: 3.6 s in steps of 0.02 s are 180 intervals and so
    // 181 samples. Rounding up keeps the run from falling short of the duration.
    return RoundToInt(std::ceil(std::max(duration, kMinDuration) / sampleInterval) + 1);
}

// The car is spun to the left with its wheels straight: only its own turning tells ESP which wheel is the outer one.
Routine Bench::TestSpinRecovery() {
    co_await ResetAndSettle("SpinRecovery: Reset");
    Esp().espMode = ESPMode::Normal;
    Esp().preserveSpeedFactor = 0;
    testStatus = "SpinRecovery: Accelerate to 60 km/h";
    co_await AccelerateTo(60, 15);

    testStatus = "SpinRecovery: Sustain left yaw";
    constexpr float kSpin = -1.5f;  // rad/s
    for (const Window window(0.5); window.Open(); co_await NextPhysicsStep()) {
        OverrideInputs(0.3f, 0, 0, 0);
        const Vector3 omega = vehicle->Rigid()->AngularVelocity();
        // Renewed at each step, since the tyres work against the spin. A rate of -1 is brought to
        // -1.5, while -2 is already faster to the left and is left alone. The turning about the
        // other two axes is kept.
        if (omega.y > kSpin) vehicle->Rigid()->SetAngularVelocity({omega.x, kSpin, omega.z});
    }
    samples.clear();
    // Nothing forces the spin from here on, so the samples show how the car comes out of it.
    co_await Measure(2, 0.3f, 0);
    Finish(EvaluateSpinRecovery(samples), "SpinRecovery");
    AutoExport("spin_recovery");
}

// A double lane change after ISO 3888.
Routine Bench::TestMoose() {
    struct MooseSegment {
        float steer;
        double seconds;
        float throttle;
    };
    // Left, right and left again, with straights between and after them: 2.55 s in all.
    static constexpr MooseSegment kSegments[] = {{-0.45f, 0.55, 0.5f}, {0, 0.25, 0.5f},      {0.45f, 0.55, 0.5f},
                                                 {0, 0.25, 0.5f},      {-0.35f, 0.45, 0.5f}, {0, 0.5, 0.4f}};
    co_await ResetAndSettle("Moose: Reset");
    Esp().espMode = ESPMode::Normal;
    testStatus = "Moose: Accelerate to 70 km/h";
    co_await AccelerateTo(70, 15);

    testStatus = "Moose: Execute lane change";
    samples.clear();
    // The list was cleared once before the loop, so the six segments are graded as one manoeuvre.
    for (const MooseSegment& segment : kSegments) co_await Measure(segment.seconds, segment.throttle, segment.steer);
    Finish(EvaluateMoose(samples), "Moose");
    AutoExport("moose");
}

Routine Bench::TestSkidpad() {
    co_await ResetAndSettle("Skidpad: Reset");
    Esp().espMode = ESPMode::Normal;
    testStatus = "Skidpad: Straight-line accelerate to 85 km/h";
    co_await AccelerateTo(85, 18);

    testStatus = "Skidpad: Coast with constant steer";
    samples.clear();
    // The throttle that AccelerateTo left down is overridden with 0 by the first step, so the car
    // loses speed through the whole corner.
    co_await Measure(6, 0, 0.7f);
    Finish(EvaluateSkidpad(samples), "Skidpad");
    AutoExport("skidpad");
}

Routine Bench::TestLiftOffOversteer() {
    co_await ResetAndSettle("LiftOff: Reset");
    Esp().espMode = ESPMode::Normal;
    testStatus = "LiftOff: Accelerate to 90 km/h";
    co_await AccelerateTo(90, 20);

    testStatus = "LiftOff: Enter corner";
    co_await Hold(1.2, 0.8f, 0.5f, 0);
    testStatus = "LiftOff: Pulse";
    // Lifts the throttle and pulls the handbrake halfway for a moment to unsettle the tail; the
    // steering is the same before, during and after.
    co_await Hold(0.15, 0, 0.5f, 0.5f);
    testStatus = "LiftOff: Release throttle";
    // EvaluateLiftOff treats the first sample as the moment of the lift, so nothing from the
    // corner or the pulse may remain in the list.
    samples.clear();
    co_await Measure(2.5, 0, 0.5f);
    Finish(EvaluateLiftOff(samples), "LiftOff");
    AutoExport("liftoff_oversteer");
}
