// How an AI driver presses the pedals and turns the wheel: it looks for the point to steer to, for the speed that the road
// ahead allows, and for what its tyres still do.

#include <algorithm>
#include <cmath>

#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK_AI.h"
#include "vehicle/ZELK_AIBrakeZone.h"
#include "vehicle/ZELK_Axle.h"
#include "vehicle/ZELK_CarController.h"
#include "vehicle/ZELK_Gearbox.h"
#include "vehicle/ZELK_Input.h"
#include "vehicle/ZELK_Waypoint.h"
#include "wheels/ZELK_WheelCollider.h"
#include "wheels/ZELK_WheelSolverMath.h"

using namespace engine;
using namespace ZELK_WheelSolverMath;

namespace {

constexpr float kKphPerMps = 3.6f;

constexpr float kPrediction = 0.5f;                     // s ahead, from where it steers
constexpr float kLeastBrake = 0.3f;                     // a lighter touch is left out ...
constexpr float kLeastBrakingSpeed = 25;                // km/h, and so is any braking below this speed

// What a driver takes of the grip in bends, and of that for braking: bends often begin before the braking ends.
constexpr ZELK_AI::Grip kRacing{0.9f, 0.55f}, kCruising{0.4f, 0.35f};
constexpr float kTimid = 0.6f;                          // of that, without any aggressiveness

constexpr float kStraight = 1000, kTightest = 5;        // m, radii of bends

bool IsOpen(const ZELK_AIBrakeZone* zone) { return zone && zone->ActiveAndEnabled() && zone->trigger && zone->trigger->Enabled(); }

// The largest slip of the wheels on these axles, as the function reads it; 0: none counts.
template <class Read> float LargestSlip(const std::vector<Ref<ZELK_Axle>>& axles, Read read) {
    float largest = 0;
    for (const Ref<ZELK_Axle>& axle : axles)
        for (const ZELK_WheelCollider* wheel : axle->Wheels())
            if (wheel) largest = std::max(largest, read(*wheel));
    return largest;
}

bool Grips(const ZELK_WheelCollider& wheel) { return wheel.ActiveAndEnabled() && wheel.IsLive() && wheel.IsGrounded(); }

}

void ZELK_AI::ComputeControls() {
    if (!IsOpen(currentBrakeZone.get())) currentBrakeZone = nullptr;
    inputs->steerInput = inputs->throttleInput = inputs->brakeInput = inputs->handbrakeInput = 0;
    if (stopNow || !Agent()->HasPath())
        inputs->brakeInput = maxBrake;
    else if (reverseNow)
        DriveBackwards();
    else
        DriveForwards();
}

void ZELK_AI::DriveBackwards() {
    ZELK_CarController& car = *CarController();
    const ZELK_Gearbox* const gearbox = car.Gearbox();
    const bool pedalsSwap = car.Inputs() && car.Inputs()->inverseThrottleBrakeOnReverse && gearbox &&
                            gearbox->transmissionType == ZELK_Gearbox::TransmissionType::Automatic;
    (car.reversingNow && !pedalsSwap ? inputs->throttleInput : inputs->brakeInput) = 1;
}

