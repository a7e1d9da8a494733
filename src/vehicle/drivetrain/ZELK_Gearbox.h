#pragma once

#include <vector>

#include "vehicle/base/ZELK_Component.h"
#include "vehicle/drivetrain/ZELK_Output.h"

struct ZELK_GearSelection {
    enum class SemiAutomaticDNRPGear { D, N, R, P };
    struct CurrentGearState {
        enum class GearState { Park, InReverseGear, Neutral, InForwardGear };
        GearState gearState = GearState::InForwardGear;
    };

    SemiAutomaticDNRPGear automaticGearSelector = SemiAutomaticDNRPGear::D;  // of Automatic_DNRP

    int currentGear = 0;  // into gearRatios; reverse has 0, too
    CurrentGearState currentGearState;
    float gearInput = 0;  // 1: a gear drives the wheels
    bool shiftingNow = false;
    bool chosenBySelector = false;  // currentGearState comes from automaticGearSelector
    int TargetGear = 0;             // of the shift, -1: reverse
    float lastTimeShifted = 0;      // s until the next automatic shift
};

// Holds the gears, shifts them, by itself if it is an automatic one, and passes the clutch's torque on by the ratio.
class ZELK_Gearbox : public ZELK_Component, public ZELK_GearSelection {
public:
    static constexpr int kExecutionOrder = -5;

    enum class TransmissionType { Manual, Automatic, Automatic_DNRP };

    using GearState = CurrentGearState::GearState;

    TransmissionType transmissionType = TransmissionType::Automatic;

    std::vector<float> gearRatios{4.35f, 2.5f, 1.66f, 1.23f, 1, 0.85f};  // first gear first
    bool useDedicatedReverseRatio = false;                               // else reverse has the ratio of the first gear
    float reverseGearRatio = 0;                                          // positive
    float maxSpeedToShiftReverse = 20;                                   // km/h
    GearState defaultGearState = GearState::InForwardGear;

    float shiftingTime = 0.2f;    // s without drive
    float shiftThreshold = 0.8f;  // 0..1, share of a gear's target speed from which it may shift up
    float shiftUpRPM = 5500, shiftDownRPM = 2750;
    bool dontShiftTimer = true;  // a second between two automatic shifts

    // Throttle of its own during a shift, to meet the speed of the next gear
    bool revMatchOnShift = false;
    float revMatchStrength = 1;               // 0..1 over the driver's pedal
    float revMatchGain = 0.001f;              // throttle per rpm that is missing
    float shiftThrottleHold = 0.5f;           // share of the throttle at the shift's start that is held ...
    float shiftThrottleHoldFraction = 0.45f;  // ... during this share of the shift
    float revMatchFlareRise = 400;            // rpm that it may rise meanwhile
    float revMatchLimiterHeadroom = 250;      // rpm that it stays below the red line
    float maxShiftThrottle = 1;               // 0..1

    // State of the last step
    bool forceToNGear = false, forceToRGear = false;
    float receivedTorqueAsNM = 0, producedTorqueAsNM = 0;  // N m

    ZELK_Event_Output outputEvent;  // to every differential

    float CurrentGearRatio() const;  // negative in reverse, 0 without gears
    float EngagedRatio() const;      // without sign; 0 while no gear ties engine and wheels
    float ReverseGearRatio() const;  // positive
    float LastForwardGearRatio() const;
    bool ParkSelected() const {  // an automatic one holds the car
        return transmissionType == TransmissionType::Automatic_DNRP && automaticGearSelector == SemiAutomaticDNRPGear::P;
    }
    bool IsInReverseGear() const { return currentGearState.gearState == GearState::InReverseGear; }
    const std::vector<float>& TargetSpeeds();  // km/h that belong to each gear
    std::vector<float> GearRPMs();             // red line / ratio, by gear

    // Each is ignored when it cannot be: during a shift, by the selector, too fast for reverse.
    void ShiftUp();
    void ShiftDown();  // from the first gear to reverse
    void ShiftReverse();
    void ShiftToGear(int gear);  // -1: reverse
    void ShiftToN();             // and back again
    void FinishShift();          // at once; also one that an override has cut off

    bool TryGetShiftThrottle(float currentEngineRPM, float rawPedal, float& throttle);  // false: the driver's pedal holds
    void InitGears(int totalGears);                                                     // usual ratios for 1 to 8 gears
    void ReceiveOutput(const ZELK_Output& received) { receivedTorqueAsNM = received.NM; }

    bool overrideGear = false;  // the gear comes from outside
    void OverrideGear(int targetGear, float targetGearInput, GearState gearState);
    void OverrideRecordedGear(int gear, float recordedGearInput, int gearState);  // from a file: held to what this gearbox has
    void DisableOverride();

    void Reload() override;
    void OnPhysicsStep() override;
    void OnFrame() override;

private:
    void ChooseGearState();
    void FollowSelector();
    void AutomaticShifts();
    bool WantsShiftUp();
    int EligibleGear();
    int DownshiftGear();
    bool SelectorAllows(SemiAutomaticDNRPGear needed) const;
    void StartShift(int gear);
    engine::Routine Shift(int gear);
    int InRange(int gear) const;
    void Output();

    engine::RoutineHandle shift;
    std::vector<float> targetSpeeds;  // km/h
    float shiftEntryThrottle = 0, shiftEntryRPM = 0;
    double shiftStartTime = 0;  // s
};
