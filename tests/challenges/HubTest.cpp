// From the menu into the scenes and home again.
#include <gtest/gtest.h>

#include "camera/ZELK_Camera.h"
#include "camera/ZELK_ShowroomCamera.h"
#include "challenges/demo/ZELK_CarSelectionExample.h"
#include "challenges/demo/ZELK_CustomizationDemo.h"
#include "challenges/demo/ZELK_DemoAIO.h"
#include "challenges/demo/ZELK_UI_APITest.h"
#include "challenges/demo/ZELK_UI_SceneSelector.h"
#include "challenges/hub/WendmoorDemoHub.h"
#include "content/scenes/Cards.h"
#include "content/scenes/CrashYard.h"
#include "content/scenes/DemoMenu.h"
#include "content/scenes/FreeDrive.h"
#include "content/scenes/Hub.h"
#include "content/scenes/Showroom.h"
#include "damage/ZELK_Damage.h"
#include "engine/audio/Audio.h"
#include "engine/core/Application.h"
#include "engine/core/Preferences.h"
#include "engine/core/Screen.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/render/Camera.h"
#include "engine/render/Texture.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Text.h"
#include "engine/ui/Toggle.h"
#include "input/ZELK_InputManager.h"
#include "tests/support/LayoutCheck.h"
#include "tests/support/TestPlayer.h"
#include "ui/hud/ZELK_UI_DashboardSlider.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Services.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;
using Means = TestUser::Means;
using DemoHub = QuorvanGames::Wendmoor::WendmoorDemoHub;
using Banner = QuorvanGames::Wendmoor::WendmoorTaskNotification;

namespace {

// Runs the whole program from a chosen first scene, with a user who works it by one kind of
// device. The world is declared before the user, whose callback runs a frame of it whenever time
// has to pass.
struct Program {
    TestWorld world;
    TestUser user;

    explicit Program(const char* firstScene, Means means = Means::Mouse) : user(means, [this] { world.Run(1); }) {
        // Loading needs frames to get on, so the world runs until the load reports that it is
        // done, and three frames more before a test looks at the scene.
        for (const auto load = Scenes::Load(firstScene); !load->done;) world.Run(1);
        world.Run(3);
    }
    // The vehicle chosen in the showroom is kept in the preferences and would otherwise carry over
    // into later tests.
    ~Program() { Preferences::Remove(ZELK_CarSelectionExample::kSelectionKey); }

    static DemoHub& Hub() { return TestPlayer::Find<DemoHub>(); }

    void WaitForVehicles() {
        world.RunUntil([] { return !TestPlayer::Reads("Loading vehicles") && !TestPlayer::Reads("Preparing vehicles"); }, 20);
    }
    void Play(std::string_view card) {
        user.Press(card);
        user.Press("Play");
        WaitForVehicles();
    }
    // A mouse user takes the Home button directly where there is one. Others go through the
    // options, whose layout is checked on the way; if there is no Options button to press,
    // HomeButton is expected to be in reach already.
    void GoHome() {
        if (user.means == Means::Mouse && TestUser::Find("Home")) return user.Press("Home");
        if (TestUser::Find("Options")) user.Press("Options");
        EXPECT_EQ(LayoutFaults(), "");
        user.Press("HomeButton");
    }
};

class EveryDevice : public testing::TestWithParam<Means> {};

}

// Runs once for each device listed below, with touch on a phone's screen and the others on a
// desktop's. On coming home, the menu must still have the card selected that was just played.
TEST_P(EveryDevice, LeadsIntoEveryCardAndHomeAgain) {
    const TestScreen screen(GetParam() == Means::Touch ? TestScreen::kPhone : TestScreen::kDesktop);
    Program program(content::kHub, GetParam());
    EXPECT_EQ(LayoutFaults(), "");
    for (const content::MenuCard& card : content::Cards()) {
        SCOPED_TRACE(card.title);
        program.Play(card.title);
        ASSERT_EQ(Scenes::ActivePath(), card.scene);
        program.GoHome();
        ASSERT_TRUE(Program::Hub().IsAtMenu());
        EXPECT_EQ(Program::Hub().Modules()[Program::Hub().SelectedIndex()].Title, card.title);
        EXPECT_EQ(LayoutFaults(), "");
    }
    // The message is evaluated only if the check fails, so front() is not called on an empty log.
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}
INSTANTIATE_TEST_SUITE_P(Hub, EveryDevice, testing::Values(Means::Mouse, Means::Keys, Means::Gamepad, Means::Touch),
                         [](const auto& row) { return ToText(row.param); });

