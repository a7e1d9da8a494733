/*
 * Copies how a joint is set up, and where its part hangs, into a record, and writes that record
 * back onto a joint. GetProperties has to run while the joint still has its authored values, since
 * SetProperties puts back whatever was captured last. LockPart and LoosePart overwrite just the
 * six motions, so SetMotions alone is enough to undo them.
 */
#include "damage/ZELK_Joint.h"

#include "engine/physics/RigidBody.h"

using namespace engine;

namespace {

void SetAllMotions(Joint& joint, Joint::Motion motion) {
    joint.angularX = joint.angularY = joint.angularZ = joint.x = joint.y = joint.z = motion;
}

}

void ZELK_Joint::GetProperties(const Joint& joint) {
    *this = {.connectedBody = joint.Connected(),
             .anchor = joint.anchor,
             .axis = joint.axis,
             .jointMotionAngularX = joint.angularX,
             .jointMotionAngularY = joint.angularY,
             .jointMotionAngularZ = joint.angularZ,
             .jointMotionX = joint.x,
             .jointMotionY = joint.y,
             .jointMotionZ = joint.z,
             .linearLimit = joint.linearLimit,
             .lowAngularXLimit = joint.lowX,
             .highAngularXLimit = joint.highX,
             .angularYLimit = joint.limitY,
             .angularZLimit = joint.limitZ,
             .orgLocalPosition = joint.Host().LocalPosition(),
             .orgLocalRotation = joint.Host().LocalRotation(),
             .orgParent = joint.Host().Parent()};
}

void ZELK_Joint::SetProperties(Joint& joint) const {
    SceneObject& part = joint.Host();
    // The local pose is relative to the parent, so the parent comes first; otherwise the stored
    // position and rotation would be applied in the frame of another object.
    if (part.Parent() != orgParent.get()) part.SetParent(orgParent.get());
    part.SetLocalPosition(orgLocalPosition);
    part.SetLocalRotation(orgLocalRotation);
    if (RigidBody* const body = part.Get<RigidBody>(); body && connectedBody) body->TravelWith(*connectedBody);

    joint.anchor = anchor;
    joint.axis = axis;
    // A joint that still holds the right body is not connected anew.
    if (joint.Connected() != connectedBody.get()) joint.Connect(connectedBody.get());
    SetMotions(joint);
    joint.linearLimit = linearLimit;
    joint.lowX = lowAngularXLimit;
    joint.highX = highAngularXLimit;
    joint.limitY = angularYLimit;
    joint.limitZ = angularZLimit;
}

void ZELK_Joint::SetMotions(Joint& joint) const {
    joint.angularX = jointMotionAngularX;
    joint.angularY = jointMotionAngularY;
    joint.angularZ = jointMotionAngularZ;
    joint.x = jointMotionX;
    joint.y = jointMotionY;
    joint.z = jointMotionZ;
}

void ZELK_Joint::LockPart(Joint& joint) { SetAllMotions(joint, Motion::Locked); }
void ZELK_Joint::LoosePart(Joint& joint) { SetAllMotions(joint, Motion::Free); }
