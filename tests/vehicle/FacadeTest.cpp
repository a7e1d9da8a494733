// What host code reaches through the static class, and what it is told when something is missing.
#include <gtest/gtest.h>

#include <functional>

#include "camera/ZELK_Camera.h"
#include "damage/ZELK_Damage.h"
#include "engine/core/World.h"
#include "replay/clip/ZELK_ReplayClip.h"
#include "tests/support/SmallCar.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/settings/ZELK_RuntimeSettings.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

// Runs every call that lacks something and compares the whole log with a single message, so a
// second message fails as much as a missing one.
TEST(Facade, SaysOnceWhatIsMissing) {
    TestWorld world;
    SceneObject& object = World::Create("Box");
    // A controller alone, without any of the parts that the calls look for.
    ZELK_CarController& bare = object.Add<ZELK_CarController>();
    // A complete small car that only lacks a recorder. The new name shows that the message names
    // the car in question.
    ZELK_CarController& unequipped = World::Instantiate(SmallCar::Plan());
    unequipped.Host().name = "Van";
    // The replay calls share this ending; each puts its own name before it.
    constexpr const char* kDirector =
        ": no ZELK_ReplayDirector in the scene. Add one via Tools > Quorvan Games > Tavrill 2 > Add to Scene > Replay Director.";

    // Calls that return something check it within the lambda, so the loop needs to look only at
    // the log.
    const struct {
        std::function<void()> call;
        std::string warning;
    } cases[] = {
        {[] { ZELK::SpawnKWEP(nullptr, {}, {}, true, true, true); }, "ZELK: vehiclePrefab is null! Cannot spawn."},
        {[] { ZELK::RegisterPlayerVehicle(nullptr, true); }, "ZELK.RegisterPlayerVehicle skipped: target vehicle is null."},
        {[] { ZELK::Transport(nullptr, {}, {}); }, "ZELK.Transport skipped: target vehicle is null."},
        {[&] { ZELK::SetAutomaticGear(&bare, true); }, "ZELK.SetAutomaticGear skipped: no Gearbox on 'Box'."},
        {[&] { ZELK::SetCruiseControl(&bare, true, 90); }, "ZELK.SetCruiseControl skipped: no Inputs on 'Box'."},
        {[&] { ZELK::StartStopRecord(&bare); }, "ZELK.StartStopRecord skipped: no OtherAddonsManager on 'Box'."},
        {[&] { ZELK::StartStopReplay(&unequipped); }, "ZELK.StartStopReplay skipped: no Recorder on 'Van'."},
        {[&] { ZELK::Repair(&bare); }, "ZELK.Repair skipped: no Damage on 'Box'."},
        {[] { EXPECT_EQ(ZELK::StartReplay(), ZELK_ReplayStartResult::NoDirector); }, std::string("ZELK.StartReplay") + kDirector},
        {[] { EXPECT_FALSE(ZELK::SaveReplayClip("Jump")); }, std::string("ZELK.SaveReplayClip") + kDirector},
        {[] { EXPECT_EQ(ZELK::PlayReplayClip({}), ZELK_ReplayStartResult::NoDirector); }, std::string("ZELK.PlayReplayClip") + kDirector},
        {[] { ZELK::SetBehavior(""); }, "Behavior preset '' not found."},
    };
    for (const auto& [call, warning] : cases) {
        // Also drops what building the cars or an earlier case has logged.
        TestWorld::log.clear();
        call();
        EXPECT_EQ(TestWorld::log, std::vector<std::string>{warning});
    }

    // These have nothing to say.
    TestWorld::log.clear();
    // There is neither a director nor a player's vehicle here, yet stopping, asking and tidying up
    // are no mistakes and stay silent.
    ZELK::StopReplay();
    EXPECT_FALSE(ZELK::ResumeFromReplay() || ZELK::CanResumeReplay() || ZELK::IsReplayActive());
    // What has no damage part has nothing to repair and so counts as repaired.
    EXPECT_TRUE(ZELK::IsRepaired(nullptr) && ZELK::IsRepaired(&bare));
    ZELK::CancelCrashCam();
    ZELK::CleanSkidmarks(99);
    EXPECT_TRUE(TestWorld::log.empty());
}

TEST(Facade, SpawnsVehiclesForThePlayerAndForOthers) {
    TestWorld world;
    ZELK_CarController& plan = SmallCar::Plan();
    ZELK_SceneManager& scene = ZELK_SceneManager::Instance();
    EXPECT_FALSE(ZELK::TriggerCrashCam());  // nobody is there

    // One car with all three flags on and one with all off, so a flag that is ignored shows on one
    // of them.
    ZELK_CarController* const mine = ZELK::SpawnKWEP(&plan, {0, 0.2f, 0}, {}, true, true, true);
    ZELK_CarController* const parked = ZELK::SpawnKWEP(&plan, {5, 0.2f, 0}, {}, false, false, false);
    world.Run(3);
    EXPECT_EQ(scene.activePlayerVehicle, mine);
    EXPECT_TRUE(mine->canControl && mine->engineRunning);
    EXPECT_FALSE(parked->canControl || parked->engineRunning);

    // Takes the place of the first car as the player's, and starts an engine that was off until
    // now.
    ZELK::RegisterPlayerVehicle(parked, true, true);
    ZELK::SetAutomaticGear(parked, false);
    ZELK::SetCruiseControl(parked, true, 70);
    // Names no car and so moves the player's: the parked one goes from x = 5 to 50.
    ZELK::Transport({50, 0.2f, 0}, {});
    world.Run(1);
    EXPECT_EQ(scene.activePlayerVehicle, parked);
    EXPECT_TRUE(parked->canControl && parked->engineRunning);
    EXPECT_EQ(parked->Gearbox()->transmissionType, ZELK_Gearbox::TransmissionType::Manual);
    EXPECT_EQ(parked->Inputs()->cruiseTargetSpeed, 70);
    EXPECT_NEAR(parked->Host().Position().x, 50, 0.01f);

    auto& damage = parked->Host().AddChild("Damage").Add<ZELK_Damage>();
    // Gives the repair something to do; the call without a car has to find this part below the
    // player's.
    damage.repaired = false;
    ZELK::Repair();
    EXPECT_TRUE(damage.repairNow);
    // Repair only leaves a request. No frame has run since, so the car still counts as damaged.
    EXPECT_FALSE(ZELK::IsRepaired(parked));

    ZELK::DeRegisterPlayerVehicle();
    EXPECT_EQ(scene.activePlayerVehicle, nullptr);
    // The car stays in the world but no longer obeys the player.
    EXPECT_FALSE(parked->canControl);
}

TEST(Facade, SelectsBehavioursByName) {
    TestWorld world;
    ZELK_Settings& settings = ZELK_RuntimeSettings::ZELKSettingsInstance();
    settings.behaviorTypes = {{.behaviorName = "Race"}, {.behaviorName = "Drift"}};
    int changes = 0;
    ZELK_Events::OnBehaviorChanged.Add(ZELK_SceneManager::Instance(), [&] { ++changes; });
    // Written in the wrong case on purpose: names are matched without regard to it.
    ZELK::SetBehavior("dRIFT");
    // Compares addresses: the selection is the entry in the settings itself, not a copy.
    EXPECT_EQ(settings.SelectedBehaviorType(), &settings.behaviorTypes[1]);
    ZELK::ClearBehavior();
    EXPECT_EQ(settings.SelectedBehaviorType(), nullptr);
    // One for the selection and one for clearing it.
    EXPECT_EQ(changes, 2);
    EXPECT_EQ(ZELK::GetBehaviorByName("Calm"), nullptr);
}
