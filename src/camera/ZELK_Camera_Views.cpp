// The views that have a place of their own: on the vehicle, beside the road, above.
#include "camera/ZELK_Camera.h"
#include "camera/ZELK_CinematicCamera.h"
#include "camera/ZELK_FixedCamera.h"
#include "camera/ZELK_HoodCamera.h"
#include "camera/ZELK_WheelCamera.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "replay/ZELK_ReplayDirector.h"

using engine::FromEuler;
using engine::Quaternion;
using engine::SceneObject;
using engine::Time;
using engine::Vector3;

void ZELK_Camera::LookFromHood() {
    // The last frame's motion comes off before anything else, so that it is neither added twice
    // nor left behind on the early return.
    RemoveHoodPose();
    const ZELK_HoodCamera* const hood = cameraTarget.HoodCamera();
    if (!hood) return ResetCamera();

    if (useOrbitInHoodCameraMode) KeepLookAround();
    const Quaternion look = useOrbitInHoodCameraMode ? FromEuler({orbitY_Smoothed, orbitX_Smoothed, 0}) : Quaternion();
    Host().SetPosition(hood->Host().Position());
    // Multiplied on the right, so the look turns about the hood camera's own axes and tilts with
    // the vehicle.
    Host().SetRotation(hood->Host().Rotation() * look);
    if (const ZELK_HoodMotionSettings* settings = FindHoodMotion()) {
        hoodMotionState.Step(*settings, Time::Delta());
        // Must come after the rig has been placed, because it adds to the pose it finds.
        AddHoodPose();
    }
}

void ZELK_Camera::LookAlongWheels() {
    const ZELK_WheelCamera* const wheel = cameraTarget.WheelCamera();
    if (!wheel) return ResetCamera();
    Host().SetPosition(wheel->Host().Position());
    Host().SetRotation(wheel->Host().Rotation());
    // The place found is not used: a wheel view that is blocked gives way to TPS instead of
    // moving.
    if (Vector3 place; FindOcclusion(Host(), place)) ChangeCamera(CameraMode::TPS);
}

// The rig hangs below the roadside or cinematic camera, which must not hang on anything itself.
void ZELK_Camera::LookFromRoadside() {
    ZELK_FixedCamera* const roadside = FixedCamera();
    if (!roadside) return ResetCamera();
    roadside->Host().SetParent(nullptr);
    // Moves the roadside camera and not the rig, which follows as its child and keeps its local
    // pose.
    if (Vector3 place; FindOcclusion(Host(), place)) roadside->Host().SetPosition(place);
}

void ZELK_Camera::LookCinematic() {
    ZELK_CinematicCamera* const cinematic = CinematicCamera();
    if (!cinematic) return ResetCamera();
    cinematic->Host().SetParent(nullptr);
    targetFieldOfView = cinematic->targetFOV;
    if (Vector3 place; FindOcclusion(Host(), place)) ChangeCamera(CameraMode::TPS);
}

// The rig is where the view is aimed at; the pivot keeps the distance.
void ZELK_Camera::LookFromAbove() {
    // 50 km/h gives 0.5, and from 100 km/h on the view is at its widest and furthest ahead.
    const float speed = engine::Clamp01(cameraTarget.playerVehicle->absoluteSpeed() / 100), dt = CameraSmoothDelta();
    targetFieldOfView = engine::Mix(minimumOrtSize, maximumOrtSize, speed);
    actualCamera->flat = useOrthoForTopCamera;
    // The field of view chosen above also serves as half the height of the flat picture. With
    // sizes of 10 and 20, 50 km/h leads to 15.
    actualCamera->flatHalfHeight = engine::Mix(actualCamera->flatHalfHeight, targetFieldOfView, 3 * dt);

    // With a maximum offset of 10 the aim lies 5 m in front of the vehicle at 50 km/h, which shows
    // more of the road to come.
    const Vector3 ahead = GetPlayerPosition() + GetPlayerRotation() * engine::kForward * (maximumZDistanceOffset * speed);
    Host().SetPosition(engine::Mix(Host().Position(), ahead, 15 * dt));
    Host().SetRotation(engine::Mix(Host().Rotation(), FromEuler(topCameraAngle), 15 * dt));
    // MovePivot adds its shakes to this base. Set back along the rig's own axis, the pivot rises
    // above the aim as the rig tilts down.
    pivotBaseLocalPosition = {0, 0, -topCameraDistance};
}

// The hood gives way to accelerations

