#include "content/scenes/checks/FeatureLabCheck.h"

#include "content/scenes/SceneKit.h"
#include "content/scenes/checks/SelfCheck.h"
#include "engine/core/Files.h"
#include "engine/core/Json.h"
#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/ZELK_FeatureLabSelfTest.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;
using namespace content;

namespace {

void BuildScene(SceneObject& scene) {
    SceneKit::AddServices(scene);
    SceneKit::AddBlock(scene, {0, -0.5f, 0}, {160, 1, 160});
    SceneObject& lab = scene.AddChild("Feature Lab");
    lab.Add<ZELK_FeatureLab>().spawnAnchor = &lab;
    lab.Add<ZELK_FeatureLabSelfTest>();
}

// From the file, so that it is checked too.
void HandIn(const std::string& reportPath, Verdicts& verdicts) {
    const auto report = Json::Read<ZELK_FeatureLabSelfTest::Report>(Files::ReadText(reportPath)).value();
    verdicts.Add(report.vehicle, report.total > 0, ToText(report.total) + " entries");
    for (const auto& [id, kind, outcome, detail] : report.results) {
        const std::string check = report.vehicle + ": " + id;
        if (outcome == "skipped" || outcome == "unavailable") verdicts.Skip(check, detail);
        else verdicts.Add(check, outcome == "pass", detail.empty() ? kind : detail);
    }
}

Routine RunOnEachVehicle(Verdicts& verdicts) {
    constexpr double kSettleTime = 1;  // s in which a vehicle becomes the player's and builds its soft body
    const Ref<ZELK_FeatureLabSelfTest> test = World::Find<ZELK_FeatureLabSelfTest>();
    for (int vehicle = kSedan; vehicle <= kPolice; ++vehicle) {
        const Ref<SceneObject> car = &SceneKit::AddVehicle(test->Host().Root(), static_cast<Vehicle>(vehicle), {}, kForward).Host();
        co_await Seconds(kSettleTime);
        const std::string reportBefore = test->LastReportPath();
        test->RunAll();
        while (test->IsRunning()) co_await NextFrame();
        if (test->LastReportPath() != reportBefore) HandIn(test->LastReportPath(), verdicts);
        else verdicts.Add(car->name, false, "No report was written.");
        World::DestroyNow(car);
    }
}

}

void content::AddFeatureLabCheck() { AddSelfCheck({.name = "CheckFeatureLab", .build = &BuildScene, .run = &RunOnEachVehicle}); }
