/*
 * Runs three driving benches as self-checks. A scene holds the ground, a listener that strips the
 * player's changes from vehicles, and one bench. The check's routine finds the bench in the world,
 * starts it and hands it to CollectResults, which turns its results into verdicts while it runs.
 * The lists of test names tell which results are still owed when a bench stops, and their sizes
 * give the number of checks.
 */
#include "content/scenes/checks/DrivingChecks.h"

#include <algorithm>
#include <array>
#include <span>

#include "content/scenes/SceneKit.h"
#include "content/scenes/checks/SelfCheck.h"
#include "content/workshop/Customizing.h"
#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "selfcheck/driving/ZELK_BehaviorTest.h"
#include "selfcheck/driving/ZELK_ESPDetailedTest.h"
#include "selfcheck/driving/ZELK_StabilityTest.h"
#include "vehicle/base/ZELK_Events.h"

using namespace engine;
using content::Verdicts;

namespace {

// The limits of the benches hold for vehicles as they were built, whatever the player has made of them.
class StockVehicles : public Component {
public:
    void OnCreate() override {
        ZELK_Events::OnZELKSpawned.Add(*this, [](ZELK_CarController& car) { content::WithoutLoadout(car); });
    }
};

template <class Bench>
void BuildScene(SceneObject& scene) {
    content::AddDrivingGround(scene);
    // Added before the bench, so that it is there when the bench brings in a vehicle.
    scene.AddChild("Stock Vehicles").Add<StockVehicles>();
    scene.AddChild("Bench").Add<Bench>();
}

// These overloads let CollectResults treat the benches alike: two name a test by an enumerator,
// the third by a text.
std::string_view NameOf(const ZELK_StabilityTest::TestResult& result) { return EnumName(result.testType); }
std::string_view NameOf(const ZELK_ESPDetailedTest::TestResult& result) { return EnumName(result.type); }
std::string_view NameOf(const ZELK_BehaviorTest::TestResult& result) { return result.testName; }

// The names must stand in the order in which the bench runs its tests, because missing results are
// told by position.
constexpr std::array<std::string_view, 4> kStabilityTests{"Oversteer", "Understeer", "ABS", "TCS"};
constexpr std::array<std::string_view, 8> kEspTests{"Hysteresis",   "SideslipSpinRisk", "SportVsNormal", "PreserveSpeed",
                                                    "SpinRecovery", "MooseTest",        "Skidpad",       "LiftOffOversteer"};
constexpr std::array<std::string_view, 5> kRaceTests{"Accel_0_100", "Brake_100_0", "Skidpad", "Slalom", "ThrottleOnCorner"};
constexpr std::array<std::string_view, 5> kDriftTests{"DriftInitiate", "DriftSustain", "CounterSteerRecovery", "ThrottleModulation",
                                                      "TransitionSDrift"};

// Each as it comes, so that a run that is cut short has told what it found. The tests that it did not come to have failed.
template <class Bench>
Routine CollectResults(const Bench& bench, std::span<const std::string_view> tests, Verdicts& verdicts) {
    // Counts the results already passed on. The bench must have been started before, or the loop
    // is skipped and the whole list fails.
    std::size_t told = 0;
    while (bench.testRunning) {
        co_await NextFrame();
        // Several results may have come since the last frame. Those of the final frame are told
        // too, as this runs before testRunning is looked at again.
        for (; told < bench.results.size(); ++told) {
            const auto& result = bench.results[told];
            verdicts.Add(NameOf(result), result.passed, result.summary + " — " + result.detail);
        }
    }
    // With three results out of eight, the last five names fail. The minimum keeps the offset
    // within the list if a bench brings more results than names.
    for (const std::string_view test : tests.subspan(std::min(told, tests.size())))
        verdicts.Add(test, false, "It brought no result. The bench's status: " + bench.testStatus);
}

Routine CheckStability(Verdicts& verdicts) {
    auto& bench = *World::Find<ZELK_StabilityTest>();
    bench.RunAllTests();
    co_await CollectResults(bench, kStabilityTests, verdicts);
}

Routine CheckEsp(Verdicts& verdicts) {
    auto& bench = *World::Find<ZELK_ESPDetailedTest>();
    bench.autoExportCsvOnTestComplete = true;
    bench.RunAllTests();
    co_await CollectResults(bench, kEspTests, verdicts);
}

Routine CheckBehavior(Verdicts& verdicts) {
    auto& bench = *World::Find<ZELK_BehaviorTest>();
    bench.RunSuite(ZELK_BehaviorTest::Suite::Race);
    co_await CollectResults(bench, kRaceTests, verdicts);
    // Both suites share one bench, so the second starts only when the first has ended.
    bench.RunSuite(ZELK_BehaviorTest::Suite::Drift);
    co_await CollectResults(bench, kDriftTests, verdicts);
}

}

void content::AddDrivingGround(SceneObject& scene) {
    SceneKit::AddServices(scene);
    SceneKit::AddBlock(scene, {0, -0.5f, 0}, {400, 1, 1300});
    // The ground reaches from z = -650 to 650, so this point has 100 m behind it and 1200 m ahead.
    scene.AddChild("ZELK_SpawnPoint").SetPosition({20, 0, -550});
}

void content::AddDrivingChecks() {
    AddSelfCheck({.name = "CheckStability",
                  .build = &BuildScene<ZELK_StabilityTest>,
                  .run = &CheckStability,
                  .hasPanel = true,
                  .checks = kStabilityTests.size()});
    AddSelfCheck(
        {.name = "CheckEsp", .build = &BuildScene<ZELK_ESPDetailedTest>, .run = &CheckEsp, .hasPanel = true, .checks = kEspTests.size()});
    // Two suites of five tests make ten checks.
    AddSelfCheck({.name = "CheckBehavior",
                  .build = &BuildScene<ZELK_BehaviorTest>,
                  .run = &CheckBehavior,
                  .hasPanel = true,
                  .checks = kRaceTests.size() + kDriftTests.size()});
}
