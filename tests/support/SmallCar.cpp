/*
 * Builds a complete car in code and hands it to a test driver. Plan makes the template from the
 * body outwards: the drivetrain parts are wired in a chain from engine to differential, then the
 * axles and wheels are created, and only then can the differential be tied to the rear axle. The
 * constructor passes such a template on and changes just the inputs of the resulting car.
 */
#include "tests/support/SmallCar.h"

#include "engine/core/World.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/drivetrain/ZELK_FuelTank.h"
#include "vehicle/drivetrain/ZELK_Limiter.h"
#include "vehicle/drivetrain/ZELK_Nos.h"

using engine::SceneObject;

ZELK_CarController& SmallCar::Plan() {
    SceneObject& root = engine::World::CreateTemplate("Small Car");
    auto& body = root.Add<engine::RigidBody>();
    body.mass = 1350;
    auto& hull = root.Add<engine::BoxCollider>();
    // The hull reaches from 0.3 to 0.9 in height, while the wheels, 0.34 in radius around 0.35,
    // reach down to 0.01. So the car meets the ground with its wheels first.
    hull.size = {1.8f, 0.6f, 4.2f};
    hull.center = {0, 0.6f, 0};
    body.SetCenterOfMass({0, 0.35f, 0});
    auto& car = root.Add<ZELK_CarController>();
    car.ineffectiveBehavior = true;

    auto& engine = root.AddChild("Engine").Add<ZELK_Engine>();
    auto& clutch = root.AddChild("Clutch").Add<ZELK_Clutch>();
    auto& gearbox = root.AddChild("Gearbox").Add<ZELK_Gearbox>();
    auto& differential = root.AddChild("Differential").Add<ZELK_Differential>();
    root.AddChild("Input").Add<ZELK_Input>();
    engine.outputEvent.Wire(clutch, &ZELK_Clutch::ReceiveOutput);
    clutch.outputEvent.Wire(gearbox, &ZELK_Gearbox::ReceiveOutput);
    gearbox.outputEvent.Wire(differential, &ZELK_Differential::ReceiveOutput);

    auto& axles = root.AddChild("Axles").Add<ZELK_Axles>();
    axles.CreateAxles();
    // Relies on CreateAxles making the front axle first and the rear one second.
    ZELK_Axle &front = *axles.Axles()[0], &rear = *axles.Axles()[1];
    // Axles at ±1.25 and wheels at ±0.75 give a wheelbase of 2.5 and a track of 1.5.
    for (const auto& [axle, z] : {std::pair{&front, 1.25f}, {&rear, -1.25f}}) {
        axle->CreateWheels();
        const auto [left, right] = axle->Wheels();
        for (const auto& [wheel, x] : {std::pair{left, -0.75f}, {right, 0.75f}}) {
            wheel->Host().SetLocalPosition({x, 0.35f, z});
            wheel->wheelSettings.radius = 0.34f;
            wheel->wheelModel = &root.AddChild("Model of " + wheel->Host().name);
        }
    }
    differential.connectedAxle = &rear;

    SceneObject& addons = root.AddChild("Addons");
    addons.Add<ZELK_OtherAddons>();
    addons.AddChild("Nitrous").Add<ZELK_Nos>();
    addons.AddChild("Fuel Tank").Add<ZELK_FuelTank>();
    addons.AddChild("Limiter").Add<ZELK_Limiter>();
    return car;
}

SmallCar::SmallCar(const ZELK_CarController& plan, engine::Vector3 position) : TestDriver(plan, position) {
    car.Inputs()->overrideExternalInputs = true;  // the wishes reach the car as they are
}
