#include "content/vehicles/Vehicles.h"

#include "content/vehicles/VehicleBuilder.h"
#include "engine/core/Assets.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "vehicle/settings/ZELK_PrototypeContent.h"

using namespace content;

namespace {

// A smooth line of heights.
engine::Curve Line(std::vector<engine::Curve::Key> keys) {
    engine::Curve line{std::move(keys)};
    line.Smooth();
    return line;
}

}

// clang-format off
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
        .body = {
            .paint = {0.045f, 0.17f, 0.42f, 1},
            .front = 2.27f,
            .rear = -2.35f,
            .halfWidth = 0.91f,
            .shoulder = Line({{-2.35f, 0.99f}, {-1.7f, 1.01f}, {-0.5f, 0.97f}, {0.9f, 0.93f}, {1.5f, 0.86f}, {2, 0.76f}, {2.27f, 0.68f}}),
            .sill = Line({{-2.35f, 0.34f}, {-1.8f, 0.22f}, {1.8f, 0.18f}, {2.27f, 0.2f}}),
            .cabin = {.front = 1, .rear = -1.78f, .halfWidth = 0.8f, .roofFront = 0.2f, .roofRear = -1, .roofHalfWidth = 0.58f, .height = 1.42f},
            .inlays = {{kTrim, {RingPoint::Front, 0.42f}, {RingPoint::Side, 1.88f}, 0.56f, 0.675f, 0.655f, 0.755f},                  // lamps in dark glass, below a bright line
                       {kHeadLens, {RingPoint::Front, 0.47f}, {RingPoint::Front, 0.57f}, 0.572f, 0.65f, 0, 0, true},
                       {kHeadLens, {RingPoint::Front, 0.62f}, {RingPoint::Front, 0.73f}, 0.582f, 0.668f, 0, 0, true},
                       {kHeadLens, {RingPoint::Front, 0.44f}, {RingPoint::Side, 1.9f}, 0.658f, 0.67f, 0.735f, 0.748f},
                       {kChrome, {RingPoint::Front, -0.37f}, {RingPoint::Front, 0.37f}, 0.47f, 0.665f},                             // grille
                       {kTrim, {RingPoint::Front, -0.355f}, {RingPoint::Front, 0.355f}, 0.482f, 0.653f},
                       {kChrome, {RingPoint::Front, -0.34f}, {RingPoint::Front, 0.34f}, 0.52f, 0.527f},
                       {kChrome, {RingPoint::Front, -0.34f}, {RingPoint::Front, 0.34f}, 0.563f, 0.57f},
                       {kChrome, {RingPoint::Front, -0.34f}, {RingPoint::Front, 0.34f}, 0.606f, 0.613f},
                       {kPlate, {RingPoint::Front, -0.26f}, {RingPoint::Front, 0.26f}, 0.345f, 0.455f},
                       {kTrim, {RingPoint::Front, -0.45f}, {RingPoint::Front, 0.45f}, 0.23f, 0.315f},                               // air
                       {kTrim, {RingPoint::Front, 0.56f}, {RingPoint::Front, 0.82f}, 0.26f, 0.36f, 0.28f, 0.42f},
                       {kTrim, {RingPoint::Side, -2.06f}, {RingPoint::Rear, 0.42f}, 0.785f, 0.93f, 0.765f, 0.92f},
                       {kTailLens, {RingPoint::Side, -2.08f}, {RingPoint::Rear, 0.435f}, 0.83f, 0.92f, 0.82f, 0.91f},
                       {kAmberLens, {RingPoint::Side, -2.12f}, {RingPoint::Rear, 0.7f}, 0.795f, 0.825f, 0.785f, 0.815f},
                       {kHeadLens, {RingPoint::Rear, 0.68f}, {RingPoint::Rear, 0.44f}, 0.783f, 0.813f, 0.775f, 0.805f},
                       {kChrome, {RingPoint::Rear, 0.4f}, {RingPoint::Rear, -0.4f}, 0.845f, 0.862f},
                       {kTrim, {RingPoint::Rear, 0.6f}, {RingPoint::Rear, -0.6f}, 0.31f, 0.42f},
                       {kPlate, {RingPoint::Rear, 0.26f}, {RingPoint::Rear, -0.26f}, 0.64f, 0.75f},
                       {kTrim, {RingPoint::Rear, 0.72f}, {RingPoint::Rear, -0.72f}, 0.535f, 0.541f},                                // edge of the boot
                       {kChrome, {RingPoint::Side, 0.72f}, {RingPoint::Side, -1.5f}, 0.925f, 0.937f, 0.985f, 0.997f},               // below the windows
                       {kTrim, {RingPoint::Side, 0.9f}, {RingPoint::Side, 0.892f}, 0.24f, 0.92f},
                       {kTrim, {RingPoint::Side, -0.1f}, {RingPoint::Side, -0.108f}, 0.24f, 0.95f},
                       {kTrim, {RingPoint::Side, -0.97f}, {RingPoint::Side, -0.978f}, 0.5f, 0.98f},
                       {kChrome, {RingPoint::Side, 0.07f}, {RingPoint::Side, -0.06f}, 0.8f, 0.825f},
                       {kChrome, {RingPoint::Side, -0.78f}, {RingPoint::Side, -0.91f}, 0.81f, 0.835f}},
            .blocks = {{kChrome, {0.48f, 0.35f, -2.25f}, {0.13f, 0.05f, 0.12f}, 0.02f, 0, true}},                             // exhausts
        },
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
        .engine = {.torque = 330, .peakRPM = 4400, .redLineRPM = 7400, .kind = EngineKind::FlatSix},
        .gears = {.ratios = {3.4f, 2.2f, 1.6f, 1.25f, 1, 0.82f}, .upRPM = 6600, .downRPM = 3000},
        .maxSteerAngle = 42,
        .body = {
            .paint = {0.82f, 0.22f, 0.02f, 1},
            .front = 2.12f,
            .rear = -2.2f,
            .halfWidth = 0.94f,
            .frontBow = 3,
            .noseRake = 0.3f,
            .shoulder = Line({{-2.2f, 0.93f}, {-1.3f, 0.95f}, {-0.3f, 0.85f}, {0.6f, 0.8f}, {1.27f, 0.8f}, {1.8f, 0.66f}, {2.12f, 0.54f}}),
            .sill = Line({{-2.2f, 0.3f}, {-1.7f, 0.16f}, {1.7f, 0.13f}, {2.12f, 0.15f}}),
            .bonnetCrown = 0.02f,
            .cabin = {.front = 1.22f, .rear = -1.75f, .halfWidth = 0.78f, .roofFront = 0.2f, .roofRear = -0.5f, .roofHalfWidth = 0.52f, .height = 1.17f,
                      .crown = 0.03f, .bow = 3, .pillars = {}, .lastPillar = -0.62f, .seatRows = {-0.2f}},
            .archFlare = 0.035f,
            .plate = "KP 508",
            .inlays = {{kTrim, {RingPoint::Front, 0.47f}, {RingPoint::Side, 1.58f}, 0.4f, 0.53f, 0.61f, 0.69f},
                       {kHeadLens, {RingPoint::Front, 0.56f}, {RingPoint::Front, 0.65f}, 0.435f, 0.51f, 0, 0, true},
                       {kHeadLens, {RingPoint::Front, 0.68f}, {RingPoint::Front, 0.77f}, 0.465f, 0.54f, 0, 0, true},
                       {kHeadLens, {RingPoint::Front, 0.49f}, {RingPoint::Side, 1.62f}, 0.515f, 0.525f, 0.668f, 0.68f},
                       {kTrim, {RingPoint::Front, -0.36f}, {RingPoint::Front, 0.36f}, 0.17f, 0.27f},
                       {kPlate, {RingPoint::Front, -0.24f}, {RingPoint::Front, 0.24f}, 0.285f, 0.385f},
                       {kTrim, {RingPoint::Front, 0.44f}, {RingPoint::Front, 0.82f}, 0.2f, 0.36f, 0.2f, 0.33f},
                       {kTrim, {RingPoint::Side, -0.62f}, {RingPoint::Side, -0.84f}, 0.5f, 0.74f, 0.62f, 0.84f},          // air for the engine
                       {kTrim, {RingPoint::Rear, 0.8f}, {RingPoint::Rear, -0.8f}, 0.68f, 0.82f},
                       {kTailLens, {RingPoint::Rear, 0.78f}, {RingPoint::Rear, -0.78f}, 0.745f, 0.765f},
                       {kTailLens, {RingPoint::Rear, 0.78f}, {RingPoint::Rear, 0.48f}, 0.7f, 0.8f},
                       {kTrim, {RingPoint::Rear, 0.75f}, {RingPoint::Rear, -0.75f}, 0.3f, 0.48f},
                       {kPlate, {RingPoint::Rear, 0.26f}, {RingPoint::Rear, -0.26f}, 0.52f, 0.63f},
                       {kTrim, {RingPoint::Side, 0.72f}, {RingPoint::Side, 0.712f}, 0.2f, 0.78f},
                       {kTrim, {RingPoint::Side, -0.55f}, {RingPoint::Side, -0.558f}, 0.3f, 0.85f}},
            .blocks = {{kTrim, {0, 1.09f, -2.02f}, {1.62f, 0.03f, 0.26f}, 0.012f, 6},
                       {kTrim, {0.55f, 1, -1.98f}, {0.03f, 0.18f, 0.14f}, 0.01f, 0, true},
                       {kChrome, {0.2f, 0.36f, -2.1f}, {0.11f, 0.08f, 0.14f}, 0.03f, 0, true}},
        },
        .spokes = 7,
        .eye = {-0.36f, 0.52f, 0.02f},
        .wheelCamera = {-1.35f, 0.15f, -0.3f},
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
        .wheels = {.radius = 0.4f, .width = 0.25f, .travel = 0.3f, .target = 0.45f, .spring = 34000, .damper = 3800, .maxStepHeight = 0.36f},
        .engine = {.torque = 420, .peakRPM = 2600, .redLineRPM = 5500, .topSpeed = 190, .kind = EngineKind::V8},
        .gears = {.ratios = {4, 2.5f, 1.65f, 1.25f, 1, 0.8f}, .upRPM = 4400, .downRPM = 1800},
        .maxSteerAngle = 38,
        .downForce = 0,
        .airResistance = 30,
        .body = {
            .paint = {0.2f, 0.27f, 0.13f, 1},
            .front = 2.15f,
            .rear = -2.12f,
            .halfWidth = 0.93f,
            .frontBow = 6,
            .sideBow = 16,
            .noseRake = 0.03f,
            .tailRake = 0.02f,
            .shoulder = Line({{-2.15f, 1.2f}, {0.8f, 1.18f}, {1.5f, 1.16f}, {2.15f, 1.1f}}),
            .sill = Line({{-2.15f, 0.52f}, {-1.7f, 0.42f}, {1.7f, 0.42f}, {2.15f, 0.52f}}),
            .cabin = {.front = 0.95f, .rear = -2.02f, .halfWidth = 0.83f, .roofFront = 0.45f, .roofRear = -1.9f, .roofHalfWidth = 0.74f, .height = 1.82f,
                      .crown = 0.03f, .bow = 6, .pillars = {-0.25f, -1.15f}, .lastPillar = -1.8f},
            .archGap = 0.08f,
            .archFlare = 0.05f,
            .cladding = true,
            .plate = "HL 236",
            .inlays = {{kTrim, {RingPoint::Front, -0.82f}, {RingPoint::Front, 0.82f}, 0.82f, 1.03f},
                       {kChrome, {RingPoint::Front, 0.5f}, {RingPoint::Front, 0.74f}, 0.81f, 1.05f, 0, 0, true},
                       {kHeadLens, {RingPoint::Front, 0.52f}, {RingPoint::Front, 0.72f}, 0.83f, 1.03f, 0, 0, true},
                       {kTrim, {RingPoint::Front, -0.9f}, {RingPoint::Front, 0.9f}, 0.54f, 0.72f},
                       {kPlate, {RingPoint::Front, -0.24f}, {RingPoint::Front, 0.24f}, 0.712f, 0.812f},
                       {kTrim, {RingPoint::Rear, 0.875f}, {RingPoint::Rear, 0.705f}, 0.76f, 1.135f},
                       {kTailLens, {RingPoint::Rear, 0.86f}, {RingPoint::Rear, 0.72f}, 0.95f, 1.12f},
                       {kAmberLens, {RingPoint::Rear, 0.86f}, {RingPoint::Rear, 0.72f}, 0.865f, 0.94f},
                       {kHeadLens, {RingPoint::Rear, 0.86f}, {RingPoint::Rear, 0.72f}, 0.775f, 0.855f},
                       {kTrim, {RingPoint::Rear, 0.9f}, {RingPoint::Rear, -0.9f}, 0.54f, 0.7f},
                       {kTrim, {RingPoint::Side, 0.8f}, {RingPoint::Side, 0.792f}, 0.5f, 1.17f},
                       {kTrim, {RingPoint::Side, -0.25f}, {RingPoint::Side, -0.258f}, 0.5f, 1.17f},
                       {kTrim, {RingPoint::Side, -1.15f}, {RingPoint::Side, -1.158f}, 0.95f, 1.18f},
                       {kTrim, {RingPoint::Side, 0}, {RingPoint::Side, -0.14f}, 0.98f, 1.01f},
                       {kTrim, {RingPoint::Side, -0.95f}, {RingPoint::Side, -1.09f}, 0.98f, 1.01f}},
            .blocks = {{kTrim, {0, 0.62f, 2.2f}, {1.5f, 0.16f, 0.16f}, 0.04f},
                       {kTrim, {0.36f, 0.85f, 2.26f}, {0.05f, 0.4f, 0.05f}, 0.015f, 0, true},
                       {kTrim, {0, 1.03f, 2.26f}, {0.77f, 0.05f, 0.05f}, 0.015f},
                       {kTrim, {0, 0.62f, -2.18f}, {1.5f, 0.14f, 0.14f}, 0.04f},
                       {kTrim, {0, 0.52f, -2.3f}, {0.06f, 0.05f, 0.26f}, 0.012f},                   // tow bar
                       {kChrome, {0, 0.58f, -2.4f}, {0.05f, 0.1f, 0.05f}, 0.024f},
                       {kTrim, {0.62f, 1.87f, -0.75f}, {0.04f, 0.04f, 2}, 0.012f, 0, true},         // roof rack
                       {kTrim, {0, 1.88f, 0}, {1.24f, 0.03f, 0.05f}, 0.01f},
                       {kTrim, {0, 1.88f, -0.75f}, {1.24f, 0.03f, 0.05f}, 0.01f},
                       {kTrim, {0, 1.88f, -1.5f}, {1.24f, 0.03f, 0.05f}, 0.01f},
                       {kTrim, {0.9f, 0.45f, 0}, {0.14f, 0.05f, 1.5f}, 0.02f, 0, true}},            // steps
        },
        .spokes = 6,
        .spareWheel = {0, 0.43f, -2.22f},
        .eye = {-0.38f, 0.92f, -0.1f},
        .wheelCamera = {-1.45f, 0.25f, -0.25f},
        .hitch = 2.4f,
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
        .engine = {.torque = 380, .peakRPM = 2400, .redLineRPM = 4600, .topSpeed = 165, .kind = EngineKind::DieselFive},
        .gears = {.ratios = {4.2f, 2.5f, 1.6f, 1.15f, 0.9f, 0.75f}, .upRPM = 3800, .downRPM = 1700},
        .maxSteerAngle = 40,
        .downForce = 0,
        .airResistance = 40,
        .body = {
            .paint = {0.86f, 0.82f, 0.7f, 1},
            .secondPaint = {0.03f, 0.33f, 0.36f, 1},
            .front = 2.6f,
            .rear = -2.6f,
            .halfWidth = 1.025f,
            .frontBow = 4.5f,
            .sideBow = 22,
            .noseRake = 0.05f,
            .tailRake = 0.01f,
            .shoulder = Line({{-2.6f, 1.25f}, {2.6f, 1.2f}}),
            .sill = Line({{-2.6f, 0.36f}, {-2, 0.27f}, {2, 0.27f}, {2.6f, 0.32f}}),
            .bonnetCrown = 0,
            .cabin = {.front = 2.48f, .rear = -2.54f, .halfWidth = 0.97f, .roofFront = 2.12f, .roofRear = -2.46f, .roofHalfWidth = 0.87f, .height = 2.42f,
                      .crown = 0.08f, .bow = 4.5f, .glassFrom = 0.08f, .pillars = {1.35f, 0.5f, -0.35f, -1.2f}, .lastPillar = -2.1f,
                      .seatRows = {1.35f, 0.4f, -0.55f, -1.5f}},
            .twoTone = true,
            .plate = "PA 190",
            .inlays = {{kChrome, {RingPoint::Front, 0.52f}, {RingPoint::Front, 0.82f}, 0.62f, 0.92f, 0, 0, true},
                       {kHeadLens, {RingPoint::Front, 0.55f}, {RingPoint::Front, 0.79f}, 0.65f, 0.89f, 0, 0, true},
                       {kAmberLens, {RingPoint::Front, 0.62f}, {RingPoint::Front, 0.74f}, 0.96f, 1.03f},
                       {kChrome, {RingPoint::Front, -0.36f}, {RingPoint::Front, 0.36f}, 0.6f, 0.9f},
                       {kTrim, {RingPoint::Front, -0.34f}, {RingPoint::Front, 0.34f}, 0.62f, 0.88f},
                       {kChrome, {RingPoint::Front, -0.32f}, {RingPoint::Front, 0.32f}, 0.7f, 0.712f},
                       {kChrome, {RingPoint::Front, -0.32f}, {RingPoint::Front, 0.32f}, 0.78f, 0.792f},
                       {kPlate, {RingPoint::Front, -0.26f}, {RingPoint::Front, 0.26f}, 0.485f, 0.59f},
                       {kChrome, {RingPoint::Rear, 0.945f}, {RingPoint::Rear, 0.805f}, 0.735f, 1.065f},
                       {kTailLens, {RingPoint::Rear, 0.93f}, {RingPoint::Rear, 0.82f}, 0.84f, 1.05f},
                       {kAmberLens, {RingPoint::Rear, 0.93f}, {RingPoint::Rear, 0.82f}, 0.75f, 0.83f},
                       {kTrim, {RingPoint::Rear, 0.004f}, {RingPoint::Rear, -0.004f}, 0.45f, 1.22f},
                       {kPlate, {RingPoint::Rear, 0.26f}, {RingPoint::Rear, -0.26f}, 0.58f, 0.69f},
                       {kChrome, {RingPoint::Side, 2.3f}, {RingPoint::Side, -2.4f}, 1.12f, 1.14f},
                       {kTrim, {RingPoint::Side, 1.13f}, {RingPoint::Side, 1.122f}, 0.34f, 1.2f},
                       {kTrim, {RingPoint::Side, 0.35f}, {RingPoint::Side, 0.342f}, 0.34f, 1.2f}},
            .blocks = {{kChrome, {0, 0.42f, 2.58f}, {1.8f, 0.14f, 0.14f}, 0.05f}, {kChrome, {0, 0.42f, -2.6f}, {1.8f, 0.14f, 0.12f}, 0.05f}},
        },
        .spokes = 10,
        .eye = {-0.45f, 1.3f, 1.5f},
        .wheelCamera = {-1.5f, 0.25f, 0.05f},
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
                  {.z = -1.3f, .halfTrack = 1, .twinTyres = true, .driven = true, .handbraked = true, .antirollForce = 20000, .brakeTorque = 20000, .brakeShare = 0.65f},
                  {.z = -2.7f, .halfTrack = 1, .twinTyres = true, .driven = true, .handbraked = true, .antirollForce = 20000, .brakeTorque = 20000, .brakeShare = 0.65f}},
        .wheels = {.radius = 0.5f, .width = 0.3f, .travel = 0.25f, .target = 0.45f, .spring = 160000, .damper = 16000, .maxStepHeight = 0.36f},
        .engine = {.torque = 1400, .peakRPM = 1300, .idleRPM = 600, .redLineRPM = 2600, .topSpeed = 110, .kind = EngineKind::TruckDiesel},
        .gears = {.ratios = {6.5f, 4.2f, 2.8f, 1.9f, 1.35f, 1}, .upRPM = 2000, .downRPM = 1000},
        .maxSteerAngle = 38,
        .downForce = 0,
        .airResistance = 90,
        .body = {
            .paint = {0.86f, 0.5f, 0.02f, 1},
            .front = 3.5f,
            .rear = 0.5f,
            .halfWidth = 1.18f,
            .frontBow = 7,
            .sideBow = 18,
            .noseRake = 0.06f,
            .tailRake = 0,
            .shoulder = Line({{0.5f, 1.78f}, {2, 1.76f}, {3.5f, 1.66f}}),
            .sill = Line({{0.5f, 0.62f}, {3.5f, 0.62f}}),
            .cabin = {.front = 2.05f, .rear = 0.56f, .halfWidth = 1.1f, .roofFront = 1.72f, .roofRear = 0.6f, .roofHalfWidth = 1, .height = 2.95f,
                      .crown = 0.05f, .bow = 7, .pillars = {}, .lastPillar = 0.72f, .seatRows = {1.25f}},
            .archGap = 0.12f,
            .archFlare = 0.05f,
            .cladding = true,
            .inlays = {{kTrim, {RingPoint::Front, -0.6f}, {RingPoint::Front, 0.6f}, 1, 1.6f},
                       {kChrome, {RingPoint::Front, -0.6f}, {RingPoint::Front, 0.6f}, 1.15f, 1.18f},
                       {kChrome, {RingPoint::Front, -0.6f}, {RingPoint::Front, 0.6f}, 1.3f, 1.33f},
                       {kChrome, {RingPoint::Front, -0.6f}, {RingPoint::Front, 0.6f}, 1.45f, 1.48f},
                       {kHeadLens, {RingPoint::Front, 0.74f}, {RingPoint::Front, 1.04f}, 1.02f, 1.24f},
                       {kAmberLens, {RingPoint::Front, 0.84f}, {RingPoint::Front, 1.04f}, 1.28f, 1.35f},
                       {kTrim, {RingPoint::Side, 1.85f}, {RingPoint::Side, 1.842f}, 0.95f, 1.74f},
                       {kTrim, {RingPoint::Side, 0.7f}, {RingPoint::Side, 0.692f}, 0.7f, 1.74f}},
            .blocks = {{kTrim, {0, 0.75f, 3.56f}, {2.34f, 0.4f, 0.24f}, 0.05f},                     // bumper
                       {kTrim, {0.42f, 0.88f, -1.7f}, {0.12f, 0.26f, 4.7f}, 0.02f, 0, true},        // frame
                       {kPaint, {0, 1.28f, -1.85f}, {2.34f, 0.14f, 4.3f}, 0.03f},                   // bed
                       {kPaint, {1.1f, 1.42f, -1.85f}, {0.12f, 0.2f, 4.3f}, 0.03f, 0, true},
                       {kTrim, {1, 0.95f, -0.1f}, {0.34f, 0.5f, 0.75f}, 0.04f, 0, true},            // tanks
                       {kPaint, {0, 1.75f, -0.4f}, {1.7f, 0.85f, 0.9f}, 0.05f},                     // winch house
                       {kPaint, {0, 2.02f, -2.35f}, {0.36f, 0.34f, 4.1f}, 0.04f, 18},               // boom
                       {kTrim, {0, 2.62f, -4.24f}, {0.42f, 0.42f, 0.3f}, 0.08f, 18},
                       {kTrim, {0.6f, 1.5f, -3.1f}, {0.1f, 0.1f, 1.7f}, 0.03f, 30, true},
                       {kTrim, {0, 0.75f, -3.96f}, {2.2f, 0.14f, 0.1f}, 0.02f},
                       {kTailLens, {0.95f, 0.98f, -3.99f}, {0.3f, 0.12f, 0.05f}, 0.01f, 0, true},
                       {kAmberLens, {0.6f, 3.02f, 1.2f}, {0.3f, 0.14f, 0.22f}, 0.04f, 0, true},
                       {kChrome, {1.02f, 2.35f, 0.42f}, {0.12f, 1.9f, 0.12f}, 0.04f}},              // exhaust
        },
        .spokes = 8,
        .eye = {-0.5f, 1.55f, 1.15f},
        .wheelCamera = {-1.9f, 0.35f, 0.6f},
    };
}
// clang-format on

