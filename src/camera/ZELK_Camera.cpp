/*
 * Moves a camera rig with the player's vehicle, in one of several modes. Whatever sets cameraMode,
 * the next OnLateFrame notices the change, lets ResetCamera and TakePlace put the rig in its
 * starting place, and then has the function of that mode move it. The physics step measures the
 * vehicle's motion, which OnFrame smooths along with the field of view. SetTarget must have named
 * a vehicle before any of this shows. While something else moves the rig, SuspendControl keeps the
 * state that ResumeControl brings back.
 */
#include "camera/ZELK_Camera.h"

#include "camera/ZELK_CinematicCamera.h"
#include "camera/ZELK_CrashCamera.h"
#include "camera/ZELK_FixedCamera.h"
#include "camera/ZELK_HoodCamera.h"
#include "camera/ZELK_WheelCamera.h"
#include "effects/rig/ZELK_SeatedDriver.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/math/Rotation.h"
#include "engine/math/Smoothing.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "input/ZELK_InputManager.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/trailer/ZELK_TrailerController.h"

using engine::Camera;
using engine::SceneObject;
using engine::Time;
using engine::Vector3;

namespace {

// Keeps a part found in the world and searches again once it is gone or inactive. The second test
// is needed because the search may come back empty; while there is no active part, each call
// searches anew.
template <class Part>
Part* KeepActive(engine::Ref<Part>& kept) {
    if (!kept || !kept->ActiveAndEnabled()) kept = engine::World::Find<Part>();
    return kept && kept->ActiveAndEnabled() ? kept.get() : nullptr;
}

// Looks below the vehicle once and keeps what it found, even if that is inactive. The kept part
// belongs to one vehicle, so a new target needs a fresh CameraTarget, as SetTarget gives it.
// Without a vehicle the answer is null, whatever was kept.
template <class Part>
Part* KeepFrom(const engine::Ref<ZELK_CarController>& vehicle, engine::Ref<Part>& kept) {
    if (!vehicle) return nullptr;
    if (!kept) kept = vehicle->Host().FindBelow<Part>();
    return kept.get();
}

}

ZELK_HoodCamera* ZELK_Camera::CameraTarget::HoodCamera() { return KeepFrom(playerVehicle, _hoodCamera); }
ZELK_WheelCamera* ZELK_Camera::CameraTarget::WheelCamera() { return KeepFrom(playerVehicle, _wheelCamera); }

// Unlike the two cameras above, a driver that is switched off counts as none.
ZELK_SeatedDriver* ZELK_Camera::CameraTarget::Driver() {
    if (!KeepFrom(playerVehicle, _driver) || !_driver->ActiveAndEnabled()) return nullptr;
    return _driver.get();
}

ZELK_FixedCamera* ZELK_Camera::FixedCamera() { return KeepActive(fixedCamera); }
ZELK_CinematicCamera* ZELK_Camera::CinematicCamera() { return KeepActive(cinematicCamera); }

bool ZELK_Camera::IsCameraActive() const { return actualCamera && actualCamera->ActiveAndEnabled(); }

Vector3 ZELK_Camera::GetPlayerPosition() const {
    ZELK_CarController* const vehicle = cameraTarget.playerVehicle.get();
    if (!vehicle) return {};
    return calculateCenterPosition ? vehicle->CenterPosition() : vehicle->Host().Position();
}

engine::Quaternion ZELK_Camera::GetPlayerRotation() const {
    return cameraTarget.playerVehicle ? cameraTarget.playerVehicle->Host().Rotation() : engine::Quaternion();
}

// A frame forced while time stands still counts as a whole second, so that smoothed motion can
// move on in it.
float ZELK_Camera::CameraSmoothDelta() const { return forcedFrozenThisFrame ? 1 : Time::Delta(); }

void ZELK_Camera::OnCreate() {
    // Inactive ones are included, because OnFrame switches the camera's object off whenever
    // isRendering is false.
    actualCamera = Host().FindBelow<Camera>(engine::Inactive::Include);
    if (!pivot) pivot = Host().FindChild("Pivot");
    if (pivot) return;
    // The rig had no pivot, so the camera is hung below a new one; the rest of the code moves the
    // pivot and the camera separately.
    pivot = &Host().AddChild("Pivot");
    if (actualCamera) actualCamera->Host().SetParent(pivot.get());
}

