// The driver's life cycle, torso and head.

#include "effects/rig/ZELK_SeatedDriver.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/core/Time.h"
#include "engine/math/Noise.h"
#include "engine/math/Rotation.h"
#include "engine/math/Smoothing.h"
#include "engine/physics/Collision.h"
#include "engine/physics/Gravity.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Visual.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using namespace engine;

namespace {

constexpr float kLongestStep = 2, kWidestStep = 60;       // m, degrees; more between two physics steps is a teleport
constexpr float kLeastBrake = 0.05f, kLeastSpeed = 0.5f;  // of the pedal, m/s: for a lean under braking
constexpr float kCornerLeanReferenceG = 0.6f;
constexpr float kYawResponseReference = 3;                                    // rad/s2
constexpr float kBodyLeanSmoothTime = 0.15f, kYawResponseSmoothTime = 0.09f;  // s
constexpr float kVibrationSmoothTime = 0.15f;                                 // s
constexpr float kRoadVibrationThresholdG = 0.05f, kRoadVibrationFullG = 1.5f;
constexpr float kRoadVibrationAttackTime = 0.04f, kRoadVibrationReleaseTime = 0.2f;  // s
constexpr float kImpactVibrationReferenceVelocity = 5;                               // m/s
constexpr float kImpactVibrationDuration = 0.45f;                                    // s
constexpr float kImpactSwaySmoothTime = 0.1f, kImpactSwayDecayTime = 0.15f;          // s
constexpr float kNegligible = 1e-4f;

// The turn is about a world axis and comes on top of the bone's present rotation, so successive
// effects add up within a frame.
void Turn(const Ref<SceneObject>& bone, Vector3 axis, float degrees) {
    if (bone) bone->SetRotation(TurnAbout(axis, degrees) * bone->Rotation());
}

// The divisor is at least 1, so shorter vectors stay as they are and a zero vector is no division
// by zero.
Vector2 AtMostUnit(Vector2 v) { return v / std::max(glm::length(v), 1.0f); }

// An axis in the plane of the seat, from its parts to the right and forward
Vector3 Level(const SceneObject& seat, Vector2 axis) { return seat.DirectionToWorld({axis.x, 0, axis.y}); }

// Two rows of the noise give two independent parts. The length of the axis varies as well, and the
// caller uses it as the strength of the shake.
Vector3 VibrationAxis(const SceneObject& seat, float phase) {
    return Level(seat, AtMostUnit(2.0f * Vector2(Noise(phase, 11.7f), Noise(phase, 37.1f)) - 1.0f));
}

}

void ZELK_SeatedDriver::OnCreate() { GripPoses(); }  // while the grips still hang on the wheel that they were made for

void ZELK_SeatedDriver::OnEnable() {
    // These rotations are the rest pose to which each late frame and OnDisable return, so they
    // have to be read before anything is posed.
    const Node bones[]{upperChest, neck, head, leftUpperArm, leftForearm, leftHand, rightUpperArm, rightForearm, rightHand};
    std::ranges::transform(bones, posedBones.begin(), [](const Node& bone) {
        return PosedBone{bone, bone ? bone->LocalRotation() : Quaternion()};
    });
    for (auto* fingers : {&leftFingers, &rightFingers}) std::ranges::for_each(*fingers, &FingerPose::Capture);
    shifter = {.leverRest = shifterPivot ? shifterPivot->LocalRotation() : Quaternion()};
    regripWheel = nullptr;

    // Without a torso bone no car is sought; IsSimulated is then false and both event handlers
    // return at once.
    motionCar = upperChest || neck || head ? SeatFrame().FindAbove<ZELK_CarController>() : nullptr;
    motionBody = motionCar ? motionCar->Rigid() : nullptr;
    motion = {};
    motion.vibrationPhase = glm::dot(SeatFrame().Position(), Vector3(0.17f, 0, 0.31f));  // so that no two drivers shake in step

    ZELK_Events::OnZELKCollisionEnter.Add(*this, &ZELK_SeatedDriver::OnVehicleCollisionEnter);
    ZELK_Events::OnZELKImpact.Add(*this, &ZELK_SeatedDriver::OnVehicleImpact);
}

