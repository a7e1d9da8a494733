// Walls, tall kerbs and props stop a wheel, and the ground stops it at the end of its suspension. Both are limits of speed at a point
// that impulses enforce, on the car and on what it pushes.

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>

#include "engine/physics/MeshCollider.h"
#include "engine/physics/RigidBody.h"
#include "wheels/ZELK_WheelSolver.h"
#include "wheels/ZELK_WheelSolverWorld.h"

using namespace engine;

namespace {

constexpr float kSkin = 0.005f;       // m
constexpr float kProbe = 0.02f;       // m on either side of a surface
constexpr float kEdgeProbe = 0.04f;   // m on either side of an edge
constexpr float kOpposing = 0.001f;   // least cosine between a face and what runs into it
constexpr float kRecovery = 0.2f;     // share of an overlap that a step takes away
constexpr float kMaxPushOut = 0.25f;  // m/s
constexpr int kMaxWheels = ZELK_WheelIntegrator::MaxWheels, kMaxContacts = 3 * kMaxWheels, kPasses = 8;

// The wheel may not approach the obstacle faster than minSpeed along the normal.
struct ObstacleContact {
    int wheel = 0;
    RigidBody* obstacle = nullptr;  // none: it is fixed
    Vector3 point, normal;          // m; the normal points toward the wheel
    float minSpeed = 0;             // m/s, negative: it may come closer
    float inverseMass = 0;          // 1/kg of both along the normal, 0: no contact
    float impulse = 0;              // N s
    bool wall = false;              // no end of travel
};

// What impulses do to a body, frozen axes included.
Vector3 LinearChange(const RigidBody& body, Vector3 impulse) { return Without(impulse, body.frozenPosition) / body.mass; }

Vector3 AngularChange(const RigidBody& body, Vector3 impulse) {
    const Quaternion rotation = body.Rotation();
    const Vector3 inertia = body.Inertia();
    Vector3 change = Without(glm::inverse(rotation) * impulse, body.frozenRotation);
    for (int i = 0; i < 3; ++i) change[i] = inertia[i] > 0 ? change[i] / inertia[i] : 0;
    return rotation * change;
}

// The motion that a body will have at the end of this step, as far as its pushes are known.
struct Motion {
    Vector3 velocity, angularVelocity, center;

    Motion(const RigidBody& body, float dt)
        : velocity(body.Velocity()), angularVelocity(body.AngularVelocity()), center(body.WorldCenterOfMass()) {
        if (body.kinematic) return;
        const Vector3 weight = body.useGravity ? Physics::gravity * body.mass : Vector3();
        velocity += LinearChange(body, (body.PendingForce(dt) + weight) * dt);
        angularVelocity += AngularChange(body, body.PendingTorque(dt) * dt);
    }

    Vector3 At(Vector3 point) const { return velocity + glm::cross(angularVelocity, point - center); }
};

Vector3 VelocityAt(const RigidBody* body, Vector3 point, float dt) { return body ? Motion(*body, dt).At(point) : Vector3(); }

float InverseMass(const RigidBody* body, Vector3 point, Vector3 normal) {
    if (!body || body->kinematic) return 0;
    const Vector3 turn = glm::cross(point - body->WorldCenterOfMass(), normal);
    return glm::dot(normal, LinearChange(*body, normal)) + glm::dot(turn, AngularChange(*body, turn));
}

// Meets nothing but this collider.
bool Probe(const Collider& collider, Vector3 from, Vector3 direction, float length, Hit& hit) {
    return collider.RayCast({from, NormalizedOrZero(direction)}, length, hit);
}

// Road and walls may be one mesh; other shapes are what they are.
const Collider* OpenMesh(const Collider& collider) {
    const auto* mesh = dynamic_cast<const MeshCollider*>(&collider);
    return mesh && !mesh->convex ? mesh : nullptr;
}

// A wheel on its way along its heading, against things that stand higher than it can climb.
struct HeadingWheel {
    const ZELK_ContactFrame& frame;
    Vector3 hub, direction;
    float radius, halfWidth;  // m
    float low;                // m from the hub up to where blocking begins, negative
    float cosWall;