TEST(Hub, AThumbHitsWhatItPressesWhileDriving) {
    // The two numbers are the smallest touch target and type that LayoutFaults accepts; the small
    // phone is allowed less of both. The first entry names its type so that the braced one can
    // follow it.
    for (const auto& [size, touch, type] : {std::tuple(TestScreen::kPhone, 7.0f, 1.5f), {TestScreen::kSmallPhone, 5.5f, 1.35f}}) {
        const TestScreen screen(size);
        Program program(content::kHub, Means::Touch);
        for (const char* card : {"Drag Race", "Winch", "Feature Lab"}) {
            program.Play(card);
            program.world.RunSeconds(4);  // until the lab's message has gone
            EXPECT_EQ(LayoutFaults(touch, type), "") << size.name << ", " << card;
            // Home asks before it leaves. The first answer must keep the player in the scene, and
            // the second, after asking again, must lead to the menu.
            program.user.Press("Corner/Home");
            program.user.Press("Drive on");
            EXPECT_FALSE(Program::Hub().IsAtMenu());
            program.user.Press("Corner/Home");
            program.user.Press("Leave");
            ASSERT_TRUE(Program::Hub().IsAtMenu());
        }
    }
}

TEST(Hub, AnUprightPhoneCanLeaveWhatItOpens) {
    const TestScreen screen(TestScreen::kUpright);
    Program program(content::kHub, Means::Touch);
    EXPECT_EQ(LayoutFaults(5.5f, 1.45f), "");
    program.Play("Free Drive");
    program.user.Press("Options");
    program.user.Press("Photo");
    EXPECT_EQ(LayoutFaults(), "");
    // Back ends photo mode and returns to the open options, which is why HomeButton can be pressed
    // without opening them again.
    program.user.Press("Back");
    program.user.Press("HomeButton");
    EXPECT_TRUE(Program::Hub().IsAtMenu());
}

TEST(Hub, NothingIsCutOffOrCoveredOnNarrowScreens) {
    // A dpi of 0 marks a screen without touch, so the 4:3 one is used with the mouse and the
    // others with a finger.
    for (const TestScreen::Size& size :
         {TestScreen::kUpright, {"tablet", 2048, 1536, 264, {}}, {"upright tablet", 1536, 2048, 264, {}}, {"4:3", 1024, 768, 0, {}}}) {
        const TestScreen screen(size);
        Program program(content::kHub, size.dpi > 0 ? Means::Touch : Means::Mouse);
        for (const char* card : {"Drag Race", "Winch", "Showroom", "Feature Lab", "Free Drive"}) {
            program.Play(card);
            program.world.RunSeconds(card == std::string_view("Feature Lab") ? 3 : 0.2f);  // until its message has gone
            using Steering = ZELK_Settings::MobileController;
            // The controls on the screen differ with the way of steering, so the layout is checked
            // for both, after two frames in which the change can take effect.
            for (const Steering steering : {Steering::SteeringWheel, Steering::TouchScreen}) {
                ZELK_Services::ZELKSettings().mobileController = steering;
                program.world.Run(2);
                EXPECT_EQ(LayoutFaults(), "") << size.name << ", " << card << ", " << static_cast<int>(steering);
            }
            // Free Drive has to stay last in the list: it is the one scene not left here, and the
            // replay check after the loop is played in it.
            if (card != std::string_view("Free Drive")) Program::Hub().ReturnToMenu();
            program.world.Run(10);
        }
        program.world.RunSeconds(1);
        program.user.Press("Instant Replay");
        EXPECT_TRUE(TestUser::Find("Resume")) << size.name;
        EXPECT_EQ(LayoutFaults(), "") << size.name;
        program.user.Press("Exit");
        EXPECT_FALSE(TestUser::Find("Exit")) << size.name;
    }
}

TEST(Hub, TheFirstSceneOfARunHasAWayHomeWhereTimeAndSoundRunAgain) {
    Program program(content::kCrashYard);
    EXPECT_TRUE(TestPlayer::Reads("CRASH YARD"));
    // Time and sound are stopped by hand, as a scene left in the middle of a pause would leave
    // them. Since both are global, they would stay stopped in the menu unless going home resets
    // them.
    Time::scale = 0;
    Audio::paused = true;
    program.GoHome();
    EXPECT_TRUE(Program::Hub().IsAtMenu());
    EXPECT_EQ(Time::scale, 1);
    EXPECT_FALSE(Audio::paused);
}

