// What the world-state gates share. They judge how a replay takes the live world over, and how it gives it back.
#pragma once

#include <string>

#include "selfcheck/ZELK_LogWatch.h"
#include "selfcheck/replay/ZELK_ReplayFixtures.h"

namespace ZELK_ReplayBench {

constexpr const char* T12_INJECTED_MARKER = "ZELK_ReplayProbe injected failure";  // in an error that a gate provokes
constexpr float kSlottedSeconds = 2;                                              // of recording with a second vehicle
constexpr float kSettleSeconds = 1.2f;                                            // after the return home
constexpr int kFirstLogCharacters = 200;

// At an offset in the frame of the probe's vehicle, level with it. The wait holds that vehicle, and may run out.
engine::Ref<ZELK_CarController> SpawnT12Car(ZELK_ReplayProbe& probe, const ZELK_CarController* model, engine::Vector3 localOffset,
                                            ZELK_Undo& undo);
engine::Routine WaitSlotted(ZELK_ReplayProbe& probe, engine::Ref<ZELK_CarController> other, float minimumSeconds);

bool InputLocked(ZELK_CarController& car);
std::string FirstLogged(const ZELK_LogWatch& sectionLog);  // a remark for a detail; empty: the section has logged nothing

// All that a replay must give back, at one instant
struct T12WorldState {
    bool active = false;
    float timeScale = 1;
    bool audioPause = false;
    bool carKinematic = false, otherKinematic = false, propKinematic = false;
    bool carLocked = false, otherLocked = false;
    bool carGate = false, otherGate = false;                   // live contacts are suppressed
    int carFilter = 0;                                         // layers that do damage
    bool pairIgnored = false;                                  // the two vehicles pass through each other
    engine::Vector3 carPosition, otherPosition, propPosition;  // m
};

// Whom a reading is taken of. All but the first may be absent.
struct WatchedWorld {
    WatchedWorld(ZELK_CarController& car, ZELK_CarController* other, engine::RigidBody* prop = nullptr);
    T12WorldState ReadWorld() const;

    engine::Ref<ZELK_CarController> car, other;
    engine::Ref<engine::RigidBody> prop;
    engine::Ref<engine::Collider> carCollider, otherCollider;
};

bool SameWorld(const T12WorldState& x, const T12WorldState& y, std::string& diff);

// The gates

ZELK_ReplayProbe::Gates RunRefusalGates, RunLifecycleGates, RunSnapshotPerCarAndRollbackGates;
ZELK_ReplayProbe::Gates RunParkingTeleportGate, RunPropPosingGate, RunPropPurgeGate;
engine::Routine RunMidReplayJoinGate(ZELK_ReplayProbe& probe, const ZELK_LogWatch& sectionLog);
engine::Routine RunNoDirectorGate(ZELK_ReplayProbe& probe, const ZELK_LogWatch& sectionLog);

}
