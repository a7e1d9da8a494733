// What damage costs on one core. Times are those of the processor, and the best of several means, so that a busy machine shows
// little in them. Each counter says what it is; "bytes allocated" counts only once everything has run a first time.
#include <algorithm>
#include <vector>

#include "Meter.h"
#include "content/Content.h"
#include "content/settings/Grounds.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/vehicles/Vehicles.h"
#include "damage/ZELK_Damage.h"
#include "damage/ZELK_DetachablePart.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "damage/tire/ZELK_TireDeformation.h"
#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Axles.h"

using namespace engine;

namespace {

constexpr float kStep = 0.02f;     // s
constexpr float kCrashSpeed = 14;  // m/s
constexpr int kRounds = 8;         // the first one warms up

// Sedans side by side on a plain. Each frame is one physics step, and `steps` times it.
class Yard {
public:
    Meter steps;
    Application app{{.beginStep = [this] { steps.Begin(), Physics::BeginStep(); },
                     .simulate = [this] { Physics::Simulate(), steps.End(); },
                     .showFrame = &Physics::ShowFrame}};
    std::vector<ZELK_CarController*> cars;
    std::int64_t bytesPerCar = 0;

    explicit Yard(int count, bool damageable = true) {
        Time::frameLength = Time::stepLength = kStep;
        auto& ground = World::Create("Ground").Add<BoxCollider>();
        ground.center = {0, -0.5f, 0};
        ground.size = {6000, 1, 6000};
        ground.material = content::MaterialOf(content::Ground::Asphalt);

        ZELK_CarController& sedan = content::BuildVehicle(content::Sedan());
        if (!damageable) RemoveDamage(*sedan.Host().FindBelow<ZELK_Damage>());
        sedan.Host().FindBelow<ZELK_TireDeformation>()->SetEnabled(false);
        const std::int64_t before = Allocations::InUse();
        for (int i = 0; i < count; ++i) cars.push_back(&World::Instantiate(sedan, Vector3(6 * i, 0.5f, 0)));
        Run(100);
        for (ZELK_CarController* car : cars)
            while (damageable && !car->DeformationSolver()->IslandsBuilt()) Run(1);
        bytesPerCar = (Allocations::InUse() - before) / count;
    }
    ~Yard() { Time::frameLength = 0; }

    void Run(int frames) {
        while (frames-- > 0) app.RunFrame();
    }

    void Cruise(int frames) {
        inputs->throttleInput = 0.2f;
        while (frames-- > 0) {
            for (ZELK_CarController* car : cars) car->Inputs()->OverrideInputs(inputs);
            app.RunFrame();
        }
    }

    // The blow of a wall, on the nose of each.
    void Crash() {
        const Vector3 nose(0, 0, content::Sedan().body.front);
        for (ZELK_CarController* car : cars)
            car->Damage()->ApplyImpact(car->Host().PointToWorld(nose), -car->Host().Forward(), car->Rigid()->mass * kCrashSpeed, true, 0);
    }

    // Long enough for every car to be back at full quality.
    void Repair() {
        for (ZELK_CarController* car : cars) {
            car->DeformationSolver()->instantRepair = true;
            car->Damage()->repairNow = true;
        }
        Run(100);
    }

private:
    static void RemoveDamage(ZELK_Damage& damage) {
        for (const Ref<ZELK_DetachablePart>& part : damage.parts) World::DestroyNow(&part->Host());
        World::DestroyNow(&damage.Host());
    }

