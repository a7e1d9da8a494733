// Saloons that drive in circles on a bumpy road mesh of 320,000 triangles: the whole physics step, from the engines to the moved
// bodies. Beside it the solver library's own ray-cast vehicle, on the same mesh. "us/car" is the number to compare; the others say
// where the wheel solver spends its share.
#include <BulletDynamics/Vehicle/btRaycastVehicle.h>
#include <benchmark/benchmark.h>
#include <btBulletDynamicsCommon.h>

#include <chrono>
#include <cmath>
#include <memory>
#include <vector>

#include "content/Content.h"
#include "content/settings/Grounds.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/vehicles/Vehicles.h"
#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Mesh.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "wheels/ZELK_WheelSolverWorld.h"

using namespace engine;

namespace {

constexpr int kCells = 400;     // of 1 m
constexpr float kStep = 0.02f;  // s
constexpr float kSpeed = 36;    // km/h

struct Road {
    std::vector<Vector3> corners;
    std::vector<std::uint32_t> indices;

    Road() {
        for (int z = 0; z <= kCells; ++z)
            for (int x = 0; x <= kCells; ++x) corners.emplace_back(x, 0.02f * std::sin(x * 1.7f) * std::sin(z * 0.6f), z);
        for (int z = 0; z < kCells; ++z)
            for (int x = 0; x < kCells; ++x) {
                const std::uint32_t a = z * (kCells + 1) + x, b = a + 1, c = a + kCells + 1, d = c + 1;
                indices.insert(indices.end(), {a, c, b, b, c, d});
            }
    }
};

const Road& TheRoad() {
    static const Road road;
    return road;
}

constexpr float kCircle = 15;  // m
Vector3 CentreOf(int car) { return {25 + car % 10 * 36, 0.5f, 25 + car / 10 * 36}; }
Vector3 StartOf(int car) { return CentreOf(car) - Vector3(kCircle, 0, 0); }

// Measures what lies between the first and the last thing of a physics step.
class StepClock {
public:
    double seconds = 0;  // of the last step
    double fastest = 1;
    std::int64_t allocated = 0;  // bytes, in all steps

