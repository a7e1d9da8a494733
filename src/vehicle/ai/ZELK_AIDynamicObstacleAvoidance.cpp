/*
 * Turns the objects around a vehicle into one steering and one braking value. At each look,
 * OnPhysicsStep refreshes the candidates if it may, measures their boxes and velocities into
 * obstacles, and then rates them. Boxes moved along their expected ways give the risk of a
 * collision; only when one exceeds the threshold do casts feel which side to steer to. Between two
 * looks, steerInput and brakeInput keep their last values.
 */
#include "vehicle/ai/ZELK_AIDynamicObstacleAvoidance.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

constexpr float kPlanningDeceleration = 2;            // m/s2, unhurried braking
constexpr float kAhead = 0.2f;                        // cosine of the angle within which an object is in front
constexpr float kNotPassed = 0.1f;                    // and of that within which its nearest point must lie to be steered round
constexpr float kCone = 0.8660254f;                   // and of that within which it is felt, 30 degrees
constexpr float kRiskHorizon = 3, kRiskStep = 0.04f;  // s

Bounds Moved(const Bounds& bounds, Vector3 way) { return {bounds.Center() + way, bounds.Half()}; }

// Sizes of the common part; below 0 along an axis: they are apart.
Vector3 Overlap(const Bounds& a, const Bounds& b) {
    return glm::min(a.Center() + a.Half(), b.Center() + b.Half()) - glm::max(a.Center() - a.Half(), b.Center() - b.Half());
}
bool Touch(const Bounds& a, const Bounds& b) { return glm::all(glm::greaterThanEqual(Overlap(a, b), Vector3())); }

// 0: far apart .. 1: at the same place
float Closeness(const Bounds& a, const Bounds& b) {
    return std::max(0.0f, 1 - glm::distance(a.Center(), b.Center()) / (glm::length(a.Half()) + glm::length(b.Half())));
}

// The sooner both meet on their present ways, the higher.
float TrajectoryRisk(const Bounds& vehicle, const Bounds& obstacle, Vector3 approach, float horizon) {
    float risk = 0;
    for (float time = kRiskStep; time <= horizon; time += kRiskStep) {
        const float soon = 1 - time / horizon;
        // The way is relative to the obstacle, so only the vehicle's box has to move. With a
        // horizon of 3 s, a first touch at 1.5 s gives 0.5 * 0.9 + 0.1 = 0.55, while a near miss
        // at that time stays below 0.35.
        const Bounds then = Moved(vehicle, approach * time);
        if (Touch(then, obstacle)) return std::max(risk, soon * 0.9f + 0.1f);  // later ones are smaller
        risk = std::max(risk, soon * Closeness(then, obstacle) * 0.7f);
    }
    return risk;
}

// Call it only for boxes that touch: two negative sizes in Overlap would multiply to a positive
// share. Boxes that merely meet at a face share no volume and are rated by closeness. With a tenth
// of the vehicle covered at 10 m/s, the risk is 0.03 + 0.7 + 0.1 = 0.83.
float IntersectionRisk(const Bounds& vehicle, const Bounds& obstacle, float speed) {
    const Vector3 common = Overlap(vehicle, obstacle), whole = vehicle.Half() * 2.0f;
    const float share = common.x * common.y * common.z / (whole.x * whole.y * whole.z);
    return share > 0 ? Clamp01(share * 0.3f + 0.7f + Clamp01(speed / 20) * 0.2f) : Closeness(vehicle, obstacle) * 0.8f;
}

float Urgency(float risk, float time, float speed) {
    if (risk <= 0.01f) return 0;
    if (time < 1) return Clamp01((2 - time) * risk);
    return Clamp01(Clamp01(5 / time) * risk * (1 + Clamp01(speed / 20)));
}

}

void ZELK_AIDynamicObstacleAvoidance::OnCreate() {
    ZELK_Component::OnCreate();
    agent = Host().FindBelow<NavigationAgent>(Inactive::Include);
    possibleObstacles.reserve(32);
    obstacles.reserve(32);
    if (dynamicObstacleLayers == 0)
        Log::Warning("ZELK: Dynamic Obstacle Layers is set to Nothing on '" + Host().name +
                     "'. Obstacle avoidance will detect nothing - assign the layers your obstacles/vehicles use.");
}