// Undoes what was done to the figure: materials and visibility, bones, fingers and lever go back
// to the state that was remembered.
void ZELK_SeatedDriver::OnDisable() {
    ZELK_Events::OnZELKCollisionEnter.Remove(*this, &ZELK_SeatedDriver::OnVehicleCollisionEnter);
    ZELK_Events::OnZELKImpact.Remove(*this, &ZELK_SeatedDriver::OnVehicleImpact);
    RestoreFpsHead();
    RestorePose();
    ApplyFingers(leftFingers, 0);
    ApplyFingers(rightFingers, 0);
    SetLever(shifter.leverRest);
}

void ZELK_SeatedDriver::OnPhysicsStep() {
    Spring& bumps = motion.roadVibration;
    // Zeroed before sampling, so that each early return below lets the leans and bumps fade
    // instead of holding their last target.
    motion.brakeLean.target = motion.cornerLean.target = motion.yawResponse.target = bumps.target = 0;
    SampleMotion();
    bumps.Advance(bumps.target > bumps.value ? kRoadVibrationAttackTime : kRoadVibrationReleaseTime, Time::Delta());
}

void ZELK_SeatedDriver::OnLateFrame() {
    const SceneObject& seat = SeatFrame();
    const float dt = Time::Delta();
    // Comes first because every Turn builds on the present rotation; without it the leans would
    // pile up from frame to frame. The hands come last, as the torso has then reached its place.
    RestorePose();
    UpdateShifter(dt);
    LookBack(seat, dt);
    Lean(seat, dt);
    ApplyRoadVibration(seat, dt);
    ApplyImpactSway(seat, dt);
    PoseHands(dt);
}

void ZELK_SeatedDriver::RestorePose() const {
    for (const PosedBone& posed : posedBones)
        if (posed.bone) posed.bone->SetLocalRotation(posed.rest);
}

// What the seat feels

void ZELK_SeatedDriver::Spring::Advance(float smoothTime, float dt) { value = Follow(value, target, velocity, smoothTime, dt); }

bool ZELK_SeatedDriver::IsSimulated() const { return motionCar && motionBody && !motionBody->kinematic; }

void ZELK_SeatedDriver::SampleMotion() {
    // Forgetting the sample keeps a later one from being compared across the time in which the
    // body was not simulated.
    if (!IsSimulated()) return motion.previous.reset();
    const RigidBody& body = *motionBody;
    const MotionSample now{body.Position(), body.VelocityAt(SeatFrame().Position()), body.AngularVelocity(), body.Rotation()};
    const std::optional<MotionSample> before = std::exchange(motion.previous, now);
    // Measured from where the old velocity would have led, so speed alone is no teleport: at 50
    // m/s and a step of 0.02 s the expected metre doesn't count. The new sample is stored in
    // either case, and the step after a teleport compares normally again.
    if (before && glm::distance(now.bodyPosition, before->bodyPosition + Time::Delta() * before->seatVelocity) <= kLongestStep)
        AimLean(*before, now);
}

void ZELK_SeatedDriver::AimLean(const MotionSample& before, const MotionSample& now) {
    const SceneObject& seat = SeatFrame();
    const float dt = Time::Delta();
    // Acceleration in the seat's axes, in units of g: a change of 0.196 m/s within 0.02 s is 9.8
    // m/s2, about 1.
    const Vector3 g = seat.DirectionToLocal(now.seatVelocity - before.seatVelocity) / (dt * kStandardGravity);

    if (motionCar->IsGrounded()) motion.roadVibration.target = Fraction(kRoadVibrationThresholdG, kRoadVibrationFullG, std::abs(g.y));
    // 0.3 g to the right is half the reference and gives half the angle, 3.5 of 7 degrees.
    motion.cornerLean.target = cornerLeanAngle * Clamp(g.x / kCornerLeanReferenceG, -1, 1);
    // Needs the pedal and forward motion, so slowing down by a collision or in reverse causes no
    // such lean. The earlier velocity is asked, and the step that brings the car to a stop still
    // counts.
    if (motionCar->brakeInput_P > kLeastBrake && glm::dot(before.seatVelocity, seat.Forward()) > kLeastSpeed)
        motion.brakeLean.target = brakeLeanAngle * Clamp01(-g.z);
    if (yawResponseAngle > 0 && AngleBetween(before.bodyRotation, now.bodyRotation) <= kWidestStep) {
        const float yawAcceleration = glm::dot(now.angularVelocity - before.angularVelocity, seat.Up()) / dt;
        // 1.5 rad/s2 is half the reference, so an angle of 5 degrees gives -2.5: the torso lags
        // behind the turn.
        motion.yawResponse.target = -yawResponseAngle * Clamp(yawAcceleration / kYawResponseReference, -1, 1);
    }
}