VehicleSpec content::Police() {
    VehicleSpec spec = Sedan();
    spec.name = "ZELK_PoliceSedan01";
    spec.body.plate = "PZ 110";
    spec.body.paint = {0.85f, 0.86f, 0.88f, 1};
    spec.body.secondPaint = {0.02f, 0.07f, 0.45f, 1};
    const std::vector<Inlay> marks{{kSecondPaint, {RingPoint::Side, 0.89f}, {RingPoint::Side, -0.96f}, 0.5f, 0.78f},
                                   {kSecondPaint, {RingPoint::Rear, 0.6f}, {RingPoint::Rear, -0.6f}, 0.5f, 0.56f}};
    spec.body.inlays.insert(spec.body.inlays.begin(), marks.begin(), marks.end());
    const std::vector<Block> lightBar{{kTrim, {0, 1.45f, -0.35f}, {1.1f, 0.05f, 0.26f}, 0.015f},
                                      {kBlueLens, {0.34f, 1.51f, -0.35f}, {0.4f, 0.1f, 0.22f}, 0.03f, 0, true},
                                      {kChrome, {0, 1.5f, -0.35f}, {0.26f, 0.08f, 0.2f}, 0.02f}};
    spec.body.blocks.insert(spec.body.blocks.end(), lightBar.begin(), lightBar.end());
    return spec;
}

void content::AddVehicles() {
    engine::Assets::Add<ZELK_DemoVehicles>("ZELK_DemoVehicles", [](ZELK_DemoVehicles& asset) {
        for (const VehicleSpec& spec : {Sedan(), Minibus(), Coupe(), OffRoader(), RecoveryTruck(), Police()})
            asset.vehicles.push_back(&BuildVehicle(spec));
    });
    engine::Assets::Add<ZELK_PrototypeContent>(
        "ZELK_PrototypeContent", [](ZELK_PrototypeContent& asset) { asset.vehicles = {ZELK_DemoVehicles::Instance()->vehicles.front()}; });
}
