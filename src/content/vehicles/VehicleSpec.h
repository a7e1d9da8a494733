#pragma once

#include <string>
#include <vector>

#include "content/shape/BodySpec.h"
#include "content/sound/EngineKind.h"
#include "engine/math/Vector.h"

namespace content {

struct AxleSpec {
    float z = 0;              // m before the origin
    float halfTrack = 0.78f;  // m
    bool twinTyres = false;   // two wheels side by side that move as one
    bool steered = false, driven = false, handbraked = false;
    float antirollForce = 500;  // N
    float brakeTorque = 5000;   // N m of both wheels
    float brakeShare = 1;       // of that torque
};

struct HullBox {
    engine::Vector3 center, size;  // m
    bool massless = false;         // no part of the vehicle's inertia
};

struct ExhaustSpec {
    engine::Vector3 mouth;  // m from the origin on the road below the vehicle's
    engine::Vector3 outward = -engine::kForward;
};

// All that makes one vehicle differ from another. BuildVehicle turns it into a template.
struct VehicleSpec {
    std::string name;
    float mass = 1500;             // kg
    float originHeight = 0.45f;    // m above the road at rest, where a hitch sits
    engine::Vector3 centerOfMass;  // m
    std::vector<HullBox> hull;     // a massless box closes it beside the wheels: a post in there would hold the car
    std::vector<AxleSpec> axles;   // front first

    struct {
        float radius = 0.32f, width = 0.22f;  // m
        float travel = 0.2f;                  // m
        float target = 0.4f;                  // 0..1 of the travel, where the car rests
        float spring = 32000, damper = 2800;  // N/m, N s/m
        float maxStepHeight = 0.18f;          // m, the highest kerb that they climb; some cm less while the nose dives
    } wheels;

    struct {
        float torque = 240, peakRPM = 3600;  // N m, at that speed
        float idleRPM = 750, redLineRPM = 6500;
        bool turbo = false;
        float topSpeed = 250;  // km/h at the red line in the highest gear
        EngineKind kind = EngineKind::InlineFour;
    } engine;

    struct {
        std::vector<float> ratios;  // first gear first
        float upRPM = 5600, downRPM = 2500;
    } gears;

    float maxSteerAngle = 37;                 // degrees
    float downForce = 3, airResistance = 16;  // coefficients of the aerodynamics

    BodySpec body;
    int spokes = 5;                                    // of the rims; 0: steel discs
    engine::Vector3 spareWheel;                        // m, on the tail; zero: out of sight
    engine::Vector3 wheelCamera{-1.35f, 0.2f, -0.2f};  // m, the view along the wheels

    std::vector<ExhaustSpec> exhausts;
    bool backfires = true;          // a petrol engine spits flame when the throttle is released near its shift point
    bool showsRunningGear = false;  // frame and suspension are modelled, and a key hides the body
    engine::Color calipers{0.25f, 0.25f, 0.26f, 1};

    float hitch = 0;  // m behind the origin, where a trailer is coupled; 0: none
    bool ai = false;  // drives by itself

    engine::Vector3 Eye() const { return body.cockpit.eye - engine::kUp * originHeight; }  // the driver's, from the origin
};

}
