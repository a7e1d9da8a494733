/*
 * Operates menus by setting values on a simulated input device and running frames, so that the
 * interface reacts as it would to real events. Press, Choose and Slide find a control by name,
 * reach it and then act on it: pointers scroll it into view, keys and gamepad walk the selection
 * to it. Button changes go through Hold, which runs a frame, so a press and its release fall into
 * different frames. What cannot be found or reached becomes a test failure and not an exception,
 * so the methods check for it and return early.
 */
#include "tests/support/TestUser.h"

#include <gtest/gtest.h>

#include <array>
#include <map>

#include "engine/core/Screen.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/Element.h"
#include "engine/ui/Hotkey.h"
#include "engine/ui/Menu.h"
#include "engine/ui/ScrollArea.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"

using namespace engine;

namespace {

constexpr int kFadeFrames = 15;  // in which a page comes or goes
// Indexed by the value of Means, so the order has to follow that enumeration.
constexpr const char* kLayouts[] = {"Keyboard", "Gamepad", "Mouse", "Touchscreen"};

// These values index kArrows, kDpad, kWays and the counts in WalkTo. The two horizontal ones come
// first because WalkTo skips them by starting at kUpward.
enum Direction { kToLeft, kToRight, kUpward, kDownward };
constexpr const char *kArrows[] = {"leftArrow", "rightArrow", "upArrow", "downArrow"},
                     *kDpad[] = {"dpad/left", "dpad/right", "dpad/up", "dpad/down"};
constexpr Vector2 kWays[] = {{-1, 0}, {1, 0}, {0, 1}, {0, -1}};

// share runs from 0 to 1 across the element's area in both directions; the default is its middle.
Vector2 PixelOf(const SceneObject& object, Vector2 share = Vector2{0.5f}) {
    const Element& element = *object.Get<Element>();
    const Rectangle area = element.Area();
    return element.ToScreen({area.x + share.x * area.width, area.y + share.y * area.height});
}

// A pointer on its middle would get it.
bool InSight(const SceneObject& object) {
    const Vector2 pixel = PixelOf(object);
    std::vector<SceneObject*> hits;
    CanvasInput::Current()->HitsAt(pixel, hits);
    const bool onScreen =
        pixel.x >= 0 && pixel.y >= 0 && pixel.x <= static_cast<float>(Screen::width) && pixel.y <= static_cast<float>(Screen::height);
    // The first hit decides: if something else lies in front of the middle, the control counts as
    // hidden although it is on the screen.
    return onScreen && !hits.empty() && hits.front()->Inside(object);
}

}

TestUser::TestUser(Means newMeans, std::function<void()> frame)
    : means(newMeans), device(Input::AddDevice(kLayouts[static_cast<int>(newMeans)])), runFrame(std::move(frame)) {}

SceneObject* TestUser::Find(std::string_view name) {
    SceneObject* found = nullptr;
    World::Each<Control>([&](Control& control) {
        // The slash makes whole names match: "Menu" finds ".../Menu" but not ".../MainMenu". A
        // match is replaced as long as it is covered, so the first uncovered one wins; if all are
        // covered, the last one stays.
        if (control.Host().Path().ends_with("/" + std::string(name)) && (!found || Menu::Covers(*found))) found = &control.Host();
    });
    return found;
}

// ADD_FAILURE does not stop the test, so callers have to handle null.
SceneObject* TestUser::Require(std::string_view name) const {
    SceneObject* object = Find(name);
    if (!object) ADD_FAILURE() << "No control \"" << name << "\" is shown.";
    return object;
}

void TestUser::Wait(int frames) {
    while (frames-- > 0) runFrame();
}

void TestUser::Hold(std::string_view control, bool held) {
    device.Set(control, held ? 1.0f : 0.0f);
    runFrame();
}

void TestUser::Tap(std::string_view control) {
    Hold(control, true);
    Hold(control, false);
}

void TestUser::Point(Vector2 pixel, bool pressed) {
    // The movement has to be computed before the next line overwrites the old position.
    if (means == Means::Mouse) device.Set("delta", pixel - device.Find("position")->vector);
    device.Set(means == Means::Touch ? "finger0/position" : "position", pixel);
    Hold(means == Means::Touch ? "finger0/press" : "leftButton", pressed);
}

void TestUser::Drag(Vector2 from, Vector2 to) {
    // Three frames with the button down, at the start, halfway and at the end; a single jump would
    // show no movement on the way. The wait that follows holds the pointer still, so the list has
    // lost its speed when it is let go.
    for (const float share : {0.0f, 0.5f, 1.0f}) Point(Mix(from, to, share), true);
    Wait(2 * kFadeFrames);  // without a throw
    Point(to, false);
}

void TestUser::Step(int direction) {
    Tap(means == Means::Keys ? kArrows[direction] : kDpad[direction]);
    ExpectSelectionInSight();
}

void TestUser::ExpectSelectionInSight() const {
    // Pointers have no selection to check, and without an open menu none is expected.
    if (Points() || !Menu::Top()) return;
    const SceneObject* marked = CanvasInput::Marked();
    ASSERT_TRUE(marked) << "Nothing is selected in " << Menu::Top()->Host().Path();
    EXPECT_TRUE(!Menu::Covers(*marked) && InSight(*marked)) << "The selection is out of sight: " << marked->Path();
}

