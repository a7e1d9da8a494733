/*
 * Holds the vehicles as plain data: five specs are written out, and the police car is a copy of
 * the sedan with another look. AddVehicles registers two assets; filling the first runs each
 * model's spec function and passes the result to BuildVehicle, and the second takes its vehicle
 * from the first. LabCar copies the sedan out of that first asset, so the asset must exist by
 * then. Two frames meet in a spec: hull, axles and spare wheel count from the vehicle's origin,
 * while body and exhaust heights count from the road.
 */
#include "content/vehicles/Vehicles.h"

#include "content/vehicles/VehicleBuilder.h"
#include "engine/core/Assets.h"
#include "engine/core/World.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/recorder/ZELK_Recorder.h"
#include "vehicle/settings/ZELK_DemoVehicles.h"
#include "vehicle/settings/ZELK_PrototypeContent.h"

using namespace content;

namespace {

// These three makers place one end of an inlay: by x on the front and the tail, by z on the side.
// The inlays below name their ends in the order of a walk from the middle of the nose outward,
// back along the side and in again at the tail. Front(0.41f) to Side(1.86f) thus goes round the
// corner, and a negative x at the front starts beyond the middle.
RingPoint Front(float x) { return {RingPoint::Front, x}; }
// Takes z, not x, and z falls on the way back, so the larger value comes first, as in Side(0.8f),
// Side(-1.5f).
RingPoint Side(float z) { return {RingPoint::Side, z}; }
// Here x falls toward the middle and turns negative past it, as in Rear(0.66f), Rear(-0.66f) for a
// strip that crosses the tail.
RingPoint Rear(float x) { return {RingPoint::Rear, x}; }

// A smooth line of heights.
engine::Curve Line(std::vector<engine::Curve::Key> keys) {
    // Each key is a place along the vehicle and the height there. The lists below run from tail to
    // nose, with z rising, and end about where the body does.
    engine::Curve line{std::move(keys)};
    line.Smooth();
    return line;
}

}

