// What the object tree itself costs: calling hooks, copying a vehicle, looking for modules, following references.
#include <benchmark/benchmark.h>

#include <array>

#include "engine/core/Application.h"
#include "engine/core/Time.h"
#include "engine/core/WiredEvent.h"
#include "engine/core/World.h"

using namespace engine;

namespace {

// Measures single operations of the object tree with components that do next to nothing
// themselves, so that the time is mostly the tree's own. Each benchmark first sets up an
// Application, then creates its objects in the World, and then repeats one operation in the timed
// loop. Small component types serve as the load: some have a hook to be called, others carry
// references and data to be copied or searched for.
class WithFrame : public Component {
public:
    void OnFrame() override {}
};

// The sum gives the step hook a little real work. The same type is also the target of the
// reference and event benchmarks.
class WithStep : public Component {
public:
    float speed = 1, distance = 0;
    void SetSpeed(float value) { speed = value; }
    void OnPhysicsStep() override { distance += speed * Time::Delta(); }
};

// Two references and a vector give a copy more to do than plain numbers would.
class Module : public Component {
public:
    Ref<SceneObject> previous;
    Ref<Module> first;
    std::vector<float> curve{0, 1, 2};
};
// The number only makes distinct types out of one definition, so that a search has others to pass
// over.
template <int>
class Kind : public Module {};
// No object gets one, so a search for it has to go through everything before it gives up.
class Absent : public Component {};

void Fill(int count, auto add) {
    SceneObject& root = World::Create("Root");
    for (int i = 0; i < count; ++i) add(root.AddChild("Object"));
}

template <class T>
void RunFrames(benchmark::State& state) {
    Application app{{.simulatedClock = true}};
    // A frame as long as a step, so that each frame holds one step.
    Time::frameLength = Time::stepLength;
    Fill(static_cast<int>(state.range(0)), [](SceneObject& object) { object.Add<T>(); });
    // The first frame after the objects are added stays out of the measurement.
    app.RunFrame();
    for (auto _ : state) app.RunFrame();
}
BENCHMARK(RunFrames<WithFrame>)->Name("Frame, components with an empty hook")->Arg(10'000)->Unit(benchmark::kMicrosecond);
BENCHMARK(RunFrames<WithStep>)->Name("Frame of one step, components that step")->Arg(1'000)->Unit(benchmark::kMicrosecond);

// A car of 50 objects, seven below each, with three modules each that know each other.
SceneObject& BuildCar() {
    std::vector<SceneObject*> parts{&World::CreateTemplate("Car")};
    while (parts.size() < 50) parts.push_back(&parts[(parts.size() - 1) / 7]->AddChild("Part"));
    Ref<Module> first;
    for (SceneObject* part : parts) {
        for (Module* module : std::array<Module*, 3>{&part->Add<Kind<0>>(), &part->Add<Kind<1>>(), &part->Add<Kind<2>>()}) {
            module->previous = part->Parent();
            module->first = first;
            // Taken after the assignment above, so the very first module refers to none, and the
            // other 149 refer to it.
            if (!first) first = module;
        }
    }
    return *parts.front();
}

void CopyCars(benchmark::State& state) {
    Application app{{.simulatedClock = true}};
    SceneObject& car = BuildCar();
    for (auto _ : state) {
        for (int i = 0; i < 100; ++i) benchmark::DoNotOptimize(&World::Instantiate(car));
        // Clearing away the copies, and the frame after it, are not part of the time. Without the
        // clearing, each iteration would start with 100 more cars.
        state.PauseTiming();
        World::Each<Kind<0>>([](Kind<0>& module) { World::DestroyNow(&module.Host().Root()); });
        app.RunFrame();
        state.ResumeTiming();
    }
    // BuildCar makes a new template in each call of this function, so this one is removed at the
    // end.
    World::DestroyNow(&car);
}
BENCHMARK(CopyCars)->Name("100 copies of a car of 150 components")->Unit(benchmark::kMillisecond);

void Search(benchmark::State& state, auto search) {
    Application app{{.simulatedClock = true}};
    // The search runs on a copy, not on the template itself.
    SceneObject& car = World::Instantiate(BuildCar());
    for (auto _ : state) benchmark::DoNotOptimize(search(car));
}
BENCHMARK_CAPTURE(Search, on_one_object, [](const SceneObject& car) { return car.Get<Kind<2>>(); });
BENCHMARK_CAPTURE(Search, for_an_absent_module_in_the_whole_car, [](const SceneObject& car) { return car.FindBelow<Absent>(); });

void FollowRef(benchmark::State& state) {
    Application app{{.simulatedClock = true}};
    const Ref<WithStep> ref = &World::Create("Object").Add<WithStep>();
    // Reading a field through the reference makes it find its target in each iteration.
    for (auto _ : state) benchmark::DoNotOptimize(ref->speed);
}
BENCHMARK(FollowRef);

void RaiseEvent(benchmark::State& state) {
    Application app{{.simulatedClock = true}};
    auto& component = World::Create("Object").Add<WithStep>();
    Event<float> event;
    // All four handlers belong to the same component and write the same field, so the time is that
    // of the calls.
    for (int i = 0; i < 4; ++i) event.Add(component, [&](float value) { component.speed = value; });
    for (auto _ : state) event.Raise(2);
}
BENCHMARK(RaiseEvent)->Name("Event with four handlers");

void RaiseWiredEvent(benchmark::State& state) {
    Application app{{.simulatedClock = true}};
    auto& component = World::Create("Object").Add<WithStep>();
    WiredEvent<float> event;
    // Here the event is given the object and one of its methods, instead of a lambda as above.
    event.Wire(component, &WithStep::SetSpeed);
    for (auto _ : state) event.Raise(2);
}
BENCHMARK(RaiseWiredEvent)->Name("Wired event with one listener");

}

BENCHMARK_MAIN();
