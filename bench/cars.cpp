// Saloons that drive in circles on a bumpy road mesh of 320,000 triangles: the whole physics step, from the engines to the moved
// bodies. Beside it the solver library's own ray-cast vehicle, on the same mesh. "us/car" is the number to compare; the others say
// where the wheel solver spends its share.
#include <benchmark/benchmark.h>
#include <btBulletDynamicsCommon.h>
#include <BulletDynamics/Vehicle/btRaycastVehicle.h>

#include <chrono>
#include <cmath>
#include <memory>
#include <vector>

#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/Assets.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/PhysicsMaterial.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Mesh.h"
#include "vehicle/ZELK_Axle.h"
#include "vehicle/ZELK_Axles.h"
#include "vehicle/ZELK_CarController.h"
#include "vehicle/ZELK_Clutch.h"
#include "vehicle/ZELK_Differential.h"
#include "vehicle/ZELK_Engine.h"
#include "vehicle/ZELK_Gearbox.h"
#include "vehicle/ZELK_GroundMaterials.h"
#include "vehicle/ZELK_Input.h"
#include "vehicle/ZELK_Settings.h"
#include "vehicle/ZELK_Stability.h"
#include "wheels/ZELK_WheelCollider.h"
#include "wheels/ZELK_WheelSolverWorld.h"

using namespace engine;

namespace {

constexpr int kCells = 400;                             // of 1 m
constexpr float kStep = 0.02f;                          // s
constexpr float kSpeed = 36;                            // km/h
constexpr float kMass = 1500;                           // kg
constexpr float kRadius = 0.32f, kTravel = 0.2f;        // m, of the wheels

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

Vector3 StartOf(int car) { return {10 + car % 10 * 34, 0.5f, 35 + car / 10 * 34}; }
Vector3 WheelPlace(int wheel) { return {wheel % 2 ? 0.78f : -0.78f, -0.01f, wheel < 2 ? 1.375f : -1.375f}; }

struct HullBox {
    Vector3 center, size;
};
constexpr HullBox kHull[]{{{0, 0.05f, 0}, {1.82f, 0.6f, 1.95f}},       {{0, 0.05f, 1.375f}, {1.1f, 0.6f, 0.8f}},
                          {{0, 0.03f, 2}, {1.76f, 0.52f, 0.45f}},      {{0, 0.08f, -1.375f}, {1.1f, 0.66f, 0.8f}},
                          {{0, 0.08f, -2.05f}, {1.76f, 0.6f, 0.55f}},  {{0, 0.66f, -0.25f}, {1.45f, 0.58f, 2.2f}}};

void AddAssets(const std::shared_ptr<PhysicsMaterial>& asphalt) {
    Assets::Add<ZELK_Settings>("ZELK_Settings", [](ZELK_Settings&) {});
    Assets::Add<ZELK_GroundMaterials>("ZELK_GroundMaterials", [asphalt](ZELK_GroundMaterials& grounds) {
        grounds.frictions.emplace_back().groundMaterial = asphalt;
    });
}

ZELK_CarController& BuildSaloon() {
    SceneObject& root = World::CreateTemplate("Saloon");
    auto& body = root.Add<RigidBody>();
    body.mass = kMass;
    body.SetCenterOfMass({0, 0.08f, 0.05f});
    SceneObject& hull = root.AddChild("Hull");
    for (const HullBox& part : kHull) {
        auto& box = hull.Add<BoxCollider>();
        box.center = part.center;
        box.size = part.size;
    }

    auto& car = root.Add<ZELK_CarController>();
    auto& engine = root.AddChild("Engine").Add<ZELK_Engine>();
    auto& clutch = root.AddChild("Clutch").Add<ZELK_Clutch>();
    auto& gearbox = root.AddChild("Gearbox").Add<ZELK_Gearbox>();
    auto& differential = root.AddChild("Differential").Add<ZELK_Differential>();
    engine.maximumTorqueAsNM = 300;
    engine.autoCalculateDifferentialRatio = false;
    engine.outputEvent.Wire(clutch, &ZELK_Clutch::ReceiveOutput);
    clutch.outputEvent.Wire(gearbox, &ZELK_Gearbox::ReceiveOutput);
    gearbox.outputEvent.Wire(differential, &ZELK_Differential::ReceiveOutput);
    root.AddChild("Inputs").Add<ZELK_Input>();
    root.AddChild("Stability").Add<ZELK_Stability>();

    auto& axles = root.AddChild("Axles").Add<ZELK_Axles>();
    axles.CreateAxles();
    for (int i = 0; Ref<ZELK_Axle>& axle : axles.Axles()) {
        axle->CreateWheels();
        axle->antirollForce = axle->isSteer ? 4500 : 500;
        for (ZELK_WheelCollider* wheel : axle->Wheels()) {
            const Vector3 place = WheelPlace(i++);
            wheel->Host().SetLocalPosition(place);
            wheel->wheelSettings = {.radius = kRadius, .suspensionDistance = kTravel, .spring = 32000, .damper = 2800, .forceAppPointDistance = 0.2f};
            wheel->wheelDataVersion = 1;
            wheel->wheelData.tireSource = {0.4f, 1, 0.8f, 0.5f, 0.35f, 1, 0.5f, 0.75f};
            wheel->wheelModel = &root.AddChild("Wheel");
            wheel->wheelModel->SetLocalPosition(place);
        }
    }
    differential.connectedAxle = axles.Axles()[1];
    return car;
}

// Measures what lies between the first and the last thing of a physics step.
class StepClock {
public:
    double seconds = 0;                                 // of the last step
    double fastest = 1;
    std::int64_t allocated = 0;                         // bytes, in all steps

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
    const int count = int(state.range(0));
    StepClock clock;
    Application app{{.beginStep = [&] { clock.Begin(), Physics::BeginStep(); },
                     .simulate = [&] { Physics::Simulate(), clock.End(); },
                     .showFrame = &Physics::ShowFrame}};
    Time::frameLength = Time::stepLength = kStep;

