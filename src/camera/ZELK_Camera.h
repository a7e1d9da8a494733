#pragma once

#include <span>

#include "camera/ZELK_HoodMotion.h"
#include "engine/core/Layers.h"
#include "engine/core/Routine.h"
#include "vehicle/base/ZELK_GenericComponent.h"
#include "vehicle/car/ZELK_CarController.h"

namespace engine {
class Camera;
class LowPassFilter;
struct PointerEvent;
}

class ZELK_CinematicCamera;
class ZELK_FixedCamera;
class ZELK_HoodCamera;
class ZELK_SeatedDriver;
class ZELK_TrailerController;
class ZELK_WheelCamera;

// The player's camera. Three objects, each with one task: the rig, which has this component, is moved by the present mode; the
// pivot below it shakes, and keeps the distance from above; the render camera hangs on the pivot.
class ZELK_Camera : public ZELK_GenericComponent {
public:
    static constexpr int kExecutionOrder = 5;  // after vehicles, wheels and the cameras that carry the rig

    enum class CameraMode { TPS, FPS, WHEEL, FIXED, CINEMATIC, TOP, TRUCKTRAILER, CRASH, REPLAY };
    enum class TPSMode { TPS1, TPS2 };

    // A vehicle that is followed. Null: it has no such place for a camera.
    struct CameraTarget {
        engine::Ref<ZELK_CarController> playerVehicle;

        ZELK_HoodCamera* HoodCamera();
        ZELK_WheelCamera* WheelCamera();
        ZELK_SeatedDriver* Driver();

        engine::Ref<ZELK_HoodCamera> _hoodCamera;  // as found last
        engine::Ref<ZELK_WheelCamera> _wheelCamera;
        engine::Ref<ZELK_SeatedDriver> _driver;
    };

    CameraTarget cameraTarget;
    CameraMode cameraMode = CameraMode::TPS;   // another one takes effect late in the frame
    int cameraSwitchCount = 0;                 // the player's place in the cycle of modes
    engine::Ref<engine::Camera> actualCamera;  // found at creation
    engine::Ref<engine::SceneObject> pivot;    // made when missing
    bool isRendering = true;
    float targetFieldOfView = 60;         // degrees that the picture moves to
    bool orbitHolding = false;            // a finger turns the view
    bool forceUpdateWhileFrozen = false;  // moves once although time stands still
    bool calculateCenterPosition = true;  // looks at the middle of the vehicle, not at its origin

    // What the player can choose
    bool useHoodCameraMode = true, useWheelCameraMode = true, useFixedCameraMode = true, useCinematicCameraMode = true;
    bool useTopCameraMode = false;
    bool useCrashCameraMode = true;  // crashes may take this camera over
    bool useAutoChangeCamera = false;
    float autoChangeCameraInterval = 10;  // s

    // Behind the vehicle
    TPSMode tPSMode = TPSMode::TPS2;
    float TPSDistance = 6.5f, TPSHeight = 1.5f;               // m
    float TPSPitch = 7.5f, TPSYaw = 0;                        // degrees down, and about the line of sight
    engine::Vector3 TPSOffset{0, 0, 0.2f};                    // m, in the vehicle's frame
    float TPSMinimumFOV = 40, TPSMaximumFOV = 60;             // degrees, at rest and at 260 km/h
    bool TPSAutoFocus = true;                                 // distance, height and pitch follow from the vehicle's size
    bool TPSLockX = true, TPSLockY = true, TPSLockZ = false;  // follows the vehicle's pitch, heading, roll
    float TPSRotationDamping = 0.5f;                          // 0..1, how fast it does
    bool TPSFreeFall = true;                                  // keeps its direction while the vehicle flies
    bool TPSAutoReverse = true;                               // looks ahead in reverse, too
    bool TPSDynamic = false;                                  // falls back when the vehicle accelerates
    bool TPSShake = true;                                     // a little, with speed
    float TPSTiltMaximum = 15, TPSTiltMultiplier = 1;         // degrees, leans in slides
    engine::Vector3 TPSStartRotation;                         // degrees, for the first look

    // Looking around and zooming
    bool useOrbitInTPSCameraMode = true, useOrbitInHoodCameraMode = true;
    bool useOrbitOnlyHolding = true;             // pointers turn it through drag panels only
    float orbitXSpeed = 100, orbitYSpeed = 100;  // degrees/s with a stick, degrees per 1000 pixels on a panel
    float minOrbitY = -15, maxOrbitY = 70;       // degrees
    float orbitSmooth = 25;                      // 1/s
    bool orbitReset = true;                      // returns 2 s later, once the vehicle drives
    float zoomScrollMultiplier = 5;              // 5: 0.1 m per notch of the wheel
    float minimumScroll = 0, maximumScroll = 5;  // m that it can come closer

