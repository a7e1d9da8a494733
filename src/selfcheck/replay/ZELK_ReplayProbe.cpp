/*
 * Runs a list of grading sections against the player's vehicle and writes one JSON report. Run
 * takes the car, RunRestored puts the scene in order, awaits the sections in turn and lets a
 * ZELK_Undo put things back, and only then is the report written. Verdicts arrive through Grade,
 * which keeps `results` and `report.checks` in step, because waitTimeouts stores one index for
 * both. The waits run stepped routines in a worker and watch it frame by frame, so that a standing
 * physics clock becomes a failed check.
 */
#include "selfcheck/replay/ZELK_ReplayProbe.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "camera/ZELK_CrashCamera.h"
#include "camera/ZELK_PhotoMode.h"
#include "engine/core/Finally.h"
#include "engine/core/Json.h"
#include "engine/core/Log.h"
#include "engine/core/World.h"
#include "selfcheck/ZELK_BenchReport.h"
#include "selfcheck/replay/ZELK_ReplayFixtures.h"
#include "selfcheck/replay/ZELK_ReplayGates.h"
#include "vehicle/ai/ZELK_AI.h"

using namespace engine;
using namespace ZELK_ReplayBench;

namespace {

constexpr Gate kException{"exception", "A section ended with an error; the later ones did not run."};

Routine AnnounceVehicle(ZELK_ReplayProbe& probe) {
    Say("vehicle '", NameOf(probe.car.get()), "' drivetrain=", DescribeDrivetrain(*probe.car), " fixedDeltaTime=", Time::stepLength);
    co_return;
}

Routine InTurn(ZELK_ReplayProbe& probe, std::vector<ZELK_ReplayProbe::Section> sections) {
    for (const auto section : sections) co_await section(probe);
}

void PlayFromTheStart(ZELK_ReplayDirector& director, ZELK_Undo& undo) {
    undo.Set(director, &ZELK_ReplayDirector::openAtCurrentMoment, false);
}

// Allows four real seconds for each game second, plus five: 2 game seconds may take 13 real ones.
float RealTimeFor(float gameSeconds) { return gameSeconds * 4 + 5; }

}

// The run

Routine ZELK_ReplayProbe::RunAllRoutine() {
    // The announcement goes in as the first section because it dereferences the car, which is
    // known to exist only after TakeCar has succeeded.
    std::vector<Section> sections{&AnnounceVehicle};
    sections.insert(sections.end(), kFullRun.begin(), kFullRun.end());
    return Run(std::move(sections));
}

Routine ZELK_ReplayProbe::Run(std::vector<Section> sections, const char* setupHint) {
    // Nothing in the scene has been changed yet, so a failure needs no restore. It still writes a
    // report, with the one failed check in it.
    if (!TakeCar())
        co_return ReportFailure({"setup", setupHint}, Join("No player vehicle with an input module and a rigid body is in the scene. car=",
                                                           static_cast<bool>(car)));
    co_await RunRestored(InTurn(*this, std::move(sections)));
    WriteReport();
}

Routine ZELK_ReplayProbe::RunRestored(Routine gates) {
    // Lives outside the try block, so an error is recorded while the scene is still as the gates
    // left it, and the restore follows when this routine ends.
    ZELK_Undo undo;
    undo.Add([this] { showcase.reset(); });
    TakeScene(undo);
    try {
        // An error in one section leaves InTurn here, which is why the sections after it do not
        // run.
        co_await std::move(gates);
    } catch (const std::exception& error) {
        Log::Exception(error);
        Check(kException, false, error.what());
    }
}

void ZELK_ReplayProbe::ReportFailure(const Gate& gate, const std::string& detail) {
    Check(gate, false, detail);
    WriteReport();
}

void ZELK_ReplayProbe::OnPhysicsStep() {
    if (stepHook) stepHook();
}

void ZELK_ReplayProbe::OnDisable() {
    StopRoutines();
    showcase.reset();
}

bool ZELK_ReplayProbe::TakeCar() {
    // The stored indices point into the report that the next line empties, so the two must be
    // cleared together.
    waitTimeouts.clear();
    report = {};
    car = PlayerVehicle();
    if (!car || !car->Inputs() || !car->Rigid()) return false;
    home = {car->Rigid()->Position(), car->Rigid()->Rotation()};
    return true;
}

