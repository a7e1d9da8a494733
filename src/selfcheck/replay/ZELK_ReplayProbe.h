// Judges the replay system in the running game: it drives the player's vehicle, replays the drive and grades what it sees.
// The probe itself is the harness: the run, its report and waits that cannot hang. The gates come in families, each a source of its
// own (ZELK_ReplayGates.h). What a gate changes it notes in a ZELK_Undo among its locals, so it is put back however the run ends.
#pragma once

#include <map>
#include <memory>

#include "engine/math/Rotation.h"
#include "selfcheck/ZELK_Probe.h"

class ZELK_CarController;
class ZELK_ReplayDirector;
class ZELK_Undo;

class ZELK_ReplayProbe : public ZELK_Probe {
public:
    static constexpr int kExecutionOrder = -12;  // it sees a body as the director left it: the driving aids turn it later in the step

    using Gates = engine::Routine(ZELK_ReplayProbe&);
    using Section = Gates*;

    struct Gate {
        const char* name;
        const char* whatFails;  // what a failure points to
    };
    struct GateResult {
        std::string name;
        bool pass = false;
        std::string detail, whatFails;
        bool provoked = true;  // false: its situation did not arise

        ENGINE_FIELDS(name, pass, detail, whatFails, provoked)
    };
    struct Metric {
        std::string name, value;

        ENGINE_FIELDS(name, value)
    };
    struct ProbeReport {
        bool allPass = true;
        bool directorProvisionedByProbe = false;
        std::string vehicle;
        float fixedDeltaTime = 0;  // s
        std::vector<GateResult> checks;
        std::vector<Metric> metrics;

        ENGINE_FIELDS(allPass, directorProvisionedByProbe, vehicle, fixedDeltaTime, checks, metrics)
    };
    struct Pose {
        engine::Vector3 position;  // m
        engine::Quaternion rotation;
    };

    static constexpr float REPLAY_STEP_TIMEOUT = 2;  // s of real time without a physics step
    inline static float BudgetOverrideMB = -1;       // above 0: the director's budget for damage snapshots during a run

    std::string reportLabel;  // the end of the report's file name
    ProbeReport report;       // of the run so far
    engine::Ref<ZELK_CarController> car;
    engine::Ref<ZELK_ReplayDirector> director;
    Pose home;                       // of the vehicle's body when the run began
    std::function<void()> stepHook;  // called in each physics step; set it through a ZELK_Undo

    // Entry points besides RunAll. Each returns at once, and is defined in the source of its family.

    void RunClips();
    void RunCamera();
    void RunCameraScrubOnly();
    void RunUI();
    void RunTask12();      // the world's state around a replay
    void RunRound3Only();  // pinch recovery, wheel debris, empty latches
    void RunPlayerRestartWindowOnly();
    void RunFleet(std::string_view commaSeparatedNames);  // RunAll on each of these templates, with a probe and a report of its own

    void RunRewindExperiment();
    void RunSkidShotComparison();
    void RunEvictionFloorExperiment();
    void RunSkidPacingExperiment(bool fixedPacing);
    void RunSkidPacingExperimentAssistsOff(bool fixedPacing);
    void PrepareCameraShowcase();  // leaves the replay of a crash running, to be looked at
    void MeasureAutoVisibility();
    void EndCameraShowcase();

    bool Finished() const { return reported; }  // it has written a report

    // Recording. After a gate has timed out, its verdict is added to that failure.

    template <class... Pieces>
    void Check(const Gate& gate, bool pass, const Pieces&... detail) {
        Grade({gate.name, pass, ZELK_BenchText::Join(detail...), gate.whatFails});
    }
    template <class... Pieces>
    void CheckNotProvoked(const Gate& gate, const Pieces&... detail) {
        Grade({gate.name, true, ZELK_BenchText::Join(detail...), gate.whatFails, false});
    }
    // One of its cases cannot be tried in this program, so the report has it false. Among the results it is skipped if the rest passes.
    template <class... Pieces>
    void CheckIncomplete(const Gate& gate, bool restPasses, const Pieces&... detail) {
        Check(gate, false, detail...);
        if (!TimedOut(gate)) results.back().pass = results.back().skipped = restPasses;
    }
    template <class... Pieces>
    void AddMetric(std::string_view name, const Pieces&... value) {
        Measure({std::string(name), ZELK_BenchText::Join(value...)});
    }
    bool TimedOut(const Gate& gate) const { return waitTimeouts.contains(gate.name); }

    // Waits, all bounded in real time. One that runs out fails its gate, whose later waits then end at once.
    // `steps` is a routine that waits for physics steps.

    engine::Routine WaitForReplayStep(Gate gate, const char* waitingFor);
    engine::Routine RunReplaySteps(engine::Routine steps, Gate gate, const char* waitingFor, float timeout);
    engine::Routine RunSteps(engine::Routine steps, float atMost);  // of no gate: running out records nothing
    engine::Routine WaitGameSeconds(float seconds);
    engine::Routine WaitGameSeconds(float seconds, Gate gate);

    void OnPhysicsStep() override;
    void OnDisable() override;

private:
    static constexpr const char* kLoadAScene =
        "The scene has no active player vehicle — load ZELK_Scene_Blank_Prototype or spawn one before running the probe.";

    struct ReplayStepWait {
        Timer lastProgress;
        bool completed = false;
    };

    engine::Routine RunAllRoutine() override;
    engine::Routine Run(std::vector<Section> sections, const char* setupHint = kLoadAScene);  // prologue, these in turn, restore, report
    engine::Routine RunFleetRoutine(std::vector<std::string> names);
    engine::Routine RunFleetVehicle(const ZELK_CarController& model, Pose start, std::string name, std::string position);
    engine::Routine RunRewindExperimentRoutine();
    engine::Routine RunSkidShotComparisonRoutine();
    engine::Routine RunEvictionFloorExperimentRoutine();
    engine::Routine RunSkidPacingExperimentRoutine(bool fixedPacing, bool assistsOff);
    engine::Routine PrepareCameraShowcaseRoutine();

    bool TakeCar();                                      // with an empty report; false: the player has no vehicle that the bench can drive
    void TakeScene(ZELK_Undo& undo);                     // from the vehicle's AI, and with a director
    engine::Routine RunRestored(engine::Routine gates);  // between TakeScene and the restore; an error is a failed check
    void ReportFailure(const Gate& gate, const std::string& detail);
    void DisableAIForRun(ZELK_Undo& undo);
    void EnsureDirector(ZELK_Undo& undo);
    void EndWhatIsShown();
    void WriteReport();

    void Grade(GateResult result);
    void Measure(Metric metric);
    void RecordWaitTimeout(const Gate& gate, const char* waitingFor, float seconds);
    engine::Routine PollReplayStep(Gate gate, const char* waitingFor);
    static engine::Routine AdvanceReplaySteps(engine::Routine steps, ReplayStepWait& wait);

    std::map<std::string, std::size_t> waitTimeouts;  // by gate: its place among the checks
    std::shared_ptr<ZELK_Undo> showcase;              // what a showcase has left standing
    bool reported = false;
};
