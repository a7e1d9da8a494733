/*
 * Drives sliders, a scrolling list and a dropdown with simulated mouse and touch input, then
 * checks their values and the number of change events. Input takes effect when a frame runs, so
 * the tests read results after one. Pointer positions count from the lower left of a screen 600
 * high, while Add places elements from the upper left: a bar 20 high at the top has its middle at
 * y 590. The last test counts mesh builds and memory allocations instead.
 */
#include "engine/core/Allocations.h"
#include "engine/ui/ClipBox.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/FadeGroup.h"
#include "engine/ui/ScrollArea.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"
#include "tests/engine/ui/Screen.h"

using namespace engine;

struct Controls : Interface {};

TEST_F(Controls, ASliderMovesToThePressBeforeOthersHearOfIt) {
    struct Scrubber : Component {
        // Lies outside the slider's range, so a handler that never ran cannot pass for one that
        // heard a value.
        float heard = -1;
        void OnPointerDown(PointerEvent&) override { heard = Host().Get<Slider>()->Value(); }
    };
    SceneObject& bar = Add(canvas, "Bar", 0, 0, 200, 20).Host();
    bar.Add<Image>();
    auto& slider = bar.Add<Slider>();
    auto& scrubber = bar.Add<Scrubber>();
    Element& handle = Add(bar, "Handle", 0, 0, 10, 20);
    slider.handle = &handle;
    handle.position = {0, 0};
    int changes = 0;
    slider.changed.Add(*input, [&](float) { ++changes; });

    slider.SetRange(0, 100);
    slider.SetSilently(50);
    // Narrowing the range pulls the value from 50 down to 10, and this counts as silent too: no
    // change is reported.
    slider.SetRange(0, 10);
    EXPECT_EQ(slider.Value(), 10);
    EXPECT_EQ(changes, 0);

    // 120 of 200 pixels is 0.6 of the way, which is 6 in the range 0 to 10. The scrubber must
    // already read 6 in its own handler for the same press.
    Press({120, 590});
    EXPECT_NEAR(scrubber.heard, 6, 0.001f);
    EXPECT_EQ(changes, 1);
    EXPECT_NEAR(handle.ToScreen().x, 120, 0.01f);
    Release();

    Press({123, 590});  // on the handle it keeps its grip
    EXPECT_EQ(changes, 1);
    // 20 pixels are a tenth of the bar, so the value rises by 1 to 7. Without the 3 pixels of grip
    // kept from the press it would be 7.15.
    Move({143, 590});
    EXPECT_NEAR(slider.Value(), 7, 0.001f);
    Release();

    bar.Add<FadeGroup>().interactable = false;
    // Would set the value to 1 if the group still let the pointer through.
    Click({20, 590});
    EXPECT_NEAR(slider.Value(), 7, 0.001f);
}

TEST_F(Controls, AThumbThatScrollsAListLeavesItsSlidersAlone) {
    SceneObject& window = Add(canvas, "List", 0, 0, 200, 300).Host();
    Element& content = Add(window, "Content", 0, 0, 200, 600);
    auto& list = window.Add<ScrollArea>();
    list.viewport = window.Get<Element>();
    list.content = &content;
    SceneObject& bar = Add(content.Host(), "Bar", 0, 200, 200, 20).Host();
    bar.Add<Image>();
    auto& slider = bar.Add<Slider>();
    slider.fill = &Add(bar, "Fill", 0, 0, 200, 20);
    int changes = 0;
    slider.changed.Add(*input, [&](float) { ++changes; });

    InputDevice& screen = Input::AddDevice("Touchscreen");
    // Starts in the middle of the bar, 210 below the top, and holds the finger for three frames
    // before lifting it in a fourth. The position is set before the press, so that the touch
    // doesn't begin where the last one ended.
    const auto swipe = [&](Vector2 way) {
        for (const float share : {0.0f, 0.5f, 1.0f}) {
            screen.Set("finger0/position", Vector2(100, 390) + way * share);
            screen.Set("finger0/press", 1);
            app.RunFrame();
        }
        screen.Set("finger0/press", 0);
        app.RunFrame();
    };
    // Mostly upwards, so the list takes it. No change at all may be reported, not even for the
    // first touch on the bar. 80 of the 300 hidden pixels would bring the list from 1 to about
    // 0.73.
    swipe({10, 80});
    EXPECT_EQ(changes, 0);
    EXPECT_LT(list.Value(), 0.9f);
    // The list has to be at rest and back at the top, or the bar would not lie under the next
    // finger.
    list.StopMovement();
    list.Set(1);
    // Mostly sideways, so the slider takes it and ends at 160 of 200 pixels, while the list must
    // not move at all.
    swipe({60, 20});
    EXPECT_NEAR(slider.Value(), 0.8f, 0.001f);
    EXPECT_EQ(list.Value(), 1);
    swipe({});  // a tap
    EXPECT_NEAR(slider.Value(), 0.5f, 0.001f);
}