    Shared<ZELK_Inputs> inputs;
};

// The time is what damage modules and hinged parts add to the step of one car that drives unharmed.
void UndamagedCar(benchmark::State& state) {
    constexpr int kCars = 8;
    struct Cost {
        Meter steps;
        std::int64_t bytes;
    };
    const auto measure = [](bool damageable) {
        Yard yard(kCars, damageable);
        for (int round = 0; round < 3 * kRounds; ++round) {
            yard.steps.BeginRound();
            yard.Cruise(50);
            yard.steps.EndRound();
        }
        return Cost{yard.steps, yard.bytesPerCar};
    };
    for (auto _ : state) {
        measure(true);  // the services of a scene come by their memory
        const Cost without = measure(false), with = measure(true);
        state.SetIterationTime((with.steps.meanMs - without.steps.meanMs) / kCars / 1000);
        state.counters["bytes allocated"] = static_cast<double>(with.steps.allocated - without.steps.allocated);
        state.counters["us/car in all"] = with.steps.meanMs * 1000 / kCars;
        state.counters["MB of damage"] = static_cast<double>(with.bytes - without.bytes) / (1 << 20);
    }
}

// The solve alone, on a flat sheet of as many particles as an island may have.
void Sheet(benchmark::State& state) {
    constexpr std::uint32_t kColumns = 80, kRows = 75;
    std::vector<Vector3> vertices;
    std::vector<std::uint32_t> indices;
    for (std::uint32_t i = 0; i < kColumns * kRows; ++i) {
        const std::uint32_t column = i % kColumns, row = i / kColumns, above = i + kColumns;
        vertices.push_back(Vector3(column, row, 0) * 0.025f + kForward);
        if (column + 1 < kColumns && row + 1 < kRows) indices.insert(indices.end(), {i, i + 1, above, i + 1, above + 1, above});
    }
    const Application app{{.simulatedClock = true}};
    auto& visual = World::Create("Sheet").Add<MeshVisual>();
    visual.mesh = std::make_shared<Mesh>();
    visual.mesh->SetPositions(vertices);
    visual.mesh->SetTriangles(indices);
    const auto island = ZELK_DeformationIsland::Build(&visual, vertices, vertices, {});
    const auto params = World::CreateTemplate("Defaults").Add<ZELK_DeformationSolver>().CurrentSolveParams(0.75f);

    Meter meter;
    for (auto _ : state) {
        for (int round = 0; round < 3 * kRounds; ++round) {
            island->SnapToAuthored();
            island->InjectImpact({1, 1, 1}, kForward, 0.75f, 5, kStep);
            meter.BeginRound();
            for (int step = 0; step < 20; ++step) {
                meter.Begin();
                island->Step(params);
                meter.End();
            }
            meter.EndRound();
        }
        meter.Report(state);
    }
    state.counters["particles"] = island->particleCount;
    state.counters["constraints"] = island->constraintCount;
}

// The whole physics step in the half second after the blow, with the meshes and their normals.
void FrontalCrash(benchmark::State& state) {
    using Budget = ZELK_DeformationBudget;
    Yard yard(static_cast<int>(state.range(0)));
    Budget::SetEnabledOverride(state.range(1) != 0);
    for (auto _ : state) {
        for (int round = 0; round < kRounds; ++round) {
            yard.Repair();
            yard.Crash();
            yard.steps.BeginRound();
            yard.Run(25);
            yard.steps.EndRound();
        }
        yard.steps.Report(state);
    }
    state.counters["worst ms"] = yard.steps.worstMs;
    state.counters["awake particles"] = Budget::awakeParticleCount;
    if (!Budget::IsEnabled()) return;
    for (const auto tier : {Budget::Tier::Full, Budget::Tier::Softened, Budget::Tier::Legacy})
        state.counters[ToText(tier)] = Budget::TierCount(tier);
}

// One frame of the rolling tyres of one car, on the processor.
void FourTyres(benchmark::State& state) {
    Yard yard(1);
    ZELK_TireDeformation& tyres = *yard.cars[0]->AxleManager()->TireDeformation();
    tyres.SetEnabled(true);
    Meter meter;
    for (auto _ : state) {
        for (int round = 0; round < 3 * kRounds; ++round) {
            meter.BeginRound();
            for (int frame = 0; frame < 25; ++frame) {
                yard.Cruise(1);
                tyres.sidewallBulge = 2.01f - tyres.sidewallBulge;  // so that all are due once more
                meter.Begin();
                tyres.OnLateFrame();
                meter.End();
            }
            meter.EndRound();
        }
        meter.Report(state);
    }
    state.counters["vertices"] = static_cast<double>(4 * tyres.wheels.front().meshes.front().rest.size());
}

BENCHMARK(UndamagedCar)->Apply(Once);
BENCHMARK(Sheet)->Apply(Once);
BENCHMARK(FrontalCrash)->ArgNames({"cars", "budget"})->Args({1, 0})->Args({8, 0})->Args({8, 1})->Apply(Once);
BENCHMARK(FourTyres)->Apply(Once);

}

int main(int argc, char** argv) {
    KeepToOneCore();
    content::RegisterContent();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
