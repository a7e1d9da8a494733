/*
 * Stands between the drivetrain with its driving aids, the wheel solver and the visible wheel.
 * Callers add torques and set cuts; the physics step of a live wheel turns these into solverDrive
 * and solverBrake and clears them, so each request lasts for one step. Results come back in the
 * published record and the wheel hit, from which the read-outs are taken, rpm and slips being
 * smoothed on the way. Each frame the model is posed from the same record. Suspension values are
 * checked against the last valid ones, which also catches writes made past the setters.
 */
#include "wheels/ZELK_WheelCollider.h"

#include <cmath>
#include <numbers>
#include <string>
#include <utility>

#include "engine/core/Layers.h"
#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_GetBounds.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/settings/ZELK_GroundMaterials.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelConversion.h"
#include "wheels/ZELK_WheelSolverMath.h"

using namespace engine;

namespace {

constexpr float kMinBrakeTorque = 5, kMinMotorTorque = 1;  // N m, less does nothing
constexpr float kFeedbackTorque = 500;                     // N m of a full negative feedback
constexpr float kRolling = 0.5f;                           // km/h above which the wheel itself tells its direction
constexpr float kGearSpeedTolerance = 1.02f;
constexpr float kFixedMassDivider = 25;      // body mass / wheel mass
constexpr float kForwardPeakReadout = 0.4f;  // forward slip at the peak
constexpr float kTurn = 2 * std::numbers::pi_v<float>;

// Whoever sets more, or no number, has made a slip: it is refused, since the solver's numbers would overflow for good.
bool Bearable(float setting) { return std::abs(setting) <= 1e6f; }
bool Bearable(const ZELK_WheelFriction& friction) {
    return Bearable(friction.extremumSlip) && Bearable(friction.extremumValue) && Bearable(friction.asymptoteSlip) &&
           Bearable(friction.asymptoteValue) && Bearable(friction.stiffness);
}

// 15 % of the way per 0.02 s
float Smoothed(float value, float target, float dt) { return Mix(value, target, 1 - std::exp(dt / 0.02f * std::log(0.85f))); }

// A share of a torque, taken off without ever turning it round
float Cut(float torque, float share) { return std::max(0.0f, torque - std::max(0.0f, torque * share)); }

// The friction's stiffness is left out: the conversion sees only the slips and values of the two
// curves.
ZELK_TireSource CurvesOf(const ZELK_WheelSettings& settings) {
    const ZELK_WheelFriction &f = settings.forwardFriction, &s = settings.sidewaysFriction;
    return {f.extremumSlip, f.extremumValue, f.asymptoteSlip, f.asymptoteValue,
            s.extremumSlip, s.extremumValue, s.asymptoteSlip, s.asymptoteValue};
}

}

// Life

void ZELK_WheelCollider::OnCreate() {
    ZELK_Component::OnCreate();
    solverSteerDeg = wheelSettings.steerAngle;
    // Has to come before the spring and damper are copied below, so that the base values are the
    // repaired ones.
    ValidateSuspension();
    if (!wheelModel) {
        Log::Error("Wheel model is not selected for " + Host().name + ". Disabling this wheelcollider.");
        SetEnabled(false);
        return;
    }
    TakeLayer();
    BaseSuspensionSpring = wheelSettings.spring;
    BaseSuspensionDamper = wheelSettings.damper;
    groundMaterials = ZELK_GroundMaterials::Instance();
}

// The static name is shared by all wheels, so a missing layer is reported once and not once per
// wheel; another missing name in the settings is reported again.
void ZELK_WheelCollider::TakeLayer() {
    static std::string missing;  // the name that was complained of
    const std::string& name = ZELKSettings().ZELKWheelColliderLayer;
    if (const int layer = Layers::Find(name); layer >= 0) Host().layer = layer;
    else if (std::exchange(missing, name) != name)
        Log::Warning("ZELK: there is no layer '" + name + "'. Wheels stay on the layers of their objects; name it in the settings.");
}