void ZELK_AI::DriveForwards() {
    ZELK_CarController& car = *CarController();
    const float v = std::max(0.0f, car.speed);          // km/h

    // Where the car will be in a moment, and the point of its way that it looks at from there
    const Vector3 position = car.Host().Position() + car.Rigid()->Velocity() * kPrediction;
    const Quaternion rotation = car.Host().Rotation() * FromEuler(glm::degrees(car.Rigid()->AngularVelocity() * kPrediction));
    const Vector3 aim = glm::inverse(rotation) * (GetSteeringLookAheadPoint(std::max(minLookAhead, lookAheadPerKph * v)) - position);
    const float heading = std::atan2(aim.x, aim.z);     // to it, seen from above: waypoints float over the road
    inputs->steerInput = Clamp(heading * steerSensitivity, -1, 1);

    const float targetSpeed = GetTargetSpeed(v);
    const float command = ControlSpeed(targetSpeed, v);

    // It brakes when it is too fast, or when its nose will not point where it wants to go; never while the front slides.
    const float tooFast = v > targetSpeed ? Clamp01((v - targetSpeed) / targetSpeed) : 0;
    const float astray = Clamp01(glm::degrees(std::abs(heading)) / Mix(20, 75, agressiveness / 3));
    const float slide = LargestSlip(car.SteeredAxles(), [](const ZELK_WheelCollider& wheel) { return Grips(wheel) ? wheel.LateralPeakUnits() : 0; });
    float brake = std::max({Clamp01(-command) * maxBrake, tooFast * brakeFeedForwardFactor, astray * maxBrake}) * AiSlideBrakeScale(slide);
    if (brake < kLeastBrake || v < kLeastBrakingSpeed) brake = 0;
    float throttle = brake > 0 ? 0 : Clamp01(command) * maxThrottle;

    if (currentBrakeZone && v > currentBrakeZone->targetSpeed) {
        const float limit = currentBrakeZone->targetSpeed;
        brake = std::max(brake, Clamp01((v - limit) / limit) * maxBrake);
        throttle = 0;
    }

    const float spin = LargestSlip(car.PoweredAxles(), [](const ZELK_WheelCollider& wheel) { return wheel.NormalizedSlip(); });
    inputs->throttleInput = Clamp01(throttle) * AiThrottleScale(car.speed / kKphPerMps, spin);
    inputs->brakeInput = Clamp01(brake);
}

// km/h
float ZELK_AI::GetTargetSpeed(float v) {
    const Grip ground = GetGroundedGrip(), share = behaviour == BehaviourType::FollowWaypoints ? kCruising : kRacing;
    const float courage = Mix(kTimid, 1, agressiveness / 2);
    const Grip grip{ground.lateral * share.lateral * courage, ground.longitudinal * share.longitudinal * courage};
    const float scanDistance = AiStoppingLookAhead(v / kKphPerMps, grip.longitudinal, raceLookAhead);
    const float speed = GetSolverSpeedAhead(scanDistance, grip) * kKphPerMps;
    return currentBrakeZone ? std::min(speed, currentBrakeZone->targetSpeed) : speed;
}

// -1: full brake .. 1: full throttle, and beyond
float ZELK_AI::ControlSpeed(float targetSpeed, float v) {
    const float fullPedal = Mix(30, 10, agressiveness / 3);
    const float error = targetSpeed - v;
    const float change = (error - lastSpeedError) / Time::Delta();
    lastSpeedError = error;
    // Counted only near the target speed: a long run-up would add up to a pedal that no bend could lift.
    if (std::abs(kp * error) < fullPedal) pidIntegral += error * Time::Delta();
    return (kp * error + ki * pidIntegral + kd * change) / fullPedal;
}

// Grip

ZELK_AI::Grip ZELK_AI::GetGroundedGrip() {
    bool grounded = false;
    Grip least{kNoLimit, kNoLimit};
    for (const Ref<ZELK_WheelCollider>& entry : CarController()->AllWheelColliders()) {
        const ZELK_WheelCollider* const wheel = entry.get();
        if (!wheel || !Grips(*wheel)) continue;
        grounded = true;
        least.lateral = std::min(least.lateral, wheel->publishedPeakGripLateral);
        least.longitudinal = std::min(least.longitudinal, wheel->publishedPeakGripLongitudinal);
    }
    return {AiGripOrFallback(grounded, least.lateral, roadGrip), AiGripOrFallback(grounded, least.longitudinal, roadGrip)};
}

// The way ahead

int ZELK_AI::RefreshCornersBuffer() {
    cornersCount = Agent()->Corners(cornersBuffer);
    while (cornersCount == std::ssize(cornersBuffer)) {         // there may be more
        cornersBuffer.resize(cornersBuffer.size() * 2);
        cornersCount = Agent()->Corners(cornersBuffer);
    }
    return cornersCount;
}

Vector3 ZELK_AI::GetSteeringLookAheadPoint(float distance) {
    return OnWaypoints() ? GetWaypointLookAheadPoint(distance) : GetPathLookAheadPoint(distance);
}

