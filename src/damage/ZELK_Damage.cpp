// The module's start, an impact on its way through the vehicle, and the frame that shows it.

#include "damage/ZELK_Damage.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "damage/ZELK_DamageMechanics.h"
#include "damage/ZELK_DetachablePart.h"
#include "damage/ZELK_SkinnedVertexDamage.h"
#include "damage/softbody/ZELK_DeformationSolver.h"
#include "effects/lights/ZELK_Light.h"
#include "effects/lights/ZELK_Lights.h"
#include "engine/core/Log.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/physics/Collision.h"
#include "engine/render/MeshVisual.h"
#include "engine/render/SkinVisual.h"
#include "vehicle/base/ZELK_Events.h"
#include "vehicle/car/ZELK_CarController.h"
#include "wheels/ZELK_WheelCollider.h"

using namespace engine;

namespace {

template <class T, class Accept>
std::vector<Ref<T>> Collect(const SceneObject& root, bool withInactive, Accept accept) {
    std::vector<Ref<T>> found;
    root.Each<T>(
        [&](T& component) {
            if (accept(component)) found.emplace_back(&component);
        },
        withInactive ? Inactive::Include : Inactive::Skip);
    return found;
}

// A visual without a mesh is passed over silently; an unreadable one leaves a warning, since its
// vertices cannot be dented.
bool CanDent(const MeshVisual& visual) {
    if (!visual.mesh) return false;
    if (!visual.mesh->readable)
        Log::Warning("Skipping non-readable mesh '" + visual.Host().name +
                     "' for damage deformation. Make the mesh readable to include it.");
    return visual.mesh->readable;
}

// Seen from above, the diagonals through the vehicle's origin part the zones.
ZELK_DamageZone ZoneAt(Vector3 local) {
    // On a diagonal, front or rear wins. A hit at x = 1.5, z = -2 is Rear, one at x = -2, z = 1 is
    // Left.
    if (std::abs(local.z) >= std::abs(local.x)) return local.z >= 0 ? ZELK_DamageZone::Front : ZELK_DamageZone::Rear;
    return local.x >= 0 ? ZELK_DamageZone::Right : ZELK_DamageZone::Left;
}

}

// Life

void ZELK_Damage::SetUpForAuthoring() {
    if (saveName.empty()) saveName = Host().Root().name;
}

void ZELK_Damage::OnStart() {
    ZELK_Component::OnStart();
    Initialize();
}

void ZELK_Damage::OnFrame() {
    // A repair request is answered before waiting damage is shown.
    CheckRepairRaw();
    CheckDamageRaw();
    if (repairPending) PollSolverRepair();
}

void ZELK_Damage::Reload() {
    repairNow = repairPending = false;
    ZELK_DeformationSolver* const solver = CarController() ? CarController()->DeformationSolver() : nullptr;
    if (solver && solver->IslandsBuilt()) solver->BakeAndSleepAll();
    // Work that holds a token of the old source is told to stop. The source left in its place has
    // no stop state.
    std::exchange(*cancellationTokenSource, std::stop_source(std::nostopstate)).request_stop();
    contactPointWorld = contactNormalWorld = {};
}

// Parts that broke off have left the vehicle's tree, and would outlive it.
void ZELK_Damage::OnDestroy() {
    skinnedVertexDamage->clear();
    cancellationTokenSource->request_stop();
    for (const Ref<ZELK_DetachablePart>& part : parts)
        if (part && part->Broken()) World::Destroy(&part->Host());
}

ZELK_CarController* ZELK_Damage::ReadyCar() { return *initialized ? CarController() : nullptr; }

// The start

template <class Module>
void ZELK_Damage::AddModule(ZELK_CarController& car, const char* name) {
    // A module that already exists below the vehicle, even an inactive one, is kept as it is, so
    // there is no second one.
    if (!car.Host().FindBelow<Module>(Inactive::Include)) Host().AddChild(name).Add<Module>().Initialize(&car);
}

void ZELK_Damage::Initialize() {
    ZELK_CarController* const car = CarController();
    // Without a vehicle nothing is marked as done, so a later call can still set the module up;
    // after a complete start, further calls do nothing.
    if (*initialized || !car) return;

    // Replaces lists that were filled by hand. It comes first because the steps below work on
    // these lists.
    if (automaticInstallation) CollectLists(*car);
    // The entry is emptied, not erased: saved part states go by position in this list, so the
    // other parts must keep theirs.
    for (Ref<ZELK_DetachablePart>& part : parts)
        if (part && !part->Host().Inside(car->Host())) part = {};  // lost by the vehicle that this one was copied from
    CheckMeshData();
    CheckWheelData();
    if (skinnedMeshDeformation) PrepareSkinnedMeshes();
    if (mechanicalDamage) AddModule<ZELK_DamageMechanics>(*car, "ZELK_DamageMechanics");
    if (softBodyDeformation) AddModule<ZELK_DeformationSolver>(*car, "ZELK_DeformationSolver");

    *initialized = true;
    // The protection counts from the end of the setup. With the initial spawnTime of -999 it would
    // already have run out.
    ResetSpawnProtection();
}

