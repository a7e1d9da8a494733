/*
 * Carries out the host's calls by handing each to the part that does the work: the scene manager,
 * a module of one vehicle, the replay director, the photo mode, the crash camera or the audio.
 * Calls on a vehicle first pass through small lookups that check the vehicle, then the module, and
 * log a warning that names the call when either is missing. It keeps no state of its own, so what
 * a call changes lives in those other objects. Some calls act at once, while others just set a
 * field that its owner reads.
 */
#include "vehicle/ZELK.h"

#include <algorithm>

#include "camera/ZELK_CrashCamera.h"
#include "damage/ZELK_Damage.h"
#include "effects/audio/ZELK_Audio.h"
#include "effects/particles/ZELK_SkidmarksManager.h"
#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "engine/core/World.h"
#include "engine/physics/RigidBody.h"
#include "replay/ZELK_ReplayDirector.h"
#include "replay/clip/ZELK_ReplayClipIO.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/car/ZELK_OtherAddons.h"
#include "vehicle/control/ZELK_Input.h"
#include "vehicle/settings/ZELK_RuntimeSettings.h"
#include "vehicle/settings/ZELK_Settings.h"

using engine::Log;
using engine::Quaternion;
using engine::Vector3;

namespace {

ZELK_SceneManager& Scene() { return ZELK_SceneManager::Instance(); }

// The caller passes its bare name, so SetEngine on a null vehicle logs "ZELK.SetEngine skipped:
// target vehicle is null."
bool Require(const ZELK_CarController* vehicle, std::string_view caller) {
    if (!vehicle) Log::Warning("ZELK." + std::string(caller) + " skipped: target vehicle is null.");
    return vehicle != nullptr;
}

// The module itself, so that it can be used at once.
template <class Module>
Module* Require(Module* module, std::string_view componentName, const ZELK_CarController& vehicle, std::string_view caller) {
    // The vehicle comes by reference because its name goes into the warning, so it must have
    // passed the null check above before this one runs.
    if (!module)
        Log::Warning("ZELK." + std::string(caller) + " skipped: no " + std::string(componentName) + " on '" + vehicle.Host().name + "'.");
    return module;
}

// The conditional keeps the order: the gearbox is asked for only once the vehicle is known to
// exist. One missing link gives one warning, and null tells the caller to do nothing.
ZELK_Gearbox* GearboxOf(ZELK_CarController* vehicle, std::string_view caller) {
    return Require(vehicle, caller) ? Require(vehicle->Gearbox(), "Gearbox", *vehicle, caller) : nullptr;
}

ZELK_Input* InputsOf(ZELK_CarController* vehicle, std::string_view caller) {
    return Require(vehicle, caller) ? Require(vehicle->Inputs(), "Inputs", *vehicle, caller) : nullptr;
}

// The recorder hangs two steps down, behind the manager of the other addons. Each step is checked
// under its own name, so the warning tells which of the two is missing.
ZELK_Recorder* RecorderOf(ZELK_CarController* vehicle, std::string_view caller) {
    if (!Require(vehicle, caller)) return nullptr;
    ZELK_OtherAddons* const addons = Require(vehicle->OtherAddonsManager(), "OtherAddonsManager", *vehicle, caller);
    return addons ? Require(addons->Recorder(), "Recorder", *vehicle, caller) : nullptr;
}

// For calls that cannot work without a director. Those that merely stop or ask something use
// Current() directly and stay silent without one.
ZELK_ReplayDirector* Director(std::string_view caller) {
    ZELK_ReplayDirector* const director = ZELK_ReplayDirector::Current();
    if (!director)
        Log::Warning(
            "ZELK." + std::string(caller) +
            ": no ZELK_ReplayDirector in the scene. Add one via Tools > Quorvan Games > Tavrill 2 > Add to Scene > Replay Director.");
    return director;
}

// Only for messages of success, which show up just when the settings exist and ask for verbose
// logs. Warnings do not pass through here.
void Confirm(const std::string& text) {
    const auto settings = ZELK_Settings::Instance();
    if (settings && settings->verboseLog) Log::Info(text);
}

}

// Vehicles and who drives them

