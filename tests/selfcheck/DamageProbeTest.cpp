// The damage probe beyond its own scene: on other vehicles, and when a run goes wrong.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "camera/ZELK_Camera.h"
#include "content/scenes/checks/DamageCheck.h"
#include "damage/ZELK_DamageData.h"
#include "damage/ZELK_DamageMechanics.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "engine/core/Files.h"
#include "engine/core/Preferences.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/MeshVisual.h"
#include "selfcheck/damage/ZELK_DamageProbe.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

using namespace engine;
using ZELK_BenchText::Join;

namespace {

struct ProbeScene {
    TestWorld world;
    ZELK_DamageProbe& probe = World::Create("Probe").Add<ZELK_DamageProbe>();
    Ref<ZELK_CarController> car;

    explicit ProbeScene(content::Vehicle vehicle = content::kSedan) {
        // Reports of earlier runs go first, so that a folder found later was written by this
        // scene's run, and the first file in it is that run's report.
        std::filesystem::remove_all(Reports());
        // The test world brings a ground of its own, which has to be gone before the probe's
        // ground is laid.
        World::DestroyNow(World::FindObject("Ground"));
        content::AddProbeGround(World::Create("Scene"), vehicle);
        world.RunSeconds(1);
        // Held as a Ref and taken after a second of running, from the scene manager, which by then
        // has to know the vehicle as the active one.
        car = probe.ZELKSceneManager().activePlayerVehicle;
    }

    static std::filesystem::path Reports() { return Files::DataFolder() / "ZELK_DamageProbe"; }

    void RunTo(std::string_view check) {
        // Also returns when the limit of 300 is reached without that check, so a name the probe
        // does not use goes unnoticed here and shows in what the caller tests next.
        world.RunUntil([&] { return std::ranges::count(probe.results, check, &ZELK_Probe::CheckResult::name) > 0; }, 300);
    }
    void RunToEnd() {
        world.RunUntil([&] { return !probe.Running(); }, 300);
    }

    // A skipped check counts as not passed. Each name is followed by a space, so a lone failed
    // setup gives "setup " and a full pass gives an empty text.
    std::string NotPassed() const {
        std::string names;
        for (const ZELK_Probe::CheckResult& result : probe.results)
            if (!result.pass || result.skipped) names += result.name + " ";
        return names;
    }

    // All that a run changes on its way
    std::string State() const {
        using Budget = ZELK_DeformationBudget;
        ZELK_Damage& damage = *car->Damage();
        const ZELK_DamageMechanics& mech = *car->DamageMechanics();
        const ZELK_DeformationSolver& solver = *car->DeformationSolver();
        // A fresh reading of the damage as it would be saved, used below to compare the dented
        // meshes with the original ones and to count flat tyres and broken parts.
        ZELK_Damage::DamageData data;
        data.Initialize(damage);
        const auto isShown = [](const Ref<MeshVisual>& panel) { return panel->Host().ActiveInTree(); };
        // The place is rounded to whole metres and leaves out the height, so that small movements
        // of a standing car mostly do not show. Of the saved text 20 characters are kept, enough
        // for the 16 of "the player's own".
        return Join("time ", Time::scale, " ", Time::stepLength, ", camera ", World::Find<ZELK_Camera>()->Enabled(),
                    World::Find<ZELK_Camera>()->cameraMode, ", player ", probe.ZELKSceneManager().activePlayerVehicle == car, ", wall ",
                    World::FindObject("ZELK_DamageProbe_Wall") != nullptr, ", place ", RoundToInt(car->Rigid()->Position().x), " ",
                    RoundToInt(car->Rigid()->Position().z), ", control ", car->canControl, car->Inputs()->applyHandBrakeOnDisable,
                    ", engine ", car->Engine()->engineRunning, mech.IsOnFire(), ", mechanics ", mech.fireIgnitionDelay, " ",
                    mech.deflatedBrakeDrag, ", solver ", solver.Enabled(), solver.instantRepair, solver.maxParticlesPerMesh, " ",
                    solver.GetIslandStats(0).particleCount, ", budget ", Budget::enabledOverride.has_value(), Budget::budgetOverrideMs,
                    Budget::memoryCapOverrideMB, " ", Budget::RegisteredCount(), ", panels ",
                    std::ranges::all_of(damage.meshFilters, isShown), ", damage ", damage.repaired, damage.GetOverallDamageRatio(), " ",
                    data.damagedMeshData == data.originalMeshData, std::ranges::count(data.wheelDeflated, true),
                    std::ranges::count(data.partData, true, &ZELK_Damage::DamageData::PartState::broken), ", save ",
                    Preferences::Text(ZELK_DamageData::KeyOf(damage.saveName)).substr(0, 20));
    }
};

}

