// The harness of the replay probe when a run goes wrong. Its gates are run by the scenes.
#include <gtest/gtest.h>

#include <filesystem>
#include <stdexcept>

#include "content/scenes/SceneKit.h"
#include "engine/core/Files.h"
#include "engine/core/World.h"
#include "selfcheck/replay/ZELK_ReplayFixtures.h"
#include "tests/support/TestWorld.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/control/ZELK_Stability.h"

using namespace engine;
using namespace ZELK_ReplayBench;
namespace fs = std::filesystem;

namespace {

// It has no director: the probe brings its own.
class ReplayProbe : public testing::Test {
protected:
    // The members are built before this body runs, so the car and the probe share this first
    // second. Old reports go, because the tests look at whatever the folder holds.
    ReplayProbe() {
        fs::remove_all(Reports());
        world.RunSeconds(1);
    }

    static fs::path Reports() { return Files::DataFolder() / "ZELK_ReplayProbe"; }

    // The step after the end lets the probe's last changes take effect before the scene is looked
    // at.
    void RunToEnd() {
        world.RunUntil([this] { return !probe.Running(); }, 300);
        world.Run(1);
    }

    // One line for each failed check and nothing for a passed one, so comparing the whole text
    // also proves that nothing else failed.
    std::string Failures() const {
        std::string failures;
        for (const auto& check : probe.report.checks)
            if (!check.pass) failures += check.name + ": " + check.detail + "\n";
        return failures;
    }

    // What each run owes the scene, however it ended: the resident car is the player's again and
    // the only vehicle, its inputs are free, and the probe's director is gone.
    void ExpectSceneGivenBack() {
        EXPECT_EQ(PlayerVehicle(), &car);
        EXPECT_EQ(AllVehicles().size(), 1u);
        EXPECT_FALSE(car.Inputs()->overridePlayerInputs);
        EXPECT_FALSE(ZELK_ReplayDirector::IsActive());
        EXPECT_EQ(World::Find<ZELK_ReplayDirector>(), nullptr);
    }

    // Members are built in this order: the world has to exist before anything is created in it,
    // and the scene manager before the car.
    TestWorld world;
    SceneObject& scene = World::Create("Scene").Add<ZELK_SceneManager>().Host();
    ZELK_CarController& car = content::SceneKit::AddVehicle(World::Create("Vehicles"), content::kSedan, {}, kForward);
    ZELK_ReplayProbe& probe = World::Create("Probe").Add<ZELK_ReplayProbe>();
};

}

TEST_F(ReplayProbe, ReportsAMissingVehicleInsideItsFolder) {
    World::DestroyNow(&car.Host());
    probe.reportLabel = "../out";
    probe.RunAll();

    // No step is run in between: without a vehicle the probe finishes within the call.
    ASSERT_TRUE(probe.Finished());
    EXPECT_TRUE(Failures().starts_with("setup: ")) << Failures();
    EXPECT_FALSE(probe.report.allPass);
    // The slash of the label has become an underscore, so the report stays in this folder instead
    // of landing beside it. The folder was emptied before, so the first entry is this report.
    EXPECT_TRUE(fs::directory_iterator(Reports())->path().filename().string().ends_with("_.._out.json"));
}

// With time at a standstill nothing is recorded to rewind, and waits measured in scaled time would
// never end. The run has to come to a verdict regardless.
TEST_F(ReplayProbe, EndsWhileTimeStandsAndRefusesASecondStart) {
    Time::scale = 0;
    probe.RunRewindExperiment();
    probe.RunAll();
    EXPECT_EQ(TestWorld::Logged("the second start is ignored"), 1);
    RunToEnd();

    EXPECT_TRUE(probe.Finished());
    EXPECT_TRUE(Failures().starts_with("experiment-start: result=BufferTooShort")) << Failures();
    EXPECT_TRUE(probe.report.directorProvisionedByProbe);
    ExpectSceneGivenBack();
}

TEST_F(ReplayProbe, FailsAGateOnceWhenItsReplayStalls) {
    probe.RunRewindExperiment();
    world.RunUntil([] { return ZELK_ReplayDirector::IsActive(); });
    // Time is stopped again before every step, so a scale set by the probe itself does not last.
    while (probe.Running()) {
        Time::scale = 0;
        world.Run(1);
    }
    // The whole text is compared: a stalled gate that failed again on each step would add lines.
    EXPECT_EQ(Failures(),
              "experiment-start: timed out waiting for the rewind experiment physics step after 2.00 unscaled seconds; timeScale=0\n");
}

TEST_F(ReplayProbe, RestoresAndReportsAfterAnErrorInASection) {
    probe.RunRewindExperiment();
    world.RunUntil([this] { return !probe.report.metrics.empty(); });  // the second pass, without ESP
    Listener saboteur;
    bool thrown = false;
    ZELK_ReplayDirector::OnStateChanged.Add(saboteur, [&thrown](ZELK_ReplayDirector&) {
        // Throws on the first change of state only; later ones, such as those while the probe
        // cleans up, go through undisturbed.
        if (!std::exchange(thrown, true)) throw std::runtime_error("sabotage");
    });
    RunToEnd();

    EXPECT_TRUE(probe.Finished());
    EXPECT_EQ(Failures(), "exception: sabotage\n");
    // The error struck during the pass without ESP, so the aid has to be switched on again.
    EXPECT_TRUE(car.Stability()->ESP);
    ExpectSceneGivenBack();
    // This exception was provoked, so it is taken off the count.
    TestWorld::exceptions = 0;
}

TEST_F(ReplayProbe, FleetCutOffGivesTheResidentBack) {
    // An unknown name is logged and passed over; the next one in the list still gets its turn.
    probe.RunFleet("nothing, prototype");
    EXPECT_EQ(TestWorld::Logged("FLEET no template 'nothing'"), 1);
    world.RunUntil([] { return AllVehicles().size() == 2; });  // the vehicle's probe has spawned another player
    // The wait also ends at its limit, so the state is confirmed before the run is cut off.
    ASSERT_EQ(AllVehicles().size(), 2u);
    ASSERT_FALSE(car.ActiveAndEnabled());

    probe.SetEnabled(false);
    world.RunSeconds(1);
    ExpectSceneGivenBack();
    EXPECT_EQ(World::FindObject("ZELK_ReplayProbe_Fleet_prototype"), nullptr);
    // A fleet run that is cut off leaves no report.
    EXPECT_FALSE(fs::exists(Reports()));
}
