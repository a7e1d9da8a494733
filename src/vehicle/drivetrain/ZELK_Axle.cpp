/*
 * Carries an axle through each physics step: it copies the car's inputs, turns the steering angle
 * at a limited rate, lets a burnout override that, then gives the wheels their torques and angle.
 * Motor torque arrives separately through ReceiveOutput and lasts for one step. The burnout must
 * come after the steering, whose angle it may clear, and before the wheels are served. Grounding
 * is sampled per frame, so a step works with the latest frame's answer.
 */
#include "vehicle/drivetrain/ZELK_Axle.h"

#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Scalar.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "wheels/ZELK_WheelCollider.h"

using engine::Vector3;

namespace {

constexpr float kMaxBurnoutDrift = 0.25f;  // m. A car further from its place was put elsewhere, and is held there.

}

void ZELK_Axle::Reload() {
    wasBurningOut = false;
    throttleInput = brakeInput = steerInput = handbrakeInput = 0;
    steerAngle = 0;
    tractionHelpedSidewaysStiffness = 1;
    motorInputPending = false;
    producedMotorTorqueNM_Left = producedMotorTorqueNM_Right = producedBrakeTorqueNM = producedHandbrakeTorqueNM = 0;
}

void ZELK_Axle::OnFrame() {
    const auto [left, right] = Wheels();
    // With a wheel missing the last answer stands, since neither branch writes it.
    if (left && right) isGrounded = (left->IsLive() && left->IsGrounded()) || (right->IsLive() && right->IsGrounded());
}

void ZELK_Axle::OnPhysicsStep() {
    if (!CarController()) return;
    ReadInputs();
    Steer();
    HoldBurnout();
    SendToWheels();
}

void ZELK_Axle::ReadInputs() {
    const ZELK_CarController& car = *CarController();
    throttleInput = car.throttleInput_P;
    steerInput = car.steerInput_P;
    brakeInput = car.brakeInput_P;
    handbrakeInput = car.handbrakeInput_P;
    // Renewed in each step, so a wheel that was exchanged soon points to the axle that now holds
    // it.
    for (ZELK_WheelCollider* wheel : Wheels())
        if (wheel) wheel->connectedAxle = this;
}

// With the defaults, full steering and a step of 0.02 s, the target is 40 degrees and the angle
// moves by 3 at most, so it takes 14 steps from straight ahead.
void ZELK_Axle::Steer() { steerAngle = engine::StepTo(steerAngle, steerInput * maxSteerAngle, engine::Time::Delta() * steerSpeed * 150); }

bool ZELK_Axle::BurningOut() {
    ZELK_Input* const inputs = CarController()->Inputs();
    return inputs && inputs->IsBurningOut();
}

bool ZELK_Axle::ParkHeld() {
    const ZELK_Gearbox* const gearbox = CarController()->Gearbox();
    return gearbox && gearbox->ParkSelected();
}

// In a burnout the standing axle keeps its place, and the spinning one swings the car around it.
void ZELK_Axle::HoldBurnout() {
    if (!BurningOut()) {
        wasBurningOut = false;
        return;
    }
    if (!isPower) steerAngle = 0;

    ZELK_CarController& car = *CarController();
    engine::RigidBody* const body = car.Rigid();
    if (isGrounded && body) {
        Vector3 place = Host().Position();
        // Only with both wheels, because the centre of a single one would lie off to its side.
        if (leftWheelCollider && rightWheelCollider) TryGetWheelCenter(place);
        // The place is taken once, on the first grounded step, or the spring below would have
        // nothing to pull back to.
        if (!wasBurningOut || glm::distance(place, burnoutHoldPosition) > kMaxBurnoutDrift) burnoutHoldPosition = place;

        const Vector3 velocity = body->VelocityAt(place);
        Vector3 acceleration;
        if (isPower) {
            const ZELK_Input& inputs = *car.Inputs();
            const float side = this == car.FrontAxle() ? inputs.steerInput : -inputs.steerInput;
            const Vector3 right = car.Host().Right();
            // Drives the sideways speed towards a goal of 0.4 m/s at most: from rest, with full
            // throttle and steering, that asks for 3.2 m/s2.
            acceleration = right * ((side * inputs.throttleInput * 0.4f - glm::dot(velocity, right)) * 8);
        } else {
            // A damped spring: 0.1 m away and at rest, it pulls back with 10 m/s2.
            acceleration = (burnoutHoldPosition - place) * 100.0f - velocity * 20.0f;
        }
        body->AddForceAt(engine::ProjectOntoPlane(acceleration, engine::kUp) * body->mass, place);
    }
    // Losing the ground forgets the place, so the next landing takes a new one.
    wasBurningOut = isGrounded;
}

