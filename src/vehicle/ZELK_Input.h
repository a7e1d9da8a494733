#pragma once

#include <string>

#include "engine/core/Ref.h"
#include "engine/core/Shared.h"
#include "engine/math/Curve.h"
#include "input/ZELK_Inputs.h"
#include "vehicle/ZELK_Component.h"
#include "vehicle/ZELK_Gearbox.h"

class ZELK_Axle;

// Turns what a driver asks into what the car gets: once per frame, with dead zones and the aids that act on
// pedals and steering. The driver is the player, unless a script, the AI or a replay takes over.
class ZELK_Input : public ZELK_Component {
public:
    // Exclusive control of a car, until somebody else takes it. An empty handle is never valid.
    class ControlHandle {
    public:
        ControlHandle() = default;

        bool IsValid() const;
        explicit operator bool() const { return IsValid(); }
        engine::Object* Owner() const;                          // who holds the car now, may be somebody else
        bool Set(engine::Shared<ZELK_Inputs> newInputs);        // keeps the record, no copy; false: the car is lost
        void Release();

    private:
        friend class ZELK_Input;
        engine::Ref<ZELK_Input> input;
        int generation = 0;
    };

    engine::Shared<ZELK_Inputs> inputs;                 // the raw record; may be shared with its writer, may be absent

    float throttleInput = 0;                            // 0..1, processed like all six
    float steerInput = 0;                               // -1 left .. 1 right
    float brakeInput = 0;                               // 0..1
    float handbrakeInput = 0;                           // 0..1
    float clutchInput = 0;                              // 0..1, 1 = pedal down
    float nosInput = 0;                                 // 0..1

    engine::Curve steeringCurve{{{0, 1}, {100, 0.2f}, {200, 0.15f}}};       // km/h to the share of the steering that is kept
    bool steeringLimiter = true;                        // the wheel solver limits steering while the front slides
    float steeringLimiterMultiplier = 1;                // 0..1, strength of that
    bool gripSteeringLimit = true;                      // no more steering than the front tyres can use
    float gripSteeringMargin = 1;                       // 0..5 degrees above that
    bool counterSteering = true;                        // steers into a slide
    float counterSteerFactor = 0.5f;                    // 0..1
    bool autoReverse = true;                            // an automatic gearbox reverses when the brake is held at rest
    bool inverseThrottleBrakeOnReverse = true;          // pedals swap in reverse
    bool cutThrottleWhenShifting = true;
    bool burnout = true;                                // throttle and brake together at rest spin the powered axle

    engine::Ref<ZELK_Axle> BurnoutAxle;                 // state: the one powered axle of a running burnout
    bool burnoutActive = false;                         // state

    bool hillStartAssist = false;                       // holds the brake at rest on a slope
    float hillStartMinSlope = 2;                        // 0.5..20 degrees
    float hillStartSpeedThreshold = 1;                  // km/h, slower is at rest
    float hillStartReleaseThrottle = 0.25f;             // 0.05..1
    bool hillHoldActive = false;                        // state

    bool cruiseControl = false;                         // a touch of the brake switches it off
    float cruiseTargetSpeed = 80;                       // km/h
    float cruiseThrottleGain = 0.25f;                   // 0.01..1 throttle per km/h below the target

    bool applyBrakeOnDisable = false;                   // while the car cannot be controlled
    bool applyHandBrakeOnDisable = true;                // likewise

    float steeringDeadzone = 0.05f;                     // 0..0.2, like all six
    float throttleDeadzone = 0.05f;
    float brakeDeadzone = 0.05f;
    float handbrakeDeadzone = 0.05f;
    float nosDeadzone = 0.05f;
    float clutchDeadzone = 0.05f;

    bool overridePlayerInputs = false;                  // state: somebody else writes the record
    bool overrideExternalInputs = false;                // state: pedals and steering pass without the aids

    bool IsBurningOut() const;
    bool HasSolverSteeredWheels() const;
    void SetCruiseControl(bool state, float targetSpeed);
    void ResetInputs();
    void SetUpForAuthoring();                           // the steering curve of the settings

    // Control by others than the player.
    void OverrideInputs(engine::Shared<ZELK_Inputs> overridedInputs);       // takes it from any owner, with a warning
    void DisableOverrideInputs();
    ControlHandle AcquireControl(engine::Object* owner, bool bypassInputProcessing = true);
    bool IsControlled() const { return controlled; }
    engine::Object* ControlOwner() const { return controlOwner.get(); }
    int ControlGeneration() const { return controlGeneration; }

    // For the replay, which alone writes the inputs until it ends; what others write waits.
    void BeginReplayLock();
    void SetReplayInputs(engine::Shared<ZELK_Inputs> replayInputs);
    void EndReplayLock();
    bool ReplayLocked() const { return replayLocked; }

    static float ApplyDeadzone(float input, float deadzone);
    float LimitSteerToGrip(float steer) const;

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    void PlayerInputs();
    void UpdateBurnout();
    void VehicleControlledInputs();
    void CruiseControl();
    void HillStartAssist();

    void ReleaseControl(int generation);

    bool oldCanControl = false, oldExternalControl = false;         // the car's flags in the last frame
    bool wasPlayerInputs = false;

    engine::Ref<engine::Object> controlOwner;
    bool controlled = false;                            // stays true when the owner is destroyed, until the next frame
    int controlGeneration = 0;                          // counts the changes of ownership
    bool overrideExternalInputsBeforeControl = false;

    bool replayLocked = false;
    engine::Shared<ZELK_Inputs> shadowInputs{nullptr};  // what others wrote during a replay
    bool shadowOverridePlayerInputs = false, shadowOverrideExternalInputs = false;
    bool replayLockDeferredWriteLogged = false;
};
