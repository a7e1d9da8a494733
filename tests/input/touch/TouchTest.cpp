/*
 * Drives the touch controls on a pretend phone and edits their layout. The fixture builds a canvas
 * with pedals, joystick, wheel and the layout editor; tests then write finger positions and
 * presses to a touchscreen device, run frames, and read either the driving values from
 * player.manager.inputs or the places of the controls. Layouts are kept apart for the lying and
 * the upright phone, so several tests turn it between their checks. Screen size and preferences
 * are shared between tests, which is why the constructor starts them afresh.
 */
#include <gtest/gtest.h>

#include <string>

#include "engine/core/Files.h"
#include "engine/core/Preferences.h"
#include "engine/core/Screen.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/ui/Element.h"
#include "engine/ui/Image.h"
#include "input/touch/ZELK_MobileInputs.h"
#include "input/touch/ZELK_UIController.h"
#include "input/touch/ZELK_UI_Joystick.h"
#include "input/touch/ZELK_UI_MobileLayoutManager.h"
#include "input/touch/ZELK_UI_MobileSafeArea.h"
#include "input/touch/ZELK_UI_SteeringWheelController.h"
#include "tests/input/Player.h"
#include "vehicle/settings/ZELK_RuntimeSettings.h"
#include "vehicle/settings/ZELK_Settings.h"

using engine::Element;
using engine::SceneObject;
using engine::Vector2;
using MobileController = ZELK_Settings::MobileController;

namespace {

constexpr float kButton = 100;  // units, the size of each control

// A phone of 1000 x 500 pixels with pedals on the right, steering on the left.
class Phone : public testing::Test {
protected:
    Phone() {
        for (const char* key : {"ZELK_MobileLayout_Upright_Version", "ZELK_MobileLayout_Shapes"}) engine::Preferences::Remove(key);
        engine::Screen::width = 1000;
        engine::Screen::height = 500;
        ZELK_RuntimeSettings::ZELKSettingsInstance().mobileControllerEnabled = true;

        SceneObject& canvas = engine::World::Create("Canvas");
        // The canvas stays inactive until the controls and the editor have their references, and
        // is switched on as the last step before saved layouts are cleared.
        canvas.SetActive(false);
        canvas.Add<engine::Canvas>();
        canvas.Add<engine::CanvasInput>();
        controls = &canvas.AddChild("Touch Controls");
        controls->Add<Element>().Fill();

        touch = &canvas.Add<ZELK_MobileInputs>();
        touch->mobileCanvas = controls;
        // With 100 units a side the throttle spans x from 850 to 950 and the brake from 730 to
        // 830. The tests below rely on the gap and on (600, 300) lying on no control.
        touch->throttle = &Place<ZELK_UIController>("throttle", {900, 100});
        touch->brake = &Place<ZELK_UIController>("brake", {780, 100});
        touch->left = &Place<ZELK_UIController>("left", {100, 100});
        touch->right = &Place<ZELK_UIController>("right", {220, 100});
        touch->joystick = &Place<ZELK_UI_Joystick>("joystick", {100, 300});
        touch->joystick->backgroundSprite = touch->joystick->Host().Get<Element>();
        touch->steeringWheel = &Place<ZELK_UI_SteeringWheelController>("wheel", {300, 300});

        editor = &canvas.Add<ZELK_UI_MobileLayoutManager>();
        editor->controlsContainer = controls->Get<Element>();
        canvas.SetActive(true);
        editor->ClearSaved();
    }

    template <class Control>
    Control& Place(const char* name, Vector2 center) {
        SceneObject& object = controls->AddChild(name);
        Element& element = object.Add<Element>();
        element.anchorMin = element.anchorMax = {0, 0};
        element.position = center;
        element.sizeDelta = Vector2(kButton);
        object.Add<engine::Image>();
        return object.Add<Control>();
    }

