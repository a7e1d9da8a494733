#pragma once

#include "vehicle/base/ZELK_Component.h"
#include "vehicle/drivetrain/ZELK_Output.h"

struct ZELK_ClutchTravel {
    float clutchInput = 1;     // 0..1, 1: fully pressed, no torque passes
    float clutchInputRaw = 1;  // before it snaps to 0 or 1
};

// Lets the engine's torque through to the gearbox, or part of it. An automatic one works its pedal by itself.
class ZELK_Clutch : public ZELK_Component, public ZELK_ClutchTravel {
public:
    static constexpr int kExecutionOrder = -6;

    bool automaticClutch = true;  // false: the driver's pedal
    float clutchInertia = 0.35f;  // 0..1, slowness of the automatic one
    float engageRPM = 1200;       // engine speed around which it engages
    bool forceToPressClutch = false;
    bool pressClutchWhileShiftingGears = true;
    bool pressClutchWhileHandbraking = true;

    float receivedTorqueAsNM = 0, producedTorqueAsNM = 0;  // N m

    ZELK_Event_Output outputEvent;  // to the gearbox

    bool HeldDown();  // by a shift or by the handbrake, as the two switches say
    void ReceiveOutput(const ZELK_Output& received) { receivedTorqueAsNM = received.NM; }

    bool overrideClutch = false;  // the clutch comes from outside
    void OverrideInput(float targetInput);
    void DisableOverride() { overrideClutch = false; }

    void Reload() override;
    void OnPhysicsStep() override;

private:
    void Input();
    float AutomaticTarget();
    void Output();
};
