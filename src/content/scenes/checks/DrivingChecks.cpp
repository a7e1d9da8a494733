#include "content/scenes/checks/DrivingChecks.h"

#include <stdexcept>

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
    scene.AddChild("Stock Vehicles").Add<StockVehicles>();
    scene.AddChild("Bench").Add<Bench>();
}

std::string_view NameOf(const ZELK_StabilityTest::TestResult& result) { return EnumName(result.testType); }
std::string_view NameOf(const ZELK_ESPDetailedTest::TestResult& result) { return EnumName(result.type); }
std::string_view NameOf(const ZELK_BehaviorTest::TestResult& result) { return result.testName; }

// Each as it comes, so that a run that is cut short has told what it found.
template <class Bench>
Routine CollectResults(const Bench& bench, Verdicts& verdicts) {
    std::size_t told = 0;
    while (bench.testRunning) {
        co_await NextFrame();
        for (; told < bench.results.size(); ++told) {
            const auto& result = bench.results[told];
            verdicts.Add(NameOf(result), result.passed, result.summary + " — " + result.detail);
        }
    }
}

Routine CheckStability(Verdicts& verdicts) {
    auto& bench = *World::Find<ZELK_StabilityTest>();
    bench.RunAllTests();
    co_await CollectResults(bench, verdicts);
}

Routine CheckEsp(Verdicts& verdicts) {
    auto& bench = *World::Find<ZELK_ESPDetailedTest>();
    bench.autoExportCsvOnTestComplete = true;
    bench.RunAllTests();
    co_await CollectResults(bench, verdicts);
}

Routine CheckBehavior(Verdicts& verdicts) {
    auto& bench = *World::Find<ZELK_BehaviorTest>();
    for (const auto suite : {ZELK_BehaviorTest::Suite::Race, ZELK_BehaviorTest::Suite::Drift}) {
        bench.RunSuite(suite);
        co_await CollectResults(bench, verdicts);
    }
}

}

void content::AddDrivingGround(SceneObject& scene) {
    SceneKit::AddServices(scene);
    SceneKit::AddBlock(scene, {0, -0.5f, 0}, {400, 1, 1300});
    scene.AddChild("ZELK_SpawnPoint").SetPosition({20, 0, -550});
}

void content::AddDrivingChecks() {
    AddSelfCheck({.name = "CheckStability", .build = &BuildScene<ZELK_StabilityTest>, .run = &CheckStability, .hasPanel = true});
    AddSelfCheck({.name = "CheckEsp", .build = &BuildScene<ZELK_ESPDetailedTest>, .run = &CheckEsp, .hasPanel = true});
    AddSelfCheck({.name = "CheckBehavior", .build = &BuildScene<ZELK_BehaviorTest>, .run = &CheckBehavior, .hasPanel = true});
}
