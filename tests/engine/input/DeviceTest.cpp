// Reading devices by paths, the geometry of their controls, and what the interface is told.

#include <gtest/gtest.h>

#include "engine/core/Log.h"
#include "engine/input/Input.h"

using namespace engine;

namespace {

// Feeds devices by hand and checks both ways of reading them: asking for a control by its path,
// and going through the events meant for the interface. Set and Type change a device, Input::Read
// turns the changes into the state and events of one reading, and the tests look at these before
// they read again. ToLine and ReadEvents turn events into short texts, so that a whole sequence
// can be compared at once. Input is static, so the destructor resets it after each test.
class Devices : public testing::Test {
public:
    ~Devices() override { Input::Reset(); }
};

// Compares half-open ranges of bits, so neighbours that merely touch do not overlap: 0 to 8 and 8
// to 16 share nothing. Both names must exist, since the results of Find are dereferenced
// unchecked.
bool Overlap(const InputDevice& device, std::string_view a, std::string_view b) {
    const InputControl &first = *device.Find(a), &second = *device.Find(b);
    return first.firstBit < second.firstBit + second.bitCount && second.firstBit < first.firstBit + first.bitCount;
}

int logged;
// A plain function, so that the same address can be given to Add and later to Remove.
void CountLogged(const std::string&, const std::string&, Log::Kind) { ++logged; }

// "down -1 (10,20) +(0,0)"
std::string ToLine(const InputEvent& event) {
    // Indexed by the value of InputEvent::Kind, so the words must keep the order of that enum.
    static const char* const kKinds[] = {"down", "move", "up", "scroll", "key", "text"};
    const auto pair = [](Vector2 v) {
        // The cast cuts off fractions, so positions in these tests are whole numbers.
        return "(" + std::to_string(static_cast<int>(v.x)) + "," + std::to_string(static_cast<int>(v.y)) + ")";
    };
    const std::string kind = kKinds[static_cast<int>(event.kind)];
    if (event.key) return kind + " " + event.key->path;
    if (event.kind == InputEvent::Kind::Text) return kind + " " + event.text;
    return kind + " " + std::to_string(event.pointer) + " " + pair(event.position) + " +" + pair(event.delta);
}

using Lines = std::vector<std::string>;

// Copies the events into texts, because the next reading replaces them.
Lines ReadEvents() {
    Input::Read();
    Lines lines;
    for (const InputEvent& event : Input::Events()) lines.push_back(ToLine(event));
    return lines;
}

}

TEST_F(Devices, ReadNothingWhileNoneIsThere) {
    logged = 0;
    Log::written.Add(&CountLogged);
    Input::Read();
    EXPECT_EQ(Input::Value("<Keyboard>/w"), 0);
    EXPECT_EQ(Input::Vector("<Gamepad>/leftStick"), Vector2());
    EXPECT_FALSE(Input::Held("<Mouse>/leftButton"));
    EXPECT_FALSE(Input::PressedNow(""));
    EXPECT_EQ(Input::Device("Gamepad"), nullptr);
    // Well-formed paths without a device, and the empty path, read as zero or null and are not
    // worth a message.
    EXPECT_EQ(logged, 0);
    Input::Value("<Keyboard>/ww");
    Input::Value("<Keyboard>/ww");
    EXPECT_EQ(logged, 1);  // a typing error, told once
    Log::written.Remove(&CountLogged);
}

