/*
 * Records a drive step by step and plays it back on the car. While recording, each physics step
 * adds one entry to the inputs, transforms and velocities of the take; ending it names the take,
 * saves it and makes it the clip to play. Playback sets the car at the first pose, then a routine
 * feeds one entry per physics step to the input, gearbox, lights and body. The mode decides which
 * of the two runs, and leaving playback has to give the controls back through OverrideVehicle.
 */
#include "vehicle/recorder/ZELK_Recorder.h"

#include "effects/lights/ZELK_Lights.h"
#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/recorder/ZELK_Records.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelSolver.h"

using namespace engine;

namespace {

// The clip may come from a file.
void Apply(const ZELK_Recorder::VehicleInput& step, ZELK_CarController& car, const Shared<ZELK_Inputs>& inputs) {
    *inputs = {.throttleInput = Clamp01(step.throttleInput),
               .brakeInput = Clamp01(step.brakeInput),
               .steerInput = Clamp(step.steerInput, -1, 1),
               .handbrakeInput = Clamp01(step.handbrakeInput),
               .clutchInput = Clamp01(step.clutchInput),
               .nosInput = Clamp01(step.nosInput)};
    // The same shared object is refilled in each step of a playback.
    if (ZELK_Input* const input = car.Inputs()) input->OverrideInputs(inputs);
    if (ZELK_Gearbox* const gearbox = car.Gearbox())
        gearbox->OverrideRecordedGear(step.currentGear, step.gearInput, static_cast<int>(step.gearState));
    if (ZELK_Lights* const lights = car.Lights()) {
        lights->lowBeamHeadlights = step.lowBeamHeadLightsOn;
        lights->highBeamHeadlights = step.highBeamHeadLightsOn;
        lights->indicatorsLeft = step.indicatorsLeft;
        lights->indicatorsRight = step.indicatorsRight;
        lights->indicatorsAll = step.indicatorsAll;
    }
}

}

void ZELK_Recorder::OnPhysicsStep() {
    ZELK_CarController* const car = CarController();
    if (mode == RecorderMode::Play) OverrideVehicle(true);
    if (mode == RecorderMode::Record && car && car->Rigid()) RecordStep(*car);
}

void ZELK_Recorder::Reload() {
    // Stop, and not just a change of mode, because the input and the gearbox are still overridden.
    if (mode == RecorderMode::Play) Stop();
    mode = RecorderMode::Neutral;
}

// Recording

void ZELK_Recorder::Record() {
    // Read before Reload, which sets the mode to neutral; afterwards a running recording could not
    // be told from none.
    const bool ends = mode == RecorderMode::Record;
    Reload();
    if (ends) return SaveRecord();
    mode = RecorderMode::Record;
    take = {};
}

// Needs a car with a body, which OnPhysicsStep checks before the call. The three lists must grow
// together, since playback reads inputs and velocities by the same index.
void ZELK_Recorder::RecordStep(ZELK_CarController& car) {
    take.inputs.push_back({.throttleInput = car.throttleInput_P,
                           .brakeInput = car.brakeInput_P,
                           .steerInput = car.steerInput_P,
                           .handbrakeInput = car.handbrakeInput_P,
                           .clutchInput = car.clutchInput_P,
                           .nosInput = car.nosInput_P,
                           .direction = car.direction,
                           .currentGear = car.currentGear,
                           .gearState = car.Gearbox() ? car.Gearbox()->currentGearState.gearState : ZELK_Gearbox::GearState::Park,
                           .NGear = car.NGearNow,
                           .lowBeamHeadLightsOn = car.lowBeamLights,
                           .highBeamHeadLightsOn = car.highBeamLights,
                           .indicatorsLeft = car.indicatorsLeftLights,
                           .indicatorsRight = car.indicatorsRightLights,
                           .indicatorsAll = car.indicatorsAllLights});
    take.transforms.push_back({car.Host().Position(), car.Host().Rotation()});
    take.rigids.push_back({car.Rigid()->Velocity(), car.Rigid()->AngularVelocity()});
}

