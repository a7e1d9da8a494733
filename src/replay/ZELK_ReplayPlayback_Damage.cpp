// Damage cannot be undone hit by hit. The damage of a frame is the snapshot that was taken before the next impact or repair, so the
// window begins where all of these are still held. A clip has none: there a vehicle is hit again, from the clip's start on.

#include <algorithm>

#include "damage/softbody/ZELK_DeformationSolver.h"
#include "effects/particles/ZELK_Particles.h"
#include "engine/core/Log.h"
#include "engine/core/Strings.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Mesh.h"
#include "engine/render/MeshVisual.h"
#include "replay/ZELK_ReplayDirector.h"
#include "replay/ZELK_ReplayPlayback.h"
#include "replay/ZELK_ReplayWorldState.h"
#include "replay/clip/ZELK_ReplayClip.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"

using namespace engine;

namespace {

// The oldest impact or repair of the slot within the frames for which `wanted` holds; null: none.
template <class Wanted>
const ZELK_ReplayEvent* FindEvent(const ZELK_ReplayBuffer& buffer, int slot, std::int64_t from, std::int64_t to, Wanted wanted) {
    for (int i = 0; i < buffer.EventCount() && buffer.EventAt(i).frame <= to; ++i)
        if (const ZELK_ReplayEvent& event = buffer.EventAt(i); event.slot == slot && event.frame >= from && wanted(event)) return &event;
    return nullptr;
}

bool ChangesDamage(const ZELK_ReplayEvent& event) { return event.IsRepair() || event.filterFlags & ZELK_Damage::ImpactFlagDamageFilter; }
bool HasSnapshot(const ZELK_ReplayEvent& event) { return event.snapshotId >= 0; }
bool IsRepair(const ZELK_ReplayEvent& event) { return event.IsRepair(); }

// Dents of an impact within these frames come about, if no repair takes them out.
bool AreGrowing(const ZELK_ReplayBuffer& buffer, int slot, std::int64_t from, std::int64_t to) {
    return FindEvent(buffer, slot, from, to, HasSnapshot) && !FindEvent(buffer, slot, from, to, IsRepair);
}

// Dents come about fast at first. Meshes that only one of the two snapshots has stay as they are afterwards.
ZELK_DamageData::ZELK_DamageSnapshot Between(const ZELK_DamageData::ZELK_DamageSnapshot& before, ZELK_DamageData::ZELK_DamageSnapshot after,
                                             std::int64_t frames, std::int64_t allFrames) {
    constexpr float kGrowthRate = 0.3f;  // per frame, of what is left
    const auto grown = [](std::int64_t f) { return 1 - std::exp(-kGrowthRate * static_cast<float>(f)); };
    const float share = grown(frames) / grown(allFrames);
    for (std::size_t mesh = 0; mesh < std::min(before.data.damagedMeshData.size(), after.data.damagedMeshData.size()); ++mesh)
        std::ranges::transform(before.data.damagedMeshData[mesh].meshVerts, after.data.damagedMeshData[mesh].meshVerts,
                               after.data.damagedMeshData[mesh].meshVerts.begin(),
                               [share](Vector3 from, Vector3 to) { return Mix(from, to, share); });
    return after;
}

bool SnapshotFitsRig(ZELK_CarController& car, const ZELK_Damage::DamageData& data) {
    const ZELK_Damage* const damage = car.Damage();
    const std::size_t wheels = car.AllWheelColliders().size();
    const auto sameVertices = [](const Ref<MeshVisual>& visual, const ZELK_Damage::OriginalMeshVerts& saved) {
        return visual && visual->mesh && visual->mesh->Positions().size() == saved.meshVerts.size();
    };
    return damage && data.originalMeshData.size() == data.damagedMeshData.size() &&
           std::ranges::equal(damage->meshFilters, data.damagedMeshData, sameVertices) && data.originalWheelData.size() == wheels &&
           data.damagedWheelData.size() == wheels;
}

std::string StartsLater(float seconds, const char* reason) {
    return "Replay starts " + ToText(seconds, "F1") + " s later than the oldest recording: " + reason;
}

}

// The window

float ZELK_ReplayPlayback::PrepareWindow(std::int64_t from, std::int64_t to) {
    prepared = true;
    rewinding = false;
    for (int s = 0; s < SlotCount(); ++s) {
        ZELK_CarController* const car = capture.Slots()[s].get();
        slots[s] = {.car = car, .rigid = car ? car->Rigid() : nullptr, .inputs = slots[s].inputs, .first = capture.SlotFirstFrame(s)};
    }

    const std::int64_t cut = buffer.LastCut(from, to);
    const std::int64_t playerJoined = PlayerSlot() >= 0 ? slots[PlayerSlot()].first : -1;
    windowStart = cut >= playerJoined ? cut : std::min(playerJoined, to);
    windowEnd = to;
    ResolveBaseSnapshots();

    if (cut < playerJoined && director.LastStartMessage().empty())
        director.SetStartMessage(StartsLater(buffer.Seconds(windowStart - from),
                                             "the player vehicle joined the recording there (it was spawned, respawned or teleported)."));
    return WindowSeconds();
}

