#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "engine/math/Vector.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
class Collider;
class RigidBody;
}

// Leans and sways the visible body on its suspension, without touching the physics. At the start its targets move below a child
// "TiltRoot", and their colliders to holders beside it that stay put.
class ZELK_BodyTilt : public ZELK_Component {
public:
    static constexpr int kExecutionOrder = 10;

    std::vector<engine::Ref<engine::SceneObject>> tiltTargets;  // the parts that lean
    float maxTiltAngle = 7;                                     // degrees of roll; half of it for pitch
    float forwardTiltMultiplier = 5;                            // of the pitch that the pitch rate causes
    float sidewaysTiltMultiplier = 5;                           // of the roll that the yaw rate causes
    float tiltSmoothSpeed = 5;                                  // 1/s; 0: the lean follows at once

    bool enableBodySway = false;           // a spring shifts and turns the body against the vehicle's acceleration
    float maxLateralSway = 0.04f;          // m
    float maxSwayYaw = 1.5f;               // degrees
    float bodySwayPivotOffset = 0;         // m ahead of the middle between the axles
    float bodySwaySpringFrequency = 1.9f;  // Hz, 0.5..4
    float bodySwayDampingRatio = 0.4f;     // 0.1..1

    engine::SceneObject& _tiltRoot();  // made when first asked for

    // A collider of the same shape, place and settings on a new child of the parent. Null: a kind that cannot be copied.
    static engine::Collider* CopyCollider(const engine::Collider& source, engine::SceneObject& parent);

    // Why a target cannot lean, as the end of a sentence; none: it can.
    static std::optional<std::string_view> TiltSkipReason(const engine::SceneObject* target, const engine::SceneObject& bodyTilt,
                                                          const engine::SceneObject* vehicleRoot);

    void Reload() override;
    void OnStart() override;
    void OnPhysicsStep() override;
    void OnFrame() override;

private:
    std::vector<engine::SceneObject*> ValidTargets(const engine::SceneObject& vehicle) const;
    void TransferColliders(engine::SceneObject& target, const engine::RigidBody* vehicleBody);
    void SetLayers();

    void Lean(const engine::RigidBody& body, engine::Vector3 forward);
    float PoseSway();  // returns its yaw, degrees
    bool Sways() const { return enableBodySway && !_hasUnmovedBodyCollider; }
    void AdvanceSpring(engine::Vector2 target, float dt);
    void CacheSwayPivot(ZELK_CarController& car);
    void ResetSway();

    engine::Ref<engine::SceneObject> _tiltRootInstance;
    engine::Vector3 _currentTiltEuler;     // degrees; x: pitch, z: roll
    bool _hasUnmovedBodyCollider = false;  // it would sway with its part, so there is no sway

    bool _hasSwaySample = false;                                        // the next two are those of the last physics step
    engine::Vector3 _previousLinearVelocity, _previousAngularVelocity;  // m/s, rad/s
    engine::Vector2 _previousSway, _sway, _swayVelocity;                // x: sideways, y: yaw; 1 is the largest sway
    engine::Vector3 _bodySwayPivot, _bodySwayForward;                   // in the module's frame
};