// The sedan has its scene. The truck is the farthest from it, and here it must also do without two modules.
TEST(DamageProbe, PassesOnATruckAndLendsItWhatItLacks) {
    ProbeScene scene(content::kRecoveryTruck);
    // Both modules are removed at once, before the run starts, so the probe finds a vehicle
    // without them.
    World::DestroyNow(scene.car->DeformationSolver());
    World::DestroyNow(scene.car->DamageMechanics());
    scene.probe.RunAll();
    scene.RunToEnd();
    // One more frame after the end, so that what the probe lent has time to go before the two
    // checks for null.
    scene.world.Run(1);

    EXPECT_TRUE(scene.probe.finished);
    EXPECT_EQ(scene.NotPassed(), "");
    EXPECT_EQ(scene.car->DeformationSolver(), nullptr);
    EXPECT_EQ(scene.car->DamageMechanics(), nullptr);
    EXPECT_FALSE(Preferences::Has(ZELK_DamageData::KeyOf(scene.car->Damage()->saveName)));
}

// Each is disabled so many frames after that check.
class DamageProbeCutShort : public testing::TestWithParam<std::pair<const char*, int>> {};

TEST_P(DamageProbeCutShort, LeavesAllAsItFoundIt) {
    ProbeScene scene;
    // With a save already present, a probe that merely deleted its own entry at the end would be
    // found out, since this text has to come back.
    Preferences::SetText(ZELK_DamageData::KeyOf(scene.car->Damage()->saveName), "the player's own");
    const std::string before = scene.State();
    scene.probe.RunAll();
    scene.RunTo(GetParam().first);
    scene.world.Run(GetParam().second);
    scene.probe.RunAll();  // a second start must not take the changed state for the original
    // Shows that the run had changed something at this moment. If it had not, the comparison after
    // the cut would hold without anything having been put back.
    ASSERT_NE(scene.State(), before);

    scene.probe.SetEnabled(false);
    scene.world.RunSeconds(1);
    EXPECT_EQ(scene.State(), before);
    EXPECT_FALSE(scene.probe.finished);
    EXPECT_FALSE(std::filesystem::exists(scene.Reports()));
}

// The number is in frames: 0 cuts the run as soon as the check's result is seen, 90 lets the next
// checks get under way first.
INSTANTIATE_TEST_SUITE_P(, DamageProbeCutShort,
                         testing::Values(std::pair("budget-build-rate-capped", 0), std::pair("part-strength-drops", 1),
                                         std::pair("mech-fire-stays-stopped", 90), std::pair("xpbd-reenable-dents-after-rebind", 4),
                                         std::pair("budget-t3-no-rebuild-while-dormant", 1)));

TEST(DamageProbe, ReportsAFailureWithoutItsCar) {
    for (const bool lostMidRun : {false, true}) {
        ProbeScene scene;
        scene.probe.RunAll();
        // The two cases fail in different ways. A car lost at the earlier check makes the setup
        // fail, while one lost at the later check ends the run with an exception. Both have to
        // remove the wall and still write a report.
        scene.RunTo(lostMidRun ? "part-strength-drops" : "budget-build-rate-capped");
        World::Destroy(&scene.car->Host());
        scene.RunToEnd();

        EXPECT_EQ(scene.NotPassed(), lostMidRun ? "exception " : "setup ");
        EXPECT_EQ(World::FindObject("ZELK_DamageProbe_Wall"), nullptr);
        // The folder was emptied when this scene was built, so its first entry is the report of
        // this run.
        const std::string report = Files::ReadText(std::filesystem::directory_iterator(scene.Reports())->path());
        EXPECT_NE(report.find("\"allPass\": false"), std::string::npos);
    }
}
