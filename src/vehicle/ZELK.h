#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "camera/ZELK_PhotoMode.h"
#include "effects/audio/ZELK_AudioCategory.h"
#include "engine/math/Vector.h"
#include "replay/ZELK_ReplayStartResult.h"
#include "vehicle/drivetrain/ZELK_Gearbox.h"
#include "vehicle/recorder/ZELK_Recorder.h"
#include "vehicle/settings/ZELK_MobileController.h"

namespace engine {
class AudioGroup;
}

struct ZELK_BehaviorType;
class ZELK_CarController;
struct ZELK_ReplayClip;

// The way in for host code: what most games do with vehicles, in one place. Nothing here throws. What cannot be done,
// because a vehicle is null or lacks a module, is left out with a warning that says so.
class ZELK {
public:
    // Vehicles and who drives them
    static ZELK_CarController* SpawnKWEP(const ZELK_CarController* vehiclePrefab, engine::Vector3 position, engine::Quaternion rotation,
                                         bool registerAsPlayerVehicle, bool isControllable,
                                         bool isEngineRunning);  // null without a template
    static void RegisterPlayerVehicle(ZELK_CarController* vehicle);
    static void RegisterPlayerVehicle(ZELK_CarController* vehicle, bool isControllable);
    static void RegisterPlayerVehicle(ZELK_CarController* vehicle, bool isControllable, bool engineState);
    static void DeRegisterPlayerVehicle();
    static void SetControl(ZELK_CarController* vehicle, bool isControllable);
    static void SetExternalControl(ZELK_CarController* vehicle, bool isExternal);  // an AI, a script or a replay drives
    static void SetMobileController(ZELK_MobileController mobileController);

    // Driving
    static void SetEngine(ZELK_CarController* vehicle, bool engineState);
    static void SetAutomaticGear(ZELK_CarController* vehicle, bool state);
    static void SetAutomaticGear(ZELK_CarController* vehicle, ZELK_Gearbox::TransmissionType transmissionType);
    static void SetHillStartAssist(ZELK_CarController* vehicle, bool state);
    static void SetCruiseControl(ZELK_CarController* vehicle, bool state);
    static void SetCruiseControl(ZELK_CarController* vehicle, bool state, float targetSpeed);  // km/h

    // The vehicle's own recorder. Each call starts, or ends what runs.
    static void StartStopRecord(ZELK_CarController* vehicle);
    static void StartStopReplay(ZELK_CarController* vehicle);
    static void StartStopReplay(ZELK_CarController* vehicle, const ZELK_Recorder::RecordedClip& clip);
    static void StopRecordReplay(ZELK_CarController* vehicle);

    // Replay of the whole scene
    static ZELK_ReplayStartResult StartReplay();
    static void StopReplay();
    static bool IsReplayActive();
    static bool ResumeFromReplay();  // live driving goes on from the frame shown
    static bool CanResumeReplay();
    static bool SaveReplayClip(const std::string& name);  // gone with a program without a window, unless it calls Files::SetDataFolder
    static ZELK_ReplayStartResult PlayReplayClip(const ZELK_ReplayClip& clip);
    static std::vector<std::string> ListReplayClips();  // full paths, the newest first

    // How vehicles behave: presets of the settings
    static void SetBehavior(int behaviorIndex);
    static void SetBehavior(std::string_view behaviorName);
    static void ClearBehavior();
    static int GetBehaviorIndexByName(std::string_view behaviorName);                  // in any case of letters; -1: none
    static const ZELK_BehaviorType* GetBehaviorByName(std::string_view behaviorName);  // null: none

    // The scene. Without a vehicle, the player's is meant.
    static void ChangeCamera();
    static void Transport(engine::Vector3 position, engine::Quaternion rotation);
    static void Transport(ZELK_CarController* vehicle, engine::Vector3 position, engine::Quaternion rotation);
    static void Transport(ZELK_CarController* vehicle, engine::Vector3 position, engine::Quaternion rotation, bool resetVelocity);
    static void CleanSkidmarks();
    static void CleanSkidmarks(int index);  // of one ground material
    static void Repair();
    static void Repair(ZELK_CarController* vehicle);
    static bool IsRepaired(ZELK_CarController* vehicle);

    // Pictures
    static void EnterPhotoMode();
    static void ExitPhotoMode();
    static std::string CapturePhoto();  // the file's full path
    static void SetPhotoCameraMode(ZELK_PhotoMode::PhotoCameraMode mode);
    static void CyclePhotoCameraMode();
    static void SetPhotoFieldOfView(float fieldOfView);  // degrees
    static bool TriggerCrashCam();                       // as if the player had just hit something
    static void CancelCrashCam();
    static bool IsCrashCamActive();

    // Sound of all vehicles
    static bool SetAudioOutputBus(std::shared_ptr<engine::AudioGroup> group);  // of the host's mixer
    static void ClearAudioOutputBus();
    static bool SetAudioVolume(ZELK_AudioCategory category, float volume01);
    static void ClearAudioVolume(ZELK_AudioCategory category);
};
