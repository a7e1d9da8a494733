// What the operating system reports, as controls of devices.

#include <gtest/gtest.h>

#include <cstdlib>
#include <sstream>

#include "engine/core/Screen.h"
#include "engine/input/Input.h"
#include "engine/input/SdlDevices.h"

using namespace engine;

namespace {

// A screen that nobody sees: SDL keeps the keyboard's map and the touches with it.
struct Video {
    Video() {
        SdlDevices::PrepareSdl();
        // Has to come before SDL_InitSubSystem, which picks the driver; the 1 replaces a value
        // that is already set.
        setenv("SDL_VIDEODRIVER", "dummy", 1);  // SDL 2.0.20 has no hint for it
        SDL_InitSubSystem(SDL_INIT_VIDEO);
    }
    ~Video() { SDL_QuitSubSystem(SDL_INIT_VIDEO); }
};

class System : public testing::Test {
public:
    ~System() override { Input::Reset(); }

    // Empties SDL's queue before a single reading, so all waiting events land in the same one.
    // Tests that build their events by hand call Handle directly instead.
    void Pump() {
        SDL_Event event;
        while (SDL_PollEvent(&event)) devices.Handle(event);
        Input::Read();
    }
    // SDL gives touches as fractions of the window, from 0 to 1 and with y counted from the top.
    void Touch(Uint32 type, SDL_FingerID finger, float x, float y) {
        devices.Handle({.tfinger = {.type = type, .touchId = 1, .fingerId = finger, .x = x, .y = y}});
    }

    // Must stay above devices: members are built in this order and destroyed in reverse, so SDL's
    // video is running for as long as devices exists.
    Video video;
    SdlDevices devices;
};

}

TEST_F(System, NamesKeysByTheirPlace) {
    // The scancode says W and the symbol says z, as on a keyboard with other letters; the scancode
    // decides the control's name.
    devices.Handle({.key = {.type = SDL_KEYDOWN, .state = SDL_PRESSED, .keysym = {.scancode = SDL_SCANCODE_W, .sym = SDLK_z}}});
    Input::Read();
    EXPECT_TRUE(Input::Held("<Keyboard>/w"));
    devices.Handle({.key = {.type = SDL_KEYUP, .state = SDL_RELEASED, .keysym = {.scancode = SDL_SCANCODE_W, .sym = SDLK_z}}});
    Input::Read();
    EXPECT_FALSE(Input::Held("<Keyboard>/w"));
    EXPECT_EQ(Input::Device("Keyboard")->Find("leftBracket")->label, "[");
}

TEST_F(System, CountsTheMouseFromBelow) {
    devices.Handle({.motion = {.type = SDL_MOUSEMOTION, .x = 100, .y = 80, .xrel = 3, .yrel = -5}});
    devices.Handle({.wheel = {.type = SDL_MOUSEWHEEL, .preciseY = -1}});
    devices.Handle({.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_RIGHT, .state = SDL_PRESSED}});
    Input::Read();
    // SDL counts y downwards, so positions are subtracted from the height and the -5 of yrel
    // becomes 5. One step of the wheel counts as 120.
    EXPECT_EQ(Input::Vector("<Mouse>/position"), Vector2(100, Screen::height - 80));
    EXPECT_EQ(Input::Vector("<Mouse>/delta"), Vector2(3, 5));
    EXPECT_EQ(Input::Vector("<Mouse>/scroll"), Vector2(0, -120));
    EXPECT_TRUE(Input::Held("<Mouse>/rightButton"));
}

TEST_F(System, GivesFingersTheSmallestFreeNumber) {
    Touch(SDL_FINGERDOWN, 700, 0.5f, 0.25f);
    Touch(SDL_FINGERDOWN, 701, 0.1f, 1);
    Touch(SDL_FINGERUP, 700, 0.5f, 0.25f);
    Touch(SDL_FINGERDOWN, 702, 0.2f, 1);
    Touch(SDL_FINGERMOTION, 999, 0.2f, 1);  // never came down
    Input::Read();
    std::vector<int> pressed;
    for (const InputEvent& event : Input::Events())
        if (event.kind == InputEvent::Kind::PointerDown) pressed.push_back(event.pointer);
    // Finger 700 gets 0 and 701 gets 1. Lifting 700 frees 0, which 702 then takes. The unknown 999
    // gets no number and tells nothing.
    EXPECT_EQ(pressed, (std::vector{0, 1, 0}));
    // A quarter from the top is three quarters from the bottom.
    EXPECT_EQ(Input::Events()[0].position, Vector2(0.5f * Screen::width, 0.75f * Screen::height));
}