void ZELK_WheelCollider::OnStart() {
    ZELK_Component::OnStart();
    if (!wheelModel) return;
    // The flag is set as it is read, so a second start does not put a pivot on the pivot.
    if (!std::exchange(modelOnPivot, true)) PutModelOnPivot();
    StartRoutine(CreateSkidSound());
}

// The model turns about its middle, wherever its own origin lies.
void ZELK_WheelCollider::PutModelOnPivot() {
    SceneObject& model = *wheelModel;
    SceneObject& pivot = model.Parent() ? model.Parent()->AddChild("Pivot_" + model.name) : World::Create("Pivot_" + model.name);
    if (const int layer = Layers::Find(ZELKSettings().ZELKLayer); ZELKSettings().setLayers && layer >= 0) pivot.layer = layer;
    if (!IsLive()) model.SetActive(true);  // lost before its start: from now on the pivot hides it
    pivot.SetPosition(ZELK_GetBounds::GetBoundsCenter(model));
    pivot.SetRotation(Host().Rotation());
    model.SetParent(&pivot);
    // From here on the pivot is what gets posed, hidden and measured; the model follows as its
    // child.
    wheelModel = &pivot;
    pivot.SetActive(IsLive());
}

void ZELK_WheelCollider::Reload() {
    wheelRotation = 0;
    motorTorque = brakeTorque = engineBrakeTorqueNm = 0;
    cutTractionESP = cutTractionTCS = cutBrakeABS = 0;
    damageSteerBias = 0;
    bumpForce = oldForce = 0;
    skid = {};
    // A reload does not mend a flat tyre: it goes straight to the end of its deflation, at the
    // reduced radius. -1 in defRadius means that no full radius has been stored.
    if (deflated) {
        deflationT = 1;
        if (defRadius != -1) SetRadius(defRadius * deflatedRadiusMultiplier);
    } else {
        deflationT = 0;
        defRadius = -1;
    }
    SilenceSkid();
}

// The step: from what drivetrain and aids want to what the solver reads

void ZELK_WheelCollider::OnPhysicsStep() {
    // Done before the live check, so the record of a wheel that is switched off is repaired as
    // well.
    if (const Suspension now{wheelSettings.suspensionDistance, wheelSettings.spring, wheelSettings.damper}; now != lastValid)
        RefreshWheelSettings();  // somebody has written to the record itself
    if (!IsLive()) {
        LeaveGround();
        return;
    }
    // Metres per turn times turns per minute, in km/h: 60 / 1000 = 0.06. A radius of 0.33 m at
    // 1000 rpm gives about 124. The sign is that of the rotation, and TakeDriveTorque relies on
    // it, so this comes first.
    wheelRPM2Speed = std::abs(WheelRPM()) > 0.01f ? Radius() * kTurn * WheelRPM() * 0.06f : 0;
    TakeDriveTorque();
    TakeBrakeTorque();
    FindGroundMaterial();
    ScaleFriction();
    DrawSkidmark();
    HeatTyre();
    PlayBump();
    PlaySkid();
    SteerByDamage();
    engineBrakeTorqueNm = 0;
}

void ZELK_WheelCollider::TakeDriveTorque() {
    ZELK_CarController* car = CarController();
    const bool rolling = std::abs(wheelRPM2Speed) > kRolling;
    // A wheel that hardly turns cannot tell its direction, so the car's speed is asked; if that is
    // below the threshold too, the car's chosen direction decides, and without a car it is
    // forward.
    const float speed = !rolling && car ? car->speed : wheelRPM2Speed;
    const float direction = std::abs(speed) > kRolling ? std::copysign(1.0f, speed) : car ? static_cast<float>(car->direction) : 1;
    const bool forward = motorTorque * direction > 0;  // with the motion, where the aids may cut and the top speed counts

    float torque = std::abs(motorTorque);
    // The cut grows with the sideways slip: 400 N m at a slip of 0.3 and a cut of 2 loses 60 % and
    // leaves 160. From a share of 1 on nothing is left.
    if (forward && cutTractionESP != 0) torque = Cut(torque, std::abs(SidewaysSlip()) * cutTractionESP);
    if (forward) torque *= std::max(0.0f, 1 - cutTractionTCS);
    // Torque against the motion passes even at top speed or with the engine off, since the limits
    // hold only for torque that would speed the wheel up.
    if (torque < kMinMotorTorque || !car || (forward && OverTorque(*car))) torque = 0;

    solverDrive = std::copysign(torque, motorTorque);
    // Engine braking is taken off after the cuts, so the aids do not weaken it. It is left out
    // below the rolling threshold, where a torque against so small a speed would turn the wheel
    // backwards.
    if (rolling) solverDrive -= std::copysign(engineBrakeTorqueNm, wheelRPM2Speed);
    motorTorque = cutTractionESP = cutTractionTCS = 0;
}

