// AI drivers on the road of FreeDrive. Cost: what their decisions take of a physics step, with all cars in each other's sight.
// Traffic: ten minutes of it, and what went wrong; every touch and every second beside the road counts.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <vector>

#include "content/Content.h"
#include "content/scenery/RoadLine.h"
#include "content/scenes/FreeDrive.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/vehicles/Vehicles.h"
#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Physics.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/ai/ZELK_AIDynamicObstacleAvoidance.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"

using namespace engine;

namespace {

constexpr float kStep = 0.02f;  // s

struct Cost {
    std::chrono::steady_clock::duration time{};
    std::int64_t bytes = 0;
};
Cost cost;  // of all drivers, in all steps

void Count(int sign) {
    cost.time += sign * std::chrono::steady_clock::now().time_since_epoch();
    cost.bytes += sign * Allocations::ThisThread();
}

// One joins the scene before all drivers, one after them: so they run just before and just after.
class Begin : public Component {
public:
    static constexpr int kExecutionOrder = ZELK_AIDynamicObstacleAvoidance::kExecutionOrder;
    void OnPhysicsStep() override { Count(-1); }
};
class End : public Component {
public:
    static constexpr int kExecutionOrder = ZELK_AI::kExecutionOrder;
    void OnPhysicsStep() override { Count(1); }
};

struct Road {
    Application app{
        {.simulatedClock = true, .beginStep = &Physics::BeginStep, .simulate = &Physics::Simulate, .showFrame = &Physics::ShowFrame}};
    std::vector<ZELK_AI*> drivers;

    explicit Road(int count) {
        Time::frameLength = Time::stepLength = kStep;
        Scenes::Load(content::kFreeDrive);
        app.RunFrame();
        World::Create("Begin").Add<Begin>();
        content::VehicleSpec spec = content::Sedan();
        spec.ai = true;
        const ZELK_CarController& model = content::BuildVehicle(spec);
        for (int i = 0; i < count; ++i) {
            const auto place = content::FreeDriveRoad().At(150 + 15 * static_cast<float>(i));
            ZELK_CarController& car = World::Instantiate(model, place.position + kUp * 0.5f, Facing(place.forward));
            drivers.push_back(car.OtherAddonsManager()->AI());
            drivers.back()->agressiveness = 1 + static_cast<float>(i % 3);
            drivers.back()->maxThrottle = 1 - 0.1f * static_cast<float>(i % 6);
        }
        World::Create("End").Add<End>();
    }
    ~Road() { Time::frameLength = 0; }
};

void Decisions(benchmark::State& state) {
    Road road(static_cast<int>(state.range(0)));
    for (int i = 0; i < 1500; ++i) road.app.RunFrame();
    cost = {};
    for (auto _ : state) {
        const auto before = cost.time;
        road.app.RunFrame();
        state.SetIterationTime(std::chrono::duration<double>(cost.time - before).count());
    }
    state.counters["bytes allocated"] = static_cast<double>(cost.bytes);
    const double steps = static_cast<double>(state.iterations()) * static_cast<double>(state.range(0) + 2);  // and two of the scene
    state.counters["us/car"] = std::chrono::duration<double, std::micro>(cost.time).count() / steps;
}
BENCHMARK(Decisions)->Arg(1)->Arg(8)->Arg(32)->Iterations(2000)->UseManualTime()->Unit(benchmark::kMicrosecond);

void Traffic(benchmark::State& state) {
    static int touches;
    touches = 0;
    for (auto _ : state) {
        Road road(static_cast<int>(state.range(0)));
        const auto count = [](ZELK_CarController&, const Collision& collision) { touches += collision.body != nullptr; };
        ZELK_Events::OnZELKCollisionEnter.Add(+count);
        double distance = 0, beside = 0, longestStop = 0;
        std::vector<double> stopped(road.drivers.size());
        for (double seconds = 0; seconds < 600; seconds += kStep) {
            road.app.RunFrame();
            for (std::size_t i = 0; i < road.drivers.size(); ++i) {
                const ZELK_CarController& car = *road.drivers[i]->CarController();
                const auto place = content::FreeDriveRoad().At(content::FreeDriveRoad().NearestTo(car.Host().Position()));
                distance += car.speed / 3.6 * kStep;
                if (std::abs(glm::dot(car.Host().Position() - place.position, place.right)) > 4) beside += kStep;
                stopped[i] = car.speed < 3 ? stopped[i] + kStep : 0;
                longestStop = std::max(longestStop, stopped[i]);
            }
        }
        ZELK_Events::OnZELKCollisionEnter.Remove(+count);
        state.counters["laps/car"] = distance / content::FreeDriveRoad().Length() / static_cast<double>(road.drivers.size());
        state.counters["s beside the road"] = beside;
        state.counters["longest stop, s"] = longestStop;
        state.counters["touches"] = touches / 2;  // both are told
    }
}
BENCHMARK(Traffic)->Arg(1)->Arg(8)->Arg(24)->Iterations(1)->Unit(benchmark::kSecond);

}

int main(int argc, char** argv) {
    content::RegisterContent();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
