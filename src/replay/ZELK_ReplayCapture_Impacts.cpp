// Dents are not recorded step by step. Before each impact that changes them, and before each repair, a snapshot is taken; after an
// impact a few more, as the soft body takes its time to come to rest in a new shape.

#include <algorithm>

#include "damage/ZELK_DetachablePart.h"
#include "effects/particles/ZELK_Particles.h"
#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "engine/physics/Collision.h"
#include "replay/ZELK_ReplayCapture.h"
#include "replay/ZELK_ReplayDirector.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

constexpr float kBytesPerMB = 1024 * 1024;

// Tests one bit of each mask: with binary 1010, layer 3 passes and layer 2 does not. An absent
// component gives no flag, and spawn protection takes away the damage flag but leaves the particle
// flag.
int FiltersPassed(ZELK_CarController& car, int layer) {
    const auto holds = [&](LayerMask mask) { return (mask >> layer & 1) != 0; };
    const ZELK_Damage* const damage = car.Damage();
    const ZELK_Particles* const particles = car.Particles();
    return (damage && !damage->IsSpawnProtected() && holds(damage->damageFilter) ? ZELK_Damage::ImpactFlagDamageFilter : 0) |
           (particles && holds(particles->collisionFilter) ? ZELK_Damage::ImpactFlagParticleFilter : 0);
}

// The impulse is capped before the comparison, so a minimum above kMaxImpulse lets no impact
// through.
bool WillDamage(const ZELK_Damage& damage, Vector3 impulse) {
    return damage.Enabled() &&
           std::min(glm::length(impulse) / ZELK_Damage::kImpulseUnit, ZELK_Damage::kMaxImpulse) >= damage.minimumCollisionImpulse;
}

}

// The vehicle tells of a collision before it takes the damage.
void ZELK_ReplayCapture::OnCollision(ZELK_CarController& car, const Collision& collision) {
    const std::int64_t frame = director.ImpactFrame();
    const int slot = SlotOf(&car);
    // There is no frame during a replay or before something has been recorded, and vehicles
    // without a slot have no rows to go with. The test of the contacts guards front() below.
    if (frame < 0 || slot < 0 || collision.contacts.empty()) return;

    const int filters = FiltersPassed(car, collision.other.layer);
    // The flag must be tested first: it is set only if the vehicle has a damage component, which
    // makes the dereference valid.
    const bool damaging = (filters & ZELK_Damage::ImpactFlagDamageFilter) && WillDamage(*car.Damage(), collision.impulse);
    const SceneObject& vehicle = car.Host();
    const Contact& contact = collision.contacts.front();
    // Starts the series of growing snapshots in SampleEarly anew.
    if (damaging) slotStates[slot].lastDent = frame;
    // Point and directions are stored in the vehicle's space, so they hold wherever it stands. The
    // snapshot is settled now, while this impact has not yet dented anything; an impact that does
    // no damage carries -1.
    buffer.AddEvent({.frame = frame,
                     .slot = slot,
                     .localPoint = vehicle.PointToLocal(contact.point),
                     .localNormal = vehicle.DirectionToLocal(contact.normal),
                     .localImpulse = vehicle.DirectionToLocal(collision.impulse),
                     .relativeVelocity = glm::length(collision.relativeVelocity),
                     .filterFlags = filters,
                     .snapshotId = damaging ? SnapshotBefore(car, frame) : -1});
}

void ZELK_ReplayCapture::OnRepair(ZELK_CarController& car) {
    const std::int64_t frame = director.ImpactFrame();
    const int slot = SlotOf(&car);
    if (frame < 0 || slot < 0) return;
    // A repair takes a snapshot of its own instead of sharing a recent one, so the damage is kept
    // as it was right before it vanished.
    buffer.AddEvent({.frame = frame, .slot = slot, .filterFlags = ZELK_ReplayEvent::FlagRepair, .snapshotId = TakeSnapshot(car, frame)});
    // SnapshotBefore now starts at the frame after the repair. An impact later in this same frame
    // thus takes a new snapshot, not the one that shows the repaired damage.
    slotStates[slot].lastRepair = frame;
    for (LostPart& lost : lostParts)
        if (lost.part && lost.part->CarController() == &car && lost.refitted < 0) {
            // The pose is noted while the part still lies where it fell. Losses closed by an
            // earlier repair keep their own frame and place.
            lost.refitted = frame;
            lost.position = lost.part->Host().Position();
            lost.rotation = lost.part->Host().Rotation();
        }
}

