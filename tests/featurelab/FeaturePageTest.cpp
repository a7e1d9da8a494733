/*
 * Plays through the features page as a user would: names are pressed on screen, frames run, and
 * the tests check the visible text, the open menus and the car itself. The page is one part of the
 * dashboard's settings, and much of what is checked is who owns the screen as the player goes from
 * settings to the lab, a recording or a replay and back. Rows that cannot be used have to say why,
 * and those reasons are read from the screen or asked for by row id.
 */
#include <gtest/gtest.h>

#include "content/scenes/CrashYard.h"
#include "damage/ZELK_Damage.h"
#include "engine/ui/Control.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/ZELK_FeatureLabSelfTest.h"
#include "featurelab/ZELK_UI_FeatureControl.h"
#include "replay/ZELK_ReplayDirector.h"
#include "tests/featurelab/LabScene.h"
#include "tests/support/LayoutCheck.h"
#include "vehicle/ZELK.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;
using Means = TestUser::Means;
using Director = ZELK_ReplayDirector;

namespace {

void OpenPage(LabScene& scene) {
    scene.user.Press("Options");
    scene.user.Press("Features Page");
}

bool SettingsShown() { return LabScene::Dashboard().settings->Active(); }
bool Usable(std::string_view name) { return TestUser::Find(name)->Get<Control>()->interactable; }

}

TEST(FeaturePage, EveryDeviceOpensTheLabInAnySceneAndComesBack) {
    for (const Means means : {Means::Keys, Means::Gamepad, Means::Mouse, Means::Touch}) {
        SCOPED_TRACE(static_cast<int>(means));
        // Made before the scene, so the scene is built at this size and is gone before the screen
        // is.
        const TestScreen screen(means == Means::Touch ? TestScreen::kPhone : TestScreen::kLaptop);
        LabScene scene(means, content::kCrashYard);
        // The lab comes into being only when it is asked for.
        EXPECT_EQ(ZELK_FeatureLab::Instance(), nullptr);
        OpenPage(scene);
        EXPECT_EQ(LayoutFaults(), "");
        scene.user.Slide("Grip", 1);
        EXPECT_GT(scene.Car().AllWheelColliders()[0]->grip, 1.5f);

        scene.user.Press("Open the lab");
        // The lab takes the place of the settings, but the dashboard still counts as in a menu.
        EXPECT_TRUE(scene.Dashboard().IsMenuOpen());
        EXPECT_FALSE(SettingsShown());
        if (means == Means::Keys || means == Means::Gamepad) scene.user.Tap(means == Means::Keys ? "escape" : "buttonEast");
        else scene.user.Press("Header/Close");
        // Closing the lab takes some frames before the settings are back.
        scene.Run(20);
        EXPECT_TRUE(SettingsShown());

        scene.user.Press("CloseButton");
        EXPECT_FALSE(scene.Dashboard().IsMenuOpen());
        EXPECT_FALSE(TestUser::Find("FeaturesButton"));
        // The shortcut goes straight to the lab, without the settings, whichever device was used
        // before.
        scene.keyboard.Tap("f1");
        EXPECT_TRUE(scene.Page().IsFeatureLabOpen());
    }
}

TEST(FeaturePage, GivesTheScenesLabBackThoughItWasOpenedTwice) {
    LabScene scene;
    scene.Page().OpenFeatureLab();
    scene.Page().OpenFeatureLab();
    // The second opening must not replace the remembered owner, or the way back to the settings
    // would be lost.
    EXPECT_EQ(scene.Ui().settingsOwner, &scene.Dashboard());
    scene.Dashboard().ToggleSettings();
    EXPECT_TRUE(SettingsShown());
    EXPECT_FALSE(scene.Ui().settingsOwner);

    scene.Run(20);
    scene.user.Press("Features Page");
    scene.user.Press("Run Self Test");
    scene.RunUntil([] { return TestPlayer::Reads("Report saved"); }, 30);
    EXPECT_NE(TestPlayer::Find<ZELK_FeatureLabSelfTest>().LastReportPath(), "");
}

