// A flat world and a small car with all modules of the drivetrain, built in code.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "engine/core/Application.h"
#include "engine/core/Assets.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK_Axle.h"
#include "vehicle/ZELK_Axles.h"
#include "vehicle/ZELK_CarController.h"
#include "vehicle/ZELK_Clutch.h"
#include "vehicle/ZELK_Differential.h"
#include "vehicle/ZELK_Engine.h"
#include "vehicle/ZELK_Events.h"
#include "vehicle/ZELK_FuelTank.h"
#include "vehicle/ZELK_Gearbox.h"
#include "vehicle/ZELK_Input.h"
#include "vehicle/ZELK_Limiter.h"
#include "vehicle/ZELK_Nos.h"
#include "vehicle/ZELK_OtherAddons.h"
#include "wheels/ZELK_WheelCollider.h"

// Runs frames of one physics step each, and keeps what the log says.
struct TestWorld {
    // Frame and step get this same length in the constructor, which is why a frame holds one
    // physics step.
    static constexpr float kStep = 0.02f;       // s

    engine::Application app{{.simulatedClock = true,
                             .beginStep = &engine::Physics::BeginStep,
                             .simulate = &engine::Physics::Simulate,
                             .showFrame = &engine::Physics::ShowFrame}};
    // Static, because the log calls Keep as a plain function without a world at hand. The lines
    // therefore outlive the world, and the next constructor has to clear them.
    inline static std::vector<std::string> log;
    inline static int exceptions = 0;

    TestWorld() {
        log.clear();
        exceptions = 0;
        engine::Log::written.Add(&Keep);
        engine::Time::frameLength = engine::Time::stepLength = kStep;
        engine::SceneObject& ground = engine::World::Create("Ground");
        // The box is 1 m thick with its middle at -0.5 m, so its top lies at y = 0 and heights in
        // the tests are heights above ground.
        ground.SetPosition({0, -0.5f, 0});
        ground.Add<engine::BoxCollider>().size = {2000, 1, 2000};
    }
    // Has to match the Add in the constructor, or Keep would go on listening after the test and
    // the next world would register it once more.
    ~TestWorld() { engine::Log::written.Remove(&Keep); }

    void Run(int steps) {
        while (steps-- > 0) app.RunFrame();
    }
    // The half rounds to the nearest step, as the cast alone would drop a whole step if the
    // quotient came out a hair too small: 2.5 s gives 125.5 and so 125 steps.
    void RunSeconds(float seconds) { Run(static_cast<int>(seconds / kStep + 0.5f)); }

    // Counts lines, not occurrences: a line that holds the part twice adds one. Lines of the kind
    // Info are not kept and so cannot be found.
    static int Logged(std::string_view part) {
        int count = 0;
        for (const std::string& line : log) count += line.find(part) != std::string::npos;
        return count;
    }

private:
    static void Keep(const std::string& text, const std::string&, engine::Log::Kind kind) {
        if (kind != engine::Log::Kind::Info) log.push_back(text);
        exceptions += kind == engine::Log::Kind::Exception;
    }
};

