// The host of the self-checks. Each is a scene whose name begins with "Check", with one bench in it:
//
//     AddSelfCheck({.name = "CheckDamage", .build = &BuildScene, .run = &RunProbe, .checks = 103});
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Ref.h"
#include "engine/core/Routine.h"
#include "engine/core/Scenes.h"

class ZELK_Probe;

namespace content {

// Prints a line for each check of a bench, and counts them.
class Verdicts {
public:
    explicit Verdicts(std::vector<std::string> maySkip) : maySkip(std::move(maySkip)) {}

    void Add(std::string_view check, bool hasPassed, std::string_view detail);
    void Skip(std::string_view check, std::string_view reason);  // the bench could not try it here: a failure, unless it may be skipped

    int Count() const { return passed + failed + skipped; }
    bool Good() const { return failed == 0 && passed > 0; }
    std::string Summary() const;  // "4 passed, 0 failed, 0 skipped"

private:
    std::vector<std::string> maySkip;
    int passed = 0, failed = 0, skipped = 0;
};

struct SelfCheck {
    std::string name;                               // of the scene
    engine::Scenes::Builder build;                  // the ground, and the bench on it
    std::function<engine::Routine(Verdicts&)> run;  // drives the bench to its end and hands in its checks; may throw
    bool hasPanel = false;                          // in a window the user starts it from there; else it starts by itself
    int checks = 0;                                 // that a whole run hands in; the run has failed with any other number
    std::vector<std::string> maySkip{};             // names of checks that this scene cannot provoke
    double timeLimit = 600;                         // s of unscaled time, after which it counts as not finished
};

void AddSelfCheck(SelfCheck check);
engine::Routine RunProbe(Verdicts& verdicts);                                    // the run of a scene whose bench is a ZELK_Probe
engine::Routine FollowProbe(engine::Ref<ZELK_Probe> probe, Verdicts& verdicts);  // one that was just started, to its end

// For a run without a window: the whole bench of the loaded scene, with a new data folder that stays. The program then ends,
// with an error when a check failed or is missing, or the bench was not done in time.
bool SceneHasSelfCheck();
engine::Routine RunSelfCheck(std::optional<double> timeLimit);

}