    bool Blocks(Vector3 normal) const {
        return glm::dot(normal, direction) < -kOpposing && std::abs(glm::dot(normal, frame.axis)) < cosWall;
    }
};

// The point of the tyre that meets a surface, and the surface there.
struct RimContact {
    Vector3 rim, point, normal;

    // On the shoulder that faces the surface
    RimContact(const HeadingWheel& wheel, Vector3 surface, Vector3 surfacePoint) : normal(surface) {
        rim = wheel.hub + Shoulder(wheel) - Radial(wheel) * wheel.radius;
        Project(surfacePoint);
    }

    // The same at a given height above the hub, where the obstacle ends.
    void LiftTo(const HeadingWheel& wheel, float height) {
        const Vector3 radial = Radial(wheel), level = NormalizedOrZero(radial - wheel.frame.axis * glm::dot(radial, wheel.frame.axis));
        rim = wheel.hub + Shoulder(wheel) + wheel.frame.axis * height -
              level * std::sqrt(std::max(0.0f, wheel.radius * wheel.radius - height * height));
    }

    void Project(Vector3 surfacePoint) { point = rim - normal * glm::dot(rim - surfacePoint, normal); }

private:
    Vector3 Shoulder(const HeadingWheel& wheel) const {
        const float side = glm::dot(normal, wheel.frame.side);
        return std::abs(side) > 0.001f ? wheel.frame.side * -std::copysign(wheel.halfWidth, side) : Vector3();
    }
    Vector3 Radial(const HeadingWheel& wheel) const {
        return NormalizedOrZero(normal - wheel.frame.side * glm::dot(normal, wheel.frame.side));
    }
};

// The sweep may have met the rim of a mesh's triangle: looks for the upright face below the top of the step.
bool ConfirmRiser(const Collider& mesh, const HeadingWheel& wheel, Vector3 sweepPoint, float height, Hit& face) {
    const Vector3 start = sweepPoint - wheel.direction * kEdgeProbe;
    const float startHeight = glm::dot(wheel.frame.axis, start - wheel.hub), half = (height - wheel.low) / 2;
    const auto blocksAt = [&](float y) {
        return Probe(mesh, start + wheel.frame.axis * (y - startHeight), wheel.direction, 2 * kEdgeProbe, face) &&
               wheel.Blocks(face.normal);
    };
    return blocksAt(wheel.low + std::min(half, kSkin)) || (height - wheel.low > 2 * kSkin && blocksAt(wheel.low + half));
}

// Where the tyre would meet what the sweep has hit. False: it rolls over it, or past it.
bool FindRimContact(const HeadingWheel& wheel, const Hit& hit, RimContact& contact) {
    const Collider& collider = *hit.collider;
    const Collider* mesh = OpenMesh(collider);
    const Vector3 up = wheel.frame.axis;

    Hit face;
    if (Probe(collider, contact.point + hit.normal * kProbe, -hit.normal, 2 * kProbe, face)) {
        if (!mesh) return true;
        if (wheel.Blocks(face.normal)) {
            contact = RimContact(wheel, face.normal, face.point);
            return true;
        }
    }

    // The obstacle has no surface at the height of the hub: where does it end?
    const Vector3 inside = hit.point - hit.normal * kProbe;
    if (Probe(collider, inside + up * (glm::dot(up, wheel.hub - inside) + kProbe), -up, wheel.radius + kProbe, face)) {
        const float height = glm::dot(up, face.point - wheel.hub);
        if (height <= wheel.low) return false;
        if (mesh) {
            if (!ConfirmRiser(*mesh, wheel, hit.point, height, face)) return false;
            contact.normal = face.normal;
            contact.LiftTo(wheel, height);
            contact.point = face.point;
        } else {
            contact.LiftTo(wheel, height);
            contact.Project(hit.point);
        }
        return true;
    }

    if (!mesh) {
        contact.point = hit.point;
        return true;
    }
    if (!Probe(*mesh, hit.point - wheel.direction * kProbe, wheel.direction, 2 * kProbe, face) || !wheel.Blocks(face.normal)) return false;
    contact = RimContact(wheel, face.normal, face.point);
    contact.point = face.point;
    return true;
}

// A small step between two road faces that are almost parallel: the upper one is what counts.
bool ConfirmRoadSeam(const Collider& mesh, Vector3 edge, Vector3 normal, Vector3 axis, Hit& upper) {
    constexpr float kLean = 0.01f;                                       // squared sine; a wheel on an edge leans at least so much
    constexpr float kParallel = 0.995f, kRoad = 0.8f, kUpright = 0.25f;  // cosines
    constexpr float kOnEdge = 0.002f, kLowestStep = 0.001f, kHighestStep = 0.01f;  // m

    const Vector3 level = normal - axis * glm::dot(normal, axis);
    if (glm::dot(level, level) < kLean) return false;
    const Vector3 out = NormalizedOrZero(level), beside = out * kEdgeProbe, above = edge + axis * kEdgeProbe;

    Hit lower, riser;
    if (!Probe(mesh, above - beside, -axis, 2 * kEdgeProbe, upper) || !Probe(mesh, above + beside, -axis, 2 * kEdgeProbe, lower))
        return false;
    const auto isRoad = [&](const Hit& face) { return glm::dot(axis, face.normal) >= kRoad; };
    if (!isRoad(upper) || !isRoad(lower) || glm::dot(upper.normal, lower.normal) < kParallel) return false;

    const auto heightOf = [&](const Hit& face) { return glm::dot(face.point - edge, face.normal) / glm::dot(axis, face.normal); };
    const float top = heightOf(upper), step = top - heightOf(lower);
    if (std::abs(top) > kOnEdge || step <= kLowestStep || step > kHighestStep) return false;
    return Probe(mesh, edge + axis * (top - step / 2) + beside, -out, 2 * kEdgeProbe, riser) && glm::dot(out, riser.normal) > kOpposing &&
           std::abs(glm::dot(axis, riser.normal)) < kUpright;
}

// Up to the ground within the step; once below it, gently out again.
float GroundLimitMinSpeed(float gap, float dt) { return gap >= 0 ? -gap / dt : Clamp((-0.001f - gap) * kRecovery / dt, 0, kMaxPushOut); }

// The ground below a wheel at the end of its travel
ObstacleContact FindGroundLimit(const ZELK_WheelArrays& wheels, int t, const RigidBody& body, const Motion& motion, float dt) {
    const ZELK_ContactResult& contact = wheels.contacts[t];
    const ZELK_WheelSettingsCache& cache = wheels.settingsCache[t];
    const Vector3 axis = wheels.frames[t].axis;
    if (!contact.grounded) return {};

    const auto hits = wheels.SamplesOf(wheels.hits, t);
    const auto validated = wheels.SamplesOf(wheels.validatedSamples, t);
    const bool fromRay = contact.winningSample < 0;
    const int centre = cache.sampleCount / 2, winner = fromRay ? centre : contact.winningSample;
    if (fromRay && !(contact.overtravel > 0 && wheels.fallbackHits[t].centreOverlap)) return {};

    const Hit& hit = fromRay ? wheels.fallbackResults[t] : hits[winner];
    Vector3 normal = fromRay ? wheels.fallbackHits[t].normal : validated[winner].normal;
    if (!hit) return {};
    RigidBody* ground = hit.collider->Body();

    // Beside the middle, only the ground that the middle stands on can end the travel.
    if (winner != centre && !(validated[centre].valid && hits[centre].collider == hit.collider &&
                              ZELK_WheelContact::ShareSupportPlane(wheels.contactSettings[t], hits[centre].point, validated[centre].normal,
                                                                   contact.point, normal)))
        return {};

    float gap = glm::dot(normal, axis) * (cache.travel - contact.compression - contact.overtravel);
    const SphereCast& sample = wheels.SamplesOf(wheels.samples, t)[winner];
    const float radius = sample.radius;
    const Vector3 top = sample.origin - axis * cache.startMargin;  // the sphere with the suspension fully compressed
    Vector3 point = top - normal * (gap + radius);
    const auto harmless = [&] {
        return gap > kSkin && glm::dot(normal, motion.At(point) - VelocityAt(ground, point, dt)) >= GroundLimitMinSpeed(gap, dt);
    };
    if (harmless()) return {};

    Hit upper;
    if (const Collider* mesh = OpenMesh(*hit.collider);
        !fromRay && !ground && mesh && ConfirmRoadSeam(*mesh, hit.point, normal, axis, upper)) {
        normal = upper.normal;
        gap = glm::dot(normal, top - upper.point) - radius;
        point = top - normal * (gap + radius);
        if (harmless()) return {};
    }
    return {.wheel = t,
            .obstacle = ground,
            .point = point,
            .normal = normal,
            .minSpeed = GroundLimitMinSpeed(gap, dt),
            .inverseMass = InverseMass(&body, point, normal) + InverseMass(ground, point, normal)};
}

// The thin slab, as wide as the tyre, that is swept along a wheel's heading. Only what is higher than the wheel can climb meets it.
struct Slab {
    HeadingWheel wheel;  // its direction is forward
    BoxCast cast;

