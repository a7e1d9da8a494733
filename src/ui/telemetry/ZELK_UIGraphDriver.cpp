/*
 * Feeds a graph with values of the player's car. Each frame pushes one sample per binding, while
 * the acceleration behind the g-forces is derived in the physics steps. Both paths call
 * FollowPlayer first, so that a change of car resets the stored motion before it is used. The two
 * curves are drawn on request, from the modules found below the car.
 */
#include "ui/telemetry/ZELK_UIGraphDriver.h"

#include "engine/core/Time.h"
#include "engine/physics/Gravity.h"
#include "engine/physics/RigidBody.h"
#include "ui/telemetry/ZELK_UIGraph.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

constexpr int kCurveSamples = 64;

// Null without a car or without such a module; the callers then leave the graph as it is.
template <class Module>
const Module* OfPlayer() {
    const ZELK_CarController* car = ZELK_Services::ZELKSceneManager().activePlayerVehicle.get();
    return car ? car->Host().FindBelow<Module>() : nullptr;
}

float MeanSlip(ZELK_CarController& car, float (ZELK_WheelCollider::*slip)()) {
    const auto& wheels = car.AllWheelColliders();
    float sum = 0;
    for (const Ref<ZELK_WheelCollider>& wheel : wheels)
        if (wheel) sum += (wheel.get()->*slip)();
    // An empty list gives 0 rather than a division by zero.
    return wheels.empty() ? 0 : sum / static_cast<float>(wheels.size());
}

}

void ZELK_UIGraphDriver::ShowTorqueCurve(int seriesIndex) {
    if (const auto* motor = OfPlayer<ZELK_Engine>(); motor && targetGraph)
        targetGraph->SetStaticCurve(seriesIndex, motor->NMCurve, motor->minEngineRPM, motor->maxEngineRPM, kCurveSamples);
}

void ZELK_UIGraphDriver::ShowSteeringCurve(int seriesIndex) {
    constexpr float kUpTo = 200;  // km/h
    if (const auto* input = OfPlayer<ZELK_Input>(); input && targetGraph)
        targetGraph->SetStaticCurve(seriesIndex, input->steeringCurve, 0, kUpTo, kCurveSamples);
}

Vector3 ZELK_UIGraphDriver::Velocity() const {
    RigidBody* body = _cachedVehicle ? _cachedVehicle->Rigid() : nullptr;
    return body ? body->Velocity() : Vector3{};
}

// Tells whether the car has changed. The new one is stored first because Velocity reads it;
// starting from its present speed keeps the difference between two cars from showing up as
// acceleration.
bool ZELK_UIGraphDriver::FollowPlayer() {
    ZELK_CarController* car = ZELKSceneManager().activePlayerVehicle.get();
    if (car == _cachedVehicle.get()) return false;
    _cachedVehicle = car;
    _previousVelocity = Velocity();
    _acceleration = {};
    return true;
}

void ZELK_UIGraphDriver::OnPhysicsStep() {
    // The step that notices a new car has no earlier velocity to compare with, so it ends here.
    if (FollowPlayer()) return;
    const Vector3 velocity = Velocity();
    // exchange hands out the old velocity and stores the new one. From 10 to 12 m/s in a step of
    // 0.02 s makes 100 m/s².
    _acceleration = (velocity - std::exchange(_previousVelocity, velocity)) / Time::Delta();
}

void ZELK_UIGraphDriver::OnFrame() {
    FollowPlayer();
    if (!targetGraph || !_cachedVehicle) return;
    for (const ChannelBinding& binding : bindings)
        targetGraph->PushSample(binding.targetSeriesIndex, Read(*_cachedVehicle, binding.channel));
}

float ZELK_UIGraphDriver::Read(ZELK_CarController& car, DataChannel channel) const {
    // The part of the acceleration along an axis of the car, in multiples of gravity: negative
    // against the axis, as when braking forwards. At time scale 0 it reads 0 instead of the last
    // value.
    const auto gAlong = [this](Vector3 axis) { return Time::scale > 0 ? glm::dot(_acceleration, axis) / kStandardGravity : 0; };
    switch (channel) {
        case DataChannel::EngineRPM: return car.engineRPM;
        case DataChannel::Speed: return car.speed;
        case DataChannel::ThrottleInput: return car.throttleInput_V;
        case DataChannel::BrakeInput: return car.brakeInput_V;
        case DataChannel::SteerInput: return car.steerInput_V;
        case DataChannel::ProducedTorque: return car.producedEngineTorque;
        case DataChannel::ForwardSlip: return MeanSlip(car, &ZELK_WheelCollider::ForwardSlip);
        case DataChannel::SidewaysSlip: return MeanSlip(car, &ZELK_WheelCollider::SidewaysSlip);
        case DataChannel::GForce_Longitudinal: return gAlong(car.Host().Forward());
        case DataChannel::GForce_Lateral: return gAlong(car.Host().Right());
    }
    return 0;
}
