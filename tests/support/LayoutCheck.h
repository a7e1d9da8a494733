// Finds what a person would stumble over in the panels that are shown:
//
//     for (const TestScreen::Size& size : TestScreen::kLandscape) {
//         const TestScreen screen(size);  // first: content looks at the screen when it is built
//         TestWorld world;
//         ...
//         EXPECT_EQ(LayoutFaults(), "") << size.name;
//     }
#pragma once

#include <string>

#include "engine/math/Rectangle.h"

// Sets the screen for as long as it lives.
class TestScreen {
public:
    struct Size {
        const char* name;
        int width, height;  // pixels
        float dpi = 0;      // above 0: a phone
        engine::Edges covered;
    };
    static constexpr Size kDesktop{"1080p", 1920, 1080, 0, {}}, kLaptop{"720p", 1280, 720, 0, {}};
    static constexpr Size kPhone{"phone", 2400, 1080, 440, {.left = 110}}, kUpright{"upright", 1080, 2400, 440, {.top = 110}};
    static constexpr Size kSmallPhone{"small phone", 1280, 720, 294, {}};  // 5 inches
    static constexpr Size kLandscape[] = {kDesktop, kLaptop, kPhone};

    explicit TestScreen(const Size& size) { Set(size); }
    ~TestScreen() { Set(kDesktop); }
    static void Set(const Size& size);
};

// One line for each text that leaves its place and each control that overlaps another or lies outside the safe area; on a
// phone also for what is too small to touch or to read, in millimetres. Of all screen canvases, or of the top menu if one is open.
std::string LayoutFaults(float leastTouch = 5.5f, float leastType = 1.5f);