    void Begin() {
        allocatedBefore = Allocations::ThisThread();
        begin = std::chrono::steady_clock::now();
    }
    void End() {
        seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
        fastest = std::min(fastest, seconds);
        allocated += Allocations::ThisThread() - allocatedBefore;
    }

private:
    std::chrono::steady_clock::time_point begin;
    std::int64_t allocatedBefore = 0;
};

void Cars(benchmark::State& state) {
    const int count = static_cast<int>(state.range(0));
    StepClock clock;
    Application app{{.beginStep = [&] { clock.Begin(), Physics::BeginStep(); },
                     .simulate = [&] { Physics::Simulate(), clock.End(); },
                     .showFrame = &Physics::ShowFrame}};
    Time::frameLength = Time::stepLength = kStep;

    auto mesh = std::make_shared<Mesh>();
    mesh->SetPositions(TheRoad().corners);
    mesh->SetTriangles(TheRoad().indices);
    auto& road = World::Create("Road").Add<MeshCollider>();
    road.mesh = mesh;
    road.material = content::MaterialOf(content::Ground::Asphalt);

    struct Driver {
        ZELK_CarController& car;
        Shared<ZELK_Inputs> inputs;
    };
    std::vector<Driver> drivers;
    const ZELK_CarController& saloon = content::BuildVehicle(content::Sedan());
    for (int i = 0; i < count; ++i) {
        drivers.push_back({World::Instantiate(saloon, StartOf(i))});
    }
    const auto frame = [&] {
        for (int i = 0; i < count; ++i) {
            auto& [car, inputs] = drivers[i];
            const Vector3 out = car.Host().Position() - CentreOf(i), along(out.z, 0, -out.x);
            inputs->throttleInput = car.speed < kSpeed ? 0.4f : 0;
            inputs->steerInput =
                0.3f + glm::dot(car.Host().Right(), NormalizedOrZero(along) + out * (1 / glm::length(out) - 1 / kCircle) * 2.0f);
            car.Inputs()->OverrideInputs(inputs);
        }
        app.RunFrame();
    };
    for (int i = 0; i < 500; ++i) frame();

    clock = {};
    std::array<double, 4> stages{1, 1, 1, 1};  // ms
    for (auto _ : state) {
        frame();
        state.SetIterationTime(clock.seconds);
        for (int i = 0; i < 4; ++i) stages[i] = std::min(stages[i], ZELK_WheelSolverWorld::LastStageMilliseconds[i]);
    }
    state.counters["bytes allocated"] = static_cast<double>(clock.allocated);
    state.counters["km/h"] = drivers[0].car.speed;
    state.counters["us/car"] = clock.fastest * 1e6 / count;
    const char* names[]{"gather", "casts", "tyres", "obstacles"};
    for (int i = 0; i < 4; ++i) state.counters[names[i]] = stages[i] * 1e3 / count;
    Time::frameLength = 0;
}
BENCHMARK(Cars)->Arg(1)->Arg(8)->Arg(100)->Iterations(1000)->UseManualTime()->Unit(benchmark::kMicrosecond);

btVector3 ToLibrary(Vector3 v) { return {v.x, v.y, v.z}; }

void LibraryCars(benchmark::State& state) {
    const int count = static_cast<int>(state.range(0));
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher(&configuration);
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    btDiscreteDynamicsWorld world(&dispatcher, &broadphase, &solver, &configuration);
    world.setGravity({0, -9.81f, 0});

    const Road& road = TheRoad();
    const content::VehicleSpec saloon = content::Sedan();
    btTriangleIndexVertexArray triangles(static_cast<int>(road.indices.size() / 3),
                                         const_cast<int*>(reinterpret_cast<const int*>(road.indices.data())), 3 * sizeof(int),
                                         static_cast<int>(road.corners.size()), const_cast<float*>(&road.corners[0].x), sizeof(Vector3));
    btBvhTriangleMeshShape roadShape(&triangles, true);
    btRigidBody ground(0, nullptr, &roadShape);
    world.addRigidBody(&ground);

    btCompoundShape hull;
    std::vector<std::unique_ptr<btBoxShape>> boxes;
    for (const content::HullBox& part : saloon.hull) {
        boxes.push_back(std::make_unique<btBoxShape>(ToLibrary(part.size / 2.0f)));
        hull.addChildShape(btTransform(btQuaternion::getIdentity(), ToLibrary(part.center - saloon.centerOfMass)), boxes.back().get());
    }
    btVector3 inertia;
    hull.calculateLocalInertia(saloon.mass, inertia);

    btDefaultVehicleRaycaster caster(&world);
    btRaycastVehicle::btVehicleTuning tuning;
    tuning.m_suspensionStiffness = saloon.wheels.spring / saloon.mass * 4;
    tuning.m_maxSuspensionTravelCm = saloon.wheels.travel * 100;
    std::vector<std::unique_ptr<btRigidBody>> bodies;
    std::vector<std::unique_ptr<btRaycastVehicle>> cars;
    for (int i = 0; i < count; ++i) {
        auto& body = bodies.emplace_back(std::make_unique<btRigidBody>(saloon.mass, nullptr, &hull, inertia));
        const Vector3 start = StartOf(i);
        body->setWorldTransform(btTransform(btQuaternion::getIdentity(), ToLibrary(start + Vector3(0, 0.2f, 0))));
        body->setActivationState(DISABLE_DEACTIVATION);
        world.addRigidBody(body.get());
        auto& car = cars.emplace_back(std::make_unique<btRaycastVehicle>(tuning, body.get(), &caster));
        car->setCoordinateSystem(0, 1, 2);
        for (int wheel = 0; wheel < 4; ++wheel) {
            const content::AxleSpec& axle = saloon.axles[wheel / 2];
            car->addWheel({wheel % 2 ? axle.halfTrack : -axle.halfTrack, 0, axle.z}, {0, -1, 0}, {-1, 0, 0}, saloon.wheels.travel,
                          saloon.wheels.radius, tuning, axle.steered);
        }
        world.addVehicle(car.get());
    }
    const auto step = [&] {
        for (auto& car : cars) {
            const float force = car->getCurrentSpeedKmHour() < kSpeed ? 1500.0f : 0.0f;
            for (int wheel = 0; wheel < 4; ++wheel) {
                if (wheel < 2) car->setSteeringValue(0.17f, wheel);
                else car->applyEngineForce(force, wheel);
            }
        }
        world.stepSimulation(kStep, 0);
    };
    for (int i = 0; i < 500; ++i) step();

    StepClock clock;
    for (auto _ : state) {
        clock.Begin();
        step();
        clock.End();
        state.SetIterationTime(clock.seconds);
    }
    state.counters["km/h"] = cars[0]->getCurrentSpeedKmHour();
    state.counters["us/car"] = clock.fastest * 1e6 / count;
    for (auto& car : cars) world.removeVehicle(car.get());
    for (auto& body : bodies) world.removeRigidBody(body.get());
    world.removeRigidBody(&ground);
}
BENCHMARK(LibraryCars)->Arg(1)->Arg(8)->Arg(100)->Iterations(1000)->UseManualTime()->Unit(benchmark::kMicrosecond);

}

int main(int argc, char** argv) {
    content::RegisterContent();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