void ZELK_AIDynamicObstacleAvoidance::OnDisable() {
    ZELK_Component::OnDisable();
    // Nothing recalculates them while it is off, so the last values would stay in force.
    steerInput = brakeInput = 0;
    updateTimer = poolUpdateInterval;  // look at once when it returns
}

void ZELK_AIDynamicObstacleAvoidance::OnPhysicsStep() {
    if (!CarController()) return;
    updateTimer += Time::Delta();
    if (updateTimer < poolUpdateInterval) return;
    updateTimer = 0;
    if (autoDetectObstacles) RefreshObstaclePool();
    LookAtObstacles();
    CalculateAvoidanceInputs();
}

SceneObject& ZELK_AIDynamicObstacleAvoidance::Vehicle() { return CarController()->Host(); }

// Obstacles

void ZELK_AIDynamicObstacleAvoidance::AddObstacle(SceneObject* obstacle) {
    // Refuses the vehicle's own parts, triggers and duplicates, so an object with several
    // colliders is listed once. With autoDetectObstacles on, the next look empties the list before
    // reading it: an object added by hand then counts only if the query finds it too.
    if (!obstacle || (CarController() && obstacle->Inside(Vehicle()))) return;
    if (const Collider* const collider = obstacle->Get<Collider>(); collider && collider->trigger) return;
    if (std::ranges::find(possibleObstacles, obstacle) == possibleObstacles.end()) possibleObstacles.emplace_back(obstacle);
}

void ZELK_AIDynamicObstacleAvoidance::RemoveObstacle(SceneObject* obstacle) { std::erase(possibleObstacles, obstacle); }

void ZELK_AIDynamicObstacleAvoidance::RefreshObstaclePool() {
    const SceneObject& vehicle = Vehicle();
    int count = 0;
    // The query repeats with 64, 128 and more entries until at least one stays free. The buffer
    // keeps its size for later looks.
    while ((count = Physics::OverlapSphere(vehicle.Position(), detectionRadius, dynamicObstacleLayers, found)) == std::ssize(found))
        found.resize(found.size() * 2);  // there may be more
    possibleObstacles.clear();
    for (const Collider* const collider : std::span(found).first(count)) {
        // Judged by the object's position, not by its nearest point: a cosine above 0.2 means
        // within about 78 degrees of straight ahead. An object exactly at the vehicle's position
        // has a zero direction and drops out.
        const Vector3 direction = NormalizedOrZero(collider->Host().Position() - vehicle.Position());
        if (!collider->trigger && glm::dot(vehicle.Forward(), direction) > kAhead) AddObstacle(&collider->Host());
    }
}

void ZELK_AIDynamicObstacleAvoidance::LookAtObstacles() {
    obstacles.clear();
    for (const Ref<SceneObject>& entry : possibleObstacles) {
        const SceneObject* const object = entry.get();
        // An entry may be gone by now, and AddObstacle cannot tell the vehicle's own parts before
        // there is a car controller, hence the second test.
        if (!object || !object->Get<Collider>() || object->Inside(Vehicle())) continue;
        Obstacle obstacle{.object = object};
        object->Each<Collider>([&](const Collider& collider) {
            // Colliders on objects below stay out of the box, because FeelObstacle recognises an
            // obstacle by the host of the collider that was hit.
            if (&collider.Host() == object && !collider.trigger) obstacle.bounds.Include(collider.WorldBounds());
        });
        // An object without a rigid body counts as standing still.
        if (const RigidBody* const body = object->FindAbove<RigidBody>()) obstacle.velocity = body->Velocity();
        if (!obstacle.bounds.Empty()) obstacles.push_back(obstacle);
    }
}

