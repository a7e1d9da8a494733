// The driving canvas, the feature lab, and a long page of settings: 170 rows of a dozen elements.
#include <benchmark/benchmark.h>

#include "content/Content.h"
#include "content/panels/DrivingCanvas.h"
#include "content/panels/PanelKit.h"
#include "content/scenes/SceneKit.h"
#include "content/workshop/Catalog.h"
#include "damage/tire/ZELK_TireDeformation.h"
#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/World.h"
#include "engine/player/Player.h"
#include "engine/render/Graphics.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasInput.h"
#include "engine/ui/ClipBox.h"
#include "engine/ui/Element.h"
#include "engine/ui/Image.h"
#include "engine/ui/Layout.h"
#include "engine/ui/LayoutHints.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Stack.h"
#include "engine/ui/Text.h"
#include "engine/ui/TextField.h"
#include "featurelab/ZELK_FeatureLab.h"
#include "featurelab/ZELK_UI_FeatureSettings.h"
#include "featurelab/panel/ZELK_FeatureLabUI.h"
#include "ui/customization/Managers.h"
#include "ui/hud/ZELK_UI_ModernDashboard.h"
#include "ui/settings/ZELK_UI_SettingsLayout.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

// The application is declared first because the canvas is created in its world, and members are
// destroyed in reverse order.
struct Page {
    Application app{{.simulatedClock = true, .layout = &Canvas::LayOutAll}};
    SceneObject& canvas = World::Create("Canvas");
    Element* list = nullptr;
    // These pointers don't own the texts, and Build only appends to them. They can be used only as
    // long as the page has been built once, as in LayOutPageWithNewTexts.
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
        // The height of 100 is only a start: the list grows to fit its rows.
        list->Host().Add<LayoutHints>().fitHeight = true;
        list->Host().Add<Stack>().stretchWidth = true;
        for (int i = 0; i < 170; ++i) AddRow(i);
    }

    // Each row has twelve elements: the row, its head, three labels, the slider with two parts,
    // the note, two icons and the text.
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
        // The number keeps the texts of the rows different from each other.
        text.Set("A stiffer bar makes the car turn in faster and lose grip earlier. Row " + std::to_string(number));
        notes.push_back(&text);
    }
};

}

static void BuildPage(benchmark::State& state) {
    Page page;
    for (auto _ : state) {
        state.PauseTiming();
        // The old list is destroyed with the clock stopped, and a frame is run so that clearing up
        // after it doesn't fall into the timed part.
        World::DestroyNow(&page.list->Host());
        page.app.RunFrame();
        state.ResumeTiming();
        page.Build();
        // The rebuild belongs to the measurement: without it the new elements would exist but have
        // no places yet.
        Layout::Rebuild(*page.list);
    }
}
BENCHMARK(BuildPage)->Unit(benchmark::kMillisecond);

static void LayOutPageWithNewTexts(benchmark::State& state) {
    Page page;
    int round = 0;
    for (auto _ : state) {
        // The counter makes the text new in each round, so setting it is always a real change.
        const std::string text = "All notes changed, so each is measured and its row gets another height: " + std::to_string(++round);
        for (Text* note : page.notes) note->Set(text);
        Layout::Rebuild(*page.list);
    }
}
BENCHMARK(LayOutPageWithNewTexts)->Unit(benchmark::kMillisecond);

static void FrameWithoutChanges(benchmark::State& state) {
    Page page;
    // This frame does the first layout, so the loop times only what a layout costs when nothing
    // has changed.
    page.app.RunFrame();
    for (auto _ : state) Canvas::LayOutAll();
}
BENCHMARK(FrameWithoutChanges)->Unit(benchmark::kMillisecond);

namespace {

// With a graphics device, without which no glyphs are placed.
struct Driving {
    Application app{Player::HeadlessLoop()};
    SceneObject& scene = World::Create("Scene");
    ZELK_UI_ModernDashboard* dashboard = nullptr;
    ZELK_CarController* car = nullptr;

    Driving() {
        // Each benchmark makes its own Driving, perhaps several times, but the content must be
        // registered once in a process. The static's initializer sees to that, and the comma gives
        // it a value to hold.
        static const bool registered = (content::RegisterContent(), true);
        static_cast<void>(registered);
        Graphics::Start(Graphics::Pictures::OnRequest);
        // The scene is filled while inactive and switched on at the end, so its parts wake when
        // all the others are there. Twenty frames then let the car and the canvas settle.
        scene.SetActive(false);
        content::SceneKit::AddServices(scene);
        content::SceneKit::AddBlock(scene, {0, -0.5f, 0}, {100, 1, 100});
        car = &content::SceneKit::AddVehicle(scene, content::kSedan, {20, 0, 20}, kForward);
        dashboard = &content::AddDrivingCanvas(scene);
        scene.SetActive(true);
        Run(20);
    }

