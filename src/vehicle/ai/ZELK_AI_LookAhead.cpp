// What an AI driver sees ahead: the point that it steers to, and the speed that bends and speed marks allow.

#include <algorithm>
#include <cmath>

#include "engine/navigation/NavigationAgent.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/ai/ZELK_Waypoint.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelSolverMath.h"

using namespace engine;
using namespace ZELK_WheelSolverMath;

namespace {

constexpr float kStraight = 1000, kTightest = 5;  // m, radii of bends

}

// Where to steer

Vector3 ZELK_AI::GetSteeringLookAheadPoint(float distance) {
    return OnWaypoints() ? GetWaypointLookAheadPoint(distance) : GetPathLookAheadPoint(distance);
}

Vector3 ZELK_AI::StraightAhead(float distance) { return Position() + CarController()->Host().Forward() * distance; }

// From the vehicle to its current waypoint, and on through the following ones.
Vector3 ZELK_AI::GetWaypointLookAheadPoint(float distance) {
    RefreshWaypointContainer();
    const std::span waypoints = Waypoints();
    const int count = static_cast<int>(waypoints.size());
    if (count == 0) return StraightAhead(distance);

    const int first = std::clamp(currentWaypointIndex, 0, count - 1);
    Vector3 from = Position();
    float lap = 0;  // m, from the first waypoint back to it
    for (int i = 0; distance > 0; ++i) {
        const int k = (first + i) % count;
        const Vector3 to = waypoints[k] ? waypoints[k]->Host().Position() : from;
        const float length = glm::distance(from, to);
        if (distance <= length) return Mix(from, to, distance / length);
        from = to;
        distance -= length;
        if (stopAtEnd && k == count - 1) break;
        if (i > 0) lap += length;
        if (i == count) distance = std::fmod(distance, lap);  // NaN, which ends it, when either has no end or no length
    }
    return from;
}

Vector3 ZELK_AI::GetPathLookAheadPoint(float distance) {
    const int count = RefreshCornersBuffer();
    return count < 2 ? StraightAhead(distance) : PointAlong(std::span(cornersBuffer).first(count), distance);
}

int ZELK_AI::RefreshCornersBuffer() {
    while ((cornersCount = Agent().Corners(cornersBuffer)) == std::ssize(cornersBuffer))
        cornersBuffer.resize(cornersBuffer.size() * 2);  // there may be more
    return cornersCount;
}

// How fast

// m/s: the most from which the car can still brake for every bend and speed mark within the distance. A mark holds from where
// its waypoint counts as reached.
float ZELK_AI::GetSolverSpeedAhead(float scanDistance, Grip grip) {
    float speed = AiCornerSpeed(grip.lateral, kStraight, AiCornerGripMargin);
    float travelled = 0;
    Vector3 before = Position();
    const auto brakeFor = [&](float speedThere, float distance) {
        speed = std::min(speed, AiApproachSpeed(speedThere, distance, grip.longitudinal, AiBrakeGripMargin));
    };
    const auto passBend = [&](Vector3 at, Vector3 after) {  // false: it is too far away to matter
        const float radius = GetRadiusAtPoint(travelled, before, at, after);
        if (travelled > scanDistance) return false;
        brakeFor(AiCornerSpeed(grip.lateral, radius, AiCornerGripMargin), travelled);
        before = at;
        return true;
    };

    const std::span waypoints = Waypoints();
    if (!OnWaypoints() || waypoints.empty()) {
        for (int i = 1; i + 1 < cornersCount; ++i)
            if (!passBend(cornersBuffer[i], cornersBuffer[i + 1])) break;
        return speed;
    }

    const int count = static_cast<int>(waypoints.size());
    for (int i = 0; i < count; ++i) {
        const int k = (currentWaypointIndex + i) % count;
        const ZELK_Waypoint *const waypoint = waypoints[k].get(), *const next = waypoints[(k + 1) % count].get();
        if (waypoint && waypoint->targetSpeed > 0 && Finite(waypoint->targetSpeed)) {
            const float distance = travelled + glm::distance(before, waypoint->Host().Position());
            if (distance <= scanDistance) brakeFor(waypoint->targetSpeed / kKphPerMps, std::max(0.0f, distance - waypointReachThreshold));
        }
        if (stopAtEnd && k == count - 1) break;
        if (waypoint && next && !passBend(waypoint->Host().Position(), next->Host().Position())) break;
    }
    return speed;
}

// m, of the bend at the middle one of three points. The leg that leads to it is added to what was travelled.
float ZELK_AI::GetRadiusAtPoint(float& travelled, Vector3 before, Vector3 at, Vector3 after) const {
    constexpr float kTooShort = 0.1f;  // m, a shorter leg says nothing about a bend
    const float a = glm::distance(before, at), b = glm::distance(at, after), c = glm::distance(before, after);
    travelled += a;
    if (a <= kTooShort || b <= kTooShort || c <= kTooShort) return kStraight;

    const float angle = std::acos(Clamp((a * a + b * b - c * c) / (2 * a * b), -1, 1));  // at the middle one; pi: straight on
    if (cornerSpeedModel == CornerSpeedModel::Curvature)                                 // the circumradius of the three
        return std::sin(angle) > 1e-4f ? std::max(kTightest, c / (2 * std::sin(angle))) : kStraight;
    return angle > 0.01f ? std::max(kTightest, a / (2 * std::sin(angle / 2))) : kStraight;
}
