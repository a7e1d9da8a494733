// A headless world with all content, and somebody who drives in it:
//
//     TestWorld world;
//     TestDriver driver(content::Sedan());
//     driver.inputs->throttleInput = 1;
//     world.RunSeconds(5);
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "content/settings/Grounds.h"
#include "content/vehicles/Vehicles.h"
#include "engine/core/Application.h"
#include "engine/core/Shared.h"
#include "engine/math/Vector.h"
#include "input/ZELK_Inputs.h"
#include "vehicle/car/ZELK_CarController.h"

// A plain of asphalt at height 0. Each frame is one physics step.
class TestWorld {
public:
    static constexpr float kStep = 0.02f;  // s

    TestWorld();
    ~TestWorld();

    void Run(int steps);
    void RunSeconds(float seconds);
    float RunUntil(const std::function<bool()>& reached, float atMost = 60);  // seconds that it took

    // A solid block. Cars drive on it as on that ground.
    static engine::SceneObject& AddBox(engine::Vector3 center, engine::Vector3 size, engine::Quaternion rotation = {},
                                       content::Ground ground = content::Ground::Asphalt);

    inline static std::vector<std::string> log;  // warnings and errors of this world
    inline static int exceptions = 0;            // those among them that left a hook or a handler
    static int Logged(std::string_view part);    // lines that hold it

private:
    engine::Application app;
};

// A car in the scene that does what the inputs say, through the same aids as for the player.
struct TestDriver {
    ZELK_CarController& car;
    engine::Shared<ZELK_Inputs> inputs;

    explicit TestDriver(const content::VehicleSpec& spec, engine::Vector3 position = {0, 0.5f, 0}, float heading = 0);  // m, degrees
    explicit TestDriver(const ZELK_CarController& vehicleTemplate, engine::Vector3 position = {0, 0.5f, 0}, float heading = 0);

    float Speed() const { return car.speed; }  // km/h
    engine::Vector3 Position() const;          // m
    float LateralG() const;                    // of speed and yaw rate

private:
    void TakeTheWheel();
};