// clang-format off
VehicleSpec content::Sedan() {
    // Designated initialisers have to follow the order in which VehicleSpec declares its fields,
    // and a field left out keeps the default from there: here 1500 kg, an origin 0.45 m up, 0.32 m
    // wheels and the inline four. The boxes with mass leave the wheels room. With the front axle
    // at 1.375 the wheel spans z 1.055 to 1.695, while the boxes behind and before it stop at
    // 0.975 and 1.775, and the box between the wheels reaches 0.55 m to each side, where the tyre
    // begins at 0.78 - 0.11 = 0.67.
    return {
        .name = "Sedan",
        .centerOfMass = {0, 0.08f, 0.05f},
        .hull = {{{0, 0.05f, 0}, {1.82f, 0.6f, 1.95f}},
                 {{0, 0.05f, 1.375f}, {1.1f, 0.6f, 0.8f}},
                 {{0, 0.03f, 2}, {1.76f, 0.52f, 0.45f}},
                 {{0, 0.08f, -1.375f}, {1.1f, 0.66f, 0.8f}},
                 {{0, 0.08f, -2.05f}, {1.76f, 0.6f, 0.55f}},
                 {{0, 0.66f, -0.25f}, {1.45f, 0.58f, 2.2f}},
                 {{0, 0.08f, 0}, {1.76f, 0.4f, 4}, true}},
        .axles = {{.z = 1.375f, .steered = true, .antirollForce = 4500},
                  {.z = -1.375f, .driven = true, .handbraked = true, .antirollForce = 500, .brakeShare = 0.65f}},
        .engine = {.turbo = true},
        .gears = {.ratios = {3.4f, 2.2f, 1.55f, 1.2f, 0.95f, 0.78f}},
        .body = {
            .paint = {0.045f, 0.17f, 0.42f, 1},
            .secondPaint = {0.02f, 0.07f, 0.45f, 1},
            .front = 2.27f,
            .rear = -2.35f,
            .halfWidth = 0.91f,
            .shoulder = Line({{-2.35f, 0.99f}, {-1.7f, 1.01f}, {-0.5f, 0.97f}, {0.9f, 0.93f}, {1.5f, 0.86f}, {2, 0.76f}, {2.27f, 0.68f}}),
            .sill = Line({{-2.35f, 0.45f}, {-1.8f, 0.3f}, {-1, 0.215f}, {1.8f, 0.18f}, {2.27f, 0.2f}}),  // the chase camera sees the tyres below the tail
            .cabin = {.front = 1, .rear = -1.78f, .halfWidth = 0.8f, .roofFront = 0.2f, .roofRear = -1, .roofHalfWidth = 0.58f, .height = 1.42f},
            .cuts = {.rearBumper = 0.24f, .trunkFace = 0.4f},
            .inlays = {{kTrim, Front(0.41f), Side(1.86f), 0.55f, 0.665f, 0.655f, 0.755f},                               // lamps in dark glass, below a bright line
                       {kHighBeamLens, Front(0.47f), Front(0.56f), 0.565f, 0.645f, 0, 0, true},
                       {kLowBeamLens, Front(0.61f), Front(0.71f), 0.578f, 0.666f, 0, 0, true},
                       {kIndicatorLens, Front(0.76f), Side(1.89f), 0.615f, 0.665f, 0.665f, 0.715f},
                       {kClearLens, Front(0.44f), Side(1.88f), 0.652f, 0.664f, 0.733f, 0.747f},
                       {kChrome, Front(-0.37f), Front(0.37f), 0.47f, 0.665f},                                           // grille
                       {kGrille, Front(-0.355f), Front(0.355f), 0.483f, 0.652f},
                       {kChrome, Front(-0.35f), Front(0.35f), 0.562f, 0.574f},
                       {kChrome, Front(-0.045f), Front(0.045f), 0.528f, 0.608f, 0, 0, true},
                       {kSecondPaint, Front(-0.032f), Front(0.032f), 0.54f, 0.596f, 0, 0, true},
                       {kGrille, Front(-0.46f), Front(0.46f), 0.235f, 0.32f},                                           // air
                       {kPlate, Front(-0.24f), Front(0.24f), 0.335f, 0.435f},
                       {kGrille, Front(0.55f), Front(0.82f), 0.26f, 0.35f, 0.27f, 0.42f},
                       {kChrome, Front(0.56f), Front(0.82f), 0.25f, 0.26f, 0.26f, 0.27f},
                       {kTrim, Side(-2), Rear(0.42f), 0.83f, 0.935f, 0.765f, 0.925f},
                       {kTailLens, Side(-2.02f), Rear(0.435f), 0.885f, 0.925f, 0.875f, 0.915f},
                       {kBrakeLens, Side(-2.08f), Rear(0.435f), 0.845f, 0.878f, 0.82f, 0.868f},
                       {kIndicatorLens, Rear(0.83f), Rear(0.63f), 0.805f, 0.832f, 0.79f, 0.822f},
                       {kReverseLens, Rear(0.62f), Rear(0.44f), 0.789f, 0.821f, 0.776f, 0.812f},
                       {kChrome, Rear(0.38f), Rear(-0.38f), 0.83f, 0.848f},
                       {kPlate, Rear(0.26f), Rear(-0.26f), 0.66f, 0.77f},
                       {kGrille, Rear(0.66f), Rear(-0.66f), 0.42f, 0.51f},
                       {kChrome, Side(0.8f), Side(-1.5f), 0.922f, 0.934f, 0.988f, 1},                                   // below the windows
                       {kTrim, Side(-1.18f), Side(-1.187f), 0.6f, 1},                                                   // rear doors
                       {kTrim, Side(-0.33f), Side(-1.02f), 0.306f, 0.312f, 0.316f, 0.322f},
                       {kTrim, Side(-0.08f), Side(-0.26f), 0.79f, 0.83f},                                               // handles
                       {kChrome, Side(-0.07f), Side(-0.27f), 0.808f, 0.832f},
                       {kTrim, Side(-0.93f), Side(-1.11f), 0.815f, 0.855f},
                       {kChrome, Side(-0.92f), Side(-1.12f), 0.833f, 0.857f}},
            .blocks = {{kChrome, {0.48f, 0.46f, -2.22f}, {0.13f, 0.055f, 0.14f}, 0.025f, 0, true, Panel::RearBumper}},  // exhausts
        },
        .exhausts = {{{-0.48f, 0.46f, -2.3f}}, {{0.48f, 0.46f, -2.3f}}},
    };
}

