// Sedans that drive in circles on a bumpy road mesh, each on ground of its own, beside as many of the solver library's ray-cast
// vehicles on the same mesh. "us/car" is the mean of a physics step and a frame with all their hooks, but without picture and sound.
// The two fleets take turns, so that a busy machine weighs on both.
#include <BulletDynamics/Vehicle/btRaycastVehicle.h>
#include <benchmark/benchmark.h>
#include <btBulletDynamicsCommon.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "bench/Meter.h"
#include "content/Content.h"
#include "content/settings/Grounds.h"
#include "content/vehicles/VehicleBuilder.h"
#include "content/vehicles/Vehicles.h"
#include "engine/core/Application.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Mesh.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"

using namespace engine;

namespace {

// Drives two fleets of the same size over one generated road and compares what a car costs in
// each. Cars builds the road, gives it to Fleet and LibraryFleet, and lets them step in alternate
// turns, each timed by a meter of its own. In a step a fleet first sets the controls of its cars
// and then moves its own world on by kStep. One round brings both up to speed and is dropped, and
// the next supplies the counters. The library's fleet points into the arrays of the road, so the
// road has to outlive it.
constexpr float kStep = 0.02f;  // s
constexpr float kSpeed = 36;    // km/h
constexpr float kCircle = 15;   // m of radius
constexpr int kPlot = 36;       // m from one circle to the next
constexpr int kVerge = 20;      // m around the outermost plots
// 300 steps of 0.02 s are 6 s of driving before anything counts.
constexpr int kStepsToGetGoing = 300, kTurns = 20;

// A square of plots in cells of 1 m: 320,000 triangles for up to 100 cars, 2.8 million for 1,000.
struct Road {
    int plotsPerRow;
    std::vector<Vector3> corners;
    std::vector<std::uint32_t> indices;

    // At least ten plots in a row, so small fleets share one size of road: 1, 8 and 100 cars all
    // get 10 * 36 + 40 = 400 cells a side, and 1,000 cars get 32 plots and 1,192 cells.
    explicit Road(int cars) : plotsPerRow(std::max(10, static_cast<int>(std::ceil(std::sqrt(cars))))) {
        const int cells = plotsPerRow * kPlot + 2 * kVerge;
        // Up to and including `cells`, since a row of n cells has n + 1 corners. The indices below
        // count on that row length.
        for (int z = 0; z <= cells; ++z)
            for (int x = 0; x <= cells; ++x) corners.emplace_back(x, 0.02f * std::sin(x * 1.7f) * std::sin(z * 0.6f), z);
        for (int z = 0; z < cells; ++z)
            for (int x = 0; x < cells; ++x) {
                // Corner b is next to a along x, c next to a along z, and d is opposite a. The
                // cell is split from b to c, and both triangles wind the same way, so that both
                // face up.
                const std::uint32_t a = z * (cells + 1) + x, b = a + 1, c = a + cells + 1, d = c + 1;
                indices.insert(indices.end(), {a, c, b, b, c, d});
            }
    }

    // The divisions are meant to be whole: with ten plots in a row, car 11 is in column 1 and row
    // 1, at (61, 0.5, 61). Circles of 15 m on plots of 36 m leave 6 m between neighbours.
    Vector3 CentreOf(int car) const { return {25 + car % plotsPerRow * kPlot, 0.5f, 25 + car / plotsPerRow * kPlot}; }
    Vector3 StartOf(int car) const { return CentreOf(car) - Vector3(kCircle, 0, 0); }
};

using Builder = ZELK_CarController& (*)(const content::VehicleSpec&);

class Fleet {
public:
    Fleet(const Road& road, int count, Builder build) {
        // With a frame as long as a step, RunFrame advances the physics by one step, as the
        // library's fleet does in its own Step.
        Time::frameLength = Time::stepLength = kStep;
        auto& ground = World::Create("Road").Add<MeshCollider>();
        auto mesh = std::make_shared<Mesh>();
        mesh->SetPositions(road.corners);
        mesh->SetTriangles(road.indices);
        ground.mesh = mesh;
        ground.material = content::MaterialOf(content::Ground::Asphalt);

        const ZELK_CarController& sedan = build(content::Sedan());
        for (int i = 0; i < count; ++i) drivers.push_back({World::Instantiate(sedan, road.StartOf(i)), road.CentreOf(i)});
    }

    void Step() {
        // All inputs are set before the frame runs, so that its step already works with them.
        for (Driver& driver : drivers) driver.KeepToCircle();
        app.RunFrame();
    }
    // The last car stands for the fleet, which therefore must not be empty.
    float Speed() const { return drivers.back().car.speed; }  // km/h

private:
    struct Driver {
        ZELK_CarController& car;
        Vector3 centre;
        Shared<ZELK_Inputs> inputs;

