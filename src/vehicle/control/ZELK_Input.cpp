// What happens to a driver's inputs in each frame. Who the driver is: ZELK_Input_Control.cpp; buttons: ZELK_Input_Events.cpp.

#include "vehicle/control/ZELK_Input.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Mean.h"
#include "engine/math/Scalar.h"
#include "engine/physics/Physics.h"
#include "input/ZELK_InputManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Axles.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"
#include "wheels/ZELK_WheelSolverMath.h"

using engine::Clamp;
using engine::Clamp01;

namespace {

// What is no number counts as let go. A single one would stay in the engine's speed for good.
float WithinTravel(float input) { return engine::Finite(input) ? Clamp(input, -1, 1) : 0; }

}

// The order matters. A lost owner is dropped first, so that the player's record can already count
// in this frame. ApplyDeadzones then writes the six values anew from the record, and the later
// steps change those values but not the record.
void ZELK_Input::OnFrame() {
    if (!CarController()) return;
    ReleaseOfDestroyedOwner();
    ForgetInputsWhenControlChanges();
    // Marks an overridden frame like a player's, so that PlayerInputs clears the script's last
    // record once the override ends and the player does not have the car.
    if (overridePlayerInputs) wasPlayerInputs = true;
    else PlayerInputs();

    ApplyDeadzones();
    UpdateBurnout();
    if (!overrideExternalInputs) VehicleControlledInputs();
    // Cruise control and hill hold would change the replayed pedals, so they stay out. They do run
    // for an owner that bypasses the other aids.
    if (replayLocked) return;
    CruiseControl();
    HillStartAssist();
}

// Reacts to a flip of either flag, not to its state. An owner keeps his record, and during a
// replay the waiting record is cleared, so the replay runs on undisturbed.
void ZELK_Input::ForgetInputsWhenControlChanges() {
    const ZELK_CarController& car = *CarController();
    const bool changes = car.canControl != oldCanControl || car.externalControl != oldExternalControl;
    if (changes && !controlled) (replayLocked ? shadowInputs : inputs) = {};
    oldCanControl = car.canControl;
    oldExternalControl = car.externalControl;
}

// Whoever lets the car go, player or script, leaves no pedal pressed.
void ZELK_Input::PlayerInputs() {
    const bool isPlayers = CarController()->IsControllableByPlayer();
    if (isPlayers) inputs = ZELK_InputManager::Instance().inputs;
    else if (wasPlayerInputs) inputs = {};
    // The clearing happens once, in the frame after the player or script lets go. A record written
    // directly into the field later is left alone.
    wasPlayerInputs = isPlayers;
}

// Beyond the dead zone the rest of the travel is stretched to the full range, so the value starts
// at 0 without a jump. With a dead zone of 0.05, 0.04 gives 0, 0.525 gives 0.475 / 0.95 = 0.5, and
// -1 stays -1. The dead zone must stay below 1.
float ZELK_Input::ApplyDeadzone(float input, float deadzone) {
    const float size = std::abs(input);
    return size < deadzone ? 0 : WithinTravel(std::copysign((size - deadzone) / (1 - deadzone), input));
}

void ZELK_Input::ApplyDeadzones() {
    if (!inputs) return;
    // Replayed values skip the dead zones and are only held within -1..1, with NaN turned into 0.
    const auto apply = [this](float raw, float deadzone) { return replayLocked ? WithinTravel(raw) : ApplyDeadzone(raw, deadzone); };
    throttleInput = apply(inputs->throttleInput, throttleDeadzone);
    brakeInput = apply(inputs->brakeInput, brakeDeadzone);
    steerInput = apply(inputs->steerInput, steeringDeadzone);
    clutchInput = apply(inputs->clutchInput, clutchDeadzone);
    handbrakeInput = apply(inputs->handbrakeInput, handbrakeDeadzone);
    nosInput = apply(inputs->nosInput, nosDeadzone);
}

// Throttle and brake together at rest spin the one powered axle, while the other holds the car.
void ZELK_Input::UpdateBurnout() {
    // Cleared first, so that each early return below means no burnout.
    BurnoutAxle = nullptr;
    burnoutActive = false;

    ZELK_CarController& car = *CarController();
    if (!burnout || !car.canControl || car.externalControl || replayLocked) return;
    if (throttleInput <= 0 || brakeInput <= 0 || car.absoluteSpeed() >= 3) return;

    ZELK_Axles* axles = car.AxleManager();
    const ZELK_Gearbox* gearbox = car.Gearbox();
    if (!axles || !gearbox) return;
    const ZELK_Gearbox::GearState gear = gearbox->currentGearState.gearState;
    if (gear == ZELK_Gearbox::GearState::Neutral || gear == ZELK_Gearbox::GearState::Park) return;

    // Counts enabled axles only. Exactly one must be powered and at least one unpowered: with a
    // powered rear and a free front the rear spins, while a second powered axle ends the search
    // with none.
    bool unpoweredAxle = false;
    for (const engine::Ref<ZELK_Axle>& axle : axles->Axles()) {
        if (!axle || !axle->ActiveAndEnabled()) continue;
        if (!axle->isPower) {
            unpoweredAxle = true;
        } else if (BurnoutAxle) {
            BurnoutAxle = nullptr;
            return;
        } else {
            BurnoutAxle = axle;
        }
    }
    burnoutActive = unpoweredAxle && BurnoutAxle;
}

