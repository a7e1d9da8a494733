// Services that work while somebody drives: storing a damaged car, camera noise, paths of other cars.
#include <benchmark/benchmark.h>

#include "engine/core/Json.h"
#include "engine/core/Random.h"
#include "engine/math/Noise.h"
#include "engine/math/Rotation.h"
#include "engine/navigation/Navigation.h"

using namespace engine;

namespace {

struct Dents {
    std::vector<Vector3> vertices;
    ENGINE_FIELDS(vertices)
};

// 80,000 points strewn in a box 2 wide, 2 high and 4 long.
Dents DamagedCar() {
    Dents dents;
    for (int i = 0; i < 80000; ++i) dents.vertices.push_back({Random::Between(-1, 1), Random::Between(0, 2), Random::Between(-2, 2)});
    return dents;
}

// 1 x 1 km with 400 houses.
std::unique_ptr<NavigationMesh> BuildTown() {
    NavigationGround ground;
    ground.boxes.push_back({{0, -0.5f, 0}, {}, {1000, 1, 1000}});
    // Twenty rows of twenty, 48 apart: house 21 has its centre at (-408, 4, -408). At 8 high they
    // stand on the ground's top at 0, and with a diagonal of about 17 they never touch, however
    // they are turned.
    for (int i = 0; i < 400; ++i) ground.boxes.push_back({{i % 20 * 48 - 456, 4, i / 20 * 48 - 456}, TurnAbout(kUp, i * 17), {14, 8, 10}});
    return NavigationMesh::Build(ground, Bounds({}, {500, 10, 500}), {});
}

}

static void WriteDamage(benchmark::State& state) {
    const Dents dents = DamagedCar();
    for (auto _ : state) benchmark::DoNotOptimize(Json::Write(dents));
}
BENCHMARK(WriteDamage)->Unit(benchmark::kMillisecond);

static void ReadDamage(benchmark::State& state) {
    // Written outside the loop, so that only the reading is timed.
    const std::string text = Json::Write(DamagedCar());
    for (auto _ : state) benchmark::DoNotOptimize(Json::Read<Dents>(text));
}
BENCHMARK(ReadDamage)->Unit(benchmark::kMillisecond);

static void CameraNoise(benchmark::State& state) {
    float x = 0;
    for (auto _ : state) benchmark::DoNotOptimize(Noise(x += 0.01f, 0));
}
BENCHMARK(CameraNoise);

static void BuildNavigation(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(BuildTown());
}
BENCHMARK(BuildNavigation)->Unit(benchmark::kMillisecond);

static void PathThroughTown(benchmark::State& state) {
    const auto town = BuildTown();
    // FindPath takes no mesh as an argument, so the town must be added before the first search.
    town->Add();
    std::vector<Vector3> corners;
    // Both ends lie in lanes between house rows, and each path crosses the whole town. The corners
    // vector is kept from one search to the next.
    for (auto _ : state) Navigation::FindPath({Random::Between(-450, 450), 1, -430}, {Random::Between(-450, 450), 1, 430}, corners);
}
BENCHMARK(PathThroughTown)->Unit(benchmark::kMicrosecond);

BENCHMARK_MAIN();