    void Use(MobileController kind) {
        ZELK_RuntimeSettings::ZELKSettingsInstance().mobileController = kind;
        player.app.RunFrame();
    }
    void Touch(int finger, Vector2 position) {
        // The position goes first, so that the press happens at the new place and not where this
        // finger was last.
        screen.Set("finger" + std::to_string(finger) + "/position", position);
        screen.Set("finger" + std::to_string(finger) + "/press", 1);
    }
    void Lift(int finger) { screen.Set("finger" + std::to_string(finger) + "/press", 0); }
    void Wait(float seconds) {
        for (const double end = engine::Time::Now() + seconds; engine::Time::Now() < end;) player.app.RunFrame();
    }
    static Vector2 Middle() { return Vector2(engine::Screen::width, engine::Screen::height) / 2.0f; }
    // LocalPosition counts from the middle of the screen, while the tests count from the lower
    // left corner. On the lying phone (780, 100) is (280, -150) to the editor.
    Vector2 PlaceOf(const char* name) { return controls->FindChild(name)->Get<Element>()->LocalPosition() + Middle(); }
    void Move(const char* name, Vector2 place) {
        Element& control = *controls->FindChild(name)->Get<Element>();
        editor->DragTo(control, place - Middle());
        editor->CommitDrag(control);
    }
    void Turn() {
        std::swap(engine::Screen::width, engine::Screen::height);
        player.app.RunFrame();
    }

    Player player;
    engine::InputDevice& screen = engine::Input::AddDevice("Touchscreen");
    SceneObject* controls = nullptr;
    ZELK_MobileInputs* touch = nullptr;
    ZELK_UI_MobileLayoutManager* editor = nullptr;
};

}

TEST_F(Phone, SeveralFingersDriveAtOnce) {
    const engine::Shared<ZELK_Inputs>& inputs = player.manager.inputs;
    Touch(0, {900, 100});
    Touch(1, {220, 100});
    Wait(0.1f);
    EXPECT_GT(inputs->throttleInput, 0.3f);  // the pedal sinks
    EXPECT_LT(inputs->throttleInput, 0.7f);
    // The value climbs over time and is full after 0.3 s at the latest, which is why the later
    // waits of 0.3 s can be followed by exact comparisons.
    Wait(0.2f);
    EXPECT_EQ(inputs->throttleInput, 1);
    EXPECT_EQ(inputs->steerInput, 1);

    Touch(2, {100, 100});                               // left and right together
    screen.Set("finger0/position", Vector2(600, 300));  // a thumb that slides off keeps its pedal
    Wait(0.3f);
    EXPECT_EQ(inputs->steerInput, 0);
    EXPECT_EQ(inputs->throttleInput, 1);

    Lift(0);
    Lift(1);
    Wait(0.3f);
    EXPECT_EQ(inputs->throttleInput, 0);
    EXPECT_EQ(inputs->steerInput, -1);
}

TEST_F(Phone, AThumbThatRollsOntoTheBrakeLetsGoOfTheThrottle) {
    const engine::Shared<ZELK_Inputs>& inputs = player.manager.inputs;
    const auto expect = [&](float throttle, float brake, const char* when) {
        Wait(0.3f);
        EXPECT_EQ(inputs->throttleInput, throttle) << when;
        EXPECT_EQ(inputs->brakeInput, brake) << when;
    };
    Touch(0, {900, 100});
    expect(1, 0, "pressed");
    screen.Set("finger0/position", Vector2(780, 100));
    expect(0, 1, "rolled over");
    // (790, 110) is on the brake too. Lifting this finger must not release a pedal that the first
    // one still holds.
    Touch(1, {790, 110});
    Wait(0.1f);
    Lift(1);
    expect(0, 1, "another finger has tapped it");
    screen.Set("finger0/position", Vector2(600, 300));
    expect(0, 1, "slid off");
    screen.Set("finger0/position", Vector2(900, 100));
    expect(1, 0, "rolled back");
    Lift(0);
    expect(0, 0, "lifted");
}

