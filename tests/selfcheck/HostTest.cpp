// What the program makes of a bench: its lines, its reports and its exit code.
#include <gtest/gtest.h>

#include <filesystem>
#include <stdexcept>

#include "content/scenes/checks/SelfCheck.h"
#include "engine/core/Files.h"
#include "engine/core/Log.h"
#include "engine/player/Player.h"
#include "selfcheck/ZELK_BenchReport.h"

using namespace engine;
using content::Verdicts;

namespace {

struct Ended {
    int exitCode;
    std::string output;
};

// Registers a check under a fresh name and runs it as the command line would, so the exit code and
// the printed lines are the real ones. The counter keeps a later call from meeting the check of an
// earlier one.
Ended RunThroughProgram(int checks, std::function<Routine(Verdicts&)> run) {
    static int runs = 0;
    std::string name = "CheckHost" + std::to_string(++runs), program = "zelk", headless = "--headless";
    content::AddSelfCheck(
        {.name = name, .build = [](SceneObject&) {}, .run = run, .checks = checks, .maySkip = {"optional"}, .timeLimit = 5});
    // The run moves the data folder, which the other tests in this process still need; it is put
    // back at the end.
    const std::filesystem::path dataFolder = Files::DataFolder();
    char* arguments[]{program.data(), headless.data()};
    testing::internal::CaptureStdout();
    // Braces evaluate from left to right, so the program has ended before its output is collected.
    const Ended ended{Player::Run(2, arguments, name, &content::RunSelfCheck), testing::internal::GetCapturedStdout()};

    EXPECT_NE(Files::DataFolder(), dataFolder);
    // Without the condition, a run that kept the old folder would have the tests' own data
    // deleted.
    if (Files::DataFolder() != dataFolder) std::filesystem::remove_all(Files::DataFolder());
    Files::SetDataFolder(dataFolder);
    return ended;
}

}

TEST(SelfCheckHost, TellsEachCheckAndNamesTheReports) {
    // Neither a warning nor a skip that maySkip allows turns the exit code; the skipped check
    // still counts towards the two expected.
    const Ended ended = RunThroughProgram(2, [](Verdicts& verdicts) -> Routine {
        Log::Warning("provoked on purpose");
        Files::WriteText(Files::DataFolder() / "Bench" / "report.json", "{}");
        verdicts.Add("first", true, "fine");
        verdicts.Skip("optional", "There is no trailer.");
        co_return;
    });
    EXPECT_EQ(ended.exitCode, 0);
    for (const char* const line : {"PASS first — fine\n", "SKIP optional — There is no trailer.\n", "/Bench/report.json\n"})
        EXPECT_NE(ended.output.find(line), std::string::npos) << line << ended.output;
    EXPECT_TRUE(ended.output.ends_with("1 passed, 0 failed, 1 skipped\n")) << ended.output;
}

TEST(SelfCheckHost, FailsUnlessAllChecksRanAndPassed) {
    enum Flaw { CheckFails, CheckMissing, CheckSkipped, NeverEnds, Throws, ReportLost };
    struct Case {
        Flaw flaw;
        const char* told;
    };
    // Each flaw has to end in exit code 1 and be told in words of its own, except that an endless
    // check and a throwing one both count as not finished.
    for (const auto& [flaw, told] : {Case{CheckFails, "FAIL second — "}, Case{CheckMissing, "FAIL checks — 1 came, instead of 2.\n"},
                                     Case{CheckSkipped, "FAIL second — Skipped: There is no trailer.\n"}, Case{NeverEnds, "did not finish"},
                                     Case{Throws, "did not finish"}, Case{ReportLost, "FAIL reports — 1 could not be written.\n"}}) {
        // The coroutine reads flaw through its lambda, so the lambda holds a copy and not the
        // loop's binding.
        const Ended ended = RunThroughProgram(2, [flaw = flaw](Verdicts& verdicts) -> Routine {
            verdicts.Add("first", true, "");
            if (flaw == Throws) throw std::runtime_error("the car rolled over");
            // The name "second" is not in maySkip, so this skip counts as a failure.
            if (flaw == CheckSkipped) verdicts.Skip("second", "There is no trailer.");
            else if (flaw != CheckMissing) verdicts.Add("second", flaw != CheckFails, "");
            // A file takes the place of the report's folder. Both checks pass here, so only the
            // lost report can cause the failure. The loop after it yields every frame, which lets
            // the time limit strike.
            if (flaw == ReportLost) {
                Files::WriteText(Files::DataFolder() / "Bench", "a file where a folder should be");
                ZELK_BenchReport{"Bench", "report_", ".json"}.Write("{}");
            }
            while (flaw == NeverEnds) co_await NextFrame();
        });
        EXPECT_EQ(ended.exitCode, 1) << told;
        EXPECT_NE(ended.output.find(told), std::string::npos) << told << ended.output;
    }
}
