// What the car controller does in each physics step: it gathers what the modules did in the one before.

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "effects/lights/ZELK_Lights.h"
#include "engine/math/Mean.h"
#include "engine/math/Scalar.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Clutch.h"
#include "vehicle/drivetrain/ZELK_Differential.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/drivetrain/ZELK_Nos.h"
#include "wheels/ZELK_WheelCollider.h"

using engine::Clamp01;
using engine::Mean;
using engine::Ref;

namespace {

// One turn covers 2 pi radii in metres; times 60 turns per hour over 1000 gives km/h. The factor
// is about 0.377, so 1000 rpm on a wheel of 0.35 m radius is about 132 km/h.
constexpr float kRpmToKmh = 2 * std::numbers::pi_v<float> * 60 / 1000;  // per metre of radius

// Empty wheel places and wheels that are not live are skipped, so they neither crash the visitor
// nor pull down an average.
template <class Visit>
void EachLiveWheel(const ZELK_Axle& axle, Visit visit) {
    for (ZELK_WheelCollider* wheel : axle.Wheels())
        if (wheel && wheel->IsLive()) visit(*wheel);
}

template <class Visit>
void EachLiveWheel(const std::vector<Ref<ZELK_Axle>>& axles, Visit visit) {
    for (const Ref<ZELK_Axle>& axle : axles)
        if (axle) EachLiveWheel(*axle, visit);
}

// Callers dereference connectedAxle without a check of their own, so the DrivesAxle filter has to
// stay in front of every visit.
template <class Visit>
void EachActive(const std::vector<Ref<ZELK_Differential>>& differentials, Visit visit) {
    for (const Ref<ZELK_Differential>& differential : differentials)
        if (differential && differential->DrivesAxle()) visit(*differential);
}

// The live wheels of active differentials, each with its final drive.
template <class Visit>
void EachDrivenWheel(const std::vector<Ref<ZELK_Differential>>& differentials, Visit visit) {
    // The ratio is handed over wheel by wheel because two differentials may have different final
    // drives; averaging the ratios first would give other results.
    EachActive(differentials, [&](const ZELK_Differential& differential) {
        EachLiveWheel(*differential.connectedAxle, [&](ZELK_WheelCollider& wheel) { visit(wheel, differential.finalDriveRatio); });
    });
}

}

// The order matters: the applied handbrake starts from the player's handbrake value, and the
// drivetrain figures use the gear and clutch inputs that VehicleInputs has just copied.
void ZELK_CarController::OnPhysicsStep() {
    PlayerInputs();
    VehicleInputs();
    Drivetrain();
}

void ZELK_CarController::PlayerInputs() {
    // Without an input module the player values are left as they were, not set to zero.
    const ZELK_Input* const inputs = Inputs();
    if (!inputs) return;

    // With control taken away, throttle, steering, clutch and nitrous drop to 0, while brake and
    // handbrake go to 1 or 0 as the input module's two flags say.
    throttleInput_P = canControl ? inputs->throttleInput : 0;
    brakeInput_P = canControl ? inputs->brakeInput : inputs->applyBrakeOnDisable ? 1 : 0;
    steerInput_P = canControl ? inputs->steerInput : 0;
    handbrakeInput_P = canControl ? inputs->handbrakeInput : inputs->applyHandBrakeOnDisable ? 1 : 0;
    clutchInput_P = canControl ? inputs->clutchInput : 0;
    nosInput_P = canControl ? inputs->nosInput : 0;
}

void ZELK_CarController::VehicleInputs() {
    const ZELK_Engine* const engine = Engine();
    const ZELK_Clutch* const clutch = Clutch();
    const ZELK_Gearbox* const gearbox = Gearbox();
    const ZELK_Nos* const nos = Addon(&ZELK_OtherAddons::Nos);

    // The _V values tell what the modules apply, not what the player asks for. A missing engine,
    // clutch, gearbox or nitrous module counts as 0.
    fuelInput_V = engine ? engine->fuelInput : 0;
    throttleInput_V = AppliedThrottle();
    brakeInput_V = AppliedBrake();
    steerInput_V = AppliedSteering();
    handbrakeInput_V = AppliedHandbrake();
    clutchInput_V = clutch ? clutch->clutchInput : 0;
    gearInput_V = gearbox ? gearbox->gearInput : 0;
    nosInput_V = nos && nos->nosInUse ? 1 : 0;

    // Unlike the inputs above, the light states and the steering angle keep their last value when
    // their source is missing. FrontAxle is null on a vehicle with fewer than two axles, so
    // steerAngle does not follow the wheel there.
    if (const ZELK_Lights* lights = Lights()) {
        lowBeamLights = lights->lowBeamHeadlights;
        highBeamLights = lights->highBeamHeadlights;
        indicatorsLeftLights = lights->indicatorsLeft;
        indicatorsRightLights = lights->indicatorsRight;
        indicatorsAllLights = lights->indicatorsAll;
    }
    if (const ZELK_Axle* front = FrontAxle()) steerAngle = front->steerAngle;
}