// Nothing drives a wheel any faster: the engine stands, or the car or its gear is at the top speed.
bool ZELK_WheelCollider::OverTorque(ZELK_CarController& car) const {
    if (!car.engineRunning || car.absoluteSpeed() > car.maximumSpeed) return true;
    const ZELK_Gearbox* gearbox = car.Gearbox();
    // Without a gearbox, or with no gear input, there is no limit from the gear; the car's top
    // speed has been checked above.
    if (!gearbox || gearbox->gearInput <= 0) return false;
    const float ratio = std::abs(gearbox->CurrentGearRatio()), last = gearbox->LastForwardGearRatio();
    // The last gear reaches the car's top speed and shorter gears proportionally less: with a last
    // ratio of 0.8, a current one of 3.2 and 240 km/h, this gear ends at 60, and with the
    // tolerance torque stops above 61.2.
    return ratio > 0 && last > 0 && std::abs(wheelRPM2Speed) > last * (car.maximumSpeed / ratio) * kGearSpeedTolerance;
}

void ZELK_WheelCollider::TakeBrakeTorque() {
    // 1000 N m with a cut of 0.4 leaves 600. A negative sum counts as no brake, so it can never
    // drive the wheel.
    const float torque = Cut(std::max(0.0f, brakeTorque), cutBrakeABS);
    solverBrake = torque < kMinBrakeTorque ? 0 : torque;
    brakeTorque = cutBrakeABS = 0;
}

// Torques from several callers add up until the next step takes them; a wheel that is not live
// ignores them.
void ZELK_WheelCollider::AddMotorTorque(float torque) {
    if (IsLive()) motorTorque += torque;
}

void ZELK_WheelCollider::AddBrakeTorque(float torque) {
    if (IsLive()) brakeTorque += torque;
}

void ZELK_WheelCollider::AddHandbrakeTorque(float torque) { AddBrakeTorque(torque); }

void ZELK_WheelCollider::AddEngineBrakeTorque(float torque) {
    if (IsLive() && torque > 0) engineBrakeTorqueNm += torque;
}

// An intensity of 0.5 asks for 250 N m. It goes in as engine braking and so acts only on a rolling
// wheel.
void ZELK_WheelCollider::AddNegativeFeedback(float intensity) { AddEngineBrakeTorque(Clamp01(intensity) * kFeedbackTorque); }

// Unlike the torques, cuts do not add up: the last one set before the step counts.
void ZELK_WheelCollider::CutTractionESP(float cut) {
    if (IsLive()) cutTractionESP = cut;
}

void ZELK_WheelCollider::CutTractionTCS(float cut) {
    if (IsLive()) cutTractionTCS = cut;
}

void ZELK_WheelCollider::CutBrakeABS(float cut) {
    if (IsLive()) cutBrakeABS = cut;
}

// Both wheels of an axle point at right angles to lines through the middle of the turn, so the inner one turns further.
void ZELK_WheelCollider::ApplySteering(float steeringAngle) {
    if (!IsLive()) return;
    // Starts afresh from the damage bias, so repeated calls do not pile up and a wheel steered
    // straight still keeps its bias.
    solverSteerDeg = damageSteerBias;
    if (steeringAngle == 0) return;
    // For a wheelbase of 2.6 m, a track of 1.5 m and 20 degrees the radius is 7.14 m; the inner
    // wheel then gets 22.1 degrees and the outer one 18.2. Zero has returned above, as its radius
    // would be infinite.
    const float turnRadius = wheelbase / std::tan(glm::radians(std::abs(steeringAngle)));
    // Negative angles steer left and the left side is negative, so equal signs mark the wheel
    // nearer the middle of the turn.
    const bool inner = (steeringAngle < 0) == (Side() < 0);
    const float angle = std::atan2(wheelbase, turnRadius + (inner ? -0.5f : 0.5f) * trackWidth);
    solverSteerDeg += std::copysign(glm::degrees(angle), steeringAngle);
}

