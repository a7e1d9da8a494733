/*
 * Plays a person in front of the lab's scene, who presses, slides and types on controls found by
 * name, and then checks the panel, the toast and the car. A press goes through the row to its
 * entry's callback and from there to a component of the vehicle, so most tests look at both ends
 * of that path. LabScene supplies the loaded scene, one user for the pointer and one for the keys.
 * The panel can be docked beside the dashboard or owned by the dashboard's feature page, and
 * several tests go through both. Settings and screen values are global, so tests that change them
 * set them before the scene or put them back.
 */
#include <gtest/gtest.h>

#include "damage/ZELK_Damage.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/physics/RigidBody.h"
#include "engine/ui/Button.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/Element.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/TextField.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/panel/ZELK_FeatureLabVehicleSelector.h"
#include "tests/featurelab/LabScene.h"
#include "tests/support/LayoutCheck.h"
#include "ui/customization/ZELK_Customizer.h"
#include "vehicle/ZELK.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using namespace engine;
using Means = TestUser::Means;
using Context = ZELK_FeatureLabEntry::Context;

namespace {

// The id has to exist, as the found position is used unchecked; a wrong kind throws std::bad_cast.
// The projection may name a member of the entry although the list holds pointers, because
// std::invoke follows them.
template <class Kind>
Kind& Entry(std::string_view id) {
    return dynamic_cast<Kind&>(**std::ranges::find(ZELK_FeatureLab::Instance()->Entries(), id, &ZELK_FeatureLabEntry::id));
}

float Alpha(const SceneObject& object) { return object.Get<FadeGroup>()->alpha; }

// The press puts the focus into the field, so that the typed words go there and not to the driving
// keys.
void Search(LabScene& lab, const std::string& words) {
    lab.user.Press("Search");
    Input::AddDevice("Keyboard").Type(words);
    lab.Run(2);
}

// Without the lengths in millimetres: on a phone the lab is finer than the other panels.
std::string CutOrOverlapping() {
    // The value is global, so it is put back before the faults are returned and later checks see
    // the real screen again.
    const float dpi = std::exchange(Screen::dpi, 0);
    const std::string faults = LayoutFaults();
    Screen::dpi = dpi;
    return faults;
}

class LabWalk : public testing::TestWithParam<Means> {};

}

