// The panel of the ESP bench. It is laid out for a screen 1080 units high, and scaled to the real one.

#include <algorithm>
#include <cmath>

#include "engine/core/Screen.h"
#include "selfcheck/ZELK_BenchText.h"
#include "selfcheck/driving/ZELK_BenchPanel.h"
#include "selfcheck/driving/ZELK_ESPDetailedTest.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace ZELK_BenchText;
using Bench = ZELK_ESPDetailedTest;

namespace {

// Screens under 540 pixels high stop shrinking at this floor and get fewer layout units instead:
// 360 pixels become 720 units.
constexpr float UI_REFERENCE_HEIGHT = 1080, kMinScale = 0.5f;

// A box of the column to the right of the controls
Panels::Scope RightBox(Panels& ui, Vector2 screen, float top, float height) { return ui.Box(330, top, screen.x - 340, height); }

}

void Bench::OnPanels(Panels& ui) {
    ZELK_BenchPanel panel(ui, {.title = 20, .header = 16, .label = 14, .smallLabel = 12, .emphasis = 14});
    const float scale = std::max(kMinScale, static_cast<float>(Screen::height) / UI_REFERENCE_HEIGHT);
    // The size in layout units, which the boxes are placed by. At 2560x1440 the scale is 1.333 and
    // this is 1920x1080.
    const Vector2 screen = Vector2(Screen::width, Screen::height) / scale;
    // The named object lives until the function returns, and so spans all the drawing below.
    const auto scaled = ui.Scale(scale);

    // Redrawing the textures is limited to this interval, and in between the last ones are shown
    // again. It goes on while the graphs are hidden, so they are current when switched back on.
    if (Time::Now() - lastGraphRebuildTime >= graphRebuildInterval) {
        (*graphs)->UpdateGraphTextures();
        lastGraphRebuildTime = Time::Now();
    }
    // Comes first because its toggles and the Clear button change what the following calls read,
    // so a click takes effect in the same pass.
    DrawControlPanel(panel, screen);
    if (showTelemetry) DrawTelemetry(panel, screen);
    if (showGraphs) DrawGraphs(panel, screen);
    DrawResults(panel, screen);
}

void Bench::DrawControlPanel(ZELK_BenchPanel& panel, Vector2 screen) {
    Panels& ui = panel.ui;
    const auto box = ui.Box(10, 10, 310, screen.y - 20);
    panel.Title("ZELK ESP Detailed Test", 5);
    ui.Space(6);
    // The drivetrain label and the spawn button appear only when the selector returns true.
    // Spawning is barred during a test, which is using the current car.
    if (DrawVehicleSelector(panel)) {
        ui.Label(Join("Drivetrain: ", GetDrivetrainLabel()), panel.smallLabel);
        if (panel.Button("Spawn Vehicle", 28, !testRunning)) SpawnVehicle();
    }
    ui.Space(10);
    DrawTestButtons(panel);
    ui.Space(8);
    DrawFreeDriveButton(panel, 24);
    ui.Toggle(" Graphs", showGraphs);
    ui.Toggle(" Telemetry", showTelemetry);
    ui.Toggle(" Auto CSV on test", autoExportCsvOnTestComplete);

    ui.Space(4);
    if (panel.Button("Export samples to CSV")) ExportSamplesCSV("manual");
    if (!lastCsvPath.empty()) ui.Label("Saved: " + lastCsvPath, panel.smallLabel);
    ui.Space(8);
    DrawStatus(panel);
    ui.Space(8);
    if (panel.Button("Clear Results")) results.clear();
}

void Bench::DrawTestButtons(ZELK_BenchPanel& panel) {
    // A caption's position is cast to DetailedTestType below, so the order here must follow that
    // enum. Add or move entries in both together.
    static constexpr const char* kCaptions[] = {
        "1. Hysteresis",    "2. Sideslip Spin Risk", "3. Sport vs Normal", "4. Preserve Speed (f=0 vs f=1)",
        "5. Spin Recovery", "6. ISO 3888 Moose",     "7. Skidpad",         "8. Lift-off Oversteer"};
    // Taken once, so a test started by one button does not change the state of the buttons after
    // it in this pass. The STOP button reads testRunning afresh.
    const bool ready = !testRunning && vehicle;
    panel.ui.Label("ESP V2 Tests", panel.header);
    for (int type = 0; type < std::ssize(kCaptions); ++type)
        if (panel.Button(kCaptions[type], 24, ready)) RunTest(static_cast<DetailedTestType>(type));
    panel.ui.Space(4);
    if (panel.Button("Run All Detailed Tests", 30, ready)) RunAllTests();
    if (testRunning && panel.Button("STOP Test", 24)) StopCurrentTest();
}

// Names the drivetrain by its powered axles, with dashes when neither is powered.
const char* Bench::GetDrivetrainLabel() const {
    if (FrontPowered()) return RearPowered() ? "AWD" : "FWD";
    return RearPowered() ? "RWD" : "---";
}