ZELK_CarController* ZELK::SpawnKWEP(const ZELK_CarController* vehiclePrefab, Vector3 position, Quaternion rotation,
                                    bool registerAsPlayerVehicle, bool isControllable, bool isEngineRunning) {
    if (!vehiclePrefab) {
        Log::Error("ZELK: vehiclePrefab is null! Cannot spawn.");
        return nullptr;
    }
    // Tested before the pending flag is set and anything is created, so a refused spawn leaves
    // both as they were.
    if (!engine::RigidBody::CanStandAt(position, rotation)) {
        Log::Warning("ZELK.SpawnKWEP skipped: the position or the rotation is not valid.");
        return nullptr;
    }

    // The handlers of its spawn run within these two calls, and may destroy it.
    ZELK_CarController::SetPendingNeverAutoRegister(!registerAsPlayerVehicle);
    // The flag above must be set before this call, since the new vehicle's handlers may already
    // run inside it. The Ref is what lets the next lines notice that a handler has destroyed the
    // vehicle; a plain pointer would not show it.
    const engine::Ref<ZELK_CarController> vehicle = &engine::World::Instantiate(*vehiclePrefab, position, glm::normalize(rotation));
    if (vehicle) vehicle->Host().SetActive(true);
    // Asked again after the activation, because that call too may have ended the vehicle.
    if (!vehicle) return nullptr;

    // Control and engine are set here whether or not the vehicle becomes the player's, which is
    // why the registration below takes the vehicle alone.
    vehicle->SetCanControl(isControllable);
    if (registerAsPlayerVehicle) Scene().RegisterPlayer(vehicle.get());
    vehicle->SetEngine(isEngineRunning);
    return vehicle.get();
}

void ZELK::RegisterPlayerVehicle(ZELK_CarController* vehicle) {
    if (Require(vehicle, "RegisterPlayerVehicle")) Scene().RegisterPlayer(vehicle);
}

void ZELK::RegisterPlayerVehicle(ZELK_CarController* vehicle, bool isControllable) {
    if (Require(vehicle, "RegisterPlayerVehicle")) Scene().RegisterPlayer(vehicle, isControllable);
}

void ZELK::RegisterPlayerVehicle(ZELK_CarController* vehicle, bool isControllable, bool engineState) {
    if (Require(vehicle, "RegisterPlayerVehicle")) Scene().RegisterPlayer(vehicle, isControllable, engineState);
}

void ZELK::DeRegisterPlayerVehicle() { Scene().DeRegisterPlayer(); }

void ZELK::SetControl(ZELK_CarController* vehicle, bool isControllable) {
    if (Require(vehicle, "SetControl")) vehicle->SetCanControl(isControllable);
}

// Sets just this one field and leaves the state that SetControl changes as it is.
void ZELK::SetExternalControl(ZELK_CarController* vehicle, bool isExternal) {
    if (Require(vehicle, "SetExternalControl")) vehicle->externalControl = isExternal;
}

void ZELK::SetMobileController(ZELK_Settings::MobileController mobileController) {
    Scene().SetMobileController(mobileController);
    Confirm("Mobile Controller has been changed to " + engine::ToText(mobileController));
}

// Driving

void ZELK::SetEngine(ZELK_CarController* vehicle, bool engineState) {
    if (Require(vehicle, "SetEngine")) vehicle->SetEngine(engineState);
}

// True picks Automatic and false Manual. The overload below does the checks, so they are not
// repeated here.
void ZELK::SetAutomaticGear(ZELK_CarController* vehicle, bool state) {
    SetAutomaticGear(vehicle, state ? ZELK_Gearbox::TransmissionType::Automatic : ZELK_Gearbox::TransmissionType::Manual);
}

void ZELK::SetAutomaticGear(ZELK_CarController* vehicle, ZELK_Gearbox::TransmissionType transmissionType) {
    if (ZELK_Gearbox* gearbox = GearboxOf(vehicle, "SetAutomaticGear")) gearbox->transmissionType = transmissionType;
}

void ZELK::SetHillStartAssist(ZELK_CarController* vehicle, bool state) {
    if (ZELK_Input* inputs = InputsOf(vehicle, "SetHillStartAssist")) inputs->hillStartAssist = state;
}

// Switches the field alone and hands over no speed. To give a target speed as well, use the
// overload below, which goes through the method of the inputs.
void ZELK::SetCruiseControl(ZELK_CarController* vehicle, bool state) {
    if (ZELK_Input* inputs = InputsOf(vehicle, "SetCruiseControl")) inputs->cruiseControl = state;
}