// Read-outs

Vector3 ZELK_WheelCollider::HubPosition() const { return IsLive() ? published.hub : Host().Position(); }

// Off the ground this is the zero vector, which looks like a real point: ask IsGrounded first.
Vector3 ZELK_WheelCollider::ContactPoint() const { return IsGrounded() ? published.contactPoint : Vector3(); }

Collider* ZELK_WheelCollider::ContactCollider() const { return IsGrounded() ? published.contactCollider.get() : nullptr; }

// The hit is filled in even when there is no contact; only the returned value tells whether it
// counts.
bool ZELK_WheelCollider::GetGroundHit(ZELK_WheelHit& hit) const {
    hit = {
        .point = published.contactPoint,
        .normal = published.contactNormal,
        .forwardDir = published.forwardDir,
        .sidewaysDir = published.sidewaysDir,
        .force = published.suspensionForce,
        .forwardSlip = published.forwardSlipLegacy,
        .sidewaysSlip = published.sidewaysSlipLegacy,
        .collider = published.contactCollider,
    };
    return published.grounded;
}

// Reading also moves the filter on. In the air, or when the solver's rpm is not finite, the last
// smoothed value is held.
float ZELK_WheelCollider::WheelRPM() {
    if (published.grounded && Finite(Rpm())) filteredRpm = Smoothed(filteredRpm, Rpm(), Time::Delta());
    return filteredRpm;
}

// 1 means the peak: a slip of 0.2 reads as 0.5.
float ZELK_WheelCollider::LongitudinalPeakUnits() const { return std::abs(published.forwardSlipLegacy) / kForwardPeakReadout; }

float ZELK_WheelCollider::LateralPeakUnits() const {
    const float angle = physicalAlignment ? published.effectiveSlipAngleDeg : published.slipAngleDeg;
    return ZELK_WheelSolverMath::LateralPeakUnits(angle, publishedPeakSlipLateral);
}

float ZELK_WheelCollider::AbsSlipSignal(bool yawControlBrake) const {
    // For a brake applied by yaw control the lateral slip is left out, so a sliding car does not
    // raise the signal by its slide alone.
    return yawControlBrake ? LongitudinalPeakUnits() : ZELK_WheelSolverMath::AbsCombinedSlip(LongitudinalPeakUnits(), LateralPeakUnits());
}

float ZELK_WheelCollider::TcsSlipSignal(bool drivingSlip) const { return drivingSlip ? published.normalizedSlip : LateralPeakUnits(); }

float ZELK_WheelCollider::ForwardSlip() { return AdvanceForward().value; }

float ZELK_WheelCollider::SidewaysSlip() { return AdvanceSideways().value; }

float ZELK_WheelCollider::TotalSlip() { return std::abs(AdvanceForward().shown) + std::abs(AdvanceSideways().shown); }

// A replay supplies its own slips in place of the solver's; the sideways one works alike.
const ZELK_WheelCollider::FilteredSlip& ZELK_WheelCollider::AdvanceForward() {
    return Advance(forwardSlip, replaySlipOverride ? replayForwardSlip : wheelHit.forwardSlip);
}

const ZELK_WheelCollider::FilteredSlip& ZELK_WheelCollider::AdvanceSideways() {
    return Advance(sidewaysSlip, replaySlipOverride ? replaySidewaysSlip : wheelHit.sidewaysSlip);
}

