// How the behaviour bench runs a suite and samples the car. The manoeuvres: ZELK_BehaviorTest_Race.cpp and _Drift.cpp.

#include "selfcheck/driving/ZELK_BehaviorTest.h"

#include <algorithm>
#include <cmath>

#include "damage/ZELK_Damage.h"
#include "engine/physics/Gravity.h"
#include "selfcheck/ZELK_BenchText.h"
#include "selfcheck/driving/ZELK_StabilityTest.h"
#include "vehicle/ZELK.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace ZELK_BenchText;
using Bench = ZELK_BehaviorTest;

// Runs at the spawn and again before each suite, so settings changed in between do not carry over
// into the tests.
void Bench::ApplySpawnHygiene() {
    if (!vehicle) return;
    if (disableDamageOnSpawn && vehicle->Damage()) vehicle->Damage()->SetEnabled(false);
    if (disableEngineBrakingOnSpawn && vehicle->Engine()) vehicle->Engine()->engineBraking = false;
}

std::string Bench::GetActiveBehaviorName() const {
    if (!vehicle) return "—";
    const ZELK_Settings::BehaviorType* const preset = vehicle->GetVehicleBehaviorType();
    return preset ? preset->behaviorName : "(none)";
}

// Suites

void Bench::RunSuite(Suite suite) {
    if (testRunning || suite == Suite::None) return;
    if (!vehicle) SpawnVehicle();
    // Spawning may leave no vehicle, and then nothing is started and the old samples stay.
    if (!vehicle) return;
    samples.clear();
    ApplySpawnHygiene();
    Start(RunCourses(suite));
}

Routine Bench::RunCourses(Suite suite) {
    constexpr double kPause = 0.5;  // s after a change of the preset, and between two tests
    results.clear();
    runningSuite = suite;
    const std::string& preset = suite == Suite::Race ? racePresetName : driftPresetName;
    if (autoSwitchPresetPerSuite && !preset.empty()) {
        testStatus = "Switching to preset: " + preset;
        ZELK::SetBehavior(preset);
        co_await Seconds(kPause);
    }

    const auto& courses = suite == Suite::Race ? kRaceCourses : kDriftCourses;
    for (std::size_t i = 0; i < courses.size(); ++i) {
        // The first course needs no pause here, since a change of preset has already waited.
        if (i > 0) co_await Seconds(kPause);
        runningTest = courses[i].testName;
        stage = Join(suite, " ", i + 1, "/", courses.size(), ": ");
        co_await WhileVehicleLasts(Drive(courses[i]));
        // Losing the vehicle ends the whole suite: the current test is entered as failed, the
        // remaining ones are not run and no report is exported. A test that aborts for lack of
        // speed only ends itself, and the loop goes on.
        if (!vehicle) co_return Abort(kVehicleLost, kVehicleLostDetail);
    }
    if (autoExportOnSuiteComplete) ExportReport(suite);
    testStatus = Join(suite, " suite complete");
}

Routine Bench::Drive(const Course& course) {
    co_await ResetAndSettle(Join(stage, course.caption, ", resetting..."));
    co_await (this->*course.drive)();
}

// Suite and test name are filled in here because the static evaluators know neither.
void Bench::Finish(TestResult result) {
    ReleaseInputs();
    result.suite = runningSuite;
    result.testName = runningTest;
    results.push_back(std::move(result));
    Status("Done");
}

void Bench::Abort(std::string summary, std::string detail) {
    results.push_back({runningSuite, runningTest, false, std::move(summary), std::move(detail)});
    ReleaseInputs();
}

// Returns the object itself as an rvalue, so that an evaluator can write return
// result.Verdict(...) and have its local result moved out, metrics included.
Bench::TestResult&& Bench::TestResult::Verdict(bool hasPassed, std::string line, std::string details) {
    passed = hasPassed;
    summary = std::move(line);
    detail = std::move(details);
    return std::move(*this);
}

// Samples

void Bench::BeginMeasurement() {
    // Clears the samples and restarts the clock together. Several calls of Measure after this form
    // one series with continuous times.
    samples.clear();
    measurementStart = Time::Now();
}

Routine Bench::Measure(double seconds) {
    // Appends one sample per physics step, the first before any waiting.
    for (const Window window(seconds); window.Open(); co_await NextPhysicsStep()) TakeSample();
}

// Speed times yaw rate is the centripetal acceleration of a steady turn: 72 km/h is 20 m/s, and
// with 28.1 deg/s, or 0.49 rad/s, that makes 9.8 m/s², about 1 g. The sign follows the yaw rate.
float Bench::LateralG() const { return Speed() / kKphPerMps * glm::radians(YawRate()) / kStandardGravity; }

const Bench::TestSample& Bench::TakeSample() {
    // Needs a vehicle. Without stability aids the flags stay false, and a missing wheel keeps
    // zeros in its slots.
    TestSample sample{.time = static_cast<float>(Time::Now() - measurementStart),
                      .speed = Speed(),
                      .position = vehicle->Host().Position(),
                      .slipAngle = DriftAngle(),
                      .yawRate = YawRate(),
                      .lateralG = LateralG()};
    if (const ZELK_Stability* const aids = Stability()) {
        sample.espEngaged = aids->ESPEngaged;
        sample.absEngaged = aids->ABSEngaged;
        sample.tcsEngaged = aids->TCSEngaged;
    }
    const PerWheel<ZELK_WheelCollider*> wheels = Wheels();
    for (const WheelSlot slot : kWheelSlots) {
        ZELK_WheelCollider* const wheel = wheels[slot];
        if (!wheel) continue;
        sample.forwardSlip[slot] = wheel->ForwardSlip();
        sample.sidewaysSlip[slot] = wheel->SidewaysSlip();
        sample.slipRatio[slot] = wheel->SlipRatio();
        sample.peakSlipRatio[slot] = ZELK_StabilityTest::TyreOf(wheel).peakSlipRatio;
        sample.solverDriven[slot] = wheel->solverDriven;
        sample.brakeTorque[slot] = wheel->AppliedBrakeTorque();
        sample.motorTorque[slot] = wheel->AppliedMotorTorque();
    }
    // The reference points into the vector and may dangle once another sample is added.
    return samples.emplace_back(sample);
}

// The sign is dropped: -40 and 35 give 40. No samples give 0.
float Bench::Peak(Samples samples, float TestSample::*value) {
    float peak = 0;
    for (const TestSample& sample : samples) peak = std::max(peak, std::abs(sample.*value));
    return peak;
}