void ZELK::SetCruiseControl(ZELK_CarController* vehicle, bool state, float targetSpeed) {
    if (ZELK_Input* inputs = InputsOf(vehicle, "SetCruiseControl")) inputs->SetCruiseControl(state, targetSpeed);
}

// The vehicle's own recorder

void ZELK::StartStopRecord(ZELK_CarController* vehicle) {
    if (ZELK_Recorder* recorder = RecorderOf(vehicle, "StartStopRecord")) recorder->Record();
}

void ZELK::StartStopReplay(ZELK_CarController* vehicle) {
    if (ZELK_Recorder* recorder = RecorderOf(vehicle, "StartStopReplay")) recorder->Play();
}

void ZELK::StartStopReplay(ZELK_CarController* vehicle, const ZELK_Recorder::RecordedClip& clip) {
    if (ZELK_Recorder* recorder = RecorderOf(vehicle, "StartStopReplay")) recorder->Play(clip);
}

void ZELK::StopRecordReplay(ZELK_CarController* vehicle) {
    if (ZELK_Recorder* recorder = RecorderOf(vehicle, "StopRecordReplay")) recorder->Stop();
}

// Replay of the whole scene

ZELK_ReplayStartResult ZELK::StartReplay() {
    // Without a director the caller gets NoDirector as well as the warning, so code can tell this
    // case from the director's own answers.
    ZELK_ReplayDirector* const director = Director("StartReplay");
    return director ? director->StartReplay() : ZELK_ReplayStartResult::NoDirector;
}

void ZELK::StopReplay() {
    // No warning here: without a director there is no replay to stop.
    if (ZELK_ReplayDirector* director = ZELK_ReplayDirector::Current()) director->StopReplay();
}

bool ZELK::IsReplayActive() { return ZELK_ReplayDirector::IsActive(); }

bool ZELK::ResumeFromReplay() {
    ZELK_ReplayDirector* const director = ZELK_ReplayDirector::Current();
    return director && director->ResumeFromReplay();
}

bool ZELK::CanResumeReplay() {
    const ZELK_ReplayDirector* const director = ZELK_ReplayDirector::Current();
    return director && director->CanResume();
}

bool ZELK::SaveReplayClip(const std::string& name) {
    ZELK_ReplayDirector* const director = Director("SaveReplayClip");
    std::string path, error;
    // The director fills in the path and the error. The path is dropped, and the error goes to the
    // log, so the caller learns just whether it worked.
    if (!director) return false;
    if (director->SaveClip(name, path, error)) return true;
    Log::Warning("ZELK.SaveReplayClip: the clip was not saved. " + error);
    return false;
}

ZELK_ReplayStartResult ZELK::PlayReplayClip(const ZELK_ReplayClip& clip) {
    ZELK_ReplayDirector* const director = Director("PlayReplayClip");
    return director ? director->PlayClip(clip) : ZELK_ReplayStartResult::NoDirector;
}

std::vector<std::string> ZELK::ListReplayClips() { return ZELK_ReplayClipIO::List(); }

// How vehicles behave

void ZELK::SetBehavior(int behaviorIndex) {
    Scene().SetBehavior(behaviorIndex);
    Confirm("Behavior has been changed to " + std::to_string(behaviorIndex));
}

void ZELK::SetBehavior(std::string_view behaviorName) {
    // Found names go on to the overload by index, so both ways of choosing a preset end in the
    // same call.
    if (const int index = GetBehaviorIndexByName(behaviorName); index >= 0) SetBehavior(index);
    else Log::Warning("Behavior preset '" + std::string(behaviorName) + "' not found.");
}

void ZELK::ClearBehavior() { Scene().ClearBehavior(); }

int ZELK::GetBehaviorIndexByName(std::string_view behaviorName) {
    // Without this, an empty name would match a preset that has no name.
    if (behaviorName.empty()) return -1;
    const auto& presets = ZELK_RuntimeSettings::ZELKSettingsInstance().behaviorTypes;
    const auto found = std::ranges::find_if(
        presets, [&](const ZELK_Settings::BehaviorType& preset) { return engine::SameIgnoringCase(preset.behaviorName, behaviorName); });
    // The distance from the start is the index: with presets "Road" and "Drift", "drift" gives 1.
    // Of two presets with the same name, the first wins.
    return found == presets.end() ? -1 : static_cast<int>(found - presets.begin());
}

