/*
 * Operates the settings menu in the full driving scene through simulated devices and checks that
 * the choices reach the car, the dashboard, the audio and the preferences file. Most tests set a
 * screen size first, build the scene, then press controls by name in the order a player would,
 * since a control can be pressed only once its page is open. Input actions, volume and screen size
 * are shared beyond one scene, so tests that change them put them back. The last tests work on the
 * layout and the photo panel directly.
 */
#include "camera/ZELK_PhotoMode.h"
#include "engine/audio/Audio.h"
#include "engine/core/Files.h"
#include "engine/input/InputActions.h"
#include "engine/physics/RigidBody.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Element.h"
#include "engine/ui/Menu.h"
#include "engine/ui/ScrollArea.h"
#include "input/ZELK_InputActions.h"
#include "input/touch/ZELK_MobileInputs.h"
#include "input/touch/ZELK_UIController.h"
#include "tests/support/LayoutCheck.h"
#include "tests/ui/DrivingScreen.h"
#include "ui/ZELK_UI_PhotoMode.h"
#include "ui/hud/ZELK_UI_DriverCamera.h"
#include "ui/settings/ZELK_UI_SettingsLayout.h"
#include "ui/telemetry/ZELK_Telemetry.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using namespace engine;
using Means = TestUser::Means;

namespace {

// Binding 0 of the action is the keyboard's and binding 1 the gamepad's. A mouse has no key to
// offer, so a second user presses f9 for it. Defaults at the end takes the new binding off again,
// because the actions belong to a shared instance that the next round uses too.
void Rebind(DrivingScreen& screen, TestUser& user) {
    const bool pad = user.means == Means::Gamepad;
    user.Press("Rebind");
    user.Press(pad ? "Change Camera/Pad" : "Change Camera/Key");
    if (user.means == Means::Mouse) screen.User(Means::Keys).Tap("f9");
    else user.Tap(pad ? "leftStickPress" : "f9");
    user.Wait(2);
    const InputAction& action = *ZELK_InputActions::Instance()->inputActions->Find("Camera/Change Camera");
    EXPECT_EQ(action.Bindings()[pad ? 1 : 0].EffectivePath(), pad ? "<Gamepad>/leftStickPress" : "<Keyboard>/f9");
    const auto showsPicture = [] {
        const SceneObject& cell = *TestUser::Find("Change Camera/Pad");
        const bool picture = cell.FindChild("ActionBindingIcon")->Active();
        EXPECT_NE(cell.FindChild("Label")->Active(), picture);
        return picture;
    };
    EXPECT_EQ(showsPicture(), !pad);  // a stick has none
    user.Press("Defaults");
    EXPECT_TRUE(showsPicture());
    user.Press("Back");
}

// Returns with the pedal still down, so the caller has to let go if the scene goes on. A mouse
// would fall into the gamepad branch, so callers leave it out.
void FloorIt(DrivingScreen& screen, TestUser& user) {
    if (user.means == Means::Touch) user.Point(screen.Find<ZELK_MobileInputs>().throttle->Host().Get<Element>()->ToScreen(), true);
    else user.Hold(user.means == Means::Keys ? "upArrow" : "rightTrigger", true);
    screen.world.RunSeconds(1.5f);
}

}

