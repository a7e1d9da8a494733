/*
 * Turns steer, camber and caster into the forward and right axes of a wheel, and camber against
 * the road into a slip for the tyre. ApplyContact runs the chain: camber from compression, then
 * the axes, then the contact's own directions, then the road camber. Authored angles are clamped
 * before use.
 */
#include "wheels/ZELK_WheelAlignment.h"

#include <cmath>

#include "engine/math/Scalar.h"
#include "wheels/ZELK_Tire.h"
#include "wheels/ZELK_WheelContact.h"

using namespace engine;
using ZELK_WheelContact::RotateAbout;

namespace {

constexpr float kMaxCamber = 30, kMaxToe = 10, kMaxCaster = 15;  // degrees
constexpr float kMaxCamberGain = 100;                            // degrees per metre

}

float ZELK_WheelAlignment::CamberAtCompression(float camberDeg, float gain, float compression, float rest) {
    // Gain 50, compression 0.08 and rest 0.05 add 1.5 degrees.
    const float change = Clamp(FiniteOrZero(gain), -kMaxCamberGain, kMaxCamberGain) * (FiniteOrZero(compression) - FiniteOrZero(rest));
    return Clamp(FiniteOrZero(camberDeg) + change, -kMaxCamber, kMaxCamber);
}

float ZELK_WheelAlignment::ToeSteer(float steerRadians, float toeDeg, float side) {
    // One toe value turns the two sides opposite ways: at steer 0, toe 1 gives the left wheel +1
    // degree and the right wheel -1.
    return FiniteOrZero(steerRadians) - glm::radians(Clamp(FiniteOrZero(toeDeg), -kMaxToe, kMaxToe)) * side;
}

void ZELK_WheelAlignment::Axes(Vector3& wheelForward, Vector3& wheelRight, Vector3 up, Vector3 forward, float steerRadians,
                               float signedCamberDeg, float casterDeg) {
    const float steer = FiniteOrZero(steerRadians);
    const Vector3 right = NormalizedOrZero(glm::cross(up, forward));
    // Steering turns about this leaned axis, so with caster a steered wheel changes its camber
    // too.
    const Vector3 steeringAxis = RotateAbout(up, right, -glm::radians(Clamp(FiniteOrZero(casterDeg), -kMaxCaster, kMaxCaster)));
    const Vector3 cambered = RotateAbout(right, forward, glm::radians(Clamp(FiniteOrZero(signedCamberDeg), -kMaxCamber, kMaxCamber)));
    wheelForward = RotateAbout(forward, steeringAxis, steer);
    wheelRight = RotateAbout(cambered, steeringAxis, steer);
}

float ZELK_WheelAlignment::ApplyContact(const ZELK_WheelAlignmentInput& input, ZELK_ContactResult& contact, Vector3 axis,
                                        Vector3 baseForward, float steerRadians, float restCompression, Vector3& wheelForward,
                                        Vector3& wheelRight) {
    const float camber = CamberAtCompression(input.camberDeg, input.camberGain, contact.compression, restCompression);
    Axes(wheelForward, wheelRight, axis, baseForward, steerRadians, camber * input.side, input.casterDeg);

    const Vector3 normal = contact.grounded ? contact.frictionNormal : axis;
    const Vector3 along = glm::cross(wheelRight, normal);
    // With the axle within about 6 degrees of the normal the cross product gives no dependable
    // direction, and the contact keeps the axes it came with.
    if (glm::dot(along, along) > 0.01f) {
        contact.longitudinal = NormalizedOrZero(along);
        contact.lateral = glm::cross(normal, contact.longitudinal);
    }
    return RoadCamber(wheelRight, normal);
}

// Rounding can take the product just past 1, where asin gives NaN.
float ZELK_WheelAlignment::RoadCamber(Vector3 wheelRight, Vector3 normal) { return -std::asin(Clamp(glm::dot(wheelRight, normal), -1, 1)); }

float ZELK_WheelAlignment::CamberSlip(float radians, float stiffness, const ZELK_TireParams& tire) {
    const float corneringStiffness = ZELK_Tire::SlipStiffness(tire.lateral);
    // Side force per load over force per slip and load leaves a slip.
    return corneringStiffness > 0 ? Clamp(FiniteOrZero(stiffness), 0, 5) * std::sin(FiniteOrZero(radians)) / corneringStiffness : 0;
}