void ZELK_ReplayCapture::OnPartDetached(ZELK_CarController&, ZELK_DetachablePart& part) {
    const std::int64_t frame = director.ImpactFrame();
    if (frame < 0) return;
    // Drops losses whose part is gone or whose repair lies before the oldest frame. A loss without
    // a repair stays, however old it is.
    std::erase_if(lostParts,
                  [&](const LostPart& lost) { return !lost.part || (lost.refitted >= 0 && lost.refitted < buffer.OldestFrame()); });
    lostParts.push_back({&part, frame});
}

// Searches from the back, so for a part that was lost twice the later loss up to the given frame
// is found. The pointer leads into the list and holds until the list next changes.
const ZELK_ReplayCapture::LostPart* ZELK_ReplayCapture::LastLoss(const ZELK_DetachablePart* part, std::int64_t until) const {
    const auto last =
        std::find_if(lostParts.rbegin(), lostParts.rend(), [&](const LostPart& lost) { return lost.part == part && lost.frame <= until; });
    return last != lostParts.rend() ? &*last : nullptr;
}

int ZELK_ReplayCapture::SnapshotBefore(ZELK_CarController& car, std::int64_t frame) {
    // For an impact at 200 this is 175, and a snapshot from 180 is shared. After a repair at 190
    // it is 191, and a new one is taken. The vehicle must have a slot, which OnCollision has
    // checked.
    const std::int64_t from = std::max(frame - SNAPSHOT_SHARE_FRAMES, slotStates[SlotOf(&car)].lastRepair + 1);
    const auto recent = std::find_if(snapshots.rbegin(), snapshots.rend(), [&](const SnapshotEntry& entry) {
        return entry.car == &car && entry.frame >= from && !entry.growing;
    });
    if (recent == snapshots.rend()) return TakeSnapshot(car, frame);
    // Copied before TakeSnapshot, whose insertion and eviction can invalidate the iterator.
    const int id = recent->id;
    // The entry found above ensures that LastSnapshot finds one here. If the newest is from an
    // earlier frame, the dents may have changed since, and a growing snapshot catches their state
    // before this impact.
    if (LastSnapshot(&car, frame)->frame < frame) TakeSnapshot(car, frame, true);
    return id;
}

int ZELK_ReplayCapture::TakeSnapshot(ZELK_CarController& car, std::int64_t frame, bool growing) {
    std::shared_ptr<Snapshot> snapshot = ZELK_DamageData::CaptureSnapshot(&car);
    if (!snapshot) return -1;
    const int id = nextSnapshotId++;
    snapshots.push_back({id, &car, frame, std::move(snapshot), growing});
    // This can evict the snapshot just taken if it is a growing one; its id then finds nothing.
    EvictSnapshots();
    return id;
}

// By age, then by the budget, first those that only make dents grow more exactly. Each vehicle keeps its newest other one: without it,
// its damage could not be replayed at all.
void ZELK_ReplayCapture::EvictSnapshots() {
    // An event in the oldest frame may share a snapshot up to 25 frames older. With 1000 as the
    // oldest frame, a snapshot from 975 stays and one from 974 goes.
    std::erase_if(snapshots, [&](const SnapshotEntry& entry) { return entry.frame < buffer.OldestFrame() - SNAPSHOT_SHARE_FRAMES; });

    const auto budget = static_cast<std::int64_t>(director.damageSnapshotBudgetMB * kBytesPerMB);
    // Asked when no growing snapshot is left, so the newer one that lets an entry go is an
    // ordinary one.
    const auto superseded = [&](const SnapshotEntry& entry) {
        return std::ranges::any_of(snapshots,
                                   [&](const SnapshotEntry& other) { return other.car == entry.car && other.frame > entry.frame; });
    };
    // The list is in order of time, so both searches meet the oldest candidate first. The size is
    // summed again after each removal.
    while (SnapshotBytes() > budget) {
        auto oldest = std::ranges::find_if(snapshots, &SnapshotEntry::growing);
        if (oldest == snapshots.end()) oldest = std::ranges::find_if(snapshots, superseded);
        if (oldest == snapshots.end()) return WarnOfBudget(budget);
        snapshots.erase(oldest);
    }
    // Back within the budget, so a later excess is reported again.
    budgetExceededByFloorWarned = false;
}

