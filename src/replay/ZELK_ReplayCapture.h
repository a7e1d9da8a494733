#pragma once

// Decides what a replay records, and writes it into the buffer: the player's vehicle and those nearest to it, each in a slot;
// the loose bodies around them, called props; their impacts; and the damage that a vehicle had before each damaging impact.

#include <array>
#include <cassert>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "damage/ZELK_DamageData.h"
#include "engine/core/Ref.h"
#include "replay/ZELK_ReplayBuffer.h"
#include "replay/ZELK_ReplayModuleState.h"

namespace engine {
struct Collision;
class RigidBody;
}

class ZELK_CarController;
class ZELK_DetachablePart;
class ZELK_ReplayDirector;

class ZELK_ReplayCapture : public engine::Object {
public:
    using Snapshot = ZELK_DamageData::ZELK_DamageSnapshot;

    static constexpr int CANDIDATE_CAPACITY = 64;        // vehicles ranked in one refresh
    static constexpr int OVERLAP_CAPACITY = 512;         // colliders found in one search for props
    static constexpr int KEEP_RANK_MARGIN = 4;           // a vehicle keeps its slot until it falls this many ranks behind the last slot
    static constexpr float TELEPORT_DISTANCE_SQR = 400;  // m2; a longer jump begins the vehicle's recording anew
    static constexpr int SNAPSHOT_SHARE_FRAMES = 25;     // impacts this close behind a snapshot share it
    static constexpr std::array kGrowthFrames{1, 3, 7};  // after an impact: its dents are noted again while they come about

    ZELK_ReplayCapture(ZELK_ReplayDirector& director, ZELK_ReplayBuffer& buffer);
    void Dispose();  // hears of no more impacts, and forgets its snapshots

    // Who is recorded. Free entries are absent, and their first frame is -1.

    std::span<const engine::Ref<ZELK_CarController>> Slots() const { return slots; }
    std::span<const engine::Ref<engine::RigidBody>> Props() const { return props; }
    int SlotOf(const ZELK_CarController* car) const;                                     // -1: none
    std::int64_t SlotFirstFrame(int slot) const { return slotStates[slot].firstFrame; }  // of its unbroken recording
    std::int64_t PropFirstFrame(int prop) const { return propStates[prop].firstFrame; }

    void RefreshParticipants();
    void RefreshProps();
    void OverrideSlots(std::span<const engine::Ref<ZELK_CarController>> cars);  // for a clip: these play its vehicles
    void OverrideProps(std::span<const engine::Ref<engine::RigidBody>> bodies);

    // Recording

    void SampleEarly(std::int64_t frame);  // before the modules: bodies, wheels, props
    void SampleLate(std::int64_t frame);   // after them: inputs, drivetrain, lamps
    void TruncateAfter(std::int64_t frame);

    ZELK_ReplayModuleState& ModuleState(std::int64_t frame, int slot) {  // of a recorded frame; a clip has none
        assert(!moduleStates.empty() && buffer.Contains(frame));
        return moduleStates[frame % buffer.CapacityFrames() * buffer.MaxVehicles() + slot];
    }

    struct LostPart {
        engine::Ref<ZELK_DetachablePart> part;
        std::int64_t frame = 0;
        std::int64_t vanished = -1;  // frame; -1: it was seen all the time
        std::int64_t refitted = -1;  // frame of the repair, from this place:
        engine::Vector3 position;    // m
        engine::Quaternion rotation;
    };
    const LostPart* LastLoss(const ZELK_DetachablePart* part, std::int64_t until) const;  // null: none in this recording

    // Snapshots of damage, each from the beginning of its frame

    struct SnapshotEntry {
        int id = 0;
        engine::Ref<ZELK_CarController> car;
        std::int64_t frame = 0;
        std::shared_ptr<Snapshot> snapshot;
        bool growing = false;  // of dents that come about; no impact or repair refers to it
    };
    const SnapshotEntry* LastSnapshot(const ZELK_CarController* car, std::int64_t until) const;  // null: none
    const SnapshotEntry* NextSnapshot(const ZELK_CarController* car, std::int64_t after) const;
    const Snapshot* GetSnapshot(int snapshotId) const;  // null: not held
    std::int64_t SnapshotFrame(int snapshotId) const;   // -1: not held
    bool HasSnapshotFor(const ZELK_CarController* car) const;
    int SnapshotCount() const { return static_cast<int>(snapshots.size()); }
    std::int64_t SnapshotBytes() const;

    bool budgetExceededByFloorWarned = false;  // each vehicle's newest snapshot alone is more than the budget

private:
    struct SlotState {
        std::int64_t firstFrame = -1;
        engine::Vector3 lastPosition;  // m
        bool hasLastPosition = false;
        std::int64_t lastRepair = -1;                       // frame; the snapshots until then tell nothing of the damage since
        std::int64_t lastDent = -kGrowthFrames.back() - 1;  // frame of an impact
    };
    struct PropState {
        std::int64_t firstFrame = -1;
        std::int64_t outOfRangeSince = -1;  // frame; -1: a recorded vehicle is near
        bool isPart = false;                // it broke off a vehicle
    };
    class Ranking;

    void SetSlot(int slot, ZELK_CarController* car, std::int64_t firstFrame);
    int FreeSlot() const;  // -1: none
    void MakeRoomFor(const ZELK_CarController& player, const Ranking& ranking);

    void SetProp(int prop, engine::RigidBody* body, std::int64_t firstFrame);
    bool KeepsProp(int prop);
    bool AddPropsAround(engine::Vector3 place);  // false: there is no room for more

    void SampleWheels(std::int64_t frame, int slot, ZELK_CarController& car);
    void SampleProps(std::int64_t frame);

    void OnCollision(ZELK_CarController& car, const engine::Collision& collision);
    void OnRepair(ZELK_CarController& car);
    void OnPartDetached(ZELK_CarController& car, ZELK_DetachablePart& part);
    int SnapshotBefore(ZELK_CarController& car, std::int64_t frame);  // a recent one, or a new one. Its id; -1: none
    int TakeSnapshot(ZELK_CarController& car, std::int64_t frame, bool growing = false);
    const SnapshotEntry* FindSnapshot(int snapshotId) const;
    void EvictSnapshots();
    void WarnOfBudget(std::int64_t budget);

    ZELK_ReplayDirector& director;
    ZELK_ReplayBuffer& buffer;

    std::vector<engine::Ref<ZELK_CarController>> slots;
    std::vector<SlotState> slotStates;
    std::vector<engine::Ref<engine::RigidBody>> props;
    std::vector<PropState> propStates;

    std::vector<ZELK_ReplayModuleState> moduleStates;  // [row][slot], as in the buffer; none in a clip

    std::vector<SnapshotEntry> snapshots;  // the oldest first
    std::vector<LostPart> lostParts;       // likewise
    int nextSnapshotId = 0;
};