const ZELK_WheelCollider::FilteredSlip& ZELK_WheelCollider::Advance(FilteredSlip& slip, float source) const {
    // Both stamps are exchanged before the test, so that neither goes stale. Further reads within
    // the same frame and step return the same numbers and do not smooth twice.
    const bool newFrame = std::exchange(slip.frame, Time::FrameCount()) != Time::FrameCount();
    const bool newStep = std::exchange(slip.step, Time::PhysicsNow()) != Time::PhysicsNow();
    if (!newFrame && !newStep) return slip;
    // In the air the slips die away to 0, except in a replay, whose recorded values are followed
    // regardless of contact.
    const float target = replaySlipOverride || isGrounded ? source : 0;
    // The value moves once per frame, while the shown slip also moves on a new physics step.
    if (newFrame) slip.value = Smoothed(slip.value, target, Time::Delta());
    slip.shown = Smoothed(slip.shown, target, Time::Delta());
    return slip;
}

Vector3 ZELK_WheelCollider::ClosestPointOnWheelBounds(Vector3 position) const {
    return ZELK_WheelSolverMath::ClosestPointOnWheelBounds(position, Host().PointToWorld(published.hubLocal), Host().Rotation(),
                                                           solverSteerDeg, Radius() * std::abs(Host().WorldScale().y), width);
}

// The visible wheel

ZELK_WheelAlignmentInput ZELK_WheelCollider::GetAlignmentInput() const {
    return {.enabled = physicalAlignment,
            .camberDeg = camber,
            .casterDeg = caster,
            .toeDeg = toe,
            .camberGain = camberGain,
            .camberStiffness = camberStiffness,
            .side = Side()};
}

Quaternion ZELK_WheelCollider::GetAlignmentRotation() const {
    // Kept relative to the host, so the wheel follows the body's turning between solver steps.
    if (published.hasAlignment) return Host().Rotation() * published.alignmentRotationLocal;

    // The solver has not seen the wheel yet: it hangs at full droop.
    const float rest = wheelSettings.suspensionDistance * wheelSettings.targetPosition;
    // Compression 0 lies below the rest position: with a gain of 20 degrees per metre and a rest
    // of 0.1 m, camber is 2 degrees less than authored.
    const float droopCamber = ZELK_WheelAlignment::CamberAtCompression(camber, camberGain, 0, rest);
    const float steer = ZELK_WheelAlignment::ToeSteer(glm::radians(solverSteerDeg), toe, Side());
    Vector3 forward, right;
    ZELK_WheelAlignment::Axes(forward, right, kUp, kForward, steer, Side() * droopCamber, caster);
    // Axes builds right as up x forward, so forward x right gives up again; swapped, the wheel
    // would stand on its head.
    return Host().Rotation() * Facing(forward, glm::cross(forward, right));
}

Quaternion ZELK_WheelCollider::RotationWithoutSpin() const {
    // The simple mode holds only the steering here; PoseModel adds camber and caster itself.
    return physicalAlignment ? GetAlignmentRotation() : Host().Rotation() * TurnAbout(kUp, solverSteerDeg);
}

void ZELK_WheelCollider::GetWheelPose(Vector3& position, Quaternion& rotation) const {
    position = Host().PointToWorld(published.hubLocal);
    // Uses the solver's spin angle, whereas PoseModel turns the model by an angle of its own,
    // summed from the smoothed rpm.
    rotation = RotationWithoutSpin() * TurnAbout(kRight, published.spinAngleDeg);
}

void ZELK_WheelCollider::OnFrame() {
    LoseAir();
    if (alignWheels && wheelModel) PoseModel();
}

void ZELK_WheelCollider::PoseModel() {
    wheelModel->SetActive(IsLive());
    if (!IsLive()) return;

    // Rpm times 6 is degrees per second: 600 rpm over 0.02 s turns the wheel by 72 degrees.
    const float turned = std::fmod(wheelRotation + WheelRPM() * 6 * Time::Delta(), 360.0f);
    // The angle feeds the next frame, so a single NaN would otherwise stay in it for good.
    wheelRotation = FiniteOrZero(turned);
    const float sway = std::sin(glm::radians(wheelRotation));

    const SceneObject* parent = Host().Parent();
    const Vector3 shift = parent ? parent->VectorToWorld(visualDamageOffset) : visualDamageOffset;
    // The rightmost factor acts first: spin, then steering, then the leans about the host's axes.
    // Were spin applied last, the lean would go round with the wheel.
    Quaternion rotation = RotationWithoutSpin() * TurnAbout(kRight, wheelRotation);
    // With physical alignment camber and caster are already in RotationWithoutSpin and would count
    // twice.
    if (!physicalAlignment) rotation = TurnAbout(Host().Forward(), Side() * camber) * rotation;
    if (deflated) rotation = TurnAbout(Host().Forward(), deflationT * deflationWobble * sway) * rotation;
    if (!physicalAlignment) rotation = TurnAbout(Host().Right(), Side() * caster) * rotation;

    // The side's sign makes a positive offset move the model toward the middle of the car on both
    // sides.
    wheelModel->SetPosition(Host().PointToWorld(published.hubLocal) + shift - Host().Right() * (Side() * offset));
    wheelModel->SetRotation(ApplyDamageWobble(rotation));
}