TEST_F(System, FollowsAGamepadThatComesAndGoes) {
    const int index = SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER, SDL_CONTROLLER_AXIS_MAX, SDL_CONTROLLER_BUTTON_MAX, 0);
    ASSERT_GE(index, 0) << SDL_GetError();
    Pump();
    ASSERT_NE(Input::Device("Gamepad"), nullptr);
    // SDL reports a game controller as a joystick as well, so the same hardware must not be added
    // twice.
    EXPECT_EQ(Input::Device("Joystick"), nullptr);  // not under its other name, too

    // A handle of the test's own, used to move the virtual controls. SDL counts how often a
    // joystick is opened, so closing it later gives back just this one.
    SDL_Joystick* hardware = SDL_JoystickOpen(index);
    SDL_JoystickSetVirtualButton(hardware, SDL_CONTROLLER_BUTTON_X, 1);
    // SDL's stick axis is negative upwards, so -32768 reads as y = 1.
    SDL_JoystickSetVirtualAxis(hardware, SDL_CONTROLLER_AXIS_LEFTY, -32768);
    SDL_JoystickSetVirtualAxis(hardware, SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 32767);
    // Virtual values take effect with this update, so it must come before Pump.
    SDL_JoystickUpdate();
    Pump();
    EXPECT_TRUE(Input::Held("<Gamepad>/buttonWest"));
    EXPECT_EQ(Input::Vector("<Gamepad>/leftStick"), Vector2(0, 1));
    EXPECT_EQ(Input::Value("<Gamepad>/rightTrigger"), 1);

    SDL_JoystickClose(hardware);
    SDL_JoystickDetachVirtual(index);
    Pump();
    EXPECT_EQ(Input::Device("Gamepad"), nullptr);
    // The button was never let go; removing the pad has to end the press.
    EXPECT_FALSE(Input::Held("<Gamepad>/buttonWest"));
}

TEST(Accelerometer, FeelsThePullToTheRightEdge) {
    struct Case {
        SDL_DisplayOrientation orientation;
        Vector2 upright;  // what the sensor reads while the picture's right edge points down
    };
    // The sensor's axes stay with the device while the picture turns: in portrait -9.80665 on x
    // gives 1, in landscape 9.80665 on y does. The flipped cases change the sign.
    for (const Case& each : {Case{SDL_ORIENTATION_PORTRAIT, {-9.80665f, 0}},
                             {SDL_ORIENTATION_PORTRAIT_FLIPPED, {9.80665f, 0}},
                             {SDL_ORIENTATION_LANDSCAPE, {0, 9.80665f}},
                             {SDL_ORIENTATION_LANDSCAPE_FLIPPED, {0, -9.80665f}}})
        EXPECT_EQ(SdlDevices::PullInPicture(each.upright, each.orientation), Vector2(1, 0)) << each.orientation;
}

TEST(KernelDevices, APhonesButtonsAreNoKeyboard) {
    const std::string phone = "N: Name=\"gpio-keys\"\nB: KEY=1c000000000000 0\n\nN: Name=\"touch\"\nB: KEY=400 0 0 0 0 0\n";
    // Each stream can be read through once, hence two. The second repeats the phone's entries
    // before the keyboard's, so the search must not stop at the first KEY line.
    std::istringstream alone(phone), docked(phone + "\nB: KEY=402000000 3803078f800d001 feffffdfffefffff fffffffffffffffe\n");
    EXPECT_FALSE(engine::SdlDevices::ListsKeyboard(alone));
    EXPECT_TRUE(engine::SdlDevices::ListsKeyboard(docked));
}
