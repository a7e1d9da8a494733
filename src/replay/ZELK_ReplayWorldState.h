#pragma once

// The live world, put aside for a replay: noted when it begins, frozen while it runs, and written back bit for bit when it ends.
// Participants are the vehicles that the replay drives. Everything else that could move is kinematic meanwhile.

#include <memory>
#include <span>
#include <vector>

#include "damage/ZELK_DamageData.h"
#include "effects/rig/ZELK_Lod.h"
#include "engine/core/Ref.h"
#include "engine/core/Shared.h"
#include "input/ZELK_Inputs.h"
#include "replay/ZELK_ReplayModuleState.h"

namespace engine {
class Collider;
class RigidBody;
}

class ZELK_AI;
class ZELK_CarController;
class ZELK_DetachablePart;
class ZELK_ReplayCapture;
class ZELK_ReplayDirector;
class ZELK_TrailerController;

class ZELK_ReplayWorldState {
public:
    // What stays where the replay has put it, when live driving resumes from there.
    struct Kept {
        std::vector<engine::Ref<ZELK_CarController>> cars;
        std::vector<engine::Ref<engine::RigidBody>> bodies;
    };

    explicit ZELK_ReplayWorldState(ZELK_ReplayDirector& director) : director(director) {}

    bool IsCaptured() const { return captured; }
    void Capture(const ZELK_ReplayCapture& capture);
    void Freeze(const ZELK_ReplayCapture& capture);
    void Restore(const Kept& kept = {});

    // While frozen
    void RefreshIsolation(const ZELK_ReplayCapture& capture);  // participants pass through each other and through the replayed props
    void RestorePartKinematics();
    void LayLostPieces(const ZELK_ReplayCapture& capture, std::int64_t frame) const;      // where they lay, as long as they lay there
    void HideVanishedParts(const ZELK_ReplayCapture& capture, std::int64_t frame) const;  // those that were no longer seen
    void HoldSkidmarksOff();
    const ZELK_DamageData::ZELK_DamageSnapshot* LiveDamage(const ZELK_CarController* car) const;  // null: it was not noted

    // Gear and engine speed are held for one step after the restore, so that the drivetrain does not jump.
    bool HasPendingRelease() const { return !pendingRelease.empty(); }
    void TickPendingRelease();
    void ReleaseOverrides();

    bool IsParticipant(const ZELK_CarController* car) const;
    bool IsParticipantPart(const engine::RigidBody* body) const;
    void CopyFrozenBodies(std::vector<engine::Ref<engine::RigidBody>>& into) const;
    void SetTransientVehicles(std::span<const engine::Ref<ZELK_CarController>> cars);  // they go with the replay: no damage is noted

    static void InstantRepair(ZELK_CarController& car);  // the clean base for a snapshot
    static bool RestoreDamage(ZELK_CarController& car, const ZELK_DamageData::ZELK_DamageSnapshot& snapshot);  // on that base, quietly

private:
    struct BodyRecord {
        engine::Ref<engine::RigidBody> rigid;
        engine::Vector3 position;
        engine::Quaternion rotation;
        engine::Vector3 velocity, angularVelocity;
        bool kinematic = false, collides = true, interpolated = false;

        static BodyRecord Of(engine::RigidBody& body);
        void RestoreObject() const;  // its pose, which takes along the bodies below it
        void RestoreBody() const;    // pose and velocities
    };
    struct PartRecord {
        engine::Ref<ZELK_DetachablePart> part;
        engine::Ref<ZELK_CarController> owner;
        BodyRecord body;
        bool broken = false, active = true;
    };
    struct WheelRecord {
        engine::Ref<ZELK_WheelCollider> wheel;
        bool drawSkid = false, live = true;
        int debris = 0;  // loose copies of its model
    };
    struct VehicleRecord {
        engine::Ref<ZELK_CarController> car;
        BodyRecord body;
        bool participant = false;
        bool canControl = true, externalControl = false, contactGate = false;
        bool locked = false;                 // its input module takes the replay's inputs only
        engine::Shared<ZELK_Inputs> inputs;  // what the vehicle got, behind dead zones and aids
        std::vector<WheelRecord> wheels;
        ZELK_ReplayModuleState modules;
        bool gearOverride = false, rpmOverride = false;

        engine::Ref<ZELK_AI> ai;
        bool aiEnabled = false, aiStop = false, aiScriptReverse = false;
        int aiWaypointIndex = 0;

        engine::LayerMask damageFilter = 0;
        std::shared_ptr<ZELK_DamageData::ZELK_DamageSnapshot> damageSnapshot;
        bool repaired = false, repairing = false;

        engine::Ref<ZELK_Lod> lod;
        bool lodForce = false;
        ZELK_EffectSwitches effects;
    };
    struct HeldDrivetrain {
        engine::Ref<ZELK_CarController> car;
        bool gearOverride = false, rpmOverride = false;  // as before the replay
        bool midShift = false;                           // in a gear change that the replay has cut off
    };
    using Colliders = std::vector<engine::Ref<engine::Collider>>;

    void AddVehicle(ZELK_CarController* car, const ZELK_ReplayCapture& capture);
    void AddParts(ZELK_CarController& owner);
    void AddLooseBody(engine::RigidBody& body);
    bool IsVehicleBody(const engine::RigidBody& body) const;
    static void NoteAddons(VehicleRecord& record, ZELK_CarController& car);

    static void FreezeVehicle(VehicleRecord& record, ZELK_CarController& car);
    std::vector<ZELK_TrailerController*> TowedTrailers() const;
    void IgnorePairs(const Colliders& a, const Colliders& b);

    // The stages of the restore
    void HandBackDrivetrain(VehicleRecord& record);
    static void HandBackInputs(VehicleRecord& record, bool kept);
    void EndIsolation();
    static void RemoveNewDebris(const WheelRecord& noted);
    static void RestoreLiveVehicleState(const VehicleRecord& record);
    static void RemoveDebrisOfRefittedWheels(const VehicleRecord& record);
    void RestoreObjects(const Kept& kept);
    void RestoreBodies(const Kept& kept);
    void HangPanelsBack(const Kept& kept);
    static void RestoreSwitches(const VehicleRecord& record, bool kept);
    static bool GoesBack(const PartRecord& record, const Kept& kept);

    ZELK_ReplayDirector& director;
    bool captured = false;
    std::vector<VehicleRecord> vehicles;
    std::vector<BodyRecord> bodies;  // loose ones
    std::vector<PartRecord> parts;   // of the participants
    std::vector<engine::Ref<ZELK_CarController>> transientVehicles;
    std::vector<std::pair<engine::Ref<engine::Collider>, engine::Ref<engine::Collider>>> ignoredPairs;  // by the replay, and nobody else
    std::vector<HeldDrivetrain> pendingRelease;
    int releaseStepsRemaining = 0;
};