TEST_F(Controls, ADropdownOpensAboveTheClipThatItStandsIn) {
    struct Careful : Dropdown {
        std::size_t itemsAtBlocker = 0;
        // Counts the toggles at the moment the blocker is made. Three means that the items exist
        // by then, and that the one in the inactive template is not counted.
        SceneObject& CreateBlocker(Canvas& root) override {
            Host().Each<Toggle>([&](Toggle&) { ++itemsAtBlocker; });
            return Dropdown::CreateBlocker(root);
        }
    };
    SceneObject& window = Add(canvas, "Window", 0, 0, 200, 40).Host();
    window.Add<ClipBox>();
    SceneObject& object = Add(window, "Dropdown", 0, 0, 200, 40).Host();
    object.Add<Image>();
    auto& dropdown = object.Add<Careful>();
    Element& list = Add(object, "Template", 0, 40, 200, 300);
    list.Host().SetActive(false);
    list.Host().Add<Image>();
    SceneObject& item = Add(list.Host(), "Item", 0, 5, 200, 30).Host();
    item.Add<Image>();
    item.Add<Toggle>();
    item.AddChild("Label").Add<Text>();
    dropdown.listTemplate = &list;
    dropdown.caption = &object.AddChild("Caption").Add<Text>();
    dropdown.SetOptions(std::vector<std::string>{"Low", "Medium", "High"});
    std::vector<int> chosen;
    dropdown.changed.Add(*input, [&](int index) { chosen.push_back(index); });

    Click({100, 580});
    ASSERT_TRUE(dropdown.Opened());
    EXPECT_EQ(dropdown.itemsAtBlocker, 3u);
    // Three items of 30, with the template's 5 above them and another 5 below.
    EXPECT_EQ(object.FindChild("Dropdown List")->Get<Element>()->Size().y, 100);
    // From the top: 40 for the dropdown, 5 for the margin, then two items of 30 and half of the
    // third.
    Click({100, 600 - 40 - 5 - 75});  // the third item, far outside the clip
    EXPECT_EQ(chosen, std::vector{2});
    EXPECT_EQ(dropdown.caption->Value(), "High");
    EXPECT_FALSE(dropdown.Opened());

    Click({100, 580});
    Click({900, 100});  // beside the list
    EXPECT_FALSE(dropdown.Opened());
    EXPECT_EQ(object.FindChild("Dropdown List"), nullptr);
    EXPECT_EQ(chosen.size(), 1u);
}

TEST_F(Controls, AnUnchangedInterfaceBuildsAndAllocatesNothing) {
    struct Graph : Drawable {
        int builds = 0;
        void OnBuild(Quads& quads) override {
            ++builds;
            quads.Add({0, 0}, {0, 1}, {1, 1}, {1, 0}, color);
        }
    };
    auto& graph = Add(canvas, "Graph", 0, 0, 100, 100).Host().Add<Graph>();
    Text* labels[100];
    for (Text*& label : labels) label = &Add(canvas, "Label", 0, 0, 100, 20).Host().Add<Text>();
    const auto run = [&](int frames, auto value) {
        for (int frame = 0; frame < frames; ++frame) {
            for (Text* label : labels) label->Set(value(frame));
            app.RunFrame();
        }
    };
    // Shows both texts before anything is counted, so that first-time work is done. The last
    // frame, number 2, leaves "187 km/h", which the next run repeats.
    run(3, [](int frame) { return frame % 2 ? "214 km/h" : "187 km/h"; });
    const int builds = graph.builds;

    std::int64_t before = Allocations::ThisThread();
    run(300, [](int) { return "187 km/h"; });
    EXPECT_EQ(Allocations::ThisThread() - before, 0);
    EXPECT_EQ(graph.builds, builds);

    before = Allocations::ThisThread();
    run(10, [](int frame) { return frame % 2 ? "214 km/h" : "187 km/h"; });
    EXPECT_EQ(Allocations::ThisThread() - before, 0);

    // Two calls before one frame cost one build. The count also shows that the changing labels
    // above did not rebuild the graph.
    graph.Changed();
    graph.Changed();
    app.RunFrame();
    EXPECT_EQ(graph.builds, builds + 1);
    // Assigning the color is enough; Changed is not called here.
    graph.color = {1, 0, 0, 1};
    app.RunFrame();
    EXPECT_EQ(graph.builds, builds + 2);
}