// The blow that follows tells only its strength; this is its direction.
void ZELK_SeatedDriver::OnVehicleCollisionEnter(ZELK_CarController& car, const Collision& collision) {
    if (motionCar != &car) return;
    // Finds the contact whose normal lies most along the impulse. Its sign then orients the
    // impulse: with a normal of (0, 0, 1), an impulse of (0, 0, -400) is stored as (0, 0, 400).
    float strongest = 0;
    for (const Contact& contact : collision.contacts)
        if (const float along = glm::dot(collision.impulse, contact.normal); std::abs(along) > std::abs(strongest)) strongest = along;
    motion.pendingCollisionFrame = std::abs(strongest) > kNegligible ? Time::FrameCount() : -1;
    motion.pendingCollisionImpulse = strongest < 0 ? -collision.impulse : collision.impulse;
}

void ZELK_SeatedDriver::OnVehicleImpact(ZELK_CarController& car, float impulse) {
    if (motionCar != &car || !IsSimulated() || !Finite(impulse)) return;
    // Impulse by mass is a change of speed: 3000 N s on 1500 kg are 2 m/s, 0.4 of the reference. A
    // negative impulse gives 0.
    const float strength = Clamp01(impulse / std::max(motionBody->mass, 1.0f) / kImpactVibrationReferenceVelocity);
    // A weaker blow does not cut short the shaking of a stronger one.
    motion.impactVibration = std::max(motion.impactVibration, strength);

    // The exchange uses up the stored direction, whether it fits or not. It counts only for a blow
    // of the same frame and the same size; any other blow shakes the driver without a sway.
    const bool pending = std::exchange(motion.pendingCollisionFrame, -1) == Time::FrameCount();
    if (!pending || !NearlyEqual(impulse, glm::length(motion.pendingCollisionImpulse))) return;
    const Vector3 direction = NormalizedOrZero(SeatFrame().DirectionToLocal(motion.pendingCollisionImpulse));
    // The axis lies level and at right angles to the blow: a push to the right, (1, 0, 0), gives a
    // turn about the seat's forward axis. The upright part is dropped, so a blow from straight
    // below gives no sway.
    motion.impactSwayTarget = Vector2(-direction.z, direction.x) * strength;
}

// The torso

void ZELK_SeatedDriver::LookBack(const SceneObject& seat, float dt) {
    motion.reverseWeight = StepTo(motion.reverseWeight, gearbox && gearbox->IsInReverseGear() ? 1 : 0, dt / reverseLookTime);
    const float angle = reverseLookAngle * SmoothStep(motion.reverseWeight);
    if (angle == 0) return;
    // The shares add up to 1. Of 110 degrees the chest takes 13.2, the neck 30.8 and the head 66;
    // the share of a bone that is not assigned is lost.
    Turn(upperChest, seat.Up(), 0.12f * angle);
    Turn(neck, seat.Up(), 0.28f * angle);
    Turn(head, seat.Up(), 0.6f * angle);
}

void ZELK_SeatedDriver::Lean(const SceneObject& seat, float dt) {
    motion.brakeLean.Advance(kBodyLeanSmoothTime, dt);
    motion.cornerLean.Advance(kBodyLeanSmoothTime, dt);
    motion.yawResponse.Advance(kYawResponseSmoothTime, dt);
    // One rotation vector joins the three leans: pitch about the seat's right, yaw about its up,
    // roll about its forward axis. Its length is the angle, so 3 and 4 degrees make one turn of 5.
    // A length near zero has no usable axis and is skipped.
    const Vector3 lean(motion.brakeLean.value, motion.yawResponse.value, motion.cornerLean.value);
    if (glm::dot(lean, lean) > 1e-6f) Turn(upperChest, seat.DirectionToWorld(lean), glm::length(lean));
}

