#include "engine/physics/solver/Joints.h"

#include <algorithm>
#include <cmath>

#include "engine/physics/solver/PhysicsWorld.h"
#include "engine/physics/solver/Simulation.h"

namespace engine {

namespace {

constexpr float kCorrection = 0.8f;      // share of an error that a step takes away
constexpr float kMaxPull = 1;            // m/s: bodies that push each other are drawn together gently
constexpr float kDegree = 0.017453292f;  // rad

using Motion = Joint::Motion;

// Angle about one axis of a rotation, -pi..pi.
float AngleAbout(Quaternion q, int axis) {
    const float sine = axis == 0 ? q.x : axis == 1 ? q.y : q.z;
    return 2 * std::atan2(q.w < 0 ? -sine : sine, std::abs(q.w));
}

// The joint's axes on its own body.
Quaternion FrameOf(const Joint& joint) {
    const Vector3 x = glm::normalize(glm::dot(joint.axis, joint.axis) > 0 ? joint.axis : kRight);
    Vector3 y = joint.secondaryAxis - x * glm::dot(x, joint.secondaryAxis);
    if (glm::dot(y, y) < 1e-8f) y = kUp - x * x.y;
    if (glm::dot(y, y) < 1e-8f) y = kForward - x * x.z;
    y = glm::normalize(y);
    return glm::quat_cast(glm::mat3(x, y, glm::cross(x, y)));
}

Vector3 OwnAnchor(const Joint& joint) { return joint.anchor * joint.Host().WorldScale(); }
Vector3 ConnectedAnchor(const Joint& joint) { return joint.connectedAnchor * joint.Connected()->Host().WorldScale(); }

std::array<float, 20> SettingsOf(const Joint& joint) {
    std::array<float, 20> settings{joint.linearLimit,
                                   joint.lowX,
                                   joint.highX,
                                   joint.limitY,
                                   joint.limitZ,
                                   joint.driveX.spring,
                                   joint.driveX.damper,
                                   joint.driveX.maxForce,
                                   joint.target.w,
                                   joint.target.x,
                                   joint.target.y,
                                   joint.target.z,
                                   static_cast<float>(joint.driveMode)};
    int next = 14;
    for (const Motion motion : {joint.x, joint.y, joint.z, joint.angularX, joint.angularY, joint.angularZ})
        settings[next++] = static_cast<float>(motion);
    return settings;
}

}

void Joints::Add(Joint& joint) { *joint.state = all.emplace_back(std::make_unique<JointState>(joint)).get(); }

void Joints::Remove(Joint& joint) {
    JointState* const state = *joint.state;
    if (!state) return;
    Release(*state);
    *joint.state = nullptr;
    std::erase_if(all, [&](const auto& candidate) { return candidate.get() == state; });
}

void Joints::Forget(const BodyState& body) {
    for (const auto& state : all)
        if (state->own == &body || state->connected == &body) Release(*state);
}

// Its bodies go their own ways.
void Joints::Release(JointState& state) {
    if (!state.own) return;
    if (state.rows) {
        simulation.RemoveConstraint(*state.rows);
        state.rows.reset();
    } else {
        simulation.Weld(*state.own, false);
    }
    Wake(state);
    state.own = state.connected = nullptr;
}

void Joints::Wake(JointState& state) {
    simulation.Wake(*state.own);
    simulation.Wake(*state.connected);
}

void Joints::Prepare(float length) {
    for (const auto& entry : all) {
        JointState& state = *entry;
        Joint& joint = state.joint;
        RigidBody *const own = joint.Own(), *const connected = joint.Connected();
        BodyState* const part = own ? PhysicsWorld::StateOf(*own) : nullptr;
        BodyState* const holder = connected ? PhysicsWorld::StateOf(*connected) : nullptr;
        const bool acts = part && holder && part != holder && joint.zeroKnown;
        if (part != state.own || holder != state.connected || !acts) Release(state);
        if (!acts) continue;

        const bool rigid = joint.Rigid();
        if (state.own && rigid == static_cast<bool>(state.rows)) Release(state);
        if (!state.own) {
            state.own = part;
            state.connected = holder;
            if (rigid) {
                simulation.Weld(*part, true);
            } else {
                state.rows = std::make_unique<SolverRows>(*part->solver->body, *holder->solver->body);
                simulation.AddConstraint(*state.rows, false);
            }
        }
        if (const auto settings = SettingsOf(joint); settings != state.settings) {
            state.settings = settings;
            Wake(state);
        }
        if (state.rows) FillRows(state, length);
    }
}

void Joints::FillRows(JointState& state, float length) const {
    const Joint& joint = state.joint;
    SolverRows& rows = *state.rows;
    const btRigidBody &part = *state.own->solver->body, &holder = *state.connected->solver->body;
    const Pose &own = state.own->pose, &other = state.connected->pose;
    rows.Clear();

    const Quaternion frame = FrameOf(joint);
    const Quaternion base = other.rotation * joint.zero * frame;  // the joint's axes at its zero pose
    const Vector3 anchor = own.ToWorld(OwnAnchor(joint)), goal = other.ToWorld(ConnectedAnchor(joint));
    const Vector3 armOwn = anchor - state.own->body.WorldCenterOfMass(), armOther = anchor - state.connected->body.WorldCenterOfMass();

    const std::array<Vector3, 3> units{kRight, kUp, kForward};
    const std::array<Motion, 3> shifts{joint.x, joint.y, joint.z}, turns{joint.angularX, joint.angularY, joint.angularZ};
    for (int i = 0; i < 3; ++i) {
        if (shifts[i] == Motion::Free) continue;
        const Vector3 axis = base * units[i];
        const float error = glm::dot(anchor - goal, axis);
        SolverRows::Row row{.linear = axis, .angular = glm::cross(armOwn, axis), .otherAngular = glm::cross(armOther, axis)};
        if (shifts[i] == Motion::Locked) {
            row.velocity = -kCorrection * error / length;
            if (joint.pushesConnected) row.velocity = std::clamp(row.velocity, -kMaxPull, kMaxPull);
            rows.Add(row);
            continue;
        }
        row.velocity = (joint.linearLimit - error) / length;
        row.high = 0;
        rows.Add(row);
        row.velocity = (-joint.linearLimit - error) / length;
        row.high = SIMD_INFINITY;
        row.low = 0;
        rows.Add(row);
    }

    // First the turn about the main axis, then the small rest in the axes after it: a trailer may roll and pitch a little at any yaw.
    const auto freeTurn = std::find(turns.begin(), turns.end(), Motion::Free);
    const int main = freeTurn == turns.end() ? 0 : static_cast<int>(freeTurn - turns.begin());
    const Quaternion turned = glm::conjugate(base) * own.rotation * frame;
    const float mainAngle = AngleAbout(turned, main);
    const Quaternion afterMain = glm::angleAxis(mainAngle, units[main]);
    const Quaternion rest = glm::conjugate(afterMain) * turned;
    // Its body turns no faster. Were more asked for, the speed that goes with the turn would fling the body off.
    const float fastest = state.own->body.maxAngularSpeed;
    const auto within = [&](float turn) { return Clamp(turn / length, -fastest, fastest); };
    for (int i = 0; i < 3; ++i) {
        const Vector3 axis = base * afterMain * units[i];
        const float angle = i == main ? mainAngle : AngleAbout(rest, i);
        SolverRows::Row row{.angular = axis, .otherAngular = axis};
        if (turns[i] == Motion::Locked) {
            row.velocity = within(-kCorrection * angle);
            rows.Add(row);
        } else if (turns[i] == Motion::Limited) {
            const float high = kDegree * (i == 0 ? joint.highX : i == 1 ? joint.limitY : joint.limitZ);
            const float low = kDegree * (i == 0 ? joint.lowX : i == 1 ? -joint.limitY : -joint.limitZ);
            row.velocity = within(high - angle);
            row.high = 0;
            rows.Add(row);
            row.velocity = within(low - angle);
            row.high = SIMD_INFINITY;
            row.low = 0;
            rows.Add(row);
        }

        const float k = joint.driveX.spring, c = joint.driveX.damper, h = length;
        if (i != 0 || !(c + h * k > 0) || joint.driveMode != Joint::DriveMode::XAndYZ || turns[0] == Motion::Locked) continue;
        const float error = std::remainder(angle - AngleAbout(joint.target, 0), 2 * SIMD_PI);
        const btVector3 a = ToSolver(axis);
        const float inverseInertia = a.dot((part.getInvInertiaTensorWorld() + holder.getInvInertiaTensorWorld()) * a);
        const float softness = 1 / (h * (c + h * k));
        const float most = joint.driveX.maxForce * h;
        row = {.angular = axis, .otherAngular = axis, .velocity = -error * k / (c + h * k), .low = -most, .high = most};
        if (softness <= inverseInertia) {
            row.softness = softness / inverseInertia;
        } else {
            // The solver diverges on a drive that is so weak. As a plain torque it is stable.
            const float speed = glm::dot(state.own->body.AngularVelocity() - state.connected->body.AngularVelocity(), axis);
            row.low = row.high = std::clamp((-k * error - c * speed) * h, -most, most);
        }
        rows.Add(row);
    }
}

void Joints::GiveBack(float length) const {
    for (const auto& state : all) {
        if (!state->rows || state->joint.pushesConnected || !state->connected->solver->body->isActive()) continue;
        btRigidBody& body = *state->connected->solver->body;
        body.applyCentralImpulse(state->rows->forces.m_appliedForceBodyB * -length);
        body.applyTorqueImpulse(state->rows->forces.m_appliedTorqueBodyB * -length);
    }
}

void Joints::ShiftJoined(const BodyState& holder, Vector3 offset) {
    for (const auto& state : all)
        if (state->connected == &holder && state->rows) simulation.Shift(*state->own, offset);
}

Pose Joints::WeldedPose(const JointState& state) const {
    const Pose& holder = state.connected->pose;
    const Quaternion rotation = holder.rotation * state.joint.zero;
    return {holder.ToWorld(ConnectedAnchor(state.joint)) - rotation * OwnAnchor(state.joint), rotation};
}

void Joints::FollowWeld(JointState& state) {
    if (state.followed) return;
    state.followed = true;
    for (const auto& other : all)
        if (other->own == state.connected && !other->rows) FollowWeld(*other);  // its holder is held itself

    RigidBody& body = state.own->body;
    if (body.kinematic) return;
    state.own->pose = WeldedPose(state);
    body.angularVelocity = state.connected->body.AngularVelocity();
    body.velocity = state.connected->body.VelocityAt(body.WorldCenterOfMass());
}

void Joints::Follow() {
    for (const auto& state : all) state->followed = false;
    for (const auto& state : all) {
        if (!state->own) continue;
        if (!state->rows) {
            FollowWeld(*state);
            continue;
        }
        // What the solver left over between a part and its holder.
        const Joint& joint = state->joint;
        if (joint.pushesConnected || state->own->body.kinematic) continue;
        const Quaternion base = state->connected->pose.rotation * joint.zero * FrameOf(joint);
        Vector3 gap =
            glm::conjugate(base) * (state->connected->pose.ToWorld(ConnectedAnchor(joint)) - state->own->pose.ToWorld(OwnAnchor(joint)));
        gap = {joint.x == Motion::Locked ? gap.x : 0, joint.y == Motion::Locked ? gap.y : 0, joint.z == Motion::Locked ? gap.z : 0};
        if (gap == Vector3()) continue;
        state->own->pose.position += base * gap;
        state->own->solver->poseStale = true;
    }
}

}
