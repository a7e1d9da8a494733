/*
 * Passes on the torque it receives, cut by how far the clutch is pressed: 1 lets nothing through,
 * 0 all of it. Each physics step first settles the input, unless it is overridden, and then raises
 * the output.
 */
#include "vehicle/drivetrain/ZELK_Clutch.h"

#include <algorithm>

#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Axle.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using engine::Clamp01;

void ZELK_Clutch::Reload() {
    receivedTorqueAsNM = producedTorqueAsNM = 0;
    clutchInput = clutchInputRaw = 1;
    outputEvent.Raise({0});  // what comes next must not go on with the last one
}

void ZELK_Clutch::OnPhysicsStep() {
    if (!CarController()) return;
    if (!overrideClutch) Input();
    Output();
}

bool ZELK_Clutch::HeldDown() {
    const ZELK_CarController* const car = CarController();
    if (!car) return false;
    // Either of the two handbrake values is enough, so the clutch stays down until both are below
    // 0.75.
    const bool handbraking = std::max(car->handbrakeInput_P, car->handbrakeInput_V) >= 0.75f;
    return (pressClutchWhileShiftingGears && car->shiftingNow) || (pressClutchWhileHandbraking && handbraking);
}

void ZELK_Clutch::Input() {
    if (forceToPressClutch || HeldDown()) {
        clutchInput = clutchInputRaw = 1;
    } else if (automaticClutch) {
        // An inertia of 0.5 gives a rate of 1 per second; the floor keeps the clutch moving even
        // at 1.
        const float rate = 2 * std::max(1 - clutchInertia, 0.1f);
        clutchInputRaw = engine::StepTo(clutchInputRaw, AutomaticTarget(), rate * engine::Time::Delta());
        // Only the output snaps to the ends. If the raw value did too, small steps away from an
        // end would be undone each time.
        clutchInput = clutchInputRaw > 0.98f ? 1 : clutchInputRaw < 0.02f ? 0 : clutchInputRaw;
    } else {
        clutchInput = clutchInputRaw = Clamp01(CarController()->clutchInput_P);
    }
}

// Engages with the throttle, and with the speed of the car as far as the wheels turn the engine fast enough.
float ZELK_Clutch::AutomaticTarget() {
    ZELK_CarController& car = *CarController();
    const float throttle = Clamp01(10 * car.throttleInput_P);
    // 0 up to a speed of 5, half at 10, full from 15.
    float engaged = Clamp01((car.absoluteSpeed() - 5) / 10);

    const ZELK_Gearbox* const gearbox = car.Gearbox();
    const float ratio = gearbox ? gearbox->EngagedRatio() : 0;
    if (ratio > 0) {
        const ZELK_Engine* const engine = car.Engine();
        // The +1 below keeps the range from being empty when engageRPM is not above this.
        const float low = 0.5f * (engine ? engine->minEngineRPM : engageRPM);
        engaged = std::min(engaged, engine::Fraction(low, std::max(engageRPM, low + 1), car.GetAverageDrivenWheelEngineRPM(ratio)));
    }

    // A throttle of 0.05 leaves 0.5, and half engaged by speed that becomes 0.25.
    float target = engine::Mix(1 - throttle, 0, engaged);
    if (car.throttleInput_P > 0.1f && car.engineRPM < engageRPM)
        target += 0.25f * std::min(1.0f, (engageRPM - car.engineRPM) / 100);  // or the engine would stall
    // The stall guard can add up to 0.25, reached 100 rpm below engageRPM.
    return Clamp01(target);
}

// Stored unclamped, so pass 0..1; Reload resets the value but leaves the override on.
void ZELK_Clutch::OverrideInput(float targetInput) {
    clutchInput = clutchInputRaw = targetInput;
    overrideClutch = true;
}

void ZELK_Clutch::Output() {
    // 300 N m with the clutch at 0.25 gives 225.
    producedTorqueAsNM = receivedTorqueAsNM * (1 - clutchInput);
    outputEvent.Raise({producedTorqueAsNM});
}
