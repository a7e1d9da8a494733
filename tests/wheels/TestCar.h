// A headless world with grounds to drive on, and a car without drivetrain: tests say what its wheels are to do.
#pragma once

#include <array>
#include <cmath>
#include <functional>
#include <memory>

#include "engine/core/Application.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Mesh.h"
#include "vehicle/ZELK_Axle.h"
#include "vehicle/ZELK_Axles.h"
#include "vehicle/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"
#include "wheels/ZELK_WheelSolver.h"

// Sets up what a wheel test needs: a clock that advances in fixed steps, boxes and meshes as
// ground, and a car assembled from code. The car is first built as a template, with four wheels on
// two axles, and then instantiated; a test works on the instance and its components. Control
// passes through the driver component, whose drive, brake and steer values a test sets between
// frames and which writes them into the wheels on each physics step. The frame and step lengths
// are global state, set when the world is made.
struct TestWorld {
    engine::Application app{{.simulatedClock = true,
                             .beginStep = &engine::Physics::BeginStep,
                             .simulate = &engine::Physics::Simulate,
                             .showFrame = &engine::Physics::ShowFrame}};

    TestWorld() { engine::Time::frameLength = engine::Time::stepLength = 0.02f; }
    ~TestWorld() { engine::Time::frameLength = 0; }

    void Run(float seconds, const std::function<void()>& afterEachStep = {}) {
        // Rounding keeps a quotient that float division leaves just below a whole number from
        // losing a frame. One second gives 50 frames, 0.025 s gives 1.25 and so one frame, and
        // less than 0.01 s gives none.
        for (int i = 0; i < std::lround(seconds / 0.02f); ++i) {
            app.RunFrame();
            // The default argument is an empty function, and calling one would throw.
            if (afterEachStep) afterEachStep();
        }
    }
};

inline engine::SceneObject& AddBox(engine::Vector3 center, engine::Vector3 size, engine::Quaternion rotation = {}) {
    engine::SceneObject& box = engine::World::Create("Box");
    box.SetPosition(center);
    box.SetRotation(rotation);
    box.Add<engine::BoxCollider>().size = size;
    return box;
}

// A grid of triangles, 1 m wide, with the height that the function gives.
inline engine::SceneObject& AddMesh(engine::Vector2 from, engine::Vector2 to, float spacing, const std::function<float(float, float)>& height) {
    // Rounding up makes the grid cover the whole range, so it may reach past the far edge: from 0
    // to 1 with a spacing of 0.3 there are 4 cells, and the last vertices lie at 1.2.
    const int across = int(std::ceil((to.x - from.x) / spacing)), along = int(std::ceil((to.y - from.y) / spacing));
    std::vector<engine::Vector3> positions;
    std::vector<std::uint32_t> corners;
    for (int z = 0; z <= along; ++z)
        for (int x = 0; x <= across; ++x) {
            const float px = from.x + x * spacing, pz = from.y + z * spacing;
            positions.emplace_back(px, height(px, pz), pz);
            // The last vertex of a row or column begins no cell, as there is one vertex more than
            // there are cells.
            if (x == across || z == along) continue;
            // A row holds across + 1 vertices. With across = 2, the cell at x = 0, z = 1 has a =
            // 3, b = 4, c = 6 and d = 7.
            const std::uint32_t a = z * (across + 1) + x, b = a + 1, c = a + across + 1, d = c + 1;
            // Both triangles wind the same way, such that the cross product of their edges points
            // up. Changing the order of the corners would turn them over.
            for (const std::uint32_t corner : {a, c, b, b, c, d}) corners.push_back(corner);
        }
    auto mesh = std::make_shared<engine::Mesh>();
    mesh->SetPositions(positions);
    mesh->SetTriangles(corners);
    engine::SceneObject& ground = engine::World::Create("Mesh");
    ground.Add<engine::MeshCollider>().mesh = mesh;
    return ground;
}

// Tells the wheels what to do, after they have summed up what a drivetrain would.
class TestDriver : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = 0;           // joins after the wheels

    float drive = 0;                                    // N m of each rear wheel
    float brake = 0;                                    // N m of each wheel
    float steer = 0;                                    // degrees of the front wheels
    std::array<engine::Ref<ZELK_WheelCollider>, 4> wheels;

    void OnPhysicsStep() override {
        for (int i = 0; i < 4; ++i) {
            if (!wheels[i]) continue;
            // The torque goes to each rear wheel in full and isn't shared out: a drive of 500 puts
            // 1000 N m on the car.
            wheels[i]->solverDrive = i < 2 ? 0 : drive;
            wheels[i]->solverBrake = brake;
            if (i < 2) wheels[i]->solverSteerDeg = steer;
        }
    }
};

