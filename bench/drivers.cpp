// AI drivers on the road of FreeDrive. Cost: what their decisions take of a physics step, with all cars in each other's sight.
// Traffic: five minutes of the scene's three cars, the player's with a driver, and so many more sedans 200 m apart.
// Endurance: half an hour of eight such cars, and what the heap holds meanwhile. Warnings are printed as they come.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <vector>

#include "content/Content.h"
#include "content/scenery/RoadLine.h"
#include "content/scenes/FreeDrive.h"
#include "content/vehicles/Driver.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/vehicles/Vehicles.h"
#include "engine/audio/Audio.h"
#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/Scenes.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collision.h"
#include "engine/player/Player.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/ai/ZELK_AIDynamicObstacleAvoidance.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

// Runs cars with AI drivers on the FreeDrive road and measures them in three ways: what their
// decisions cost, how well they get along, and what the heap holds over time. Each benchmark makes
// a Road, which loads the scene and adds sedans, and then moves it on frame by frame. For the
// cost, two marker components run around the drivers in each physics step and add the time and
// bytes between them to the shared `cost`. Traffic instead keeps a Trip for each car and counts
// collisions through a global event.
constexpr float kStep = 0.02f;  // s

struct Cost {
    std::chrono::steady_clock::duration time{};
    std::int64_t bytes = 0;
};
Cost cost;  // of all drivers, in all steps

void Count(int sign) {
    // The start is subtracted and the end added, so the sum is the time between: -100 and then
    // +130 leave 30. Calls must come in pairs, and between the two the value means nothing.
    cost.time += sign * std::chrono::steady_clock::now().time_since_epoch();
    cost.bytes += sign * Allocations::ThisThread();
}

// One joins the scene before all drivers, one after them: so they run just before and just after.
class Begin : public Component {
public:
    // The markers share their order with the components they enclose, so it is the moment of
    // joining that puts them first and last. Creating them elsewhere in Road's constructor would
    // change what is measured.
    static constexpr int kExecutionOrder = ZELK_AIDynamicObstacleAvoidance::kExecutionOrder;
    void OnPhysicsStep() override { Count(-1); }
};
class End : public Component {
public:
    static constexpr int kExecutionOrder = ZELK_AI::kExecutionOrder;
    void OnPhysicsStep() override { Count(1); }
};

struct Road {
    Application app{Player::HeadlessLoop()};

    Road(int count, float apart) {  // m
        // Equal lengths give one physics step in each frame, so a count of frames is also a count
        // of steps.
        Time::frameLength = Time::stepLength = kStep;
        Scenes::Load(content::kFreeDrive);
        // A frame runs after loading, before anything is added to the scene.
        app.RunFrame();
        World::Create("Begin").Add<Begin>();
        content::VehicleSpec spec = content::Sedan();
        spec.ai = true;
        const ZELK_CarController& model = content::BuildVehicle(spec);
        for (int i = 0; i < count; ++i) {
            // The first car stands 150 m along the road and the rest follow at equal distances: 15
            // m apart, car 3 is at 195 m. Each is set down half a metre above the road and faces
            // along it.
            const auto place = content::FreeDriveRoad().At(150 + apart * static_cast<float>(i));
            World::Instantiate(model, place.position + kUp * 0.5f, Facing(place.forward));
        }
        World::Create("End").Add<End>();
    }
    // Time's values are static and would otherwise outlast this road.
    ~Road() { Time::frameLength = 0; }
};

void Decisions(benchmark::State& state) {
    Road road(static_cast<int>(state.range(0)), 15);
    // 30 s of driving, so that the cars are under way. What it cost is thrown away on the next
    // line.
    for (int i = 0; i < 1500; ++i) road.app.RunFrame();
    cost = {};
    for (auto _ : state) {
        // `cost` keeps growing for the counters below, so one iteration is the difference to what
        // it was before the frame.
        const auto before = cost.time;
        road.app.RunFrame();
        // Only the drivers' share of the frame is reported, not the frame itself.
        state.SetIterationTime(std::chrono::duration<double>(cost.time - before).count());
    }
    state.counters["bytes allocated"] = static_cast<double>(cost.bytes);
    // With 32 cars and 2000 iterations the cost is shared among 2000 * 34 = 68,000 decisions of
    // single cars.
    const double steps = static_cast<double>(state.iterations()) * static_cast<double>(state.range(0) + 2);  // and two of the scene
    state.counters["us/car"] = std::chrono::duration<double, std::micro>(cost.time).count() / steps;
}
BENCHMARK(Decisions)->Arg(1)->Arg(8)->Arg(32)->Iterations(2000)->UseManualTime()->Unit(benchmark::kMicrosecond);

