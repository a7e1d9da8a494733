/*
 * Fills a damage record from a vehicle and writes such a record back, either through JSON in the
 * preferences or through a snapshot in memory. Both ways back meet in ApplyDamageData, which tests
 * the whole record against the vehicle before it changes anything, so a refusal leaves no
 * half-restored state. After the tests come lights, zones, parts and wheels, then meshes, wheel
 * poses and skins, and last the flags and the deformation solver. Entries are paired with the
 * vehicle's lamps, parts and wheels by index alone, so capture must write one entry even for an
 * empty slot.
 */
#include "damage/ZELK_DamageData.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "damage/ZELK_DetachablePart.h"
#include "damage/ZELK_SkinnedVertexDamage.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "effects/lights/ZELK_Light.h"
#include "effects/particles/ZELK_Particles.h"
#include "engine/core/Json.h"
#include "engine/core/Log.h"
#include "engine/core/Preferences.h"
#include "engine/math/Rotation.h"
#include "engine/render/MeshVisual.h"
#include "vehicle/car/ZELK_CarController.h"
#include "vehicle/settings/ZELK_Settings.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

using DamageData = ZELK_Damage::DamageData;
using Wheels = std::vector<Ref<ZELK_WheelCollider>>;

// These bounds lie far beyond what crashes do, and keep out what no vehicle could live with.
constexpr float kMaxVertexOffset = 5;         // m
constexpr float kMaxCarryingWheelOffset = 2;  // m, in a file, of a wheel that the vehicle stands on and that can come off
constexpr float kMaxWheelOffset = 1000;       // m, of any other
constexpr float kSameWheelPlace = 0.001f;     // m

bool Within(Vector3 a, Vector3 b, float distance) { return glm::distance(a, b) <= distance; }  // false when not finite

// Lists of unequal length are no match either, so this also proves that both can be walked with
// one index. Two empty lists pass.
bool IsDentOf(std::span<const Vector3> damaged, std::span<const Vector3> undamaged) {
    return std::ranges::equal(damaged, undamaged, [](Vector3 a, Vector3 b) { return Within(a, b, kMaxVertexOffset); });
}

// The squared length is tested, so a length of 1.004 passes (1.008) and one of 1.01 does not
// (1.0201). A NaN fails both comparisons and is refused.
bool IsUnitOrUnset(Quaternion q) { return std::abs(glm::dot(q, q) - 1) < 0.01f || glm::dot(q, q) < 1e-4f; }

// Flags count only in a record with a version and one flag for each wheel pose; otherwise the
// wheel is taken as attached, and the index is not used.
bool MarkedDetached(const DamageData& data, std::size_t wheel) {
    return data.dataVersion > 0 && data.wheelDetached.size() == data.damagedWheelData.size() && data.wheelDetached[wheel];
}

bool MeshesFit(const DamageData& data, const ZELK_Damage& damage) {
    if (data.originalMeshData.size() != damage.meshFilters.size() || data.damagedMeshData.size() != damage.meshFilters.size()) return false;
    for (std::size_t i = 0; i < damage.meshFilters.size(); ++i) {
        const MeshVisual* const visual = damage.meshFilters[i].get();
        const std::vector<Vector3>& vertices = data.damagedMeshData[i].meshVerts;
        // The live mesh must have as many vertices as the record, since UploadMesh sets the
        // restored positions on it.
        if (!visual || !visual->mesh || visual->mesh->Positions().size() != vertices.size()) return false;
        if (!IsDentOf(vertices, data.originalMeshData[i].meshVerts)) return false;
    }
    const auto sound = [](const DamageData::SkinnedMeshState& skin) { return IsDentOf(skin.vertices, skin.originalVertices); };
    return !data.skinnedMeshData || std::ranges::all_of(*data.skinnedMeshData, sound);
}

bool WheelsFit(const DamageData& data, const ZELK_Damage& damage, const Wheels& wheels, bool fromFile) {
    if (data.originalWheelData.size() != wheels.size() || data.damagedWheelData.size() != wheels.size()) return false;
    if (damage.originalWheelData.size() != wheels.size()) return false;
    const bool comeOff = damage.wheelDetachment && damage.wheelDamageMode == ZELK_Damage::WheelDamageMode::Mechanical;
    for (std::size_t i = 0; i < wheels.size(); ++i) {
        const ZELK_Damage::OriginalWheelPos &own = damage.originalWheelData[i], &original = data.originalWheelData[i],
                                            &damaged = data.damagedWheelData[i];
        if (!IsUnitOrUnset(original.wheelRotation) || !IsUnitOrUnset(damaged.wheelRotation)) return false;

        // A repair goes back to the record's undamaged pose: with another one the vehicle would never be whole again.
        const bool unset = glm::dot(original.wheelRotation, original.wheelRotation) < 1e-4f;
        if (!Within(original.wheelPosition, own.wheelPosition, kSameWheelPlace)) return false;
        // An unset rotation gives no angle to compare, so only its position counts. The others are
        // normalised first, as the unit test above lets small errors of length through.
        if (!unset && AngleBetween(glm::normalize(original.wheelRotation), own.wheelRotation) > 0) return false;

        // For a mechanical wheel that can come off and is not marked detached, 3 m from its place
        // is refused in a file but accepted in a snapshot, where the limit is 1000 m. A wheel
        // marked detached gets the wide limit in both.
        const float limit = fromFile && comeOff && !MarkedDetached(data, i) ? kMaxCarryingWheelOffset : kMaxWheelOffset;
        if (!Within(damaged.wheelPosition, original.wheelPosition, limit)) return false;
    }
    return true;
}

