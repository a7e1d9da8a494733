// The four courses of the stability bench, and its panel. How they are graded: ZELK_StabilityTest_Grading.cpp.

#include "selfcheck/driving/ZELK_StabilityTest.h"

#include <algorithm>
#include <utility>

#include "engine/core/Screen.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "selfcheck/ZELK_BenchText.h"
#include "selfcheck/driving/ZELK_BenchPanel.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Stability.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using namespace ZELK_BenchText;

// Does nothing while a test runs, and gives up when no car can be spawned or RequireStability
// refuses it. Unlike RunAllTests it leaves the earlier results standing, so single runs add to the
// list.
void ZELK_StabilityTest::RunTest(TestType type) {
    if (testRunning) return;
    if (!vehicle) SpawnVehicle();
    if (!vehicle || !RequireStability()) return;
    samples.clear();
    Start(RunOne(type));
}

void ZELK_StabilityTest::RunAllTests() {
    if (!testRunning) Start(RunAllSequential());
}

// The pause of one second stands between the tests, not before the first. When the car is lost,
// RunOne has already filed that failure. The run then ends without the closing status, and the
// tests still to come leave no result.
Routine ZELK_StabilityTest::RunAllSequential() {
    results.clear();
    for (const TestType type : {TestType::Oversteer, TestType::Understeer, TestType::ABS, TestType::TCS}) {
        if (type != TestType::Oversteer) co_await Seconds(1);
        co_await RunOne(type);
        if (!vehicle) co_return;
    }
    testStatus = "All tests complete";
}

Routine ZELK_StabilityTest::RunOne(TestType type) {
    using Self = ZELK_StabilityTest;
    // The enum value is the index, so this order must follow TestType: ABS is 2 and picks TestABS.
    // A new test type needs its entry here, else at() throws.
    static constexpr std::array kCourses{&Self::TestOversteer, &Self::TestUndersteer, &Self::TestABS, &Self::TestTCS};
    co_await WhileVehicleLasts((this->*kCourses.at(static_cast<std::size_t>(type)))());
    if (!vehicle) results.push_back({type, false, kVehicleLost, kVehicleLostDetail});
}

// Courses

// The car is thrown into a left-hand slide: ESP has to brake the outer front wheel.
Routine ZELK_StabilityTest::TestOversteer() {
    co_await ResetAndSettle("Oversteer: Resetting...");
    testStatus = "Oversteer: Accelerating to 100 km/h...";
    co_await AccelerateTo(100, 15);

    testStatus = "Oversteer: Provoking (throttle + steer)...";
    OverrideInputs(1, 0, -0.9f, 0);
    constexpr float kSlide = 12, kYawRate = -1;  // degrees, rad/s
    RigidBody& body = *vehicle->Rigid();
    // The car keeps its speed, but its velocity is turned 12 degrees away from the nose, so the
    // measurement starts in a slide instead of waiting for the tyres to let go. Speed() is in km/h
    // and the body wants m/s: 100 km/h is about 27.8 m/s.
    body.SetVelocity(TurnAbout(kUp, kSlide) * vehicle->Host().Forward() * (Speed() / kKphPerMps));
    // Only the rate about the vertical axis is replaced, and the other two keep what the body had.
    // The sign agrees with the steering of -0.9: both turn the car to the left. 1 rad/s is about
    // 57 deg/s.
    body.SetAngularVelocity({body.AngularVelocity().x, kYawRate, body.AngularVelocity().z});
    co_await Measure(3);
    Finish(EvaluateOversteer(samples));
}

