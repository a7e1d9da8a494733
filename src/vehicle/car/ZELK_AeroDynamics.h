#pragma once

#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
class RigidBody;
}

// Centre of mass, inertia, downforce and air resistance of a vehicle. Puts it back on its wheels when it lies on its roof.
class ZELK_AeroDynamics : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = -3;

    enum class InertiaTensorMode { Multiplier, AbsoluteOverride };

    engine::Ref<engine::SceneObject> com;  // marks the centre of mass; see COM()

    float downForce = 10;                          // times 0.15 N s2/m2
    float maxDownforceWeightRatio = 1;             // of the vehicle's weight, at most
    float airResistance = 10;                      // times 0.025 N s2/m2
    float maxAirResistanceDeceleration = 1.2f;     // m/s2, at most
    bool ignoreRigidbodyDragOnAccelerate = false;  // the throttle takes the body's linear damping away

    bool dynamicCOM = false;             // the marker may move while driving
    bool overrideInertiaTensor = false;  // the next three count instead of what the colliders weigh
    InertiaTensorMode inertiaTensorMode = InertiaTensorMode::Multiplier;
    engine::Vector3 inertiaTensorScale{1};                   // pitch, yaw, roll; at least 0.05
    engine::Vector3 inertiaTensorAbsolute{2000, 2030, 400};  // kg m2

    bool autoReset = true;    // turns the vehicle back over
    float autoResetTime = 3;  // s on its side or roof before that

    float autoResetTimer = 0;                                               // s that it lay so far
    engine::Vector3 lastAutoInertiaTensor{1}, lastAppliedInertiaTensor{1};  // kg m2, when last worked out
    bool inertiaRecomputePending = false;                                   // until the body has something solid

    float AppliedDownforceN() const { return ActiveAndEnabled() ? appliedDownforceN : 0; }  // of the last step
    float AppliedAirResistanceN() const { return ActiveAndEnabled() ? appliedAirResistanceN : 0; }

    engine::SceneObject* COM();                      // found or made when it is first asked for
    void SetCOMOffset(engine::Vector3 localOffset);  // m, from this module
    void RecalculateCOM();                           // for content: 30 % up from the bottom of what the vehicle shows
    void RecomputeInertia();                         // after the settings or the colliders changed

    void Reload() override;
    void OnStart() override;
    void OnPhysicsStep() override;

private:
    engine::RigidBody* Body();  // null: none
    void TakeCenterOfMass(engine::RigidBody& body);
    void ScaleDrag(engine::RigidBody& body);
    void ApplyDownforce(engine::RigidBody& body, float forwardSpeed);
    void ApplyAirResistance(engine::RigidBody& body, float forwardSpeed);
    void TurnBackOver(engine::RigidBody& body);

    float appliedDownforceN = 0, appliedAirResistanceN = 0;
    float defaultDrag = -1;  // 1/s, of the body while the throttle scales it
    bool dragOverridden = false;
};