TEST(Settings, EveryDeviceWalksThroughAllPagesTakesAPhotoAndDrivesOn) {
    for (const Means means : {Means::Keys, Means::Gamepad, Means::Mouse, Means::Touch}) {
        SCOPED_TRACE(static_cast<int>(means));
        // The screen has to be set before the scene is built, because DrivingScreen copies
        // Screen::mobile into the settings in its constructor.
        const TestScreen size(means == Means::Touch ? TestScreen::kPhone : TestScreen::kLaptop);
        DrivingScreen screen;
        TestUser user = screen.User(means);

        user.Press("Options");
        user.Choose("Gauge", 4);
        user.Press("Telemetry");
        EXPECT_TRUE(screen.dashboard.telemetryRoot->Active());
        EXPECT_TRUE(World::Find<ZELK_Telemetry>());

        user.Press("Driving Page");
        user.Choose("Gearbox", 2);
        user.Press("ABS");
        EXPECT_EQ(screen.car.Gearbox()->transmissionType, ZELK_Gearbox::TransmissionType::Manual);
        EXPECT_FALSE(screen.car.Stability()->ABS);
        // Manual was just for the check above; the first type goes back in so that the car can
        // drive off later without shifting by hand.
        user.Choose("Gearbox", 0);

        user.Press("Audio Page");
        user.Slide("Volume", 0.5f);
        // The volume is static and would outlast this scene, so it is put back to 1 while being
        // read.
        EXPECT_NEAR(std::exchange(Audio::volume, 1), 0.5f, 0.02f);

        user.Press("Controls Page");
        if (means == Means::Touch) {
            user.Press("Move");
            user.Press("Done");
            user.Press("Options");
        } else {
            Rebind(screen, user);
        }

        user.Press("Photo");
        user.Slide("Angle", 0.2f);
        user.Press("Take photo");
        EXPECT_NEAR(ZELK_PhotoMode::Instance().fieldOfView, 34, 2);
        user.Press("Back");
        user.Press("CloseButton");
        EXPECT_FALSE(Menu::Top());
        EXPECT_LT(screen.car.absoluteSpeed(), 0.5f) << "keys in a menu drove";

        if (means == Means::Mouse) continue;
        FloorIt(screen, user);
        EXPECT_GT(screen.car.speed, 5);
        EXPECT_FALSE(Menu::Top());
        EXPECT_EQ(TestWorld::exceptions, 0);
    }
}

TEST(Settings, WhatWasChosenOutlivesAKillOnceItsPageIsClosed) {
    // Reads the file itself, since asking Preferences could return a value that is held in memory
    // and would be lost in a kill.
    const auto onDisk = [](std::string_view text) {
        return Files::ReadText(Files::DataFolder() / "preferences.json").find(text) != std::string::npos;
    };
    DrivingScreen screen;
    TestUser user = screen.User(Means::Keys);
    for (const char* control : {"Options", "Controls Page", "Rebind", "Change Camera/Key"}) user.Press(control);
    user.Tap("f8");
    // Leaving the rebind page has to save the binding at once, with the menu still open; gauge and
    // theme are looked for after the menu is closed.
    user.Press("Back");
    EXPECT_TRUE(onDisk("<Keyboard>/f8"));

    user.Press("Display Page");
    user.Choose("Gauge", 3);
    user.Choose("Theme", 1);
    user.Press("CloseButton");
    EXPECT_TRUE(onDisk(R"("ZELK_ModernGaugeStyle":3)"));
    EXPECT_TRUE(onDisk(R"("ZELK_ModernUITheme":1)"));

    // DrivingScreen removes its two preference keys but not the binding. It is cleared and saved
    // here, or f8 would stay in the file for later tests.
    ZELK_InputActions::Instance()->inputActions->Find("Camera/Change Camera")->ClearOverride(0);
    ZELK_SceneManager::SaveRebinds();
}

TEST(Settings, FingersAndAGamepadTakeTurnsOnAPhone) {
    const TestScreen size(TestScreen::kPhone);
    DrivingScreen screen;
    const SceneObject& pedals = *screen.Find<ZELK_MobileInputs>().mobileCanvas;
    // Touch comes twice, so the pedals must also return after a gamepad has hidden them.
    for (const Means means : {Means::Touch, Means::Gamepad, Means::Touch, Means::Keys}) {
        TestUser user = screen.User(means);
        user.Press("Options");
        user.Press("CloseButton");
        EXPECT_EQ(pedals.Active(), means == Means::Touch);
        // With the car stopped, the speed checked below is owed to this device and not to the one
        // before.
        screen.car.Rigid()->SetVelocity({});
        FloorIt(screen, user);
        EXPECT_GT(screen.car.speed, 5);
        if (means == Means::Touch) user.Point({}, false);
        else user.Hold(means == Means::Keys ? "upArrow" : "rightTrigger", false);
    }
}

