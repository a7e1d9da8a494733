// The panel of the behaviour bench.

#include <algorithm>

#include "engine/core/Clipboard.h"
#include "engine/core/Screen.h"
#include "selfcheck/ZELK_BenchText.h"
#include "selfcheck/driving/ZELK_BehaviorTest.h"
#include "selfcheck/driving/ZELK_BenchPanel.h"

using namespace engine;
using namespace ZELK_BenchText;
using Bench = ZELK_BehaviorTest;

namespace {

// The suite that all these results belong to; Race when they are mixed.
Bench::Suite SuiteOf(std::span<const Bench::TestResult> results) {
    // One Race result among several Drift ones makes the answer Race. An empty list would count 0
    // of 0 and come out as Drift, but the export button that asks is enabled only when there are
    // results.
    const bool allDrift = std::ranges::count(results, Bench::Suite::Drift, &Bench::TestResult::suite) == std::ssize(results);
    return allDrift ? Bench::Suite::Drift : Bench::Suite::Race;
}

}

// The control panel is drawn first, so what its buttons change is already seen by the other two.
// Results cleared there are gone from the list in the same call.
void Bench::OnPanels(Panels& ui) {
    ZELK_BenchPanel panel(ui, {});
    DrawControlPanel(panel);
    DrawTelemetry(panel);
    DrawResults(panel);
}

void Bench::DrawControlPanel(ZELK_BenchPanel& panel) {
    Panels& ui = panel.ui;
    // The box lasts as long as this named local, so everything drawn up to the end of the method
    // lies inside it. An unnamed temporary would end at once.
    const auto box = ui.Box(10, 10, 290, static_cast<float>(Screen::height) - 20);
    panel.Title("ZELK Behavior Test", 5);
    ui.Space(8);
    ui.Label("Active Behavior:", panel.header);
    ui.Label(GetActiveBehaviorName(), panel.active);
    ui.Space(8);
    // The selector is the left operand and so is drawn on every call; the spawn button appears
    // only when it returns true.
    if (DrawVehicleSelector(panel) && panel.Button("Spawn Vehicle", 28, !testRunning)) SpawnVehicle();

    ui.Space(12);
    DrawSuiteControls(panel);
    ui.Space(8);
    // Stop has no condition, unlike Respawn, because it has to work while a test is running.
    if (panel.Button("Stop", 24)) StopActiveTest();
    if (panel.Button("Respawn", 24, !testRunning)) SpawnVehicle();
    ui.Space(10);
    DrawFreeDriveButton(panel, 24);
    ui.Space(10);
    DrawStatus(panel);
    ui.Space(6);
    if (panel.Button("Clear Results")) results.clear();

    ui.Space(8);
    DrawReportControls(panel);
    ui.Space(8);
    for (const char* const line :
         {"Reminders:", "- Use signed yaw + slip angle.", "- Strong provocation only.", "- Confirm preset before run."})
        ui.Label(line, panel.smallLabel);
}

void Bench::DrawSuiteControls(ZELK_BenchPanel& panel) {
    Panels& ui = panel.ui;
    const auto presetField = [&](const char* caption, std::string& name) {
        const auto row = ui.Row();
        ui.Label(caption, panel.smallLabel, 40);
        // The caption is drawn before this guard, so only the text field is greyed out, either
        // during a run or while auto-switching is off.
        const auto editable = ui.Enabled(autoSwitchPresetPerSuite && !testRunning);
        ui.TextField(name);
    };
    ui.Label("Suites", panel.header);
    ui.Space(4);
    {
        // The inner braces end this guard after the toggle, since the preset fields below apply
        // their own, stricter condition.
        const auto idle = ui.Enabled(!testRunning);
        ui.Toggle(" Auto-switch preset per suite", autoSwitchPresetPerSuite);
    }
    presetField("Race:", racePresetName);
    presetField("Drift:", driftPresetName);
    ui.Space(4);
    const bool ready = !testRunning && vehicle;
    if (panel.Button("Run Race Suite", 32, ready)) RunSuite(Suite::Race);
    if (panel.Button("Run Drift Suite", 32, ready)) RunSuite(Suite::Drift);
}

void Bench::DrawReportControls(ZELK_BenchPanel& panel) {
    Panels& ui = panel.ui;
    ui.Label("Report Export", panel.header);
    ui.Toggle(" Auto-export JSON on suite complete", autoExportOnSuiteComplete);
    if (panel.Button("Export Now (JSON)", 24, !testRunning && !results.empty())) ExportReport(SuiteOf(results));
    if (lastReportPath.empty()) return;
    ui.Label("Last:", panel.smallLabel);
    ui.Label(lastReportPath, panel.smallLabel);
    if (panel.Button("Copy Path to Clipboard", 22)) SetClipboard(lastReportPath);
}

void Bench::DrawTelemetry(ZELK_BenchPanel& panel) const {
    Panels& ui = panel.ui;
    // The left edge is the control panel's 10 + 290 plus a gap of 10. Taking 320 off the width
    // leaves a margin of 10 on the right, so a screen 1920 wide gives a box of 1600.
    const auto box = ui.Box(310, 10, static_cast<float>(Screen::width) - 320, 220);
    panel.Title("Live Telemetry", 3);
    if (!vehicle) return ui.Label("No vehicle", panel.label);
    {
        const auto row = ui.Row();
        ui.Label(Join("Speed: ", F0(Speed()), " km/h"), panel.label, 140);
        ui.Label(Join("β: ", F1(DriftAngle()), "°"), panel.label, 110);
        ui.Label(Join("Yaw: ", F1(YawRate()), "°/s"), panel.label, 120);
        ui.Label(Join("LatG: ", F2(LateralG()), " g"), panel.label);
    }
    DrawAidLamps(panel);
    DrawWheelTable(panel);
}

void Bench::DrawResults(ZELK_BenchPanel& panel) {
    Panels& ui = panel.ui;
    // The top is the telemetry box's 10 + 220 plus a gap of 10, and 250 off the height leaves 10
    // below. Change these numbers together with those in DrawTelemetry.
    const auto box = ui.Box(310, 240, static_cast<float>(Screen::width) - 320, static_cast<float>(Screen::height) - 250);
    panel.Title("Test Results", 3);
    if (results.empty()) return ui.Label("No tests run yet. Run a suite from the left panel.", panel.smallLabel);

    const auto passed = std::ranges::count(results, true, &TestResult::passed);
    ui.Label(Join(passed, " / ", results.size(), " passed"), passed == std::ssize(results) ? panel.pass : panel.fail);
    ui.Space(4);
    const auto scroll = ui.Scroll(resultsScroll);
    Suite previous = Suite::None;
    for (const TestResult& result : results) {
        // A heading is drawn wherever the suite differs from that of the result before, so results
        // are not regrouped: Race, Race, Drift gives two headings, but Race, Drift, Race gives
        // three. Starting from None gives the first result its heading.
        if (std::exchange(previous, result.suite) != result.suite) {
            ui.Space(4);
            ui.Label(Join(result.suite, " suite"), panel.header);
        }
        panel.Result(result.passed, result.testName, result.summary, result.detail);
        ui.Space(3);
    }
}