Vector3 ZELK_AI::GetWaypointLookAheadPoint(float distance) {
    const std::span waypoints = Waypoints();
    const int count = static_cast<int>(waypoints.size());
    Vector3 from = place.point;
    int idle = 0;                                       // waypoints in a row that led nowhere
    for (int k = place.next; idle < count; k = (k + 1) % count) {
        ++idle;
        if (const ZELK_Waypoint* const waypoint = waypoints[k].get()) {
            const Vector3 way = waypoint->Host().Position() - from;
            const float length = glm::length(way);
            if (distance <= length) return length > 0 ? from + way * (distance / length) : from;
            if (length > 0) idle = 0;
            from += way;
            distance -= length;
        }
        if (stopAtEnd && k == count - 1) break;
    }
    return from;
}

Vector3 ZELK_AI::GetPathLookAheadPoint(float distance) {
    const int count = RefreshCornersBuffer();
    const SceneObject& vehicle = CarController()->Host();
    if (count < 2) return vehicle.Position() + vehicle.Forward() * distance;
    for (int i = 0; i + 1 < count; ++i) {
        const Vector3 way = cornersBuffer[i + 1] - cornersBuffer[i];
        const float length = glm::length(way);
        if (distance < length) return cornersBuffer[i] + way * (distance / length);
        distance -= length;
    }
    return cornersBuffer[count - 1];
}

// Speeds

// m/s: the most at which all bends and speed marks within the distance can still be met.
float ZELK_AI::GetSolverSpeedAhead(float scanDistance, Grip grip) {
    float speed = AiCornerSpeed(grip.lateral, kStraight, AiCornerGripMargin);
    const auto meet = [&](float speedThere, float distance) {
        speed = std::min(speed, AiApproachSpeed(speedThere, distance, grip.longitudinal, AiBrakeGripMargin));
    };
    const auto cornerSpeed = [&](Vector3 before, Vector3 at, Vector3 after) {
        return AiCornerSpeed(grip.lateral, GetRadiusAtPoint(before, at, after), AiCornerGripMargin);
    };

    if (!OnWaypoints() || Waypoints().empty()) {
        float travelled = 0;
        Vector3 before = CarController()->Host().Position();
        for (int i = 1; i + 1 < cornersCount; ++i) {
            const Vector3 at = cornersBuffer[i];
            travelled += glm::distance(before, at);
            if (travelled > scanDistance) break;
            meet(cornerSpeed(before, at, cornersBuffer[i + 1]), travelled);
            before = at;
        }
        return speed;
    }

    // What a waypoint asks for holds from where it counts as reached.
    const std::span waypoints = Waypoints();
    const int count = static_cast<int>(waypoints.size());
    float distance = -waypointReachThreshold;
    Vector3 from = place.point, before = place.before;
    for (int i = 0, k = place.next; i < count; ++i, k = (k + 1) % count) {
        const bool last = stopAtEnd && k == count - 1;
        const ZELK_Waypoint *const waypoint = waypoints[k].get(), *const next = waypoints[(k + 1) % count].get();
        if (waypoint) {
            const Vector3 at = waypoint->Host().Position();
            distance += glm::distance(from, at);
            if (distance > scanDistance) break;
            if (waypoint->targetSpeed > 0 && Finite(waypoint->targetSpeed)) meet(waypoint->targetSpeed / kKphPerMps, distance);
            if (next && !last) meet(cornerSpeed(before, at, next->Host().Position()), distance);
            from = before = at;
        }
        if (last) break;
    }
    return speed;
}

// m, of the bend at the middle one of three points
float ZELK_AI::GetRadiusAtPoint(Vector3 before, Vector3 at, Vector3 after) const {
    const float a = glm::distance(before, at), b = glm::distance(at, after), c = glm::distance(before, after);
    constexpr float kTooShort = 0.1f;                   // m, says nothing about a bend
    if (a <= kTooShort || b <= kTooShort || c <= kTooShort) return kStraight;

    const float angle = std::acos(Clamp((a * a + b * b - c * c) / (2 * a * b), -1, 1));      // at the middle one; pi: straight on
    if (cornerSpeedModel == CornerSpeedModel::Curvature)        // of the circle through all three
        return std::sin(angle) > 1e-4f ? std::max(kTightest, c / (2 * std::sin(angle))) : kStraight;
    return angle > 0.01f ? std::max(kTightest, a / (2 * std::sin(angle / 2))) : kStraight;
}