// Moving an axle or changing the wheels means moving hull boxes as well. The wheel at z 1.27 spans
// 0.95 to 1.59; the middle box ends at 0.87 and the nose box starts at 1.67, so 8 cm stay free
// before and behind it, as on the sedan. The box between the wheels reaches 0.55 m, short of the
// tyre's inner face at 0.77 - 0.11 = 0.66. The massless box alone runs across the wheels at their
// own height.
VehicleSpec content::Coupe() {
    // A shift up must not land below downRPM, or the gears would hunt. The widest step here is
    // from 3.4 to 2.2, which takes 6600 rpm down to about 4270, well over 3000; a new ratio or
    // shift speed needs the same check. The exhaust mouths lie 1 cm behind their pipes, which end
    // at -2.1 - 0.07 = -2.17, so a pipe and its mouth have to be moved together.
    return {
        .name = "ZELK_MidEngineCoupe01",
        .mass = 1350,
        .centerOfMass = {0, 0.08f, 0},
        .hull = {{{0, 0.03f, 0}, {1.86f, 0.56f, 1.74f}},
                 {{0, 0.03f, 1.27f}, {1.1f, 0.5f, 0.8f}},
                 {{0, 0, 1.87f}, {1.78f, 0.42f, 0.4f}},
                 {{0, 0.08f, -1.27f}, {1.1f, 0.6f, 0.8f}},
                 {{0, 0.1f, -1.92f}, {1.8f, 0.5f, 0.5f}},
                 {{0, 0.52f, -0.15f}, {1.4f, 0.42f, 1.9f}},
                 {{0, 0.05f, 0}, {1.78f, 0.3f, 3.7f}, true}},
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
                      .crown = 0.03f, .bow = 3, .pillars = {}, .lastPillar = -0.62f},
            .cockpit = {.eye = {-0.36f, 0.98f, 0.02f}, .rearRows = {}, .wheelRake = 16, .seats = {0.55f, 0.14f, 0.1f, 1}, .jacket = {0.2f, 0.2f, 0.22f, 1}},
            .cuts = {.doorFront = 0.72f, .hood = 0.56f, .trunk = 0.56f},
            .archFlare = 0.035f,
            .frontEngine = false,
            .plate = "KP 508",
            .inlays = {{kTrim, Front(0.47f), Side(1.66f), 0.41f, 0.53f, 0.6f, 0.68f},
                       {kHighBeamLens, Front(0.54f), Front(0.62f), 0.435f, 0.508f, 0, 0, true},
                       {kLowBeamLens, Front(0.65f), Front(0.74f), 0.462f, 0.538f, 0, 0, true},
                       {kIndicatorLens, Front(0.78f), Side(1.69f), 0.52f, 0.56f, 0.598f, 0.635f},
                       {kClearLens, Front(0.49f), Side(1.68f), 0.517f, 0.528f, 0.655f, 0.668f},
                       {kGrille, Front(-0.38f), Front(0.38f), 0.165f, 0.235f},
                       {kPlate, Front(-0.23f), Front(0.23f), 0.245f, 0.34f},
                       {kGrille, Front(0.44f), Front(0.82f), 0.19f, 0.33f, 0.19f, 0.35f},
                       {kGrille, Side(-0.67f), Side(-0.86f), 0.42f, 0.74f, 0.6f, 0.8f},                                 // air for the engine
                       {kTrim, Side(-0.36f), Side(-0.54f), 0.71f, 0.73f},                                               // handles
                       {kGrille, Rear(0.82f), Rear(-0.82f), 0.67f, 0.83f},
                       {kTailLens, Rear(0.8f), Rear(0), 0.785f, 0.81f},
                       {kBrakeLens, Rear(0.8f), Rear(0.48f), 0.73f, 0.775f},
                       {kIndicatorLens, Rear(0.8f), Rear(0.63f), 0.688f, 0.722f},
                       {kReverseLens, Rear(0.62f), Rear(0.48f), 0.688f, 0.722f},
                       {kGrille, Rear(0.75f), Rear(-0.75f), 0.3f, 0.46f},
                       {kPlate, Rear(0.26f), Rear(-0.26f), 0.52f, 0.63f}},
            .blocks = {{kTrim, {0, 1.08f, -1.96f}, {1.62f, 0.03f, 0.26f}, 0.014f, 6, false, Panel::Trunk},              // wing
                       {kTrim, {0.5f, 1, -1.92f}, {0.03f, 0.16f, 0.14f}, 0.01f, 0, true, Panel::Trunk},
                       {kChrome, {0.2f, 0.37f, -2.1f}, {0.11f, 0.08f, 0.14f}, 0.035f, 0, true, Panel::RearBumper}},
        },
        .spokes = 7,
        .wheelCamera = {-1.35f, 0.15f, -0.3f},
        .exhausts = {{{-0.2f, 0.36f, -2.18f}}, {{0.2f, 0.36f, -2.18f}}},
        .calipers = {0.75f, 0.04f, 0.03f, 1},
    };
}

