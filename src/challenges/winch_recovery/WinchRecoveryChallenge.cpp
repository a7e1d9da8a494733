/*
 * Judges whether a winched load has been pulled past a line. Initialize checks the set-up and
 * records where truck and load start; distances are measured from that load position along the
 * line's forward axis. Physics steps track the peak cable tension while the load is hooked and
 * raise onRecovered once it has come far enough. Retry puts both bodies back at the recorded poses
 * and clears the result. A failed set-up disables the component until Configure succeeds.
 */
#include "challenges/winch_recovery/WinchRecoveryChallenge.h"

#include "challenges/SetUpWarning.h"
#include "engine/physics/RigidBody.h"
#include "vehicle/ZELK.h"
#include "vehicle/ZELK_SceneManager.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/control/ZELK_Input.h"

using namespace engine;

namespace QuorvanGames::Wendmoor::WinchRecovery {

constexpr std::string_view kLabel = "Winch Recovery Challenge";
constexpr const char* kUseTheTruck = " Use the vehicle ZELK_RecoveryTruck6x6.";

void WinchRecoveryChallenge::OnCreate() {
    if (!Initialize()) SetEnabled(false);
}

void WinchRecoveryChallenge::Configure(WinchRecoveryEquipment* recoveryEquipment, RigidBody* recoveryLoad) {
    // Must come before the fields change, because IsHooked compares the current equipment with the
    // current load.
    if (IsHooked()) equipment->DetachLoad();
    equipment = recoveryEquipment;
    load = recoveryLoad;
    SetEnabled(Initialize());
}

bool WinchRecoveryChallenge::Initialize() {
    complete = false;
    peakTension = 0;
    vehicle = equipment ? equipment->Host().Get<ZELK_CarController>() : nullptr;

    std::string problem = FindProblem();
    if (problem.empty()) {
        // The poses are stored before the goal is tested, since MetersTo measures from
        // loadStartPosition.
        truckStartPosition = vehicle->Host().Position();
        truckStartRotation = vehicle->Host().Rotation();
        loadStartPosition = load->Position();
        loadStartRotation = load->Rotation();
        // MetersTo cuts negative distances to zero, so a line on the wrong side of the load, or
        // facing the wrong way, shows up here as 0.
        if (GoalMeters() <= 0)
            problem =
                "the Load is not behind the Recovery Line. Place the line between the load and the truck. Turn it so that its blue (Z) "
                "axis points toward the truck.";
    }
    ready = problem.empty();
    startingHandbrake = ready && parkUntilThrottle;
    if (!ready) WarnOfSetUp(kLabel, *this, problem);
    return ready;
}

// The order matters: each check guards the dereferences after it, and vehicle must already have
// been looked up by Initialize.
std::string WinchRecoveryChallenge::FindProblem() const {
    if (!equipment) return "Equipment is not assigned. Drag the Recovery Truck 6x6 from the Hierarchy.";
    if (!equipment->Host().InScene()) return "Equipment refers to a template asset. Drag the truck from the scene.";
    if (!vehicle) return std::string("Equipment has no ZELK Car Controller.") + kUseTheTruck;
    if (!equipment->IsReady())
        return "Equipment is not ready. Fix the Winch Recovery Equipment warning on '" + equipment->Host().name + "'." + kUseTheTruck;
    if (!load) return "Load is not assigned. Drag the Training Sled from the Hierarchy.";
    if (!load->Host().InScene()) return "Load refers to a template asset. Drag the load from the scene.";
    if (load->kinematic) return "Load is kinematic, so the winch cannot hook it. Clear the kinematic flag on its rigid body.";
    if (!recoveryLine) return "Recovery Line is not assigned. Assign a pose between the load and the truck.";
    return {};
}

bool WinchRecoveryChallenge::IsHooked() const { return equipment && load && equipment->AttachedLoad() == load.get(); }

float WinchRecoveryChallenge::MetersTo(Vector3 point) const {
    // Only movement along the forward axis counts. With the load starting at the origin and the
    // line at (3, 0, 8) facing +Z, the goal is 8 m, and a load at (1, 0, 8.2) has travelled 8.2 m,
    // however far it slid sideways.
    return std::max(glm::dot(point - loadStartPosition, recoveryLine->Forward()), 0.0f);
}

float WinchRecoveryChallenge::GoalMeters() const { return recoveryLine ? MetersTo(recoveryLine->Position()) : 0; }
float WinchRecoveryChallenge::LoadTravelMeters() const { return load && recoveryLine ? MetersTo(load->Position()) : 0; }

void WinchRecoveryChallenge::OnPhysicsStep() {
    // Completion stops further steps, so the event is raised once per attempt and the peak tension
    // stays as it was. A load that crosses the line unhooked doesn't count until it is hooked.
    if (complete || !IsHooked() || ZELK::IsReplayActive()) return;
    peakTension = std::max(peakTension, CableTension());
    // The goal is worked out anew and drops to 0 if the line is gone; without the first test, 0 >=
    // 0 would then count as a recovery.
    complete = GoalMeters() > 0 && LoadTravelMeters() >= GoalMeters();
    if (complete) onRecovered.Raise();
}

// The input module forgets it in each frame.
void WinchRecoveryChallenge::ApplyStartingHandbrake(bool allowRelease) {
    if (!startingHandbrake || !vehicle || !vehicle->Inputs() || ZELK::IsReplayActive()) return;
    ZELK_Input& inputs = *vehicle->Inputs();
    // The first throttle seen with allowRelease set ends the hold for good; until then the brake
    // is applied again on every call.
    if (allowRelease && inputs.throttleInput > 0) startingHandbrake = false;
    else inputs.handbrakeInput = 1;
}

void WinchRecoveryChallenge::Retry() {
    if (ZELK::IsReplayActive() || !ready || !vehicle || !load || !equipment) return;
    // The rig may have broken since the set-up was checked. Clearing ready makes later calls
    // return early, so the warning isn't repeated.
    if (!equipment->IsReady()) {
        ready = false;
        SetEnabled(false);
        return WarnOfSetUp(kLabel, *this,
                           "Equipment is not ready, so Retry is ignored. Fix the Winch Recovery Equipment rig fields on '" +
                               equipment->Host().name + "'." + kUseTheTruck);
    }
    equipment->ResetForRetry();
    ZELK::Transport(vehicle.get(), truckStartPosition, truckStartRotation);
    ZELK_SceneManager::TeleportRigidbody(load.get(), loadStartPosition, loadStartRotation, true);
    complete = false;
    peakTension = 0;
    startingHandbrake = parkUntilThrottle;
    // Passing false sets the brake at once even if the throttle is still pressed from the last
    // attempt; only a later call with true can release it.
    ApplyStartingHandbrake(false);
}

}