// Axles at 1 and 0.5 give 0.75. The entries need no null check, because the list is built from
// non-null axles, and the empty list is answered before it could lead to a division by zero.
float ZELK_CarController::AppliedThrottle() {
    constexpr std::size_t kMaxAxles = 20;  // further ones add to the sum only

    const std::vector<Ref<ZELK_Axle>>& axles = PoweredAxles();
    float sum = 0;
    for (const Ref<ZELK_Axle>& axle : axles) sum += axle->throttleInput;
    return axles.empty() ? 0 : sum / static_cast<float>(std::min(axles.size(), kMaxAxles));
}

// Each axle counts by the share of its own maximum it produces: 1500 of 3000 Nm is 0.5. Axles with
// no maximum are left out, which avoids dividing by zero and keeps them from lowering the mean.
float ZELK_CarController::AppliedBrake() {
    Mean brake;
    for (const Ref<ZELK_Axle>& axle : BrakedAxles())
        if (axle->maxBrakeTorque > 0) brake.Add(axle->producedBrakeTorqueNM / axle->maxBrakeTorque);
    return brake.Value();
}

// The sign of the angle survives, so the result tells the side as well as the amount: -20 degrees
// of a possible 40 gives -0.5.
float ZELK_CarController::AppliedSteering() {
    Mean steer;
    for (const Ref<ZELK_Axle>& axle : SteeredAxles())
        if (axle->maxSteerAngle > 0) steer.Add(axle->steerAngle / axle->maxSteerAngle);
    return steer.Value();
}

// Worked out from the request and the axle settings, not from measured torque. Fully pulled, axles
// with multipliers 0.5 and 2 count as 0.5 and 1, so the result is 0.75.
float ZELK_CarController::AppliedHandbrake() {
    const ZELK_Gearbox* const gearbox = Gearbox();
    float pulled = Clamp01(handbrakeInput_P);
    if (pulled < ZELK_Axle::kHandbrakeThreshold) pulled = 0;
    // Comes after the threshold test so that Park pulls the handbrake fully even when the player
    // does not touch it.
    if (gearbox && gearbox->ParkSelected()) pulled = 1;

    Mean handbrake;
    for (const Ref<ZELK_Axle>& axle : HandbrakedAxles())
        if (axle->maxBrakeTorque > 0) handbrake.Add(Clamp01(pulled * std::max(0.0f, axle->handbrakeMultiplier)));
    return Clamp01(handbrake.Value());
}

// Copies come first because the conversions further down read them: gear ratios, engine speeds and
// road speed must be fresh by then. With no engine or gearbox the old values stay and are used
// again.
void ZELK_CarController::Drivetrain() {
    if (const ZELK_Engine* engine = Engine()) {
        engineStarting = engine->engineStarting;
        engineRunning = engine->engineRunning;
        engineRPM = engine->engineRPM;
        minEngineRPM = engine->minEngineRPM;
        maxEngineRPM = engine->maxEngineRPM;
        producedEngineTorque = engine->producedTorqueAsNM;
    }
    if (const ZELK_Gearbox* gearbox = Gearbox()) {
        currentGear = gearbox->currentGear;
        currentGearRatio = gearbox->CurrentGearRatio();
        lastGearRatio = gearbox->LastForwardGearRatio();
        reversingNow = gearbox->IsInReverseGear();
        // Neutral also counts as forward here; NGearNow tells it apart.
        direction = reversingNow ? -1 : 1;
        shiftingNow = gearbox->shiftingNow;
        NGearNow = gearbox->currentGearState.gearState == ZELK_Gearbox::GearState::Neutral;
        producedGearboxTorque = gearbox->producedTorqueAsNM;
    }
    Mean torque;
    EachActive(Differentials(), [&](const ZELK_Differential& differential) { torque.Add(differential.producedTorqueAsNM); });
    producedDifferentialTorque = torque.Value();
    differentialRatio = GetFinalDriveRatio();

    // Only the part of the velocity along the vehicle's nose counts, so driving backward gives a
    // negative speed and sliding sideways adds nothing.
    if (const engine::RigidBody* body = Rigid()) speed = glm::dot(body->Velocity(), Host().Forward()) * engine::kKphPerMps;

    // The helpers below return 0 for a ratio that is not positive, so the sign is dropped before
    // they get it.
    const float gear = std::abs(currentGearRatio);
    // Engine speed the wheels would impose, faded out as the clutch opens. Wheels at 1000 rpm with
    // final drive 3.5 and gear 2 give 7000; with gear input 1 and clutch input 0.25, 5250 remain.
    tractionWheelRPM2EngineRPM = gearInput_V * GetAverageDrivenWheelEngineRPM(gear) * (1 - clutchInput_V);
    targetWheelSpeedForCurrentGear = GetAverageDrivenWheelTargetSpeed(engineRPM, gear);
    maximumSpeed = GetAverageDrivenWheelTargetSpeed(maxEngineRPM, lastGearRatio);

    // Wheels that barely slip turn as fast as the road passes: the road's speed is the steadier number.
    wheelRPM2Speed = GetAverageDrivenWheelSpeed();
    const float slip = std::abs(GetAverageWheelSlip(PoweredAxles()));
    // The slip helper has already turned values below 0.1 into 0, which leaves wheelRPM2Speed
    // untouched. At 0.12 the weight is Clamp01(1.2) = 1, so the road speed replaces it entirely.
    if (slip > 0 && slip < 0.15f) wheelRPM2Speed -= (wheelRPM2Speed - speed) * Clamp01(10 * slip);
}