void ZELK_ReplayProbe::TakeScene(ZELK_Undo& undo) {
    DisableAIForRun(undo);
    EnsureDirector(undo);
    undo.Add([this] { EndWhatIsShown(); });
}

void ZELK_ReplayProbe::DisableAIForRun(ZELK_Undo& undo) {
    auto* ai = car->Host().FindBelow<ZELK_AI>(Inactive::Include);
    // An AI that was already off is left out of the undo, or the restore would have nothing to put
    // back but a state it never had.
    if (!ai || !ai->Enabled()) return;
    undo.SetEnabled(ai, false);
    Say("disabled ZELK_AI on '", NameOf(car.get()), "' for the run (restored at the end).");
}

void ZELK_ReplayProbe::EnsureDirector(ZELK_Undo& undo) {
    director = ZELK_ReplayDirector::Current();
    if (!director) {
        // The undo owns the created object, so a provisioned director lasts only as long as the
        // run.
        director = &undo.Own(World::Create("ZELK_ReplayDirector (probe)")).Add<ZELK_ReplayDirector>();
        report.directorProvisionedByProbe = true;
        Say("no ZELK_ReplayDirector in the scene — provisioned one for this run.");
    }
    // The default of -1 leaves the director's own budget in force.
    if (BudgetOverrideMB > 0) undo.Set(*director, &ZELK_ReplayDirector::damageSnapshotBudgetMB, BudgetOverrideMB);
    PlayFromTheStart(*director, undo);
}

void ZELK_ReplayProbe::EndWhatIsShown() {
    // Each of the three is ended only if it is active, so this also serves a run that finished
    // with nothing on show.
    if (director && ZELK_ReplayDirector::IsActive()) director->StopReplay();
    if (auto* camera = World::Find<ZELK_CrashCamera>(); camera && ZELK_CrashCamera::IsActive()) camera->EndSequenceImmediate();
    if (auto* photo = World::Find<ZELK_PhotoMode>(Inactive::Include); photo && ZELK_PhotoMode::IsActive()) photo->ExitPhotoMode();
}

// Checks and report

void ZELK_ReplayProbe::Grade(GateResult result) {
    // A gate that has timed out gets no second entry. A later verdict, even a pass, only lengthens
    // the detail of the failure, and `pass` stays false.
    if (const auto timeout = waitTimeouts.find(result.name); timeout != waitTimeouts.end()) {
        GateResult& failure = report.checks[timeout->second];
        failure.detail += " | " + result.detail;
        // The timeout was recorded with a general hint; the gate's own hint replaces it once the
        // gate reports.
        failure.whatFails = result.whatFails;
        results[timeout->second].detail = failure.detail;
        Say("FAIL ", failure.name, " — ", failure.detail);
        return;
    }
    // The unprovoked case is tested first because CheckNotProvoked passes `pass` as true, which
    // would otherwise print as PASS.
    Say(!result.provoked ? "SKIP (not provoked) " : result.pass ? "PASS " : "FAIL ", result.name, " — ", result.detail);
    // Copies the fields before the next line moves the result away.
    results.push_back({result.name, result.pass, result.detail, !result.provoked});
    report.checks.push_back(std::move(result));
}

void ZELK_ReplayProbe::Measure(Metric metric) {
    Say("METRIC ", metric.name, " = ", metric.value);
    report.metrics.push_back(std::move(metric));
}

void ZELK_ReplayProbe::RecordWaitTimeout(const Gate& gate, const char* waitingFor, float seconds) {
    // Only the first timeout of a gate is recorded; later ones would add nothing but repeated
    // detail.
    if (TimedOut(gate)) return;
    Check({gate.name, "The probe wait did not complete before its unscaled deadline."}, false, "timed out waiting for ", waitingFor,
          " after ", F2(seconds), " unscaled seconds; timeScale=", Time::scale);
    // Set after Check, since Grade would otherwise look up an entry that is not there yet. With
    // three checks before it, the timeout sits at index 3.
    waitTimeouts[gate.name] = report.checks.size() - 1;
}