void ZELK_ReplayPlayback::ResolveBaseSnapshots() {
    bool moved = false;
    for (int pass = 0; pass < MAX_TRIM_PASSES; ++pass) {
        const ZELK_ReplayEvent* const orphan = FindOrphan();
        if (!orphan) break;
        if (orphan->frame >= windowEnd) {
            windowStart = windowEnd;
            return director.SetStartMessage(
                "Nothing playable: the damage snapshot of the most recent impact was evicted, so the replay would have to start after the "
                "last recorded frame (raise Damage Snapshot Budget MB to keep more).");
        }
        windowStart = orphan->frame + 1;
        moved = true;
    }
    if (moved)
        director.SetStartMessage(
            StartsLater(buffer.Seconds(windowStart - windowEnd - 1 + buffer.Count()),
                        "the damage snapshot of an earlier impact was evicted (raise Damage Snapshot Budget MB to keep more)."));
}

const ZELK_ReplayEvent* ZELK_ReplayPlayback::FindOrphan() const {
    for (int s = 0; s < SlotCount(); ++s) {
        const ZELK_ReplayEvent* const event = slots[s] ? FindEvent(buffer, s, SlotStart(s), windowEnd, HasSnapshot) : nullptr;
        if (event && !SnapshotUsableAsBase(capture.GetSnapshot(event->snapshotId), capture.SnapshotFrame(event->snapshotId), slots[s].first,
                                           windowStart, buffer.OldestFrame()))
            return event;
    }
    return nullptr;
}

// It may be older than the window, as long as all impacts since are still held. All vehicles share the window: were its start a
// bound, one vehicle's lost snapshot would make the good ones of the others useless.
bool ZELK_ReplayPlayback::SnapshotUsableAsBase(bool exists, std::int64_t created, std::int64_t slotFirst, std::int64_t /*windowStart*/,
                                               std::int64_t oldestFrame) {
    return exists && created >= 0 && created >= slotFirst && created >= oldestFrame;
}

void ZELK_ReplayPlayback::BuildTimeline() {
    impactIndex.clear();
    for (int i = 0; i < buffer.EventCount(); ++i) {
        const ZELK_ReplayEvent& event = buffer.EventAt(i);
        if (event.IsRepair() || !SlotVehicle(event.slot) || event.frame < SlotStart(event.slot) || event.frame > windowEnd) continue;
        const bool damaging = event.snapshotId >= 0 || (clipMode && (event.filterFlags & ZELK_ReplayClip::ImpactFlagDamaging));
        if (damaging || glm::dot(event.localImpulse, event.localImpulse) >= TIMELINE_IMPULSE * TIMELINE_IMPULSE) impactIndex.push_back(i);
    }
}

float ZELK_ReplayPlayback::ImpactTime(int index) const {
    const int event = ImpactEventIndex(index);
    return event >= 0 ? SecondsAt(buffer.EventAt(event).frame) : 0;
}

// Seeking

void ZELK_ReplayPlayback::SyncDamage(std::int64_t target) {
    const ZELK_QuietDamage quiet;
    bool changed = false;
    for (int s = 0; s < SlotCount(); ++s) changed |= SyncDamage(s, target);
    if (changed) director.AfterReplayDamageRestore();
    director.WorldState().LayLostPieces(capture, frame);
}

bool ZELK_ReplayPlayback::SyncDamage(int s, std::int64_t target) {
    const std::int64_t shown = std::exchange(slots[s].appliedThrough, target);
    const auto [from, to] = std::minmax(shown, target);
    const auto changed = clipMode ? ChangesDamage : HasSnapshot;
    if (!slots[s] || from == to || !FindEvent(buffer, s, std::max(slots[s].first, from - kGrowingFrames + 1), to, changed)) return false;
    return clipMode ? RebuildClipDamage(s, shown, target) : RestoreDamage(s, target);
}

bool ZELK_ReplayPlayback::RestoreDamage(int s, std::int64_t target) {
    if (ResumeRepair(s, target)) return true;
    const std::optional<Snapshot> then = DamageAt(s, target);
    return then && ZELK_ReplayWorldState::RestoreDamage(*slots[s].car, *then);
}