TEST(Settings, OfferAPresetToVehiclesWithoutOneOfTheirOwn) {
    DrivingScreen screen;
    TestUser user = screen.User(Means::Mouse);
    user.Press("Options");
    user.Press("Driving Page");
    EXPECT_TRUE(TestUser::Find("Preset"));
    screen.car.useCustomBehavior = true;
    user.Wait(1);
    EXPECT_FALSE(TestUser::Find("Preset"));
    EXPECT_EQ(LayoutFaults(), "");
}

TEST(Settings, TheDriversPictureOpensFromTheMenuAndOutlastsIt) {
    DrivingScreen screen;
    TestUser user = screen.User(Means::Mouse);
    for (const bool open : {true, false}) {
        // Driver closes the menu and flips the picture, so the second round opens Options again
        // and turns the picture off.
        user.Press("Options");
        user.Press("Display Page");
        user.Press("Driver");
        EXPECT_FALSE(Menu::Top());
        EXPECT_EQ(screen.Find<ZELK_UI_DriverCamera>().IsOpen(), open);
    }
}

TEST(Settings, EveryPanelFitsEveryScreen) {
    for (const TestScreen::Size& size : {TestScreen::kDesktop, TestScreen::kLaptop, TestScreen::kPhone, TestScreen::kUpright}) {
        SCOPED_TRACE(size.name);
        const TestScreen testScreen(size);
        const bool wide = size.width > size.height;
        DrivingScreen screen;
        TestUser user = screen.User(size.dpi > 0 ? Means::Touch : Means::Mouse);
        // An upright screen skips the gauge styles. The remainder pairs styles 0 to 4 with gearbox
        // types 0, 1, 2, 0, 1, which covers the three types without a loop of their own.
        for (int style = 0; wide && style < 5; ++style) {
            screen.dashboard.SetGaugeStyle(style);
            screen.car.Gearbox()->transmissionType = static_cast<ZELK_Gearbox::TransmissionType>(style % 3);
            screen.world.Run(2);
            EXPECT_EQ(LayoutFaults(), "") << "style " << style;
        }

        user.Press("Options");
        // Display Page comes last because the Gauge list and the Telemetry switch pressed next are
        // on it.
        for (const char* page : {"Audio Page", "Controls Page", "Driving Page", "Display Page"}) {
            user.Press(page);
            EXPECT_EQ(LayoutFaults(), "") << page;
        }
        user.Press("Gauge");
        EXPECT_EQ(LayoutFaults(), "") << "open list";
        user.Press("Item 0: Radial");
        if (!wide) continue;

        user.Press("Telemetry");
        screen.dashboard.rebindInputs->SetActive(true);
        user.Wait(15);
        EXPECT_EQ(LayoutFaults(), "") << "bindings";
        user.Press("Back");
        user.Press("Photo");
        EXPECT_EQ(LayoutFaults(), "") << "photo mode";
        user.Press("Back");
        user.Press("CloseButton");
        EXPECT_EQ(LayoutFaults(), "") << "telemetry";
    }
}

