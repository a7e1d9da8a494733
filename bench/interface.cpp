// A long page of settings: 170 rows of a dozen elements.
#include <benchmark/benchmark.h>

#include "engine/core/Application.h"
#include "engine/core/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/ClipBox.h"
#include "engine/ui/Element.h"
#include "engine/ui/Image.h"
#include "engine/ui/Layout.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Stack.h"
#include "engine/ui/Text.h"

using namespace engine;

namespace {

struct Page {
    Application app{{.simulatedClock = true, .layout = &Canvas::LayOutAll}};
    SceneObject& canvas = World::Create("Canvas");
    Element* list = nullptr;
    std::vector<Text*> notes;

    Page() {
        canvas.Add<Canvas>();
        Build();
    }

    static Element& Add(SceneObject& parent, const char* name) { return parent.AddChild(name).Add<Element>(); }

    void Build() {
        list = &Add(canvas, "List");
        list->sizeDelta = {600, 100};
        list->Host().Add<ClipBox>();
        list->Host().Add<LayoutHints>().fitHeight = true;
        list->Host().Add<Stack>().stretchWidth = true;
        for (int i = 0; i < 170; ++i) AddRow(i);
    }

    void AddRow(int number) {
        SceneObject& row = Add(list->Host(), "Row").Host();
        row.Add<Image>();
        row.Add<Stack>().stretchWidth = true;
        SceneObject& head = Add(row, "Head").Host();
        head.Add<Stack>().horizontal = true;
        for (const char* label : {"Front anti-roll bar", "N/m", "0.35"}) Add(head, label).Host().Add<Text>().Set(label);
        SceneObject& bar = Add(head, "Slider").Host();
        bar.Add<LayoutHints>().min = {150, 20};
        auto& slider = bar.Add<Slider>();
        for (Ref<Element>* part : {&slider.fill, &slider.handle}) {
            *part = &Add(bar, "Part");
            (*part)->Host().Add<Image>();
        }
        SceneObject& note = Add(row, "Note").Host();
        note.Add<Stack>().stretchWidth = true;
        for (const char* icon : {"Lock", "Star"}) Add(note, icon).Host().Add<Image>();
        Text& text = Add(note, "Text").Host().Add<Text>();
        text.Set("A stiffer bar makes the car turn in faster and lose grip earlier. Row " + std::to_string(number));
        notes.push_back(&text);
    }
};

}

static void BuildPage(benchmark::State& state) {
    Page page;
    for (auto _ : state) {
        state.PauseTiming();
        World::DestroyNow(&page.list->Host());
        page.app.RunFrame();
        state.ResumeTiming();
        page.Build();
        Layout::Rebuild(*page.list);
    }
}
BENCHMARK(BuildPage)->Unit(benchmark::kMillisecond);

static void LayOutPageWithNewTexts(benchmark::State& state) {
    Page page;
    int round = 0;
    for (auto _ : state) {
        const std::string text = "All notes changed, so each is measured and its row gets another height: " + std::to_string(++round);
        for (Text* note : page.notes) note->Set(text);
        Layout::Rebuild(*page.list);
    }
}
BENCHMARK(LayOutPageWithNewTexts)->Unit(benchmark::kMillisecond);

static void FrameWithoutChanges(benchmark::State& state) {
    Page page;
    page.app.RunFrame();
    for (auto _ : state) Canvas::LayOutAll();
}
BENCHMARK(FrameWithoutChanges)->Unit(benchmark::kMillisecond);

static void FrameOfDashboard(benchmark::State& state) {
    Application app{{.simulatedClock = true}};
    SceneObject& canvas = World::Create("Canvas");
    canvas.Add<Canvas>();
    for (int i = 0; i < 60; ++i) {
        SceneObject& box = Page::Add(canvas, "Box").Host();
        box.Add<Image>();
        Page::Add(box, "Label").Host().Add<Text>().Set("214 km/h");
    }
    for (auto _ : state) Canvas::LayOutAll();
}
BENCHMARK(FrameOfDashboard)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
