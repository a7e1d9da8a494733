// How a behaviour preset reaches the modules of a vehicle.

#include <algorithm>

#include "engine/math/Scalar.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ai/ZELK_AI.h"
#include "vehicle/car/ZELK_AeroDynamics.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/drivetrain/ZELK_Differential.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using engine::Clamp;
using engine::Ref;
using engine::Vector3;
using BehaviorType = ZELK_Settings::BehaviorType;

// An index outside the list falls back to the preset chosen for all: with three presets, -1 and 3
// both do. The result points into the settings, so it must not be kept across changes to their
// list.
const BehaviorType* ZELK_CarController::GetVehicleBehaviorType() {
    const ZELK_Settings& settings = ZELKSettings();
    if (useCustomBehavior && customBehaviorIndex >= 0 && customBehaviorIndex < std::ssize(settings.behaviorTypes))
        return &settings.behaviorTypes[customBehaviorIndex];
    return settings.SelectedBehaviorType();
}

// Used on enabling and as the listener for behaviour changes. Calling it again before the step is
// harmless, since applying the same preset twice ends in the same values.
void ZELK_CarController::CheckBehavior() {
    if (!ineffectiveBehavior) StartRoutine(ApplyBehavior());
}

engine::Routine ZELK_CarController::ApplyBehavior() {
    co_await engine::NextPhysicsStep();
    // Looked up after the wait, so a preset changed in the meantime is the one that gets applied,
    // and the pointer is not held across the suspension.
    const BehaviorType* const behavior = GetVehicleBehaviorType();
    if (!behavior) {  // it keeps what the last one set, but drifts no more
        for (const Ref<ZELK_WheelCollider>& wheel : AllWheelColliders())
            if (wheel) wheel->driftMode = false;
        co_return;
    }

    if (engine::RigidBody* body = Rigid()) body->angularDamping = behavior->angularDrag;
    ApplyBehaviorToAids(*behavior);

    // An AI at the wheel keeps its own way of steering.
    ZELK_AI* const ai = ActiveAI();
    const bool ownsSteering = !ai;
    // The AI gets the preset for its saved defaults instead; the steering switches and steering
    // speeds below are left alone while it drives.
    if (ai) ai->ApplyBehaviorToSavedDefaults(*behavior);

    if (ZELK_Input* inputs = Inputs()) {
        inputs->steeringCurve = behavior->steeringCurve;
        inputs->steeringLimiterMultiplier = engine::Clamp01(behavior->steeringLimiterMultiplier);
        if (ownsSteering) {
            inputs->steeringLimiter = behavior->limitSteering;
            inputs->counterSteering = behavior->counterSteering;
        }
        // Clamping keeps the vehicle's own tuning where the preset allows it: with a range of 0.5
        // to 1, 0.7 stays and 0.3 becomes 0.5. The result is stored, so the next preset starts
        // from 0.5 and not from 0.3.
        inputs->counterSteerFactor = Clamp(inputs->counterSteerFactor, behavior->counterSteeringMinimum, behavior->counterSteeringMaximum);
        // Comes after the new steering settings, so that no input shaped by the old ones is
        // carried over.
        inputs->ResetInputs();
    }

    ApplyBehaviorToWheels(*behavior, ownsSteering);

    if (ZELK_Gearbox* gearbox = Gearbox()) {
        gearbox->shiftThreshold = behavior->gearShiftingThreshold;
        // Clamped like the counter-steering factor, whereas the threshold above is replaced
        // outright.
        gearbox->shiftingTime = Clamp(gearbox->shiftingTime, behavior->gearShiftingDelayMinimum, behavior->gearShiftingDelayMaximum);
    }
    for (const Ref<ZELK_Differential>& differential : Differentials())
        if (differential) differential->differentialType = behavior->differentialType;
}