// Tests the switches again instead of trusting burnoutActive alone, because they can change after
// UpdateBurnout has run in this frame.
bool ZELK_Input::IsBurningOut() {
    if (!burnoutActive || !burnout || replayLocked || !ActiveAndEnabled()) return false;
    const ZELK_CarController* car = CarController();
    return car && car->canControl && !car->externalControl;
}

// A burnout needs both pedals as pressed, so it skips all the aids here, steering included.
void ZELK_Input::VehicleControlledInputs() {
    if (IsBurningOut()) return;
    ZELK_CarController& car = *CarController();
    const ZELK_Gearbox* gearbox = car.Gearbox();
    const bool reversing = gearbox ? gearbox->IsInReverseGear() : car.reversingNow;
    // A car without a gearbox counts as automatic, so its pedals can still swap when it moves
    // backwards.
    const bool automatic = !gearbox || gearbox->transmissionType == ZELK_Gearbox::TransmissionType::Automatic;

    if (gearbox && automatic && autoReverse) AutoReverse(reversing);
    if (car.shiftingNow) ThrottleWhileShifting();
    if (reversing && automatic && inverseThrottleBrakeOnReverse) SwapPedals();

    // Countersteer comes before the curve, which therefore scales it too: at 100 km/h the default
    // curve turns 1 into 0.2. The grip limit comes last and bounds the sum of both.
    if (counterSteering) CounterSteer();
    if (!steeringCurve.keys.empty()) steerInput *= steeringCurve.At(car.absoluteSpeed());
    if (gripSteeringLimit) steerInput = LimitSteerToGrip(steerInput);
}

// Needs a gearbox, which the caller has checked. Speed is signed: a car reversing with the brake
// held stays in the first branch and keeps its gear. Once the brake drops below 0.75, and the car
// is no faster than 3 km/h backwards, it goes to gear 0.
void ZELK_Input::AutoReverse(bool reversing) {
    if (!inputs) return;
    const ZELK_CarController& car = *CarController();
    ZELK_Gearbox& gearbox = *CarController()->Gearbox();

    if (car.speed <= 3 && inputs->brakeInput >= 0.75f && !gearbox.shiftingNow) {
        if (!reversing) gearbox.ShiftReverse();
    } else if (car.speed >= -3 && reversing && !gearbox.shiftingNow) {
        gearbox.ShiftToGear(0);
    }

    // The held brake is about to become the throttle, so it must not hold the car while reverse is
    // still being engaged.
    const bool reverseComes = gearbox.shiftingNow && gearbox.TargetGear == -1;
    if (inverseThrottleBrakeOnReverse && reverseComes && car.absoluteSpeed() < 1) brakeInput = 0;
}

void ZELK_Input::ThrottleWhileShifting() {
    ZELK_Gearbox* gearbox = CarController()->Gearbox();
    const float requested = cutThrottleWhenShifting ? 0 : throttleInput;
    float matched = 0;
    // The gearbox may answer with a throttle of its own for the shift; otherwise the request
    // stands, which is 0 when the throttle is cut.
    throttleInput = gearbox && gearbox->TryGetShiftThrottle(CarController()->engineRPM, requested, matched) ? matched : requested;
}

// Reads the raw record, so each pedal goes through its own dead zone before it changes its role.
void ZELK_Input::SwapPedals() {
    if (!inputs) return;
    throttleInput = ApplyDeadzone(inputs->brakeInput, brakeDeadzone);
    brakeInput = ApplyDeadzone(inputs->throttleInput, throttleDeadzone);
}

// Turns the front wheels towards where they slide, the more the less the driver steers.
void ZELK_Input::CounterSteer() {
    engine::Mean slip;
    if (const ZELK_Axle* front = CarController()->FrontAxle())
        for (ZELK_WheelCollider* wheel : front->Wheels())
            if (wheel) slip.Add(wheel->SidewaysSlip());

    // The correction uses only the travel that the driver leaves free, so the sum stays within
    // -1..1. A mean slip of 0.4 at factor 0.5 adds 0.2 to a centred wheel, but only 0.1 at half
    // lock.
    steerInput += Clamp(slip.Value() * counterSteerFactor, -1, 1) * (1 - std::abs(steerInput));
    if (std::abs(steerInput) < 0.02f) steerInput = 0;
}

