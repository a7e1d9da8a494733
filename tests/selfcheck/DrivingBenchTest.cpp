// The driving benches on a real car. That the shipped cars pass them is shown by their scenes, which run through the program.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <nlohmann/json.hpp>

#include "engine/core/Files.h"
#include "engine/core/World.h"
#include "selfcheck/driving/ZELK_BehaviorTest.h"
#include "selfcheck/driving/ZELK_ESPDetailedTest.h"
#include "selfcheck/driving/ZELK_StabilityTest.h"
#include "tests/support/TestWorld.h"
#include "vehicle/control/ZELK_Input.h"

using namespace engine;
using Aid = ZELK_StabilityTest::TestType;
using EspTest = ZELK_ESPDetailedTest::DetailedTestType;
using Suite = ZELK_BehaviorTest::Suite;

namespace {

// Holds one world per test, in which the benches find or lose their cars. Tests add a bench, start
// it and then wait for its flag to drop before they read any result.
class DrivingBench : public testing::Test {
protected:
    // Callers use bench.vehicle right after this, so the world runs for a second before the
    // reference is handed out.
    template <class Bench>
    Bench& Add() {
        Bench& bench = World::Create("Bench").Add<Bench>();
        world.RunSeconds(1);
        return bench;
    }
    // The assertion ends only this function: when the bench is still running at the limit, the
    // test is marked as failed but its next lines run all the same.
    void Await(const ZELK_DrivingBench& bench) {
        world.RunUntil([&] { return !bench.testRunning; }, 120);
        ASSERT_FALSE(bench.testRunning);
    }

    TestWorld world;
};

// While it lives, a file stands where a bench wants its folder.
struct BlockedFolder {
    // A folder left by an earlier run goes first, contents and all, since a file cannot be written
    // where a folder stands. After that no folder of this name can be created.
    explicit BlockedFolder(const char* name) : path(Files::DataFolder() / name) {
        std::filesystem::remove_all(path);
        Files::WriteText(path, "");
    }
    // Frees the name again, so an export after the scope can create its folder.
    ~BlockedFolder() { std::filesystem::remove(path); }

    std::filesystem::path path;
};

}

TEST_F(DrivingBench, AnAidThatIsSwitchedOffFailsItsTest) {
    auto& bench = Add<ZELK_StabilityTest>();
    ZELK_Stability& aids = *bench.vehicle->Stability();
    // ESP comes twice because both the oversteer and the understeer test depend on it. The
    // pointers lead to the car's own switches, so one loop can turn each aid off for its run and
    // on again for the next.
    for (const auto& [test, aid] :
         {std::pair{Aid::Oversteer, &aids.ESP}, {Aid::Understeer, &aids.ESP}, {Aid::ABS, &aids.ABS}, {Aid::TCS, &aids.TCS}}) {
        *aid = false;
        bench.RunTest(test);
        Await(bench);
        *aid = true;
        EXPECT_FALSE(bench.results.back().passed) << bench.results.back().summary;
    }
    // Results pile up over the runs, so four runs have to leave four verdicts.
    EXPECT_EQ(bench.results.size(), 4u);
}

// The bench's own control experiment: without a difference between the weaves it has to report
// failure, or its passes would mean nothing.
TEST_F(DrivingBench, TwoWeavesWithTheSameFactorShowNoGain) {
    auto& bench = Add<ZELK_ESPDetailedTest>();
    bench.knownBadSameFactor = true;
    bench.RunTest(EspTest::PreserveSpeed);
    Await(bench);
    EXPECT_TRUE(bench.results.at(0).summary.starts_with("preserveSpeedFactor ineffective")) << bench.results[0].summary;
}

// The three values set on the car are marks: whatever the bench does to them during a run has to
// be undone after each kind of interruption.
TEST_F(DrivingBench, GivesTheCarBackHoweverItIsInterrupted) {
    auto& bench = Add<ZELK_ESPDetailedTest>();
    ZELK_Stability& esp = *bench.vehicle->Stability();
    ZELK_Input& driver = *bench.vehicle->Inputs();
    esp.espMode = ZELK_Stability::ESPMode::Sport;
    esp.preserveSpeedFactor = 0.4f;
    driver.steeringLimiter = true;

    // Destroying the host has to come last, because the other three leave a bench that can be
    // started again.
    const std::function<void()> interruptions[]{[&] { bench.StopCurrentTest(); }, [&] { bench.SetEnabled(false); },
                                                [&] { bench.Host().SetActive(false); }, [&] { World::Destroy(&bench.Host()); }};
    // Turns false once the bench is destroyed, so the last expectation in the loop does not touch
    // a dead object. The car is not part of the bench's object, so esp and driver stay usable.
    const Ref<ZELK_ESPDetailedTest> alive = &bench;
    for (const auto& interrupt : interruptions) {
        // Undoes the interruption of the previous round; a disabled bench or an inactive host
        // could not run.
        bench.Host().SetActive(true);
        bench.SetEnabled(true);
        bench.RunTest(EspTest::PreserveSpeed);
        // The limiter going off is the sign that the bench has taken hold of the car. Interrupting
        // earlier would prove nothing, as there would be nothing to give back.
        ASSERT_LT(world.RunUntil([&] { return !driver.steeringLimiter; }), 20);
        world.Run(10);
        interrupt();
        world.Run(10);
        EXPECT_EQ(esp.espMode, ZELK_Stability::ESPMode::Sport);
        EXPECT_EQ(esp.preserveSpeedFactor, 0.4f);
        EXPECT_TRUE(driver.steeringLimiter);
        EXPECT_FALSE(driver.overridePlayerInputs || driver.overrideExternalInputs);
        // An interrupted run leaves no verdict, neither passed nor failed.
        EXPECT_TRUE(!alive || (bench.testStatus == "Stopped" && !bench.testRunning && bench.results.empty()));
    }
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}

