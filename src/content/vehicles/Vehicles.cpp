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

VehicleSpec content::Coupe() {
    return {
        .name = "ZELK_MidEngineCoupe01",
        .mass = 1350,
        .centerOfMass = {0, 0.08f, 0},
        .hull = {{{0, 0.03f, 0}, {1.86f, 0.56f, 1.74f}},
                 {{0, 0.03f, 1.27f}, {1.1f, 0.5f, 0.8f}},
                 {{0, 0, 1.87f}, {1.78f, 0.42f, 0.4f}},
                 {{0, 0.08f, -1.27f}, {1.1f, 0.6f, 0.8f}},
                 {{0, 0.1f, -1.92f}, {1.8f, 0.5f, 0.5f}},
                 {{0, 0.52f, -0.15f}, {1.4f, 0.42f, 1.9f}}},
        .axles = {{.z = 1.27f, .halfTrack = 0.77f, .steered = true, .antirollForce = 4500},
                  {.z = -1.27f, .halfTrack = 0.77f, .driven = true, .handbraked = true, .antirollForce = 1000, .brakeShare = 0.65f}},
        .engine = {.torque = 330, .peakRPM = 4400, .redLineRPM = 7400},
        .gears = {.ratios = {3.4f, 2.2f, 1.6f, 1.25f, 1, 0.82f}, .upRPM = 6600, .downRPM = 3000},
        .maxSteerAngle = 42,
    };
}

VehicleSpec content::OffRoader() {
    return {
        .name = "ZELK_CompactSUV01",
        .mass = 1900,
        .originHeight = 0.6f,
        .centerOfMass = {0, 0.15f, 0},
        .hull = {{{0, 0.15f, 0}, {1.84f, 0.8f, 1.7f}},
                 {{0, 0.2f, 1.35f}, {1, 0.7f, 1}},
                 {{0, 0.2f, 2}, {1.8f, 0.6f, 0.3f}},
                 {{0, 0.2f, -1.35f}, {1, 0.7f, 1}},
                 {{0, 0.25f, -2}, {1.8f, 0.7f, 0.3f}},
                 {{0, 0.9f, -0.6f}, {1.55f, 0.7f, 2.9f}}},
        .axles = {{.z = 1.35f, .halfTrack = 0.825f, .steered = true, .driven = true, .antirollForce = 3000, .brakeTorque = 6500},
                  {.z = -1.35f, .halfTrack = 0.825f, .driven = true, .handbraked = true, .antirollForce = 1000, .brakeTorque = 6500, .brakeShare = 0.65f}},
        .wheels = {.radius = 0.4f, .width = 0.25f, .travel = 0.3f, .target = 0.45f, .spring = 34000, .damper = 3800},
        .engine = {.torque = 420, .peakRPM = 2600, .redLineRPM = 5500, .topSpeed = 190},
        .gears = {.ratios = {4, 2.5f, 1.65f, 1.25f, 1, 0.8f}, .upRPM = 4400, .downRPM = 1800},
        .maxSteerAngle = 38,
        .downForce = 0,
        .airResistance = 30,
    };
}

VehicleSpec content::Minibus() {
    return {
        .name = "ZELK_ClassicMinibus01",
        .mass = 2800,
        .originHeight = 0.5f,
        .centerOfMass = {0, 0.25f, 0},
        .hull = {{{0, 0.2f, 0}, {2.02f, 0.9f, 2.4f}},
                 {{0, 0.25f, 1.65f}, {1.2f, 0.8f, 0.9f}},
                 {{0, 0.2f, 2.35f}, {1.95f, 0.8f, 0.5f}},
                 {{0, 0.25f, -1.65f}, {1.2f, 0.8f, 0.9f}},
                 {{0, 0.2f, -2.35f}, {1.98f, 0.9f, 0.5f}},
                 {{0, 1.35f, -0.2f}, {1.9f, 1.3f, 4.6f}}},
        .axles = {{.z = 1.65f, .halfTrack = 0.84f, .steered = true, .antirollForce = 8000, .brakeTorque = 8000},
                  {.z = -1.65f, .halfTrack = 0.84f, .driven = true, .handbraked = true, .antirollForce = 3000, .brakeTorque = 8000, .brakeShare = 0.65f}},
        .wheels = {.radius = 0.35f, .spring = 60000, .damper = 5500},
        .engine = {.torque = 380, .peakRPM = 2400, .redLineRPM = 4600, .topSpeed = 165},
        .gears = {.ratios = {4.2f, 2.5f, 1.6f, 1.15f, 0.9f, 0.75f}, .upRPM = 3800, .downRPM = 1700},
        .maxSteerAngle = 40,
        .downForce = 0,
        .airResistance = 40,
    };
}

VehicleSpec content::RecoveryTruck() {
    return {
        .name = "ZELK_RecoveryTruck6x6",
        .mass = 9500,
        .originHeight = 0.8f,
        .centerOfMass = {0, 0.4f, 0},
        .hull = {{{0, 0.1f, -0.25f}, {1.1f, 0.7f, 7.5f}},          // frame
                 {{0, 0.05f, 3.35f}, {2.3f, 0.6f, 0.3f}},          // bumper
                 {{0, 0.95f, 2.75f}, {1.9f, 1.1f, 1.3f}},          // bonnet
                 {{0, 1.3f, 1.3f}, {2.3f, 1.8f, 1.6f}},            // cab
                 {{0, 0.65f, -1.8f}, {2.3f, 0.4f, 4.4f}},          // bed
                 {{0, 1.5f, -2.8f}, {0.8f, 1.3f, 2.2f}}},          // boom
        .axles = {{.z = 2.4f, .halfTrack = 1, .steered = true, .driven = true, .antirollForce = 20000, .brakeTorque = 20000},
                  {.z = -1.3f, .halfTrack = 1, .driven = true, .handbraked = true, .antirollForce = 20000, .brakeTorque = 20000, .brakeShare = 0.65f},
                  {.z = -2.7f, .halfTrack = 1, .driven = true, .handbraked = true, .antirollForce = 20000, .brakeTorque = 20000, .brakeShare = 0.65f}},
        .wheels = {.radius = 0.5f, .width = 0.3f, .travel = 0.25f, .target = 0.45f, .spring = 160000, .damper = 16000},
        .engine = {.torque = 1400, .peakRPM = 1300, .idleRPM = 600, .redLineRPM = 2600, .topSpeed = 110},
        .gears = {.ratios = {6.5f, 4.2f, 2.8f, 1.9f, 1.35f, 1}, .upRPM = 2000, .downRPM = 1000},
        .maxSteerAngle = 38,
        .downForce = 0,
        .airResistance = 90,
    };
}

VehicleSpec content::Police() {
    VehicleSpec spec = Sedan();
    spec.name = "ZELK_PoliceSedan01";
    return spec;
}

void content::AddVehicles() {
    engine::Assets::Add<ZELK_DemoVehicles>("ZELK_DemoVehicles", [](ZELK_DemoVehicles& asset) {
        for (const VehicleSpec& spec : {Sedan(), Minibus(), Coupe(), OffRoader(), RecoveryTruck(), Police()}) asset.vehicles.push_back(&BuildVehicle(spec));
    });
    engine::Assets::Add<ZELK_PrototypeContent>("ZELK_PrototypeContent", [](ZELK_PrototypeContent& asset) {
        asset.vehicles = {ZELK_DemoVehicles::Instance()->vehicles.front()};
    });
}