// 1500 kg on four wheels of 0.32 m. The wheels lie front left, front right, rear left, rear right.
struct TestCar {
    // Must stay ahead of body and driver, because members are initialised in the order of
    // declaration and both are looked up on this object.
    engine::SceneObject& object;
    engine::RigidBody& body;
    TestDriver& driver;
    std::array<ZELK_WheelCollider*, 4> wheels{};

    // The change is applied to each wheel of the template, so the instance is made from settings
    // that already contain it.
    explicit TestCar(engine::Vector3 position, const std::function<void(ZELK_WheelCollider&)>& change = {}, engine::Quaternion rotation = {})
        : TestCar(Build(change), position, rotation) {}

    // The part of the velocity along the car's nose: negative in reverse, and zero for a car that
    // slides exactly sideways.
    float Speed() const { return glm::dot(body.Velocity(), object.Forward()); }         // m/s

private:
    TestCar(engine::SceneObject& source, engine::Vector3 position, engine::Quaternion rotation)
        : object(engine::World::Instantiate(source, position, rotation)), body(*object.Get<engine::RigidBody>()), driver(*object.FindBelow<TestDriver>()) {
        // Taken from the driver of the instance, because the array in Build points at the wheels
        // of the template.
        for (int i = 0; i < 4; ++i) wheels[i] = driver.wheels[i].get();
    }

    static engine::SceneObject& Build(const std::function<void(ZELK_WheelCollider&)>& change) {
        engine::SceneObject& car = engine::World::CreateTemplate("Car");
        auto& body = car.Add<engine::RigidBody>();
        body.mass = 1500;
        // Lies 0.05 m ahead of the middle between the axles at 1.375 and -1.375, so the front axle
        // carries 1.425 / 2.75 of the weight at rest, about 777 of the 1500 kg.
        body.SetCenterOfMass({0, 0.08f, 0.05f});
        car.Add<ZELK_CarController>();
        auto& hull = car.AddChild("Hull").Add<engine::BoxCollider>();
        hull.center = {0, 0.05f, 0};
        hull.size = {1.1f, 0.5f, 4.4f};

        engine::SceneObject& axles = car.AddChild("Axles");
        axles.Add<ZELK_Axles>();
        std::array<ZELK_WheelCollider*, 4> wheels{};
        for (int i = 0; i < 4; ++i) {
            // Odd indices are right and the first two are front: 0 gives x = -0.78, z = 1.375, and
            // 3 gives x = 0.78, z = -1.375.
            const engine::Vector3 place(i % 2 ? 0.78f : -0.78f, -0.01f, i < 2 ? 1.375f : -1.375f);
            if (i % 2 == 0) axles.AddChild(i ? "Rear" : "Front").Add<ZELK_Axle>();
            // An axle is added for even indices alone, and the right wheel finds it again as the
            // last child. This works because the model goes below the car and the wheel below the
            // axle, so nothing else joins the children of axles.
            ZELK_Axle& axle = *axles.Children().back()->Get<ZELK_Axle>();
            engine::SceneObject& model = car.AddChild("Wheel model");
            model.SetLocalPosition(place - engine::Vector3(0, 0.12f, 0));

            ZELK_WheelCollider& wheel = axle.Host().AddChild("Wheel").Add<ZELK_WheelCollider>();
            wheel.Host().SetLocalPosition(place);
            wheel.wheelSettings = {.radius = 0.32f, .spring = 32000, .damper = 2800, .forceAppPointDistance = 0.2f};
            wheel.wheelDataVersion = 1;
            wheel.wheelData.tireSource = {0.4f, 1, 0.8f, 0.5f, 0.35f, 1, 0.5f, 0.75f};
            wheel.wheelModel = &model;
            // Runs once for each wheel, after the defaults, so that it can override any of them.
            if (change) change(wheel);
            (i % 2 ? axle.rightWheelCollider : axle.leftWheelCollider) = &wheel;
            wheels[i] = &wheel;
        }
        auto& driver = car.AddChild("Driver").Add<TestDriver>();
        for (int i = 0; i < 4; ++i) driver.wheels[i] = wheels[i];
        return car;
    }
};