const ZELK_Settings::BehaviorType* ZELK::GetBehaviorByName(std::string_view behaviorName) {
    const int index = GetBehaviorIndexByName(behaviorName);
    // Points into the settings' own list, not to a copy, so do not keep it across changes to that
    // list.
    return index < 0 ? nullptr : &ZELK_RuntimeSettings::ZELKSettingsInstance().behaviorTypes[index];
}

// The scene

void ZELK::ChangeCamera() { Scene().ChangeCamera(); }
void ZELK::Transport(Vector3 position, Quaternion rotation) { Scene().Transport(position, rotation); }

// Without a word on velocity, it is reset.
void ZELK::Transport(ZELK_CarController* vehicle, Vector3 position, Quaternion rotation) { Transport(vehicle, position, rotation, true); }

void ZELK::Transport(ZELK_CarController* vehicle, Vector3 position, Quaternion rotation, bool resetVelocity) {
    if (Require(vehicle, "Transport")) Scene().Transport(vehicle, position, rotation, resetVelocity);
}

void ZELK::CleanSkidmarks() { ZELK_SkidmarksManager::Instance().CleanSkidmarks(); }
void ZELK::CleanSkidmarks(int index) { ZELK_SkidmarksManager::Instance().CleanSkidmarks(index); }

// Without a player vehicle this passes null on, which ends in the usual warning.
void ZELK::Repair() { Repair(Scene().activePlayerVehicle.get()); }

void ZELK::Repair(ZELK_CarController* vehicle) {
    if (!Require(vehicle, "Repair")) return;
    // Raises a request and returns; the repair itself is not done in this call. Use IsRepaired to
    // learn when it is over.
    if (ZELK_Damage* damage = Require(vehicle->Damage(), "Damage", *vehicle, "Repair")) damage->repairNow = true;
}

// A null vehicle, or one without a damage module, counts as repaired and gives no warning, so code
// that waits for the repair does not wait forever.
bool ZELK::IsRepaired(ZELK_CarController* vehicle) {
    const ZELK_Damage* const damage = vehicle ? vehicle->Damage() : nullptr;
    return !damage || damage->repaired;
}

// Pictures

void ZELK::EnterPhotoMode() { ZELK_PhotoMode::Instance().EnterPhotoMode(); }
void ZELK::ExitPhotoMode() { ZELK_PhotoMode::Instance().ExitPhotoMode(); }
std::string ZELK::CapturePhoto() { return ZELK_PhotoMode::Instance().CapturePhoto(); }
void ZELK::SetPhotoCameraMode(ZELK_PhotoMode::PhotoCameraMode mode) { ZELK_PhotoMode::Instance().SetCameraMode(mode); }
void ZELK::CyclePhotoCameraMode() { ZELK_PhotoMode::Instance().CyclePhotoCameraMode(); }
void ZELK::SetPhotoFieldOfView(float fieldOfView) { ZELK_PhotoMode::Instance().SetFieldOfView(fieldOfView); }

// Makes up a blow in front of the player: for a car at (0, 0, 0) that faces (0, 0, 1), the point
// is (0, 0, 2) and the direction (0, 0, -1), back towards the car. False without a player.
bool ZELK::TriggerCrashCam() {
    constexpr float kAhead = 2;  // m, where the blow would have been
    ZELK_CarController* const player = Scene().activePlayerVehicle.get();
    if (!player) return false;
    const Vector3 forward = player->Host().Forward();
    return ZELK_CrashCamera::Instance().BeginSequence(player, player->Host().Position() + forward * kAhead, -forward);
}

void ZELK::CancelCrashCam() {
    // Either condition is enough, so a hold on time that remains without an active sequence is
    // ended too.
    if (ZELK_CrashCamera::IsActive() || ZELK_CrashCamera::OwnsTimeNow()) ZELK_CrashCamera::Instance().EndSequenceImmediate();
}

bool ZELK::IsCrashCamActive() { return ZELK_CrashCamera::IsActive(); }

// Sound

bool ZELK::SetAudioOutputBus(std::shared_ptr<engine::AudioGroup> group) { return ZELK_Audio::SetOutputBus(std::move(group)); }
void ZELK::ClearAudioOutputBus() { ZELK_Audio::ClearOutputBus(); }
bool ZELK::SetAudioVolume(ZELK_AudioCategory category, float volume01) { return ZELK_Audio::SetCategoryVolume(category, volume01); }
void ZELK::ClearAudioVolume(ZELK_AudioCategory category) { ZELK_Audio::ClearCategoryVolume(category); }