        void KeepToCircle() {
            // `along` is `out` turned by a quarter about the vertical. At the start `out` is (-15,
            // 0, 0), so `along` points to +z and the circle's centre lies to the right.
            const Vector3 out = car.Host().Position() - centre, along(out.z, 0, -out.x);
            // The second term has the length 2 * (1 - r / kCircle) and acts along `out`: at 18 m
            // from the centre it pulls inwards with 0.4, at 12 m it pushes outwards with 0.4, and
            // on the circle it vanishes.
            const Vector3 wanted = NormalizedOrZero(along) + out * (1 / glm::length(out) - 1 / kCircle) * 2.0f;
            inputs->throttleInput = car.speed < kSpeed ? 0.4f : 0;
            // The constant 0.3 holds the curve. The dot product adds to it when the wanted
            // direction lies to the right of the nose, and takes away when it lies to the left.
            inputs->steerInput = 0.3f + glm::dot(car.Host().Right(), wanted);
            car.Inputs()->OverrideInputs(inputs);
        }
    };

    Application app{{.beginStep = &Physics::BeginStep, .simulate = &Physics::Simulate, .showFrame = &Physics::ShowFrame}};
    std::vector<Driver> drivers;
};

btVector3 ToLibrary(Vector3 v) { return {v.x, v.y, v.z}; }

// The same hull, mass, wheels and springs. It has no drivetrain, aids or tyre model.
class LibraryFleet {
public:
    LibraryFleet(const Road& road, int count) : triangles(TrianglesOf(road)) {
        world.setGravity(ToLibrary(Physics::gravity));
        world.addRigidBody(&ground);
        for (const content::HullBox& part : sedan.hull) {
            if (part.massless) continue;  // its rays would begin inside
            // The library wants half the edge lengths of a box.
            boxes.push_back(std::make_unique<btBoxShape>(ToLibrary(part.size / 2.0f)));
            // A rigid body of the library has its origin at the centre of mass, so the boxes are
            // shifted to be relative to it.
            hull.addChildShape(btTransform(btQuaternion::getIdentity(), ToLibrary(part.center - sedan.centerOfMass)), boxes.back().get());
        }
        for (int i = 0; i < count; ++i) AddCar(road.StartOf(i) + Vector3(0, 0.2f, 0));
    }
    // The bodies are members declared after the world and so are destroyed before it. Unless they
    // are taken out here, the world's own destructor would reach for bodies that are gone.
    ~LibraryFleet() {
        for (auto& body : bodies) world.removeRigidBody(body.get());
        world.removeRigidBody(&ground);
    }

    void Step() {
        for (auto& car : cars) {
            // The force stays on a wheel until it is set again, so the zero has to be passed on as
            // well.
            const float force = car->getCurrentSpeedKmHour() < kSpeed ? 1500.0f : 0.0f;
            // AddCar adds two wheels for each axle, so 0 and 1 belong to the first axle and 2 and
            // 3 to the second. The angle is fixed, in radians, and nothing steers these cars back
            // to their circle.
            for (const int front : {0, 1}) car->setSteeringValue(0.17f, front);
            for (const int rear : {2, 3}) car->applyEngineForce(force, rear);
        }
        // With no substeps allowed, the library takes kStep as one step of that length instead of
        // cutting time into its default steps of 1/60 s.
        world.stepSimulation(kStep, 0);
    }
    float Speed() const { return cars.back()->getCurrentSpeedKmHour(); }

private:
    static std::unique_ptr<btTriangleIndexVertexArray> TrianglesOf(const Road& road) {
        // The compressed tree packs the number of the part and that of the triangle into 31 bits.
        // With 10 bits for the part, 2,097,152 triangles fit into one, so the road for 1,000 cars
        // needs two parts. The factor 3 lets each part begin with a whole triangle.
        constexpr std::size_t kIndicesPerPart = std::size_t{3} << (31 - MAX_NUM_PARTS_IN_BITS);  // the most that its tree can number
        auto triangles = std::make_unique<btTriangleIndexVertexArray>();
        for (std::size_t first = 0; first < road.indices.size(); first += kIndicesPerPart) {
            btIndexedMesh part;
            part.m_numTriangles = static_cast<int>(std::min(road.indices.size() - first, kIndicesPerPart) / 3);
            // Only pointers are stored: the arrays of the road must neither move nor go while the
            // shape is in use.
            part.m_triangleIndexBase = reinterpret_cast<const unsigned char*>(&road.indices[first]);
            part.m_triangleIndexStride = 3 * sizeof(std::uint32_t);
            // Each part sees all corners, because the indices count from the start of the whole
            // road.
            part.m_numVertices = static_cast<int>(road.corners.size());
            part.m_vertexBase = reinterpret_cast<const unsigned char*>(road.corners.data());
            part.m_vertexStride = sizeof(Vector3);
            triangles->addIndexedMesh(part);
        }
        return triangles;
    }