TEST(Hub, QuitsByItsKeyInTheMenuOnly) {
    Program program(content::kCrashYard, Means::Keys);
    // In a scene the same key belongs to the car. The check comes after going home, so it would
    // also notice a quit that was merely put off until the menu opened.
    program.user.Tap("q");  // the left indicator
    program.GoHome();
    EXPECT_FALSE(Application::QuitRequested());
    program.user.Tap("q");
    EXPECT_TRUE(Application::QuitRequested());
}

TEST(Hub, NamesKeysAsThePlayersKeyboardDoesAlsoAfterItsLayoutWasSwitched) {
    // The character at a letter's place is what that key prints. W is number 22 counting from 0
    // and gives a comma, and S is number 18 and gives O, so W A S D reads Comma A O E; Q, number
    // 16, gives the apostrophe.
    constexpr std::string_view kDvorak = "AXJE.UIDCHTNMBRL'POYGK,QF;";  // from A to Z
    Program program(content::kHub, Means::Keys);
    const auto label = [](std::string_view letters) {
        // An empty string takes the labels away again, and the game then has to fall back on the
        // usual names.
        for (char key = 'a'; key <= 'z'; ++key)
            Input::Device("Keyboard")->SetLabel({&key, 1}, letters.empty() ? "" : std::string(1, letters[key - 'a']));
    };
    const int count = static_cast<int>(content::Cards().size());
    for (const auto& [letters, drive, quit, tap] : {std::tuple(std::string_view(), "with W A S D or", "Q", "Tap W and S."),
                                                    {kDvorak, "with Comma A O E or", "'", "Tap Comma and O."}}) {
        label(letters);
        std::string cards;
        // The text with the keys to tap stands on one of the cards, so the controls of the whole
        // row are joined and searched together.
        for (int card = 0; card < count; ++card) {
            Program::Hub().SelectModule(card);
            program.world.Run(1);
            EXPECT_EQ(LayoutFaults(), "") << quit;
            cards += Program::Hub().previewControls->Value();
        }
        EXPECT_NE(cards.find(tap), cards.npos) << cards;
        EXPECT_TRUE(TestPlayer::Reads(drive)) << TestPlayer::Screen();
        EXPECT_EQ(TestUser::Find("Quit")->FindChild("Key")->FindBelow<Text>()->Value(), quit);
    }
}

TEST(Hub, AGamepadFindsQuitBesidePlayButNotByRunningPast) {
    Program program(content::kHub, Means::Gamepad);
    const auto selected = [] { return CanvasInput::Current()->Selected()->name; };
    // Holding the direction repeats the move, and that must stop at Play, because a player running
    // along the cards could otherwise land on Quit. A fresh tap is needed to go on to it.
    program.user.Hold("dpad/left", true);
    program.user.Wait(100);
    program.user.Hold("dpad/left", false);
    EXPECT_EQ(selected(), "Play");
    program.user.Tap("dpad/left");
    EXPECT_EQ(selected(), "Quit");
    program.user.Tap("dpad/right");
    EXPECT_EQ(selected(), "Play");
    program.user.Tap("dpad/left");
    program.user.Tap("buttonSouth");
    EXPECT_TRUE(Application::QuitRequested());
}

TEST(Hub, APhotoModeThatHostCodeEntersHasAWayBack) {
    Program program(content::kCrashYard);
    program.WaitForVehicles();
    // Photo mode is entered here by a call and not through the options, so the Back button can't
    // rely on a menu having been open before.
    ZELK::EnterPhotoMode();
    program.world.Run(2);
    program.user.Press("Back");
    EXPECT_EQ(Time::scale, 1);
    program.GoHome();
    EXPECT_TRUE(Program::Hub().IsAtMenu());
}

