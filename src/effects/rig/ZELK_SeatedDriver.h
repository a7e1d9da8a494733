#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "effects/rig/ZELK_Regrip.h"
#include "engine/core/Component.h"
#include "engine/math/Vector.h"

namespace engine {
class Material;
class RigidBody;
class Visual;
struct Collision;
}

class ZELK_CarController;
class ZELK_Gearbox;
class ZELK_Visual_Dashboard;

// Poses a figure in the driver's seat, anew from its rest pose in each frame: it looks back in reverse, leans, shakes and sways with
// the ride, steers hand over hand and shifts. Whatever is not assigned is left out.
class ZELK_SeatedDriver : public engine::Component {
public:
    static constexpr int kExecutionOrder = 110;  // after all that moves the body, before the picture of the driver is taken

    using Node = engine::Ref<engine::SceneObject>;

    struct FingerPose {
        Node bone;
        engine::Quaternion openRotation;    // local
        engine::Quaternion closedRotation;  // as modelled; taken when the driver is enabled

        void Capture();
        void Apply(float open) const;  // 0..1
    };

    Node seatMount;  // its axes are those of the seat; none: this object's
    engine::Ref<ZELK_Visual_Dashboard> dashboard;
    engine::Ref<ZELK_Gearbox> gearbox;
    Node shifterPivot;                   // tilts with the gear
    Node leftWheelGrip, rightWheelGrip;  // poses of the wrists, below the steering wheel
    Node shiftGrip;                      // of the right one, below the pivot
    Node wheelGripSource;                // the wheel for which the grips were made
    Node leftUpperArm, leftForearm, leftHand;
    Node rightUpperArm, rightForearm, rightHand;
    Node upperChest, neck, head;

    float reverseLookAngle = 110;   // degrees of chest, neck and head together; positive: over the right shoulder
    float reverseLookTime = 0.32f;  // s
    float brakeLeanAngle = 12;      // degrees at 1 g
    float cornerLeanAngle = 7;      // degrees at 0.6 g
    float yawResponseAngle = 5;     // degrees at most, against the yaw acceleration

    float vibrationStartSpeed = 50, vibrationFullSpeed = 120;     // km/h
    float bodyVibrationAngle = 1.75f, headVibrationAngle = 2.5f;  // degrees at most on a smooth road
    float roadVibrationBoost = 1, collisionVibrationBoost = 1;    // at 1, a bump of 1.5 g or a blow of 5 m/s doubles them
    float bodyImpactSwayAngle = 26, headImpactSwayAngle = 24;     // degrees at most, against a blow

    // What the view from the driver's eyes leaves out
    std::vector<engine::Ref<engine::Visual>> fpsHeadRenderers;  // hold nothing but head
    engine::Ref<engine::Visual> fpsFaceRenderer;                // holds more; of it, ...
    std::vector<int> fpsFaceMaterialSlots;                      // ... these slots get ...
    std::shared_ptr<engine::Material> fpsInvisibleMaterial;     // ... this material

    float gripSweep = 58;                                           // degrees that the hands follow a wheel that is not continuous
    float regripClearance = 0.058f;                                 // m that an open hand keeps from the rim
    float reachTime = 0.22f, gateTime = 0.16f, returnTime = 0.28f;  // s: to the knob, through the gate, back to the wheel
    float gateAngle = 12;                                           // degrees that the lever tilts from neutral
    std::vector<FingerPose> leftFingers, rightFingers;

    void HideFpsHead();
    void RestoreFpsHead();
    void ApplyWheelGrips();                                // puts both hands on their grips, once, wherever the wheel stands
    std::array<engine::SceneObject*, 6> ArmBones() const;  // left, then right, each from the shoulder; null: not assigned

    void OnCreate() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnPhysicsStep() override;
    void OnLateFrame() override;

private:
    struct Pose {
        engine::Vector3 position;
        engine::Quaternion rotation;
    };

    // Remembers where a grip sits on its wheel, so that it can be found on another one.
    struct WheelGripPose {
        Node sourceGrip, sourceWheel;
        Pose localPose;
        bool hasWheelPose = false;

        std::optional<Pose> TryGet(engine::SceneObject* grip, engine::SceneObject* wheel, engine::SceneObject* authoredWheel);
    };