// Infinity and NaN are refused here, before anything is written. A finite health out of range is
// no ground for refusal: RestoreZones clamps it.
bool HealthIsFinite(const DamageData& data) {
    return std::ranges::all_of(data.zoneHealth, [](float health) { return Finite(health); }) &&
           std::ranges::all_of(data.partData, [](const DamageData::PartState& part) { return Finite(part.strength); });
}

void RestoreLights(const DamageData& data, ZELK_Damage& damage) {
    for (std::size_t i = 0; i < std::min(damage.lights.size(), data.lightData.size()); ++i)
        if (damage.lights[i]) damage.lights[i]->broken = data.lightData[i];
}

void RestoreZones(const DamageData& data, ZELK_Damage& damage) {
    // Unlike lights and parts, zones are restored all or none: a shorter record changes nothing, a
    // longer one has its surplus ignored.
    if (data.zoneHealth.size() < damage.zoneHealth.size()) return;
    for (std::size_t i = 0; i < damage.zoneHealth.size(); ++i)
        damage.zoneHealth[i] = Clamp(data.zoneHealth[i], 0, ZELK_Damage::kFullHealth);
}

void RestoreParts(const DamageData& data, ZELK_Damage& damage) {
    for (std::size_t i = 0; i < std::min(damage.parts.size(), data.partData.size()); ++i)
        if (damage.parts[i]) damage.parts[i]->RestoreState(data.partData[i].strength, data.partData[i].broken);
}

// Only a wheel that is on the vehicle lets air in or out: so wheels come back first, and are taken off last.
void RestoreWheels(const DamageData& data, ZELK_Damage& damage, const Wheels& wheels) {
    const bool mechanical = damage.wheelDamageMode == ZELK_Damage::WheelDamageMode::Mechanical;
    for (std::size_t i = 0; i < wheels.size(); ++i) {
        ZELK_WheelCollider* const wheel = wheels[i].get();
        if (!wheel) continue;
        const bool detached = mechanical && MarkedDetached(data, i);
        // Without one flag for each wheel the record does not tell which wheels were on, so none
        // is brought back.
        if (data.wheelDetached.size() == wheels.size() && !detached) wheel->OnRepair();

        if (i < data.wheelDeflated.size()) {
            // A wheel that is already flat is not deflated a second time, and a wheel beyond the
            // end of the list keeps the air it has.
            const bool flat = mechanical && data.wheelDeflated[i];
            if (!flat) wheel->Inflate();
            else if (wheel->IsLive() && !wheel->deflated) wheel->BeginDeflation(1);
        }

        if (!detached || !wheel->IsLive()) continue;
        if (ZELK_Particles::DamageVFXSuppression > 0) {
            wheel->SetIsLive(false);
            wheel->ResetWheelState();
        } else {
            damage.DetachWheel(wheel);
        }
    }
}

ZELK_Damage* RequireDamage(ZELK_CarController& car) {
    if (!car.Damage()) Log::Error("Damage component couldn't found on the vehicle named: " + car.Host().name + "!");
    return car.Damage();
}

// The preferences take a text whole or not at all.
bool TrySaveJson(const std::string& key, const std::string& json) {
    try {
        Preferences::SetText(key, json);
        return true;
    } catch (const PreferencesError& failure) {
        Log::Error("Damage save failed for '" + key + "' (" + std::to_string(json.size()) + " UTF-8 bytes): " + failure.what() +
                   ". Stored damage is unchanged.");
        return false;
    }
}

}

// The record