    void AddCar(Vector3 position) {
        btVector3 inertia;
        // The inertia comes from the finished hull, so the boxes must be in it before the first
        // car is added.
        hull.calculateLocalInertia(sedan.mass, inertia);
        // Held by pointer, because the world and the vehicle keep the body's address while the
        // vector grows. All bodies share one hull.
        btRigidBody& body = *bodies.emplace_back(std::make_unique<btRigidBody>(sedan.mass, nullptr, &hull, inertia));
        body.setWorldTransform(btTransform(btQuaternion::getIdentity(), ToLibrary(position)));
        // A body that fell asleep would no longer answer to the engine force, and would cost
        // nothing.
        body.setActivationState(DISABLE_DEACTIVATION);
        world.addRigidBody(&body);

        btRaycastVehicle::btVehicleTuning tuning;
        // The library multiplies the stiffness by the mass of the chassis, which the division here
        // cancels. The tuning has to be complete before addWheel, which copies it into the wheel.
        tuning.m_suspensionStiffness = sedan.wheels.spring / sedan.mass * 4;
        tuning.m_maxSuspensionTravelCm = sedan.wheels.travel * 100;
        btRaycastVehicle& car = *cars.emplace_back(std::make_unique<btRaycastVehicle>(tuning, &body, &caster));
        // Right, up and forward are the axes x, y and z.
        car.setCoordinateSystem(0, 1, 2);
        for (const content::AxleSpec& axle : sedan.axles)
            for (const float x : {-axle.halfTrack, axle.halfTrack})
                car.addWheel({x, 0, axle.z}, {0, -1, 0}, {-1, 0, 0}, sedan.wheels.travel, sedan.wheels.radius, tuning, axle.steered);
        // From here on stepSimulation also updates the wheels of this car.
        world.addVehicle(&car);
    }

    const content::VehicleSpec sedan = content::Sedan();
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher{&configuration};
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    // The order of these members matters: what takes a pointer comes after what it points to, and
    // goes before it.
    btDiscreteDynamicsWorld world{&dispatcher, &broadphase, &solver, &configuration};
    btDefaultVehicleRaycaster caster{&world};

    std::unique_ptr<btTriangleIndexVertexArray> triangles;
    // The tree is built right here from the triangles. `true` asks for compressed nodes, which
    // bring the limit on triangles in a part.
    btBvhTriangleMeshShape roadShape{triangles.get(), true};
    // A mass of zero makes it immovable.
    btRigidBody ground{0, nullptr, &roadShape};

    std::vector<std::unique_ptr<btBoxShape>> boxes;
    btCompoundShape hull;
    std::vector<std::unique_ptr<btRigidBody>> bodies;
    std::vector<std::unique_ptr<btRaycastVehicle>> cars;
};

// As one lap of the meter: reading its clock in each step would weigh on a single car.
void TakeTurn(auto& fleet, int steps, Meter& meter) {
    meter.Begin();
    for (int i = 0; i < steps; ++i) fleet.Step();
    meter.End();
}

void Cars(benchmark::State& state, Builder build) {
    const int count = static_cast<int>(state.range(0));
    const Road road(count);
    Fleet ours(road, count, build);
    LibraryFleet library(road, count);

    Meter ourMeter, libraryMeter;
    const auto round = [&](int turns, int steps) {
        for (Meter* meter : {&ourMeter, &libraryMeter}) meter->BeginRound();
        for (int turn = 0; turn < turns; ++turn) {
            TakeTurn(ours, steps, ourMeter);
            TakeTurn(library, steps, libraryMeter);
        }
        for (Meter* meter : {&ourMeter, &libraryMeter}) meter->EndRound();
    };
    // 5000 steps for one car, 625 for 8, 50 for 100, and the minimum of 20 for 1,000.
    const int stepsPerTurn = std::max(20, 5000 / count);  // long enough that the caches of the other fleet count for little
    // Its turns have another length than the later ones, so its mean could not be compared with
    // theirs.
    round(1, kStepsToGetGoing);                           // a meter's first round does not count
    for (auto _ : state) {
        round(kTurns, stepsPerTurn);
        // A lap is a whole turn, so its mean is divided by the steps in it, and by 1000 to get
        // seconds.
        state.SetIterationTime(ourMeter.meanMs / 1000 / stepsPerTurn);
    }
    // For example, a turn of 50 ms with 100 cars and 50 steps gives 50 * 1000 / 50 / 100 = 10 us.
    state.counters["us/car"] = ourMeter.meanMs * 1000 / stepsPerTurn / count;
    state.counters["library us/car"] = libraryMeter.meanMs * 1000 / stepsPerTurn / count;
    state.counters["ratio"] = ourMeter.meanMs / libraryMeter.meanMs;
    // The speeds show whether both fleets were really driving while they were timed.
    state.counters["km/h"] = ours.Speed();
    state.counters["library km/h"] = library.Speed();
    state.counters["bytes allocated"] = static_cast<double>(ourMeter.allocated);
}

void FleetSizes(benchmark::internal::Benchmark* bench) { Once(bench->Arg(1)->Arg(8)->Arg(100)->Arg(1000)); }
BENCHMARK_CAPTURE(Cars, bare, &content::BuildBareVehicle)->Apply(FleetSizes);
BENCHMARK_CAPTURE(Cars, equipped, &content::BuildVehicle)->Apply(FleetSizes);

}

int main(int argc, char** argv) {
    content::RegisterContent();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