    Slab(const ZELK_WheelArrays& wheels, int t, LayerMask layers, const RigidBody& body, const Motion& motion, float dt)
        : wheel{.frame = wheels.frames[t], .hub = wheels.contacts[t].hub, .direction = wheels.frames[t].forward} {
        const ZELK_ContactSettings& settings = wheels.contactSettings[t];
        wheel.radius = std::max(settings.radius, 0.005f);
        wheel.halfWidth = std::max(settings.contactPatchWidth / 2, 0.005f);
        wheel.low = Clamp(settings.maxStepHeight, 0, 0.9f * wheel.radius) - wheel.radius + kSkin;
        wheel.cosWall = wheels.settingsCache[t].cosWall;

        const float halfHeight = (wheel.radius - wheel.low) / 2;
        const float way = dt * (glm::length(motion.angularVelocity) * wheel.radius + glm::length(motion.At(wheel.hub)));
        cast = {.center = wheel.hub + wheel.frame.axis * (wheel.low + halfHeight),
                .half = {wheel.halfWidth, halfHeight, kSkin},
                .rotation = glm::quat_cast(glm::mat3(wheel.frame.side, wheel.frame.axis, wheel.frame.forward)),
                .length = std::max(0.15f, wheel.radius / 2) + wheel.radius + way,
                .layers = layers,
                .ignored = &body};
    }