    // On the hood and at the wheels
    float hoodCameraFOV = 60, wheelCameraFOV = 60;  // degrees
    ZELK_HoodMotionSettings hoodMotion;

    // From above
    engine::Vector3 topCameraAngle{45, 45, 0};  // degrees
    float topCameraDistance = 100;              // m
    float maximumZDistanceOffset = 10;          // m that it looks ahead at 100 km/h
    bool useOrthoForTopCamera = false;
    float minimumOrtSize = 10, maximumOrtSize = 20;  // degrees, or m without perspective; at rest and at 100 km/h

    // Effects
    bool useOcclusion = true;  // nothing hides the vehicle
    engine::LayerMask occlusionLayerMask = engine::kAllLayers;
    bool enableCollisionEffects = true;
    float collisionSpringStiffness = 60, collisionSpringDamping = 15;  // 1/s2, 1/s
    float collisionTranslationMultiplier = 1, collisionRotationMultiplier = 1;
    float collisionRumbleIntensity = 1, collisionFOVKickStrength = 1;
    bool useInteriorAudioMuffle = false;
    bool muffleInFPSCamera = true, muffleInWheelCamera = true;
    float interiorLowPassCutoff = 2200;  // Hz
    float muffleSmoothness = 8;          // 1/s

    void SetTarget(ZELK_CarController* player);
    void RemoveTarget();
    void ChangeCamera();                 // to the next mode that the player can choose
    void ChangeCamera(CameraMode mode);  // refused with a warning when the mode cannot be
    void ResetCamera();                  // takes the present mode's place at once
    void ToggleCamera(bool state) { isRendering = state; }

    void SuspendControl();  // somebody else moves the rig meanwhile
    void ResumeControl(bool restorePose);
    bool IsSuspended() const { return suspended; }

    void TriggerCollisionShake(float intensity);  // 0..1
    void ResetHoodMotion();
    void ApplyActivityOpeningOrbit(ZELK_CarController* vehicle, engine::Vector2 opening);  // heading against the vehicle and pitch, degrees
    void SeedTPSOrbit(float pitch, float yaw);                                             // degrees, looks there at once; 0, 0: not around

    float SettledTPSDistance() const { return focus.Running() ? focusTarget.distance : TPSDistance; }  // m, at the end of a fit
    float SettledTPSHeight() const { return focus.Running() ? focusTarget.height : TPSHeight; }

    bool IsCameraActive() const;
    engine::Vector3 GetPlayerPosition() const;  // what it looks at; zero without a vehicle
    engine::Quaternion GetPlayerRotation() const;
    ZELK_FixedCamera* FixedCamera();  // null: the scene has none that is active
    ZELK_CinematicCamera* CinematicCamera();

    void OnCreate() override;
    void OnEnable() override;
    void OnPhysicsStep() override;
    void OnFrame() override;
    void OnLateFrame() override;
    void OnDisable() override;
    void OnDrag(engine::PointerEvent& event) override;  // from the panels on which a finger looks around

private:
    // Goes back to zero like a damped spring.
    struct Spring {
        engine::Vector3 value, velocity;
        void Step(float stiffness, float damping, float dt);
    };
    struct Framing {
        float distance = 0, height = 0, pitch = 0;  // m, m, degrees
    };
    struct Suspended {
        bool enabled = false, autoFocus = false;
        CameraMode mode = CameraMode::TPS;
        engine::Vector3 position, cameraPosition;
        engine::Quaternion rotation, cameraRotation;
        float fieldOfView = 60, targetFieldOfView = 60;
    };

    void ZELK_InputManager_OnChangedCamera() { ChangeCamera(); }
    void ZELK_InputManager_OnLookBackCamera(bool held) { lookBackNow = held; }
    void ZELK_InputManager_OnHoldOrbitCamera(bool held) { orbitHolding = held; }
    void ZELK_Events_OnZELKCollision(ZELK_CarController& zelk, const engine::Collision& collision);

    bool CanShow(CameraMode mode);  // vehicle and scene have what it needs
    bool OffersToPlayer(CameraMode mode);
    void TakePlace();  // of the present mode
    void HangBelow(engine::SceneObject* parent);
    void BeginNewMode();
    void ShowMode();
    void MoveFieldOfView();
    void ChangeByItself();
    float CameraSmoothDelta() const;  // s; 1 to arrive at once