const ZELK_HoodMotionSettings* ZELK_Camera::FindHoodMotion() {
    // Gives the settings in force, or null when the hood must not move. It isn't a plain query: a
    // new vehicle or other settings reset the motion on the way.
    ZELK_CarController* const vehicle = cameraTarget.playerVehicle.get();
    if (cameraMode != CameraMode::FPS || !IsCameraActive() || suspended || ZELK_ReplayDirector::IsActive()) return nullptr;
    if (!vehicle || !vehicle->Host().ActiveInTree() || !vehicle->Rigid()) return nullptr;
    const ZELK_HoodCamera* const hood = cameraTarget.HoodCamera();
    if (!hood) return nullptr;

    // A reference and not a copy, since its address is compared below to notice a switch between
    // the two sources. Edits within the same settings don't restart the motion.
    const ZELK_HoodMotionSettings& settings = hood->overrideHoodMotion ? hood->hoodMotion : hoodMotion;
    if (!settings.enabled) return nullptr;
    if (hoodMotionVehicle != vehicle || activeHoodMotionSettings != &settings) {
        // Motion gathered from one vehicle would jolt the view in another. The reset clears both
        // pointers, so they have to be set after it.
        ResetHoodMotion();
        hoodMotionVehicle = vehicle;
        activeHoodMotionSettings = &settings;
    }
    return &settings;
}

// Feeds the motion from the rigid body; LookFromHood steps it and turns it into a pose.
void ZELK_Camera::SampleHoodMotion() {
    if (!FindHoodMotion()) return ResetHoodMotion();
    ZELK_CarController& vehicle = *cameraTarget.playerVehicle;
    const engine::RigidBody& body = *vehicle.Rigid();
    hoodMotionState.Sample(body.Velocity(), body.Position(), body.Rotation(), vehicle.IsGrounded(), Time::Delta());
}

void ZELK_Camera::KeepHoodMotion() {
    // Keeps the state from outliving the conditions for it. While time stands still or the wheels
    // are off the ground only the sample is dropped, and the vehicle and settings stay remembered.
    if (!FindHoodMotion()) ResetHoodMotion();
    else if (Time::scale <= 0 || !cameraTarget.playerVehicle->IsGrounded()) hoodMotionState.InvalidateSample();
}

void ZELK_Camera::ResetHoodMotion() {
    // Takes the pose off the rig first, so that a reset can't leave it displaced.
    RemoveHoodPose();
    hoodMotionState.Reset();
    hoodMotionVehicle = nullptr;
    activeHoodMotionSettings = nullptr;
}

// The motion belongs to the axes of the vehicle, the rig may look elsewhere. It is kept in the frame of the rig's parent, so
// that it can be taken back however that has moved.
void ZELK_Camera::AddHoodPose() {
    const SceneObject* const parent = Host().Parent();
    const Quaternion vehicle = GetPlayerRotation(), above = parent ? parent->Rotation() : Quaternion();
    // Between the vehicle's rotation and its inverse, a turn about the vehicle's axes becomes the
    // same turn in world axes.
    const Quaternion motion = vehicle * FromEuler(hoodMotionState.EulerAngles()) * glm::inverse(vehicle);
    const Vector3 offset = vehicle * hoodMotionState.Position();

    appliedHoodParent = Host().Parent();
    appliedHoodPosition = parent ? parent->VectorToLocal(offset) : offset;
    // The same change of frame, from the world to the parent. Multiplied on the left of the local
    // rotation, the parent's rotation cancels out and the rig in the world is turned by exactly
    // this motion.
    appliedHoodRotation = glm::inverse(above) * motion * above;
    hasHoodPose = true;
    Host().SetLocalPosition(Host().LocalPosition() + appliedHoodPosition);
    Host().SetLocalRotation(appliedHoodRotation * Host().LocalRotation());
}

void ZELK_Camera::RemoveHoodPose() {
    // The flag is cleared even if the parent has changed. The stored offset belongs to the old
    // parent's frame, so it is then dropped and not subtracted.
    if (!std::exchange(hasHoodPose, false) || Host().Parent() != appliedHoodParent.get()) return;
    Host().SetLocalPosition(Host().LocalPosition() - appliedHoodPosition);
    // Undoes the multiplication on the left in AddHoodPose, so the inverse has to stand on the
    // left too.
    Host().SetLocalRotation(glm::inverse(appliedHoodRotation) * Host().LocalRotation());
}
