#include "engine/physics/solver/MotionClamping.h"

#include "engine/physics/solver/Contacts.h"
#include "engine/physics/solver/Joints.h"
#include "engine/physics/solver/PhysicsWorld.h"
#include "engine/physics/solver/Simulation.h"

namespace engine {

namespace {

constexpr float kSkin = 0.05f;              // m that a box may sink into what it hits: enough for all corners of a face to touch
constexpr float kLeastClosingSpeed = 0.5f;  // m/s

bool IsSolidBox(const ColliderState& collider) { return collider.placed && !collider.trigger && collider.shape.kind == Shape::Kind::Box; }

Box Swept(Box box, Vector3 way) {
    box.Include({box.Low() + way, box.High() + way});
    return box;
}

Box AroundBoxes(const BodyState& body) {
    Box all;
    for (const ColliderState* collider : body.colliders)
        if (IsSolidBox(*collider)) all.Include(collider->box);
    return all;
}

// How far the solver has moved the collider in this step.
Vector3 WayOf(const ColliderState& collider) {
    return collider.body ? collider.body->pose.ToWorld(collider.place.position) - collider.pose.position : Vector3();
}

// A box of the size given, where the collider stands, in the obstacle's frame.
BoxSweep SeenFrom(const ColliderState& obstacle, const ColliderState& box, Vector3 half, Vector3 way = {}) {
    const Pose& frame = obstacle.pose;
    return {frame.ToLocal(box.pose.position), glm::conjugate(frame.rotation) * box.pose.rotation, half,
            frame.DirectionToLocal(NormalizedOrZero(way)), glm::length(way)};
}

// Bodies that are inside each other are moved apart without gaining speed. On that way out, the door of one must pass that of the other.
bool PushedApart(const ColliderState& box, const ColliderState& obstacle, Vector3 way) {
    if (!obstacle.body) return false;
    const Vector3 velocity = box.body->body.VelocityAt(box.pose.position) - obstacle.body->body.VelocityAt(obstacle.pose.position);
    return glm::dot(velocity, NormalizedOrZero(way)) < kLeastClosingSpeed;
}

bool InSolver(const ColliderState& collider) { return !collider.trigger && !(collider.body && collider.body->solver->welded); }

float InverseMass(const BodyState* body) { return body ? body->solver->body->getInvMass() : 0; }

}

void MotionClamping::Clamp(BodyState& body) const {
    const Vector3 way = body.pose.position - body.previous.position;
    if (glm::dot(way, way) <= kSkin * kSkin) return;

    // Grown by as much again for what comes toward it: of two bodies, the faster one finds the other.
    world.EachNear(Swept(AroundBoxes(body), way).Grown(glm::length(way)), [&](const ColliderState& obstacle) {
        if (obstacle.body != &body && InSolver(obstacle)) ClampAgainst(body, obstacle);
    });
}

// Two bodies share the setback so that their common centre of mass goes on: a cone does not hold up a car.
void MotionClamping::ClampAgainst(BodyState& body, const ColliderState& obstacle) const {
    for (const ColliderState* box : body.colliders) {
        if (!IsSolidBox(*box)) continue;
        const Vector3 way = WayOf(*box) - WayOf(obstacle);
        SweepHit hit;
        if (!Stops(obstacle, *box, way, hit) || PushedApart(*box, obstacle, way)) continue;
        if (obstacle.shape.Touches(SeenFrom(obstacle, *box, box->shape.half))) continue;  // the solver has dealt with it

        const Vector3 excess = way * (1 - hit.distance / glm::length(way));
        const float ownShare = InverseMass(&body) / (InverseMass(&body) + InverseMass(obstacle.body));
        Shift(body, -excess * ownShare);
        if (ownShare < 1) Shift(*obstacle.body, excess * (1 - ownShare));
    }
}

bool MotionClamping::RunsInto(const BodyState& body, const BodyState* other, Vector3 direction, float length) const {
    const Vector3 way = direction * (length + kSkin);
    bool stopped = false;
    world.EachNear(Swept(AroundBoxes(body), way), [&](const ColliderState& obstacle) {
        if (obstacle.body != other || !InSolver(obstacle)) return;
        SweepHit hit;
        for (const ColliderState* box : body.colliders) stopped = stopped || (IsSolidBox(*box) && Stops(obstacle, *box, way, hit));
    });
    return stopped;
}

// Whether the core of the box meets the obstacle on that way, and the solver would not let it pass.
bool MotionClamping::Stops(const ColliderState& obstacle, const ColliderState& box, Vector3 way, SweepHit& hit) const {
    if (!Swept(box.box, way).Touches(obstacle.box)) return false;
    BoxSweep core = SeenFrom(obstacle, box, glm::max(box.shape.half - kSkin, box.shape.half * 0.5f), way);
    obstacle.shape.Sweep(core);
    hit = core.nearest;
    if (!hit.found || !world.simulation->Touching().MayTouch(box, obstacle)) return false;
    if (obstacle.body) return box.body->solver->body->checkCollideWith(obstacle.body->solver->body.get());  // not when they are joined
    return !world.Buried(obstacle, obstacle.pose.ToWorld(hit.point), obstacle.pose.rotation * hit.normal);
}

// With the trailer that it tows, and the doors that hang on it.
void MotionClamping::Shift(BodyState& body, Vector3 offset) const {
    world.simulation->Shift(body, offset);
    world.simulation->Connections().ShiftJoined(body, offset);
}

}
