/*
 * Spends and regains a charge measured in seconds of firing. OnFrame decides whether it fires and
 * moves the timer, while OnPhysicsStep only reads nosInUse and multiplies the engine's torque.
 */
#include "vehicle/drivetrain/ZELK_Nos.h"

#include "engine/core/Time.h"
#include "engine/math/Scalar.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/drivetrain/ZELK_Engine.h"

void ZELK_Nos::Reload() {
    nosInUse = false;
    regenerateTimer = 0;
    timer = durationTime;
    amount = 1;
}

// It fires from the engine's next step on.
void ZELK_Nos::OnPhysicsStep() {
    ZELK_Engine* const engine = nosInUse && CarController() ? CarController()->Engine() : nullptr;
    if (engine && engine->ActiveAndEnabled() && engine->engineRunning) engine->Multiply(torqueMultiplier);
}

void ZELK_Nos::OnFrame() {
    ZELK_CarController* const car = CarController();
    const ZELK_Engine* const engine = car ? car->Engine() : nullptr;
    if (!engine) return;

    const float dt = engine::Time::Delta();
    nosInUse = car->nosInput_P >= 0.5f && engine->engineRunning && car->throttleInput_V >= 0.5f && timer > 0;
    if (nosInUse) {
        // Use restarts the wait, so the charge grows again only after regenerateTime without
        // firing.
        regenerateTimer = 0;
        timer = std::max(0.0f, timer - dt);
        if (timer == 0 && !_nosEmptyFired) {
            _nosEmptyFired = true;
            ZELK_Events::Event_OnZELKNosEmpty(*car);
        }
    }

    if (regenerateTimer < regenerateTime) regenerateTimer += dt;
    if (regenerateTimer >= regenerateTime) timer += dt * regenerateRate;
    timer = engine::Clamp(timer, 0, durationTime);
    amount = durationTime > 0 ? timer / durationTime : 0;
    // The event is armed again only above 5 percent, 0.15 s of a 3 s charge, so a nearly empty
    // charge does not raise it again and again.
    if (amount > 0.05f) _nosEmptyFired = false;
}