void ZELK_Camera::OnEnable() {
    ResetHoodMotion();
    // Each handler added here has to be removed in OnDisable.
    Camera::beforeRender.Add(*this, &ZELK_Camera::OnBeforePicture);
    Camera::afterRender.Add(*this, &ZELK_Camera::OnAfterPicture);
    ZELK_InputManager::OnChangedCamera.Add(*this, &ZELK_Camera::ZELK_InputManager_OnChangedCamera);
    ZELK_InputManager::OnLookBackCamera.Add(*this, &ZELK_Camera::ZELK_InputManager_OnLookBackCamera);
    ZELK_InputManager::OnHoldOrbitCamera.Add(*this, &ZELK_Camera::ZELK_InputManager_OnHoldOrbitCamera);
    ZELK_Events::OnZELKCollision.Add(*this, &ZELK_Camera::ZELK_Events_OnZELKCollision);
    // Comes last, so that whoever hears of the camera finds it already listening.
    ZELK_Events::Event_OnZELKCameraSpawned(*this);
}

void ZELK_Camera::OnDisable() {
    lookBackNow = false;  // nobody would tell when the player lets go
    ShowDriver();
    ResetHoodMotion();
    Camera::beforeRender.Remove(*this, &ZELK_Camera::OnBeforePicture);
    Camera::afterRender.Remove(*this, &ZELK_Camera::OnAfterPicture);
    ZELK_InputManager::OnChangedCamera.Remove(*this, &ZELK_Camera::ZELK_InputManager_OnChangedCamera);
    ZELK_InputManager::OnLookBackCamera.Remove(*this, &ZELK_Camera::ZELK_InputManager_OnLookBackCamera);
    ZELK_InputManager::OnHoldOrbitCamera.Remove(*this, &ZELK_Camera::ZELK_InputManager_OnHoldOrbitCamera);
    ZELK_Events::OnZELKCollision.Remove(*this, &ZELK_Camera::ZELK_Events_OnZELKCollision);
}

void ZELK_Camera::SetTarget(ZELK_CarController* player) {
    // A new CameraTarget also drops the hood camera, wheel camera and driver kept from the former
    // vehicle.
    cameraTarget = {player};
    if (TPSAutoFocus) FrameVehicle(2);
    ResetCamera();
    // Has to follow ResetCamera, which seeds the orbit with zero angles.
    LookWhereVehicleHeads();
}

void ZELK_Camera::RemoveTarget() {
    // Taken off its parent, the rig no longer depends on the object it hung below. The cameras
    // kept in cameraTarget can stay, since KeepFrom ignores them without a vehicle.
    ResetHoodMotion();
    Host().SetParent(nullptr);
    cameraTarget.playerVehicle = nullptr;
}

void ZELK_Camera::OnPhysicsStep() {
    SampleHoodMotion();
    ZELK_CarController* const vehicle = cameraTarget.playerVehicle.get();
    if (!IsCameraActive() || !vehicle || !vehicle->Host().ActiveInTree() || !vehicle->Rigid()) return;

    // Sideways it follows the speed, lengthwise the change of speed; both fade until 200 km/h.
    constexpr float kMaxChange = 0.1f, kSideways = 0.04f, kLengthwise = 1.75f;
    // Measured along the vehicle's own axes, so x is sideways and z lengthwise however it is
    // turned.
    const Vector3 velocity = vehicle->Host().DirectionToLocal(vehicle->Rigid()->Velocity());
    Vector3 change = velocity - lastVelocity;
    // A crash changes the speed by far more than 0.1 in one step; shortening the change keeps its
    // direction and stops the camera from leaping.
    if (glm::length(change) > kMaxChange) change *= kMaxChange / glm::length(change);
    // The whole velocity is kept, not the shortened change, so that a jolt counts in one step
    // only.
    lastVelocity = velocity;
    const float fade = 1 - engine::Clamp01(vehicle->absoluteSpeed() / 200);
    // At 100 km/h fade is 0.5: a sideways speed of 2 gives 2 * 0.04 * 0.5 = 0.04, and the largest
    // change lengthwise 0.1 * 1.75 * 0.5 = 0.0875.
    acceleration = {velocity.x * kSideways * fade, 0, change.z * kLengthwise * fade};
}

void ZELK_Camera::OnFrame() {
    // Must come before the return below, which a camera switched off would otherwise take each
    // frame without ever being switched on again.
    if (actualCamera && actualCamera->Host().Active() != isRendering) actualCamera->Host().SetActive(isRendering);
    if (!IsCameraActive() || !cameraTarget.playerVehicle) return;

    ReadLookAround();
    MoveFieldOfView();
    if (TPSDynamic) acceleration_Smoothed = engine::Follow(acceleration_Smoothed, acceleration, accelerationVelocity, 0.3f, Time::Delta());
    else acceleration_Smoothed = {};
}