TEST_P(LabWalk, OpensSearchesChangesEachKindResetsSwapsAndCloses) {
    // Must come before the scene, whose constructor reads whether the screen is mobile.
    const TestScreen screen(GetParam() == Means::Touch ? TestScreen::kPhone : TestScreen::kLaptop);
    LabScene lab(GetParam());
    TestUser& user = lab.user;
    ZELK_Stability& aids = *lab.Car().Stability();
    const bool phone = Screen::mobile;  // there the lab starts closed, and opens over the whole screen
    // A laptop starts with the panel open. Closing it lets both kinds of user begin from the same
    // hidden panel.
    if (!phone) user.Press("Header/Close");
    EXPECT_EQ(Alpha(lab.Part("Panel")), 0);
    user.Press("FeaturesButton");

    const std::string all = lab.Words(lab.Part("Panel/Count"));
    // Capitals and outer spaces are deliberate: the search has to find the "abs" row regardless of
    // them.
    Search(lab, " AbS ");
    EXPECT_NE(lab.Words(lab.Part("Panel/Count")), all);
    user.Press("Row_abs/Head/Ctrl/Toggle");
    EXPECT_FALSE(aids.ABS);
    // Pressing the head opens the card, and the row's reset button is inside it.
    user.Press("Row_abs/Head");
    user.Press("Row_abs/Card/Reset");
    EXPECT_TRUE(aids.ABS);
    EXPECT_EQ(lab.Toast(), "ABS reset");
    const float strength = aids.ABSIntensity;
    user.Slide("Row_abs-intensity/Head/Ctrl/Slider", 0.25f);
    EXPECT_NEAR(aids.ABSIntensity, 0.25f, 0.01f);

    user.Press("Search/Clear");
    EXPECT_EQ(lab.Words(lab.Part("Panel/Count")), all);
    const std::string mode = lab.Words(lab.Row("esp-mode/Head/Ctrl/EnumValue"));
    user.Press("Row_esp-mode/Head/Ctrl/Prev");
    EXPECT_NE(lab.Words(lab.Row("esp-mode/Head/Ctrl/EnumValue")), mode);

    user.Press("Cat_Systems");
    // The card opened during the search must not stay open when another category is chosen.
    EXPECT_FALSE(lab.Row("abs/Card").Active());
    user.Press("Row_recorder-record/Head/Ctrl/Run");
    EXPECT_EQ(lab.Toast(), "Record Drive — done");
    EXPECT_EQ(lab.Words(lab.Row("recorder-mode/Head/Ctrl/Value")), "Record");

    // Systems is the open category, so the strength set to 0.25 above stays; only the full reset
    // that follows brings it back.
    user.Press("ResetCategory");
    EXPECT_NEAR(aids.ABSIntensity, 0.25f, 0.01f);
    user.Press("ResetAll");
    EXPECT_EQ(aids.ABSIntensity, strength);

    // A phone needs two steps, first out of the lab and then out of the dashboard's page that
    // opened it.
    const auto leave = [&] {
        user.Press("Header/Close");
        if (phone) user.Press("CloseButton");
        EXPECT_FALSE(lab.Ui().IsPanelVisible());
    };
    // The open lab covers the vehicle bar on a phone, so it has to be left before another car can
    // be chosen there.
    if (phone) leave();
    user.Press("Vehicle_2");
    EXPECT_EQ(lab.Toast(), "Coupe spawned");
    if (phone) user.Press("FeaturesButton");
    EXPECT_LT(Alpha(lab.Row("recorder-record")), 1);
    leave();
    // The message is built only if the check fails, so front() is not reached with an empty log.
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}
INSTANTIATE_TEST_SUITE_P(LabPanel, LabWalk, testing::Values(Means::Mouse, Means::Touch), [](const auto& row) { return ToText(row.param); });

TEST(LabPanel, TypingNeverDrivesButOneDrivesBesideThePanel) {
    LabScene lab;
    Search(lab, "w");
    // Held from here to the end. The key must not move the car while the search field has the
    // focus, and must drive it as soon as the panel is hidden.
    lab.keyboard.Hold("w", true);
    lab.RunSeconds(1);
    EXPECT_LT(lab.Car().speed, 0.5f);

    lab.Ui().SetPanelVisible(false);
    // Hiding the panel has to take the focus out of its field, or the keys would stay blocked.
    EXPECT_FALSE(CanvasInput::Typing());
    lab.keyboard.Tap("f1");
    lab.RunSeconds(2);
    EXPECT_TRUE(lab.Ui().IsPanelVisible());
    EXPECT_GT(lab.Car().speed, 15);
}

TEST(LabPanel, MakesWayForThePhotoModeAndTheReplayThatItStartsAndComesBack) {
    LabScene lab;
    lab.user.Press("Cat_Systems");
    // The docked round comes first, since the owned one begins by opening the dashboard's page and
    // leaves it open.
    for (const bool owned : {false, true}) {
        if (owned) lab.Page().OpenFeatureLab();
        for (const std::string id : {"photo-enter", "replay-start"}) {
            SCOPED_TRACE(id + (owned ? ", owned" : ", docked"));
            lab.RunSeconds(2);
            lab.user.Press("Row_" + id + "/Head/Ctrl/Run");
            EXPECT_EQ(Alpha(lab.Part("Panel")), 0);
            EXPECT_FALSE(TestUser::Find("Vehicle_0"));
            // The same key ends the photo mode and the replay, and the panel then has to return by
            // itself in the form it had before.
            lab.keyboard.Tap("escape");
            lab.Run(20);
            EXPECT_EQ(Alpha(lab.Part("Panel")), 1);
            EXPECT_EQ(lab.Page().IsFeatureLabOpen(), owned);
            // The dashboard's own buttons can be found only while the lab is docked; the open page
            // replaces them.
            EXPECT_EQ(TestUser::Find("Options") == nullptr, owned);
        }
    }
    // The last round left the lab owned, so closing takes both buttons before the dashboard shows
    // its options again.
    lab.user.Press("Header/Close");
    lab.user.Press("CloseButton");
    EXPECT_TRUE(TestUser::Find("Options"));
}

