#pragma once

#include <vector>

#include "engine/render/Light.h"
#include "vehicle/base/ZELK_Component.h"

namespace engine {
class Text;
}

// Moves what the driver sees: the steering wheel, the needles of engine and road speed, and the lights that come on with the low beams.
class ZELK_Visual_Dashboard : public ZELK_Component {
public:
    enum class SteeringWheelRotateAround { XAxis, YAxis, ZAxis };
    enum class RotateAround { X, Y, Z };

    struct RPMDial {
        engine::Ref<engine::SceneObject> dial;  // the needle
        float multiplier = 0.05f;               // degrees for each unit of the value, clockwise as seen along its axis
        RotateAround rotateAround = RotateAround::Z;
        engine::Quaternion dialOrgRotation;  // at the start, where it shows 0
        engine::Ref<engine::Text> text;      // optional: the value as a whole number

        void Init();
        void Update(float value) const;
    };

    struct InteriorLight {
        engine::Ref<engine::Light> lightSource;
        float intensity = 1;  // while the low beams are on
        engine::Light::Detail renderMode = engine::Light::Detail::Auto;

        void Init() const;
        void Update(bool on) const;
    };

    engine::Ref<engine::SceneObject> steeringWheel;  // may be replaced at any time
    SteeringWheelRotateAround steeringWheelRotateAround = SteeringWheelRotateAround::ZAxis;
    float steeringAngleMultiplier = 3;      // degrees of the wheel for each degree of the front axle
    float steeringAngleSmoother = 5;        // the higher, the sooner it follows
    bool continuousSteeringWheel = false;   // counts whole turns, instead of taking the shorter way
    float steeringWheelMaxSpeed = 210;      // degrees/s of a continuous wheel
    bool steeringWheelDrivenByRig = false;  // somebody else turns it, and reports the angle
    RPMDial rPMDial, speedDial;             // rpm, km/h
    std::vector<InteriorLight> interiorLights;

    // State of a continuous or reported wheel
    float steeringWheelAngle = 0;     // degrees about its axis, not wrapped
    float steeringWheelVelocity = 0;  // degrees/s

    engine::Vector3 SteeringWheelLocalAxis() const;  // against the chosen axis, so that a wheel before the driver turns right
    engine::Vector3 SteeringWheelWorldAxis() const;  // up without a wheel
    float GetSteeringWheelWrappedAngle();            // -180..180 degrees from its rest
    void ReportRigSteeringAngle(float angle, float deltaTime);

    void Validate();  // after a change by hand: a light that would stay dark gets intensity 1

    void OnCreate() override;
    void OnStart() override;
    void OnFrame() override;

private:
    struct Rest {
        engine::Ref<engine::SceneObject> wheel;
        engine::Quaternion rotation;  // local
    };

    void CaptureSteeringWheelRest();
    float ReadSteeringWheelAngle() const;
    engine::Quaternion Turned(float degrees) const;
    void SteeringWheel(float steerAngle);
    void UpdateContinuousSteeringWheel(float targetAngle, float dt);

    Rest rest;
    std::vector<Rest> previousSteeringWheelRests;  // a wheel that comes back was taken off turned
    bool wasContinuous = false;
    engine::Ref<engine::SceneObject> rigAngleOwner;  // the wheel of the last report
};