// Covers a share of the remaining way in each frame, 5/60 at 60 frames a second, so going from 60
// to 48 degrees begins with a step of 1. A collision narrows the view on top of that, by up to 10
// degrees a frame when kick and strength are both 1.
void ZELK_Camera::MoveFieldOfView() {
    constexpr float kRate = 5, kKick = 600;  // 1/s, degrees/s
    const float kick = enableCollisionEffects ? collisionFOVKick * kKick * collisionFOVKickStrength : 0;
    const float next = engine::Mix(actualCamera->fieldOfView, targetFieldOfView, kRate * Time::Delta()) - kick * Time::Delta();
    // Keeps the angle well above 0 and below 180 degrees, where a perspective view breaks down.
    actualCamera->fieldOfView = engine::Clamp(next, 5, 179);
}

void ZELK_Camera::OnLateFrame() {
    // These two run even when there is nothing to show, as they stand before the return.
    KeepHoodMotion();
    MuffleSound();
    // The request holds for one frame and is used up here, even if the return below is taken.
    forcedFrozenThisFrame = std::exchange(forceUpdateWhileFrozen, false);
    const ZELK_CarController* const vehicle = cameraTarget.playerVehicle.get();
    if (!IsCameraActive() || !vehicle || !vehicle->Host().ActiveInTree() || (Time::scale <= 0 && !forcedFrozenThisFrame)) return;

    HandOverToTruckView();
    // Goes before ShowMode, so that a newly chosen mode has its starting place before it first
    // moves the rig.
    BeginNewMode();
    FollowTeleport();
    ShowMode();
    // Set only after ShowMode, which can thus still tell when looking back has begun or ended.
    previousLookBackNow = lookBackNow;
    MovePivot();
    // A mode chosen here is first shown in the next frame.
    ChangeByItself();
}

void ZELK_Camera::BeginNewMode() {
    // Comparing with the mode of the last frame catches a change from any source, so nobody who
    // sets cameraMode has to call ResetCamera.
    const CameraMode last = std::exchange(lastCameraMode, cameraMode);
    if (cameraMode == last) return;
    ResetCamera();
    if (last != CameraMode::TPS && last != CameraMode::TRUCKTRAILER) LookWhereVehicleHeads();  // not where it last did behind it
}

void ZELK_Camera::ShowMode() {
    switch (cameraMode) {
        case CameraMode::TPS: return Chase();
        case CameraMode::FPS: return LookFromHood();
        case CameraMode::WHEEL: return LookAlongWheels();
        case CameraMode::FIXED: return LookFromRoadside();
        case CameraMode::CINEMATIC: return LookCinematic();
        case CameraMode::TOP: return LookFromAbove();
        case CameraMode::TRUCKTRAILER: return ChaseTruck();
        case CameraMode::CRASH:
        case CameraMode::REPLAY: return;  // whoever carries the rig moves it
    }
}

void ZELK_Camera::ChangeByItself() {
    // With the option off the timer stays at 0, so switching it on starts a full interval.
    autoChangeCameraTimer = useAutoChangeCamera ? autoChangeCameraTimer + Time::Delta() : 0;
    if (!useAutoChangeCamera || autoChangeCameraTimer < autoChangeCameraInterval) return;
    autoChangeCameraTimer = 0;
    ChangeCamera();
}

// Changing modes

bool ZELK_Camera::CanShow(CameraMode mode) {
    switch (mode) {
        case CameraMode::FPS: return cameraTarget.HoodCamera();
        case CameraMode::WHEEL: return cameraTarget.WheelCamera();
        case CameraMode::FIXED: return FixedCamera();
        case CameraMode::CINEMATIC: return CinematicCamera();
        default: return true;
    }
}

// Narrower than CanShow: the player's settings count too, and the truck, crash and replay modes
// are not offered.
bool ZELK_Camera::OffersToPlayer(CameraMode mode) {
    switch (mode) {
        case CameraMode::TPS: return true;
        case CameraMode::FPS: return useHoodCameraMode && CanShow(mode);
        case CameraMode::WHEEL: return useWheelCameraMode && CanShow(mode);
        case CameraMode::FIXED: return useFixedCameraMode && CanShow(mode);
        case CameraMode::CINEMATIC: return useCinematicCameraMode && CanShow(mode);
        case CameraMode::TOP: return useTopCameraMode;
        default: return false;
    }
}

