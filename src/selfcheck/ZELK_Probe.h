// Base of the probes: components that judge a subsystem in the running game. A probe makes one run at a time, records named checks
// and writes a report into the folder of its class's name. What a run changes it notes in a ZELK_Undo among its locals, so a probe
// that is disabled puts everything back, and writes no report.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Fields.h"
#include "engine/core/Time.h"
#include "selfcheck/ZELK_BenchText.h"
#include "vehicle/base/ZELK_GenericComponent.h"

class ZELK_Input;
struct ZELK_Inputs;

class ZELK_Probe : public ZELK_GenericComponent {
public:
    struct CheckResult {
        std::string name;
        bool pass = false;
        std::string detail;
        bool skipped = false;  // passes, but nothing was tried

        ENGINE_FIELDS(name, pass, detail)
    };

    // A bounded wait, frame by frame:
    //     Patience wait(25);
    //     while (wait.While(solver.HasLiveIslands())) co_await NextFrame();
    class Patience {
    public:
        enum Clock { Unscaled, Scaled };

        explicit Patience(float seconds, Clock clock = Unscaled) : bound(seconds), clock(clock) {}
        bool While(bool condition);  // true: wait one more frame

        float waited = 0;  // s

    private:
        float bound;  // s
        Clock clock;
    };

    // Real time, which passes at any time scale
    struct Timer {
        float Elapsed() const { return static_cast<float>(engine::Time::UnscaledNow() - start); }  // s

        double start = engine::Time::UnscaledNow();  // s
    };

    std::vector<CheckResult> results;  // of the last run, as they were recorded
    bool finished = false;             // it reached its end

    void RunAll();
    bool Running() const { return run.Running(); }

    // Records a check and logs its line. The pieces of the detail are joined as ZELK_BenchText does.
    template <class... Pieces>
    void Check(std::string_view name, bool pass, const Pieces&... detail) {
        Record({std::string(name), pass, ZELK_BenchText::Join(detail...)});
    }
    template <class... Pieces>
    void Skip(std::string_view name, const Pieces&... reason) {
        Record({std::string(name), true, ZELK_BenchText::Join(reason...), true});
    }

    static engine::Routine WaitFrames(int frames);
    static engine::Routine WaitSteps(int steps);  // of physics
    static engine::Routine WaitReal(float seconds);
    static engine::Routine WaitUntil(std::function<bool()> reached, float atMost);  // s of real time; asks at once, then in each frame

    static void Hold(ZELK_Input& input, const ZELK_Inputs& controls);  // in place of the driver, until others are held

    void OnDisable() override { StopRoutines(); }

protected:
    virtual engine::Routine RunAllRoutine() = 0;
    void Start(engine::Routine routine);  // as the probe's one run; during a run it is refused with a warning

    // Runs the sections, then writes the report. An exception is a failed check of that report, and is passed on.
    engine::Routine Reported(engine::Routine sections);
    void WriteReport() const;                                     // of the results
    void WriteReport(std::string_view json, bool allPass) const;  // of a record of the probe's own

private:
    std::string Name() const;
    void Record(CheckResult result);
    engine::Routine Supervise(engine::Routine routine);

    engine::RoutineHandle run;
};