void ZELK_CarController::ApplyBehaviorToAids(const BehaviorType& behavior) {
    // A preset that does not apply a scale leaves the inertia as it is, including a scale set by
    // an earlier preset.
    if (ZELK_AeroDynamics* aero = AeroDynamics(); aero && behavior.applyInertiaScale) {
        aero->overrideInertiaTensor = true;
        aero->inertiaTensorMode = ZELK_AeroDynamics::InertiaTensorMode::Multiplier;
        // A zero scale means that the preset sets none, and the colliders' inertia then counts
        // unchanged.
        aero->inertiaTensorScale = engine::NearlyEqual(behavior.inertiaScale, Vector3{}) ? Vector3{1} : behavior.inertiaScale;
        // Needed after the three fields above, which have no effect on the body by themselves. It
        // begins from the colliders' inertia, so scales of successive presets do not multiply.
        aero->RecomputeInertia();
    }

    ZELK_Stability* const stability = Stability();
    if (!stability) return;
    // Switches are taken over as they are, while the three strengths below are only brought into
    // the preset's range, so two vehicles with the same preset can still differ.
    stability->ABS = behavior.ABS;
    stability->ESP = behavior.ESP;
    stability->TCS = behavior.TCS;
    stability->steeringHelper = behavior.steeringHelper;
    stability->tractionHelper = behavior.tractionHelper;
    stability->angularDragHelper = behavior.angularDragHelper;
    stability->steerHelperStrength =
        Clamp(stability->steerHelperStrength, behavior.steeringHelperStrengthMinimum, behavior.steeringHelperStrengthMaximum);
    stability->tractionHelperStrength =
        Clamp(stability->tractionHelperStrength, behavior.tractionHelperStrengthMinimum, behavior.tractionHelperStrengthMaximum);
    stability->angularDragHelperStrength =
        Clamp(stability->angularDragHelperStrength, behavior.angularDragHelperMinimum, behavior.angularDragHelperMaximum);

    // The drift values have no range in the preset: they replace whatever the vehicle had.
    stability->driftAngleLimiter = behavior.driftAngleLimiter;
    stability->maxDriftAngle = behavior.driftAngleLimit;
    stability->driftAngleCorrectionFactor = behavior.driftAngleCorrectionFactor;
    stability->driftYawTorqueMultiplier = behavior.driftYawTorqueMultiplier;
    stability->driftForwardForceMultiplier = behavior.driftForwardForceMultiplier;
    stability->driftSidewaysForceMultiplier = behavior.driftSidewaysForceMultiplier;
    stability->driftMinSpeed = behavior.driftMinSpeed;
    stability->driftFullForceSpeed = behavior.driftFullForceSpeed;
    stability->driftThrottleYawFactor = behavior.driftThrottleYawFactor;
    stability->driftRearSidewaysStiffnessMin = behavior.driftRearSidewaysStiffnessMin;
    stability->driftRearForwardStiffnessMin = behavior.driftRearForwardStiffnessMin;
    stability->driftFrontSidewaysStiffnessMin = behavior.driftFrontSidewaysStiffnessMin;
    stability->driftFrictionResponseSpeed = behavior.driftFrictionResponseSpeed;
    stability->driftFrictionRecoverySpeed = behavior.driftFrictionRecoverySpeed;
    stability->driftMaxAngularVelocity = behavior.driftMaxAngularVelocity;
    stability->driftCounterSteerRecoveryBoost = behavior.driftCounterSteerRecoveryBoost;
    stability->driftMomentumMaintenanceForce = behavior.driftMomentumMaintenanceForce;
    stability->driftForceSmoothing = behavior.driftForceSmoothing;
}

void ZELK_CarController::ApplyBehaviorToWheels(const BehaviorType& b, bool ownsSteering) {
    ZELK_Axles* const manager = AxleManager();
    if (!manager) return;

    // With a single axle there is no front and rear to tell apart, so anti-roll, steering speed,
    // drift mode and friction curves stay untouched, and only the suspension follows the preset.
    const bool hasFrontAndRear = manager->Axles().size() > 1;
    for (const Ref<ZELK_Axle>& axle : manager->Axles()) {
        if (!axle) continue;
        if (hasFrontAndRear) {
            // Only ever raised: with a minimum of 1000, 500 becomes 1000 and 2000 stays. A later
            // preset with a lower minimum does not bring it down again.
            axle->antirollForce = std::max(axle->antirollForce, b.antiRollMinimum);
            if (ownsSteering) axle->steerSpeed = Clamp(axle->steerSpeed, b.steeringSpeedMinimum, b.steeringSpeedMaximum);
        }
        for (ZELK_WheelCollider* wheel : axle->Wheels()) {
            if (!wheel) continue;
            if (hasFrontAndRear) {
                wheel->driftMode = b.driftMode;
                // Front or rear is decided by the wheel's position along its parent's z axis, not
                // by the order of the axles. A wheel at exactly 0 gets the rear curves.
                if (wheel->Host().LocalPosition().z > 0) {
                    wheel->SetFrictionCurvesForward(b.forwardExtremumSlip_F, b.forwardExtremumValue_F, b.forwardAsymptoteSlip_F,
                                                    b.forwardAsymptoteValue_F);
                    wheel->SetFrictionCurvesSideways(b.sidewaysExtremumSlip_F, b.sidewaysExtremumValue_F, b.sidewaysAsymptoteSlip_F,
                                                     b.sidewaysAsymptoteValue_F);
                } else {
                    wheel->SetFrictionCurvesForward(b.forwardExtremumSlip_R, b.forwardExtremumValue_R, b.forwardAsymptoteSlip_R,
                                                    b.forwardAsymptoteValue_R);
                    wheel->SetFrictionCurvesSideways(b.sidewaysExtremumSlip_R, b.sidewaysExtremumValue_R, b.sidewaysAsymptoteSlip_R,
                                                     b.sidewaysAsymptoteValue_R);
                }
            }
            // Multiplies the stored base values and not the current ones, so applying presets
            // repeatedly does not stiffen the springs: a base of 40000 with a multiplier of 1.2
            // gives 48000 each time.
            wheel->SetSuspensionForces(b.suspensionSpringMultiplier * wheel->BaseSuspensionSpring,
                                       b.suspensionDamperMultiplier * wheel->BaseSuspensionDamper);
        }
    }
}