void TestUser::Press(std::string_view name) {
    if (SceneObject* object = Require(name)) Press(*object);
}

void TestUser::Press(SceneObject& object) {
    std::string hotkey;
    // The first hotkey with a name for this device is taken. It works from anywhere, so the
    // control need not be reached first.
    for (const Hotkey* known : Hotkey::All())
        if (&known->Host() == &object && hotkey.empty() && !Points()) hotkey = means == Means::Keys ? known->key : known->pad;

    if (!hotkey.empty()) {
        Tap(hotkey);
    } else if (!Reach(object)) {
        return;
    } else if (Points()) {
        const Vector2 pixel = PixelOf(object);
        Point(pixel, true);
        Point(pixel + Vector2{1, 0}, false);  // no hand is quite still
    } else {
        Tap(means == Means::Keys ? "enter" : "buttonSouth");
    }
    // The press may open or close a page; the selection is judged only after the fade.
    Wait(kFadeFrames);
    ExpectSelectionInSight();
}

void TestUser::Choose(std::string_view name, int option) {
    const Ref<SceneObject> object = Require(name);
    if (!object) return;
    Press(*object);
    std::vector<Toggle*> items;
    // Collected after the press, because the entries belong to the opened list. option counts from
    // 0, so 2 needs at least three entries.
    object->Each<Toggle>([&](Toggle& item) { items.push_back(&item); });
    ASSERT_LT(option, std::ssize(items)) << "The list of " << name << " did not open, or is too short.";
    Press(items[static_cast<std::size_t>(option)]->Host());
    // A choice may hide the dropdown itself; then the selection has nowhere to return to.
    if (!Points() && object->ActiveInTree()) {
        EXPECT_EQ(CanvasInput::Marked(), object.get()) << "The selection did not come back to " << name;
    }
}

void TestUser::Slide(std::string_view name, float share) {
    SceneObject* object = Require(name);
    if (!object || !Reach(*object)) return;
    const Slider& slider = *object->Get<Slider>();
    if (Points()) {
        // The handle moves along its parent, so the target is a share of that parent's width and
        // not of the whole slider.
        const SceneObject& track = slider.handle ? *slider.handle->Host().Parent() : *object;
        return Drag(PixelOf(slider.handle ? slider.handle->Host() : track), PixelOf(track, {share, 0.5f}));
    }
    const float range = slider.Max() - slider.Min(), step = slider.wholeNumbers ? 1 : slider.keyStep * range;
    // Rounded to the nearest number of key presses. For whole numbers from 0 to 10, a value of 2
    // and a share of 0.8, it is (0 + 8 - 2) / 1 = 6 steps to the right.
    const int steps = RoundToInt((slider.Min() + share * range - slider.Value()) / step);
    for (int i = 0; i < std::abs(steps); ++i) Step(steps < 0 ? kToLeft : kToRight);
}

bool TestUser::Reach(SceneObject& object) {
    const bool reached = Points() ? ScrollTo(object) : WalkTo(object);
    EXPECT_TRUE(reached) << object.Path() << " is out of reach for " << kLayouts[static_cast<int>(means)];
    return reached;
}

bool TestUser::ScrollTo(SceneObject& object) {
    const ScrollArea* area = object.FindAbove<ScrollArea>();
    // Without a scroll area the loop is skipped and the control has to be in sight already. Sixty
    // tries bound the search.
    for (int tries = 0; area && tries < 60 && !InSight(object); ++tries) {
        const SceneObject& window = area->viewport->Host();
        const bool below = PixelOf(object).y < PixelOf(window).y;
        const Vector2 low = PixelOf(window, {0.1f, 0.25f}), high = PixelOf(window, {0.1f, 0.75f});
        if (means == Means::Touch) {
            // A finger pulls the content along, so something further down is fetched by dragging
            // upwards. Pixels count upwards here.
            Drag(below ? low : high, below ? high : low);
        } else {
            device.Set("scroll", Vector2{0, below ? -120 : 120});
            // Puts the mouse over the window that is to scroll, and runs the frame that delivers
            // the wheel movement.
            Point(low, false);
        }
    }
    return InSight(object);
}

// Towards it; where that led in a circle, another way. Sliders are left upwards or downwards.
bool TestUser::WalkTo(SceneObject& object) {
    std::map<const SceneObject*, std::array<int, 4>> tried;
    // Ends without success after 300 steps, or as soon as no menu is open.
    for (int steps = 0; steps < 300 && Menu::Top(); ++steps) {
        const SceneObject* at = CanvasInput::Marked();
        if (at == &object) return true;
        // Also the move that is made when nothing is selected yet.
        int best = kDownward;
        if (at) {
            const Vector2 way = PixelOf(object) - PixelOf(*at);
            std::array<int, 4>& counts = tried[at];
            // The lower pair wins: first the direction taken least often from this control, then
            // the one that points best at the target. For way (30, -100) down ranks -100 and right
            // -30, so down is taken; back at the same control, down has a count of 1 and right
            // comes next.
            const auto rank = [&](int direction) { return std::pair(counts[direction], -glm::dot(way, kWays[direction])); };
            // On a slider, left and right would change its value, so the search starts at kUpward.
            for (int direction = at->Get<Slider>() ? kUpward : kToLeft; direction < 4; ++direction)
                if (rank(direction) < rank(best)) best = direction;
            ++counts[best];
        }
        Step(best);
    }
    return false;
}