float ZELK_CarController::GetFinalDriveRatio() {
    Mean ratio;
    EachActive(Differentials(), [&](const ZELK_Differential& differential) { ratio.Add(differential.finalDriveRatio); });
    return ratio.Value();
}

// A null axle matches nothing. Several active differentials on the same axle are averaged.
float ZELK_CarController::GetFinalDriveRatio(const ZELK_Axle* axle) {
    Mean ratio;
    EachActive(Differentials(), [&](const ZELK_Differential& differential) {
        if (axle && differential.connectedAxle == axle) ratio.Add(differential.finalDriveRatio);
    });
    return ratio.Value();
}

// Each wheel is geared up with the ratio of its own differential before averaging, and its turning
// direction is ignored. Wheels behind a ratio that is not positive are left out.
float ZELK_CarController::GetAverageDrivenWheelEngineRPM(float gearRatioMagnitude) {
    if (gearRatioMagnitude <= 0) return 0;
    Mean rpm;
    EachDrivenWheel(Differentials(), [&](const ZELK_WheelCollider& wheel, float finalDrive) {
        if (finalDrive > 0) rpm.Add(std::abs(wheel.Rpm()) * finalDrive * gearRatioMagnitude);
    });
    return rpm.Value();
}

// Keeps the turning direction, so wheels spinning against each other cancel out: 300 and -300 rpm
// average 0.
float ZELK_CarController::GetAverageDrivenWheelRPMSigned() {
    Mean rpm;
    EachDrivenWheel(Differentials(), [&](const ZELK_WheelCollider& wheel, float) { rpm.Add(wheel.Rpm()); });
    return rpm.Value();
}

// Converts with each wheel's own radius before averaging, so axles with different wheel sizes are
// weighed correctly.
float ZELK_CarController::GetAverageDrivenWheelSpeed() {
    Mean kmh;
    EachDrivenWheel(Differentials(),
                    [&](const ZELK_WheelCollider& wheel, float) { kmh.Add(std::abs(wheel.Rpm()) * wheel.Radius() * kRpmToKmh); });
    return kmh.Value();
}

// Runs the gearing backward, from engine to road. At 6000 rpm, gear 1 and final drive 3, wheels
// turn at 2000 rpm, which at 0.35 m radius is about 264 km/h. The guards also keep both divisors
// above zero.
float ZELK_CarController::GetAverageDrivenWheelTargetSpeed(float targetEngineRPM, float gearRatioMagnitude) {
    if (targetEngineRPM <= 0 || gearRatioMagnitude <= 0) return 0;
    Mean kmh;
    EachDrivenWheel(Differentials(), [&](const ZELK_WheelCollider& wheel, float finalDrive) {
        if (finalDrive > 0) kmh.Add(targetEngineRPM / gearRatioMagnitude / finalDrive * wheel.Radius() * kRpmToKmh);
    });
    return kmh.Value();
}

float ZELK_CarController::GetAverageWheelSlip(const std::vector<Ref<ZELK_Axle>>& poweredAxles) {
    Mean slip;
    EachLiveWheel(poweredAxles, [&](ZELK_WheelCollider& wheel) { slip.Add(wheel.ForwardSlip()); });
    // Small averages are treated as no slip. The values are averaged with their sign, so one wheel
    // at 0.3 and another at -0.3 also come out as 0.
    return std::abs(slip.Value()) < 0.1f ? 0 : slip.Value();
}

// Takes the powered axles' wheels directly, whether or not an active differential drives them, and
// ignores the turning direction.
float ZELK_CarController::GetAverageWheelRPM(const std::vector<Ref<ZELK_Axle>>& poweredAxles) {
    Mean rpm;
    EachLiveWheel(poweredAxles, [&](const ZELK_WheelCollider& wheel) { rpm.Add(std::abs(wheel.Rpm())); });
    return rpm.Value();
}

float ZELK_CarController::GetAverageWheelRadius(const std::vector<Ref<ZELK_Axle>>& poweredAxles) {
    Mean radius;
    EachLiveWheel(poweredAxles, [&](const ZELK_WheelCollider& wheel) { radius.Add(wheel.Radius()); });
    return radius.Value();
}

// A null axle is allowed and simply adds no wheel to the mean.
float ZELK_CarController::GetAverageWheelRadius(const ZELK_Axle* poweredAxle) {
    Mean radius;
    if (poweredAxle) EachLiveWheel(*poweredAxle, [&](const ZELK_WheelCollider& wheel) { radius.Add(wheel.Radius()); });
    return radius.Value();
}
