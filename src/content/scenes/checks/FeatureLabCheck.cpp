/*
 * Runs the feature lab's own test on one vehicle after another and turns its results into
 * verdicts. The builder lays a floor and puts the lab and its test on one object; the routine then
 * adds a vehicle, starts the test, waits for it and takes the results from the report that it
 * wrote. The number of checks to expect is counted from the catalog at registration, so that count
 * and the filter in HandIn must leave out the same entries.
 */
#include "content/scenes/checks/FeatureLabCheck.h"

#include <algorithm>
#include <typeinfo>

#include "content/scenes/SceneKit.h"
#include "content/scenes/checks/SelfCheck.h"
#include "engine/core/Files.h"
#include "engine/core/Json.h"
#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/ZELK_FeatureLabCatalog.h"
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

// From the file, so that it is checked too. The actions are left out, since the test does not invoke them.
void HandIn(const std::string& reportPath, Verdicts& verdicts) {
    const auto report = Json::Read<ZELK_FeatureLabSelfTest::Report>(Files::ReadText(reportPath)).value();
    for (const auto& [id, kind, outcome, detail] : report.results) {
        if (kind == TypeName(typeid(ZELK_FeatureLabAction))) continue;
        const std::string told = report.vehicle + ": " + (detail.empty() ? kind : detail);
        if (outcome == "unavailable") verdicts.Skip(id, told);
        else verdicts.Add(id, outcome == "pass", told);
    }
}

Routine RunOnEachVehicle(Verdicts& verdicts) {
    constexpr double kSettleTime = 1;  // s in which a vehicle becomes the player's and builds its soft body
    const Ref<ZELK_FeatureLabSelfTest> test = World::Find<ZELK_FeatureLabSelfTest>();
    for (int vehicle = kSedan; vehicle < std::ssize(kVehicles); ++vehicle) {
        const Ref<SceneObject> car = &SceneKit::AddVehicle(test->Host().Root(), static_cast<Vehicle>(vehicle), {}, kForward).Host();
        co_await Seconds(kSettleTime);
        // A changed path is the sign of a new report. Without this comparison, a run that wrote
        // nothing would hand in the results of the vehicle before it.
        const std::string reportBefore = test->LastReportPath();
        test->RunAll();
        while (test->IsRunning()) co_await NextFrame();
        if (test->LastReportPath() != reportBefore) HandIn(test->LastReportPath(), verdicts);
        else verdicts.Add(car->name, false, "No report was written.");
        // The next vehicle is placed at the same spot, so this one has to be gone first.
        World::DestroyNow(car);
    }
}

}

void content::AddFeatureLabCheck() {
    const ZELK_FeatureLabEntries catalog = ZELK_FeatureLabCatalog::Build();
    // Must match the filter in HandIn: with 5 vehicles and 40 entries that are no actions, 200
    // checks are due.
    const auto isTried = [](const auto& entry) { return !entry->template As<ZELK_FeatureLabAction>(); };
    AddSelfCheck({.name = "CheckFeatureLab",
                  .build = &BuildScene,
                  .run = &RunOnEachVehicle,
                  .checks = static_cast<int>(std::ssize(kVehicles) * std::ranges::count_if(catalog, isTried)),
                  .maySkip = {"phys-inertia-pitch", "phys-inertia-yaw", "phys-inertia-roll", "recorder-mode", "mobile-scheme"}});
}
