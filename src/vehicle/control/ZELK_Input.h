#pragma once

#include <string>
#include <string_view>

#include "engine/core/Ref.h"
#include "engine/core/Shared.h"
#include "engine/math/Curve.h"
#include "input/ZELK_Inputs.h"
#include "vehicle/base/ZELK_Component.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

class ZELK_Axle;
class ZELK_Lights;
class ZELK_Recorder;
class ZELK_Stability;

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
        engine::Object* Owner() const;                    // who holds the car now, may be somebody else
        bool Set(engine::Shared<ZELK_Inputs> newInputs);  // keeps the record, no copy; false: the car is lost
        void Release();

    private:
        friend class ZELK_Input;
        engine::Ref<ZELK_Input> input;
        int generation = 0;
    };

    engine::Shared<ZELK_Inputs> inputs;  // the raw record; may be shared with its writer, may be absent

    float throttleInput = 0;   // 0..1, processed like all six
    float steerInput = 0;      // -1 left .. 1 right
    float brakeInput = 0;      // 0..1
    float handbrakeInput = 0;  // 0..1
    float clutchInput = 0;     // 0..1, 1 = pedal down
    float nosInput = 0;        // 0..1

    engine::Curve steeringCurve{{{0, 1}, {100, 0.2f}, {200, 0.15f}}};  // km/h to the share of the steering that is kept
    bool steeringLimiter = true;                                       // the wheel solver limits steering while the front slides
    float steeringLimiterMultiplier = 1;                               // 0..1, strength of that
    bool gripSteeringLimit = true;                                     // no more steering than the front tyres can use
    float gripSteeringMargin = 1;                                      // 0..5 degrees above that
    bool counterSteering = true;                                       // steers into a slide
    float counterSteerFactor = 0.5f;                                   // 0..1
    bool autoReverse = true;                                           // an automatic gearbox reverses when the brake is held at rest
    bool inverseThrottleBrakeOnReverse = true;                         // pedals swap in reverse
    bool cutThrottleWhenShifting = true;
    bool burnout = true;  // throttle and brake together at rest spin the powered axle

    engine::Ref<ZELK_Axle> BurnoutAxle;  // state: the one powered axle of a running burnout
    bool burnoutActive = false;          // state

    bool hillStartAssist = false;            // holds the brake at rest on a slope
    float hillStartMinSlope = 2;             // 0.5..20 degrees
    float hillStartSpeedThreshold = 1;       // km/h, slower is at rest
    float hillStartReleaseThrottle = 0.25f;  // 0.05..1
    bool hillHoldActive = false;             // state

    bool cruiseControl = false;        // a touch of the brake switches it off
    float cruiseTargetSpeed = 80;      // km/h
    float cruiseThrottleGain = 0.25f;  // 0.01..1 throttle per km/h below the target

    bool applyBrakeOnDisable = false;     // while the car cannot be controlled
    bool applyHandBrakeOnDisable = true;  // likewise

    float steeringDeadzone = 0.05f;  // 0..0.2, like all six
    float throttleDeadzone = 0.05f;
    float brakeDeadzone = 0.05f;
    float handbrakeDeadzone = 0.05f;
    float nosDeadzone = 0.05f;
    float clutchDeadzone = 0.05f;

    bool overridePlayerInputs = false;    // state: somebody else writes the record
    bool overrideExternalInputs = false;  // state: pedals and steering pass without the aids

    bool IsBurningOut();
    bool HasSolverSteeredWheels();
    void SetCruiseControl(bool state, float targetSpeed);
    void ResetInputs();
    void SetUpForAuthoring();  // the steering curve of the settings

    // Control by others than the player. Without a handle, the record is handed in anew in each frame: a preset takes it away.
    void OverrideInputs(engine::Shared<ZELK_Inputs> overridedInputs);  // takes it from any owner, with a warning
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
    float LimitSteerToGrip(float steer);

    void Reload() override { ResetInputs(); }
    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

private:
    void ReleaseOfDestroyedOwner();
    void ForgetInputsWhenControlChanges();
    void PlayerInputs();
    void ApplyDeadzones();
    void UpdateBurnout();
    void VehicleControlledInputs();
    void AutoReverse(bool reversing);
    void ThrottleWhileShifting();
    void SwapPedals();
    void CounterSteer();
    void CruiseControl();
    void HillStartAssist();

    // The player's buttons

    template <class Visit>
    static void EachPlayerEvent(Visit visit);
    ZELK_CarController* PlayersCar();  // null: somebody else drives it
    ZELK_Gearbox* PlayersGearbox();
    ZELK_Lights* PlayersLights();
    ZELK_Recorder* PlayersRecorder();
    void Toggle(bool& flag, std::string_view name);
    void Toggle(bool ZELK_Stability::*aid, std::string_view name);
    void ToggleIndicators(bool ZELK_Lights::*kind, std::string_view name);
    void Inform(std::string_view text);  // a short message on the screen

    void ZELK_InputManager_OnStartEngine();
    void ZELK_InputManager_OnStopEngine();
    void ZELK_InputManager_OnSteeringHelper();
    void ZELK_InputManager_OnTractionHelper();
    void ZELK_InputManager_OnAngularDragHelper();
    void ZELK_InputManager_OnABS();
    void ZELK_InputManager_OnESP();
    void ZELK_InputManager_OnTCS();
    void ZELK_InputManager_OnGearShiftedUp();
    void ZELK_InputManager_OnGearShiftedDown();
    void ZELK_InputManager_OnGearShiftedTo(int gear);
    void ZELK_InputManager_OnGearShiftedToN();
    void ZELK_InputManager_OnGearToggle(ZELK_Gearbox::TransmissionType type);
    void ZELK_InputManager_OnAutomaticGearChanged(ZELK_Gearbox::SemiAutomaticDNRPGear gear);
    void ZELK_InputManager_OnPressedLowBeamLights();
    void ZELK_InputManager_OnPressedHighBeamLights();
    void ZELK_InputManager_OnPressedLeftIndicatorLights();
    void ZELK_InputManager_OnPressedRightIndicatorLights();
    void ZELK_InputManager_OnPressedIndicatorLights();
    void ZELK_InputManager_OnTrailerDetach();
    void KWEP_InputManager_OnRecord();
    void KWEP_InputManager_OnReplay();

    // Who drives

    std::string VehicleName();
    void ForgetOwner();
    void ReleaseControl(int generation);
    void WriteInputs(engine::Shared<ZELK_Inputs> record);  // these three wait while a replay plays
    void WriteOverridePlayerInputs(bool state);
    void WriteOverrideExternalInputs(bool state);
    void NoteDeferredWrite();

    bool oldCanControl = false, oldExternalControl = false;  // the car's flags in the last frame
    bool wasPlayerInputs = false;                            // or a script's, in the last frame

    engine::Ref<engine::Object> controlOwner;
    std::string controlOwnerName;  // for the log
    bool controlled = false;       // a destroyed owner holds the car until the next frame
    int controlGeneration = 0;     // counts the changes of ownership
    bool overrideExternalInputsBeforeControl = false;

    bool replayLocked = false;
    engine::Shared<ZELK_Inputs> shadowInputs{nullptr};  // what others wrote during a replay
    bool shadowOverridePlayerInputs = false, shadowOverrideExternalInputs = false;
    bool replayLockDeferredWriteLogged = false;
};
