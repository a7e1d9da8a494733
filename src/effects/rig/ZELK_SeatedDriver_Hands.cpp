// The driver's arms, on the steering wheel and on the gear lever.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "effects/rig/ZELK_SeatedDriver.h"
#include "effects/rig/ZELK_Visual_Dashboard.h"
#include "engine/math/Rotation.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using namespace engine;

namespace {

constexpr int kReverse = -1, kNeutral = -2, kPark = -3, kDrive = -4;  // places of the lever besides the gears of a manual gearbox

constexpr float kLeastSweep = 0.01f;                      // degrees
constexpr float kShortestBone = 0.001f;                   // m
constexpr float kReachMargin = 0.003f;                    // m that a grip stays within the length of the arm
constexpr float kBendMargin = 1e-4f;                      // m that an arm stays short of straight, and of folded
constexpr Vector3 kHandOffBow{0, 0.35f * 0.06f, -0.06f};  // m in the seat's frame, half-way between wheel and knob
constexpr float kHandOffOpening = 0.7f;                   // of the fingers there

// The arc itself if it is within reach, else the farthest toward it that is, by bisection. Where not even 0 is, nothing helps.
float ReachableArc(float arc, auto withinReach) {
    constexpr int kSteps = 8;
    if (withinReach(arc) || !withinReach(0)) return arc;
    float reachable = 0;
    for (int step = 0; step < kSteps; ++step) {
        const float middle = (reachable + arc) / 2;
        (withinReach(middle) ? reachable : arc) = middle;
    }
    return reachable;
}

// Where the elbow points, square to the new line of the arm: as it does now, else down, else to the right.
Vector3 Pole(const SceneObject& upper, Vector3 toElbow, Vector3 toWrist, Vector3 line) {
    const auto squareToLine = [line](Vector3 direction) { return NormalizedOrZero(ProjectOntoPlane(direction, line)); };
    if (const Vector3 pole = squareToLine(ProjectOntoPlane(toElbow, toWrist)); pole != Vector3()) return pole;
    if (const Vector3 pole = squareToLine(-upper.Up()); pole != Vector3()) return pole;
    return squareToLine(upper.Right());
}

void Aim(SceneObject& bone, const SceneObject& end, Vector3 target) {
    bone.SetRotation(TurnFromTo(end.Position() - bone.Position(), target - bone.Position()) * bone.Rotation());
}

}

std::array<SceneObject*, 6> ZELK_SeatedDriver::ArmBones() const {
    const Arm left = LeftArm(), right = RightArm();
    return {left.upper, left.fore, left.hand, right.upper, right.fore, right.hand};
}

void ZELK_SeatedDriver::PoseHands(float dt) {
    const WheelSweep sweep = GetWheelSweep();
    if (regripWheel != sweep.wheel) regrip = ZELK_Regrip(sweep.angle);
    regripWheel = sweep.continuous ? sweep.wheel : nullptr;

    ZELK_Regrip::Grip left{.arc = Clamp(sweep.angle, -gripSweep, gripSweep)}, right = left;
    if (sweep.continuous) {
        regrip.Update(sweep.angle, std::abs(dashboard->steeringWheelVelocity), shifter.shiftWeight > 0, dt);
        left = regrip.Of(ZELK_Regrip::Hand::Left);
        right = regrip.Of(ZELK_Regrip::Hand::Right);
        left.release *= 1 - SmoothStep(4 * shifter.shiftWeight);  // one hand must hold the wheel
    }

    const auto [leftPose, rightPose] = GripPoses();
    ApplyFingers(leftFingers, leftPose ? FollowGrip(LeftArm(), *leftPose, sweep, left, 0) : 0);
    ApplyFingers(rightFingers, rightPose ? FollowGrip(RightArm(), *rightPose, sweep, right, shifter.shiftWeight) : 0);
}

void ZELK_SeatedDriver::ApplyWheelGrips() {
    const auto [leftPose, rightPose] = GripPoses();
    if (leftPose) FollowGrip(LeftArm(), *leftPose, {}, {}, 0);
    if (rightPose) FollowGrip(RightArm(), *rightPose, {}, {}, 0);
}

// The steering wheel

