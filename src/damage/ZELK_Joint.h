#pragma once

#include "engine/physics/Joint.h"

// How a part's joint was authored and where the part hung, so that a repair can put both back.
struct ZELK_Joint {
    using Motion = engine::Joint::Motion;

    engine::Ref<engine::RigidBody> connectedBody;
    engine::Vector3 anchor, axis;  // in the frame of the part
    Motion jointMotionAngularX = Motion::Locked, jointMotionAngularY = Motion::Locked, jointMotionAngularZ = Motion::Locked;
    Motion jointMotionX = Motion::Locked, jointMotionY = Motion::Locked, jointMotionZ = Motion::Locked;
    float linearLimit = 0;                                                                    // m
    float lowAngularXLimit = 0, highAngularXLimit = 0, angularYLimit = 0, angularZLimit = 0;  // degrees
    engine::Vector3 orgLocalPosition;                                                         // m
    engine::Quaternion orgLocalRotation;
    engine::Ref<engine::SceneObject> orgParent;

    void GetProperties(const engine::Joint& joint);
    void SetProperties(engine::Joint& joint) const;  // also moves the part, which goes on with the connected body's speed
    void SetMotions(engine::Joint& joint) const;

    static void LockPart(engine::Joint& joint);  // all six motions
    static void LoosePart(engine::Joint& joint);
};