TEST(Settings, TheSheetChangesItsShapeWithTheScreen) {
    struct Case {
        TestScreen::Size screen;
        Vector2 sheet;
        float header;
        bool tabsScroll;
    };
    // The phone's sheet fills the screen at 2.25 pixels per unit (2400 / 2.25 = 1066.67, 1080 /
    // 2.25 = 480) and loses its header. Upright, the same scale gives a width of 480, and 24 less
    // is 456. The low screen at one pixel per unit also leaves 24 in both directions, and there
    // the tabs move into the content.
    const Case cases[] = {{TestScreen::kDesktop, {1200, 760}, 76, false},
                          {{"phone", 2400, 1080, 440, {}}, {1066.67f, 480}, 0, false},
                          {{"upright", 1080, 2400, 440, {}}, {456, 960}, 76, false},
                          {{"low", 900, 380, 160, {}}, {876, 356}, 76, true}};
    const TestScreen restore(TestScreen::kDesktop);
    DrivingScreen screen;
    screen.dashboard.ToggleSettings();
    const auto& layout = screen.Find<ZELK_UI_SettingsLayout>();
    for (const Case& expected : cases) {
        // The sheet stays open while the size changes, so one layout has to reshape itself, header
        // included, instead of being built anew.
        TestScreen::Set(expected.screen);
        screen.world.Run(1);
        EXPECT_LT(glm::length(layout.Host().Get<Element>()->Size() - expected.sheet), 0.1f) << expected.screen.name;
        EXPECT_EQ(layout.header->Size().y, expected.header) << expected.screen.name;
        EXPECT_EQ(layout.navigation->Host().Inside(layout.content->Host()), expected.tabsScroll) << expected.screen.name;
    }
}

TEST(Settings, WithoutANavigationCardsLieInAGridAndAWrongSetUpIsToldOnce) {
    TestWorld world;
    const auto build = [](bool legacy) -> ZELK_UI_SettingsLayout& {
        SceneObject& canvas = World::Create("Canvas");
        // Inactive until the parts are assigned, so that the layout does not start with empty
        // fields.
        canvas.SetActive(false);
        canvas.Add<Canvas>();
        const auto add = [](SceneObject& parent) { return &parent.AddChild("Part").Add<Element>(); };
        auto& layout = add(canvas)->Host().Add<ZELK_UI_SettingsLayout>();
        layout.header = add(layout.Host());
        auto& scroll = add(layout.Host())->Host().Add<ScrollArea>();
        scroll.viewport = layout.viewport = scroll.Host().Get<Element>();
        scroll.content = layout.content = add(scroll.Host());
        for (int i = 0; i < 3; ++i) layout.cards.push_back(add(layout.content->Host()));
        // The place of the action bar makes the difference: inside the content, the layout does
        // without a navigation; beside it, the missing navigation is an error, logged once over
        // two frames, and the layout ends up disabled.
        layout.actionBar = add(legacy ? layout.content->Host() : layout.Host());
        layout.footer = add(layout.content->Host());
        canvas.SetActive(true);
        return layout;
    };
    const ZELK_UI_SettingsLayout &legacy = build(true), &broken = build(false);
    world.Run(2);
    // The third card starts at 2 x 522 = 1044 in the top row, which leaves 492 up to the content's
    // right edge at 1536, so the three cards stand side by side.
    EXPECT_EQ(legacy.cards[2]->position, Vector2(1044, 0));
    EXPECT_EQ(legacy.content->Size(), Vector2(1536, 772));
    EXPECT_FALSE(broken.Enabled());
    EXPECT_EQ(TestWorld::Logged("ZELK settings layout: Assign category navigation"), 1);
}

TEST(PhotoPanel, ItsOverlayStaysOffWhenTheModeEndsDuringAPhoto) {
    DrivingScreen screen;
    auto& panel = screen.Find<ZELK_UI_PhotoMode>();
    panel.TogglePhotoMode();
    EXPECT_FALSE(screen.dashboard.hudRoots[0]->Active());
    panel.Capture();
    screen.world.Run(3);
    // Ends the mode behind the panel's back, three frames into the photo. The 25 frames after it
    // give the capture time to finish, and its end must not bring the overlay back.
    ZELK_PhotoMode::Instance().ExitPhotoMode();
    screen.world.Run(25);
    EXPECT_FALSE(panel.photoModeOverlay->Active());
    EXPECT_TRUE(screen.dashboard.hudRoots[0]->Active());
    EXPECT_FALSE(screen.dashboard.settings->Active());
}
