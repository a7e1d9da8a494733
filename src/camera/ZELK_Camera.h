#pragma once

#include "vehicle/ZELK_CarController.h"
#include "vehicle/ZELK_GenericComponent.h"

// The player's camera, which follows a vehicle in one of several ways.
class ZELK_Camera : public ZELK_GenericComponent {
public:
    static constexpr int kExecutionOrder = 5;

    enum class CameraMode { TPS, FPS, WHEEL, FIXED, CINEMATIC, TOP, TRUCKTRAILER, CRASH, REPLAY };

    struct CameraTarget {
        engine::Ref<ZELK_CarController> playerVehicle;
    };

    CameraTarget cameraTarget;
    CameraMode cameraMode = CameraMode::TPS;
    bool orbitHolding = false;                  // a finger turns it

    void SetTarget(ZELK_CarController* player) { cameraTarget.playerVehicle = player; }
    void RemoveTarget() { cameraTarget.playerVehicle = nullptr; }
    void ChangeCamera() {}                      // to the next mode
    void ResetHoodMotion() {}
    void TriggerCollisionShake(float /*intensity*/) {}          // 0..1
};
