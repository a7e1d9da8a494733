// The player's buttons: each event of the input manager goes to the module that it is meant for.

#include <string>

#include "effects/lights/ZELK_Lights.h"
#include "engine/core/Strings.h"
#include "input/ZELK_InputManager.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/control/ZELK_Stability.h"
#include "vehicle/drivetrain/ZELK_Engine.h"
#include "vehicle/recorder/ZELK_Recorder.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "vehicle/trailer/ZELK_TrailerAttacher.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

// Links the input manager's events to the handlers that carry out the player's button presses. One
// list pairs each event with its handler, and OnEnable and OnDisable both walk it, so what is
// added is also what is removed. A handler first fetches its module by way of PlayersCar, which
// gives null unless the player controls the car, and the press is then dropped without a message.
// Otherwise it acts on the engine, stability, gearbox, lights, trailer or recorder and reports
// through Inform. The stability switches are only flipped here; ZELK_Stability reads them in its
// own physics step.
template <class Visit>
void ZELK_Input::EachPlayerEvent(Visit visit) {
    using Manager = ZELK_InputManager;
    visit(Manager::OnStartEngine, &ZELK_Input::ZELK_InputManager_OnStartEngine);
    visit(Manager::OnStopEngine, &ZELK_Input::ZELK_InputManager_OnStopEngine);
    visit(Manager::OnSteeringHelper, &ZELK_Input::ZELK_InputManager_OnSteeringHelper);
    visit(Manager::OnTractionHelper, &ZELK_Input::ZELK_InputManager_OnTractionHelper);
    visit(Manager::OnAngularDragHelper, &ZELK_Input::ZELK_InputManager_OnAngularDragHelper);
    visit(Manager::OnABS, &ZELK_Input::ZELK_InputManager_OnABS);
    visit(Manager::OnESP, &ZELK_Input::ZELK_InputManager_OnESP);
    visit(Manager::OnTCS, &ZELK_Input::ZELK_InputManager_OnTCS);
    visit(Manager::OnGearShiftedUp, &ZELK_Input::ZELK_InputManager_OnGearShiftedUp);
    visit(Manager::OnGearShiftedDown, &ZELK_Input::ZELK_InputManager_OnGearShiftedDown);
    visit(Manager::OnGearShiftedTo, &ZELK_Input::ZELK_InputManager_OnGearShiftedTo);
    visit(Manager::OnGearShiftedToN, &ZELK_Input::ZELK_InputManager_OnGearShiftedToN);
    visit(Manager::OnGearToggle, &ZELK_Input::ZELK_InputManager_OnGearToggle);
    visit(Manager::OnAutomaticGear, &ZELK_Input::ZELK_InputManager_OnAutomaticGearChanged);
    visit(Manager::OnPressedLowBeamLights, &ZELK_Input::ZELK_InputManager_OnPressedLowBeamLights);
    visit(Manager::OnPressedHighBeamLights, &ZELK_Input::ZELK_InputManager_OnPressedHighBeamLights);
    visit(Manager::OnPressedLeftIndicatorLights, &ZELK_Input::ZELK_InputManager_OnPressedLeftIndicatorLights);
    visit(Manager::OnPressedRightIndicatorLights, &ZELK_Input::ZELK_InputManager_OnPressedRightIndicatorLights);
    visit(Manager::OnPressedIndicatorLights, &ZELK_Input::ZELK_InputManager_OnPressedIndicatorLights);
    visit(Manager::OnTrailerDetach, &ZELK_Input::ZELK_InputManager_OnTrailerDetach);
    visit(Manager::OnRecord, &ZELK_Input::KWEP_InputManager_OnRecord);
    visit(Manager::OnReplay, &ZELK_Input::KWEP_InputManager_OnReplay);
}

void ZELK_Input::OnEnable() {
    ZELK_Component::OnEnable();
    // Without a car the two old values keep what they held, but the events are still added below.
    if (const ZELK_CarController* car = CarController()) {
        oldCanControl = car->canControl;
        oldExternalControl = car->externalControl;
    }
    // Both parameters are auto because the pairs differ in type: OnGearShiftedTo carries an int
    // and OnGearToggle a TransmissionType, while most of the others carry nothing.
    EachPlayerEvent([this](auto& event, auto handler) { event.Add(*this, handler); });
}

void ZELK_Input::OnDisable() {
    ZELK_Component::OnDisable();
    // Remove needs the same object and handler that Add got, which the shared list ensures.
    EachPlayerEvent([this](auto& event, auto handler) { event.Remove(*this, handler); });
}

