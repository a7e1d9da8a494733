#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Transient.h"
#include "selfcheck/driving/ZELK_DrivingBench.h"
#include "selfcheck/driving/ZELK_ESPGraphs.h"
#include "selfcheck/driving/ZELK_ESPSample.h"
#include "vehicle/control/ZELK_Stability.h"

// Takes ESP through eight manoeuvres, steered without the input module's limits, and grades each against the module's own tuning
// and fixed bars. Its panel shows graphs of the last seconds; the samples of a test can be written as CSV.
class ZELK_ESPDetailedTest : public ZELK_DrivingBench {
public:
    enum class DetailedTestType {
        Hysteresis,
        SideslipSpinRisk,
        SportVsNormal,
        PreserveSpeed,
        SpinRecovery,
        MooseTest,
        Skidpad,
        LiftOffOversteer
    };

    using Sample = ZELK_ESPSample;
    using Samples = std::span<const Sample>;

    struct TestResult {
        DetailedTestType type;
        bool passed;
        std::string summary, detail;
    };

    // The same corner in one mode of ESP
    struct ModeRun {
        int espOnCount = 0, motorCutCount = 0;  // samples
        float maxBrake = 0;                     // N m
        std::string speedRange;
    };

    // The weave that shows how much speed ESP takes, and one run through it
    struct Weave {
        float entrySpeed;  // km/h
        int sampleCount;
        float sampleInterval;       // s
        float throttle, amplitude;  // 0..1
        float hold;                 // s to each side
        float comparisonFactor;     // preserveSpeedFactor of the second run; the first has 0
    };
    struct WeaveRun {
        float startSpeed = 0, endSpeed = 0;  // km/h
        int espOnCount = 0, sampleCount = 0;
    };

    int graphCapacity = 600;                    // samples that the graphs keep, 100 at least; read when the bench is created
    float graphRebuildInterval = 0.05f;         // s between two redraws of them
    float preserveSpeedEntrySpeed = 90;         // km/h
    float preserveSpeedDuration = 3.6f;         // s, 2 at least
    float preserveSpeedThrottle = 1;            // 0..1
    float preserveSpeedSteerAmplitude = 0.65f;  // 0..1
    float preserveSpeedSteerHold = 0.6f;        // s to each side, 0.1 at least
    bool knownBadSameFactor = false;            // a negative control: both weaves run with factor 0, so the test must fail
    bool autoExportCsvOnTestComplete = false;
    bool showGraphs = true, showTelemetry = true;

    std::vector<Sample> samples;      // of the latest measured phase
    std::vector<TestResult> results;  // in the order in which the tests finished
    std::string lastCsvPath;

    ZELK_ESPDetailedTest();

    void RunTest(DetailedTestType type);
    void RunAllTests();
    void StopCurrentTest() { Stop(); }
    void ExportSamplesCSV(std::string_view label);
    std::string BuildSamplesCsv() const;

    static TestResult EvaluateHysteresis(Samples samples, float activationBand, float deactivationBand, float minimumHold);  // deg/s, s
    static TestResult EvaluateSideslipSpinRisk(Samples samples, float sideslipMaxAngle);
    static TestResult EvaluateSportVsNormal(const ModeRun& normal, const ModeRun& sport);
    static TestResult EvaluatePreserveSpeed(const Weave& weave, const WeaveRun& a, const WeaveRun& b);
    static TestResult EvaluateSpinRecovery(Samples samples);
    static TestResult EvaluateMoose(Samples samples);
    static TestResult EvaluateSkidpad(Samples samples);
    static TestResult EvaluateLiftOff(Samples samples);  // the first sample is that of the lift

    static ModeRun CountSportVsNormalMetrics(Samples samples, bool frontPowered, bool rearPowered);
    static int CountEspOn(Samples samples);
    static std::string GetSpeedRangeString(Samples samples);
    static float ComputeCorneringSpeedRetention(Samples samples);  // km/h, the mean of the last half second

    static float PreserveSpeedSteer(float elapsedSeconds, float amplitude, float holdSeconds);  // to the right first
    static int PreserveSpeedSampleCount(float duration, float sampleInterval);
    static bool PreserveSpeedEngaged(int espZero, int sampleCountZero, int espOne, int sampleCountOne);

    void OnCreate() override;
    void OnPhysicsStep() override;
    void OnPanels(engine::Panels& ui) override;

private:
    static constexpr float kMinSteerHold = 0.1f;  // s

    struct StabilitySettings {
        ZELK_Stability::ESPMode espMode;
        float preserveSpeedFactor, ESPIntensity, espDeadband, espDeactivationDeadband;
    };

    void OnVehicleSpawned() override;
    void GiveBack() override;
    void ResetVehicle() override;
    void DisableVehicleDamage();
    void SaveStabilitySettings();
    void RestoreStabilitySettings();
    ZELK_Stability& Esp() const;  // throws when the module is gone
    bool FrontPowered() const;
    bool RearPowered() const;
    Sample TakeSample() const;

    // Courses, in ZELK_ESPDetailedTest_Courses.cpp
    engine::Routine RunAllSequential();
    engine::Routine RunOne(DetailedTestType type);
    engine::Routine TestHysteresis();
    engine::Routine TestSideslipSpinRisk();
    engine::Routine TestSportVsNormal();
    engine::Routine TestPreserveSpeed();
    engine::Routine TestSpinRecovery();
    engine::Routine TestMoose();
    engine::Routine TestSkidpad();
    engine::Routine TestLiftOffOversteer();
    engine::Routine SportVsNormalRun(ZELK_Stability::ESPMode mode, ModeRun& run);
    engine::Routine PreserveSpeedRun(char letter, float factor, const Weave& weave, WeaveRun& run);
    engine::Routine Hold(double seconds, float throttle, float steer, float handbrake);
    engine::Routine Measure(double seconds, float throttle, float steer);
    void Finish(TestResult result, std::string_view name);
    void AutoExport(std::string_view label);

    // Panel, in ZELK_ESPDetailedTest_Panel.cpp
    void DrawControlPanel(ZELK_BenchPanel& panel, engine::Vector2 screen);
    void DrawTestButtons(ZELK_BenchPanel& panel);
    void DrawTelemetry(ZELK_BenchPanel& panel, engine::Vector2 screen) const;
    void DrawGraphs(ZELK_BenchPanel& panel, engine::Vector2 screen) const;
    void DrawResults(ZELK_BenchPanel& panel, engine::Vector2 screen);
    const char* GetDrivetrainLabel() const;

    std::optional<StabilitySettings> savedSettings;  // the user's, while a test runs
    engine::Transient<std::optional<ZELK_ESPGraphs>> graphs;
    double lastGraphRebuildTime = -1;  // s
};