TEST_F(Phone, ShowsTheChosenSteeringOnly) {
    for (const auto& [kind, shown] : {std::pair(MobileController::TouchScreen, "left right"),
                                      {MobileController::Gyro, ""},
                                      {MobileController::SteeringWheel, "wheel"},
                                      {MobileController::Joystick, "joystick"}}) {
        Use(kind);
        for (const char* name : {"left", "right", "wheel", "joystick"})
            EXPECT_EQ(controls->FindChild(name)->Active(), std::string(shown).find(name) != std::string::npos) << name;
    }
}

TEST_F(Phone, SteersByItsTilt) {
    engine::InputDevice& accelerometer = engine::Input::AddDevice("Accelerometer");
    Use(MobileController::Gyro);
    accelerometer.Set("acceleration", Vector2(0.2f, -0.98f));
    Wait(0.05f);
    EXPECT_NEAR(player.manager.inputs->steerInput, 0.5f, 0.01f);
}

TEST_F(Phone, TheJoystickReachesFullLockAtItsRim) {
    Use(MobileController::Joystick);
    Touch(0, {100, 300});
    Wait(0.05f);
    // The radius is 50, half the size of the control: 25 from its middle gives 0.5, and the 400
    // below is cut to 1.
    screen.Set("finger0/position", Vector2(125, 300));
    Wait(0.05f);
    EXPECT_NEAR(player.manager.inputs->steerInput, 0.5f, 0.01f);
    screen.Set("finger0/position", Vector2(500, 300));
    Touch(1, {100, 300});
    Lift(1);  // another finger has only tapped it
    Wait(0.05f);
    EXPECT_EQ(player.manager.inputs->steerInput, 1);
    Lift(0);
    Wait(0.05f);
    EXPECT_EQ(player.manager.inputs->steerInput, 0);
}

TEST_F(Phone, TheWheelFollowsTheFingerRoundItsCentreAndReturns) {
    Use(MobileController::SteeringWheel);
    Touch(0, {270, 330});
    Wait(0.05f);
    // Seen from the centre (300, 300) the finger goes from upper left to upper right, 90 degrees
    // clockwise, and then to the right, 45 more. The jump to the left afterwards is exactly half a
    // turn, with no telling which way round, so the angle stays at 135.
    screen.Set("finger0/position", Vector2(330, 330));  // over the top within a frame
    player.app.RunFrame();
    screen.Set("finger0/position", Vector2(340, 300));  // to 135 degrees, a half of the lock
    Touch(1, {260, 300});
    player.app.RunFrame();
    screen.Set("finger0/position", Vector2(260, 300));  // through the middle, which does not count
    player.app.RunFrame();
    EXPECT_NEAR(touch->steeringWheel->steeringWheelAngle, 135, 0.1f);
    EXPECT_EQ(touch->steeringWheel->input, 0.5f);
    Wait(0.1f);
    Lift(0);
    Wait(0.1f);
    EXPECT_EQ(touch->steeringWheel->input, 0.5f) << "the other hand holds it";
    Lift(1);
    Wait(0.1f);
    EXPECT_EQ(touch->steeringWheel->input, 0);
}