void ZELK_ReplayCapture::WarnOfBudget(std::int64_t budget) {
    // The flag is set even when nothing is logged, and keeps later calls quiet until the budget
    // has been met again.
    if (std::exchange(budgetExceededByFloorWarned, true) || !ZELK_Services::ZELKSettings().verboseLog) return;
    const auto megabytes = [](std::int64_t bytes) { return ToText(static_cast<float>(bytes) / kBytesPerMB, "F1"); };
    std::string cars;
    for (const SnapshotEntry& entry : snapshots) cars += (cars.empty() ? "" : ", ") + (entry.car ? entry.car->Host().name : "<null>");
    Log::Warning("ZELK_ReplayDirector: the damage-snapshot budget (" + megabytes(budget) +
                 " MB) is exceeded by the retained per-car minimum alone (" + megabytes(SnapshotBytes()) +
                 " MB) — every remaining snapshot is some car's only one and cannot be evicted further without breaking damage replay "
                 "for that car. Raise Damage Snapshot Budget MB, or accept the higher memory floor. Cars: " +
                 cars);
}

// Relies on the order of time, as does NextSnapshot. With snapshots at 100 and 103, frame 101 lies
// between the two that they return. Growing ones count in both.
const ZELK_ReplayCapture::SnapshotEntry* ZELK_ReplayCapture::LastSnapshot(const ZELK_CarController* car, std::int64_t until) const {
    const auto last = std::find_if(snapshots.rbegin(), snapshots.rend(),
                                   [&](const SnapshotEntry& entry) { return entry.car == car && entry.frame <= until; });
    return last != snapshots.rend() ? &*last : nullptr;
}

const ZELK_ReplayCapture::SnapshotEntry* ZELK_ReplayCapture::NextSnapshot(const ZELK_CarController* car, std::int64_t after) const {
    const auto next = std::ranges::find_if(snapshots, [&](const SnapshotEntry& entry) { return entry.car == car && entry.frame > after; });
    return next != snapshots.end() ? &*next : nullptr;
}

// Ids start at 0, so the -1 of an event without a snapshot finds nothing.
const ZELK_ReplayCapture::SnapshotEntry* ZELK_ReplayCapture::FindSnapshot(int snapshotId) const {
    const auto found = std::ranges::find(snapshots, snapshotId, &SnapshotEntry::id);
    return found != snapshots.end() ? &*found : nullptr;
}

// Gives no share in the ownership, so the pointer must not be kept beyond an eviction.
const ZELK_ReplayCapture::Snapshot* ZELK_ReplayCapture::GetSnapshot(int snapshotId) const {
    const SnapshotEntry* const entry = FindSnapshot(snapshotId);
    return entry ? entry->snapshot.get() : nullptr;
}

std::int64_t ZELK_ReplayCapture::SnapshotFrame(int snapshotId) const {
    const SnapshotEntry* const entry = FindSnapshot(snapshotId);
    return entry ? entry->frame : -1;
}

bool ZELK_ReplayCapture::HasSnapshotFor(const ZELK_CarController* car) const {
    return car && std::ranges::any_of(snapshots, [&](const SnapshotEntry& entry) { return entry.car == car; });
}

std::int64_t ZELK_ReplayCapture::SnapshotBytes() const {
    std::int64_t bytes = 0;
    // Entries hold no null snapshot, as TakeSnapshot turns a failed capture away.
    for (const SnapshotEntry& entry : snapshots) bytes += entry.snapshot->bytes;
    return bytes;
}