void ZELK_Camera::ChangeCamera() {
    if (ZELK_ReplayDirector::IsActive() || ZELK_CrashCamera::IsActive()) return;
    constexpr int kModes = static_cast<int>(CameraMode::TOP) + 1;
    // Goes round the modes numbered up to TOP and skips those not on offer. It is sure to end
    // because TPS is on offer in any case, so TPS must keep a number in that range.
    do cameraSwitchCount = cameraSwitchCount + 1 < kModes ? cameraSwitchCount + 1 : 0;
    while (!OffersToPlayer(static_cast<CameraMode>(cameraSwitchCount)));
    cameraMode = static_cast<CameraMode>(cameraSwitchCount);
}

// Asks CanShow rather than OffersToPlayer, so code may choose a mode that the settings keep from
// the player. A refusal logs a warning and leaves the mode as it was.
void ZELK_Camera::ChangeCamera(CameraMode mode) {
    const auto refuse = [](const char* reason) { engine::Log::Warning(std::string("ZELK: ") + reason); };
    if (mode == CameraMode::CRASH)
        return refuse("ChangeCamera(CRASH) ignored - crash mode is entered by ZELK_CrashCamera. Use ZELK.TriggerCrashCam() instead.");
    if (mode == CameraMode::REPLAY)
        return refuse("ChangeCamera(REPLAY) ignored - replay mode is entered by ZELK_ReplayDirector. Use ZELK.StartReplay() instead.");
    if (CanShow(mode)) {
        cameraMode = mode;
    } else if (mode == CameraMode::FPS) {
        refuse(
            "ChangeCamera(FPS) ignored - the active vehicle has no Hood Camera. "
            "Add one via Tools > Quorvan Games > ZELK > Vehicle Setup, or use TPS.");
    } else if (mode == CameraMode::WHEEL) {
        refuse(
            "ChangeCamera(WHEEL) ignored - the active vehicle has no Wheel Camera. "
            "Add one via Tools > Quorvan Games > ZELK > Vehicle Setup, or use TPS.");
    } else {
        refuse("the requested camera mode has no active camera system in this scene.");
    }
}

void ZELK_Camera::ResetCamera() {
    ResetHoodMotion();
    // TPS needs no part of its own and so can stand in for a mode whose camera has vanished. The
    // count goes back with it, so that the player's next change starts from there.
    if (!CanShow(cameraMode)) {
        cameraMode = CameraMode::TPS;
        cameraSwitchCount = 0;
    }
    HandOverToTruckView();
    // Stops the roadside camera, even an inactive one, from tracking; TakePlace starts it again if
    // the mode is still FIXED.
    if (ZELK_FixedCamera* roadside = engine::World::Find<ZELK_FixedCamera>(engine::Inactive::Include)) roadside->canTrackNow = false;

    TPSTiltAngle = 0;
    collisionPos = collisionRot = {};
    collisionRumble = collisionFOVKick = collisionCooldown = 0;
    pivotBaseLocalPosition = {};
    const auto center = [](SceneObject& object) {
        object.SetLocalPosition({});
        object.SetLocalRotation({});
    };
    if (actualCamera) center(actualCamera->Host());
    if (pivot) center(*pivot);

    SeedTPSOrbit(0, 0);
    // The start rotation replaces the zero orbit only once in the life of this camera; later
    // resets begin behind the vehicle.
    if (!TPSStartRotationApplied && !engine::NearlyEqual(TPSStartRotation, Vector3())) {
        SeedTPSOrbit(TPSStartRotation.x, TPSStartRotation.y);
        TPSStartRotationApplied = true;
    }
    orbitHolding = false;
    zoomScroll = 0;

    // Follows the clearing above because the TOP mode sets the pivot's place again, and precedes
    // the field of view because it picks the target.
    TakePlace();
    if (!actualCamera) return;
    actualCamera->flat = false;
    // Jumps to the new angle instead of gliding there from that of the former mode.
    actualCamera->fieldOfView = targetFieldOfView;
}

// Below a parent the rig is centred on it; without one, placing it is left to the caller.
void ZELK_Camera::HangBelow(SceneObject* parent) {
    Host().SetParent(parent);
    if (!parent) return;
    Host().SetLocalPosition({});
    Host().SetLocalRotation({});
}

