// What the program makes of a bench: its lines, its reports and its exit code.
#include <gtest/gtest.h>

#include <filesystem>
#include <stdexcept>

#include "content/scenes/checks/SelfCheck.h"
#include "engine/core/Files.h"
#include "engine/core/Log.h"
#include "engine/player/Player.h"

using namespace engine;
using content::Verdicts;

namespace {

struct Ended {
    int exitCode;
    std::string output;
};

Ended RunThroughProgram(std::function<Routine(Verdicts&)> run) {
    static int runs = 0;
    std::string name = "CheckHost" + std::to_string(++runs), program = "zelk", headless = "--headless";
    content::AddSelfCheck({.name = name, .build = [](SceneObject&) {}, .run = run, .timeLimit = 5, .waivers = {{"waived", "It cannot."}}});
    const std::filesystem::path dataFolder = Files::DataFolder();
    char* arguments[]{program.data(), headless.data()};
    testing::internal::CaptureStdout();
    const Ended ended{Player::Run(2, arguments, name, &content::RunSelfCheck), testing::internal::GetCapturedStdout()};

    EXPECT_NE(Files::DataFolder(), dataFolder);
    if (Files::DataFolder() != dataFolder) std::filesystem::remove_all(Files::DataFolder());
    Files::SetDataFolder(dataFolder);
    return ended;
}

}

TEST(SelfCheckHost, TellsEachCheckAndNamesTheReports) {
    const Ended ended = RunThroughProgram([](Verdicts& verdicts) -> Routine {
        Log::Warning("provoked on purpose");
        Files::WriteText(Files::DataFolder() / "Bench" / "report.json", "{}");
        verdicts.Add("first", true, "fine");
        verdicts.Add("waived", false, "As foretold.");
        co_return;
    });
    EXPECT_EQ(ended.exitCode, 0);
    for (const char* const line : {"PASS first — fine\n", "SKIP waived — It cannot. As foretold.\n", "/Bench/report.json\n"})
        EXPECT_NE(ended.output.find(line), std::string::npos) << line << ended.output;
    EXPECT_TRUE(ended.output.ends_with("1 passed, 0 failed, 1 skipped\n")) << ended.output;
}

TEST(SelfCheckHost, FailsUnlessChecksRanToTheEndAndPassed) {
    enum Flaw { CheckFails, NoCheck, NeverEnds, Throws };
    for (const Flaw flaw : {CheckFails, NoCheck, NeverEnds, Throws}) {
        const Ended ended = RunThroughProgram([flaw](Verdicts& verdicts) -> Routine {
            if (flaw != NoCheck) verdicts.Add("first", true, "");
            if (flaw == CheckFails) verdicts.Add("second", false, "");
            if (flaw == Throws) throw std::runtime_error("the car rolled over");
            while (flaw == NeverEnds) co_await NextFrame();
        });
        EXPECT_EQ(ended.exitCode, 1) << flaw;
        EXPECT_EQ(ended.output.find("did not finish") != std::string::npos, flaw >= NeverEnds) << ended.output;
    }
}