void ZELK_SeatedDriver::ApplyRoadVibration(const SceneObject& seat, float dt) {
    Spring& weight = motion.vibrationWeight;
    // Keeps at least 1 km/h between the two speeds, so that the range has a width even if they are
    // set equal.
    const float fullSpeed = std::max(vibrationFullSpeed, vibrationStartSpeed + 1);
    const bool rolling = IsSimulated() && motionCar->IsGrounded();
    weight.target = rolling ? SmoothStep(Fraction(vibrationStartSpeed, fullSpeed, motionCar->absoluteSpeed())) : 0;
    weight.Advance(kVibrationSmoothTime, dt);
    // The phase is summed up rather than computed from the time, so it does not jump when its rate
    // changes, from 2 per second at rest to 3 at full weight.
    motion.vibrationPhase += (Clamp01(weight.value) + 2) * dt;
    motion.impactVibration = StepTo(motion.impactVibration, 0, dt / kImpactVibrationDuration);

    // Bumps are scaled by the speed's weight, while a blow shakes a standing car too. The stronger
    // of the two is added: weight 1, bumps 0.5 and a blow of 0.8 give 1.8.
    const float amount = weight.value + std::max(weight.value * Clamp01(roadVibrationBoost * motion.roadVibration.value),
                                                 Clamp01(collisionVibrationBoost * motion.impactVibration));
    if (amount < kNegligible) return;
    const Vector3 chestAxis = VibrationAxis(seat, motion.vibrationPhase);
    const Vector3 headAxis = VibrationAxis(seat, 1.7f * motion.vibrationPhase - 0.12f);  // lighter, so quicker
    Turn(upperChest, chestAxis, amount * bodyVibrationAngle * glm::length(chestAxis));
    TurnNeckAndHead(headAxis, amount * headVibrationAngle * glm::length(headAxis));
}

void ZELK_SeatedDriver::ApplyImpactSway(const SceneObject& seat, float dt) {
    Vector2& sway = motion.impactSway;
    // The sway chases a target that itself dies away, so the body swings out and comes back
    // without a second event. The limit also catches an overshoot.
    sway = AtMostUnit(Follow(sway, motion.impactSwayTarget, motion.impactSwayVelocity, kImpactSwaySmoothTime, dt));
    // The exponential makes the decay independent of the frame rate: after 0.15 s about 37 % is
    // left, however many frames that took.
    motion.impactSwayTarget *= std::exp(-dt / kImpactSwayDecayTime);

    const float amount = glm::length(sway);
    if (amount < kNegligible) return;
    Turn(upperChest, Level(seat, sway), amount * bodyImpactSwayAngle);
    TurnNeckAndHead(Level(seat, sway), amount * headImpactSwayAngle);
}

void ZELK_SeatedDriver::TurnNeckAndHead(Vector3 axis, float degrees) const {
    // Together they make up the whole angle: 10 degrees are split into 3.5 and 6.5. If one bone is
    // missing, the other takes all 10.
    Turn(neck, axis, head ? 0.35f * degrees : degrees);
    Turn(head, axis, neck ? 0.65f * degrees : degrees);
}

// The view from within the head

void ZELK_SeatedDriver::HideFpsHead() {
    // Records just those that were visible until now, so restoring does not show one that
    // something else had hidden, and a second call adds nothing.
    for (const Ref<Visual>& visual : fpsHeadRenderers)
        if (visual && !std::exchange(visual->hidden, true)) fpsHiddenRenderers.push_back(visual);

    // A swap that is still in force ends the call here; otherwise the invisible material would be
    // saved as an original.
    if (!fpsFaceRenderer || !fpsInvisibleMaterial || fpsSwappedRenderer) return;
    std::vector<std::shared_ptr<Material>>& materials = fpsFaceRenderer->materials;
    fpsOriginalMaterials = materials;
    for (const int slot : fpsFaceMaterialSlots)
        if (slot >= 0 && slot < std::ssize(materials)) materials[slot] = fpsInvisibleMaterial;
    // Noted only if a slot really changed, so that without a valid slot there is nothing to put
    // back.
    if (materials != fpsOriginalMaterials) fpsSwappedRenderer = fpsFaceRenderer;
}

// May be called twice or without a preceding HideFpsHead: the records are then empty and nothing
// changes.
void ZELK_SeatedDriver::RestoreFpsHead() {
    if (fpsSwappedRenderer) fpsSwappedRenderer->materials = fpsOriginalMaterials;
    fpsSwappedRenderer = nullptr;
    fpsOriginalMaterials.clear();
    for (const Ref<Visual>& visual : fpsHiddenRenderers)
        if (visual) visual->hidden = false;
    fpsHiddenRenderers.clear();
}
