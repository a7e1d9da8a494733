// What an AI driver sees ahead: its way, and how fast it can drive there.

#include <algorithm>
#include <cmath>

#include "engine/navigation/Navigation.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/ai/ZELK_AIBrakeZone.h"
#include "vehicle/ai/ZELK_AIDynamicObstacleAvoidance.h"
#include "vehicle/ai/ZELK_Waypoint.h"
#include "wheels/ZELK_WheelSolverMath.h"

using namespace engine;
using namespace ZELK_WheelSolverMath;

namespace {

constexpr float kStraight = 1000, kTightest = 5;    // m, radii of bends
constexpr float kFollowingTime = 0.4f;              // s behind others
constexpr float kGap = 2.5f, kGapBeside = 0.3f;     // m, kept to others
constexpr float kStanding = 3, kPassingSpeed = 12;  // m/s; slower others are passed, at this speed
constexpr float kTurn = 10;                         // m that it takes to get out of the way, and back

}

// Waypoints count as reached from afar, so the vehicle is mostly still some way before the last ones. The way begins where it
// is on the path; far beside the path, it leads straight to the next waypoint.
void ZELK_AI::FollowWaypoints(std::span<const Ref<ZELK_Waypoint>> waypoints) {
    const int count = static_cast<int>(waypoints.size());
    const Vector3 position = Position();
    Vector3 start = wayBefore = position;
    int first = currentWaypointIndex;
    float nearest = waypointReachThreshold;
    for (int i = 0, next = first; i < count && !(stopAtEnd && next == 0); ++i) {
        const int last = (next + count - 1) % count;
        const ZELK_Waypoint *const from = waypoints[last].get(), *const to = waypoints[next].get();
        if (!from || !to) break;
        const Vector3 before = from->Host().Position(), point = NearestOnLine(before, to->Host().Position(), position);
        if (const float distance = glm::distance(point, position); distance < nearest) {
            nearest = distance;
            first = next;
            start = point;
            wayBefore = before;
        }
        if (glm::distance(before, position) >= waypointReachThreshold) break;
        next = last;
    }

    way.assign(1, start);
    marks.assign(1, 0);
    float rest = AiStoppingLookAhead(Speed(), GetUsedGrip().longitudinal, raceLookAhead) + waypointReachThreshold;
    for (int i = 0, k = first; i <= count && rest > 0; ++i, k = (k + 1) % count) {
        if (const ZELK_Waypoint* const waypoint = waypoints[k].get()) {
            rest -= glm::distance(way.back(), waypoint->Host().Position());
            way.push_back(waypoint->Host().Position());
            marks.push_back(waypoint->targetSpeed);
        }
        if (stopAtEnd && k == count - 1) break;
    }
}

void ZELK_AI::FollowPath() {
    way.resize(std::max<std::size_t>(16, way.capacity()));
    int count = 0;
    while ((count = Agent().Corners(way)) == std::ssize(way)) way.resize(way.size() * 2);  // there may be more
    way.resize(count);
    marks.assign(count, 0);
    wayBefore = Position();
}

// m/s: the most at which all bends and speed marks ahead can still be met. What a waypoint asks for holds from where it
// counts as reached.
float ZELK_AI::GetSpeedAhead(Grip grip) {
    const float open = AiCornerSpeed(grip.lateral, kStraight, AiCornerGripMargin);
    float speed = open, distance = OnWaypoints() ? -waypointReachThreshold : 0;
    for (std::size_t i = 1; i < way.size(); ++i) {
        distance += glm::distance(way[i - 1], way[i]);
        float there = open;
        if (marks[i] > 0 && Finite(marks[i])) there = std::min(there, marks[i] / engine::kKphPerMps);
        if (i + 1 < way.size()) {
            const float radius = GetRadiusAtPoint(i > 1 ? way[i - 1] : wayBefore, way[i], way[i + 1]);
            there = std::min(there, AiCornerSpeed(grip.lateral, radius, AiCornerGripMargin));
        }
        speed = std::min(speed, AiApproachSpeed(there, distance, grip.longitudinal, AiBrakeGripMargin));
    }
    return speed;
}

// m, of the bend at the middle one of three points
float ZELK_AI::GetRadiusAtPoint(Vector3 before, Vector3 at, Vector3 after) const {
    const float a = glm::distance(before, at), b = glm::distance(at, after), c = glm::distance(before, after);
    constexpr float kTooShort = 0.1f;  // m, says nothing about a bend
    if (a <= kTooShort || b <= kTooShort || c <= kTooShort) return kStraight;

    const float angle = std::acos(Clamp((a * a + b * b - c * c) / (2 * a * b), -1, 1));  // at the middle one; pi: straight on
    if (cornerSpeedModel == CornerSpeedModel::Curvature)                                 // of the circle through all three
        return std::sin(angle) > 1e-4f ? std::max(kTightest, c / (2 * std::sin(angle))) : kStraight;
    return angle > 0.01f ? std::max(kTightest, a / (2 * std::sin(angle / 2))) : kStraight;
}