// The origin lies higher here, at 0.6 m, which matters wherever the two frames meet. The spare
// wheel counts from the origin, so its 0.43 puts the centre 1.03 m above the road, whereas the
// roof rack's 1.86 is already a height above the road. The hull keeps 10 cm from the larger
// wheels: those at z 1.35 span 0.95 to 1.75, between boxes that end at 0.85 and begin at 1.85.
VehicleSpec content::OffRoader() {
    // The hitch lies 2.4 m behind the origin, and the chrome block at z -2.4 marks the same place;
    // it spans heights from 0.53 to 0.63, which take in the origin's 0.6. Change them together. A
    // spare wheel other than zero is what makes Fit add one, and skinnedHood sends the bonnet
    // through AddSkinnedBonnet, where it gets its dome. The rear brakes have 0.65 of 6500, or 4225
    // N m. The widest step, from 4 to 2.5, takes 4400 rpm to 2750, above the 1800 of the shift
    // down.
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
                 {{0, 0.9f, -0.6f}, {1.55f, 0.7f, 2.9f}},
                 {{0, 0.2f, 0}, {1.8f, 0.5f, 4}, true}},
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
            .cockpit = {.eye = {-0.38f, 1.52f, -0.1f}, .seats = {0.5f, 0.36f, 0.22f, 1}, .jacket = {0.42f, 0.42f, 0.28f, 1}},
            .cuts = {.frontBumper = 0, .rearBumper = 0, .doorFront = 0.78f, .hood = 0.7f, .trunk = 0, .skinnedHood = true},
            .archGap = 0.08f,
            .archFlare = 0.05f,
            .cladding = true,
            .plate = "HL 236",
            .inlays = {{kTrim, Front(-0.84f), Front(0.84f), 0.8f, 1.06f},
                       {kGrille, Front(-0.36f), Front(0.36f), 0.83f, 1.03f},
                       {kChrome, Front(0.52f), Front(0.75f), 0.815f, 1.045f, 0, 0, true},
                       {kLowBeamLens, Front(0.535f), Front(0.735f), 0.83f, 1.03f, 0, 0, true},
                       {kHighBeamLens, Front(0.39f), Front(0.5f), 0.875f, 0.985f, 0, 0, true},
                       {kIndicatorLens, Front(0.765f), Front(0.825f), 0.85f, 1.01f},
                       {kPlate, Front(-0.24f), Front(0.24f), 0.705f, 0.8f},
                       {kTrim, Rear(0.855f), Rear(0.685f), 0.76f, 1.135f},
                       {kBrakeLens, Rear(0.84f), Rear(0.7f), 1.03f, 1.12f},
                       {kTailLens, Rear(0.84f), Rear(0.7f), 0.935f, 1.02f},
                       {kIndicatorLens, Rear(0.84f), Rear(0.7f), 0.855f, 0.925f},
                       {kReverseLens, Rear(0.84f), Rear(0.7f), 0.775f, 0.845f},
                       {kTrim, Rear(0.655f), Rear(0.648f), 0.68f, 1.2f},                                                // tailgate
                       {kTrim, Side(-1.15f), Side(-1.158f), 0.85f, 1.2f},                                               // rear doors
                       {kGrille, Side(1.12f), Side(0.9f), 0.97f, 1.04f},
                       {kTrim, Side(0), Side(-0.18f), 0.98f, 1.015f},                                                   // handles
                       {kTrim, Side(-0.9f), Side(-1.08f), 0.98f, 1.015f}},
            .blocks = {{kTrim, {0, 0.62f, 2.18f}, {1.6f, 0.16f, 0.18f}, 0.04f, 0, false, Panel::FrontBumper},
                       {kTrim, {0.33f, 0.85f, 2.24f}, {0.05f, 0.4f, 0.05f}, 0.02f, 0, true, Panel::FrontBumper},
                       {kTrim, {0, 1.03f, 2.24f}, {0.71f, 0.05f, 0.05f}, 0.02f, 0, false, Panel::FrontBumper},
                       {kTrim, {0, 0.62f, -2.15f}, {1.6f, 0.14f, 0.16f}, 0.04f, 0, false, Panel::RearBumper},
                       {kTrim, {0, 0.52f, -2.2f}, {0.06f, 0.05f, 0.46f}, 0.012f, 0, false, Panel::Chassis},             // tow bar
                       {kChrome, {0, 0.58f, -2.4f}, {0.05f, 0.1f, 0.05f}, 0.024f, 0, false, Panel::Chassis},
                       {kTrim, {0.58f, 1.86f, -0.75f}, {0.04f, 0.04f, 1.9f}, 0.015f, 0, true},                          // roof rack
                       {kTrim, {0, 1.87f, 0}, {1.16f, 0.03f, 0.05f}, 0.01f},
                       {kTrim, {0, 1.87f, -0.75f}, {1.16f, 0.03f, 0.05f}, 0.01f},
                       {kTrim, {0, 1.87f, -1.5f}, {1.16f, 0.03f, 0.05f}, 0.01f},
                       {kTrim, {0.58f, 1.82f, 0.1f}, {0.035f, 0.08f, 0.1f}, 0.01f, 0, true},
                       {kTrim, {0.58f, 1.82f, -1.6f}, {0.035f, 0.08f, 0.1f}, 0.01f, 0, true},
                       {kTrim, {0.9f, 0.45f, 0}, {0.14f, 0.05f, 1.5f}, 0.02f, 0, true}},                                // steps
        },
        .spokes = 6,
        .spareWheel = {0, 0.43f, -2.22f},
        .wheelCamera = {-1.45f, 0.25f, -0.25f},
        .exhausts = {{{0.56f, 0.44f, -2.2f}}},
        .showsRunningGear = true,
        .hitch = 2.4f,
    };
}