TEST_F(Devices, HaveABelievableGeometry) {
    struct Case {
        const char *path, *layout;
    };
    // Layouts are known without any device connected. A leading slash and the case of letters do
    // not matter, and an unknown device or control gives an empty text.
    for (const Case& each : {Case{"<Gamepad>/leftStick/up", "Button"},
                             {"/<gamepad>/LEFTSTICK", "Stick"},
                             {"<Keyboard>/w", "Key"},
                             {"<Gamepad>/leftStick/x", "Axis"},
                             {"<Gamepad>", "Gamepad"},
                             {"<Gamepad>/w", ""},
                             {"<Toaster>/w", ""},
                             {"w", ""},
                             {"", ""}})
        EXPECT_EQ(Input::LayoutOf(each.path), each.layout) << each.path;
    EXPECT_TRUE(Input::BasedOn("Key", "Button"));
    EXPECT_TRUE(Input::BasedOn("Mouse", "Pointer"));
    EXPECT_TRUE(Input::BasedOn("DualSenseGamepadHID", "Gamepad"));
    // The relation runs one way, from the special layout to the general one.
    EXPECT_FALSE(Input::BasedOn("Gamepad", "DualSenseGamepadHID"));

    const InputDevice& keyboard = Input::AddDevice("Keyboard");
    // The shift control spans the bits of both shift keys, so it overlaps each of them.
    EXPECT_TRUE(Overlap(keyboard, "shift", "leftShift"));
    EXPECT_TRUE(Overlap(keyboard, "shift", "rightShift"));
    EXPECT_FALSE(Overlap(keyboard, "shift", "leftCtrl"));
    EXPECT_FALSE(Overlap(keyboard, "w", "a"));
    const InputDevice& pad = Input::AddDevice("Gamepad");
    EXPECT_TRUE(Overlap(pad, "leftStick/up", "leftStick/y"));
    EXPECT_FALSE(Overlap(pad, "leftStick/up", "leftStick/x"));
    EXPECT_FALSE(Overlap(pad, "dpad/up", "dpad/down"));
    // Half of a stick is derived from the bits of its axis, while each direction of the dpad has
    // bits of its own.
    EXPECT_TRUE(pad.Find("leftStick/up")->synthetic);
    EXPECT_FALSE(pad.Find("dpad/up")->synthetic);
    EXPECT_EQ(pad.Find("leftStick/up")->parent, pad.Find("leftStick"));
}

TEST_F(Devices, ReadSticksAndTriggersWithoutTheirDeadZone) {
    InputDevice& pad = Input::AddDevice("DualSenseGamepadHID");
    struct Case {
        Vector2 pushed, read;
    };
    // The dead zone works on the length of the push, not on each axis: {0.1, -0.05} is about 0.11
    // long and reads as zero, while {1, 1} is cut to length 1, so each part becomes 0.7071.
    for (const Case& each :
         {Case{{0.1f, -0.05f}, {0, 0}}, {{0, 0.525f}, {0, 0.5f}}, {{-0.95f, 0}, {-1, 0}}, {{1, 1}, {0.70710678f, 0.70710678f}}}) {
        pad.Set("leftStick", each.pushed);
        Input::Read();
        const Vector2 read = Input::Vector("<Gamepad>/leftStick");
        EXPECT_NEAR(read.x, each.read.x, 1e-5f);
        EXPECT_NEAR(read.y, each.read.y, 1e-5f);
        // A half reads 0 rather than a negative number while the stick is on the other side.
        EXPECT_NEAR(Input::Value("<Gamepad>/leftStick/left"), std::max(0.0f, -each.read.x), 1e-5f);
    }
    for (const auto& [pushed, read] : {std::pair{0.12f, 0.0f}, {0.525f, 0.5f}, {0.95f, 1.0f}}) {
        pad.Set("leftTrigger", pushed);
        Input::Read();
        EXPECT_FLOAT_EQ(Input::Value("<Gamepad>/leftTrigger"), read);
    }
    // The stick still stands at {1, 1} from the last case. Setting x clears one axis, and down at
    // 1 replaces y by -1.
    pad.Set("leftStick/x", 0);
    pad.Set("leftStick/down", 1);  // one part after the other, as devices report them
    Input::Read();
    EXPECT_EQ(Input::Vector("<Gamepad>/leftStick"), Vector2(0, -1));
    pad.Set("dpad", Vector2{-1, 1});
    Input::Read();
    EXPECT_TRUE(Input::Held("<Gamepad>/dpad/left") && Input::PressedNow("<Gamepad>/dpad/up"));
    EXPECT_FALSE(Input::Held("<Gamepad>/dpad/right"));
}