TEST_F(Phone, AMovedControlStaysOnTheScreenAndIsRemembered) {
    player.app.RunFrame();
    editor->EnterEditMode();
    Touch(0, {909, 110});
    player.app.RunFrame();
    // Both positions are set before one frame, yet the first still counts: the offset is taken at
    // 910, 10 to the right of the centre, so 710 gives 700. Taken at the touch on 909 it would
    // give 701.
    screen.Set("finger0/position", Vector2(910, 110));  // the drag begins
    screen.Set("finger0/position", Vector2(710, 310));
    player.app.RunFrame();
    EXPECT_NEAR(PlaceOf("throttle").x, 700, 0.01f);  // it keeps its offset from the finger
    EXPECT_EQ(player.manager.inputs->throttleInput, 0);
    // Following the finger would put the centre at 990. It stops at 1000 - 50 - 12 = 938, half its
    // size and the margin away from the edge.
    screen.Set("finger0/position", Vector2(1000, 310));
    player.app.RunFrame();
    Lift(0);
    player.app.RunFrame();
    EXPECT_NEAR(PlaceOf("throttle").x, 938, 0.01f);  // 12 from the edge
    editor->ExitEditMode();

    engine::Screen::width = 1200;  // it stays glued to the nearest edge
    player.app.RunFrame();
    // The centre is 62 from the right edge, and 62 / 1000 is kept as a share of the width. On 1200
    // that makes -74.4, negative as it counts from the right.
    EXPECT_NEAR(controls->FindChild("throttle")->Get<Element>()->position.x, 1200 * -0.062f, 0.01f);

    controls->FindChild("throttle")->Get<Element>()->position = {};
    editor->LoadLayout();  // as the next run does
    EXPECT_NEAR(controls->FindChild("throttle")->Get<Element>()->position.x, 1200 * -0.062f, 0.01f);
}

TEST_F(Phone, CancellingPutsControlsBackAndDefaultsOutliveACancel) {
    player.app.RunFrame();
    const auto move = [&] {
        editor->EnterEditMode();
        Move("brake", {500, 250});
    };
    move();
    editor->CancelEditMode();
    EXPECT_EQ(PlaceOf("brake"), Vector2(780, 100));
    EXPECT_FALSE(engine::Preferences::Has("ZELK_MobileLayout_Version"));

    move();
    editor->ExitEditMode();
    EXPECT_EQ(PlaceOf("brake"), Vector2(500, 250));
    // Defaults restored while editing also delete what was saved, so the cancel has nothing to go
    // back to and the brake stays at its first place.
    editor->EnterEditMode();
    editor->RestoreDefaults();
    editor->CancelEditMode();
    EXPECT_EQ(PlaceOf("brake"), Vector2(780, 100));
    EXPECT_FALSE(engine::Preferences::Has("ZELK_MobileLayout_brake_x"));
}

TEST_F(Phone, HasALayoutForEachWayOfHoldingIt) {
    constexpr Vector2 kMade{100, 100}, kLying{700, 300}, kUpright{200, 600};
    // Has to be called with the phone lying, and leaves it lying after the two turns.
    const auto expect = [&](Vector2 lying, Vector2 upright, const char* when) {
        EXPECT_LT(glm::distance(PlaceOf("left"), lying), 0.01f) << "lying, " << when;
        Turn();
        EXPECT_LT(glm::distance(PlaceOf("left"), upright), 0.01f) << "upright, " << when;
        Turn();
    };
    player.app.RunFrame();
    editor->EnterEditMode();
    Move("left", kLying);
    expect(kLying, kMade, "one was moved");
    Turn();
    Move("left", kUpright);
    Turn();
    expect(kLying, kUpright, "both were moved");
    editor->CancelEditMode();
    expect(kMade, kMade, "cancelled");

    editor->EnterEditMode();
    Move("left", kLying);
    Turn();
    Move("left", kUpright);
    editor->ExitEditMode();
    Turn();
    expect(kLying, kUpright, "done");
    // Only the layout for the way the phone is held now is reset.
    editor->RestoreDefaults();
    expect(kMade, kUpright, "the lying one was reset");
}

