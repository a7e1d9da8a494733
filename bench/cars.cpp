// What a physics step costs with driving cars in it: all modules, casts, tyres and bodies.
#include <benchmark/benchmark.h>

#include "engine/core/Allocations.h"
#include "../tests/vehicle/TestCar.h"

static void Step(benchmark::State& state) {
    TestWorld world;
    ZELK_CarController& plan = BuildTestCar();
    std::vector<TestDriver> drivers;
    for (int i = 0; i < state.range(0); ++i) {
        drivers.emplace_back(plan, engine::Vector3{5.0f * static_cast<float>(i), 0.2f, 0});
        *drivers.back().wishes = {.throttleInput = 0.3f, .steerInput = 0.05f};
    }
    world.Run(100);
    const auto allocated = engine::Allocations::ThisThread();
    for (auto _ : state) world.Run(1);
    state.counters["bytes/step"] = benchmark::Counter(static_cast<double>(engine::Allocations::ThisThread() - allocated), benchmark::Counter::kAvgIterations);
    state.counters["us/car"] = benchmark::Counter(static_cast<double>(state.range(0)) * 1e-6, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(Step)->Arg(0)->Arg(1)->Arg(8)->Arg(32)->Iterations(2000);

BENCHMARK_MAIN();
