#pragma once

#include <filesystem>
#include <string>

#include "engine/core/AtStart.h"
#include "vehicle/base/ZELK_Singleton.h"

namespace engine {
class Camera;
}

class ZELK_CarController;

// Stops the game and lets the player take pictures of the vehicle with a camera of its own.
class ZELK_PhotoMode : public ZELK_Singleton<ZELK_PhotoMode> {
public:
    enum class PhotoCameraMode { Orbit, FreeCam, AutoOrbit };

    PhotoCameraMode cameraMode = PhotoCameraMode::Orbit;
    float fieldOfView = 60, minFOV = 20, maxFOV = 90;  // degrees
    int superSize = 2;                                 // pictures against the screen

    // Around the vehicle
    float orbitSensitivity = 0.3f;               // degrees per unit of looking around
    float zoomSpeed = 0.3f;                      // m per notch of the wheel
    float minDistance = 2.5f, maxDistance = 20;  // m
    float autoOrbitSpeed = 20;                   // degrees/s

    // Free
    float freeCamMoveSpeed = 3.6f;          // m/s
    float freeCamBoostMultiplier = 3;       // with the left shift key
    float freeCamLookSensitivity = 0.036f;  // degrees per pixel
    float freeCamMaxRadius = 40;            // m from the vehicle

    // Sticks on the screen, written by the interface
    engine::Vector2 touchLeftStick, touchRightStick;
    float touchElevation = 0;                         // -1..1
    float touchOrbitSpeed = 36, touchLookSpeed = 36;  // degrees/s
    float touchZoomSpeed = 3.6f;                      // m/s

    static bool IsActive() { return active; }
    static bool IsActiveOrReplay();  // the player watches: what is for driving stands back
    bool InPhotoMode() const { return inPhotoMode; }
    void EnterPhotoMode();
    void ExitPhotoMode();

    void SetCameraMode(PhotoCameraMode mode);
    void CyclePhotoCameraMode();
    const char* CurrentModeName() const;
    void SetFieldOfView(float fov);
    std::string CapturePhoto();  // the file's full path; also outside of photo mode

    void OnFrame() override;
    void OnDisable() override { ExitPhotoMode(); }

private:
    void SeedOrbit();
    void SeedFreeCam();
    void MoveOrbit(float dt);
    void MoveFreeCam(float dt);
    engine::Vector3 OrbitPivot() const;

    inline static bool active = false;
    inline static const engine::AtStart resetAtStart{[] { active = false; }};

    bool inPhotoMode = false;
    engine::Ref<ZELK_CarController> target;
    engine::Ref<engine::SceneObject> sourceCamera;  // the player's, switched off meanwhile
    engine::Ref<engine::Camera> photoCamera;
    float previousTimeScale = 1;
    bool previousAudioPause = false;

    float orbitYaw = 0, orbitPitch = 0, distance = 6;  // degrees, degrees, m
    float freeYaw = 0, freePitch = 0;                  // degrees

    std::string lastPhotoName;  // without extension; the file may not exist yet
    int sameNameCount = 0;
};
