/*
 * Declares the challenge component, which ties the equipment, the load and the finish line into
 * one attempt that can be retried. Its cable readings come straight from the equipment at each
 * call, while the peak tension and the ready and complete flags are its own state. The start poses
 * of truck and load are kept beside them.
 */
#pragma once

#include <string>

#include "challenges/winch_recovery/WinchRecoveryEquipment.h"
#include "engine/core/WiredEvent.h"

namespace QuorvanGames::Wendmoor::WinchRecovery {

// A load must cross a line while it is on the hook.
class WinchRecoveryChallenge : public engine::Component {
public:
    engine::Ref<WinchRecoveryEquipment> equipment;
    engine::Ref<engine::RigidBody> load;
    engine::Ref<engine::SceneObject> recoveryLine;  // faces the truck
    bool parkUntilThrottle = false;                 // each attempt begins on the handbrake
    engine::WiredEvent<> onRecovered;

    bool IsReady() const { return ready; }
    bool IsComplete() const { return complete; }
    bool IsHooked() const;
    // Without equipment this and the tension read 0, so a caller needs no check of its own.
    float CableMeters() const { return equipment ? equipment->WinchLength() : 0; }
    float CableTension() const { return equipment ? equipment->WinchTension() : 0; }  // N, like the next one
    float PeakTension() const { return peakTension; }
    float GoalMeters() const;
    float LoadTravelMeters() const;

    void Configure(WinchRecoveryEquipment* recoveryEquipment, engine::RigidBody* recoveryLoad);  // they start where they stand
    void Retry();

    void OnCreate() override;
    // Release is barred in this first call and allowed from the late frames on.
    void OnStart() override { ApplyStartingHandbrake(false); }
    void OnPhysicsStep() override;
    void OnLateFrame() override { ApplyStartingHandbrake(true); }

private:
    bool Initialize();
    std::string FindProblem() const;
    float MetersTo(engine::Vector3 point) const;
    void ApplyStartingHandbrake(bool allowRelease);

    engine::Ref<ZELK_CarController> vehicle;
    engine::Vector3 truckStartPosition, loadStartPosition;
    engine::Quaternion truckStartRotation, loadStartRotation;
    bool ready = false, complete = false, startingHandbrake = false;
    float peakTension = 0;
};

}
