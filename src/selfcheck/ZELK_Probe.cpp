/*
 * Runs a probe's routine and turns its checks into log lines and a JSON report. Start wraps the
 * routine in Supervise, which resets the results and marks the end; a probe's own routine may go
 * through Reported, which writes the report. Checks and skips both end in Record. The waits below
 * are shared by the probes.
 */
#include "selfcheck/ZELK_Probe.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "engine/core/Json.h"
#include "engine/core/Log.h"
#include "selfcheck/ZELK_BenchReport.h"
#include "vehicle/control/ZELK_Input.h"

using namespace engine;
using ZELK_BenchText::Join;

namespace {

struct ProbeReport {
    bool allPass = true;
    std::vector<ZELK_Probe::CheckResult> checks;

    ENGINE_FIELDS(allPass, checks)
};

}

void ZELK_Probe::RunAll() { Start(RunAllRoutine()); }

void ZELK_Probe::Start(Routine routine) {
    if (Running()) Log::Warning(Join(Name(), ": a run is in progress; the second start is ignored."));
    else if (ActiveAndEnabled()) run = StartRoutine(Supervise(std::move(routine)));
}

// An exception or a stop leaves finished false, as the last line is then not reached.
Routine ZELK_Probe::Supervise(Routine routine) {
    results.clear();
    finished = false;
    co_await std::move(routine);
    finished = true;
}

Routine ZELK_Probe::Reported(Routine sections) {
    try {
        co_await std::move(sections);
    } catch (const std::exception& error) {
        Check("exception", false, error.what());
        WriteReport();
        throw;
    }
    WriteReport();
}

// The typeid of the object itself gives the derived class, so each probe gets its own folder.
std::string ZELK_Probe::Name() const { return std::string(TypeName(typeid(*this))); }

void ZELK_Probe::Record(CheckResult result) {
    Log::Info(Join(Name(), result.pass ? ": PASS " : ": FAIL ", result.name, " — ", result.detail));
    results.push_back(std::move(result));
}

void ZELK_Probe::WriteReport() const {
    // Skipped checks count as passed, and so does a run without any checks.
    const ProbeReport report{std::ranges::all_of(results, &CheckResult::pass), results};
    WriteReport(Json::Write(report, Json::Layout::Indented), report.allPass);
}

void ZELK_Probe::WriteReport(std::string_view json, bool allPass) const {
    if (const auto path = ZELK_BenchReport{Name(), "report_", ".json"}.Write(json))
        Log::Info(Join(Name(), ": DONE allPass=", allPass, " -> ", *path));
}

void ZELK_Probe::Hold(ZELK_Input& input, const ZELK_Inputs& controls) {
    // The controls are copied, so the caller's may be a temporary.
    const Shared<ZELK_Inputs> record;
    *record = controls;
    input.OverrideInputs(record);
}

// Waits

bool ZELK_Probe::Patience::While(bool condition) {
    if (!condition || waited >= bound) return false;
    // The current frame's length is added before the wait: a bound of 0.05 s at 0.02 s a frame
    // allows three frames.
    waited += clock == Scaled ? Time::Delta() : Time::UnscaledDelta();
    return true;
}

Routine ZELK_Probe::WaitFrames(int frames) {
    for (int frame = 0; frame < frames; ++frame) co_await NextFrame();
}

Routine ZELK_Probe::WaitSteps(int steps) {
    for (int step = 0; step < steps; ++step) co_await NextPhysicsStep();
}

Routine ZELK_Probe::WaitReal(float seconds) {
    return WaitUntil([] { return false; }, seconds);
}

Routine ZELK_Probe::WaitUntil(std::function<bool()> reached, float atMost) {
    // It doesn't tell why it ended, so the caller must test the condition again. The time is
    // compared first: with atMost 0 the condition is not asked.
    for (const Timer timer; timer.Elapsed() < atMost && !reached();) co_await NextFrame();
}