// The cabin fills almost the whole body, from z -2.54 to 2.48 within -2.6 to 2.6, and the bonnet's
// cut is zero. The front wheels at 1.65 span 1.3 to 2 and keep 10 cm from the boxes that end at
// 1.2 and begin at 2.1. The box between them stops at 0.6 m, and the tyre starts at 0.84 - 0.11 =
// 0.73. Of the wheels only radius, spring and damper are named, so values such as width and travel
// stay at their defaults.
VehicleSpec content::Minibus() {
    // The lamps show how overlapping inlays are listed, the ground before what lies on it: first
    // the chrome from 0.58 to 0.86, then the lens from 0.605 to 0.835 within it. The strip from
    // Front(0) to Rear(0) runs the whole length of the side at 1.11 to 1.135 m, just under the
    // shoulder, whose lowest key is 1.2 m. The pipe ends at -2.48 - 0.16 = -2.64, and the
    // exhaust's mouth is set 1 cm behind it. The step from 4.2 to 2.5 takes 3800 rpm to about
    // 2260, above 1700.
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
                 {{0, 1.35f, -0.2f}, {1.9f, 1.3f, 4.6f}},
                 {{0, 0.2f, 0}, {1.95f, 0.5f, 4.7f}, true}},
        .axles = {{.z = 1.65f, .halfTrack = 0.84f, .steered = true, .antirollForce = 8000, .brakeTorque = 8000},
                  {.z = -1.65f, .halfTrack = 0.84f, .driven = true, .handbraked = true, .antirollForce = 3000, .brakeTorque = 8000, .brakeShare = 0.65f}},
        .wheels = {.radius = 0.35f, .spring = 60000, .damper = 5500},
        .engine = {.torque = 380, .peakRPM = 2400, .redLineRPM = 4600, .topSpeed = 165, .kind = EngineKind::DieselFive},
        .gears = {.ratios = {4.2f, 2.5f, 1.6f, 1.15f, 0.9f, 0.75f}, .upRPM = 3800, .downRPM = 1700},
        .maxSteerAngle = 40,
        .downForce = 0,
        .airResistance = 40,
        .body = {
            .paint = {0.03f, 0.33f, 0.36f, 1},
            .secondPaint = {0.86f, 0.82f, 0.7f, 1},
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
                      .crown = 0.08f, .bow = 4.5f, .glassFrom = 0.08f, .pillars = {1.12f, 0.3f, -0.5f, -1.3f}, .lastPillar = -2.1f},
            .cockpit = {.eye = {-0.45f, 1.6f, 1.5f}, .rearRows = {0.95f, 1.9f, 2.85f}, .wheelRake = 32, .seats = {0.16f, 0.48f, 0.5f, 1}, .jacket = {0.66f, 0.3f, 0.2f, 1}},
            .cuts = {.frontBumper = 0, .rearBumper = 0, .doorFront = 2.15f, .hood = 0, .trunk = 0, .tailDoors = 0.78f},
            .twoTone = true,
            .frontEngine = false,
            .plate = "PA 190",
            .inlays = {{kChrome, Front(0.58f), Front(0.86f), 0.62f, 0.92f, 0, 0, true},
                       {kLowBeamLens, Front(0.605f), Front(0.835f), 0.645f, 0.895f, 0, 0, true},
                       {kChrome, Front(0.39f), Front(0.55f), 0.64f, 0.8f, 0, 0, true},
                       {kHighBeamLens, Front(0.405f), Front(0.535f), 0.655f, 0.785f, 0, 0, true},
                       {kIndicatorLens, Front(0.65f), Front(0.79f), 0.96f, 1.03f},
                       {kChrome, Front(-0.35f), Front(0.35f), 0.62f, 0.9f},
                       {kGrille, Front(-0.33f), Front(0.33f), 0.64f, 0.88f},
                       {kChrome, Front(-0.33f), Front(0.33f), 0.712f, 0.726f},
                       {kChrome, Front(-0.33f), Front(0.33f), 0.794f, 0.808f},
                       {kPlate, Front(-0.26f), Front(0.26f), 0.495f, 0.6f},
                       {kChrome, Rear(0.945f), Rear(0.805f), 0.66f, 1.085f},
                       {kBrakeLens, Rear(0.93f), Rear(0.82f), 0.965f, 1.07f},
                       {kTailLens, Rear(0.93f), Rear(0.82f), 0.855f, 0.955f},
                       {kIndicatorLens, Rear(0.93f), Rear(0.82f), 0.76f, 0.845f},
                       {kReverseLens, Rear(0.93f), Rear(0.82f), 0.675f, 0.75f},
                       {kPlate, Rear(0.26f), Rear(-0.26f), 0.58f, 0.69f},
                       {kChrome, Rear(0.2f), Rear(0.05f), 0.98f, 1.005f},                                               // handles
                       {kChrome, Side(1.4f), Side(1.22f), 0.98f, 1.005f},
                       {kChrome, Front(0), Rear(0), 1.11f, 1.135f},
                       {kGrille, Side(-2.1f), Side(-2.35f), 0.85f, 1.02f}},
            .blocks = {{kChrome, {0, 0.42f, 2.57f}, {1.8f, 0.14f, 0.14f}, 0.05f, 0, false, Panel::FrontBumper},
                       {kChrome, {0, 0.42f, -2.6f}, {1.8f, 0.14f, 0.12f}, 0.05f, 0, false, Panel::RearBumper},
                       {kChrome, {0.6f, 0.3f, -2.48f}, {0.06f, 0.06f, 0.32f}, 0.02f}},  // exhaust
        },
        .spokes = 10,
        .wheelCamera = {-1.5f, 0.25f, 0.05f},
        .exhausts = {{{0.6f, 0.3f, -2.65f}}},
        .backfires = false,
    };
}