    BoxCast BothWays() const {
        BoxCast both = cast;
        both.half.z += cast.length;
        return both;
    }
    void Turn(float heading) { cast.direction = wheel.direction = wheel.frame.forward * heading; }
};

// What stands most in the way of a wheel on one of its two headings
ObstacleContact FindObstacle(const Slab& slab, int t, const RigidBody& body, const Motion& motion, float dt) {
    const HeadingWheel& wheel = slab.wheel;
    static std::array<Hit, 256> hits;
    const int count = Physics::BoxCastAll(slab.cast, hits);
    ObstacleContact worst;
    float worstViolation = kNoLimit;
    for (const Hit& hit : std::span(hits).first(count)) {
        RigidBody* obstacle = hit.collider->Body();
        if (hit.distance <= 0 || !wheel.Blocks(hit.normal) || (obstacle && obstacle->Host().Inside(body.Host()))) continue;
        RimContact contact(wheel, hit.normal, hit.point);
        if (!FindRimContact(wheel, hit, contact) || Physics::Buried(hit)) continue;

        const float skin = Clamp(hit.collider->contactOffset, kSkin, 2 * kSkin),
                    separation = glm::dot(contact.normal, contact.rim - contact.point);
        const float minSpeed =
            separation >= 0 ? -std::max(0.0f, separation - skin) / dt : std::min(-kRecovery * separation / dt, kMaxPushOut);
        const Vector3 approach = motion.At(contact.point) - VelocityAt(obstacle, contact.point, dt);
        const float violation = glm::dot(contact.normal, approach) - minSpeed;
        if (violation >= worstViolation) continue;

        // What the hull reaches first is a collision. Were the wheel to brake the car ahead of it, nobody would hear of that blow.
        if (body.RunsInto(obstacle, -contact.normal, std::max(0.0f, separation))) continue;

        const float inverseMass = InverseMass(&body, contact.point, contact.normal) + InverseMass(obstacle, contact.point, contact.normal);
        if (!(inverseMass > 0)) continue;
        worstViolation = violation;
        worst = {.wheel = t,
                 .obstacle = obstacle,
                 .point = contact.point,
                 .normal = contact.normal,
                 .minSpeed = minSpeed,
                 .inverseMass = inverseMass,
                 .wall = true};
    }
    return worst;
}

// Sequential impulses: each contact in turn is given what it lacks, until all agree.
void SolveObstacles(std::span<ObstacleContact> contacts, RigidBody& body, Motion& motion, float dt) {
    for (int pass = 0; pass < kPasses; ++pass) {
        for (ObstacleContact& contact : contacts) {
            const float speed = glm::dot(contact.normal, motion.At(contact.point) - VelocityAt(contact.obstacle, contact.point, dt));
            const float total = std::max(0.0f, contact.impulse + (contact.minSpeed - speed) / contact.inverseMass);
            const Vector3 change = contact.normal * (total - contact.impulse);
            if (!(std::abs(total - contact.impulse) >= 0.00001f)) continue;

            contact.impulse = total;
            body.AddForceAt(change, contact.point, ForceKind::Impulse);
            motion.velocity += LinearChange(body, change);
            motion.angularVelocity += AngularChange(body, glm::cross(contact.point - motion.center, change));
            if (contact.obstacle && !contact.obstacle->kinematic) contact.obstacle->AddForceAt(-change, contact.point, ForceKind::Impulse);
        }
    }
}

}

