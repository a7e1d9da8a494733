// Damage cannot be undone hit by hit. To go back, a vehicle is repaired, given a snapshot, and hit again up to the wanted frame.
// So the window begins where every vehicle's damage can still be made.

#include <algorithm>

#include "effects/particles/ZELK_Particles.h"
#include "engine/core/Finally.h"
#include "engine/core/Strings.h"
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

// The oldest impact of the slot within the frames for which `wanted` holds; null: none.
template <class Wanted>
const ZELK_ReplayEvent* FindEvent(const ZELK_ReplayBuffer& buffer, int slot, std::int64_t from, std::int64_t to, Wanted wanted) {
    for (int i = 0; i < buffer.EventCount() && buffer.EventAt(i).frame <= to; ++i)
        if (const ZELK_ReplayEvent& event = buffer.EventAt(i); event.slot == slot && event.frame >= from && wanted(event)) return &event;
    return nullptr;
}

bool PassedDamageFilter(const ZELK_ReplayEvent& event) { return event.filterFlags & ZELK_Damage::ImpactFlagDamageFilter; }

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
        const ZELK_ReplayEvent* const orphan = FindBaseSnapshots();
        if (!orphan) break;
        if (orphan->frame >= windowEnd) {
            windowStart = windowEnd;
            for (Slot& slot : slots) slot.baseSnapshotId = -1;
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

const ZELK_ReplayEvent* ZELK_ReplayPlayback::FindBaseSnapshots() {
    for (int s = 0; s < SlotCount(); ++s) {
        Slot& slot = slots[s];
        slot.baseSnapshotId = -1;
        const ZELK_ReplayEvent* const event = slot ? FirstDamagingEvent(s, SlotStart(s), windowEnd) : nullptr;
        if (!event) continue;
        const int id = event->snapshotId;
        if (!SnapshotUsableAsBase(capture.GetSnapshot(id), capture.SnapshotFrame(id), slot.first, windowStart, buffer.OldestFrame()))
            return event;
        slot.baseSnapshotId = id;
    }
    return nullptr;
}

// It may be older than the window, as long as all impacts since are still held. All vehicles share the window: were its start a
// bound, one vehicle's lost snapshot would make the good ones of the others useless.
bool ZELK_ReplayPlayback::SnapshotUsableAsBase(bool exists, std::int64_t created, std::int64_t slotFirst, std::int64_t /*windowStart*/,
                                               std::int64_t oldestFrame) {
    return exists && created >= 0 && created >= slotFirst && created >= oldestFrame;
}

const ZELK_ReplayEvent* ZELK_ReplayPlayback::FirstDamagingEvent(int slot, std::int64_t from, std::int64_t to) const {
    return FindEvent(buffer, slot, from, to, [](const ZELK_ReplayEvent& event) { return event.snapshotId >= 0; });
}

void ZELK_ReplayPlayback::BuildTimeline() {
    impactIndex.clear();
    for (int i = 0; i < buffer.EventCount(); ++i) {
        const ZELK_ReplayEvent& event = buffer.EventAt(i);
        if (!SlotVehicle(event.slot) || event.frame < SlotStart(event.slot) || event.frame > windowEnd) continue;
        const bool damaging = event.snapshotId >= 0 || (clipMode && (event.filterFlags & ZELK_ReplayClip::ImpactFlagDamaging));
        if (damaging || glm::dot(event.localImpulse, event.localImpulse) >= TIMELINE_IMPULSE * TIMELINE_IMPULSE) impactIndex.push_back(i);
    }
}

float ZELK_ReplayPlayback::ImpactTime(int index) const {
    const int event = ImpactEventIndex(index);
    return event >= 0 ? SecondsAt(buffer.EventAt(event).frame) : 0;
}

// Seeking

bool ZELK_ReplayPlayback::SyncDamage(int s, std::int64_t target) {
    Slot& slot = slots[s];
    const bool changed = slot && (target >= slot.appliedThrough ? ReapplyDamage(s, slot.appliedThrough + 1, target)
                                  : clipMode                    ? RewindClipDamage(s, target)
                                                                : RewindDamage(s, target));
    slot.appliedThrough = target;
    return changed;
}

// The snapshot before the next damaging impact is the damage at the target, or close before it.
bool ZELK_ReplayPlayback::RewindDamage(int s, std::int64_t target) {
    const ZELK_ReplayEvent* const next = FirstDamagingEvent(s, std::max(SlotStart(s), target + 1), slots[s].appliedThrough);
    return next && (RebuildDamage(s, next->snapshotId, target) || RebuildDamage(s, slots[s].baseSnapshotId, target));
}

bool ZELK_ReplayPlayback::RebuildDamage(int s, int snapshotId, std::int64_t target) {
    const Snapshot* const snapshot = capture.GetSnapshot(snapshotId);
    if (!snapshot) return false;
    ZELK_ReplayWorldState::RestoreDamage(*slots[s].car, *snapshot);
    ReapplyDamage(s, capture.SnapshotFrame(snapshotId), target);
    return true;
}

// The damage alone: no debris, no sparks, no sound.
bool ZELK_ReplayPlayback::ReapplyDamage(int s, std::int64_t from, std::int64_t to) {
    ZELK_Damage* const damage = slots[s].car->Damage();
    if (!damage) return false;
    ++ZELK_Particles::DamageVFXSuppression;
    const Finally lower{[] { --ZELK_Particles::DamageVFXSuppression; }};

    const SceneObject& vehicle = slots[s].car->Host();
    bool applied = false;
    for (int i = 0; i < buffer.EventCount() && buffer.EventAt(i).frame <= to; ++i) {
        const ZELK_ReplayEvent& event = buffer.EventAt(i);
        if (event.slot != s || event.frame < std::max(from, slots[s].first) || !PassedDamageFilter(event)) continue;
        damage->ApplyImpact(vehicle.PointToWorld(event.localPoint), vehicle.DirectionToWorld(event.localNormal),
                            glm::length(event.localImpulse), true, 0);
        applied = true;
    }
    return applied;
}

// Clips

void ZELK_ReplayPlayback::EnsureClipBase() {
    if (!clipMode || !clipBaseSnapshots.empty()) return;
    for (const Slot& slot : slots) clipBaseSnapshots.push_back(ZELK_DamageData::CaptureSnapshot(slot.car.get()));
}

bool ZELK_ReplayPlayback::RewindClipDamage(int s, std::int64_t target) {
    const std::shared_ptr<Snapshot> base = clipBaseSnapshots[s];
    if (!base || !FindEvent(buffer, s, target + 1, slots[s].appliedThrough, PassedDamageFilter)) return false;
    ZELK_CarController& car = *slots[s].car;
    if (!SnapshotFitsRig(car, base->data)) {
        AbandonClipBase(s);
        return false;
    }
    if (ZELK_ReplayWorldState::RestoreDamage(car, *base)) ReapplyDamage(s, windowStart, target);
    else AbandonClipBase(s);
    return true;
}

void ZELK_ReplayPlayback::AbandonClipBase(int s) {
    clipBaseSnapshots[s] = nullptr;
    if (ZELK_Services::ZELKSettings().verboseLog)
        Log::Info("ZELK_ReplayPlayback: the clip-start damage of '" + slots[s].car->Host().name +
                  "' no longer fits its rig, so seeking back in this clip leaves that car's damage as it is.");
}