// No more steering than the corner that the tyres can hold at this speed.
float ZELK_Input::LimitSteerToGrip(float steer) {
    ZELK_CarController& car = *CarController();
    const ZELK_Axle *front = car.FrontAxle(), *rear = car.RearAxle();
    if (!front || !rear || front == rear || !front->isSteer || !front->leftWheelCollider || !front->rightWheelCollider) return steer;
    const float maxSteer = front->maxSteerAngle * std::abs(front->steerMultiplier);
    // Drifting and AI cars steer without the limit. A maxSteer of 0 must leave here, since it
    // divides the result below.
    if (maxSteer <= 0 || front->leftWheelCollider->driftMode || car.ActiveAI()) return steer;

    engine::Mean grip;
    for (const ZELK_WheelCollider* wheel : front->Wheels())
        if (wheel->IsLive() && wheel->ActiveAndEnabled()) grip.Add(wheel->publishedPeakGripLateral);
    // The traction helper softens the front tyres; that must not lower the limit, too.
    const float mu = grip.Value() / std::max(0.05f, front->tractionHelpedSidewaysStiffness);

    engine::Vector3 frontCenter, rearCenter;
    front->TryGetWheelCenter(frontCenter);
    rear->TryGetWheelCenter(rearCenter);
    const float wheelbase = glm::dot(frontCenter - rearCenter, car.Host().Forward());
    // The speed goes in as m/s, and the answer in degrees becomes a share of full lock: 10 degrees
    // of 40 allow a steer of 0.25. From 1 on there is nothing to limit.
    const float limit = ZELK_WheelSolverMath::GripSteerLimitDeg(wheelbase, mu, car.absoluteSpeed() / engine::kKphPerMps,
                                                                glm::length(engine::Physics::gravity), gripSteeringMargin) /
                        maxSteer;
    return limit < 1 ? Clamp(steer, -limit, limit) : steer;
}

void ZELK_Input::CruiseControl() {
    if (!cruiseControl) return;
    // Looks at the raw pedal, since the steps before may have changed brakeInput. The switch
    // itself goes off, so cruising does not resume when the brake is released.
    if (inputs && inputs->brakeInput >= 0.1f) {
        cruiseControl = false;
        return;
    }
    const ZELK_CarController& car = *CarController();
    if (car.direction != 1 || car.shiftingNow) return;
    // The driver can always give more throttle than this. With a target of 80, a speed of 78 and a
    // gain of 0.25 it asks for 0.5; above the target it asks for 0 and does not brake.
    throttleInput = std::max(throttleInput, Clamp01((cruiseTargetSpeed - car.speed) * cruiseThrottleGain));
}

void ZELK_Input::HillStartAssist() {
    ZELK_CarController& car = *CarController();
    const bool waiting = hillStartAssist && car.absoluteSpeed() <= hillStartSpeedThreshold && car.IsGrounded() && car.direction == 1 &&
                         throttleInput < hillStartReleaseThrottle;
    // The height of the unit forward vector is the sine of the pitch; rounding may push it past 1,
    // where asin gives NaN. Uphill and downhill count alike.
    const float slope = std::abs(glm::degrees(std::asin(Clamp(car.Host().Forward().y, -1, 1))));

    // The slope only starts the hold. After that it lasts until the car moves, leaves the ground
    // or gets enough throttle, and cruise throttle counts because it was added before.
    hillHoldActive = waiting && (hillHoldActive || slope >= hillStartMinSlope);
    if (hillHoldActive) brakeInput = std::max(brakeInput, 1.0f);
}

void ZELK_Input::SetCruiseControl(bool state, float targetSpeed) {
    cruiseControl = state;
    cruiseTargetSpeed = std::max(0.0f, targetSpeed);
}

// The processed values go to 0 at once, without waiting for the next frame. During a replay the
// cleared record waits in the shadow copy.
void ZELK_Input::ResetInputs() {
    BurnoutAxle = nullptr;
    burnoutActive = false;
    if (!controlled) WriteInputs({});  // an owner goes on with his record
    throttleInput = steerInput = brakeInput = handbrakeInput = clutchInput = nosInput = 0;
}

// One live, enabled wheel driven by the solver on a steered axle is enough.
bool ZELK_Input::HasSolverSteeredWheels() {
    ZELK_CarController* car = CarController();
    ZELK_Axles* axles = car ? car->AxleManager() : nullptr;
    if (!axles) return false;
    for (const engine::Ref<ZELK_Axle>& axle : axles->Axles()) {
        if (!axle || !axle->isSteer) continue;
        for (const ZELK_WheelCollider* wheel : axle->Wheels())
            if (wheel && wheel->solverDriven && wheel->IsLive() && wheel->ActiveAndEnabled()) return true;
    }
    return false;
}

void ZELK_Input::SetUpForAuthoring() {
    const auto settings = ZELK_Settings::Instance();
    // A curve from the settings needs at least three keys. The fallback keeps all steering at
    // rest, 0.2 at 100 km/h and 0.15 at 200.
    if (settings && settings->defaultSteeringCurve.keys.size() > 2) steeringCurve = settings->defaultSteeringCurve;
    else steeringCurve = {{{0, 1, 0, -0.0135f}, {100, 0.2f, -0.0015f, -0.001f}, {200, 0.15f}}};
}