// Deltas set before one reading add up, {1, 4} + {2, 6} = {3, 10}, and fall back to zero at the
// next reading. The mouse also answers for <Pointer>.
TEST_F(Devices, SumUpMovementsOfOneReading) {
    InputDevice& mouse = Input::AddDevice("Mouse");
    mouse.Set("scroll", Vector2{0, 120});
    mouse.Set("delta", Vector2{1, 4});
    mouse.Set("delta", Vector2{2, 6});
    Input::Read();
    EXPECT_EQ(Input::Vector("<Mouse>/scroll"), Vector2(0, 120));
    EXPECT_EQ(Input::Vector("<Pointer>/delta"), Vector2(3, 10));
    Input::Read();
    EXPECT_EQ(Input::Vector("<Mouse>/scroll"), Vector2());
    EXPECT_EQ(Input::Vector("<Mouse>/delta"), Vector2());
}

TEST_F(Devices, TellTheInterfaceInOrder) {
    InputDevice& mouse = Input::AddDevice("Mouse");
    InputDevice& keyboard = Input::AddDevice("Keyboard");
    mouse.Set("position", Vector2{10, 20});
    mouse.Set("leftButton", 1);
    mouse.Set("rightButton", 1);
    mouse.Set("position", Vector2{15, 18});
    mouse.Set("leftButton", 0);
    mouse.Set("scroll", Vector2{0, -120});
    keyboard.Set("enter", 1);
    keyboard.Set("enter", 1);  // repeats
    keyboard.Set("enter", 0);
    keyboard.Type("ä");
    // Without a button the mouse moves as pointer -1. While both are held, one movement is told
    // for each button, -1 for left and -2 for right. A repeated key is told again, its release is
    // not.
    EXPECT_EQ(ReadEvents(), (Lines{"move -1 (10,20) +(10,20)", "down -1 (10,20) +(0,0)", "down -2 (10,20) +(0,0)",
                                   "move -1 (15,18) +(5,-2)", "move -2 (15,18) +(5,-2)", "up -1 (15,18) +(0,0)",
                                   "scroll -1 (15,18) +(0,-120)", "key enter", "key enter", "text ä"}));
    Input::RemoveDevice(mouse);
    // The right button was still down, so removing the mouse lifts it at its last position;
    // otherwise the interface would wait for that release.
    EXPECT_EQ(ReadEvents(), Lines{"up -2 (15,18) +(0,0)"});
    EXPECT_EQ(ReadEvents(), Lines{});
}

TEST_F(Devices, FollowTheFirstFingerAsPointer) {
    InputDevice& screen = Input::AddDevice("Touchscreen");
    screen.Set("finger0/position", Vector2{100, 50});
    screen.Set("finger0/press", 1);
    screen.Set("finger1/position", Vector2{300, 60});
    screen.Set("finger1/press", 1);
    screen.Set("finger0/position", Vector2{104, 53});
    screen.Set("finger1/position", Vector2{310, 60});
    EXPECT_EQ(ReadEvents(),
              (Lines{"down 0 (100,50) +(0,0)", "down 1 (300,60) +(0,0)", "move 0 (104,53) +(4,3)", "move 1 (310,60) +(10,0)"}));
    EXPECT_EQ(Input::Vector("<Pointer>/position"), Vector2(104, 53));
    EXPECT_EQ(Input::Vector("<Pointer>/delta"), Vector2(4, 3));
    EXPECT_TRUE(Input::Held("<Pointer>/press"));
    screen.Set("finger0/press", 0);
    EXPECT_EQ(ReadEvents(), Lines{"up 0 (104,53) +(0,0)"});
    // The pointer stays with the first finger and does not pass to the second, which is still
    // down.
    EXPECT_FALSE(Input::Held("<Pointer>/press"));
    EXPECT_TRUE(Input::Held("<Touchscreen>/finger1/press"));
}

TEST_F(Devices, StayQuietWhileSwitchedOff) {
    InputDevice& sensor = Input::AddDevice("Accelerometer");
    sensor.Set("acceleration", Vector2{0.5f, 0});
    Input::Read();
    EXPECT_EQ(Input::Vector("<Accelerometer>/acceleration"), Vector2());
    // This sensor starts switched off and reads zero until enabled is set. The vector is set again
    // afterwards, so the test does not rely on the first one being kept.
    sensor.enabled = true;
    sensor.Set("acceleration", Vector2{0.5f, 0});
    Input::Read();
    EXPECT_EQ(Input::Vector("<Accelerometer>/acceleration"), Vector2(0.5f, 0));
}