TEST(LabPanel, CutsNoTextAndOverlapsNothingOnAnyScreen) {
    for (const TestScreen::Size& size : TestScreen::kLandscape) {
        const TestScreen screen(size);
        LabScene lab;
        // Has to follow the scene's constructor, which switches the controller on for a mobile
        // screen.
        if (Screen::mobile) ZELK_Services::ZELKSettings().mobileControllerEnabled = false;  // the docked panel covers the steering
        for (const bool owned : {false, true}) {
            if (owned) lab.Page().OpenFeatureLab();
            for (const char* category : ZELK_FeatureLabUI::CategoryLabels) {
                lab.Part(std::string("Panel/Rail/Viewport/Content/Cat_") + category).Get<Button>()->Click();
                // Opens all cards at once, so that texts which are usually folded away are laid
                // out and checked too.
                for (const auto& entry : ZELK_FeatureLab::Instance()->Entries()) lab.Row(entry->id + "/Card").SetActive(true);
                lab.Run(2);
                EXPECT_EQ(CutOrOverlapping(), "") << size.name << (owned ? ", owned: " : ", docked: ") << category;
            }
        }
        // Measured after both rounds, so this is the size of the owned panel; a mobile screen gets
        // the same width of 1120 but a height of 576 instead of 740.
        const Vector2 expected = Screen::mobile ? Vector2(1120, 576) : Vector2(1120, 740);
        EXPECT_LT(glm::distance(lab.Part("Panel").Get<Element>()->Size(), expected), 0.01f);
    }
}

TEST(LabPanel, SaysWhyAnActionIsRefused) {
    LabScene lab;
    // Compares only the end of the toast, which begins with the action's title, so the test does
    // not depend on that title.
    const auto refuses = [&](const char* id, const char* reason) {
        lab.user.Press(std::string("Row_") + id + "/Head/Ctrl/Run");
        EXPECT_TRUE(lab.Toast().ends_with(std::string(" failed: ") + reason)) << lab.Toast();
    };
    lab.user.Press("Cat_Systems");
    refuses("recorder-replay", "Record a drive first.");
    lab.user.Press("Cat_Camera");
    // The first press has to succeed, because the refusal after it rests on the cinematic still
    // playing.
    lab.user.Press("Row_cam-crashcam-trigger/Head/Ctrl/Run");
    EXPECT_EQ(lab.Toast(), "Test Crash Cinematic — done");
    refuses("cam-crashcam-trigger", "It is playing.");
    // Ends the cinematic before the car is pushed, so that the next refusal comes from the speed
    // alone.
    ZELK::CancelCrashCam();
    lab.Car().Rigid()->SetVelocity(lab.Car().Host().Forward() * 20.0f);
    lab.Run(2);
    lab.user.Press("Cat_Drivetrain");
    refuses("drivetrain-shift-reverse-action", "Slow down first.");
}