TEST(FeaturePage, RepairsACarThatBurntOut) {
    LabScene scene(Means::Mouse, content::kCrashYard);
    scene.Car().Damage()->zoneHealth = {};
    // The health was written directly, so the damage module has to be told.
    scene.Car().Damage()->MarkDamaged();
    scene.RunSeconds(40);
    // The engine has to be dead by now; otherwise the repair below would prove nothing.
    ASSERT_FALSE(scene.Car().Engine()->engineRunning);
    OpenPage(scene);
    scene.Car().Damage()->SetEnabled(false);
    scene.user.Press("Repair");
    // With damage off, the press only brings up this message, and the car stays as it is.
    EXPECT_TRUE(TestPlayer::Reads("Switch Collision Damage on first."));
    scene.Car().Damage()->SetEnabled(true);
    scene.user.Press("Repair");
    scene.RunSeconds(3);
    EXPECT_TRUE(scene.Car().Engine()->engineRunning);
}

TEST(FeaturePage, RecorderRowsSayWhatStandsInTheirWay) {
    LabScene scene;
    const ZELK_UI_FeatureSettings& page = scene.Page();
    OpenPage(scene);
    EXPECT_TRUE(TestPlayer::Reads("Record a drive before playing the last clip."));
    EXPECT_TRUE(TestPlayer::Reads("The vehicle Recorder is idle."));
    EXPECT_EQ(LayoutFaults(), "");
    scene.user.Press("Record");
    // Recording closes the settings so that the player can drive, and playing the drive again does
    // the same.
    EXPECT_FALSE(SettingsShown());

    scene.RunSeconds(3);
    OpenPage(scene);
    EXPECT_TRUE(TestPlayer::Reads("Stop the vehicle Recorder before starting instant replay."));
    scene.user.Press("Stop");
    scene.user.Press("Drive it again");
    EXPECT_FALSE(SettingsShown());
    EXPECT_EQ(page.BlockReason("recorder-record"), "Stop playback before recording a new drive.");
    // Ends the playback and starts a recording, to see the opposite block.
    ZELK::StopRecordReplay(&scene.Car());
    ZELK::StartStopRecord(&scene.Car());
    EXPECT_EQ(page.BlockReason("recorder-replay"), "Stop and save the recording before playing it.");

    const auto toldOnce = [](std::string_view words) {
        const std::string screen = TestPlayer::Screen();
        // First and last match must be the same one. The check against npos comes first because a
        // missing text would otherwise compare equal to itself.
        return screen.find(words) != std::string::npos && screen.find(words) == screen.rfind(words);
    };
    scene.user.Press("Vehicle_2");
    OpenPage(scene);
    // A reason that holds for the whole group of rows is shown once, not repeated in each row.
    EXPECT_TRUE(toldOnce(page.NoRecorder));
    ZELK::DeRegisterPlayerVehicle();
    scene.Run(10);
    EXPECT_TRUE(toldOnce(page.NoRecorderVehicle));
    EXPECT_TRUE(TestPlayer::Reads("Spawn a vehicle to use this control."));
    EXPECT_FALSE(Usable("Refuel"));
}

TEST(FeaturePage, SwitchesInstantReplayWithOneDirectorAndStartsIt) {
    LabScene scene(Means::Mouse, content::kCrashYard);
    // Without a director in the scene, the page has to offer to switch the replay on, and must not
    // report a missing module.
    World::DestroyNow(&Director::Current()->Host());
    OpenPage(scene);
    EXPECT_TRUE(TestPlayer::Reads("Enable Instant Replay, then drive"));
    EXPECT_FALSE(TestPlayer::Reads("required module"));

    scene.user.Press("Keep Replay");
    // Kept to compare with later: switching off leaves no current director, and switching on again
    // must bring this one back, not make a second.
    const Director* const made = Director::Current();
    ASSERT_TRUE(made);
    EXPECT_FALSE(Usable("Watch"));
    scene.user.Press("Keep Replay");
    EXPECT_EQ(Director::Current(), nullptr);
    scene.user.Press("CloseButton");
    scene.user.Press("Instant Replay");
    EXPECT_TRUE(TestPlayer::Reads("The replay is off."));
    // Trying to watch while the replay is off is an ordinary case and must not log anything.
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
    OpenPage(scene);
    scene.user.Press("Keep Replay");
    EXPECT_EQ(Director::Current(), made);

    scene.user.Press("Open Paused");
    EXPECT_FALSE(made->openAtCurrentMoment);
    scene.RunSeconds(2);
    EXPECT_TRUE(TestPlayer::Reads("Recorded history  "));
    scene.user.Press("Watch");
    EXPECT_TRUE(Director::IsActive());
    EXPECT_FALSE(SettingsShown());
    // While a replay has the screen, the rows that change the car are blocked.
    EXPECT_EQ(scene.Page().BlockReason("abs"), "Return to driving to change this setting.");
}
