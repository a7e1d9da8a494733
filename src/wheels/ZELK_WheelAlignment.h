#pragma once

// From camber, caster and toe to the axes of a wheel and its camber against the road.

#include "engine/math/Vector.h"

struct ZELK_ContactResult;
struct ZELK_TireParams;

struct ZELK_WheelAlignmentInput {
    bool enabled = false;
    float camberDeg = 0;        // degrees at rest, positive: the top leans inward
    float casterDeg = 0;        // degrees, positive: the top of the steering axis leans back
    float toeDeg = 0;           // degrees, positive: toe-in
    float camberGain = 0;       // degrees per metre of compression from rest
    float camberStiffness = 0;  // side force per load and radian
    float side = 1;             // -1 left, +1 right
};

namespace ZELK_WheelAlignment {

float CamberAtCompression(float camberDeg, float gain, float compression, float rest);  // degrees
float ToeSteer(float steerRadians, float toeDeg, float side);                           // radians
void Axes(engine::Vector3& wheelForward, engine::Vector3& wheelRight, engine::Vector3 up, engine::Vector3 forward, float steerRadians,
          float signedCamberDeg, float casterDeg);

// Turns the tyre's axes in the contact after the wheel; returns the camber against the road in radians.
float ApplyContact(const ZELK_WheelAlignmentInput& input, ZELK_ContactResult& contact, engine::Vector3 axis, engine::Vector3 baseForward,
                   float steerRadians, float restCompression, engine::Vector3& wheelForward, engine::Vector3& wheelRight);
float RoadCamber(engine::Vector3 wheelRight, engine::Vector3 normal);  // radians, 0: upright on the road

float CamberSlip(float radians, float stiffness, const ZELK_TireParams& tire);  // camber thrust of a rolling tyre, as lateral slip

}
