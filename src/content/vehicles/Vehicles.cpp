#include "content/vehicles/Vehicles.h"

#include "content/vehicles/VehicleBuilder.h"
#include "engine/core/Assets.h"
#include "vehicle/ZELK_CarController.h"
#include "vehicle/ZELK_DemoVehicles.h"
#include "vehicle/ZELK_PrototypeContent.h"

using namespace content;

VehicleSpec content::Sedan() {
    return {
        .name = "Sedan",
        .centerOfMass = {0, 0.08f, 0.05f},
        .hull = {{{0, 0.05f, 0}, {1.82f, 0.6f, 1.95f}},
                 {{0, 0.05f, 1.375f}, {1.1f, 0.6f, 0.8f}},
                 {{0, 0.03f, 2}, {1.76f, 0.52f, 0.45f}},
                 {{0, 0.08f, -1.375f}, {1.1f, 0.66f, 0.8f}},
                 {{0, 0.08f, -2.05f}, {1.76f, 0.6f, 0.55f}},
                 {{0, 0.66f, -0.25f}, {1.45f, 0.58f, 2.2f}}},
        .axles = {{.z = 1.375f, .steered = true, .antirollForce = 4500},
                  {.z = -1.375f, .driven = true, .handbraked = true, .antirollForce = 500, .brakeShare = 0.65f}},
        .engine = {.turbo = true},
        .gears = {.ratios = {3.4f, 2.2f, 1.55f, 1.2f, 0.95f, 0.78f}},
    };
}

void content::AddVehicles() {
    engine::Assets::Add<ZELK_DemoVehicles>("ZELK_DemoVehicles", [](ZELK_DemoVehicles& asset) { asset.vehicles = {&BuildVehicle(Sedan())}; });
    engine::Assets::Add<ZELK_PrototypeContent>("ZELK_PrototypeContent", [](ZELK_PrototypeContent& asset) {
        asset.vehicles = {ZELK_DemoVehicles::Instance()->vehicles.front()};
    });
}