    void Run(int frames) {
        while (frames-- > 0) app.RunFrame();
    }
};

void Paint() {
    // The layout comes first, since the quads are taken from the places it gives.
    Canvas::LayOutAll();
    Graphics::DrawFrame();  // takes the quads, and draws nothing
}

// Collects each object below the roots that has a frame hook, once each. The pointers are a
// snapshot: objects made later are missing, and none of those listed may be destroyed while the
// list is in use.
std::vector<SceneObject*> WithFrameHooks(const std::vector<SceneObject*>& roots) {
    std::vector<SceneObject*> hooked;
    for (const SceneObject* root : roots)
        root->Each<Component>([&](Component& part) {
            SceneObject& host = part.Host();
            // Comparing with the last entry is enough because the parts of one object are visited
            // one after another. An object with two hooked parts is added at the first and skipped
            // at the second.
            if ((host.Handles<&Component::OnFrame>() || host.Handles<&Component::OnLateFrame>()) &&
                (hooked.empty() || hooked.back() != &host))
                hooked.push_back(&host);
        });
    return hooked;
}

// Stands in for a whole frame but runs only the interface, so physics and the car can't overwrite
// the numbers a benchmark has set. All frame hooks run before the first late hook, hence two loops
// instead of one.
void RunInterface(const std::vector<SceneObject*>& hooked) {
    CanvasInput::HandleEvents();
    for (const SceneObject* object : hooked) object->Call<&Component::OnFrame>();
    for (const SceneObject* object : hooked) object->Call<&Component::OnLateFrame>();
    Paint();
}

}

// Hooks, layout and quads while every number changes; with the argument 1, those of the telemetry, too.
static void FrameOfDrivingCanvas(benchmark::State& state) {
    Driving driving;
    std::vector<SceneObject*> roots{&driving.dashboard->Host()};
    if (state.range(0)) roots.push_back(&World::Instantiate(*ZELK_Services::ZELKSettings().ZELKTelemetry));
    // The telemetry gets two frames to start before its hooks are listed.
    driving.Run(2);
    const std::vector<SceneObject*> hooked = WithFrameHooks(roots);

    float phase = 0;
    const auto frame = [&] {
        ZELK_CarController& car = *driving.car;
        // The wave swings between 0 and 1, with a full turn in about 90 frames. The first frame
        // gives 0.535 and so a speed of about 128, and the next ones differ, which makes the
        // displays write new text.
        const float wave = 0.5f + 0.5f * std::sin(phase += 0.07f);
        car.speed = car.wheelRPM2Speed = 240 * wave;
        car.engineRPM = car.producedDifferentialTorque = 7000 * wave;
        car.throttleInput_P = car.throttleInput_V = car.steerInput_P = car.steerInput_V = wave;
        for (const Ref<ZELK_WheelCollider>& wheel : car.AllWheelColliders()) wheel->bumpForce = wheel->solverSteerDeg = 900 * wave;
        RunInterface(hooked);
    };
    // These frames take the wave through more than four turns before counting starts, so buffers
    // that grow with the first use of a number don't count as allocations of a steady frame.
    for (int i = 0; i < 400; ++i) frame();
    const std::int64_t before = Allocations::ThisThread();
    for (auto _ : state) frame();
    const std::int64_t allocated = Allocations::ThisThread() - before;
    // This is the sum over all iterations, not a share for each frame, so compare it only between
    // runs of equal length. Zero means that no frame allocated.
    state.counters["bytes"] = static_cast<double>(allocated);
}
BENCHMARK(FrameOfDrivingCanvas)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

static void OpenSettings(benchmark::State& state) {
    Driving driving;
    for (auto _ : state) {
        driving.dashboard->settings->SetActive(true);
        Paint();
        // Closing is timed together with opening, and without it the next round would find the
        // settings already open.
        driving.dashboard->settings->SetActive(false);
    }
}
BENCHMARK(OpenSettings)->Unit(benchmark::kMillisecond);

static void TurnSettingsPage(benchmark::State& state) {
    Driving driving;
    // The settings are opened before the clock starts, so the loop times only the change of page.
    driving.dashboard->ToggleSettings();
    auto& layout = *World::Find<ZELK_UI_SettingsLayout>();
    std::size_t page = 0;
    for (auto _ : state) {
        // The page is raised before the division, so with three cards the order is 1, 2, 0, and
        // each round turns to another page if there are at least two.
        layout.SelectCategory(static_cast<int>(++page % layout.cards.size()));
        Paint();
    }
}
BENCHMARK(TurnSettingsPage)->Unit(benchmark::kMillisecond);

static void OpenWorkshop(benchmark::State& state) {
    Driving driving;
    for (auto _ : state) {
        driving.dashboard->OpenCustomization();
        Paint();
        // Hidden again so that the next round really opens it; this is part of the time.
        driving.dashboard->customization->SetActive(false);
    }
}
BENCHMARK(OpenWorkshop)->Unit(benchmark::kMillisecond);