// The body covers only the bonnet and the cab, from z 0.5 to 3.5; frame, bed, winch house and boom
// are blocks. So ArchesOf cuts an arch for the front axle alone, and the lamps at the tail are
// blocks rather than inlays. Each lies at z -4 and is 4 cm deep, so its face stands 1.5 cm out of
// the carrier, which ends at -4.005. The axles must stay front first, as AddWheelLooks takes two
// wheel models for each of them in turn.
VehicleSpec content::RecoveryTruck() {
    // The box at the foot of the cab spans z -0.6 to 1.7 and so stays 20 cm from the front wheels,
    // which start at 1.9, and from those of the second axle, which end at -0.8. The bonnet's box
    // begins 1.2 m above the road, over the wheels' top at 1 m plus half of the 0.25 m travel. The
    // boom turns about boomHinge, so moving its blocks means moving that too. The exhaust stack
    // ends at 2.2 + 1.05 = 3.25 m; its mouth lies 1 cm higher and blows upward instead of back.
    return {
        .name = "ZELK_RecoveryTruck6x6",
        .mass = 9500,
        .originHeight = 0.8f,
        .centerOfMass = {0, 0.4f, 0},
        .hull = {{{0, 0.1f, -0.25f}, {1.1f, 0.7f, 7.5f}},          // frame
                 {{0, 0.05f, 3.35f}, {2.3f, 0.6f, 0.3f}},          // bumper
                 {{0, 0.95f, 2.75f}, {1.9f, 1.1f, 1.3f}},          // bonnet
                 {{0, 1.3f, 1.3f}, {2.3f, 1.8f, 1.6f}},            // cab
                 {{0, 0.12f, 0.55f}, {2.3f, 0.56f, 2.3f}},         // its foot and the tanks, where a car would meet it
                 {{0, 0.65f, -1.8f}, {2.3f, 0.4f, 4.4f}},          // bed
                 {{0, 1.5f, -2.8f}, {0.8f, 1.3f, 2.2f}},           // boom
                 {{0, 0.03f, -0.3f}, {2.3f, 0.54f, 7.3f}, true}},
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
                      .crown = 0.05f, .bow = 7, .pillars = {}, .lastPillar = 0.72f},
            .cockpit = {.eye = {-0.5f, 2.2f, 1.1f}, .rearRows = {}, .wheelRake = 32, .seats = {0.36f, 0.38f, 0.42f, 1}, .jacket = {0.9f, 0.45f, 0.1f, 1}},
            .cuts = {.frontBumper = 0, .rearBumper = 0, .doorFront = 1.72f, .hood = 0.9f, .trunk = 0},
            .archGap = 0.12f,
            .archFlare = 0.05f,
            .cladding = true,
            .inlays = {{kChrome, Front(-0.62f), Front(0.62f), 0.98f, 1.6f},
                       {kGrille, Front(-0.59f), Front(0.59f), 1.01f, 1.57f},
                       {kChrome, Front(-0.6f), Front(0.6f), 1.14f, 1.165f},
                       {kChrome, Front(-0.6f), Front(0.6f), 1.28f, 1.305f},
                       {kChrome, Front(-0.6f), Front(0.6f), 1.42f, 1.445f},
                       {kTrim, Front(0.67f), Front(1.08f), 1.01f, 1.35f},
                       {kHighBeamLens, Front(0.69f), Front(0.86f), 1.04f, 1.21f, 0, 0, true},
                       {kLowBeamLens, Front(0.88f), Front(1.06f), 1.035f, 1.215f, 0, 0, true},
                       {kIndicatorLens, Front(0.7f), Front(1.05f), 1.25f, 1.32f},
                       {kGrille, Side(3), Side(2.3f), 1.38f, 1.5f},
                       {kTrim, Side(1.75f), Side(0.72f), 1.2f, 1.26f},
                       {kChrome, Side(1), Side(0.8f), 1.48f, 1.52f}},                                                   // handles
            .blocks = {{kTrim, {0, 0.75f, 3.54f}, {2.34f, 0.4f, 0.24f}, 0.05f, 0, false, Panel::FrontBumper},
                       {kUnderbody, {0.42f, 0.88f, -1.7f}, {0.12f, 0.26f, 4.7f}, 0.02f, 0, true},                       // frame
                       {kCastMetal, {0, 1.28f, -1.85f}, {2.2f, 0.12f, 4.26f}, 0.02f},                                   // bed
                       {kPaint, {1.1f, 1.36f, -1.85f}, {0.14f, 0.32f, 4.3f}, 0.03f, 0, true},
                       {kPaint, {0, 1.24f, -3.97f}, {2.3f, 0.24f, 0.1f}, 0.03f},
                       {kTrim, {1.02f, 0.95f, -3.32f}, {0.56f, 0.55f, 0.03f}, 0.01f, 0, true},                          // mud flaps
                       {kChrome, {0.92f, 0.86f, -0.12f}, {0.48f, 0.48f, 0.95f}, 0.2f, 0, true},                         // tanks
                       {kPaint, {0, 1.75f, -0.25f}, {1.9f, 0.85f, 0.7f}, 0.06f},                                        // winch house
                       {kTrim, {0.27f, 1.55f, -0.85f}, {0.1f, 0.5f, 0.5f}, 0.04f, 0, true},
                       {kPaint, {0, 2.18f, -2}, {0.38f, 0.36f, 2.7f}, 0.04f, 20, false, Panel::Boom},
                       {kCastMetal, {0, 2.78f, -3.66f}, {0.28f, 0.26f, 1.3f}, 0.03f, 20, false, Panel::Boom},
                       {kTrim, {0, 2.97f, -4.3f}, {0.34f, 0.4f, 0.4f}, 0.15f, 20, false, Panel::Boom},
                       {kTrim, {0, 0.75f, -3.96f}, {2.2f, 0.14f, 0.1f}, 0.02f, 0, false, Panel::RearBumper},
                       {kTrim, {0.8f, 1.03f, -3.97f}, {0.66f, 0.17f, 0.07f}, 0.015f, 0, true},                          // lamps
                       {kIndicatorLens, {1.035f, 1.03f, -4}, {0.14f, 0.12f, 0.04f}, 0.015f, 0, true},
                       {kTailLens, {0.88f, 1.03f, -4}, {0.14f, 0.12f, 0.04f}, 0.015f, 0, true},
                       {kBrakeLens, {0.725f, 1.03f, -4}, {0.14f, 0.12f, 0.04f}, 0.015f, 0, true},
                       {kReverseLens, {0.57f, 1.03f, -4}, {0.14f, 0.12f, 0.04f}, 0.015f, 0, true},
                       {kAmberLens, {0.55f, 2.99f, 1.2f}, {0.3f, 0.14f, 0.22f}, 0.05f, 0, true},
                       {kChrome, {1.02f, 2.2f, 0.4f}, {0.13f, 2.1f, 0.13f}, 0.06f}},                                    // exhaust
            .boomHinge = {0, 1.76f, -0.85f},
        },
        .spokes = 0,
        .wheelCamera = {-1.9f, 0.35f, 0.6f},
        .exhausts = {{{1.02f, 3.26f, 0.4f}, engine::kUp}},
        .backfires = false,
    };
}
// clang-format on