ZELK_CarController* ZELK_Input::PlayersCar() {
    ZELK_CarController* car = CarController();
    // Null stands for both "no car" and "not the player's to control", so callers need a single
    // check.
    return car && car->IsControllableByPlayer() ? car : nullptr;
}

void ZELK_Input::Inform(std::string_view text) {
    // The setting is checked here alone, so handlers build their text in any case and need not ask
    // for it.
    if (ZELKSettings().useInputDebugger) ZELK_Events::Event_OnZELKUIInformer(std::string(text));
}

// Engine

void ZELK_Input::ZELK_InputManager_OnStartEngine() {
    ZELK_CarController* car = PlayersCar();
    ZELK_Engine* engine = car ? car->Engine() : nullptr;
    if (!engine) return;
    // The start event works as a switch: if the engine already runs, it is stopped instead.
    if (engine->engineRunning) {
        Inform("Killing Engine");
        engine->StopEngine();
    } else {
        Inform("Starting Engine");
        engine->StartEngine();
    }
}

void ZELK_Input::ZELK_InputManager_OnStopEngine() {
    ZELK_CarController* car = PlayersCar();
    ZELK_Engine* engine = car ? car->Engine() : nullptr;
    if (!engine) return;
    // Unlike the start event this one never starts anything, and it does not look at
    // engineRunning, so the message also comes when the engine was already off.
    engine->StopEngine();
    Inform("Stopped Engine");
}

// Aids

void ZELK_Input::Toggle(bool ZELK_Stability::*aid, std::string_view name) {
    ZELK_CarController* car = PlayersCar();
    ZELK_Stability* stability = car ? car->Stability() : nullptr;
    // The pointer to member picks the field in this car's module. The result is a bool reference,
    // so the call goes to the other overload, which flips the field in place.
    if (stability) Toggle(stability->*aid, name);
}

void ZELK_Input::Toggle(bool& flag, std::string_view name) {
    // Flipped before the message is built, so the text names the new state: a flag that was false
    // is reported as true.
    flag = !flag;
    Inform("Switched " + std::string(name) + " To " + engine::ToText(flag));
}

void ZELK_Input::ZELK_InputManager_OnSteeringHelper() { Toggle(&ZELK_Stability::steeringHelper, "Steering Helper"); }
void ZELK_Input::ZELK_InputManager_OnTractionHelper() { Toggle(&ZELK_Stability::tractionHelper, "Traction Helper"); }
void ZELK_Input::ZELK_InputManager_OnAngularDragHelper() { Toggle(&ZELK_Stability::angularDragHelper, "Angular Drag Helper"); }
void ZELK_Input::ZELK_InputManager_OnABS() { Toggle(&ZELK_Stability::ABS, "ABS"); }
void ZELK_Input::ZELK_InputManager_OnESP() { Toggle(&ZELK_Stability::ESP, "ESP"); }
void ZELK_Input::ZELK_InputManager_OnTCS() { Toggle(&ZELK_Stability::TCS, "TCS"); }

// Gears

ZELK_Gearbox* ZELK_Input::PlayersGearbox() {
    ZELK_CarController* car = PlayersCar();
    return car ? car->Gearbox() : nullptr;
}

void ZELK_Input::ZELK_InputManager_OnGearShiftedUp() {
    ZELK_Gearbox* gearbox = PlayersGearbox();
    if (!gearbox) return;
    // A press during a shift is dropped, not queued, since two shifts must not overlap. The
    // message is sent either way.
    if (!gearbox->shiftingNow) gearbox->ShiftUp();
    Inform("Shifted Up");
}

void ZELK_Input::ZELK_InputManager_OnGearShiftedDown() {
    ZELK_Gearbox* gearbox = PlayersGearbox();
    if (!gearbox) return;
    if (!gearbox->shiftingNow) gearbox->ShiftDown();
    Inform("Shifted Down");
}

void ZELK_Input::ZELK_InputManager_OnGearShiftedTo(int gear) {
    ZELK_Gearbox* gearbox = PlayersGearbox();
    if (!gearbox) return;
    if (!gearbox->shiftingNow) gearbox->ShiftToGear(gear);
    // Names the gear that was asked for; it is not read back from the gearbox.
    Inform("Shifted To: " + std::to_string(gear));
}

void ZELK_Input::ZELK_InputManager_OnGearShiftedToN() {
    ZELK_Gearbox* gearbox = PlayersGearbox();
    if (!gearbox) return;
    if (!gearbox->shiftingNow) gearbox->ShiftToN();
    // The state is read after the call, because the same button may lead into neutral or out of
    // it. Any state but Neutral is reported as "Shifted From N".
    Inform(gearbox->currentGearState.gearState == ZELK_Gearbox::GearState::Neutral ? "Shifted To N" : "Shifted From N");
}