// What one car did
struct Trip {
    const ZELK_CarController* car;
    double distance = 0;                              // m
    double beside = 0, stopped = 0, longestStop = 0;  // s

    // To be called once after each frame, since it adds kStep of time whenever it runs.
    void Advance() {
        constexpr float kRoadside = 4, kStanding = 3;  // m from the middle, km/h
        const Vector3 position = car->Host().Position();
        const auto place = content::FreeDriveRoad().At(content::FreeDriveRoad().NearestTo(position));
        // At 72 km/h, which is 20 m/s, a step adds 0.4 m.
        distance += car->speed / kKphPerMps * kStep;
        // The product with the road's right gives the distance sideways from its middle, and the
        // absolute value covers both sides.
        if (std::abs(glm::dot(position - place.position, place.right)) > kRoadside) beside += kStep;
        // Any step at 3 km/h or more starts the count again, so separate short stops do not add up
        // to a long one.
        stopped = car->speed < kStanding ? stopped + kStep : 0;
        longestStop = std::max(longestStop, stopped);
    }
};

int touches;  // each counts twice: both cars are told
// Only a touch of something with a body adds one; the others add zero.
void CountTouch(ZELK_CarController&, const Collision& collision) { touches += collision.body != nullptr; }

void Traffic(benchmark::State& state) {
    constexpr double kSeconds = 300;
    for (auto _ : state) {
        Road road(static_cast<int>(state.range(0)), 200);
        // Another frame passes after the cars are added, before the scene manager is asked for its
        // vehicles.
        road.app.RunFrame();
        content::AddDriver(*ZELK_SceneManager::Instance().activePlayerVehicle);
        std::vector<Trip> trips;
        // One trip for each vehicle the manager knows at this moment: those of the scene and those
        // added.
        for (const auto& car : ZELK_SceneManager::Instance().allVehicles) trips.push_back({car.get()});

        touches = 0;
        ZELK_Events::OnZELKCollisionEnter.Add(&CountTouch);
        for (double seconds = 0; seconds < kSeconds; seconds += kStep) {
            road.app.RunFrame();
            for (Trip& trip : trips) trip.Advance();
        }
        // The event outlives this road. A handler left behind would count each touch twice in the
        // next run.
        ZELK_Events::OnZELKCollisionEnter.Remove(&CountTouch);

        // An average over the whole five minutes, not the lowest speed reached: 5,000 m in 300 s
        // are 60 km/h.
        state.counters["slowest, km/h"] = std::ranges::min(trips, {}, &Trip::distance).distance / kSeconds * kKphPerMps;
        state.counters["fastest, km/h"] = std::ranges::max(trips, {}, &Trip::distance).distance / kSeconds * kKphPerMps;
        state.counters["most beside the road, s"] = std::ranges::max(trips, {}, &Trip::beside).beside;
        state.counters["longest stop, s"] = std::ranges::max(trips, {}, &Trip::longestStop).longestStop;
        state.counters["touches"] = touches / 2;
    }
}
BENCHMARK(Traffic)->Arg(0)->Arg(3)->Iterations(1)->Unit(benchmark::kSecond);

void Endurance(benchmark::State& state) {
    constexpr int kMinutesApart = 5;
    for (auto _ : state) {
        Road road(5, 200);
        // The sound runs for the whole half hour, so it has its part in what the heap holds, and
        // it is stopped before the road goes.
        Audio::Start(false);
        road.app.RunFrame();
        content::AddDriver(*ZELK_SceneManager::Instance().activePlayerVehicle);
        for (int minutes = kMinutesApart; minutes <= 30; minutes += kMinutesApart) {
            // Five minutes are 15,000 steps. Rounding keeps an inexact quotient of floats from
            // losing one.
            for (int step = 0; step < RoundToInt(60 * kMinutesApart / kStep); ++step) road.app.RunFrame();
            // A counter for each of the six moments, from 5 to 30 minutes, so that steady growth
            // would show.
            state.counters["kB after " + std::to_string(minutes) + " min"] = static_cast<double>(Allocations::InUse()) / 1000;
        }
        const auto moves = [](const auto& car) { return car->absoluteSpeed() > 3; };
        // Cars that stand or hardly move at the very end are left out, so fewer than eight means
        // that some got stuck or had just stopped.
        state.counters["still driving"] = static_cast<double>(std::ranges::count_if(ZELK_SceneManager::Instance().allVehicles, moves));
        Audio::Stop();
    }
}
BENCHMARK(Endurance)->Iterations(1)->Unit(benchmark::kSecond);

}

int main(int argc, char** argv) {
    // The benchmarks load a scene and build vehicles from this content, so it is registered before
    // they run.
    content::RegisterContent();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