ZELK_SeatedDriver::WheelSweep ZELK_SeatedDriver::GetWheelSweep() const {
    if (!dashboard || !dashboard->steeringWheel) return {};
    SceneObject* const wheel = dashboard->steeringWheel.get();
    const Vector3 axis = dashboard->SteeringWheelWorldAxis();
    if (!dashboard->ActiveAndEnabled() || !dashboard->continuousSteeringWheel)
        return {wheel, -axis, -dashboard->GetSteeringWheelWrappedAngle()};

    const float toDriver = glm::dot(axis, SeatFrame().Forward()) > 0 ? -1 : 1;
    return {wheel, toDriver * axis, toDriver * dashboard->steeringWheelAngle, true};
}

std::array<std::optional<ZELK_SeatedDriver::Pose>, 2> ZELK_SeatedDriver::GripPoses() {
    SceneObject* const wheel = dashboard ? dashboard->steeringWheel.get() : nullptr;
    return {leftGripPose.TryGet(leftWheelGrip.get(), wheel, wheelGripSource.get()),
            rightGripPose.TryGet(rightWheelGrip.get(), wheel, wheelGripSource.get())};
}

std::optional<ZELK_SeatedDriver::Pose> ZELK_SeatedDriver::WheelGripPose::TryGet(SceneObject* grip, SceneObject* wheel,
                                                                                SceneObject* authoredWheel) {
    if (sourceGrip.get() != grip) {  // one that went with its wheel is not another one
        sourceGrip = grip;
        hasWheelPose = false;
    }
    if (grip) {
        const auto holdsGrip = [grip](const SceneObject* object) { return object && grip->Inside(*object); };
        if (holdsGrip(wheel)) sourceWheel = wheel;
        else if (holdsGrip(authoredWheel)) sourceWheel = authoredWheel;
        else if (!holdsGrip(sourceWheel.get())) sourceWheel = grip->Parent();

        hasWheelPose = static_cast<bool>(sourceWheel);
        if (!sourceWheel || sourceWheel == grip->Parent()) localPose = {grip->LocalPosition(), grip->LocalRotation()};
        else localPose = {sourceWheel->PointToLocal(grip->Position()), glm::inverse(sourceWheel->Rotation()) * grip->Rotation()};
        if (!wheel || sourceWheel == wheel) return Pose{grip->Position(), grip->Rotation()};
    }
    if (!wheel || !(grip || (hasWheelPose && !sourceWheel))) return std::nullopt;
    return Pose{wheel->PointToWorld(localPose.position), wheel->Rotation() * localPose.rotation};
}

// Arms and fingers

// The goal begins as the grip, which turns with the wheel. Returns how far the hand is open.
float ZELK_SeatedDriver::FollowGrip(const Arm& arm, Pose goal, const WheelSweep& sweep, ZELK_Regrip::Grip grip, float handOff) const {
    if (!arm.upper || !arm.fore || !arm.hand) return 0;

    if (sweep.wheel && (sweep.continuous || std::abs(sweep.angle) > kLeastSweep)) {
        const Vector3 shoulder = arm.upper->Position(), elbow = arm.fore->Position(), hub = sweep.wheel->Position(),
                      spoke = goal.position - hub;
        const float reach = glm::distance(shoulder, elbow) + glm::distance(elbow, arm.hand->Position()) - kReachMargin;
        const auto slideTo = [&](float arc) { return TurnAbout(sweep.axis, arc - sweep.angle); };
        const auto withinReach = [&](float arc) { return glm::distance(hub + slideTo(arc) * spoke, shoulder) <= reach; };
        const Quaternion slide = slideTo(ReachableArc(grip.arc, withinReach));
        goal = {hub + slide * spoke + sweep.axis * (grip.release * regripClearance), slide * goal.rotation};
    }
    if (handOff > 0 && shiftGrip) {
        const float r = SmoothStep(handOff);
        goal.position = Mix(goal.position, shiftGrip->Position(), r) + SeatFrame().DirectionToWorld(kHandOffBow) * (4 * r * (1 - r));
        goal.rotation = Mix(goal.rotation, shiftGrip->Rotation(), r);
        grip.release = std::max(grip.release * (1 - r), kHandOffOpening * std::sin(std::numbers::pi_v<float> * r));
    }
    SolveArm(arm, goal);
    return grip.release;
}