// m/s, by brake zones and by others
float ZELK_AI::GetSpeedLimit(Grip grip) {
    float limit = currentBrakeZone ? currentBrakeZone->targetSpeed / engine::kKphPerMps : kNoLimit;
    for (const Meeting& other : meetings)
        limit = std::min(limit, AiApproachSpeed(other.speed, other.gap - kFollowingTime * Speed(), grip.longitudinal, AiBrakeGripMargin));
    if (behaviour != BehaviourType::FollowTarget || !target) return limit;

    const Vector3 gap = target->Position() - target->Forward() * followTargetDistance - Position();
    const RigidBody* const body = target->Get<RigidBody>();
    const float speed = body ? std::max(0.0f, glm::dot(body->Velocity(), NormalizedOrZero(gap))) : 0;
    return std::min(limit, AiApproachSpeed(speed, glm::length(gap) - followTargetDistance, grip.longitudinal, AiBrakeGripMargin));
}

// Others on the way are speed marks that move. The way leads round those that stand, if there is room.
void ZELK_AI::FindTrafficAhead() {
    const ZELK_AIDynamicObstacleAvoidance* const avoidance = Avoidance();
    if (!avoidance) return;
    for (const auto& [object, bounds, velocity] : avoidance->Obstacles()) {
        const PlaceOnWay place = FindOnWay(bounds.Center());
        const Vector3 right(place.forward.z, 0, -place.forward.x);
        const float halfLength = glm::dot(bounds.Half(), glm::abs(place.forward)) + avoidance->vehicleLength / 2 + kGap;
        const float room = glm::dot(bounds.Half(), glm::abs(right)) + (avoidance->vehicleWidth + avoidance->safetyMargin) / 2 + kGapBeside;
        if (place.along < -halfLength || std::abs(place.beside) > room) continue;

        float speed = std::max(0.0f, glm::dot(velocity, place.forward));
        if (speed < kStanding) {
            const float shorter = std::copysign(room, -place.beside);  // way round, from the middle of the other
            for (const float side : {shorter, -shorter}) {
                if (!CanDriveAt(bounds.Center() + right * side)) continue;
                LeadRound(place.along, halfLength, right * (place.beside + side));
                speed = kPassingSpeed;
                break;
            }
        }
        meetings.push_back({place.along - halfLength, speed});
    }
}

// To a hand's breadth, at whatever height above the road
bool ZELK_AI::CanDriveAt(Vector3 point) {
    Vector3 onMesh;
    return Navigation::NearestPoint(point, 2, onMesh) && glm::length(ProjectOntoPlane(onMesh - point, kUp)) < 0.1f;
}

// Seen from above. What lies beyond its end is not on the way.
ZELK_AI::PlaceOnWay ZELK_AI::FindOnWay(Vector3 point) const {
    PlaceOnWay place;
    float nearest = kNoLimit, travelled = 0;
    for (std::size_t i = 1; i < way.size(); ++i) {
        const Vector3 line = ProjectOntoPlane(way[i] - way[i - 1], kUp), forward = NormalizedOrZero(line),
                      offset = ProjectOntoPlane(point - way[i - 1], kUp);
        const float length = glm::length(line), along = glm::dot(offset, forward);
        const float held = Clamp(along, i == 1 ? -kNoLimit : 0, length);
        if (const float distance = glm::length(offset - forward * held); distance < nearest) {
            const bool beyond = i + 1 == way.size() && along > length;
            nearest = distance;
            place = {travelled + held, beyond ? kNoLimit : glm::dot(offset, Vector3(forward.z, 0, -forward.x)), forward};
        }
        travelled += length;
    }
    return place;
}

// Moves the way aside over the length around a place on it.
void ZELK_AI::LeadRound(float along, float halfLength, Vector3 aside) {
    const float from = along - halfLength, to = along + halfLength;
    const Vector3 enter = PointAlong(way, from) + aside, leave = PointAlong(way, to) + aside;
    float travelled = 0;
    std::size_t first = 1, last = 1;  // points that the detour replaces
    for (std::size_t i = 1; i < way.size(); ++i) {
        travelled += glm::distance(way[i - 1], way[i]);
        if (travelled < from - kTurn) first = i + 1;
        if (travelled < to + kTurn) last = i + 1;
    }
    way.erase(way.begin() + first, way.begin() + last);
    marks.erase(marks.begin() + first, marks.begin() + last);
    if (from <= 0) way[0] = enter;
    const Vector3 detour[]{enter, leave};
    way.insert(way.begin() + first, detour + (from <= 0), detour + 2);
    marks.insert(marks.begin() + first, from <= 0 ? 1 : 2, 0.0f);
}