// A template: rear-wheel drive, 1350 kg, wired as every vehicle is.
inline ZELK_CarController& BuildTestCar(std::string name = "Test Car") {
    engine::SceneObject& root = engine::World::CreateTemplate(std::move(name));
    auto& body = root.Add<engine::RigidBody>();
    body.mass = 1350;
    // With its centre at 0.6 m the hull reaches from 0.3 m to 0.9 m above the car's origin. The
    // centre of mass set below lies near its lower edge.
    root.Add<engine::BoxCollider>().size = {1.8f, 0.6f, 4.2f};
    root.Get<engine::BoxCollider>()->center = {0, 0.6f, 0};
    body.SetCenterOfMass({0, 0.35f, 0});
    auto& car = root.Add<ZELK_CarController>();

    auto& engine = root.AddChild("Engine").Add<ZELK_Engine>();
    auto& clutch = root.AddChild("Clutch").Add<ZELK_Clutch>();
    auto& gearbox = root.AddChild("Gearbox").Add<ZELK_Gearbox>();
    auto& differential = root.AddChild("Differential").Add<ZELK_Differential>();
    root.AddChild("Input").Add<ZELK_Input>();
    // The drivetrain is a chain of events: engine, clutch, gearbox, differential. Each module
    // hears only from the one before it, so a link left out cuts off all that come after.
    engine.outputEvent.Wire(clutch, &ZELK_Clutch::ReceiveOutput);
    clutch.outputEvent.Wire(gearbox, &ZELK_Gearbox::ReceiveOutput);
    gearbox.outputEvent.Wire(differential, &ZELK_Differential::ReceiveOutput);

    auto& axles = root.AddChild("Axles").Add<ZELK_Axles>();
    axles.CreateAxles();
    // The side lives outside the axle loop and flips after each wheel. With two wheels to an axle,
    // each axle thus starts at -1 again and gets its wheels at x = -0.75 and x = 0.75.
    for (float side = -1; engine::Ref<ZELK_Axle>& axle : axles.Axles()) {
        // The first axle is the front one, at 1.25 m, and any other goes to -1.25 m, which makes a
        // wheelbase of 2.5 m.
        const float z = axle == axles.Axles()[0] ? 1.25f : -1.25f;
        axle->CreateWheels();
        for (ZELK_WheelCollider* wheel : axle->Wheels()) {
            wheel->Host().SetLocalPosition({0.75f * side, 0.35f, z});
            wheel->wheelSettings.radius = 0.34f;
            wheel->wheelModel = &root.AddChild("Model of " + wheel->Host().name);
            side = -side;
        }
    }
    // Index 1 is the rear axle, and this choice makes the car rear-wheel driven. It can be made
    // only after CreateAxles has filled the list.
    differential.connectedAxle = axles.Axles()[1];

    engine::SceneObject& addons = root.AddChild("Addons");
    addons.Add<ZELK_OtherAddons>();
    addons.AddChild("Nitrous").Add<ZELK_Nos>();
    addons.AddChild("Fuel Tank").Add<ZELK_FuelTank>();
    addons.AddChild("Limiter").Add<ZELK_Limiter>();
    return car;
}

// Holds the wheel: an input module forgets the record that it was given when a preset is applied.
class TestHands : public engine::Component {
public:
    static constexpr int kExecutionOrder = -1;
    engine::Shared<ZELK_Inputs> wishes;
    engine::Ref<ZELK_Input> inputs;

    // Runs in every frame rather than once, so that a preset applied in the middle of a test takes
    // the wheel away for a moment at most.
    void OnFrame() override { inputs->OverrideInputs(wishes); }
};

// A car in the scene with somebody at the wheel.
struct TestDriver {
    // The instance belongs to the world, not to the driver, so a TestWorld has to be there first
    // and has to outlive it.
    ZELK_CarController& car;
    engine::Shared<ZELK_Inputs> wishes;

    explicit TestDriver(ZELK_CarController& vehicleTemplate, engine::Vector3 position = {0, 0.2f, 0})
        : car(engine::World::Instantiate(vehicleTemplate, position)) {
        auto& hands = car.Host().Add<TestHands>();
        hands.wishes = wishes;
        hands.inputs = car.Inputs();
        car.Inputs()->overrideExternalInputs = true;        // the wishes reach the car as they are
    }
    // These shortcuts count on a car that has all the modules and at least one differential, as
    // BuildTestCar makes it.
    ZELK_Engine& Engine() { return *car.Engine(); }
    ZELK_Clutch& Clutch() { return *car.Clutch(); }
    ZELK_Gearbox& Gearbox() { return *car.Gearbox(); }
    ZELK_Differential& Differential() { return *car.Differentials()[0]; }
    ZELK_Axle& Front() { return *car.FrontAxle(); }
    ZELK_Axle& Rear() { return *car.RearAxle(); }
};