// The nearest obstacle says which way to steer, the greatest risk how much.
void ZELK_AIDynamicObstacleAvoidance::CalculateAvoidanceInputs() {
    steerInput = brakeInput = 0;
    const RigidBody* const body = CarController()->Rigid();
    const float speed = body ? glm::length(body->Velocity()) : 0;
    // Both inputs are 0 already, so a slow vehicle gets no help. With a threshold above 0, this
    // also keeps a standing one from the division by speed below.
    if (speed < minSpeedThreshold) return;

    Risk highest;
    for (const Obstacle& obstacle : obstacles)
        if (const Risk risk = AssessCollisionRisk(obstacle); risk.collision > std::max(riskThreshold, highest.collision)) highest = risk;
    if (highest.collision <= 0) return;  // mostly: feeling for obstacles is what takes time

    // At 2 m/s this is 1.2 + 2 = 3.2 m. At 10 m/s it would be 30 + 10 = 40 m, which the default
    // detectionRadius cuts to 10 m, since nothing farther was collected.
    const float stoppingDistance = 1.2f * speed * speed / (2 * kPlanningDeceleration) + speed * predictionTime;
    const float reach = Clamp(stoppingDistance, emergencyBrakeDistance, detectionRadius);
    float nearest = reach, side = 0;
    for (const Obstacle& obstacle : obstacles) {
        const Vector3 way = obstacle.bounds.Nearest(Vehicle().Position()) - Vehicle().Position();
        const float distance = glm::length(way);
        // Beyond about 84 degrees from straight ahead, an obstacle counts as passed. The distance
        // test comes before the costly casts, and nearest shrinks only when they felt something,
        // so an unfelt obstacle does not hide one behind it.
        if (distance >= nearest || glm::dot(Vehicle().Forward(), NormalizedOrZero(way)) <= kNotPassed) continue;
        if (const Vector3 threat = FeelObstacle(obstacle, reach); threat != Vector3()) {
            nearest = distance;
            side = ChooseSide(threat, reach);
        }
    }
    // Halfway into the reach, 0.5 to the power of 0.7 gives about 0.62; an urgency of 0.5 leaves
    // 0.31. If no obstacle was felt, nearest still equals reach and the steering is 0, but the
    // brake below still works.
    const float strength = Clamp01(steerSensitivity) * std::pow(Clamp01(1 - nearest / reach), 0.7f);
    steerInput = side * std::min(strength, maxSteerInput) * highest.urgency;
    // At 10 m/s and 2 m, an emergency is a closest approach in less than 0.2 s. A collision risk
    // of 0.8 then brakes with 0.8; otherwise, at an urgency of 0.5, with only 0.8 * 0.15 = 0.12.
    const bool emergency = highest.time < emergencyBrakeDistance / speed;
    brakeInput = Clamp01(highest.collision * maxBrakeInput * (emergency ? 1 : highest.urgency * 0.3f));
}

// Risks

ZELK_AIDynamicObstacleAvoidance::Risk ZELK_AIDynamicObstacleAvoidance::AssessCollisionRisk(const Obstacle& obstacle) {
    const Vector3 velocity = CarController()->Rigid()->Velocity(), approach = velocity - obstacle.velocity;
    const float speed = glm::length(velocity);
    const Vector3 position = Vehicle().Position(), place = obstacle.object->Position();

    const float horizon = std::max(predictionTime, kRiskHorizon);
    Risk risk{.collision = TrajectoryRisk(CreateVehicleBounds(position), {place, obstacle.bounds.Half()}, approach, horizon)};
    // The test above assumes straight ways. This one puts the vehicle where its planned path
    // leads, so it also finds an obstacle round a bend.
    const Bounds soon = CreateVehicleBounds(PredictAgentFuturePosition());
    const Bounds obstacleSoon = Moved(obstacle.bounds, obstacle.velocity * predictionTime);
    if (Touch(soon, obstacleSoon)) risk.collision = std::max(risk.collision, IntersectionRisk(soon, obstacleSoon, speed));

    const float closing = glm::dot(place - position, approach);
    // For an object 10 m ahead that nears at 5 m/s, this is 50 / 25 = 2 s. A positive closing also
    // rules out a zero approach as divisor; objects that draw apart keep kNoLimit.
    if (closing > 0) risk.time = closing / glm::dot(approach, approach);
    risk.urgency = Urgency(risk.collision, risk.time, speed);
    return risk;
}

// Along the planned way, else straight on.
Vector3 ZELK_AIDynamicObstacleAvoidance::PredictAgentFuturePosition() {
    const Vector3 way = CarController()->Rigid()->Velocity() * predictionTime;
    Vector3 point;
    return agent && agent->PointAhead(glm::length(way), point) ? point : Vehicle().Position() + way;
}

