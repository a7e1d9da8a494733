// What the way through the menu costs, without drawing: opening each scene, a swap of vehicles, and memory.
// The frames of each scene are in picture.cpp.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "challenges/demo/ZELK_Demo.h"
#include "challenges/hub/WendmoorDemoHub.h"
#include "content/Content.h"
#include "content/scenes/Cards.h"
#include "content/scenes/FreeDrive.h"
#include "content/scenes/Hub.h"
#include "engine/core/Allocations.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/player/Player.h"

using namespace engine;
using Hub = QuorvanGames::Wendmoor::WendmoorDemoHub;

namespace {

constexpr int kSettling = 150;  // frames, in which soft bodies are built

struct Program {
    Application app{Player::HeadlessLoop()};

    explicit Program(const std::string& scene = content::kHub) {
        Time::frameLength = Time::stepLength;
        for (const auto load = Scenes::Load(scene); !load->done;) Run(1);
    }
    void Run(int frames) {
        while (frames-- > 0) app.RunFrame();
    }
    void Play(int card) {
        Hub& hub = *World::Find<Hub>();
        hub.SelectModule(card);
        hub.PlaySelected();
        while (hub.IsLoading()) Run(1);
    }
    void GoHome() {
        Hub& hub = *World::Find<Hub>();
        hub.ReturnToMenu();
        while (hub.IsLoading()) Run(1);
    }
};

double MegabytesInUse() { return static_cast<double>(Allocations::InUse()) / (1 << 20); }

void Menu(benchmark::State& state) {
    for (auto _ : state) Program().Run(1);
}

// From Play to the first step. The first time of a run also makes the vehicles and their sounds.
void Open(benchmark::State& state, int card) {
    Program program;
    program.Play(card);
    for (auto _ : state) {
        state.PauseTiming();
        program.GoHome();
        state.ResumeTiming();
        program.Play(card);
    }
}

void FirstOpen(benchmark::State& state) {
    Program program;
    for (auto _ : state) program.Play(0);
}

// With the frame that follows it
void Swap(benchmark::State& state) {
    Program program(content::kFreeDrive);
    ZELK_Demo& demo = *World::Find<ZELK_Demo>();
    program.Run(kSettling);
    int next = 0;
    for (auto _ : state) {
        demo.SelectVehicle(++next % static_cast<int>(demo.pooledVehicles.size()));
        demo.Spawn();
        program.Run(1);
        state.PauseTiming();
        program.Run(50);
        state.ResumeTiming();
    }
}

// Growth counts from the end of the second round: until then, what is made once is still being made.
void Rounds(benchmark::State& state) {
    Program program;
    double most = 0;
    const auto round = [&] {
        for (int card = 0; card < std::ssize(content::Cards()); ++card) {
            program.Play(card);
            program.Run(kSettling / 3);
            most = std::max(most, MegabytesInUse());
            program.GoHome();
        }
    };
    round();
    round();
    const double before = MegabytesInUse();
    for (auto _ : state) round();
    state.counters["grown MB"] = MegabytesInUse() - before;
    state.counters["most MB"] = most;
}

}

// The first argument that is left says how many rounds; 50 without one.
int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    content::RegisterContent();
    const auto add = [](const std::string& name, int iterations, auto run, auto... card) {
        benchmark::RegisterBenchmark(name.c_str(), run, card...)->Unit(benchmark::kMillisecond)->Iterations(iterations);
    };
    add("Menu", 1, &Menu);
    add("FirstOpen", 1, &FirstOpen);
    for (int card = 0; card < std::ssize(content::Cards()); ++card) add("Open/" + content::Cards()[card].title, 3, &Open, card);
    add("Swap", 12, &Swap);
    add("Rounds", argc > 1 ? std::max(std::atoi(argv[1]), 1) : 50, &Rounds);
    benchmark::RunSpecifiedBenchmarks();
}
