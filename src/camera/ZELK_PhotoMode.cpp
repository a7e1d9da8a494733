/*
 * Freezes the game and looks at it through a camera of its own. EnterPhotoMode saves the time
 * scale and audio pause, copies the current view into a new camera and switches the player's
 * camera off. OnFrame then moves the new one by orbit or free flight, in unscaled time because
 * scaled time stands still. ExitPhotoMode puts the saved state back. CapturePhoto doesn't depend
 * on any of this: it finds an unused file name and requests the picture.
 */
#include "camera/ZELK_PhotoMode.h"

#include <cmath>

#include "camera/ZELK_CrashCamera.h"
#include "engine/audio/Audio.h"
#include "engine/audio/AudioListener.h"
#include "engine/core/Date.h"
#include "engine/core/Files.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/input/Input.h"
#include "engine/math/Rotation.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "input/ZELK_InputManager.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/base/ZELK_Events.h"

using engine::Camera;
using engine::Clamp;
using engine::Input;
using engine::SceneObject;
using engine::Time;
using engine::Vector3;

void ZELK_PhotoMode::EnterPhotoMode() {
    // A second entry would save the frozen scale of 0 as the previous one, and time would stay
    // stopped after the exit.
    if (inPhotoMode) return;
    if (!ActiveAndEnabled()) return engine::Log::Warning("ZELK_PhotoMode.EnterPhotoMode skipped: the component is disabled.");
    target = ZELKSceneManager().activePlayerVehicle;
    if (!target) return engine::Log::Warning("ZELK_PhotoMode.EnterPhotoMode skipped: no active player vehicle.");

    const ZELK_Camera* const rig = ZELKSceneManager().activePlayerCamera.get();
    const Camera* const source = rig && rig->actualCamera ? rig->actualCamera.get() : Camera::Main();
    if (!source) return engine::Log::Warning("ZELK_PhotoMode.EnterPhotoMode skipped: no camera found.");

    // Whoever slows time has to let go before the scale is read, or a slow motion value such as
    // 0.25 would be saved and come back on exit.
    if (ZELK_CrashCamera::OwnsTimeNow()) ZELK_CrashCamera::Instance().EndSequenceImmediate();
    ZELK_Events::ReleaseSceneTimeOverride();
    previousTimeScale = std::exchange(Time::scale, 0);
    previousAudioPause = std::exchange(engine::Audio::paused, true);

    SceneObject& host = engine::World::Create("ZELK_PhotoCamera");
    host.SetPosition(source->Host().Position());
    host.SetRotation(source->Host().Rotation());
    photoCamera = &host.Add<Camera>();
    photoCamera->CopySettings(*source);
    host.Add<engine::AudioListener>();
    SetFieldOfView(source->fieldOfView);

    sourceCamera = rig ? &rig->Host() : nullptr;
    if (sourceCamera) sourceCamera->SetActive(false);

    SeedOrbit();
    SeedFreeCam();
    touchLeftStick = touchRightStick = {};
    touchElevation = 0;
    inPhotoMode = active = true;
}

bool ZELK_PhotoMode::IsActiveOrReplay() { return active || ZELK_ReplayDirector::IsActive(); }

void ZELK_PhotoMode::ExitPhotoMode() {
    if (!inPhotoMode) return;
    Time::scale = previousTimeScale;
    engine::Audio::paused = previousAudioPause;
    if (photoCamera) engine::World::Destroy(&photoCamera->Host());
    if (sourceCamera) sourceCamera->SetActive(true);
    inPhotoMode = active = false;
}

void ZELK_PhotoMode::SetCameraMode(PhotoCameraMode mode) {
    // Refusing other values keeps the lookup in CurrentModeName inside its array. Without a photo
    // camera the choice is just stored, and EnterPhotoMode does the seeding.
    if (mode < PhotoCameraMode::Orbit || mode > PhotoCameraMode::AutoOrbit) return;
    if (photoCamera) mode == PhotoCameraMode::FreeCam ? SeedFreeCam() : SeedOrbit();
    cameraMode = mode;
}

void ZELK_PhotoMode::CyclePhotoCameraMode() { SetCameraMode(static_cast<PhotoCameraMode>((static_cast<int>(cameraMode) + 1) % 3)); }

const char* ZELK_PhotoMode::CurrentModeName() const {
    constexpr const char* kNames[]{"Orbit", "Free Cam", "Auto-Orbit"};
    return kNames[static_cast<int>(cameraMode)];
}

void ZELK_PhotoMode::SetFieldOfView(float fov) {
    // Clamping can't bring NaN into the range, so the old angle stays.
    if (std::isnan(fov)) return;
    fieldOfView = Clamp(fov, minFOV, maxFOV);
    if (photoCamera) photoCamera->fieldOfView = fieldOfView;
}

Vector3 ZELK_PhotoMode::OrbitPivot() const { return target->Host().Position() + engine::kUp; }

// Both ways of moving begin where the camera stands.
void ZELK_PhotoMode::SeedOrbit() {
    if (!target) return;
    const Vector3 away = photoCamera->Host().Position() - OrbitPivot();
    const float length = glm::length(away);
    distance = Clamp(length, minDistance, maxDistance);
    // The yaw is that of the look toward the pivot, hence the minus signs: a camera at (0, 0, -5)
    // from it gets atan2(0, 5) = 0, and MoveOrbit puts it back there.
    orbitYaw = glm::degrees(std::atan2(-away.x, -away.z));
    // The lower bound avoids dividing by zero at the pivot, and the clamp keeps rounding errors
    // out of asin. 3 m up at a length of 5 m gives about 37 degrees.
    orbitPitch = glm::degrees(std::asin(Clamp(away.y / std::max(length, 0.01f), -1, 1)));
}

