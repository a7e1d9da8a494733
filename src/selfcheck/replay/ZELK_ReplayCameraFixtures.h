// The drive that the replay's camera and panel are tried on, and what their gates read from the player's camera.
#pragma once

#include <memory>

#include "camera/ZELK_Camera.h"
#include "replay/clip/ZELK_ReplayClip.h"
#include "selfcheck/replay/ZELK_ReplayFixtures.h"

namespace ZELK_ReplayBench {

using CameraMode = ZELK_Camera::CameraMode;

inline engine::Routine WaitUnscaled(float seconds) { return ZELK_Probe::WaitReal(seconds); }

// At full throttle into a wall, while a second vehicle stands beside the start.
struct CameraDrive {
    int SecondSlot(const ZELK_ReplayDirector& director) const;  // in what the director shows or records now; -1: none

    engine::Ref<ZELK_CarController> cameraSecondCar;
    engine::Ref<engine::SceneObject> cameraWall;
    std::unique_ptr<ZELK_ReplayClip> cameraClip;  // null: it could not be captured
};
engine::Routine RecordCameraDrive(ZELK_ReplayProbe& probe, CameraDrive& drive, ZELK_Undo& owner);  // of the vehicle and the wall

// The player's camera

ZELK_Camera* PlayerCamera();
bool HangsOnRig(const ZELK_Camera& camera, ZELK_ReplayDirector& director);

// What a replay has to give back
struct CameraState {
    explicit CameraState(const ZELK_Camera& camera)
        : mode(camera.cameraMode), target(camera.cameraTarget.playerVehicle), parent(camera.Host().Parent()) {}
    std::string TargetName() const { return NameOf(target.get()); }
    std::string ParentName() const { return parent ? parent->name : "null"; }

    CameraMode mode;
    engine::Ref<ZELK_CarController> target;
    engine::Ref<engine::SceneObject> parent;
};

// The bench's own tests of a camera's place

constexpr float CAMERA_LOOK_HEIGHT = 0.8f;  // m above a vehicle's origin

bool IsSightlineBlocked(engine::Vector3 from, engine::Vector3 to, const ZELK_CarController* subject);  // which does not block it
bool IsHiddenFrom(const ZELK_CarController& vehicle, engine::Vector3 cameraPosition);
bool IsInsideGeometry(engine::Vector3 cameraPosition);

// On the timeline

constexpr float kBeforeSlowMotion = 1.6f;  // s ahead of an impact: just before the replay slows down for it

void PlayFrom(ZELK_ReplayDirector& director, float seconds);
void FocusOn(ZELK_ReplayDirector& director, int slot);  // as the viewer would, vehicle by vehicle; -1: it stays

std::string PositionText(engine::Vector3 position, std::string (*number)(float));  // (1.0, 2.0, 3.0)

}
