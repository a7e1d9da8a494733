/*
 * Each method notes the present state as a step before anything changes it, and Restore runs the
 * steps backwards. Objects are held through Ref, and the steps that write to one first test that
 * it still exists.
 */
#include "selfcheck/ZELK_Undo.h"

#include "camera/ZELK_Camera.h"
#include "engine/core/Finally.h"
#include "engine/core/World.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"

using namespace engine;

void ZELK_Undo::Restore() {
    while (!steps.empty()) {
        // The step leaves the list before it runs, at the end of this block, so none runs twice.
        // Backwards matters: a scale set from 1 to 0.2 and then to 0.02 returns to 0.2, then to 1.
        const Finally putBack{std::move(steps.back())};
        steps.pop_back();
    }
}

void ZELK_Undo::SetEnabled(Component* component, bool enabled) {
    if (!component) return;
    Add([kept = Ref(component), was = component->Enabled()] {
        if (kept) kept->SetEnabled(was);
    });
    component->SetEnabled(enabled);
}

void ZELK_Undo::SetActive(SceneObject* object, bool active) {
    if (!object) return;
    Add([kept = Ref(object), was = object->Active()] {
        if (kept) kept->SetActive(was);
    });
    object->SetActive(active);
}

void ZELK_Undo::KeepInputs(ZELK_Input* input) {
    if (!input) return;
    // Noted first and so put back last, after the calls to OverrideInputs below.
    Keep(*input, &ZELK_Input::overrideExternalInputs);
    Add([kept = Ref(input), record = input->inputs, overridden = input->overridePlayerInputs] {
        if (!kept) return;
        kept->OverrideInputs(record);
        if (!overridden) kept->DisableOverrideInputs();
    });
}

void ZELK_Undo::KeepGear(ZELK_Gearbox* gearbox) {
    if (!gearbox) return;
    Add([kept = Ref(gearbox), gear = gearbox->currentGear, gearInput = gearbox->gearInput, state = gearbox->currentGearState.gearState,
         overridden = gearbox->overrideGear] {
        if (!kept) return;
        // A shift still running could otherwise change the gear after it was put back. Its flag is
        // then cleared by hand.
        kept->StopRoutines();
        kept->shiftingNow = false;
        kept->OverrideGear(gear, gearInput, state);
        // The override serves to put the gear back, and stays only if there was one before.
        if (!overridden) kept->DisableOverride();
    });
}

void ZELK_Undo::KeepEngine(ZELK_CarController& car) {
    if (!car.Engine()) return;
    Add([kept = Ref(&car), running = car.Engine()->engineRunning] {
        if (kept) kept->SetEngine(running);
    });
}

void ZELK_Undo::KeepMode(ZELK_Camera& camera) {
    Add([kept = Ref(&camera), mode = camera.cameraMode] {
        if (kept) kept->ChangeCamera(mode);
    });
}

void ZELK_Undo::Destroy(Object& made) {
    // Something made after a change is destroyed before that change is undone.
    Add([kept = Ref(&made)] { World::Destroy(kept); });
}
