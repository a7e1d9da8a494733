/*
 * Makes a scene of each SelfCheck and runs its bench, by itself, from a panel or without a window.
 * The scene holds a host component, which starts the run once, collects the verdicts and adds
 * failures of its own when the number of checks is wrong or reports were lost. RunSelfCheck drives
 * that same host: it sets a new data folder, waits for the end or the time limit, prints the
 * outcome and quits with it as the exit code.
 */
#include "content/scenes/checks/SelfCheck.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <set>
#include <utility>

#include "engine/core/Application.h"
#include "engine/core/Files.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "selfcheck/ZELK_BenchReport.h"
#include "selfcheck/ZELK_Probe.h"

using namespace engine;
namespace fs = std::filesystem;

namespace {

void PrintCheck(const char* outcome, std::string_view check, std::string_view detail) {
    std::printf("%s %s — %s\n", outcome, std::string(check).c_str(), std::string(detail).c_str());
    std::fflush(stdout);  // in order with the log, also in a pipe
}

// Benches write them into folders of their own.
std::set<fs::path> Reports() {
    // A set keeps the paths sorted, so they are listed in the same order whatever order the
    // folders are read in.
    std::set<fs::path> reports;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(Files::DataFolder())) {
        const fs::path& file = entry.path();
        if (file.parent_path() != Files::DataFolder() && (file.extension() == ".json" || file.extension() == ".csv")) reports.insert(file);
    }
    return reports;
}

class SelfCheckHost : public Component {
public:
    content::SelfCheck check;
    std::optional<content::Verdicts> verdicts;  // none before the run
    // Set by the last step of Run. That Running() is false does not tell a completed run from one
    // that stopped early.
    bool finished = false;

    void OnStart() override {
        if (!check.hasPanel) Start();
    }

    void Start() {
        // The verdicts double as the mark of a started run, so a second call, from OnStart or
        // RunSelfCheck, neither restarts the bench nor clears its counts.
        if (verdicts) return;
        verdicts.emplace(check.maySkip);
        run = StartRoutine(Run());
    }
    bool Running() const { return run.Running(); }

private:
    Routine Run() {
        constexpr double kSettleTime = 1;  // s in which the scene's vehicles come to rest and one becomes the player's
        co_await UnscaledSeconds(kSettleTime);
        // The counter is not reset for a run, so only its growth from here on is held against this
        // one.
        const int lostBefore = ZELK_BenchReport::failures;
        co_await check.run(*verdicts);
        // Skipped checks count too: 100 passed, 2 failed and 1 skipped make 103. The count is
        // taken before this failure adds to it.
        if (const int count = verdicts->Count(); count != check.checks)
            verdicts->Add("checks", false, std::to_string(count) + " came, instead of " + std::to_string(check.checks) + ".");
        if (const int lost = ZELK_BenchReport::failures - lostBefore)
            verdicts->Add("reports", false, std::to_string(lost) + " could not be written.");
        finished = true;
    }

    RoutineHandle run;
};

}

void content::Verdicts::Add(std::string_view check, bool hasPassed, std::string_view detail) {
    ++(hasPassed ? passed : failed);
    PrintCheck(hasPassed ? "PASS" : "FAIL", check, detail);
}

void content::Verdicts::Skip(std::string_view check, std::string_view reason) {
    if (std::ranges::find(maySkip, check) == maySkip.end()) return Add(check, false, "Skipped: " + std::string(reason));
    ++skipped;
    PrintCheck("SKIP", check, reason);
}

std::string content::Verdicts::Summary() const {
    return std::to_string(passed) + " passed, " + std::to_string(failed) + " failed, " + std::to_string(skipped) + " skipped";
}

void content::AddSelfCheck(SelfCheck check) {
    // The builder outlives this call, so it keeps a copy of the check. The host receives its own
    // only after Add has returned, and must not read it while being created.
    Scenes::Add("Scenes/" + check.name, [check](SceneObject& scene) {
        check.build(scene);
        scene.AddChild("Self-Check Host").Add<SelfCheckHost>().check = check;
    });
}

Routine content::RunProbe(Verdicts& verdicts) {
    const Ref<ZELK_Probe> probe = World::Find<ZELK_Probe>();
    probe->RunAll();
    co_await FollowProbe(probe, verdicts);
}

// Each check as it comes, so that a run that is cut short has told what it found.
Routine content::FollowProbe(Ref<ZELK_Probe> probe, Verdicts& verdicts) {
    // Results already handed on. If it is 3 and the list has grown to 5, the entries 3 and 4
    // follow. The list is read before Running() is asked, so those of the last frame are not lost.
    // The probe can vanish during a wait, hence the tests for null.
    std::size_t told = 0;
    do {
        co_await NextFrame();
        for (; probe && told < probe->results.size(); ++told) {
            const ZELK_Probe::CheckResult& result = probe->results[told];
            if (result.skipped) verdicts.Skip(result.name, result.detail);
            else verdicts.Add(result.name, result.pass, result.detail);
        }
    } while (probe && probe->Running());
    if (!probe || !probe->finished) verdicts.Add("run", false, "The probe did not reach its end.");
}

bool content::SceneHasSelfCheck() { return World::Find<SelfCheckHost>() != nullptr; }

Routine content::RunSelfCheck(std::optional<double> timeLimit) {
    const Ref<SelfCheckHost> host = World::Find<SelfCheckHost>();
    Files::SetDataFolder(Files::MakeTemporaryFolder("zelk-" + host->check.name));
    // The settling time counts towards the limit, and a limit passed in replaces the scene's.
    const double end = Time::UnscaledNow() + timeLimit.value_or(host->check.timeLimit);
    host->Start();
    while (host->Running() && Time::UnscaledNow() < end) co_await NextFrame();

    for (const fs::path& report : Reports()) std::printf("Report: %s\n", report.c_str());
    if (!host->finished) std::printf("The bench did not finish.\n");
    std::printf("%s\n", host->verdicts->Summary().c_str());
    // Good() wants at least one pass, so a run in which everything was skipped also ends with 1.
    Application::Quit(host->finished && host->verdicts->Good() ? 0 : 1);
}