    struct Arm {
        engine::SceneObject *upper, *fore, *hand;
    };

    struct WheelSweep {
        engine::SceneObject* wheel = nullptr;
        engine::Vector3 axis = engine::kUp;  // in the world; of a continuous wheel it points to the driver
        float angle = 0;                     // degrees about it
        bool continuous = false;
    };

    struct Spring {
        float target = 0, value = 0, velocity = 0;

        void Advance(float smoothTime, float dt);
    };

    struct MotionSample {
        engine::Vector3 bodyPosition, seatVelocity, angularVelocity;  // m, m/s, rad/s
        engine::Quaternion bodyRotation;
    };

    // All that the ride does to the torso
    struct Motion {
        std::optional<MotionSample> previous;
        Spring brakeLean, cornerLean, yawResponse;  // degrees
        Spring vibrationWeight, roadVibration;      // 0..1, by speed and by bumps
        float impactVibration = 0;                  // 0..1
        float vibrationPhase = 0;
        float reverseWeight = 0;  // 0..1

        engine::Vector3 pendingCollisionImpulse;  // N s, along the contact's normal
        std::int64_t pendingCollisionFrame = -1;
        engine::Vector2 impactSwayTarget, impactSway, impactSwayVelocity;  // about the seat's right and forward; at most 1 long
    };

    enum class ShiftPhase { Idle, Reach, Gate, Return };

    struct Shifter {
        engine::Quaternion leverRest, gateStart;
        ShiftPhase phase = ShiftPhase::Idle;
        std::optional<int> leverGear;  // a forward gear from 0, or one of the lever's other places
        float shiftWeight = 0;         // 0: the right hand is on the wheel .. 1: on the knob
        float gateProgress = 0;        // 0..1
    };

    struct PosedBone {
        Node bone;
        engine::Quaternion rest;  // local
    };

    // Torso
    engine::SceneObject& SeatFrame() const { return seatMount ? *seatMount : Host(); }
    bool IsSimulated() const;
    void RestorePose() const;
    void SampleMotion();
    void AimLean(const MotionSample& before, const MotionSample& now);
    void LookBack(const engine::SceneObject& seat, float dt);
    void Lean(const engine::SceneObject& seat, float dt);
    void ApplyRoadVibration(const engine::SceneObject& seat, float dt);
    void ApplyImpactSway(const engine::SceneObject& seat, float dt);
    void TurnNeckAndHead(engine::Vector3 axis, float degrees) const;
    void OnVehicleCollisionEnter(ZELK_CarController& car, const engine::Collision& collision);
    void OnVehicleImpact(ZELK_CarController& car, float impulse);

    // Hands and lever
    Arm LeftArm() const { return {leftUpperArm.get(), leftForearm.get(), leftHand.get()}; }
    Arm RightArm() const { return {rightUpperArm.get(), rightForearm.get(), rightHand.get()}; }
    std::array<std::optional<Pose>, 2> GripPoses();  // left, right
    void PoseHands(float dt);
    WheelSweep GetWheelSweep() const;
    float FollowGrip(const Arm& arm, Pose goal, const WheelSweep& sweep, ZELK_Regrip::Grip grip, float handOff) const;
    static void SolveArm(const Arm& arm, const Pose& goal);
    static void ApplyFingers(const std::vector<FingerPose>& fingers, float open);
    void UpdateShifter(float dt);
    int ReadGear() const;
    engine::Quaternion GateRotation(int gear) const;
    void SetLever(engine::Quaternion rotation) const;

    std::array<PosedBone, 9> posedBones;
    WheelGripPose leftGripPose, rightGripPose;
    engine::Ref<ZELK_CarController> motionCar;
    engine::Ref<engine::RigidBody> motionBody;
    Motion motion;
    Shifter shifter;
    Node regripWheel;  // the one that the next belongs to
    ZELK_Regrip regrip;

    std::vector<engine::Ref<engine::Visual>> fpsHiddenRenderers;
    engine::Ref<engine::Visual> fpsSwappedRenderer;
    std::vector<std::shared_ptr<engine::Material>> fpsOriginalMaterials;  // of that one
};