    const auto asphalt = std::make_shared<PhysicsMaterial>();
    AddAssets(asphalt);
    auto mesh = std::make_shared<Mesh>();
    mesh->SetPositions(TheRoad().corners);
    mesh->SetTriangles(TheRoad().indices);
    auto& road = World::Create("Road").Add<MeshCollider>();
    road.mesh = mesh;
    road.material = asphalt;

    struct Driver {
        ZELK_CarController& car;
        Shared<ZELK_Inputs> wishes;
        ZELK_Input::ControlHandle control;
    };
    std::vector<Driver> drivers;
    const ZELK_CarController& saloon = BuildSaloon();
    for (int i = 0; i < count; ++i) {
        drivers.push_back({World::Instantiate(saloon, StartOf(i))});
        drivers[i].control = drivers[i].car.Inputs()->AcquireControl(&drivers[i].car);
        drivers[i].control.Set(drivers[i].wishes);
    }
    const auto frame = [&] {
        for (Driver& driver : drivers) {
            driver.wishes->throttleInput = driver.car.speed < kSpeed ? 0.4f : 0;
            driver.wishes->steerInput = 0.25f;
        }
        app.RunFrame();
    };
    for (int i = 0; i < 300; ++i) frame();

    clock = {};
    std::array<double, 4> stages{1, 1, 1, 1};           // ms
    for (auto _ : state) {
        frame();
        state.SetIterationTime(clock.seconds);
        for (int i = 0; i < 4; ++i) stages[i] = std::min(stages[i], ZELK_WheelSolverWorld::LastStageMilliseconds[i]);
    }
    state.counters["bytes allocated"] = double(clock.allocated);
    state.counters["km/h"] = drivers[0].car.speed;
    state.counters["us/car"] = clock.fastest * 1e6 / count;
    const char* names[]{"gather", "casts", "tyres", "obstacles"};
    for (int i = 0; i < 4; ++i) state.counters[names[i]] = stages[i] * 1e3 / count;
    Time::frameLength = 0;
}
BENCHMARK(Cars)->Arg(1)->Arg(8)->Arg(100)->Iterations(1000)->UseManualTime()->Unit(benchmark::kMicrosecond);

void LibraryCars(benchmark::State& state) {
    const int count = int(state.range(0));
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher(&configuration);
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    btDiscreteDynamicsWorld world(&dispatcher, &broadphase, &solver, &configuration);
    world.setGravity({0, -9.81f, 0});

    const Road& road = TheRoad();
    btTriangleIndexVertexArray triangles(int(road.indices.size() / 3), const_cast<int*>(reinterpret_cast<const int*>(road.indices.data())), 3 * sizeof(int),
                                         int(road.corners.size()), const_cast<float*>(&road.corners[0].x), sizeof(Vector3));
    btBvhTriangleMeshShape roadShape(&triangles, true);
    btRigidBody ground(0, nullptr, &roadShape);
    world.addRigidBody(&ground);

    btCompoundShape hull;
    std::vector<std::unique_ptr<btBoxShape>> boxes;
    for (const HullBox& part : kHull) {
        boxes.push_back(std::make_unique<btBoxShape>(btVector3(part.size.x, part.size.y, part.size.z) / 2));
        hull.addChildShape(btTransform(btQuaternion::getIdentity(), {part.center.x, part.center.y - 0.08f, part.center.z - 0.05f}), boxes.back().get());
    }
    btVector3 inertia;
    hull.calculateLocalInertia(kMass, inertia);

    btDefaultVehicleRaycaster caster(&world);
    btRaycastVehicle::btVehicleTuning tuning;
    tuning.m_suspensionStiffness = 32000 / kMass * 4;
    tuning.m_maxSuspensionTravelCm = kTravel * 100;
    std::vector<std::unique_ptr<btRigidBody>> bodies;
    std::vector<std::unique_ptr<btRaycastVehicle>> cars;
    for (int i = 0; i < count; ++i) {
        auto& body = bodies.emplace_back(std::make_unique<btRigidBody>(kMass, nullptr, &hull, inertia));
        const Vector3 start = StartOf(i);
        body->setWorldTransform(btTransform(btQuaternion::getIdentity(), {start.x, start.y + 0.2f, start.z}));
        body->setActivationState(DISABLE_DEACTIVATION);
        world.addRigidBody(body.get());
        auto& car = cars.emplace_back(std::make_unique<btRaycastVehicle>(tuning, body.get(), &caster));
        car->setCoordinateSystem(0, 1, 2);
        for (int wheel = 0; wheel < 4; ++wheel) {
            const Vector3 place = WheelPlace(wheel);
            car->addWheel({place.x, place.y, place.z}, {0, -1, 0}, {-1, 0, 0}, kTravel, kRadius, tuning, wheel < 2);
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
    for (int i = 0; i < 300; ++i) step();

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

BENCHMARK_MAIN();