TEST(LabPanel, LeavesTheNextSceneWithWhatTheSettingsSay) {
    LabScene lab;
    // Returns copies, so a snapshot does not change along with the settings and can be compared
    // later.
    const auto settings = [] {
        return std::tuple{ZELK_Services::ZELKSettings().mobileControllerEnabled, ZELK_Services::ZELKSettings().mobileController,
                          ZELK_Services::ZELKSettings().behaviorSelectedIndex};
    };
    auto expected = settings();
    lab.user.Press("Cat_Systems");
    lab.user.Press("Row_mobile-enabled/Head/Ctrl/Toggle");
    lab.user.Press("Row_mobile-scheme/Head/Ctrl/Next");
    lab.user.Press("Cat_Physics & Aero");
    lab.user.Press("Row_phys-behavior-preset/Head/Ctrl/Next");
    EXPECT_NE(settings(), expected);

    lab.user.Press("Options");
    lab.user.Press("Controls Page");
    // The assignment does two things: it notes the chosen scheme as expected and passes the same
    // value on as the index to choose. A choice on the options page is the player's own and must
    // survive the change of scene, while what the lab's rows changed must be undone.
    lab.user.Choose("Steering", static_cast<int>(std::get<1>(expected) = ZELK_MobileController::Joystick));
    for (const auto load = Scenes::Load("CrashYard"); !load->done;) lab.Run(1);
    lab.Run(2);
    EXPECT_EQ(settings(), expected);
    // The settings outlive this test, so the scheme is put back for those that follow.
    ZELK_Services::ZELKSettings().mobileController = ZELK_MobileController::TouchScreen;
}

TEST(LabPanel, ARowSaysWhatIsWrongAndTheOthersWork) {
    LabScene lab;
    // A getter that throws shows up in the row's card without a press, while the setter below
    // fails only when its toggle is used.
    Entry<ZELK_FeatureLabToggle>("esp").get = [](Context) -> bool { throw std::runtime_error("stuck"); };
    Entry<ZELK_FeatureLabToggle>("tcs").set = [](Context, bool) { throw std::runtime_error("jammed"); };
    lab.user.Press("Row_tcs/Head/Ctrl/Toggle");
    EXPECT_EQ(lab.Toast(), "binding error: jammed");
    EXPECT_EQ(lab.Words(lab.Row("esp/Card/Reason")), "binding error: stuck");
    lab.user.Press("Row_abs/Head/Ctrl/Toggle");
    EXPECT_FALSE(lab.Car().Stability()->ABS);

    // Takes away the component behind the "abs" row. After a short wait for the panel to refresh,
    // the row has to give its reason and refuse presses instead of reaching for what is gone.
    World::DestroyNow(lab.Car().Stability());
    lab.RunSeconds(0.2f);
    EXPECT_EQ(lab.Words(lab.Row("abs/Card/Reason")), Entry<ZELK_FeatureLabEntry>("abs").availabilityReason);
    EXPECT_FALSE(lab.Row("abs/Head/Ctrl/Toggle").Get<Control>()->CanInteract());

    lab.Car().Damage()->SetEnabled(false);
    lab.user.Press("Cat_Damage");
    lab.user.Press("Row_damage-repair/Head/Ctrl/Run");
    // The button can still be pressed while damage is off, and the toast then tells what to do
    // first.
    EXPECT_EQ(lab.Toast(), "Repair Vehicle failed: Switch Collision Damage on first.");
    // The row itself holds only a hint here; the text to read is in the card.
    EXPECT_EQ(lab.Words(lab.Row("world-stations/Head/Ctrl/Value")), "Click to read >");
    EXPECT_TRUE(lab.Row("world-stations/Card/ReadoutValue").Active());

    // There is no car from here until the next one is chosen, so lab.Car() must not be used in
    // between.
    World::DestroyNow(&lab.Car().Host());
    lab.RunSeconds(3);
    EXPECT_EQ(Alpha(lab.Part("Panel/EmptyState")), 1);
    EXPECT_EQ(Alpha(lab.Part("Toast")), 0);
    lab.user.Press("Vehicle_1");
    EXPECT_EQ(Alpha(lab.Part("Panel/EmptyState")), 0);
    // With no old car to take a place from, the new one has to appear within 1 of the spawn
    // anchor.
    EXPECT_LT(glm::distance(lab.Car().Host().Position(), ZELK_FeatureLab::Instance()->spawnAnchor->Position()), 1);
}