void ZELK_WheelSolverWorld::PushObstacles(float deltaTime) {
    if (!(deltaTime > 0)) return;
    for (std::size_t i = 0; i < slots.size(); ++i) {
        const ZELK_WheelSolverSlot& car = slots[i];
        RigidBody& body = vehicles[i]->Body();
        if (body.kinematic || !body.collides) continue;

        Motion motion(body, deltaTime);
        const auto slabOf = [&](int t) { return Slab(wheels, t, car.layerMask, body, motion, deltaTime); };

        // Most of the time there is nothing, neither ahead nor behind.
        static std::array<BoxCast, kMaxWheels> ways;
        std::array<bool, kMaxWheels> blocked;
        for (int k = 0; k < car.wheelCount; ++k) ways[k] = slabOf(car.firstWheel + k).BothWays();
        Physics::BoxesTouch(std::span(ways).first(car.wheelCount), blocked);

        static std::array<ObstacleContact, kMaxContacts> contacts;
        int count = 0;
        const auto add = [&](const ObstacleContact& contact) {
            assert(count < kMaxContacts);
            if (contact.inverseMass > 0) contacts[count++] = contact;
        };
        for (int t = car.firstWheel; t < car.firstWheel + car.wheelCount; ++t) {
            if (!wheels.requests[t].live) continue;
            add(FindGroundLimit(wheels, t, body, motion, deltaTime));
            if (!blocked[t - car.firstWheel]) continue;
            Slab slab = slabOf(t);
            for (const float heading : {-1.0f, 1.0f}) {
                slab.Turn(heading);
                add(FindObstacle(slab, t, body, motion, deltaTime));
            }
        }

        const std::span found(contacts.data(), count);
        SolveObstacles(found, body, motion, deltaTime);
        for (const ObstacleContact& contact : found)
            if (contact.wall && contact.impulse > 0) wheels.contacts[contact.wheel].wallContact = true;
    }
}
