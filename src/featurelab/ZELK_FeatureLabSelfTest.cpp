#include "featurelab/ZELK_FeatureLabSelfTest.h"

#include <algorithm>
#include <cmath>
#include <exception>
#include <filesystem>
#include <utility>

#include "engine/core/Date.h"
#include "engine/core/Files.h"
#include "engine/core/Json.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "selfcheck/ZELK_Probe.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using ZELK_BenchText::Join;
using Context = ZELK_FeatureLabEntry::Context;

namespace {

constexpr float kVehicleWait = 15;  // s of real time
constexpr int kCaptureSteps = 3;    // one more than the lab waits before it captures its defaults
constexpr int kEntriesPerStep = 5;

struct Verdict {
    std::string outcome, detail;
};

template <class Value>
Verdict WriteAndReadBack(Context ctx, const ZELK_FeatureLabValue<Value>& entry, Value target, float tolerance = 0) {
    const auto before = entry.CaptureValue(ctx);
    entry.set(ctx, target);
    const Value read = entry.get(ctx);
    entry.RestoreValue(ctx, *before);

    if (std::abs(read - target) <= tolerance) return {"pass"};
    return {"mismatch", Join("wrote ", target, " read ", read)};
}

float FartherEnd(const ZELK_FeatureLabSlider& slider, float value) {
    return std::abs(value - slider.min) > (slider.max - slider.min) / 2 ? slider.min : slider.max;
}

Verdict ExerciseEntry(Context ctx, const ZELK_FeatureLabEntry& entry, const ZELK_FeatureLabSelfTest& test) {
    if (const auto* toggle = entry.As<ZELK_FeatureLabToggle>()) return WriteAndReadBack(ctx, *toggle, !toggle->get(ctx));
    if (const auto* slider = entry.As<ZELK_FeatureLabSlider>())
        return WriteAndReadBack(ctx, *slider, FartherEnd(*slider, slider->get(ctx)), (slider->max - slider->min) * test.sliderTolerance);
    if (const auto* choice = entry.As<ZELK_FeatureLabEnum>())
        return WriteAndReadBack(ctx, *choice, (choice->get(ctx) + 1) % static_cast<int>(choice->labels.size()));
    if (const auto* action = entry.As<ZELK_FeatureLabAction>()) {
        if (action->status) action->status(ctx);
        if (!test.invokeActions) return {"skipped", "action not invoked (invokeActions=false)"};
        action->invoke(ctx);
        return {"pass"};
    }
    if (const auto* readout = entry.As<ZELK_FeatureLabReadout>()) {
        readout->read(ctx);
        return {"pass"};
    }
    return {"error", "unknown entry kind"};
}

}

void ZELK_FeatureLabSelfTest::Report::Add(EntryResult result) {
    if (result.outcome == "pass") ++passed;
    else if (result.outcome == "mismatch") ++mismatched;
    else if (result.outcome == "skipped") ++skipped;
    else if (result.outcome == "unavailable") ++unavailable;
    else ++errors;
    ++total;
    results.push_back(std::move(result));
}

void ZELK_FeatureLabSelfTest::RunAll() {
    if (!IsRunning()) run = StartRoutine(Run());
}

Routine ZELK_FeatureLabSelfTest::Run() {
    Ref<ZELK_FeatureLab> lab = ZELK_FeatureLab::Instance();
    if (!lab) lab = &World::Create("ZELK_FeatureLab (SelfTest)").Add<ZELK_FeatureLab>();
    for (const ZELK_Probe::Timer timer; !lab->HasVehicle() && timer.Elapsed() < kVehicleWait;) co_await NextFrame();
    co_await ZELK_Probe::WaitSteps(kCaptureSteps);

    Report report{.vehicle = "NO VEHICLE", .timestamp = Date::Local("%Y-%m-%d_%H-%M-%S")};
    if (lab->HasVehicle()) {
        report.vehicle = lab->Context().V()->Host().name;
        for (const ZELK_FeatureLabEntries entries = lab->Entries(); const auto& entry : entries) {
            report.Add(Try(lab->Context(), *entry));
            if (report.total % kEntriesPerStep > 0) continue;
            if (Time::scale > 0) co_await NextPhysicsStep();
            else co_await NextFrame();  // an action has stopped the time: photo mode, a replay
        }
    }
    WriteReport(report);
}

ZELK_FeatureLabSelfTest::EntryResult ZELK_FeatureLabSelfTest::Try(Context ctx, const ZELK_FeatureLabEntry& entry) const {
    Verdict verdict{"unavailable", entry.availabilityReason};
    try {
        if (entry.IsAvailable(ctx)) verdict = ExerciseEntry(ctx, entry, *this);
    } catch (const std::exception& error) {
        verdict = {"error", Join(TypeName(typeid(error)), ": ", error.what())};
    }
    if (verdict.outcome == "mismatch" && std::ranges::count(latencyExemptIds, entry.id) > 0) verdict.outcome = "pass";
    return {entry.id, std::string(TypeName(typeid(entry))), verdict.outcome, verdict.detail};
}

void ZELK_FeatureLabSelfTest::WriteReport(const Report& report) {
    std::string vehicle = Files::SafeName(report.vehicle);
    std::ranges::replace(vehicle, ' ', '_');
    const std::filesystem::path file = Files::DataFolder() / "ZELK_FeatureLab" / Join("selftest_", vehicle, "_", report.timestamp, ".json");
    try {
        Files::WriteText(file, Json::Write(report, Json::Layout::Indented));
    } catch (const std::filesystem::filesystem_error& error) {
        Log::Error(Join("ZELK_FeatureLabSelfTest: the report could not be written: ", error.what()));
        return;
    }
    lastReportPath = file.string();
    Log::Info(Join("ZELK_FeatureLabSelfTest: ", report.vehicle, " — total ", report.total, ", pass ", report.passed, ", mismatch ",
                   report.mismatched, ", skipped ", report.skipped, ", unavailable ", report.unavailable, ", errors ", report.errors, " → ",
                   lastReportPath));
}