// With the saving of the loadout, as the next one.
static void ChangePaint(benchmark::State& state) {
    Driving driving;
    ZELK_Customizer& customizer = *driving.car->Customizer();
    float phase = 0;
    // The red moves a little in each round, so the paint is never the one already on the car.
    for (auto _ : state) customizer.PaintManager()->Paint({0.5f + 0.5f * std::sin(phase += 0.1f), 0, 0, 1});
    // The loop has saved its paints, so the loadout is deleted before the next benchmark.
    customizer.Delete();
}
BENCHMARK(ChangePaint)->Unit(benchmark::kMillisecond);

// Once in a run, when the page with the wheels is first opened.
static void BuildWheelSets(benchmark::State& state) {
    Driving driving;
    for (auto _ : state) ZELK_Services::ZELKChangableWheels();
}
// A second iteration would find the sets already built. Benchmarks run in the order of
// registration, so this one must stay ahead of ChangeWheels, which asks for the sets too.
BENCHMARK(BuildWheelSets)->Iterations(1)->Unit(benchmark::kMillisecond);

// Until the new tyres are flattened.
static void ChangeWheels(benchmark::State& state) {
    Driving driving;
    ZELK_Customizer& customizer = *driving.car->Customizer();
    // Asked for here so that building the sets doesn't fall into the first timed round.
    ZELK_Services::ZELKChangableWheels();
    int style = 0;
    for (auto _ : state) {
        // The styles go 1, 2, 0 and round again, so each round fits other wheels than the last.
        customizer.WheelManager()->UpdateWheel(content::catalog::WheelSetIndex(++style % 3, 0.32f));
        // No frame runs in this loop, so the hook that flattens the tyres is called by hand.
        driving.car->Host().FindBelow<ZELK_TireDeformation>()->OnLateFrame();
    }
    customizer.Delete();
}
BENCHMARK(ChangeWheels)->Unit(benchmark::kMillisecond);

// With the catalog, and all else that happens in that frame.
static void BuildLab(benchmark::State& state) {
    Driving driving;
    for (auto _ : state) {
        SceneObject& canvas = content::kit::AddCanvas(driving.scene, "Lab Canvas");
        SceneObject& lab = content::kit::Group(canvas, "Lab");
        lab.Add<ZELK_FeatureLab>();
        lab.Add<ZELK_FeatureLabUI>();
        // The frame wakes the new parts and lets them do their first work, which is most of what
        // is to be timed.
        driving.Run(1);
        state.PauseTiming();
        World::DestroyNow(&canvas);
        state.ResumeTiming();
    }
}
BENCHMARK(BuildLab)->Unit(benchmark::kMillisecond);

// Wakes the lab that belongs to the dashboard's settings and returns it. The owner is cleared
// before the lab is switched on, so it wakes without one.
static ZELK_FeatureLabUI& DockLab(Driving& driving) {
    ZELK_FeatureLabUI& ui = *driving.dashboard->featureSettings->featureLab;
    ui.settingsOwner = nullptr;
    ui.Host().SetActive(true);
    driving.Run(120);  // until the canvas has found its buttons
    return ui;
}

// The worst letter: the first one, which nearly all rows hold.
static void TypeInLab(benchmark::State& state) {
    Driving driving;
    TextField& search = *DockLab(driving).Host().FindBelow<TextField>();
    for (auto _ : state) {
        search.Set("e");
        Paint();
        state.PauseTiming();
        // The search is emptied and painted with the clock stopped, so that every round starts
        // from the full, laid-out list and the letter is a change again.
        search.Set("");
        Paint();
        state.ResumeTiming();
    }
}
BENCHMARK(TypeInLab)->Unit(benchmark::kMillisecond);

// The whole driving canvas with the lab 0 never woken, 1 closed, 2 open. Ten frames of sixty bring the lab's tick.
static void FrameWithLab(benchmark::State& state) {
    Driving driving;
    // With 0 the lab isn't touched at all. With 1 and 2 it is woken the same way, so those two
    // differ only in the visible panel.
    if (state.range(0) > 0) DockLab(driving).SetPanelVisible(state.range(0) == 2);
    driving.Run(2);
    const std::vector<SceneObject*> hooked = WithFrameHooks({&driving.dashboard->Host()});
    int frame = 0;
    for (auto _ : state) {
        // The tick is raised by hand, since RunInterface calls nothing but hooks. The lab is
        // tested first, so without one the counter stands still and nothing is raised.
        if (ZELK_FeatureLab* lab = ZELK_FeatureLab::Instance(); lab && ++frame % 6 == 0) lab->OnTick.Raise();
        RunInterface(hooked);
    }
}
BENCHMARK(FrameWithLab)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

static void BuildDrivingCanvas(benchmark::State& state) {
    Driving driving;
    for (auto _ : state) {
        // Driving already holds one canvas, so whatever the first one loads for both isn't timed.
        // Destroying the second is.
        SceneObject& scene = World::Create("Second");
        content::AddDrivingCanvas(scene);
        World::DestroyNow(&scene);
    }
}
BENCHMARK(BuildDrivingCanvas)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