// Unlike a run that is stopped, one that loses its car does leave a verdict, and a failed one.
TEST_F(DrivingBench, FailsTheTestWhoseCarIsDestroyedAndStartsAgain) {
    const auto loseCar = [&](auto& bench, const auto& start) {
        // The second round shows that the bench gets itself another car: bench.vehicle is used
        // again after the first one was destroyed.
        for (int run = 0; run < 2; ++run) {
            bench.results.clear();
            start(bench);
            world.RunSeconds(3);
            // Makes sure the car is lost in the middle of a run and not after its end.
            ASSERT_TRUE(bench.testRunning);
            World::Destroy(&bench.vehicle->Host());
            world.Run(5);
            EXPECT_FALSE(bench.testRunning);
            EXPECT_EQ(bench.testStatus, "Test vehicle was destroyed");
            ASSERT_EQ(bench.results.size(), 1u);
            EXPECT_FALSE(bench.results[0].passed);
        }
    };
    loseCar(Add<ZELK_StabilityTest>(), [](auto& bench) { bench.RunTest(Aid::ABS); });
    loseCar(Add<ZELK_ESPDetailedTest>(), [](auto& bench) { bench.RunTest(EspTest::SportVsNormal); });
    loseCar(Add<ZELK_BehaviorTest>(), [](auto& bench) { bench.RunSuite(Suite::Race); });
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}

TEST_F(DrivingBench, WritesItsSamplesAsCsvOrSaysWhyNot) {
    auto& bench = Add<ZELK_ESPDetailedTest>();
    bench.autoExportCsvOnTestComplete = true;
    {
        const BlockedFolder blocked("ZELK_ESP_Tests");
        bench.RunTest(EspTest::MooseTest);
        Await(bench);
    }
    // The failed export must not spoil the run: the test still counts as complete, while the path
    // stays empty and the log names the file.
    EXPECT_EQ(bench.testStatus, "Moose: Complete");
    EXPECT_EQ(bench.lastCsvPath, "");
    EXPECT_EQ(TestWorld::Logged("ZELK_ESP_Tests/zelk_esp_moose_"), 1);

    // The samples outlive the failed export, so they can be written now that the name is free.
    bench.ExportSamplesCSV("manual");
    const std::string csv = Files::ReadText(bench.lastCsvPath);
    // One header line and one line per sample, each with its line break. 100 samples give 101
    // breaks and, at 22 columns, 2121 commas; a decimal comma or a row of another length would
    // upset the second count.
    EXPECT_EQ(std::ranges::count(csv, '\n'), std::ssize(bench.samples) + 1);
    EXPECT_EQ(std::ranges::count(csv, ','), 21 * (std::ssize(bench.samples) + 1));
}

TEST_F(DrivingBench, WritesItsReportAsJsonOrSaysWhyNot) {
    auto& bench = Add<ZELK_BehaviorTest>();
    bench.autoSwitchPresetPerSuite = false;
    {
        const BlockedFolder blocked("ZELK_BehaviorTests");
        bench.RunSuite(Suite::Race);
        Await(bench);
    }
    EXPECT_EQ(bench.testStatus, "Race suite complete");
    EXPECT_EQ(TestWorld::Logged("ZELK_BehaviorTests/zelk_behavior_race_"), 1);

    // Quotes, a backslash and control characters have to be escaped in JSON, while the Greek
    // letter takes two bytes. A mistake in the escaping makes the parser throw or changes the text
    // compared below.
    const std::string awkward = "\"β\"\\\t\n\x01";
    // JSON has no number for infinity, so null is expected in its place.
    bench.results.push_back({Suite::Drift, "Awkward", false, awkward, "", {{"nothing", std::numeric_limits<float>::infinity()}}});
    bench.results.push_back({Suite::Drift, "Aborted"});
    bench.ExportReport(Suite::Race);
    const auto report = nlohmann::json::parse(Files::ReadText(bench.lastReportPath));
    // Five tests of the suite and the two added here, which therefore stand at index 5 and 6.
    EXPECT_EQ(report["summary"]["total"], 7);
    EXPECT_EQ(report["behavior"].size(), 64u);
    EXPECT_NEAR(report["tests"][1]["metrics"]["startSpeed_kmh"].get<float>(), 100, 1);
    EXPECT_EQ(report["tests"][5]["summary"], awkward);
    EXPECT_TRUE(report["tests"][5]["metrics"].at("nothing").is_null());
    EXPECT_TRUE(report["tests"][6]["metrics"].empty());
}