TEST(Hub, TellsOfASceneThatIsMissingOrCannotBeBuiltAndStaysUsable) {
    // The builder throws, which stands for a scene that is known but fails while it is being
    // built. The other path has not been added at all, so the two cases get different messages.
    Scenes::Add("Scenes/Broken", [](SceneObject&) { throw std::runtime_error("Out of bricks"); });
    Program program(content::kHub);
    for (const auto& [path, message] :
         {std::pair("Scenes/Nowhere", "Scene unavailable."), {"Scenes/Broken", "Could not open Free Drive."}}) {
        Program::Hub().modules[0].ScenePath = path;
        program.Play("Free Drive");
        EXPECT_TRUE(TestPlayer::Reads(message)) << TestPlayer::Screen();
    }
    // Of the two attempts just the broken scene throws. Reading the count also sets it back to 0,
    // so that this expected exception isn't counted further.
    EXPECT_EQ(std::exchange(TestWorld::exceptions, 0), 1);
    program.Play("Crash Yard");
    EXPECT_EQ(Scenes::ActivePath(), content::kCrashYard);
}

TEST(Hub, CropsPicturesToTheirMiddle) {
    const auto crop = [](int width, int height) {
        return DemoHub::PreviewCrop(Texture::FromPixels(width, height, std::vector<Color>(width * height)).get());
    };
    // The picture is cut to 16:9. For 4:3 the height that remains is (4/3) / (16/9) = 0.75, with
    // 0.125 cut off above and below. At 32:9 half the width remains, starting at 0.25.
    EXPECT_NEAR(crop(4, 3).y, 0.125f, 1e-6f);
    EXPECT_NEAR(crop(4, 3).height, 0.75f, 1e-6f);
    EXPECT_NEAR(crop(32, 9).x, 0.25f, 1e-6f);
}