// Two-bone inverse kinematics, by the law of cosines
void ZELK_SeatedDriver::SolveArm(const Arm& arm, const Pose& goal) {
    const Vector3 shoulder = arm.upper->Position(), elbow = arm.fore->Position(), wrist = arm.hand->Position();
    const float l1 = glm::distance(shoulder, elbow), l2 = glm::distance(elbow, wrist), distance = glm::distance(shoulder, goal.position);
    if (std::min({l1, l2, distance}) < kShortestBone) return;

    const Vector3 line = (goal.position - shoulder) / distance, pole = Pole(*arm.upper, elbow - shoulder, wrist - shoulder, line);
    const float d = Clamp(distance, std::abs(l1 - l2) + kBendMargin, l1 + l2 - kBendMargin);
    const float along = (l1 * l1 - l2 * l2 + d * d) / (2 * d), height = std::sqrt(std::max(0.0f, l1 * l1 - along * along));
    Aim(*arm.upper, *arm.fore, shoulder + line * along + pole * height);
    Aim(*arm.fore, *arm.hand, shoulder + line * d);
    arm.hand->SetRotation(goal.rotation);
}

void ZELK_SeatedDriver::FingerPose::Capture() {
    if (bone) closedRotation = bone->LocalRotation();
}

void ZELK_SeatedDriver::FingerPose::Apply(float open) const {
    if (bone) bone->SetLocalRotation(open > 0 ? Mix(closedRotation, openRotation, open) : closedRotation);
}

void ZELK_SeatedDriver::ApplyFingers(const std::vector<FingerPose>& fingers, float open) {
    for (const FingerPose& finger : fingers) finger.Apply(open);
}

// The gear lever

int ZELK_SeatedDriver::ReadGear() const {
    using Type = ZELK_Gearbox::TransmissionType;
    const ZELK_Gearbox& box = *gearbox;
    const auto forward = [&](int gear) { return box.transmissionType == Type::Manual ? gear : kDrive; };
    if (!box.overrideGear) {
        constexpr int kSelector[]{kDrive, kNeutral, kReverse, kPark};
        if (box.transmissionType == Type::Automatic_DNRP) return kSelector[static_cast<int>(box.automaticGearSelector)];
        if (box.shiftingNow) return box.TargetGear == -1 ? kReverse : forward(box.TargetGear);
    }
    switch (box.currentGearState.gearState) {
        case ZELK_Gearbox::GearState::Park: return kPark;
        case ZELK_Gearbox::GearState::InReverseGear: return kReverse;
        case ZELK_Gearbox::GearState::Neutral: return kNeutral;
        default: return forward(box.currentGear);
    }
}

// The gears stand in an H of three lanes, the first in the left one and forward.
Quaternion ZELK_SeatedDriver::GateRotation(int gear) const {
    const auto tilted = [this](float forward, float left) { return shifter.leverRest * FromEuler(gateAngle * Vector3(forward, 0, left)); };
    switch (gear) {
        case kNeutral: return shifter.leverRest;
        case kDrive: return tilted(-1, 0);
        case kPark: return tilted(1.5f, 0);
        case kReverse: return tilted(-1, -1.45f);
        default: return tilted(gear % 2 ? -1 : 1, static_cast<float>(1 - std::clamp(gear / 2, 0, 2)));
    }
}

void ZELK_SeatedDriver::SetLever(Quaternion rotation) const {
    if (shifterPivot) shifterPivot->SetLocalRotation(rotation);
}

void ZELK_SeatedDriver::UpdateShifter(float dt) {
    Shifter& s = shifter;
    if (!gearbox || !shiftGrip) {
        s.shiftWeight = 0;
        return;
    }
    const int gear = ReadGear();
    if (!s.leverGear) {
        SetLever(GateRotation(gear));
    } else if (gear != *s.leverGear) {
        s.gateStart = shifterPivot ? shifterPivot->LocalRotation() : s.leverRest;
        s.phase = ShiftPhase::Reach;
    }
    s.leverGear = gear;

    switch (s.phase) {
        case ShiftPhase::Reach:
            s.shiftWeight = StepTo(s.shiftWeight, 1, dt / reachTime);
            s.gateProgress = 0;
            if (s.shiftWeight >= 1) s.phase = ShiftPhase::Gate;
            break;
        case ShiftPhase::Gate: {
            s.gateProgress = StepTo(s.gateProgress, 1, dt / gateTime);
            const float t = 2 * SmoothStep(s.gateProgress);  // at 1 it passes through neutral
            SetLever(t < 1 ? Mix(s.gateStart, s.leverRest, t) : Mix(s.leverRest, GateRotation(gear), t - 1));
            if (s.gateProgress >= 1) s.phase = ShiftPhase::Return;
            break;
        }
        case ShiftPhase::Return:
            s.shiftWeight = StepTo(s.shiftWeight, 0, dt / returnTime);
            if (s.shiftWeight <= 0) s.phase = ShiftPhase::Idle;
            break;
        case ShiftPhase::Idle: break;
    }
}