void ZELK_Axle::SendToWheels() {
    const bool burnout = BurningOut(), park = ParkHeld();

    // Torque is spent once. Without this a step with no new output would drive on with the old
    // torque, multiplied by powerMultiplier yet again.
    const float power = motorInputPending ? powerMultiplier : 0;
    motorInputPending = false;
    producedMotorTorqueNM_Left *= power;
    producedMotorTorqueNM_Right *= power;

    producedBrakeTorqueNM = brakeInput * maxBrakeTorque * brakeMultiplier;
    producedHandbrakeTorqueNM = handbrakeInput * maxBrakeTorque * handbrakeMultiplier;
    if (burnout) {
        producedBrakeTorqueNM = isPower ? 0 : maxBrakeTorque;
        producedHandbrakeTorqueNM = 0;
    }

    const bool brakes = isBrake || (burnout && !isPower);
    const bool handbrakes = isHandbrake && !burnout && handbrakeInput >= kHandbrakeThreshold;
    // Comes after the burnout's choice, so park also brakes a driven axle that was just set to 0.
    if (brakes && park) producedBrakeTorqueNM = maxBrakeTorque;
    if (handbrakes && park) producedHandbrakeTorqueNM = maxBrakeTorque;

    for (ZELK_WheelCollider* wheel : Wheels()) {
        if (!wheel) continue;
        if (isPower) wheel->AddMotorTorque(leftWheelCollider == wheel ? producedMotorTorqueNM_Left : producedMotorTorqueNM_Right);
        if (isSteer) wheel->ApplySteering(steerMultiplier * steerAngle);
        // Both brake torques are meant for the pair, so 5000 N m gives 2500 to each wheel; motor
        // torque already comes per side.
        if (brakes) wheel->AddBrakeTorque(producedBrakeTorqueNM / 2);
        if (handbrakes) wheel->AddHandbrakeTorque(producedHandbrakeTorqueNM / 2);
    }
}

// A second call before the step replaces the first, it does not add to it.
void ZELK_Axle::ReceiveOutput(float left, float right) {
    producedMotorTorqueNM_Left = left;
    producedMotorTorqueNM_Right = right;
    motorInputPending = true;
}

bool ZELK_Axle::TryGetWheelCenter(Vector3& center) const {
    const auto [left, right] = Wheels();
    center = {};
    if (!left && !right) return false;
    // A lone wheel stands in for the missing one, which makes the centre its own position.
    const Vector3 a = (left ? left : right)->Host().Position(), b = (right ? right : left)->Host().Position();
    center = (a + b) * 0.5f;
    return true;
}

void ZELK_Axle::CreateWheels() {
    const auto destroy = [](ZELK_WheelCollider& wheel) { engine::World::DestroyNow(&wheel.Host()); };
    // Must run before the new wheels are added, or it would destroy them too.
    Host().Each<ZELK_WheelCollider>(destroy, engine::Inactive::Include);
    leftWheelCollider = &Host().AddChild("WheelCollider_L").Add<ZELK_WheelCollider>();
    rightWheelCollider = &Host().AddChild("WheelCollider_R").Add<ZELK_WheelCollider>();
    for (ZELK_WheelCollider* wheel : Wheels()) wheel->connectedAxle = this;
}