// Full lock to the right at speed: ESP has to brake the inner rear wheel.
Routine ZELK_StabilityTest::TestUndersteer() {
    co_await ResetAndSettle("Understeer: Resetting...");
    testStatus = "Understeer: Accelerating to 120 km/h...";
    constexpr float kEntry = 120;            // km/h
    constexpr float kWeak = 80, kLate = 15;  // a vehicle below so many km/h after so many seconds is given the speed
    OverrideInputs(1, 0, 0, 0);
    // Three ways through the run-up: a strong car leaves at 120 km/h, one below 80 km/h after 15 s
    // has 120 km/h set along its nose, and one in between keeps accelerating until the window of
    // 20 s closes. The last starts the manoeuvre at whatever speed it has reached.
    for (const Window runUp(20); Speed() < kEntry && runUp.Open(); co_await NextFrame())
        if (runUp.Elapsed() > kLate && Speed() < kWeak) vehicle->Rigid()->SetVelocity(vehicle->Host().Forward() * (kEntry / kKphPerMps));

    testStatus = "Understeer: Provoking (throttle + steer)...";
    OverrideInputs(0.7f, 0, 1, 0);
    co_await Measure(3);
    Finish(EvaluateUndersteer(samples));
}

// Brakes fully in a straight line. The three seconds may outlast the stop without harm to the
// verdict, since IsWheelLocked counts no wheel as locked at 3 m/s or less.
Routine ZELK_StabilityTest::TestABS() {
    co_await ResetAndSettle("ABS: Resetting...");
    testStatus = "ABS: Accelerating to 80 km/h...";
    co_await AccelerateTo(80, 12);

    testStatus = "ABS: Full braking...";
    OverrideInputs(0, 1, 0, 0);
    co_await Measure(3);
    Finish(EvaluateABS(samples));
}

Routine ZELK_StabilityTest::TestTCS() {
    co_await ResetAndSettle("TCS: Resetting...");
    testStatus = "TCS: Holding brakes...";
    OverrideInputs(0, 1, 0, 0);
    // The car is held on the brakes first, so that the wheelspin measured afterwards comes from
    // the launch and not from leftover motion.
    co_await Seconds(1);

    testStatus = "TCS: Full throttle launch...";
    OverrideInputs(1, 0, 0, 0);
    co_await Measure(4);

    constexpr float kUsualThreshold = 0.35f;
    PerWheel<Tyre> tyres;
    // The tyre data is read here and passed on by value, which keeps EvaluateTCS free of live
    // wheels. The threshold below serves wheels without the solver, and the usual one steps in
    // when the car has no stability component.
    std::ranges::transform(Wheels(), tyres.begin(), &TyreOf);
    Finish(EvaluateTCS(samples, tyres, Stability() ? Stability()->engageTCSThreshold : kUsualThreshold));
}

// Takes the first sample at once and one more after each physics step while the window is open.
// The grading relies on this spacing: it turns a number of samples into seconds with the step
// length.
Routine ZELK_StabilityTest::Measure(double seconds) {
    samples.clear();
    for (const Window window(seconds); window.Open(); co_await NextPhysicsStep()) samples.push_back(TakeSample());
}

// The courses end here. The inputs are released first, so that the car is not left with the
// throttle, brake or steering of the test.
void ZELK_StabilityTest::Finish(TestResult result) {
    ReleaseInputs();
    testStatus = Join(result.testType, ": Complete");
    results.push_back(std::move(result));
}

// Sampling

ZELK_StabilityTest::TestSample ZELK_StabilityTest::TakeSample() const {
    // What cannot be read keeps its default: the aids count as not engaged without a stability
    // component, and a missing wheel leaves zeros in its slot.
    TestSample sample{.time = static_cast<float>(Time::Now()), .speed = Speed(), .driftAngle = DriftAngle(), .yawRate = YawRate()};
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
        sample.wheelSurfaceSpeed[slot] = WheelSurfaceSpeed(*wheel);
        sample.slipRatio[slot] = wheel->SlipRatio();
        sample.sidewaysSlip[slot] = wheel->SidewaysSlip();
        sample.brakeTorque[slot] = wheel->AppliedBrakeTorque();
        sample.motorTorque[slot] = wheel->AppliedMotorTorque();
    }
    return sample;
}

float ZELK_StabilityTest::WheelSurfaceSpeed(const ZELK_WheelCollider& wheel) {
    return WheelSurfaceSpeed(wheel.Rpm(), wheel.Radius(), wheel.Host().WorldScale().y);
}

