#pragma once

// A panel with a body of its own, on a joint. Hits wear its strength down through three states:
//
//     firm    the joint is locked; copies of its colliders on the vehicle take its contacts; it leans with the body
//     loose   it swings within the joint's authored limits
//     broken  it has left the vehicle, and vanishes after a while
//
// A repair makes it firm again from any of them.

#include <vector>

#include "damage/ZELK_Joint.h"
#include "engine/core/WiredEvent.h"
#include "vehicle/base/ZELK_Component.h"

class ZELK_DetachablePart : public ZELK_Component {
public:
    enum class DetachablePartType { Hood, Trunk, Door, Bumper_F, Bumper_R, Other };

    DetachablePartType partType = DetachablePartType::Hood;
    bool useDamageWeighting = true;        // bumpers give way sooner, doors later
    engine::Ref<engine::SceneObject> COM;  // marks its centre of mass; optional
    bool lockAtStart = true;
    float strength = 100;                 // falls with each hit, to 0
    int loosePoint = 50;                  // strength at which it comes loose
    int detachPoint = 0;                  // and breaks off
    bool isDetachable = true;             // false: it only comes loose
    float deactiveAfterSeconds = 5;       // s that it is seen after breaking off
    engine::Vector3 addTorqueAfterLoose;  // N m per m/s forward, in its own frame: the wind on a loose part
    engine::WiredEvent<float> onDamaged;  // the strength that a hit asks of it

    std::vector<engine::Ref<engine::Collider>> partColliders;  // all below it
    float orgStrength = 100;                                   // as it was created
    bool broken = false;

    bool Broken() const { return broken; }
    engine::Joint* Joint();  // on its object; null: none
    engine::RigidBody* Rigid();

    void OnCollision(float impulse);  // scaled as in ZELK_Damage
    void OnRepair();
    void RestoreState(float savedStrength, bool savedBroken);

    void SetUpForAuthoring();  // for content: a marker, a body of 10 kg and a joint to the body above

    void OnCreate() override;
    void OnEnable() override;
    void OnPhysicsStep() override;
    void OnDisable() override;
    void OnDestroy() override;

private:
    // The stages of its creation
    void MoveOriginToAnchor();
    void FollowBodyTilt();
    void CollectColliders();
    void CopyCollidersToBody();
    void TakeLayers();

    bool IsLoose() const { return strength <= static_cast<float>(loosePoint); }
    engine::Joint& AddJoint();
    void CheckJoint();
    void Loosen();
    void BreakOff();
    void RefreshBodyColliders(bool active);
    engine::Routine SwitchOffLater();

    engine::Ref<engine::Joint> joint;
    engine::Ref<engine::RigidBody> rigid;
    ZELK_Joint jointProperties;
    bool initializedPart = false;                              // jointProperties are captured
    std::vector<engine::Ref<engine::Collider>> bodyColliders;  // the copies
    engine::Ref<engine::SceneObject> bodyColliderContainer;
    int detachGeneration = 0;  // counts how often it broke off
};