void ZELK_Damage::DamageData::Initialize(ZELK_Damage& damageComponent) {
    *this = {.originalMeshData = damageComponent.originalMeshData,
             .damagedMeshData = damageComponent.damagedMeshData,
             .skinnedMeshData = damageComponent.CaptureSkinnedMeshData(),
             .originalWheelData = damageComponent.originalWheelData,
             .damagedWheelData = damageComponent.damagedWheelData,
             .dataVersion = kVersion,
             .zoneHealth = {damageComponent.zoneHealth.begin(), damageComponent.zoneHealth.end()}};
    // The assignment above leaves the lists it does not name empty, so these loops start from
    // nothing even when the record is filled again. A missing lamp gets false and a missing part a
    // default state, which keeps the later entries at their index.
    for (const Ref<ZELK_Light>& lamp : damageComponent.lights) lightData.push_back(lamp && lamp->broken);
    for (const Ref<ZELK_DetachablePart>& part : damageComponent.parts)
        partData.push_back(part ? PartState{part->strength, part->Broken()} : PartState{});
    // Without a car the wheel flags stay empty, and MarkedDetached then reads each recorded wheel
    // as attached.
    if (!damageComponent.CarController()) return;
    for (const Ref<ZELK_WheelCollider>& wheel : damageComponent.CarController()->AllWheelColliders()) {
        wheelDeflated.push_back(wheel && wheel->deflated);
        wheelDetached.push_back(wheel && !wheel->IsLive());
    }
}

ZELK_Damage::SkinnedMeshStates ZELK_Damage::CaptureSkinnedMeshData() {
    // No skins are stored as an absent list, not an empty one, and an absent list passes both
    // MeshesFit and MatchesSkinnedMeshData.
    if (skinnedVertexDamage->empty()) return std::nullopt;
    SkinnedMeshStates states(std::in_place);
    for (const auto& skin : *skinnedVertexDamage) states->push_back(skin->Capture(CarController()->Host()));
    return states;
}

bool ZELK_Damage::MatchesSkinnedMeshData(const SkinnedMeshStates& data) {
    const auto matches = [&](const auto& skin, const DamageData::SkinnedMeshState& state) {
        return skin->Matches(state, CarController()->Host());
    };
    // A present list must have as many entries as the vehicle has skins, in the same order.
    // RestoreSkinnedMeshData relies on this, as it indexes without a check of its own.
    return !data || std::ranges::equal(*skinnedVertexDamage, *data, matches);
}

void ZELK_Damage::RestoreSkinnedMeshData(const SkinnedMeshStates& data) {
    for (std::size_t i = 0; data && i < data->size(); ++i) (*skinnedVertexDamage)[i]->Restore((*data)[i]);
}

// The record comes by value because its lists are moved into the damage module. LoadDamageRaw
// gives its own away, while RestoreSnapshot hands over a copy, so one snapshot can be restored
// many times.
bool ZELK_DamageData::ApplyDamageData(ZELK_CarController& carController, ZELK_Damage& damage, DamageData data, bool fromFile) {
    const Wheels& wheels = carController.AllWheelColliders();
    // All tests stand before the first write. They also make the indexing in the restore steps
    // valid, so no step may be moved above them.
    if (!MeshesFit(data, damage) || !WheelsFit(data, damage, wheels, fromFile) || !HealthIsFinite(data) ||
        !damage.MatchesSkinnedMeshData(data.skinnedMeshData)) {
        Log::Warning("Saved damage data doesn't match the current rig of vehicle '" + carController.Host().name +
                     "' (mesh/wheel/skinned layout or data changed since save). Skipping load; vehicle left intact.");
        return false;
    }
    ZELK_DeformationSolver* const solver = carController.DeformationSolver();
    const bool hasIslands = solver && solver->ActiveAndEnabled() && solver->IslandsBuilt();
    damage.AbandonPendingRepair();

    // Parts come before the vertices: the soft body writes out the panel of a part that breaks off, over whatever is stored for it.
    RestoreLights(data, damage);
    // A record of version 0 brings back lights, vertices and wheel poses only; zones, parts and
    // the wheels' air and attachment stay as they are.
    if (data.dataVersion > 0) {
        RestoreZones(data, damage);
        RestoreParts(data, damage);
        RestoreWheels(data, damage, wheels);
    }
    damage.AdoptMeshData(std::move(data.originalMeshData), std::move(data.damagedMeshData));
    damage.originalWheelData = std::move(data.originalWheelData);
    damage.damagedWheelData = std::move(data.damagedWheelData);
    damage.RestoreSkinnedMeshData(data.skinnedMeshData);

    damage.MarkDamaged();
    damage.repairNow = damage.deformed = false;
    damage.deformingNow = true;
    damage.CheckDamageRaw();
    if (hasIslands) solver->RebindToLoadedState();

    if (ZELK_Services::ZELKSettings().verboseLog) Log::Info("Damage data loaded on vehicle named: " + carController.Host().name);
    return true;
}

// The preference

void ZELK_Damage::Save() {
    if (ZELK_CarController* const car = ReadyCar()) ZELK_DamageData::SaveDamageRaw(*car, saveName);
}