    // ZELK_Camera_Orbit.cpp
    void ReadLookAround();
    void ReadZoom();
    static bool PointerOverControl(engine::Vector2 pixel);
    void SmoothOrbit();
    void KeepLookAround();

    // ZELK_Camera_Chase.cpp
    void Chase();
    void ChaseWithSprings();
    void ChaseTruck();
    void ChaseAlong(engine::Vector3 direction, engine::Vector3 point);
    void PlaceBehind(engine::Vector3 position, engine::Quaternion rotation, float extraPitch);
    void LookWhereVehicleHeads();
    void FollowTeleport();
    void HandOverToTruckView();
    bool InFreeFall() const;
    float SidewaysSpeed() const;  // m/s
    engine::Quaternion LookedAround(engine::Quaternion rotation) const;
    void FrameVehicle(float duration);
    void FrameTruck(ZELK_TrailerController& trailer, float duration);
    void StartFraming(std::span<engine::Vector3> corners, engine::Vector3 point, float extent, float duration);
    engine::Routine MoveToFraming(Framing target, float duration);

    // ZELK_Camera_Views.cpp
    void LookFromHood();
    void LookAlongWheels();
    void LookFromRoadside();
    void LookCinematic();
    void LookFromAbove();
    const ZELK_HoodMotionSettings* FindHoodMotion();  // null: none applies now
    void SampleHoodMotion();
    void KeepHoodMotion();
    void AddHoodPose();
    void RemoveHoodPose();

    // ZELK_Camera_Effects.cpp
    void MovePivot();
    void ReturnPivot(float dt);
    bool FindOcclusion(const engine::SceneObject& eye, engine::Vector3& place) const;  // where it would see the vehicle again
    void MuffleSound();
    void OnBeforePicture(engine::Camera& camera);
    void OnAfterPicture(engine::Camera& camera);
    void ShowDriver();

    CameraMode lastCameraMode = CameraMode::TPS;  // of the frame before
    bool forcedFrozenThisFrame = false;
    float autoChangeCameraTimer = 0;  // s
    bool suspended = false;
    Suspended beforeSuspension;
    engine::Ref<ZELK_FixedCamera> fixedCamera;
    engine::Ref<ZELK_CinematicCamera> cinematicCamera;

    bool lookBackNow = false, previousLookBackNow = false;
    float orbitX = 0, orbitY = 0, orbitX_Smoothed = 0, orbitY_Smoothed = 0;  // degrees; exactly 0: not looking around
    float oldOrbitX = 0, oldOrbitY = 0;
    float orbitResetTimer = 0;  // s
    float zoomScroll = 0;       // m, negative: closer

    engine::Quaternion TPSLastRotation;  // without pitch, lean and shake
    engine::Vector3 seenPosition;        // m, where the vehicle was in the last frame
    float seenHeading = 0;               // degrees
    engine::Vector3 _TPSOffset;          // m, on its way to TPSOffset
    bool TPSStartRotationApplied = false;
    float TPSTiltAngle = 0;                                                                   // degrees
    float xVelocity = 0, yVelocity = 0, zVelocity = 0;                                        // degrees/s, of TPS1
    engine::Vector3 lastVelocity, acceleration, acceleration_Smoothed, accelerationVelocity;  // for TPSDynamic
    engine::RoutineHandle focus;                                                              // moves to a new framing
    Framing focusTarget;

    ZELK_HoodMotion hoodMotionState;
    engine::Ref<ZELK_CarController> hoodMotionVehicle;  // to which that state belongs, with the settings
    const ZELK_HoodMotionSettings* activeHoodMotionSettings = nullptr;
    bool hasHoodPose = false;  // the next three were added to the rig's pose
    engine::Ref<engine::SceneObject> appliedHoodParent;
    engine::Vector3 appliedHoodPosition;
    engine::Quaternion appliedHoodRotation;

    engine::Vector3 pivotBaseLocalPosition;           // m, where the pivot comes to rest
    Spring collisionPos, collisionRot;                // m, degrees
    float collisionRumble = 0, collisionFOVKick = 0;  // 0..1
    float collisionCooldown = 0;                      // s
    engine::Ref<engine::LowPassFilter> interiorLowPassFilter;

    engine::Ref<ZELK_SeatedDriver> driver;  // whose head hides the view now
    int picturesWithin = 0;                 // of other cameras, while ours is drawn
};