// Settings

bool ZELK_WheelCollider::IsValidSuspensionValue(float value) { return Finite(value) && value > 0; }

// Travel and rates that make no sense are replaced by the last ones that did.
void ZELK_WheelCollider::ValidateSuspension() {
    const auto repair = [](float& value, float& last, float usual) {
        // A last value of 0 means that none has been accepted yet, and the default steps in. If a
        // spring of 40000 is overwritten with NaN, 40000 comes back.
        if (!IsValidSuspensionValue(value)) value = last != 0 ? last : usual;
        last = value;
    };
    constexpr ZELK_WheelSettings usual;
    repair(wheelSettings.suspensionDistance, lastValid.travel, usual.suspensionDistance);
    repair(wheelSettings.spring, lastValid.spring, usual.spring);
    repair(wheelSettings.damper, lastValid.damper, usual.damper);
}

void ZELK_WheelCollider::RefreshWheelSettings() {
    ValidateSuspension();
    ++settingsRevision;
}

void ZELK_WheelCollider::SetWheelSettings(const ZELK_WheelSettings& settings) { Set(wheelSettings, settings); }
void ZELK_WheelCollider::SetRadius(float radius) {
    // A refused radius leaves the old one in place without a message; Reload and AlignWheel pass
    // through here too.
    if (Bearable(radius)) Set(wheelSettings.radius, radius);
}
void ZELK_WheelCollider::SetWheelMass(float mass) { Set(wheelSettings.mass, mass); }
void ZELK_WheelCollider::SetCenter(Vector3 center) { Set(wheelSettings.center, center); }
void ZELK_WheelCollider::SetSuspensionSpring(float spring) { Set(wheelSettings.spring, spring); }
void ZELK_WheelCollider::SetSuspensionDamper(float damper) { Set(wheelSettings.damper, damper); }
void ZELK_WheelCollider::SetSuspensionDistance(float distance) { Set(wheelSettings.suspensionDistance, distance); }
void ZELK_WheelCollider::SetSuspensionTargetPosition(float position) { Set(wheelSettings.targetPosition, position); }
void ZELK_WheelCollider::SetForceAppPointDistance(float distance) { Set(wheelSettings.forceAppPointDistance, distance); }
void ZELK_WheelCollider::SetWheelDampingRate(float rate) { Set(wheelSettings.wheelDampingRate, rate); }
void ZELK_WheelCollider::SetForwardFriction(const ZELK_WheelFriction& friction) {
    if (Bearable(friction)) Set(wheelSettings.forwardFriction, friction);
}
void ZELK_WheelCollider::SetSidewaysFriction(const ZELK_WheelFriction& friction) {
    if (Bearable(friction)) Set(wheelSettings.sidewaysFriction, friction);
}

void ZELK_WheelCollider::SetFrictionCurvesForward(float extremumSlip, float extremumValue, float asymptoteSlip, float asymptoteValue) {
    SetForwardFriction({extremumSlip, extremumValue, asymptoteSlip, asymptoteValue, 0});
}

void ZELK_WheelCollider::SetFrictionCurvesSideways(float extremumSlip, float extremumValue, float asymptoteSlip, float asymptoteValue) {
    SetSidewaysFriction({extremumSlip, extremumValue, asymptoteSlip, asymptoteValue, 0});
}