TEST(Showroom, ItsChoiceIsDrivenOnTheRoadAndNoStoredNumberDoesHarm) {
    Program program(content::kHub, Means::Keys);
    // A number below the range must lead to the sedan and one far beyond it to the police car,
    // both in the showroom and for the vehicle used on the road.
    for (const auto& [stored, shown] : {std::pair(-5, "Sedan"), {2'000'000'000, "Police Car"}}) {
        Preferences::SetInt(ZELK_CarSelectionExample::kSelectionKey, stored);
        EXPECT_EQ(content::ChosenVehicle(), stored < 0 ? content::kSedan : content::kPolice);
        // The second round begins in the showroom that the first one opened, so it has to go home
        // before it can play the card again.
        if (!Program::Hub().IsAtMenu()) program.GoHome();
        program.Play("Showroom");
        program.user.Wait(2);
        EXPECT_TRUE(TestPlayer::Reads(shown)) << TestPlayer::Screen();
    }
    program.user.Press("Next");  // round to the first
    program.user.Press("Next");
    program.user.Press("Drive");
    ASSERT_EQ(Scenes::ActivePath(), content::kFreeDrive);
    EXPECT_EQ(TestPlayer::Car().Host().name, content::Minibus().name);
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();
}

TEST(DemoMenu, LeadsToItsExamplesAndBackWithoutTheHub) {
    Program program(content::kDemoMenu);
    for (const char* example : {"Blank", "Facade", "Overridden inputs", "Customization", "Replay"}) {
        program.user.Press(example);
        program.WaitForVehicles();
        EXPECT_NE(Scenes::ActivePath(), content::kDemoMenu) << example;
        // With no hub in the world, the way home must lead back to the demo menu instead.
        EXPECT_FALSE(World::Find<DemoHub>());
        program.GoHome();
        ASSERT_EQ(Scenes::ActivePath(), content::kDemoMenu) << example;
    }
    EXPECT_TRUE(TestWorld::log.empty()) << TestWorld::log.front();

    ZELK_DemoAIO& switcher = *ZELK_DemoAIO::Instance();
    // An empty name must leave the menu as it is, without a loading screen that would stay up for
    // good.
    switcher.LoadScene("");
    EXPECT_TRUE(switcher.content->Active() && !switcher.loading->Active());
    // With the switcher gone, a scene button has to log its absence when clicked and do no more.
    // The reference above must not be used from here on.
    World::DestroyNow(&switcher.Host());
    World::Create("Button").Add<ZELK_UI_SceneSelector>().OnClick();
    EXPECT_EQ(TestWorld::Logged("there is no scene"), 1);
    EXPECT_EQ(TestWorld::Logged("found no ZELK_DemoAIO"), 1);
}

TEST(DemoMenu, TheFacadeExampleHandsAVehicleOverStepByStep) {
    Program program(content::kDemoMenu);
    program.user.Press("Facade");
    program.user.Press("Spawn at the camera");
    const ZELK_CarController* const car = World::Find<ZELK_CarController>();
    ASSERT_TRUE(car);
    // The three flags are compared before each press and once after the last. After Register they
    // read true, false, false, so a button that also did the work of a later one would be noticed.
    const auto state = [&] {
        return std::array{ZELK_SceneManager::Instance().activePlayerVehicle == car, car->canControl, car->engineRunning};
    };
    std::array<bool, 3> expected{};
    for (int step = 0; const char* toggle : {"Register", "Control", "Engine"}) {
        EXPECT_EQ(state(), expected) << toggle;
        program.user.Press(toggle);
        expected[step++] = true;
    }
    EXPECT_EQ(state(), expected);
}

TEST(DemoMenu, SlidersDriveOnlyWhileTheyOverride) {
    Program program(content::kDemoMenu);
    program.user.Press("Overridden inputs");
    // The slider is moved before overriding starts. Its value has to wait until then, and the
    // throttle must return to 0 as soon as control is given back.
    program.user.Slide("Throttle", 0.5f);
    for (const auto& [button, throttle] : {std::pair("Override", 0.5f), {"Give back", 0.0f}}) {
        program.user.Press(button);
        program.world.RunSeconds(0.5f);
        EXPECT_NEAR(TestPlayer::Car().throttleInput_P, throttle, 0.05f) << button;
    }
}

TEST(DemoMenu, DraggingTurnsTheCameraThatIsInUse) {
    Program program(content::kDemoMenu);
    program.user.Press("Customization");
    program.WaitForVehicles();
    const auto turnByDrag = [&] {
        const auto heading = [] { return ToEuler(Camera::Main()->Host().Rotation()).y; };
        program.world.RunSeconds(1);
        const float before = heading();
        const Vector2 from{0.3f * Screen::width, 0.6f * Screen::height}, to = from + Vector2(300, 0);
        // The step is a sixteenth, which a float holds exactly, so the loop ends on 1 and the
        // pointer really arrives at its goal. That makes 17 points along 300 pixels.
        for (float share = 0; share <= 1; share += 0.0625f) program.user.Point(Mix(from, to, share), true);
        program.user.Wait(20);
        // Headings wrap at 360 degrees. A turn from 350 to 10 gives -340, and the remainder makes
        // it 20.
        const float turn = std::remainder(heading() - before, 360.0f);
        program.user.Point(to, false);
        return turn;
    };
    EXPECT_GT(turnByDrag(), 10);
    EXPECT_FALSE(TestPlayer::Find<ZELK_Camera>().orbitHolding);

    auto& showroom = TestPlayer::Find<ZELK_CustomizationDemo>();
    // The showroom camera circles by itself, which would add to the heading and spoil the measured
    // turn. With that stopped, 300 pixels should give about 60 degrees, or 0.2 for a pixel.
    showroom.showroomCamera->orbitingNow = false;
    showroom.EnableCustomization(&TestPlayer::Car());
    EXPECT_NEAR(turnByDrag(), 60, 5);
    EXPECT_NEAR(glm::distance(Camera::Main()->Host().Position(), showroom.location->Position()), showroom.showroomCamera->distance, 0.1f);
}

TEST(DemoMenu, ItsBenchGradesAStockVehicleAndCanBeLeft) {
    Program program(content::kDemoMenu, Means::Keys);
    program.user.Press("Stability test");
    // RunUntil returns the time it took, so a result below the limit of 5 means that a vehicle has
    // appeared.
    ASSERT_LT(program.world.RunUntil([] { return World::Find<ZELK_CarController>() != nullptr; }, 5), 5);
    program.world.Run(3);
    EXPECT_FALSE(World::Find<ZELK_CarController>()->Customizer()) << "it would load the player's upgrades";
    program.user.Tap("escape");
    program.world.Run(3);
    EXPECT_EQ(Scenes::ActivePath(), content::kDemoMenu);
}

TEST(DemoMenu, TheFacadesSwitchesTellTheTruthOfTheNewestVehicle) {
    Program program("Scenes/Api");
    const ZELK_UI_APITest& example = TestPlayer::Find<ZELK_UI_APITest>();
    EXPECT_FALSE(TestUser::Find("Engine")) << "there is nothing to switch yet";
    // Register is pressed three times to see its switch go back and forth. The last step spawns
    // another vehicle while the first one is still registered, so the switches must show the state
    // of the new one and not the presses made before.
    for (const char* step : {"Spawn at the camera", "Register", "Control", "Engine", "Register", "Register", "Spawn at the camera"}) {
        SCOPED_TRACE(step);
        program.user.Press(step);
        EXPECT_EQ(TestUser::Find("Register")->Get<Toggle>()->Value(),
                  example.ZELKSceneManager().activePlayerVehicle == example.spawnedVehicle);
        EXPECT_EQ(TestUser::Find("Control")->Get<Toggle>()->Value(), example.spawnedVehicle->canControl);
        EXPECT_EQ(LayoutFaults(), "");
    }
}

TEST(Retry, PutsAWreckWithAnEmptyTankAtTheStartRunningAndWhole) {
    TestPlayer player("Crash Yard");
    ZELK_CarController& car = TestPlayer::Car();
    const Vector3 start = car.Host().Position();
    const Vector3 toTheLane[]{{-36, 0, -44}, {-44, 0, -28}}, throughTheWall[]{{-44, 0, 20}};
    ASSERT_TRUE(player.Follow(toTheLane, 25));
    // The result isn't asserted here, since the crash may well keep the car from reaching the
    // point behind the wall. What counts is the damage checked next.
    player.Follow(throughTheWall, 70, 5, 6);
    ASSERT_FALSE(car.Damage()->repaired);
    auto& tank = *car.Host().FindBelow<ZELK_FuelTank>();
    // With no capacity left the engine runs dry within the second that follows. Retry then has to
    // refill the tank as well as mend the car.
    tank.fuelTankCapacity = 0;
    player.Hold({}, 1);
    ASSERT_FALSE(car.engineRunning);

    player.Retry();
    EXPECT_LT(glm::distance(car.Host().Position(), start), 0.1f);
    player.Hold({}, 3);
    EXPECT_TRUE(car.engineRunning && car.Damage()->repaired);
    EXPECT_GT(tank.fuelTankFillAmount, 0.99f);
}

TEST(Retry, LeadsOutOfAnyGear) {
    TestPlayer player("Timed Stage");
    const auto pullsAway = [&] {
        player.Hold({.throttle = true}, 2);
        return TestPlayer::Car().speed > 15;
    };
    const Slider& lever = *TestPlayer::Find<ZELK_UI_DashboardSlider>().Host().Get<Slider>();
    // Neutral is reached once by the player's key and P once through the input manager. In both
    // cases Retry must put the car back into drive and the lever on the dashboard with it.
    for (const bool byKey : {true, false}) {
        SCOPED_TRACE(byKey ? "the key for neutral" : "the lever at P");
        if (byKey) player.user.Tap("0");
        else ZELK_InputManager::AutomaticGear(ZELK_Gearbox::SemiAutomaticDNRPGear::P);
        EXPECT_FALSE(pullsAway());
        player.Retry();
        EXPECT_TRUE(pullsAway());
        EXPECT_EQ(lever.Value(), 0);
    }
}

TEST(Banner, ShowsAResultOnceInRealTime) {
    Program program(content::kCrashYard);
    Banner& banner = TestPlayer::Find<Banner>();
    // The same result is set again before every frame, as a challenge would do that reports its
    // state continually. The banner must still fade in, stay and go once, and not begin anew.
    const auto alphaAfter = [&](int frames) {
        while (frames-- > 0) {
            banner.SetResult(Banner::Outcome::Failure, "False start.");
            program.world.Run(1);
        }
        return banner.group->alpha;
    };
    // With game time stopped the fades must go on, so they have to run on real time. Five frames
    // bring the alpha to 0.4.
    Time::scale = 0;
    EXPECT_NEAR(alphaAfter(5), 0.4f, 0.01f);
    EXPECT_EQ(alphaAfter(150), 1);
    EXPECT_TRUE(TestPlayer::Reads("TASK FAILED\nFalse start."));
    EXPECT_EQ(LayoutFaults(), "");
    EXPECT_EQ(alphaAfter(30), 0);
    // Clearing the result arms the banner again, so that the same failure set afterwards counts as
    // a new one.
    banner.SetResult(Banner::Outcome::None, "");
    EXPECT_EQ(alphaAfter(20), 1);
    Time::scale = 1;

    // The colour covers the first line and ends before the line break, which is kept as it came.
    EXPECT_EQ(Banner::FormatStatus("Won\r\nAgain?", Banner::Outcome::Success), "<color=#75D99C>Won</color>\r\nAgain?");
    EXPECT_EQ(Banner::FormatStatus("Lost", Banner::Outcome::Failure), "<color=#F07878>Lost</color>");
}