// Upright, 2 m high
Bounds ZELK_AIDynamicObstacleAvoidance::CreateVehicleBounds(Vector3 position) {
    // The box stays parallel to the world axes and grows as the vehicle turns. With the default
    // sizes its half extents are 1.25 m by 2.25 m along an axis, and about 2.47 m both ways at 45
    // degrees.
    const Vector3 right = glm::abs(Vehicle().Right()) * (vehicleWidth + safetyMargin) / 2.0f;
    const Vector3 forward = glm::abs(Vehicle().Forward()) * (vehicleLength + safetyMargin) / 2.0f;
    return {position, {right.x + forward.x, 1, right.z + forward.z}};
}

// Which way round an obstacle

// -1: left, 1: right
float ZELK_AIDynamicObstacleAvoidance::ChooseSide(Vector3 threat, float reach) {
    const Vector3 right = Vehicle().Right();
    const float away = glm::dot(threat, right) > 0 ? -1.0f : 1.0f;
    // The side away from the threat is given up only if it has less than half the room of the
    // other: 3 m against 8 m changes sides, 5 m against 8 m does not.
    const bool blocked = GetDirectionalClearance(right * away, reach) < GetDirectionalClearance(right * -away, reach) / 2;
    return blocked ? -away : away;
}

// Where its parts in front lie, near ones counting more; zero: there are none.
Vector3 ZELK_AIDynamicObstacleAvoidance::FeelObstacle(const Obstacle& obstacle, float reach) {
    const Vector3 position = Vehicle().Position(), forward = Vehicle().Forward();
    const Vector3 low = obstacle.bounds.Center() - obstacle.bounds.Half(), size = obstacle.bounds.Half() * 2.0f;

    // A grid over its bounds, of which only the part within reach is walked
    glm::ivec3 count, from, to;
    for (int axis = 0; axis < 3; ++axis) {
        // A side of 4.5 m at 1 m spacing gets 5 cells of 0.9 m. The loops include the last index,
        // so both faces are sampled.
        count[axis] = std::max(1, static_cast<int>(std::ceil(size[axis] / sampleSpacing)));
        const float spacing = std::max(size[axis] / static_cast<float>(count[axis]), 1e-3f), middle = position[axis] - low[axis];
        // For a wall 200 m long with the vehicle at its middle and a reach of 10 m, only the
        // indices 90 to 110 remain.
        from[axis] = static_cast<int>(Clamp(std::floor((middle - reach) / spacing), 0, static_cast<float>(count[axis])));
        to[axis] = static_cast<int>(Clamp(std::ceil((middle + reach) / spacing), 0, static_cast<float>(count[axis])));
    }

    Vector3 threat;
    for (int x = from.x; x <= to.x; ++x)
        for (int z = from.z; z <= to.z; ++z)
            for (int y = from.y; y <= to.y; ++y) {
                const Vector3 way = low + size * Vector3(x, y, z) / Vector3(count) - position, direction = NormalizedOrZero(way);
                const float distance = glm::length(way);
                if (distance > reach || glm::dot(direction, forward) < kCone) continue;
                Hit hit;
                // The extra 0.5 m lets the ray go past a sample that lies just in front of the
                // surface.
                if (!Cast(direction, distance + 0.5f, hit)) continue;
                // Something else that is hit before the sample also counts, as it blocks the same
                // way. A hit at 2 m weighs about 0.48, one at 10 m about 0.1; the added 0.1 avoids
                // a division by zero.
                if (&hit.collider->Host() == obstacle.object || hit.distance < distance) threat += direction / (hit.distance + 0.1f);
            }
    return threat;
}

float ZELK_AIDynamicObstacleAvoidance::GetDirectionalClearance(Vector3 direction, float reach) {
    Hit hit;
    // A free way counts as the full reach, so both sides compare on the same scale.
    return Cast(direction, reach, hit) ? hit.distance : reach;
}

// From the middle of the vehicle, which does not see itself.
bool ZELK_AIDynamicObstacleAvoidance::Cast(Vector3 direction, float length, Hit& hit) {
    const SphereCast ray{.origin = Vehicle().Position(),
                         .direction = direction,
                         .length = length,
                         .layers = dynamicObstacleLayers,
                         .ignored = CarController()->Rigid()};
    Physics::SphereCastBatch({&ray, 1}, {&hit, 1});
    return static_cast<bool>(hit);
}
