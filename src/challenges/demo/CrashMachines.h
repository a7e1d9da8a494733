// Machines that wreck vehicles. Each is a body with a joint, whose motions and limits say how it can move about its hinge point.
#pragma once

#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class RigidBody;
}

class CrashMachine : public ZELK_GenericComponent {
public:
    engine::Ref<engine::SceneObject> hingePoint;  // none: its own origin

    void OnStart() override;

protected:
    engine::Ref<engine::RigidBody> rigid;
};

class ZELK_CrashHammer : public CrashMachine {
public:
    engine::Vector3 torque;  // the direction of the push, in its own frame
    float length = 1;        // m/s2, at most
    float speed = 1;         // rad/s, at which the push swings

    void OnPhysicsStep() override;
};

class ZELK_CrashPress : public CrashMachine {
public:
    float length = 1;  // m/s2 along its own upright axis, at most
    float speed = 1;   // rad/s, at which the push swings

    void OnPhysicsStep() override;
};

class ZELK_CrashShredder : public CrashMachine {
public:
    engine::Vector3 direction;  // the axis, in its own frame
    float force = 1;            // rad/s2

    void OnPhysicsStep() override;
};
