#pragma once

#include <span>
#include <string>
#include <vector>

#include "selfcheck/driving/ZELK_DrivingBench.h"

// Checks the stability aids on a real car: it provokes oversteer, understeer, locking wheels and wheelspin, samples the car in
// each physics step, and grades what ESP, ABS and TCS did about it. The results stand on its panel.
class ZELK_StabilityTest : public ZELK_DrivingBench {
public:
    enum class TestType { Oversteer, Understeer, ABS, TCS };

    struct TestSample {
        float time = 0;        // s
        float speed = 0;       // km/h
        float driftAngle = 0;  // degrees
        float yawRate = 0;     // deg/s
        bool espEngaged = false, absEngaged = false, tcsEngaged = false;
        PerWheel<float> forwardSlip{};
        PerWheel<float> wheelSurfaceSpeed{};  // m/s
        PerWheel<float> slipRatio{}, sidewaysSlip{};
        PerWheel<float> brakeTorque{}, motorTorque{};  // N m
    };
    using Samples = std::span<const TestSample>;

    struct TestResult {
        TestType testType;
        bool passed;
        std::string summary, detail;
    };

    struct Tyre {
        bool solverWheel = false;  // its wheelspin is measured in peak units, else by the forward slip
        float peakSlipRatio = 0;
    };

    // The longest that any wheel stayed locked, in samples on end
    struct LockStreaks {
        static constexpr int kTolerated = 10;

        PerWheel<int> current{};
        int longest = 0;
        WheelSlot worst = FL;

        void Count(WheelSlot slot, bool locked);
    };

    std::vector<TestSample> samples;  // of the latest measured phase
    std::vector<TestResult> results;  // in the order in which the tests finished

    void RunTest(TestType type);
    void RunAllTests();

    static TestResult EvaluateOversteer(Samples samples);
    static TestResult EvaluateUndersteer(Samples samples);
    static TestResult EvaluateABS(Samples samples);
    static TestResult EvaluateTCS(Samples samples, const PerWheel<Tyre>& tyres, float wheelspinThreshold);

    // Measures that the behaviour bench shares. Peak units are a slip ratio over the tyre's peak slip ratio: 1 is the most grip.
    static constexpr float kPoweredTorque = 1;                              // N m, a wheel with more is driven
    static float WheelSurfaceSpeed(float rpm, float radius, float scaleY);  // m/s
    static float WheelSurfaceSpeed(const ZELK_WheelCollider& wheel);
    static bool IsWheelLocked(float wheelSurfaceSpeed, float vehicleSpeed);  // both in m/s
    static bool IsValidTcsPeak(float peakSlipRatio);
    static bool TryFilterTcsPeakUnits(bool solverWheel, float slipRatio, float peakSlipRatio, float& filteredPeakUnits,
                                      float& rawPeakUnits);
    static bool TcsPeakWithinBar(bool solverWheel, float value, float peakSlipRatio);
    static Tyre TyreOf(const ZELK_WheelCollider* wheel);

    void OnPanels(engine::Panels& ui) override;

private:
    engine::Routine RunAllSequential();
    engine::Routine RunOne(TestType type);
    engine::Routine TestOversteer();
    engine::Routine TestUndersteer();
    engine::Routine TestABS();
    engine::Routine TestTCS();
    engine::Routine Measure(double seconds);
    TestSample TakeSample() const;
    void Finish(TestResult result);

    void DrawControlPanel(ZELK_BenchPanel& panel);
    void DrawTelemetry(ZELK_BenchPanel& panel) const;
    void DrawResults(ZELK_BenchPanel& panel);
};