void ZELK_Input::ZELK_InputManager_OnGearToggle(ZELK_Gearbox::TransmissionType type) {
    ZELK_Gearbox* gearbox = PlayersGearbox();
    if (!gearbox) return;
    // Only sets the type, so it need not wait for a running shift as the shifting handlers do.
    gearbox->transmissionType = type;
    Inform("Automatic Gearbox = " + engine::ToText(type));
}

void ZELK_Input::ZELK_InputManager_OnAutomaticGearChanged(ZELK_Gearbox::SemiAutomaticDNRPGear gear) {
    ZELK_Gearbox* gearbox = PlayersGearbox();
    if (!gearbox) return;
    // The selector belongs to this transmission type, so picking a gear on it also takes the
    // gearbox out of whichever type was set before.
    gearbox->transmissionType = ZELK_Gearbox::TransmissionType::Automatic_DNRP;
    gearbox->automaticGearSelector = gear;
    Inform("Automatic Gearbox = " + engine::ToText(gear));
}

// Lights

ZELK_Lights* ZELK_Input::PlayersLights() {
    ZELK_CarController* car = PlayersCar();
    return car ? car->Lights() : nullptr;
}

void ZELK_Input::ZELK_InputManager_OnPressedLowBeamLights() {
    // The light's field is passed by reference, so Toggle changes the module itself and not a
    // copy.
    if (ZELK_Lights* lights = PlayersLights()) Toggle(lights->lowBeamHeadlights, "Low Beam Lights");
}

void ZELK_Input::ZELK_InputManager_OnPressedHighBeamLights() {
    if (ZELK_Lights* lights = PlayersLights()) Toggle(lights->highBeamHeadlights, "High Beam Lights");
}

// One kind of indicator at a time.
void ZELK_Input::ToggleIndicators(bool ZELK_Lights::*kind, std::string_view name) {
    ZELK_Lights* lights = PlayersLights();
    if (!lights) return;
    // The chosen kind is left out of the clearing. If it were cleared too, Toggle would find false
    // each time and a second press could not switch it off. With left on, pressing right gives
    // left false and right true; pressing right again leaves all three false.
    for (bool ZELK_Lights::*other : {&ZELK_Lights::indicatorsLeft, &ZELK_Lights::indicatorsRight, &ZELK_Lights::indicatorsAll})
        if (other != kind) lights->*other = false;
    Toggle(lights->*kind, name);
}

void ZELK_Input::ZELK_InputManager_OnPressedLeftIndicatorLights() { ToggleIndicators(&ZELK_Lights::indicatorsLeft, "Left Indicators"); }
void ZELK_Input::ZELK_InputManager_OnPressedRightIndicatorLights() { ToggleIndicators(&ZELK_Lights::indicatorsRight, "Right Indicators"); }
void ZELK_Input::ZELK_InputManager_OnPressedIndicatorLights() { ToggleIndicators(&ZELK_Lights::indicatorsAll, "All Indicators"); }

// Trailer and recorder

void ZELK_Input::ZELK_InputManager_OnTrailerDetach() {
    ZELK_CarController* car = PlayersCar();
    ZELK_TrailerAttacher* hitch = car ? car->Addon(&ZELK_OtherAddons::TrailAttacher) : nullptr;
    // A hitch may be there with nothing attached; the press then ends without a message.
    if (!hitch || !hitch->attachedTrailer) return;
    hitch->attachedTrailer->DetachTrailer();
    Inform("Trailer Detached");
}

ZELK_Recorder* ZELK_Input::PlayersRecorder() {
    ZELK_CarController* car = PlayersCar();
    return car ? car->Addon(&ZELK_OtherAddons::Recorder) : nullptr;
}

void ZELK_Input::KWEP_InputManager_OnRecord() {
    ZELK_Recorder* recorder = PlayersRecorder();
    if (!recorder) return;
    recorder->Record();
    // Read after Record(), so the text follows the mode that the recorder ended up in. Every mode
    // but Record is reported as stopped.
    Inform(recorder->mode == ZELK_Recorder::RecorderMode::Record ? "Recording Started" : "Recording Stopped");
}

void ZELK_Input::KWEP_InputManager_OnReplay() {
    ZELK_Recorder* recorder = PlayersRecorder();
    if (!recorder) return;
    recorder->Play();
    // Play() also works as a switch here, so the mode after the call decides which text fits.
    Inform(recorder->mode == ZELK_Recorder::RecorderMode::Play ? "Replaying Started" : "Replaying Stopped");
}