VehicleSpec content::Police() {
    // Starts from a copy, so later changes to the sedan's engine, axles or hull reach this car
    // too, while the lines below leave the sedan as it is. They alter nothing but the name and the
    // body.
    VehicleSpec spec = Sedan();
    spec.name = "ZELK_PoliceSedan01";
    spec.body.plate = "PZ 110";
    spec.body.cockpit.seats = {0.3f, 0.32f, 0.36f, 1};
    spec.body.cockpit.jacket = {0.12f, 0.16f, 0.32f, 1};
    // The second paint stays the sedan's dark blue, which the stripes below and the small field in
    // the grille take. A change of that colour in Sedan therefore shows here as well.
    spec.body.paint = {0.85f, 0.86f, 0.88f, 1};
    // The side stripe lies between the wheels. It begins at 0.97, which is 0.405 m from the axle
    // at 1.375, and ends at -0.98, 0.395 m from the one at -1.375, so both ends clear the wheel's
    // radius of 0.32 m by more than 7 cm.
    const std::vector<Inlay> marks{{kSecondPaint, Side(0.97f), Side(-0.98f), 0.5f, 0.72f, 0.53f, 0.76f},
                                   {kSecondPaint, Rear(0.8f), Rear(-0.8f), 0.56f, 0.63f}};
    // Ahead of the sedan's own inlays, in keeping with the order from ground to detail.
    spec.body.inlays.insert(spec.body.inlays.begin(), marks.begin(), marks.end());
    // The roof is 1.42 m high and this foot of the light bar reaches from 1.395 to 1.455, so it
    // sinks 2.5 cm into the roof. The chrome middle stands on it, from 1.45 to 1.52, with 5 mm of
    // overlap.
    spec.body.blocks.push_back({kTrim, {0, 1.425f, -0.35f}, {1, 0.06f, 0.2f}, 0.02f});
    spec.body.blocks.push_back({kChrome, {0, 1.485f, -0.35f}, {0.22f, 0.07f, 0.2f}, 0.02f});
    // Being other than zero, this makes Fit add the two beacons, and through them AddLights the
    // police lights. Only the half at positive x is given, and the other is mirrored from it. The
    // beacons are 0.42 m wide, so they reach from 0.12 to 0.54 m on each side and just miss the
    // chrome middle, which ends at 0.11. In the vehicle's frame they sit at 1.49 - 0.45 = 1.04 m.
    spec.body.lightBar = {0.33f, 1.49f, -0.35f};
    return spec;
}

