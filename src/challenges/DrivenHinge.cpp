/*
 * Moves a panel between two states: latched, with a locked joint and its original drive, and free,
 * with a limited joint and a strong drive. SwingTo frees it, SwingShut only aims it at the closed
 * pose, and LatchIfSettled has to be called until it locks. These three use the joint unchecked,
 * so CanOperate must hold first.
 */
#include "challenges/DrivenHinge.h"

#include "damage/ZELK_DetachablePart.h"
#include "engine/animation/ParentConstraint.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"

using namespace engine;

namespace QuorvanGames::Wendmoor {

namespace {

constexpr Joint::Drive kDrive{.spring = 8000, .damper = 650, .maxForce = 20000};
constexpr float kLatchAngle = 0.5f, kLatchSpeed = 0.2f;  // degrees, rad/s

}

// Members are set in the order of their declaration: part comes first because Joint() reads it,
// and body and chassis come before the pose taken from them.
DrivenHinge::DrivenHinge(SceneObject& object)
    : part(object.Get<ZELK_DetachablePart>()),
      body(object.Get<RigidBody>()),
      chassis(Joint().Connected()),
      tiltConstraint(object.Get<ParentConstraint>()),
      closedPosition(glm::inverse(chassis->Rotation()) * (body->Position() - chassis->Position())),
      closedRotation(glm::inverse(chassis->Rotation()) * body->Rotation()),
      closedTarget(Joint().target),
      closedDrive(Joint().driveX),
      closedDriveMode(Joint().driveMode) {}

// Asked for each time: a repair may have made a new one.
Joint& DrivenHinge::Joint() const { return *part->Joint(); }

float DrivenHinge::WiderLimit(const engine::Joint& joint) {
    // Limits of -70 and 5 give -70; equal sizes give the upper one.
    return std::abs(joint.lowX) > std::abs(joint.highX) ? joint.lowX : joint.highX;
}

bool DrivenHinge::CanOperate() const {
    return part && body && chassis && part->ActiveAndEnabled() && !part->Broken() &&
           part->strength > static_cast<float>(part->loosePoint) && part->Joint() && Joint().Connected() == chassis.get();
}

float DrivenHinge::Angle() const { return body && chassis ? AngleBetween(chassis->Rotation() * closedRotation, body->Rotation()) : 0; }

void DrivenHinge::SwingTo(float degrees) {
    if (latched) Unlatch();
    // Measured from the closed target, so repeated calls do not add up.
    Joint().target = TurnAbout(kRight, degrees) * closedTarget;
}

void DrivenHinge::SwingShut() { Joint().target = closedTarget; }

void DrivenHinge::LatchIfSettled() {
    // The speed is relative to the chassis, so a moving vehicle does not matter, while a lid that
    // swings quickly through the closed pose is not caught.
    if (!latched && Angle() <= kLatchAngle && glm::distance(body->AngularVelocity(), chassis->AngularVelocity()) <= kLatchSpeed) Latch();
}

void DrivenHinge::SnapShut() {
    if (latched || !CanOperate()) return;
    const Vector3 place = chassis->Position() + chassis->Rotation() * closedPosition;
    body->SetPosition(place);
    body->SetRotation(chassis->Rotation() * closedRotation);
    // Moving along with the chassis, the panel does not jerk at the joint.
    body->SetVelocity(chassis->VelocityAt(place));
    body->SetAngularVelocity(chassis->AngularVelocity());
    Latch();
}

void DrivenHinge::Unlatch() {
    // Remembered so that Latch enables only what was switched off here.
    restoreTiltConstraint = tiltConstraint && tiltConstraint->Enabled();
    if (restoreTiltConstraint) tiltConstraint->SetEnabled(false);
    Joint().driveMode = Joint::DriveMode::XAndYZ;
    Joint().driveX = kDrive;
    Joint().angularX = Joint::Motion::Limited;
    RefreshColliders();
    latched = false;
}

void DrivenHinge::Latch() {
    SwingShut();
    Joint().angularX = Joint::Motion::Locked;
    Joint().driveX = closedDrive;
    Joint().driveMode = closedDriveMode;
    if (restoreTiltConstraint && tiltConstraint) tiltConstraint->SetEnabled(true);
    // Has to follow the change of angularX, which the part reads when it is enabled.
    RefreshColliders();
    latched = true;
}

// When it is enabled, the part switches its colliders' copies on the vehicle on if its joint is locked, else off.
void DrivenHinge::RefreshColliders() {
    part->SetEnabled(false);
    part->SetEnabled(true);
}

}