void ZELK_Damage::CollectLists(ZELK_CarController& car) {
    const SceneObject& root = car.Host();
    const auto all = [](const auto&) { return true; };
    // Wheel models are ruled out first, so that CanDent does not warn about meshes that would not
    // be dented anyway.
    meshFilters = Collect<MeshVisual>(root, processInactiveGameobjects,
                                      [&](const MeshVisual& visual) { return !IsWheelMesh(visual.Host()) && CanDent(visual); });
    skinnedMeshRenderers = CollectSkinnedMeshRenderers();
    parts = Collect<ZELK_DetachablePart>(root, processInactiveGameobjects, all);
    lights = Collect<ZELK_Light>(root, processInactiveGameobjects, all);
    wheels = car.AllWheelColliders();
}

std::vector<Ref<SkinVisual>> ZELK_Damage::CollectSkinnedMeshRenderers() {
    ZELK_CarController* const car = CarController();
    if (!car) return {};
    return Collect<SkinVisual>(car->Host(), processInactiveGameobjects,
                               [&](const SkinVisual& skin) { return ZELK_SkinnedVertexDamage::Suits(skin) && !IsWheelMesh(skin.Host()); });
}

bool ZELK_Damage::IsWheelMesh(const SceneObject& object) {
    const auto holdsIt = [&](const Ref<ZELK_WheelCollider>& wheel) {
        return wheel && wheel->wheelModel && object.Inside(*wheel->wheelModel);
    };
    return CarController() && std::ranges::any_of(CarController()->AllWheelColliders(), holdsIt);
}

void ZELK_Damage::PrepareSkinnedMeshes() {
    // The former entries are let go before new ones are made for the same renderers.
    skinnedVertexDamage->clear();
    std::vector<std::shared_ptr<ZELK_SkinnedVertexDamage>> prepared;  // a failure gives all of them their meshes back
    for (auto skin = skinnedMeshRenderers.begin(); skin != skinnedMeshRenderers.end(); ++skin) {
        // In a list A, B, A the third entry finds A at the front and is skipped; otherwise one
        // renderer would get two damage states.
        const bool repeated = std::find(skinnedMeshRenderers.begin(), skin, *skin) != skin;
        if (*skin && !repeated && ZELK_SkinnedVertexDamage::Suits(**skin))
            prepared.push_back(std::make_shared<ZELK_SkinnedVertexDamage>(skin->get()));
    }
    *skinnedVertexDamage = std::move(prepared);
}

// An impact

void ZELK_Damage::ResetSpawnProtection() { spawnTime = Time::Now(); }

// Spawned at 10 s with a duration of 1, the vehicle takes collision damage again from 11 s on.
bool ZELK_Damage::IsSpawnProtected() const { return spawnProtectionDuration > 0 && Time::Now() - spawnTime < spawnProtectionDuration; }

// The range check comes before the shift, which is undefined for a negative count or one as wide
// as the mask. A filter of 5, binary 101, passes layers 0 and 2.
bool ZELK_Damage::PassesFilter(int layer) const { return layer >= 0 && layer < 32 && (damageFilter >> layer & 1) != 0; }

// Only this path heeds the spawn protection; a direct call of ApplyImpact does not. The first
// contact stands for the whole collision, with the full impulse. As the layer has been checked
// here, the filter is bypassed and the 0 is not looked at.
void ZELK_Damage::OnCollision(const Collision& collision) {
    if (IsSpawnProtected() || !PassesFilter(collision.other.layer) || collision.contacts.empty()) return;
    const Contact& contact = collision.contacts.front();
    ApplyImpact(contact.point, contact.normal, glm::length(collision.impulse), true, 0);
}