ZELK_CarController& content::LabCar() {
    // Kept between calls, so that the car is made once and later calls hand out the same one.
    static engine::Ref<ZELK_CarController> car;
    if (car) return *car;
    // The list has the order of kVehicles, so kSedan must be the sedan's place there. The first
    // call needs AddVehicles to have run.
    const ZELK_CarController& sedan = *ZELK_DemoVehicles::Instance()->vehicles.at(kSedan);
    // A copy, because the recorder added below is for this car alone and the sedan's own template
    // stays without it. The copy hangs below a template of its own, named "Lab".
    car = &engine::World::Instantiate(sedan, &engine::World::CreateTemplate("Lab"));
    car->Host().name = sedan.Host().name;  // by which saved replays find their vehicles
    // The sedan has to carry its add-ons for this, active or not, as the recorder becomes a child
    // of theirs.
    car->Host().FindBelow<ZELK_OtherAddons>(engine::Inactive::Include)->Host().AddChild("Recorder").Add<ZELK_Recorder>();
    return *car;
}

void content::AddVehicles() {
    engine::Assets::Add<ZELK_DemoVehicles>("ZELK_DemoVehicles", [](ZELK_DemoVehicles& asset) {
        // The spec is a temporary that ends with this statement, and the asset keeps a pointer to
        // the template built from it. The order of kVehicles becomes the order of the list, on
        // which LabCar relies.
        for (const VehicleModel& model : kVehicles) asset.vehicles.push_back(&BuildVehicle(model.spec()));
    });
    // Reads the list of the first asset, which therefore has to be registered and must not be
    // empty. It points to the same template and builds no second one.
    engine::Assets::Add<ZELK_PrototypeContent>(
        "ZELK_PrototypeContent", [](ZELK_PrototypeContent& asset) { asset.vehicles = {ZELK_DemoVehicles::Instance()->vehicles.front()}; });
}
