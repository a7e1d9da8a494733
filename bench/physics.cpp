// A busy scene: eight cars of ten boxes that drive among 350 crates on a large ground.
#include "engine/physics/Physics.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Mesh.h"

using namespace engine;

namespace {

// A flat grid of 401 by 401 corners, 1 m apart and centred on the origin, so the ground reaches
// 200 m each way.
void AddGround() {
    constexpr int kCells = 400;
    std::vector<Vector3> corners;
    std::vector<std::uint32_t> indices;
    for (int z = 0; z <= kCells; ++z)
        for (int x = 0; x <= kCells; ++x) corners.push_back(Vector3(x, 0, z) - Vector3(kCells / 2, 0, kCells / 2));
    for (int z = 0; z < kCells; ++z)
        for (int x = 0; x < kCells; ++x) {
            // Corners lie row by row, so the next row begins kCells + 1 further on. The first cell
            // has a = 0, b = 1, c = 401 and d = 402.
            const std::uint32_t a = z * (kCells + 1) + x, b = a + 1, c = a + kCells + 1, d = c + 1;
            indices.insert(indices.end(), {a, c, d, a, d, b});
        }
    auto mesh = std::make_shared<Mesh>();
    mesh->SetPositions(corners);
    mesh->SetTriangles(indices);
    World::Create("Ground").Add<MeshCollider>().mesh = mesh;
}

RigidBody& AddCar(Vector3 position) {
    SceneObject& object = World::Create("Car");
    object.SetPosition(position);
    for (int i = 0; i < 10; ++i) {
        auto& box = object.AddChild("Part").Add<BoxCollider>();
        box.size = {1.8f, 0.5f, 0.45f};
        box.Host().SetLocalPosition({0, 0, 0.45f * static_cast<float>(i) - 2});
    }
    auto& car = object.Add<RigidBody>();
    car.mass = 1500;
    return car;
}

// Hovers like a car on its springs, and circles.
void Drive(RigidBody& car, float speed) {
    const Vector3 place = car.Position(), velocity = car.Velocity();
    // At rest at 0.7 m this just carries the weight of 1500 kg. Each metre below that adds 40
    // m/s², and each m/s of rising takes 8 m/s² away.
    car.AddForce({0, 1500 * (kStandardGravity + 40 * (0.7f - place.y) - 8 * velocity.y), 0});
    // At right angles to the line from the origin. The 0.01 keeps a car that is exactly there from
    // normalizing a zero vector.
    const Vector3 round = glm::normalize(Vector3{-place.z, 0, place.x + 0.01f}) * speed;
    car.AddForce((round - velocity) * 1500.0f * 2.0f);
}

void BusyStep(benchmark::State& state) {
    Application app{
        {.simulatedClock = true, .beginStep = &Physics::BeginStep, .simulate = &Physics::Simulate, .showFrame = &Physics::ShowFrame}};
    Time::frameLength = Time::stepLength;
    AddGround();
    std::vector<RigidBody*> cars;
    for (int i = 0; i < 8; ++i) cars.push_back(&AddCar({20 + 6 * static_cast<float>(i), 0.7f, 0}));
    for (int i = 0; i < 350; ++i) {
        SceneObject& crate = World::Create("Crate");
        // Nineteen to a row, at three heights in turn: crate 20 starts at x = -21.5, y = 2.5, z =
        // -21.5.
        crate.SetPosition(
            {2.5f * static_cast<float>(i % 19) - 24, 0.5f + static_cast<float>(i % 3), 2.5f * static_cast<float>(i / 19) - 24});
        crate.Add<BoxCollider>();
        crate.Add<RigidBody>().mass = 20;
    }
    const auto step = [&] {
        for (RigidBody* car : cars) Drive(*car, 15);
        app.RunFrame();
    };
    // These steps let the crates fall and the cars get up speed before anything is timed.
    for (int i = 0; i < 400; ++i) step();

    // Read after the setup, so the counter holds the bytes of all timed steps together, not of
    // one.
    const std::int64_t before = Allocations::ThisThread();
    for (auto _ : state) step();
    state.counters["bytes"] = static_cast<double>(Allocations::ThisThread() - before);
}
BENCHMARK(BusyStep)->Iterations(1000)->Repetitions(3)->Unit(benchmark::kMicrosecond);

}

BENCHMARK_MAIN();
