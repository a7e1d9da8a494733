#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "selfcheck/driving/ZELK_DrivingBench.h"

// Measures how a vehicle drives under a behaviour preset, in two suites of five manoeuvres: Race for grip, Drift for slides.
// The results stand on its panel and go into a JSON report, together with the preset.
class ZELK_BehaviorTest : public ZELK_DrivingBench {
public:
    enum class Suite { None, Race, Drift };

    struct TestSample {
        float time = 0;            // s since the measurement began
        float speed = 0;           // km/h
        engine::Vector3 position;  // m
        float slipAngle = 0;       // degrees, beta
        float yawRate = 0;         // deg/s
        float lateralG = 0;        // g, of speed and yaw rate
        bool espEngaged = false, absEngaged = false, tcsEngaged = false;
        PerWheel<float> forwardSlip{}, sidewaysSlip{}, slipRatio{}, peakSlipRatio{};
        PerWheel<bool> solverDriven{};
        PerWheel<float> brakeTorque{}, motorTorque{};  // N m
    };
    using Samples = std::span<const TestSample>;

    struct TestResult {
        Suite suite = Suite::None;
        std::string testName;
        bool passed = false;
        std::string summary, detail;
        std::vector<std::pair<std::string, float>> metrics;  // in the order of the report

        TestResult&& Verdict(bool hasPassed, std::string line, std::string details);
    };

    bool autoExportOnSuiteComplete = true;
    std::string racePresetName = "Race", driftPresetName = "Drift";
    bool autoSwitchPresetPerSuite = true;
    bool disableDamageOnSpawn = true;         // it would tear wheels off at high slip, or on landing
    bool disableEngineBrakingOnSpawn = true;  // it would brake the car in a drift and while it coasts

    std::vector<TestSample> samples;  // of the latest measured phase
    std::vector<TestResult> results;  // of the latest suite
    std::string lastReportPath;
    Suite lastReportSuite = Suite::None;

    ZELK_BehaviorTest() { selectedVehicleIndex = 2; }

    void RunSuite(Suite suite);
    void StopActiveTest() { Stop(); }
    std::string GetActiveBehaviorName() const;

    // In ZELK_BehaviorTest_Report.cpp
    void ExportReport(Suite suite);
    std::string BuildReportJson(Suite suite) const;
    static std::string JsonStr(std::string_view text);
    static std::string JsonFloat(float value);  // null when it is not finite

    // In ZELK_BehaviorTest_Race.cpp. Speeds are in km/h, but endVx in m/s.
    static TestResult EvaluateAccel(Samples samples);
    static TestResult EvaluateBrake(float startSpeed, float stopDist, int maxConsecutiveLock, float lockThreshold);
    static TestResult EvaluateSkidpad(Samples samples);
    static TestResult EvaluateSlalom(float peakYaw, float endVx);
    static TestResult EvaluateThrottleOnCorner(float preYawAvg, float postYawAvg);

    // In ZELK_BehaviorTest_Drift.cpp
    static TestResult EvaluateDriftInitiate(Samples samples);
    static TestResult EvaluateDriftSustain(Samples samples);
    static TestResult EvaluateCounterSteerRecovery(Samples samples);
    static TestResult EvaluateThrottleModulation(float peakBeta);
    static TestResult EvaluateTransitionSDrift(Samples samples, float leftBeta);

    void OnPanels(engine::Panels& ui) override;

private:
    // One manoeuvre of a suite. The suite puts the car on the spawn point; the routine drives from there and hands in a result.
    struct Course {
        const char* testName;
        const char* caption;  // in the status line
        engine::Routine (ZELK_BehaviorTest::*drive)();
    };
    static const std::array<Course, 5> kRaceCourses, kDriftCourses;

    void OnVehicleSpawned() override { ApplySpawnHygiene(); }
    void ApplySpawnHygiene();
    engine::Routine RunCourses(Suite suite);
    engine::Routine Drive(const Course& course);
    void Status(std::string_view text) { testStatus = stage + std::string(text); }
    void Finish(TestResult result);
    void Abort(std::string summary, std::string detail);

    void BeginMeasurement();
    engine::Routine Measure(double seconds);
    const TestSample& TakeSample();  // and keep it
    float LateralG() const;
    static float Peak(Samples samples, float TestSample::*value);  // the largest size

    engine::Routine TestAccel_0_100();
    engine::Routine TestBrake_100_0();
    engine::Routine TestSkidpad();
    engine::Routine TestSlalom();
    engine::Routine TestThrottleOnCorner();

    engine::Routine TestDriftInitiate();
    engine::Routine TestDriftSustain();
    engine::Routine TestCounterSteerRecovery();
    engine::Routine TestThrottleModulation();
    engine::Routine TestTransitionSDrift();
    engine::Routine RunUpToDrift();
    bool FastEnoughToDrift();  // false: the test is aborted
    engine::Routine FlickLeft();
    engine::Routine WaitForSlide(float degrees, double atMostSeconds);

    // In ZELK_BehaviorTest_Panel.cpp
    void DrawControlPanel(ZELK_BenchPanel& panel);
    void DrawSuiteControls(ZELK_BenchPanel& panel);
    void DrawReportControls(ZELK_BenchPanel& panel);
    void DrawTelemetry(ZELK_BenchPanel& panel) const;
    void DrawResults(ZELK_BenchPanel& panel);

    // The test that runs
    Suite runningSuite = Suite::None;
    std::string runningTest;
    std::string stage;            // "Race 2/5: "
    double measurementStart = 0;  // s
};