void ZELK_Damage::ApplyImpact(Vector3 worldPoint, Vector3 worldNormal, float rawImpulseMagnitude, bool bypassFilter, int otherLayer) {
    ZELK_CarController* const car = CarController();
    if (!Enabled() || !car || (!bypassFilter && !PassesFilter(otherLayer))) return;
    // NaN has to be stopped here: it compares false with everything and would pass the threshold
    // below.
    if (!Finite(worldPoint) || !Finite(worldNormal) || !Finite(rawImpulseMagnitude)) return;

    const float scaled = rawImpulseMagnitude / kImpulseUnit;
    // With the default threshold of 0.5, 3000 N s scale to 0.4 and do nothing, 15000 give 2, and
    // 90000 give 12, which is cut to 10. The second test still stops an empty impact when the
    // threshold is set to 0.
    if (scaled < minimumCollisionImpulse || scaled <= 0) return;
    const float impulse = std::min(scaled, kMaxImpulse);
    // Stored only once the impact counts, and before the zones are damaged, since DamageZone reads
    // the point from here rather than as an argument.
    contactPointWorld = worldPoint;
    contactNormalWorld = worldNormal;

    const bool zoneChanged = trackZoneHealth && DamageZone(*car, impulse);
    const bool dispatched = Dispatch(*car, impulse);
    if (dispatched) {
        // If something is already waiting to be shown, the flag stays as it is. A pending upload
        // of all meshes is thus not narrowed to the dented ones.
        if (!deformingNow) pushDirtyOnly = true;
        deformingNow = true;
        deformed = false;
    }
    // A change of zone health alone also counts as damage and withdraws a repair request, though
    // it leaves nothing to show.
    if (dispatched || zoneChanged) {
        repairNow = false;
        MarkDamaged();
    }
}

bool ZELK_Damage::DamageZone(ZELK_CarController& car, float impulse) {
    const ZELK_DamageZone zone = ZoneAt(car.Host().PointToLocal(contactPointWorld));
    float& health = zoneHealth[static_cast<std::size_t>(zone)];
    // An impulse of 2 at the default multiplier of 3 takes 6: 100 falls to 94, and the event
    // reports 0.94. A zone already at 0 does not change, so it sends no event and returns false.
    const float before = std::exchange(health, Clamp(health - impulse * zoneDamageMultiplier, 0, kFullHealth));
    if (NearlyEqual(health, before)) return false;
    ZELK_Events::Event_OnZELKZoneDamaged(car, zone, health / kFullHealth);
    return true;
}

bool ZELK_Damage::Dispatch(ZELK_CarController& car, float impulse) {
    const bool toMeshes = meshDeformation && !meshFilters.empty();
    const bool toWheels = wheelDamage && !car.AllWheelColliders().empty();
    const bool toParts = partDamage && !parts.empty();
    const bool toLights = lightDamage && car.Lights() && !car.Lights()->lights.empty();

    // The skinned meshes report whether they were dented. For the other kinds the result only says
    // that they are switched on and present, not that something was in reach.
    const bool skinDented = meshDeformation && !car.replaySuppressLiveContacts && DamageSkinnedMeshes(impulse);
    if (*initialized) {
        if (toMeshes) DamageMesh(impulse);
        if (toWheels) DamageWheel(impulse);
        if (toParts) DamagePart(impulse);
        if (toLights) DamageLight(impulse);
    }
    return skinDented || toMeshes || toWheels || toParts || toLights;
}

void ZELK_Damage::MarkDamaged() {
    repaired = false;
    ++damageStamp;
    if (repairPending) PreemptRepair();
}

void ZELK_Damage::CheckDamageRaw() {
    // Until the start is done the flags stay untouched, so an earlier impact is shown afterwards.
    ZELK_CarController* const car = !deformed && deformingNow ? ReadyCar() : nullptr;
    if (!car) return;
    // Cleared before the event goes out, so that a listener calling CheckDamageRaw does not show
    // the same damage again.
    deformingNow = false;
    deformed = true;
    ZELK_Events::Event_OnZELKDamaged(*car);

    const bool dirtyOnly = std::exchange(pushDirtyOnly, false);
    // When the soft body writes the meshes, nothing is uploaded here, but the wheels below still
    // get their poses. Otherwise clean meshes are skipped only if nothing but impacts changed
    // them.
    if (!SolverOwnsMeshes())
        for (int i = 0; i < std::ssize(meshDirty); ++i)
            if (meshDirty[i] || !dirtyOnly) UploadMesh(i);
    for (int i = 0; i < std::ssize(damagedWheelData); ++i) ApplyWheelPose(i);
}

// Health

float ZELK_Damage::GetZoneHealth(ZELK_DamageZone zone) const {
    // A value outside the four zones throws std::out_of_range instead of reading past the array.
    return Clamp01(zoneHealth.at(static_cast<std::size_t>(zone)) / kFullHealth);
}

float ZELK_Damage::GetOverallDamageRatio() const {
    float sum = 0;
    for (const float health : zoneHealth) sum += Clamp(health, 0, kFullHealth);
    // Zones at 94, 100, 100 and 100 give 1 - 394 / 400 = 0.015.
    return 1 - sum / (kFullHealth * static_cast<float>(zoneHealth.size()));
}