void ZELK_WheelCollider::SetSuspensionForces(float spring, float damper) {
    // Only the spring goes through Set; the damper is written to the record first, so that it is
    // in place by then.
    wheelSettings.damper = damper;
    SetSuspensionSpring(spring);
}

void ZELK_WheelCollider::SetSuspension(float spring, float damper, float distance) {
    wheelSettings.suspensionDistance = distance;
    SetSuspensionForces(spring, damper);
}

ZELK_WheelData ZELK_WheelCollider::EffectiveWheelData() const {
    const ZELK_TireSource curves = CurvesOf(wheelSettings);
    // No authored data yet: everything is derived from the friction curves. Otherwise the tyre
    // part is synced in a copy, and the stored data stays as authored.
    if (wheelDataVersion <= 0) {
        ZELK_ConversionFlags flags{};
        return ZELK_WheelConversion::FromLegacy(curves, flags);
    }
    ZELK_WheelData data = wheelData;
    ZELK_WheelConversion::SyncTire(data, curves);
    return data;
}

void ZELK_WheelCollider::SetWheelData(const ZELK_WheelData& data) {
    // Without a version above 0 EffectiveWheelData would pass over the data and convert the
    // curves.
    wheelDataVersion = CurrentWheelDataVersion;
    Set(wheelData, data);
}

void ZELK_WheelCollider::SetUpForAuthoring() {
    wheelSettings = {};
    // Must follow the reset: PhysicalMass falls back on the mass in the settings, which by now is
    // the default.
    wheelSettings.mass = PhysicalMass();
    ZELK_ConversionFlags flags{};
    SetWheelData(ZELK_WheelConversion::FromLegacy(CurvesOf(wheelSettings), flags));
}

void ZELK_WheelCollider::AlignWheel() {
    if (!wheelModel) return;
    const float scale = std::abs(Host().WorldScale().y), travel = Clamp(wheelSettings.suspensionDistance, 0.001f, 1);
    // The host sits half the travel above the centre of the model.
    Host().SetPosition(ZELK_GetBounds::GetBoundsCenter(*wheelModel) + Host().Up() * (travel / 2));
    // The radius is stored in the host's own units: an extent of 0.35 m at a scale of 0.5 is
    // stored as 0.7.
    if (scale > 0) SetRadius(ZELK_GetBounds::MaxBoundsExtent(*wheelModel) / scale);
}

float ZELK_WheelCollider::PhysicalMass() {
    ZELK_CarController* car = CarController();
    const bool ofBody = car && car->Rigid() && Bearable(car->Rigid()->mass) && ZELKSettings().useFixedWheelColliders;
    // A body of 1500 kg gives wheels of 60 kg, whatever their settings say.
    return ofBody ? car->Rigid()->mass / kFixedMassDivider : wheelSettings.mass;
}

ZELK_LegacyWheelData ZELK_WheelCollider::ReadLegacyData() {
    return {
        .radius = wheelSettings.radius,
        .suspensionDistance = wheelSettings.suspensionDistance,
        .targetPosition = wheelSettings.targetPosition,
        .spring = wheelSettings.spring,
        .damper = wheelSettings.damper,
        .forceAppPointDistance = wheelSettings.forceAppPointDistance,
        .lossyScaleY = Host().WorldScale().y,
        .wheelMass = PhysicalMass(),
        .curves = CurvesOf(wheelSettings),
    };
}

// A wheel exactly on the centre line counts as right.
float ZELK_WheelCollider::Side() const { return Host().LocalPosition().x < 0 ? -1 : 1; }

void ZELK_WheelCollider::ResetWheelState() {
    solverResetRequested = true;
    // Until a new alignment is published, GetAlignmentRotation falls back on the pose at full
    // droop.
    published.hasAlignment = false;
    wheelHit.forwardSlip = wheelHit.sidewaysSlip = 0;
    // The smoothed slips are cleared along with their source; otherwise they would fade out over
    // the next frames.
    for (FilteredSlip* slip : {&forwardSlip, &sidewaysSlip}) slip->value = slip->shown = 0;
    absBrakeFraction = tcsDriveFraction = 1;
}
