#pragma once

#include <vector>

#include "engine/physics/Joint.h"
#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class SimpleWheel;
}

class ZELK_CarController;
class ZELK_Light;
class ZELK_TrailerAttacher;

// A trailer: a body of its own with simple wheels, and a joint that ties it to the vehicle that tows it.
class ZELK_TrailerController : public ZELK_GenericComponent {
public:
    struct TrailerWheel {
        engine::Ref<engine::SimpleWheel> wheelCollider;
        engine::Ref<engine::SceneObject> wheelModel;
        bool steering = false;          // turns by itself to where it is pulled
        float maxSteerAngle = 40;       // degrees
        engine::Vector3 localPosition;  // m, of the collider while it points ahead; taken from it on first use

        void Torque(float torque) const;  // N m, like the next one
        void Brake(float brakeTorque) const;
    };

    // How far the joint lets the trailer move against its vehicle.
    struct JointRestrictions {
        using Motion = engine::Joint::Motion;
        Motion motionX = Motion::Free, motionY = Motion::Free, motionZ = Motion::Free;
        Motion angularMotionX = Motion::Limited, angularMotionY = Motion::Free, angularMotionZ = Motion::Limited;

        void Get(const engine::Joint& joint);
        void Set(engine::Joint& joint) const;
        static void Reset(engine::Joint& joint);  // all free
    };

    engine::Ref<ZELK_CarController> carController;  // that tows it
    std::vector<TrailerWheel> trailerWheels;
    engine::Ref<engine::SceneObject> COM;                     // marks the centre of mass while it is towed
    engine::Ref<engine::SceneObject> legs;                    // shown while it stands alone
    engine::Ref<ZELK_TrailerAttacher> attacher;               // its coupling
    engine::Ref<engine::SceneObject> trailerConnectionPoint;  // see TrailerConnectionPoint()
    std::vector<engine::Ref<ZELK_Light>> allLights;           // follow the switches of the vehicle

    float timer = 0;                      // s until it can be hitched again
    bool attached = false;                // since the last physics step
    JointRestrictions jointRestrictions;  // while it is towed, as the joint was authored
    float maxAngle = 90;                  // degrees between it and its vehicle, beyond which it is pushed back

    bool manualSetCameraDistanceAndHeight = false;  // the next two hold for the player's camera while it is towed
    float TPSDistance = 20, TPSHeight = 6;          // m

    engine::RigidBody* Rigid();
    engine::Joint* Joint();
    engine::Vector3 CenterPosition();               // m, world: the middle of what it shows
    engine::SceneObject& TrailerConnectionPoint();  // where the joint holds it: the coupling, unless content says otherwise

    void AttachTrailer(ZELK_CarController* vehicle);  // where it stands; ignored while it is towed, and for 1 s after each change
    void DetachTrailer();
    void GetAllLights();
    void SetUpForAuthoring();  // body, limits of the joint, coupling and markers

    void OnStart() override;
    void OnPhysicsStep() override;
    void OnFrame() override;

private:
    bool CheckParts();  // false: its body or its joint is missing, and it has disabled itself
    void ReadAuthoredJoint();
    void NoteOnVehicle(ZELK_TrailerController* trailer);
    void TakeCenterOfMass();
    void ApplyBrakes();
    void ApplyThrottle();
    void LimitAngle();
    void WheelAlign();
    void Steer(TrailerWheel& wheel, float change);

    engine::Ref<engine::SceneObject> _centerPosition;
    bool jointRead = false;  // into jointRestrictions
};