void ZELK_Recorder::SaveRecord() {
    if (ZELKSettings().verboseLog) Log::Info("Record saved!");
    const std::shared_ptr<ZELK_Records> catalogue = ZELK_Records::Instance();
    const std::string& vehicle = (CarController() ? CarController()->Host() : Host()).name;

    // The catalogue may be shorter than it once was.
    std::size_t number = catalogue ? catalogue->records.size() : 0;
    // With two records in the catalogue the first try is 2_ and the vehicle's name; while that is
    // taken in the catalogue or on disk, the number goes up by one.
    do take.recordName = ToText(number++) + "_" + vehicle;
    while ((catalogue && catalogue->Has(take.recordName)) || ZELK_RecordIO::Exists(take.recordName));

    recorded = take;
    ZELK_RecordIO::Save(take);
    if (catalogue) catalogue->records.push_back(take);
    else Log::Warning("ZELK_Recorder: '" + take.recordName + "' is in no catalogue. Add the asset \"ZELK_Records\" to have it listed.");
}

// Playing

void ZELK_Recorder::Play(const RecordedClip& clip) {
    recorded = clip;
    if (ZELKSettings().verboseLog) Log::Info("Replaying record " + clip.recordName);
    Play();
}

void ZELK_Recorder::Play() {
    ZELK_CarController* const car = CarController();
    if (!recorded || !car) return;
    // Works as a switch: a call during playback ends it.
    if (mode == RecorderMode::Play) return Stop();

    // Must be set before the routine starts, as Repeat ends at once in any other mode.
    mode = RecorderMode::Play;
    if (!recorded->transforms.empty()) {
        const VehicleTransform& first = recorded->transforms.front();
        // If the place is not free the car stays where it is and the clip runs from there.
        if (RigidBody::CanStandAt(first.position, first.rotation)) {
            car->Host().SetPosition(first.position);
            car->Host().SetRotation(first.rotation);
        }
        ZELK_WheelSolver::ResetWheels(car);
    }
    repeating.Stop();
    repeating = StartRoutine(Repeat());
}

Routine ZELK_Recorder::Repeat() {
    const Shared<ZELK_Inputs> inputs;
    // Asked again after each wait, because the clip, the car or the mode may have changed
    // meanwhile. The shorter list ends the playback: 100 inputs with 98 velocities give 98 steps.
    const auto playable = [this](std::size_t step) {
        return mode == RecorderMode::Play && recorded && step < recorded->inputs.size() && step < recorded->rigids.size() &&
               CarController() && CarController()->Rigid();
    };
    for (std::size_t step = 0; playable(step); ++step) {
        ZELK_CarController& car = *CarController();
        OverrideVehicle(true);
        Apply(recorded->inputs[step], car, inputs);
        // Only velocities are written in each step; the pose follows from the physics, so later
        // transforms are not used here.
        car.Rigid()->SetVelocity(recorded->rigids[step].velocity);
        car.Rigid()->SetAngularVelocity(recorded->rigids[step].angularVelocity);
        co_await NextPhysicsStep();
    }
    mode = RecorderMode::Neutral;
    OverrideVehicle(false);
}

void ZELK_Recorder::Stop() {
    // A stopped routine does not get to its own last lines, so the mode and the controls are put
    // back here.
    repeating.Stop();
    mode = RecorderMode::Neutral;
    OverrideVehicle(false);
}

void ZELK_Recorder::OverrideVehicle(bool state) {
    ZELK_CarController* const car = CarController();
    if (ZELK_Input* const input = car ? car->Inputs() : nullptr) input->overridePlayerInputs = input->overrideExternalInputs = state;
    // Clears only the flag; the gearbox brings a leftover gear into range in its next step.
    if (ZELK_Gearbox* const gearbox = car ? car->Gearbox() : nullptr) gearbox->overrideGear = state;
}