// A missing wheel, or one that the solver does not drive, gets the default Tyre and is therefore
// graded by its forward slip.
ZELK_StabilityTest::Tyre ZELK_StabilityTest::TyreOf(const ZELK_WheelCollider* wheel) {
    return wheel && wheel->solverDriven ? Tyre{true, wheel->EffectiveWheelData().tire.peakSlipRatio} : Tyre{};
}

// Panel

void ZELK_StabilityTest::OnPanels(Panels& ui) {
    ZELK_BenchPanel panel(ui, {});
    DrawControlPanel(panel);
    DrawTelemetry(panel);
    DrawResults(panel);
}

void ZELK_StabilityTest::DrawControlPanel(ZELK_BenchPanel& panel) {
    Panels& ui = panel.ui;
    const auto box = ui.Box(10, 10, 270, static_cast<float>(Screen::height) - 20);
    panel.Title("ZELK Stability Test", 5);
    ui.Space(10);
    if (DrawVehicleSelector(panel) && panel.Button("Spawn Vehicle", 30, !testRunning)) SpawnVehicle();

    ui.Space(15);
    ui.Label("Tests", panel.header);
    ui.Space(5);
    // Read after the spawn button, so that a car spawned in this pass already counts. It is not
    // read again after a click, but RunTest and RunAllTests themselves refuse a second start.
    const bool ready = !testRunning && vehicle;
    if (panel.Button("Oversteer (ESP)", 28, ready)) RunTest(TestType::Oversteer);
    if (panel.Button("Understeer (ESP)", 28, ready)) RunTest(TestType::Understeer);
    if (panel.Button("ABS", 28, ready)) RunTest(TestType::ABS);
    if (panel.Button("TCS", 28, ready)) RunTest(TestType::TCS);
    ui.Space(5);
    if (panel.Button("Run All Tests", 32, ready)) RunAllTests();

    ui.Space(15);
    DrawFreeDriveButton(panel, 28);
    ui.Space(10);
    DrawStatus(panel);
    ui.Space(10);
    if (panel.Button("Clear Results")) results.clear();
}

void ZELK_StabilityTest::DrawTelemetry(ZELK_BenchPanel& panel) const {
    Panels& ui = panel.ui;
    // The left panel ends at 280, so 290 leaves a gap of 10. On a screen 1920 wide the box runs
    // from 290 to 1910, with the same margin on the right.
    const auto box = ui.Box(290, 10, static_cast<float>(Screen::width) - 300, 200);
    panel.Title("Live Telemetry", 3);
    // Leaves before the vehicle is dereferenced for its steering angle.
    if (!Stability()) return ui.Label("No vehicle", panel.label);
    {
        const auto row = ui.Row();
        ui.Label(Join("Speed: ", F0(Speed()), " km/h"), panel.label, 130);
        ui.Label(Join("Drift: ", F1(DriftAngle()), "°"), panel.label, 110);
        ui.Label(Join("Yaw: ", F1(YawRate()), "°/s"), panel.label, 110);
        ui.Label(Join("Steer: ", F1(vehicle->steerAngle), "°"), panel.label);
    }
    DrawAidLamps(panel);
    DrawWheelTable(panel);
}

void ZELK_StabilityTest::DrawResults(ZELK_BenchPanel& panel) {
    Panels& ui = panel.ui;
    // Starts 10 below the telemetry box, which ends at 210, and stops 10 above the lower edge: at
    // a height of 1080 it runs from 220 to 1070.
    const auto box = ui.Box(290, 220, static_cast<float>(Screen::width) - 300, static_cast<float>(Screen::height) - 230);
    panel.Title("Test Results", 3);
    if (results.empty()) return ui.Label("No tests run yet. Select a test from the left panel.", panel.smallLabel);
    const auto scroll = ui.Scroll(resultsScroll);
    for (const TestResult& result : results) {
        panel.Result(result.passed, EnumName(result.testType), result.summary, result.detail);
        ui.Space(5);
    }
}
