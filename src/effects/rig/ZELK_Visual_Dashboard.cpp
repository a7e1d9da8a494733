#include "effects/rig/ZELK_Visual_Dashboard.h"

#include <algorithm>
#include <cmath>

#include "effects/lights/ZELK_Lights.h"
#include "engine/core/Strings.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/math/Smoothing.h"
#include "engine/ui/Text.h"
#include "vehicle/car/ZELK_CarController.h"

using namespace engine;

namespace {

constexpr Vector3 kAxes[]{kRight, kUp, kForward};
constexpr float kSmoothTime = 0.45f, kLeastSmoothTime = 0.01f;  // s of a continuous wheel; the first at a smoother of 1
constexpr float kDirectRate = 3;                                // 1/s of a direct wheel, likewise

}

void ZELK_Visual_Dashboard::OnCreate() {
    ZELK_Component::OnCreate();
    if (steeringWheel) CaptureSteeringWheelRest();
}

void ZELK_Visual_Dashboard::OnStart() {
    ZELK_Component::OnStart();
    rPMDial.Init();
    speedDial.Init();
    for (const InteriorLight& light : interiorLights) light.Init();
}

void ZELK_Visual_Dashboard::OnFrame() {
    ZELK_CarController* const car = CarController();
    if (!car) return;
    SteeringWheel(car->steerAngle);
    rPMDial.Update(car->engineRPM);
    speedDial.Update(car->absoluteSpeed());
    if (const ZELK_Lights* const lights = car->Lights())
        for (const InteriorLight& light : interiorLights) light.Update(lights->lowBeamHeadlights);
}

void ZELK_Visual_Dashboard::Validate() {
    for (InteriorLight& light : interiorLights)
        if (light.intensity < 0.01f) light.intensity = 1;
}

// The steering wheel

Vector3 ZELK_Visual_Dashboard::SteeringWheelLocalAxis() const { return -kAxes[static_cast<int>(steeringWheelRotateAround)]; }

Vector3 ZELK_Visual_Dashboard::SteeringWheelWorldAxis() const {
    return steeringWheel ? steeringWheel->DirectionToWorld(SteeringWheelLocalAxis()) : kUp;
}

void ZELK_Visual_Dashboard::CaptureSteeringWheelRest() {
    if (rest.wheel == steeringWheel) return;
    std::vector<Rest>& previous = previousSteeringWheelRests;
    const auto isCurrent = [this](const Rest& one) { return one.wheel == steeringWheel; };
    const auto known = std::ranges::find_if(previous, isCurrent);
    const Rest next = known != previous.end() ? *known : Rest{steeringWheel, steeringWheel->LocalRotation()};

    std::erase_if(previous, [&](const Rest& one) { return !one.wheel || isCurrent(one); });
    if (rest.wheel) previous.push_back(rest);
    rest = next;
    wasContinuous = false;
}

// The twist of a swing-twist decomposition
float ZELK_Visual_Dashboard::ReadSteeringWheelAngle() const {
    const Quaternion turn = glm::inverse(rest.rotation) * steeringWheel->LocalRotation();
    return Wrap180(glm::degrees(2 * std::atan2(glm::dot(Vector3(turn.x, turn.y, turn.z), SteeringWheelLocalAxis()), turn.w)));
}

float ZELK_Visual_Dashboard::GetSteeringWheelWrappedAngle() {
    if (!steeringWheel) return 0;
    if (steeringWheelDrivenByRig && rigAngleOwner == steeringWheel) return Wrap180(steeringWheelAngle);
    CaptureSteeringWheelRest();
    return ReadSteeringWheelAngle();
}

void ZELK_Visual_Dashboard::ReportRigSteeringAngle(float angle, float deltaTime) {
    if (!steeringWheelDrivenByRig) return;
    steeringWheelVelocity = deltaTime > 0 ? (angle - steeringWheelAngle) / deltaTime : 0;
    rigAngleOwner = steeringWheel;
    steeringWheelAngle = angle;
}

Quaternion ZELK_Visual_Dashboard::Turned(float degrees) const { return rest.rotation * TurnAbout(SteeringWheelLocalAxis(), degrees); }

void ZELK_Visual_Dashboard::SteeringWheel(float steerAngle) {
    if (!steeringWheel) return;
    CaptureSteeringWheelRest();
    if (steeringWheelDrivenByRig) return;

    const float target = steerAngle * steeringAngleMultiplier, dt = Time::Delta();
    if (continuousSteeringWheel) return UpdateContinuousSteeringWheel(target, dt);
    wasContinuous = false;
    steeringWheel->SetLocalRotation(Mix(steeringWheel->LocalRotation(), Turned(target), dt * steeringAngleSmoother * kDirectRate));
}

void ZELK_Visual_Dashboard::UpdateContinuousSteeringWheel(float targetAngle, float dt) {
    if (!wasContinuous) {
        steeringWheelAngle = ReadSteeringWheelAngle();
        steeringWheelVelocity = 0;
        wasContinuous = true;
    }
    if (dt <= 0 || steeringAngleSmoother <= 0) return;
    const float smoothTime = std::max(kSmoothTime / steeringAngleSmoother, kLeastSmoothTime);
    steeringWheelAngle = Follow(steeringWheelAngle, targetAngle, steeringWheelVelocity, smoothTime, dt, steeringWheelMaxSpeed);
    steeringWheel->SetLocalRotation(Turned(steeringWheelAngle));
}

// Dials and lights

void ZELK_Visual_Dashboard::RPMDial::Init() {
    if (dial) dialOrgRotation = dial->LocalRotation();
}

void ZELK_Visual_Dashboard::RPMDial::Update(float value) const {
    if (!dial) return;
    dial->SetLocalRotation(dialOrgRotation * TurnAbout(kAxes[static_cast<int>(rotateAround)], -multiplier * value));
    if (text) text->Set(ToText(value, "0"));
}

void ZELK_Visual_Dashboard::InteriorLight::Init() const {
    if (lightSource) lightSource->detail = renderMode;
}

void ZELK_Visual_Dashboard::InteriorLight::Update(bool on) const {
    if (!lightSource) return;
    lightSource->SetEnabled(true);
    lightSource->intensity = on ? intensity : 0;
}