void ZELK_ReplayProbe::WriteReport() {
    // Unprovoked gates carry `pass` as true and do not spoil the total; incomplete ones are false
    // here and do.
    report.allPass = std::ranges::all_of(report.checks, &GateResult::pass);
    report.vehicle = NameOf(car.get(), "none");
    report.fixedDeltaTime = Time::stepLength;

    std::string suffix = reportLabel.empty() ? "" : "_" + reportLabel;
    // Keeps the label within a single file name: "cam/1" gives the suffix "_cam_1".
    std::ranges::replace_if(
        suffix, [](char c) { return c == '/' || c == '\\' || c == '\0'; }, '_');
    const ZELK_BenchReport file{"ZELK_ReplayProbe", "report_", suffix + ".json"};
    const auto path = file.Write(Json::Write(report, Json::Layout::Indented));
    // If the file could not be written, `reported` is not set by this run.
    if (!path) return;
    Say("DONE allPass=", report.allPass, " -> ", *path);
    reported = true;
}

// Waits. No physics step comes at time scale 0, so whatever waits for one is a worker that is watched frame by frame.

Routine ZELK_ReplayProbe::WaitForReplayStep(Gate gate, const char* waitingFor) {
    if (TimedOut(gate)) {
        // Still gives up one frame, so a gate that loops over this wait does not spin without
        // letting the game go on.
        co_await NextFrame();
    } else if (!ZELK_ReplayDirector::IsActive() && Time::scale > 0) {
        co_await NextPhysicsStep();
    } else {
        co_await PollReplayStep(gate, waitingFor);
    }
}

Routine ZELK_ReplayProbe::PollReplayStep(Gate gate, const char* waitingFor) {
    const double before = Time::PhysicsNow();
    for (const Timer timer; Time::PhysicsNow() == before && timer.Elapsed() < REPLAY_STEP_TIMEOUT;) co_await NextFrame();
    // The clock is read again because the loop ends for either reason; a step that came in the
    // last frame counts as success.
    if (Time::PhysicsNow() == before) RecordWaitTimeout(gate, waitingFor, REPLAY_STEP_TIMEOUT);
}

Routine ZELK_ReplayProbe::AdvanceReplaySteps(Routine steps, ReplayStepWait& wait) {
    // Passes on each wait of `steps` and restarts the stall timer after it. `wait` belongs to the
    // caller's frame, so the caller must stop this worker before that frame goes.
    while (steps.Advance()) {
        co_await steps.Pending();
        wait.lastProgress = {};
    }
    wait.completed = true;
}

// Two limits apply: REPLAY_STEP_TIMEOUT since the last progress, and `timeout` for the whole. With
// a timeout of 13 s, a frozen clock is noticed after 2 s, while slow but steady steps may go on to
// 13 s.
Routine ZELK_ReplayProbe::RunReplaySteps(Routine steps, Gate gate, const char* waitingFor, float timeout) {
    if (TimedOut(gate)) co_return;
    const Timer timer;
    ReplayStepWait wait;
    RoutineHandle worker = StartRoutine(AdvanceReplaySteps(std::move(steps), wait));
    // Declared after `wait` and `worker`, hence destroyed before them: the worker is stopped while
    // what it refers to still exists.
    const Finally stop{[&worker] { worker.Stop(); }};
    while (!wait.completed && wait.lastProgress.Elapsed() < REPLAY_STEP_TIMEOUT && timer.Elapsed() < timeout) co_await NextFrame();
    if (timer.Elapsed() >= timeout) RecordWaitTimeout(gate, waitingFor, timeout);
    else if (!wait.completed) RecordWaitTimeout(gate, waitingFor, REPLAY_STEP_TIMEOUT);
}

Routine ZELK_ReplayProbe::RunSteps(Routine steps, float atMost) {
    ReplayStepWait wait;
    RoutineHandle worker = StartRoutine(AdvanceReplaySteps(std::move(steps), wait));
    const Finally stop{[&worker] { worker.Stop(); }};
    for (const Timer timer; worker.Running() && timer.Elapsed() < atMost;) co_await NextFrame();
    // A worker that ended by itself without completing has met an error. One that merely ran out
    // of time is still running here, so it does not throw.
    if (!worker.Running() && !wait.completed) throw std::runtime_error("A stepped routine ended with an error.");
}

Routine ZELK_ReplayProbe::WaitGameSeconds(float seconds) { return RunSteps(StepFor(seconds), RealTimeFor(seconds)); }

Routine ZELK_ReplayProbe::WaitGameSeconds(float seconds, Gate gate) {
    return RunReplaySteps(StepFor(seconds), gate, "replay game time to advance", RealTimeFor(seconds));
}
