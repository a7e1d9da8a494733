#pragma once

#include <memory>
#include <optional>

#include "challenges/winch_recovery/IZELK_Winch.h"
#include "challenges/winch_recovery/RecoveryCablePath.h"
#include "challenges/winch_recovery/RecoveryCableTube.h"
#include "engine/core/Component.h"
#include "engine/core/Transient.h"

class ZELK_CarController;

namespace engine {
struct ActionChange;
class AudioClip;
class AudioSource;
class InputAction;
class InputActions;
}

namespace QuorvanGames::Wendmoor::WinchRecovery {

// The rig of a recovery truck, on its root: a boom, an underlift and a winch, all driven by its engine. The cable is a stiff,
// damped spring that only pulls, and only so hard.
class WinchRecoveryEquipment : public engine::Component, public IZELK_Winch {
public:
    static constexpr int kExecutionOrder = -8;  // before the engine, which so hears of the power needed in the same step

    static constexpr float BoomLimit = -43, UnderliftLimit = 28;          // degrees from rest
    static constexpr float BoomSpeed = 20, UnderliftSpeed = 20;           // degrees/s
    static constexpr float DrumRadius = 0.23f, HookSocketOffset = 0.25f;  // m
    static constexpr float CableCapacity = 18, CloseDistance = 0.75f;     // m; the latter is the least with a load
    static constexpr float MaximumPull = 70000, Stiffness = 95000;        // N, N/m
    static constexpr float HookHoldSeconds = 0.5f;                        // of the winch button: shorter attaches, longer detaches

    engine::Ref<engine::SceneObject> boom, underlift, drum;          // each turns about its x
    engine::Ref<engine::SceneObject> barrel, rod;                    // of the cylinder; each points along its -x
    engine::Ref<engine::SceneObject> basePin, boomPin;               // between which that works
    engine::Ref<engine::SceneObject> CableStart;                     // from here a ray looks backward for the load
    engine::Ref<engine::SceneObject> boomCableGuide, boomCableExit;  // optional
    engine::Ref<engine::LineVisual> cable;                           // is seen itself only without the next one
    engine::Ref<engine::MeshVisual> cableMesh;
    engine::Ref<engine::MeshVisual> cableHook;  // parks at its parent; its z points to the cable
    std::shared_ptr<engine::AudioClip> hydraulicLoop, winchLoop;
    float payOutSpeed = 1, reelInSpeed = 1;  // m/s

    engine::SceneObject* CableOutlet() const { return boomCableExit ? boomCableExit.get() : CableStart.get(); }
    float WinchLength() const { return winchLength; }                 // m paid out
    float WinchTension() const { return winchTension; }               // N
    double LastAttachFailTime() const { return lastAttachFailTime; }  // s, unscaled; -1: none
    engine::RigidBody* AttachedLoad() const;
    bool IsReady() const;
    bool IsLoadInReach() const;

    bool TryAttachLoad(engine::RigidBody* load, engine::Vector3 worldPoint);
    void DetachLoad();
    void ResetForRetry();

    bool HasWinchLoad() const override { return AttachedLoad(); }
    void SetWinchSpool(float value) override { uiSpoolInput = value; }
    bool TryAttachWinchLoad() override;
    void DetachWinchLoad() override;

    void OnCreate() override;
    void OnEnable() override;
    void OnStart() override;
    void OnPhysicsStep() override;
    void OnFrame() override;
    void OnLateFrame() override;
    void OnDisable() override;
    void OnDestroy() override;

private:
    struct Actions {                                  // each may be null
        std::shared_ptr<engine::InputActions> asset;  // keeps them alive
        engine::InputAction *attach, *detach, *boom, *rearLift, *cable, *modifier, *winchButton, *stickVertical, *stickHorizontal;
    };
    struct Command {
        float boom = 0, lift = 0, spool = 0;  // -1..1
    };
    struct RestRotations {
        engine::Quaternion boom, underlift, drum, barrel, rod;
    };

    std::string FindProblem() const;
    void Stop();
    bool CanAttach(const engine::RigidBody* load, engine::Vector3 point) const;
    engine::Hit ProbeRear() const;
    void Spool();
    void Pull();
    void RequestEnginePower(float command, float tension) const;
    void MoveHydraulics(const Command& command);
    void PlayMotionSounds();

    // WinchRecoveryEquipment_Input.cpp
    bool CanUsePlayerControls() const;
    void ListenToActions();
    void ForgetActions();
    Command ReadInput() const;
    bool ModifierHeld() const;
    void OnWinchButtonPressed(const engine::ActionChange& change);
    void OnWinchButtonReleased(const engine::ActionChange& change);
    void OnModifierPressed(const engine::ActionChange&) { hookPressTime.reset(); }

    // WinchRecoveryEquipment_Cable.cpp
    void ShowCable();
    bool BuildCableLine();
    engine::Vector3 FreeCableEnd(engine::Vector3 outlet) const;
    engine::Vector3 EaseOutOfParking(engine::Vector3 outlet, engine::Vector3 end) const;
    engine::Vector3 SagPoint(engine::Vector3 outlet, engine::Vector3 end, bool hookShown) const;
    engine::Vector3 PlaceHook(engine::Vector3 end, engine::Vector3 previous);

    engine::Ref<ZELK_CarController> car;
    bool setupFailed = false;
    RestRotations rest;
    float boomAngle = 0, underliftAngle = 0;  // degrees
    float hydraulicDemand = 0;                // 0..1
    float spoolInput = 0, uiSpoolInput = 0;   // -1..1, of the devices and of the panel

    float winchLength = 0, winchTension = 0;
    bool winchMoving = false;
    engine::Ref<engine::RigidBody> attachedLoad;
    engine::Vector3 loadAnchor;  // m, in its frame
    double lastAttachFailTime = -1;
    RecoveryCablePath cablePath;
    bool cablePathValid = false;

    engine::Transient<Actions> actions;
    std::optional<double> hookPressTime;  // s
    engine::Transient<std::optional<RecoveryCableTube>> cableTube;
    engine::Ref<engine::AudioSource> hydraulicSound, winchSound;
};

}