void ZELK_Camera::TakePlace() {
    // Takes over the pose of the seat without becoming its child.
    const auto sitAt = [this](const SceneObject& seat) {
        HangBelow(nullptr);
        Host().SetPosition(seat.Position());
        Host().SetRotation(seat.Rotation());
    };

    switch (cameraMode) {
        case CameraMode::TPS:
            HangBelow(nullptr);
            targetFieldOfView = TPSMinimumFOV;
            break;
        case CameraMode::FPS: {
            ZELK_HoodCamera& hood = *cameraTarget.HoodCamera();
            sitAt(hood.Host());
            hood.FixShake();
            // An angle of the hood camera's own goes first; 0 or less means the common setting.
            targetFieldOfView = hood.fpsFieldOfView > 0 ? hood.fpsFieldOfView : hoodCameraFOV;
            break;
        }
        case CameraMode::WHEEL: {
            ZELK_WheelCamera& wheel = *cameraTarget.WheelCamera();
            sitAt(wheel.Host());
            wheel.FixShake();
            targetFieldOfView = wheelCameraFOV;
            break;
        }
        case CameraMode::FIXED:
            HangBelow(&FixedCamera()->Host());
            FixedCamera()->canTrackNow = true;
            if (cameraTarget.playerVehicle) FixedCamera()->ChangePosition(*cameraTarget.playerVehicle);
            targetFieldOfView = 60;
            break;
        case CameraMode::CINEMATIC:
            HangBelow(CinematicCamera()->pivot.get());
            targetFieldOfView = 30;
            break;
        case CameraMode::TOP:
            HangBelow(nullptr);
            Host().SetPosition(GetPlayerPosition());
            Host().SetRotation(engine::FromEuler(topCameraAngle));
            // The rig stands on the vehicle and is tilted, so moving the pivot back along its own
            // z axis lifts the camera away while it still looks at the vehicle.
            pivotBaseLocalPosition = {0, 0, -topCameraDistance};
            if (pivot) pivot->SetLocalPosition(pivotBaseLocalPosition);
            targetFieldOfView = minimumOrtSize;
            break;
        case CameraMode::TRUCKTRAILER:
            HangBelow(nullptr);
            // Without a trailer the vehicle alone is framed, provided that TPSAutoFocus is on;
            // otherwise distance and height stay as they are.
            if (ZELK_TrailerController* trailer = cameraTarget.playerVehicle ? cameraTarget.playerVehicle->ConnectedTrailer() : nullptr) {
                if (trailer->manualSetCameraDistanceAndHeight) {
                    focus.Stop();  // that of the vehicle alone may still be under way
                    TPSDistance = trailer->TPSDistance;
                    TPSHeight = trailer->TPSHeight;
                } else {
                    FrameTruck(*trailer, 3);
                }
            } else if (TPSAutoFocus) {
                FrameVehicle(2);
            }
            targetFieldOfView = TPSMinimumFOV;
            break;
        case CameraMode::CRASH:
            HangBelow(&ZELK_CrashCamera::Instance().Host());
            targetFieldOfView = ZELK_CrashCamera::Instance().crashFOV;
            break;
        case CameraMode::REPLAY:
            if (ZELK_ReplayDirector* director = ZELK_ReplayDirector::Current()) HangBelow(director->CameraRig());
            break;
    }
}

// Somebody else moves the rig

void ZELK_Camera::SuspendControl() {
    // A second call must not overwrite the saved state with a pose that somebody else has given
    // the rig.
    if (suspended) return;
    ResetHoodMotion();
    suspended = true;
    beforeSuspension = {.enabled = Enabled(),
                        .autoFocus = TPSAutoFocus,
                        .mode = cameraMode,
                        .position = Host().Position(),
                        .rotation = Host().Rotation(),
                        .targetFieldOfView = targetFieldOfView};
    if (actualCamera) {
        beforeSuspension.cameraPosition = actualCamera->Host().LocalPosition();
        beforeSuspension.cameraRotation = actualCamera->Host().LocalRotation();
        beforeSuspension.fieldOfView = actualCamera->fieldOfView;
    }
    // Comes last, since the saved state includes whether this was enabled.
    SetEnabled(false);
}

// Without restorePose the rig and the camera stay where they were left, while mode, target angle
// and auto focus return in either case. A call without a suspension does nothing.
void ZELK_Camera::ResumeControl(bool restorePose) {
    if (!suspended) return;
    if (restorePose) {
        Host().SetPosition(beforeSuspension.position);
        Host().SetRotation(beforeSuspension.rotation);
        if (actualCamera) {
            actualCamera->Host().SetLocalPosition(beforeSuspension.cameraPosition);
            actualCamera->Host().SetLocalRotation(beforeSuspension.cameraRotation);
            actualCamera->fieldOfView = beforeSuspension.fieldOfView;
        }
    }
    targetFieldOfView = beforeSuspension.targetFieldOfView;
    cameraMode = beforeSuspension.mode;
    TPSAutoFocus = beforeSuspension.autoFocus;
    suspended = false;
    // A camera that was already disabled before the suspension stays so.
    if (beforeSuspension.enabled) SetEnabled(true);
}