TEST(LabPanel, ASecondLabBuildsNothing) {
    LabScene lab;
    SceneObject& second = lab.Dashboard().Host().AddChild("Second");
    second.Add<ZELK_FeatureLab>();
    auto& ui = second.Add<ZELK_FeatureLabUI>();
    // Called by hand to make the second panel build itself at once if it were going to.
    ui.OnStart();
    EXPECT_TRUE(second.Children().empty());
}

TEST(LabBar, SwapsThroughAllVehiclesAtFullSpeed) {
    LabScene lab;
    auto& selector = TestPlayer::Find<ZELK_FeatureLabVehicleSelector>();
    lab.keyboard.Hold("w", true);
    lab.RunUntil([&] { return lab.Car().speed > 80; });
    // Visits each of the six vehicles once and ends on 0, which the last check of this test relies
    // on.
    for (const int index : {4, 2, 1, 3, 5, 0}) {
        SCOPED_TRACE(selector.DisplayName(index));
        // Both are taken before the swap: the reference must turn false when the old car is
        // destroyed, and the velocity is a copy that outlives it.
        const Ref<ZELK_CarController> old = &lab.Car();
        const Vector3 velocity = old->Rigid()->Velocity();
        selector.Spawn(index);
        lab.RunSeconds(1);
        EXPECT_FALSE(old);
        // Measures the new speed along the old direction, so a car that is fast but turned aside
        // fails. With an old speed of 23, values from 20 to 26 pass.
        EXPECT_NEAR(glm::dot(lab.Car().Rigid()->Velocity(), glm::normalize(velocity)), glm::length(velocity), 3);
        EXPECT_GT(lab.Car().Host().Up().y, 0.99f);
        EXPECT_EQ(lab.Car().Damage()->GetOverallDamageRatio(), 0);
        EXPECT_FALSE(lab.Car().Customizer()->autoSave);
        EXPECT_TRUE(ZELK_FeatureLab::Instance()->HasDefaultFor("abs"));
    }

    selector.vehiclePrefabs[1] = nullptr;
    // An index below the range, one whose prefab was just removed and one past the end: all three
    // must leave the selection as it is.
    for (const int index : {-1, 1, 6}) selector.Spawn(index);
    EXPECT_EQ(selector.SelectedIndex(), 0);
}

TEST(LabScene, HasATrailerToHitchAndTakesItsSlowMotionAlong) {
    LabScene lab;
    const auto& ctx = ZELK_FeatureLab::Instance()->Context();
    lab.user.Press("Vehicle_3");
    Entry<ZELK_FeatureLabAction>("teleport-trailer").invoke(ctx);
    lab.RunSeconds(1);
    lab.keyboard.Hold("s", true);
    // RunUntil gives the seconds it took and stops at 10, so less than 9 means that the car really
    // backed onto the trailer and the wait did not just run out.
    EXPECT_LT(lab.RunUntil([&] { return Entry<ZELK_FeatureLabAction>("trailer-detach").IsAvailable(ctx); }, 10), 9);
    lab.keyboard.Hold("s", false);
    lab.user.Press("Vehicle_0");
    lab.RunSeconds(2);
    // The swap must leave the trailer nearly at rest rather than fling it away from its vanished
    // car.
    EXPECT_LT(glm::length(World::Find<ZELK_TrailerController>()->Host().Get<RigidBody>()->Velocity()), 5);

    Entry<ZELK_FeatureLabSlider>("time-scale").set(ctx, 0.2f);
    lab.user.Press("Options");
    // Restarting loads the scene anew, and the slow motion set just above must not survive that.
    lab.user.Press("RestartButton");
    EXPECT_EQ(Time::scale, 1);
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}