// Panels that were springing back do so again, from where they were.
bool ZELK_ReplayPlayback::ResumeRepair(int s, std::int64_t target) {
    ZELK_CarController& car = *slots[s].car;
    const ZELK_ReplayEvent* const repair = FindEvent(buffer, s, std::max(slots[s].first, target - kSpringingFrames + 1), target, IsRepair);
    const ZELK_ReplayCapture::SnapshotEntry* const before = repair ? capture.LastSnapshot(&car, target) : nullptr;
    if (!before || before->id != repair->snapshotId || !ZELK_ReplayWorldState::RestoreDamage(car, *before->snapshot)) return false;
    car.Damage()->repairNow = true;
    car.Damage()->CheckRepairRaw();
    LetDentsGrow(s, target - repair->frame);
    return true;
}

// Between what was noted last and next. Behind the last snapshot, it is the damage that the replay found.
std::optional<ZELK_ReplayPlayback::Snapshot> ZELK_ReplayPlayback::DamageAt(int s, std::int64_t f) const {
    const ZELK_CarController* const car = slots[s].car.get();
    const ZELK_ReplayCapture::SnapshotEntry* const next = capture.NextSnapshot(car, f);
    const Snapshot* const after = next ? next->snapshot.get() : director.WorldState().LiveDamage(car);
    if (!after) return {};

    const bool growing = AreGrowing(buffer, s, std::max(slots[s].first, f - kGrowingFrames + 1), f);
    const ZELK_ReplayCapture::SnapshotEntry* const last = growing ? capture.LastSnapshot(car, f) : nullptr;
    if (!last) return *after;
    return Between(*last->snapshot, *after, f + 1 - last->frame, (next ? next->frame : windowEnd + 1) - last->frame);
}

// The soft body alone would not come to the same dents: in the slow motion of a live crash its steps were shorter.
void ZELK_ReplayPlayback::GrowDents() {
    for (int s = 0; s < SlotCount(); ++s) {
        if (!IsSlotPresent(s, frame) || !AreGrowing(buffer, s, std::max(slots[s].first, frame - kGrowingFrames), frame)) continue;
        if (const std::optional<Snapshot> now = DamageAt(s, frame)) ZELK_DamageData::RestoreSnapshot(slots[s].car.get(), &*now, true);
    }
}

// For clips. The damage alone: no debris, no sparks, no sound.
void ZELK_ReplayPlayback::ReapplyDamage(int s, std::int64_t from, std::int64_t to) {
    ZELK_Damage* const damage = slots[s].car->Damage();
    if (!damage) return;
    Physics::Synchronize();  // hits are measured against the colliders of the parts, which have moved with the vehicle

    const SceneObject& vehicle = slots[s].car->Host();
    from = std::max(from, slots[s].first);
    for (int i = 0; i < buffer.EventCount() && buffer.EventAt(i).frame <= to; ++i) {
        const ZELK_ReplayEvent& event = buffer.EventAt(i);
        if (event.slot != s || event.frame < from || !ChangesDamage(event)) continue;
        LetDentsGrow(s, event.frame - std::exchange(from, event.frame));
        if (event.IsRepair()) ZELK_ReplayWorldState::InstantRepair(*slots[s].car);
        else
            damage->ApplyImpact(vehicle.PointToWorld(event.localPoint), vehicle.DirectionToWorld(event.localNormal),
                                glm::length(event.localImpulse), true, 0);
    }
    LetDentsGrow(s, to - from);
}

void ZELK_ReplayPlayback::LetDentsGrow(int s, std::int64_t frames) const {
    ZELK_DeformationSolver* const body = slots[s].car->DeformationSolver();
    for (std::int64_t step = std::min<std::int64_t>(frames, kGrowingFrames); step > 0 && body && body->HasLiveIslands(); --step)
        body->OnPhysicsStep();
}

// Clips

void ZELK_ReplayPlayback::EnsureClipBase() {
    if (!clipMode || !clipBaseSnapshots.empty()) return;
    for (const Slot& slot : slots) clipBaseSnapshots.push_back(ZELK_DamageData::CaptureSnapshot(slot.car.get()));
}

bool ZELK_ReplayPlayback::RebuildClipDamage(int s, std::int64_t shown, std::int64_t target) {
    ZELK_CarController& car = *slots[s].car;
    if (target >= shown) {
        ReapplyDamage(s, shown + 1, target);
        return true;
    }
    const std::shared_ptr<Snapshot> base = clipBaseSnapshots[s];
    if (!base) return false;
    if (SnapshotFitsRig(car, base->data) && ZELK_ReplayWorldState::RestoreDamage(car, *base)) ReapplyDamage(s, windowStart, target);
    else AbandonClipBase(s);
    return true;
}

void ZELK_ReplayPlayback::AbandonClipBase(int s) {
    clipBaseSnapshots[s] = nullptr;
    if (ZELK_Services::ZELKSettings().verboseLog)
        Log::Info("ZELK_ReplayPlayback: the clip-start damage of '" + slots[s].car->Host().name +
                  "' no longer fits its rig, so seeking back in this clip leaves that car's damage as it is.");
}