TEST_F(Phone, LetsGoOfADraggedControlWhenItIsTurned) {
    player.app.RunFrame();
    editor->EnterEditMode();
    for (const bool liftedLater : {false, true}) {
        for (const float x : {100.0f, 101.0f, 300.0f}) {
            Touch(0, {x, 100});
            player.app.RunFrame();
        }
        EXPECT_GT(PlaceOf("left").x, 250);
        // The finger leaves either before the frame that notices the turn or after it. In both
        // cases the drag must not carry over to the upright layout, where the button is still at
        // its first place.
        if (!liftedLater) Lift(0);
        Turn();
        Lift(0);
        player.app.RunFrame();
        EXPECT_EQ(PlaceOf("left"), Vector2(100, 100)) << (liftedLater ? "lifted later" : "lifted meanwhile");
        Turn();
    }
    Move("left", {300, 100});
    // No frame runs after the swap, so the editor closes before a frame could show it the turn.
    // The move belongs to the lying layout and must not be saved as an upright one.
    std::swap(engine::Screen::width, engine::Screen::height);
    editor->ExitEditMode();  // in the same frame
    EXPECT_FALSE(engine::Preferences::Has("ZELK_MobileLayout_Upright_Version"));
}

TEST_F(Phone, RemembersAControlThatIsStillHeldWhenTheEditorCloses) {
    player.app.RunFrame();
    editor->EnterEditMode();
    for (const float x : {100.0f, 101.0f, 300.0f}) {
        Touch(0, {x, 100});
        player.app.RunFrame();
    }
    const Vector2 held = PlaceOf("left");
    // The finger is still down, so no end of the drag has come; closing has to store the place
    // itself. LoadLayout then shows that it was saved and not merely left standing.
    editor->ExitEditMode();
    Lift(0);
    player.app.RunFrame();
    editor->LoadLayout();
    EXPECT_GT(held.x, 250);
    EXPECT_LT(glm::distance(PlaceOf("left"), held), 0.01f);
}

TEST_F(Phone, KnowsThatAnOldLayoutWasMadeUpright) {
    engine::Preferences::SetInt("ZELK_MobileLayout_Version", 1);
    engine::Preferences::SetFloat("ZELK_MobileLayout_left_x", 0.4f);
    // On the lying phone 0.065 * 500 is 32.5, less than the 50 that half the button needs. Upright
    // it is 0.065 * 1000 = 65, and 0.4 * 500 gives 200 for x.
    engine::Preferences::SetFloat("ZELK_MobileLayout_left_y", 0.065f);  // lower than the button is high on a lying screen
    player.app.RunFrame();
    EXPECT_EQ(PlaceOf("left"), Vector2(100, 100));
    Turn();
    EXPECT_LT(glm::distance(PlaceOf("left"), Vector2(200, 65)), 0.01f);
}

TEST_F(Phone, ASafeAreaLeavesRoomForNotches) {
    auto& safe = controls->Add<ZELK_UI_MobileSafeArea>();
    engine::Screen::covered = {.left = 50};
    safe.extraPadding = 20;
    player.app.RunFrame();
    const Element& element = *controls->Get<Element>();
    // Left: (50 + 20) / 1000 = 0.07. The other sides have the padding alone: 20 / 1000 = 0.02 and
    // 20 / 500 = 0.04.
    EXPECT_EQ(element.anchorMin, Vector2(0.07f, 0.04f));
    EXPECT_EQ(element.anchorMax, Vector2(0.98f, 0.96f));
    engine::Screen::covered = {};
}

TEST_F(Phone, TheEditorClosesAlsoWhenNothingCanBeSaved) {
    const std::filesystem::path before = engine::Files::DataFolder();
    engine::Files::SetDataFolder(before / "lost");
    // The path must be free before a plain file takes it. With a file where the folder should be,
    // whatever is saved beneath it fails.
    std::filesystem::remove(before / "lost");
    engine::Files::WriteText(before / "lost", "no folder");

    player.app.RunFrame();
    editor->EnterEditMode();
    editor->CommitDrag(*controls->FindChild("throttle")->Get<Element>());
    editor->ExitEditMode();
    EXPECT_TRUE(touch->Enabled());
    EXPECT_NO_THROW(editor->RestoreDefaults());
    engine::Files::SetDataFolder(before);
}