void ZELK_Damage::Load() {
    if (ZELK_CarController* const car = ReadyCar()) ZELK_DamageData::LoadDamageRaw(*car, saveName);
}

void ZELK_Damage::Delete() { Preferences::Remove(ZELK_DamageData::KeyOf(saveName)); }

void ZELK_DamageData::SaveDamageRaw(ZELK_CarController& carController, const std::string& saveName) {
    ZELK_Damage* const damage = RequireDamage(carController);
    if (!damage) return;
    try {
        // The record lives in the damage module and is filled anew for each save. Failures while
        // filling it or writing JSON are logged below; TrySaveJson has logged its own, hence the
        // silent return.
        damage->damageData.Initialize(*damage);
        if (!TrySaveJson(KeyOf(saveName), Json::Write(damage->damageData))) return;
    } catch (const std::exception& failure) {
        return Log::Error("Damage save failed for '" + saveName + "': " + failure.what());
    }
    if (ZELK_Services::ZELKSettings().verboseLog) Log::Info("Damage Saved For " + damage->Host().Root().name);
}

void ZELK_DamageData::LoadDamageRaw(ZELK_CarController& carController, const std::string& saveName) {
    ZELK_Damage* const damage = RequireDamage(carController);
    if (!damage) return;
    const std::string key = KeyOf(saveName), name = carController.Host().name;
    if (!Preferences::Has(key)) return Log::Warning("No saved damage data found for key '" + key + "'.");

    std::optional<DamageData> data = Json::Read<DamageData>(Preferences::Text(key));
    if (!data) return Log::Error("Damage data couldn't found on the vehicle named: " + name + "!");
    // Exact equality is asked here, beyond what ApplyDamageData tests, because the record's
    // undamaged vertices replace those of the vehicle. Accepting others would change the shape
    // that a repair returns to.
    if (data->originalMeshData != damage->originalMeshData)
        return Log::Warning("Saved damage has different original mesh geometry for vehicle '" + name +
                            "'. Skipping load; vehicle left intact.");
    ApplyDamageData(carController, *damage, std::move(*data), true);
}

// Snapshots

std::shared_ptr<ZELK_DamageData::ZELK_DamageSnapshot> ZELK_DamageData::CaptureSnapshot(ZELK_CarController* carController) {
    ZELK_Damage* const damage = carController ? carController->Damage() : nullptr;
    if (!damage) return nullptr;
    auto snapshot = std::make_shared<ZELK_DamageSnapshot>();
    snapshot->data.Initialize(*damage);
    snapshot->bytes = EstimateBytes(snapshot->data);
    snapshot->repaired = damage->repaired;
    return snapshot;
}

bool ZELK_DamageData::RestoreSnapshot(ZELK_CarController* carController, const ZELK_DamageSnapshot* snapshot, bool quiet) {
    ZELK_Damage* const damage = carController ? carController->Damage() : nullptr;
    if (!damage || !snapshot) return false;

    // An optional lets the guard be created on a condition and still live until the function
    // returns, so it covers the whole of ApplyDamageData.
    std::optional<ZELK_QuietDamage> hush;
    if (quiet) hush.emplace();
    if (!ApplyDamageData(*carController, *damage, snapshot->data, false)) return false;
    // ApplyDamageData marks the vehicle as damaged whatever the record holds, so a snapshot of an
    // undamaged one sets the flag again after it.
    if (snapshot->repaired) damage->repaired = true;
    return true;
}

std::int64_t ZELK_DamageData::EstimateBytes(const DamageData& data) {
    constexpr std::int64_t kVector = 12, kPose = 28, kCharacter = 2, kHealth = 4, kPart = 8;  // bytes; a flag takes one
    // A pose is a position of 12 bytes and a rotation of 16. One mesh of 1000 vertices, stored
    // undamaged and damaged, four wheels and four zones make 24000 + 224 + 16 = 24240 bytes.
    std::int64_t bytes = kPose * (std::ssize(data.originalWheelData) + std::ssize(data.damagedWheelData)) +
                         kHealth * std::ssize(data.zoneHealth) + kPart * std::ssize(data.partData) + std::ssize(data.lightData) +
                         std::ssize(data.wheelDeflated) + std::ssize(data.wheelDetached);
    for (const auto* meshes : {&data.originalMeshData, &data.damagedMeshData})
        for (const ZELK_Damage::OriginalMeshVerts& mesh : *meshes) bytes += kVector * std::ssize(mesh.meshVerts);
    if (data.skinnedMeshData)
        for (const DamageData::SkinnedMeshState& skin : *data.skinnedMeshData)
            bytes += kCharacter * std::ssize(skin.rendererPath) +
                     kVector * (std::ssize(skin.originalVertices) + std::ssize(skin.vertices) + std::ssize(skin.normals));
    return bytes;
}