void Bench::DrawTelemetry(ZELK_BenchPanel& panel, Vector2 screen) const {
    Panels& ui = panel.ui;
    const auto box = RightBox(ui, screen, 10, 160);
    panel.Title("Live Telemetry (ESP V2)", 3);
    // Must come before Esp() and vehicle->steerAngle, which are used below without a further test.
    if (!Stability()) return ui.Label("No vehicle", panel.label);

    const ZELK_Stability& esp = Esp();
    // Prints a number and turns it to the fail style when its magnitude exceeds the limit: with a
    // deadband of 4, -4.1 is marked and 4.0 is not. Without a limit argument kNoLimit applies.
    const auto value = [&](const char* caption, float number, const char* unit, float width, float limit = kNoLimit) {
        ui.Label(Join(caption, F1(number), unit), std::abs(number) > limit ? panel.fail : panel.label, width);
    };
    {
        // The braces end this row before the next one starts. The last row has none and lasts to
        // the end of the function.
        const auto row = ui.Row();
        ui.Label(Join("Speed: ", F0(Speed()), " km/h"), panel.label, 130);
        value("Drift: ", DriftAngle(), " deg", 110);
        value("Steer: ", vehicle->steerAngle, " deg", 120);
        ui.Label(Join("Drivetrain: ", GetDrivetrainLabel()), panel.label, 120);
    }
    {
        const auto row = ui.Row();
        value("Yaw Actual: ", esp.debugYawActualDegS, " deg/s", 150);
        value("Yaw Ref: ", esp.debugYawRefDegS, " deg/s", 130);
        value("Yaw Err: ", esp.debugYawErrorDegS, " deg/s", 140, esp.espDeadband);
        ui.Label(Join("Mode: ", esp.espMode), panel.label);
    }
    {
        const auto row = ui.Row();
        value("beta: ", esp.debugSideslipAngleDeg, " deg", 130, esp.sideslipMaxAngle);
        value("dbeta/dt: ", esp.debugSideslipRateDegS, " deg/s", 160, esp.sideslipMaxRate);
        panel.Lamp("ESP: ", esp.ESPEngaged, 70);
        panel.Lamp("IND: ", esp.ESPIndicatorEngaged, 70);
        panel.Lamp("ABS: ", esp.ABSEngaged, 70);
        panel.Lamp("TCS: ", esp.TCSEngaged, 70);
    }
    const auto row = ui.Row();
    // A negative index means that no wheel is being braked, so it has to be tested before the cast
    // to WheelSlot.
    const bool oversteer = esp.debugIsOversteer, brakes = esp.debugActiveWheelIndex >= 0;
    const std::string_view wheel = brakes ? EnumName(static_cast<WheelSlot>(esp.debugActiveWheelIndex)) : "none";
    ui.Label(Join("Classify: ", oversteer ? "OVERSTEER" : "understeer"), oversteer ? panel.fail : panel.smallLabel, 170);
    ui.Label(Join("ESP wheel: ", wheel), brakes ? panel.active : panel.smallLabel, 120);
    ui.Label(Join("Deadband: ", F1(esp.espDeadband), "/", F1(esp.espDeactivationDeadband), " deg/s"), panel.smallLabel, 180);
    ui.Label(Join("Intensity: ", F2(esp.ESPIntensity), " | Preserve: ", F2(esp.preserveSpeedFactor)), panel.smallLabel);
}

void Bench::DrawGraphs(ZELK_BenchPanel& panel, Vector2 screen) const {
    Panels& ui = panel.ui;
    // Starts 10 units below the telemetry box, which ends at 170, and ends at 528, just above the
    // results at 536. The three positions have to be changed together.
    const auto box = RightBox(ui, screen, 180, 348);
    ui.Space(3);
    ui.Label(
        "Live Graphs (yellow=yaw actual, orange=yaw ref, red=yaw err | cyan=beta, magenta=dbeta | green/orange/blue bars | red=max ESP "
        "brake)",
        ZELK_BenchPanel::Style(12, true, Vector3(0.9f)));
    const auto drawOneGraph = [&](const char* caption, ZELK_ESPGraphs::Graph graph) {
        ui.Label(caption, panel.smallLabel);
        ui.Picture((*graphs)->TextureOf(graph), ZELK_ESPGraphs::GraphW, ZELK_ESPGraphs::GraphH);
    };
    drawOneGraph("Yaw rate (deg/s)", ZELK_ESPGraphs::Yaw);
    drawOneGraph("Sideslip beta / rate", ZELK_ESPGraphs::Sideslip);
    drawOneGraph("Engagement (ESP / Indicator / Oversteer)", ZELK_ESPGraphs::Engagement);
    drawOneGraph("Max ESP brake torque (Nm)", ZELK_ESPGraphs::Brake);
}

void Bench::DrawResults(ZELK_BenchPanel& panel, Vector2 screen) {
    Panels& ui = panel.ui;
    // The results move up into the place of hidden graphs, but hiding the telemetry does not move
    // them. With 1080 units and graphs shown, 534 remain for the box.
    const float top = showGraphs ? 536 : 180;
    const auto box = RightBox(ui, screen, top, screen.y - top - 10);
    panel.Title("Test Results", 3);
    if (results.empty()) return ui.Label("No tests run yet. Pick one from the left or click Run All Detailed Tests.", panel.smallLabel);
    // The scroll position is a member, so it outlasts this call and the list does not jump back on
    // the next one.
    const auto scroll = ui.Scroll(resultsScroll);
    for (const TestResult& result : results) {
        panel.Result(result.passed, EnumName(result.type), result.summary, result.detail);
        ui.Space(4);
    }
}
