#pragma once

#include <string>
#include <vector>

#include "engine/core/Fields.h"
#include "featurelab/ZELK_FeatureLabEntry.h"
#include "vehicle/base/ZELK_GenericComponent.h"

// Walks the lab's catalog on the player's vehicle: writes each value, reads it back and puts the old one back.
// That proves the bindings, not what the vehicle makes of a value. The report goes to <data folder>/ZELK_FeatureLab.
class ZELK_FeatureLabSelfTest : public ZELK_GenericComponent {
public:
    struct EntryResult {
        std::string id, kind;
        std::string outcome;  // "pass", "mismatch", "skipped", "unavailable" or "error"
        std::string detail;

        ENGINE_FIELDS(id, kind, outcome, detail)
    };

    struct Report {
        std::string vehicle, timestamp;
        int total = 0, passed = 0, mismatched = 0, skipped = 0, unavailable = 0, errors = 0;
        std::vector<EntryResult> results;  // in the catalog's order

        void Add(EntryResult result);

        ENGINE_FIELDS(vehicle, timestamp, total, passed, mismatched, skipped, unavailable, errors, results)
    };

    bool invokeActions = false;                                                           // they leave traces: dents, photos, a replay
    float sliderTolerance = 0.075f;                                                       // 0..1 of a slider's range
    std::vector<std::string> latencyExemptIds{"phys-behavior-preset", "engine-running"};  // may read back late: a mismatch passes

    void RunAll();  // does nothing during a run
    bool IsRunning() const { return run.Running(); }
    const std::string& LastReportPath() const { return lastReportPath; }  // empty: none was written yet

private:
    engine::Routine Run();
    EntryResult Try(ZELK_FeatureLabEntry::Context ctx, const ZELK_FeatureLabEntry& entry) const;
    void WriteReport(const Report& report);

    engine::RoutineHandle run;
    std::string lastReportPath;
};
