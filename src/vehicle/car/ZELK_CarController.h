#pragma once

#include "engine/core/AtStart.h"
#include "engine/core/Transient.h"
#include "vehicle/car/ZELK_MainComponent.h"

class ZELK_AI;
struct ZELK_BehaviorType;
class ZELK_TrailerController;

// What a vehicle does now. Written by its car controller in each physics step, read by everybody.
struct ZELK_VehicleState {
    float engineRPM = 0;
    int currentGear = 0;                       // 0: first; reverse has 0, too
    float currentGearRatio = 1;                // negative in reverse
    float lastGearRatio = 1;                   // of the highest gear
    float differentialRatio = 1;               // mean of the active differentials
    float speed = 0;                           // km/h, negative backwards
    float wheelRPM2Speed = 0;                  // km/h of the driven wheels
    float maximumSpeed = 0;                    // km/h at the red line in the highest gear
    float tractionWheelRPM2EngineRPM = 0;      // engine speed that belongs to the driven wheels; 0 when disengaged
    float targetWheelSpeedForCurrentGear = 0;  // km/h that belongs to the engine speed in this gear
    float producedEngineTorque = 0, producedGearboxTorque = 0, producedDifferentialTorque = 0;  // N m
    int direction = 1;                                                                          // -1 in reverse gear
    bool engineStarting = false, engineRunning = false;
    bool shiftingNow = false, NGearNow = false, reversingNow = false;
    float steerAngle = 0;  // degrees of the front axle, positive to the right

    // What the modules applied in the last step
    float fuelInput_V = 0, throttleInput_V = 0, brakeInput_V = 0, handbrakeInput_V = 0;  // 0..1
    float steerInput_V = 0;                                                              // -1..1
    float clutchInput_V = 0;                                                             // 0..1, 1: pressed
    float gearInput_V = 0;                                                               // 1 while a gear drives the wheels
    float nosInput_V = 0;                                                                // 0 or 1

    // What the driver asks for
    float throttleInput_P = 0, brakeInput_P = 0, handbrakeInput_P = 0, clutchInput_P = 0, nosInput_P = 0;  // 0..1
    float steerInput_P = 0;                                                                                // -1..1, positive to the right

    bool lowBeamLights = false, highBeamLights = false;
    bool indicatorsLeftLights = false, indicatorsRightLights = false, indicatorsAllLights = false;
};

// The vehicle, on the root of its tree. In each physics step it hands the driver's wishes to the modules, gathers what they
// made of them in the step before, and works out the numbers that everybody else reads.
class ZELK_CarController : public ZELK_MainComponent, public ZELK_VehicleState {
public:
    static constexpr int kExecutionOrder = -10;

    bool canControl = true;          // takes inputs; without, it brakes as its input module says
    bool externalControl = false;    // an AI, a script or a replay drives
    bool neverAutoRegister = false;  // becomes the player's vehicle by request only
    float impactMinImpulse = 1;      // N s, smallest blow that counts as an impact
    float impactCooldown = 0.5f;     // s between two impacts

    bool ineffectiveBehavior = false;  // no preset is ever applied
    bool useCustomBehavior = false;    // customBehaviorIndex instead of the preset chosen for all
    int customBehaviorIndex = -1;      // into the settings' behaviorTypes

    float minEngineRPM = 800, maxEngineRPM = 8000;  // idle and red line of the engine

    bool replaySuppressLiveContacts = false;  // collisions are counted and otherwise ignored
    int replaySuppressedContacts = 0;

    float physicalSpeed() const { return speed; }
    float absoluteSpeed() const { return speed < 0 ? -speed : speed; }
    bool IsGrounded();  // one axle at least
    bool IsControllableByPlayer();
    ZELK_AI* ActiveAI();                         // at the wheel; null: nobody, or one that is switched off
    ZELK_TrailerController* ConnectedTrailer();  // null: none is hitched

    // Whoever takes the vehicle from its driver for a while holds its control, and then releases it. Several may, in any order: what
    // SetCanControl has asked for last counts when nobody holds it any more.
    void SetCanControl(bool state);
    bool CanControlWhenFree() const { return *controlHolds > 0 ? controlWhenFree : canControl; }
    void HoldControl();
    void ReleaseControl();

    void StartEngine();  // at once, without cranking
    void KillEngine();
    void SetEngine(bool state);

    static void SetPendingNeverAutoRegister(bool value) { pendingNeverAutoRegister = value; }  // for the next one enabled
    static void ResetPendingNeverAutoRegister() { pendingNeverAutoRegister = false; }

    const ZELK_BehaviorType* GetVehicleBehaviorType();  // null: none
    void CheckBehavior();                               // applies it with the next physics step

    // Plays a contact that was recorded. Bits of filterFlags: 1 damage, 2 sparks.
    void ApplyRecordedImpact(engine::Vector3 worldPoint, engine::Vector3 worldNormal, engine::Vector3 worldImpulse, float relativeVelocity,
                             int filterFlags);
    void OnWheelDeflated();
    void OnWheelInflated();

    void CheckTorqueChainWiring();  // names each missing link in the log

    // Means over live wheels and active differentials; 0 when there are none.
    float GetFinalDriveRatio();
    float GetFinalDriveRatio(const ZELK_Axle* axle);
    float GetAverageDrivenWheelEngineRPM(float gearRatioMagnitude);
    float GetAverageDrivenWheelRPMSigned();
    float GetAverageDrivenWheelSpeed();                                                       // km/h
    float GetAverageDrivenWheelTargetSpeed(float targetEngineRPM, float gearRatioMagnitude);  // km/h
    static float GetAverageWheelSlip(const std::vector<engine::Ref<ZELK_Axle>>& poweredAxles);
    static float GetAverageWheelRPM(const std::vector<engine::Ref<ZELK_Axle>>& poweredAxles);
    static float GetAverageWheelRadius(const std::vector<engine::Ref<ZELK_Axle>>& poweredAxles);  // m
    static float GetAverageWheelRadius(const ZELK_Axle* poweredAxle);                             // m

    void OnEnable() override;
    void OnStart() override;
    void OnPhysicsStep() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnCollisionBegin(const engine::Collision& collision) override;
    void OnCollisionStay(const engine::Collision& collision) override;
    void OnCollisionEnd(const engine::Collision& collision) override;

private:
    bool HasAI();
    void ResetVehicle();

    void PlayerInputs();
    void VehicleInputs();
    float AppliedThrottle();
    float AppliedBrake();
    float AppliedSteering();
    float AppliedHandbrake();
    void Drivetrain();

    engine::Routine ApplyBehavior();
    void ApplyBehaviorToAids(const ZELK_BehaviorType& behavior);
    void ApplyBehaviorToWheels(const ZELK_BehaviorType& behavior, bool ownsSteering);

    inline static bool pendingNeverAutoRegister = false;
    inline static const engine::AtStart resetAtStart{&ResetPendingNeverAutoRegister};

    engine::Transient<int> controlHolds;
    bool controlWhenFree = true;  // while somebody holds it

    double _lastImpactTime = -999;  // s
};