void ZELK_PhotoMode::SeedFreeCam() {
    const Vector3 angles = engine::ToEuler(photoCamera->Host().Rotation());
    freeYaw = angles.y;
    // An angle of 350 has to become -10 first; clamped directly it would end up at 89, looking
    // almost straight down.
    freePitch = Clamp(engine::Wrap180(angles.x), -89, 89);
}

void ZELK_PhotoMode::OnFrame() {
    if (!inPhotoMode) return;
    // Either can disappear while the game is frozen, and without leaving here time would never run
    // again.
    if (!photoCamera || !target) return ExitPhotoMode();

    photoCamera->fieldOfView = fieldOfView;
    if (cameraMode == PhotoCameraMode::FreeCam) MoveFreeCam(Time::UnscaledDelta());
    else MoveOrbit(Time::UnscaledDelta());
}

void ZELK_PhotoMode::MoveOrbit(float dt) {
    const engine::Vector2 look = ZELK_InputManager::Instance().GetInputs()->mouseInput;
    // The mouse gives a distance and is used as it is; the stick gives a rate and needs dt.
    orbitYaw += look.x * orbitSensitivity + touchLeftStick.x * touchOrbitSpeed * dt;
    orbitPitch -= look.y * orbitSensitivity + touchLeftStick.y * touchOrbitSpeed * dt;
    // Ending below 90 keeps the view off the vertical, where LookAt has no clear upward direction.
    orbitPitch = Clamp(orbitPitch, -10, 80);
    if (cameraMode == PhotoCameraMode::AutoOrbit) orbitYaw += autoOrbitSpeed * dt;

    // Only the sign of the scroll counts, so a notch reported as 1 or as 120 zooms equally far.
    if (const float scroll = Input::Vector("<Mouse>/scroll").y; scroll != 0) distance -= std::copysign(zoomSpeed, scroll);
    distance = Clamp(distance - touchRightStick.y * touchZoomSpeed * dt, minDistance, maxDistance);

    SceneObject& camera = photoCamera->Host();
    camera.SetPosition(OrbitPivot() - engine::FromEuler({orbitPitch, orbitYaw, 0}) * engine::kForward * distance);
    camera.LookAt(OrbitPivot());
}

void ZELK_PhotoMode::MoveFreeCam(float dt) {
    if (Input::Held("<Mouse>/rightButton")) {
        const engine::Vector2 movement = Input::Vector("<Mouse>/delta");
        freeYaw += movement.x * freeCamLookSensitivity;
        freePitch -= movement.y * freeCamLookSensitivity;
    }
    freeYaw += touchRightStick.x * touchLookSpeed * dt;
    freePitch = Clamp(freePitch - touchRightStick.y * touchLookSpeed * dt, -89, 89);

    Vector3 move{touchLeftStick.x, 0, touchLeftStick.y};
    float speed = freeCamMoveSpeed;
    // Letters typed into a text field must not fly the camera; the touch sticks still do.
    if (!ZELK_InputManager::IsTypingInInputField()) {
        const auto axis = [](const char* more, const char* less) { return Input::Value(more) - Input::Value(less); };
        move += Vector3(axis("<Keyboard>/d", "<Keyboard>/a"), axis("<Keyboard>/e", "<Keyboard>/q"), axis("<Keyboard>/w", "<Keyboard>/s"));
        if (Input::Held("<Keyboard>/leftShift")) speed *= freeCamBoostMultiplier;
    }
    // W and D together have a length of 1.41 and are cut to 1, so diagonals aren't faster, while a
    // half pushed stick keeps its 0.5.
    if (glm::length(move) > 1) move = glm::normalize(move);

    SceneObject& camera = photoCamera->Host();
    const engine::Quaternion rotation = engine::FromEuler({freePitch, freeYaw, 0});
    const Vector3 center = target->Host().Position();
    // The move turns with the view, but touchElevation goes straight up or down and is added after
    // the cut.
    Vector3 away = camera.Position() + (rotation * move + engine::kUp * touchElevation) * (speed * dt) - center;
    // Beyond the radius the camera is set back onto a sphere around the vehicle and slides along
    // it.
    if (glm::length(away) > freeCamMaxRadius) away = glm::normalize(away) * freeCamMaxRadius;
    camera.SetPosition(center + away);
    camera.SetRotation(rotation);
}

std::string ZELK_PhotoMode::CapturePhoto() {
    const std::string name = "ZELK_Photo_" + engine::Date::Local("%Y-%m-%d_%H-%M-%S");
    // The count covers a photo that isn't on disk yet: a second one in the same second starts at
    // "_2" even if the first file can't be seen.
    sameNameCount = name == lastPhotoName ? sameNameCount + 1 : 1;
    lastPhotoName = name;

    // A photo of the same second, written already or still on its way, keeps its name.
    std::filesystem::path file;
    std::error_code ignored;  // a folder that cannot be read cannot be written either, which is told then
    for (;; ++sameNameCount) {
        file = std::filesystem::path("Photos") / (name + (sameNameCount > 1 ? "_" + std::to_string(sameNameCount) : "") + ".png");
        if (!std::filesystem::exists(engine::Files::DataFolder() / file, ignored)) break;
    }
    const std::string path = (engine::Files::DataFolder() / file).string();
    engine::Log::Info("ZELK_PhotoMode: capturing screenshot to " + path);
    engine::Graphics::Capture(file, superSize);
    return path;
}
